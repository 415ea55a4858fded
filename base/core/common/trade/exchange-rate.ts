import { add, div } from '../decimal';
import type { ExchangeRate } from './cache';
import { numberOf, type TradeRow, textOf } from './row';

/** What a Hong Kong dollar costs, brings and is worth in yuan. 0 while the firm has not told it. */
export function hongKongRateOf(rates: readonly TradeRow[], market?: string): ExchangeRate {
  const row = rates.find((one) => textOf(one['market']) === market) ?? rates[0];
  const [buy, sale] = [numberOf(row?.['buyrate']) || 0, numberOf(row?.['salerate']) || 0];
  return { buy, sale, mid: div(add(buy, sale), 2) };
}

/** The day of these rates. Either connect has its own, which may come later: the older one counts. '' where none is told. */
export const hongKongRateDay = (rates: readonly TradeRow[]): string =>
  rates
    .map((rate) => textOf(rate['sync_date']))
    .filter(Boolean)
    .sort()[0] ?? '';
