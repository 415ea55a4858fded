import type { TradeRow } from '../../base/core/common/trade/row';

// Order files as texts, as the firm reads them: the first line names the columns, a comma ends a value, and only tabs keep
// one within it.

export interface OrderFile {
  readonly headers: readonly string[];
  readonly rows: readonly TradeRow[];
}

export function readOrderFile(text: string): OrderFile {
  const [first = '', ...lines] = text.split(/\r\n|\n|\r/);
  const headers = cellsOf(first);
  const rows = lines.filter(Boolean).map((line) => {
    const cells = cellsOf(line);
    return Object.fromEntries(headers.map((name, at) => [name, cells[at] ?? '']));
  });
  return { headers, rows };
}

const cellsOf = (line: string): string[] =>
  (`,${line}`.match(/,(\t[^\t]*\t|[^,]*)/g) ?? []).map((cell) => cell.slice(1).replace(/^\t(.*)\t$/, '$1'));

/** In so many parts the firm answers, as far as there are rows. */
const PARTS = 3;

export function inParts<T>(rows: readonly T[]): T[][] {
  const size = Math.ceil(rows.length / PARTS);
  return Array.from({ length: Math.ceil(rows.length / size) }, (_, at) => rows.slice(at * size, (at + 1) * size));
}
