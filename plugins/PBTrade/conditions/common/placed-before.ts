import { CoProgressStatus, numberOf, type TradeRow, textOf } from '@ob/trade';
import type { ConditionRow } from './condition-row';

const { stoped, expired, ended, invalid, deleted, abnormal_stoped, stoping, deleting } = CoProgressStatus;
const over = new Set<unknown>([stoped, expired, ended, invalid, deleted, abnormal_stoped, stoping, deleting]);

/** How many of the rows stand among the firm's orders already, waiting or fired: a sheet may be chosen twice. */
export function countPlacedBefore(rows: readonly TradeRow[], orders: Iterable<TradeRow>): number {
  const known = new Set<string>();
  for (const order of orders) {
    if (!over.has(order['strategy_status'])) known.add(keyOf(order, order['stkid'], order['param_value']));
  }
  return rows.filter((row) => known.has(keyOf(row, (row as ConditionRow).fx_stkid, row['condition']))).length;
}

function keyOf(order: TradeRow, stkid: unknown, condition: unknown): string {
  const { projectid, bsflag, price_mode, price_type, price, qty, amt } = order;
  const numbers = [projectid, price, qty, amt].map((value) => numberOf(value) || 0);
  return [...[stkid, condition, bsflag, price_mode, price_type].map(textOf), ...numbers].join('|');
}
