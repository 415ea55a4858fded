/*
 * Puts order rows into one line of log text, with the cells read back from the finished file line
 * by the position of their columns, and adds those that waited too long.
 */
import { Dict, formatDate } from '@ob/trade';
import { exportColumns } from './export-columns';
import type { ExportRow } from './export-rows';

// For who looks for an order that another system didn't see, or saw late.

const columns = Object.keys(exportColumns.order);
const [code, status, qty] = ['stkcode', 'orderstatus', 'orderqty'].map((name) => columns.indexOf(name));
const LATE = 1000;

export function orderLogLine(rows: readonly ExportRow[], now: Date, passed: number): string {
  const orders = rows.map(({ kid, line }) => {
    const cells = line.split(',');
    const state = cells[status!] ?? '';
    return `kid:${kid},${cells[code!]},stat:${Dict.order_status[state] ?? state},qty:${cells[qty!]}`;
  });
  // Both numbers must be of the same stopwatch. With `came` 500, a `passed` of 1500 isn't late
  // yet, and 1501 is told as 1001.
  const late = rows.filter(({ came }) => passed - came > LATE).map(({ kid, came }) => `${kid}:${passed - came}`);
  const time = formatDate('yyyy-MM-dd hh:mm:ss.S', now);
  return `WKOrderExport ${time} order: ${orders.join('|')}${late.length ? ` delayKid: ${late.join('|')}` : ''}`;
}
