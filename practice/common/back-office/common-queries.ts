import type { TradeRow } from '../../../base/core/common/trade/row';

// Questions that operations staff asks: each with its own columns.

export interface CommonQuery {
  readonly sno: number;
  readonly remark: string;
  readonly columns: readonly string[];
  rows(): readonly TradeRow[];
}

/** What it answers: its columns, or what stands in them by their names in small letters. */
export function answerOf(query: CommonQuery, isHead: boolean): readonly TradeRow[] {
  if (isHead) return query.columns.map((name) => ({ name }));
  return query
    .rows()
    .map((row) => Object.fromEntries(query.columns.map((name) => [name.toLowerCase(), row[name] ?? ''])));
}
