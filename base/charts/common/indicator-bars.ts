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
  const all = (name: 'open' | 'high' | 'low' | 'close' | 'volume' | 'amount') =>
    column(bars.length, (index) => bars[index]![name]);
  return {
    count: bars.length,
    open: all('open'),
    high: all('high'),
    low: all('low'),
    close: all('close'),
    volume: all('volume'),
    amount: all('amount'),
  };
}

export const EMPTY = Number.NaN;

/** From the second bar on. */
export const moves = (count: number, value: (index: number) => number): Column =>
  column(count, (index) => (index ? value(index) : EMPTY));
