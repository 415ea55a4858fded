import { type Column, column } from './indicator-math';
import type { KlineBar } from './records';

/** The bars as indicators read them. */
export interface Bars {
  readonly count: number;
  readonly open: Column;
  readonly high: Column;
  readonly low: Column;
  readonly close: Column;
  readonly volume: Column;
  readonly amount: Column;
}

/** As many as the indicator has: its list of parameters says which. */
export interface Params extends ReadonlyArray<number> {
  readonly 0: number;
  readonly 1: number;
  readonly 2: number;
  readonly 3: number;
  readonly 4: number;
}

/** Works out one column for each line, in the order of the indicator's lines. */
export type Formula = (bars: Bars, params: Params) => Column[];

export function columnsOf(bars: readonly KlineBar[]): Bars {
  const [open, high, low, close, volume, amount] = Array.from(
    { length: 6 },
    () => new Float64Array(bars.length),
  ) as Columns;
  const columns = { count: bars.length, open, high, low, close, volume, amount };
  for (let index = 0; index < bars.length; index++) setBar(columns, index, bars[index]!);
  return columns;
}
type Columns = [Column, Column, Column, Column, Column, Column];

/** One bar has changed. */
export function setBar(columns: Bars, index: number, bar: KlineBar): void {
  columns.open[index] = bar.open;
  columns.high[index] = bar.high;
  columns.low[index] = bar.low;
  columns.close[index] = bar.close;
  columns.volume[index] = bar.volume;
  columns.amount[index] = bar.amount;
}

export const EMPTY = Number.NaN;

/** From the second bar on. */
export const moves = (count: number, value: (index: number) => number): Column =>
  column(count, (index) => (index ? value(index) : EMPTY));
