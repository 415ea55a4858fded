import { systemClock, type TradeRow } from '@ob/trade';
import { quoteWatch, tradeCacheStore } from '../../data/page/trade-data';
import { RowQuotes } from '../common/price-terms';

/** Watches the securities of a confirmation's rows until that is disposed. */
export function rowQuotes(rows: readonly TradeRow[]): RowQuotes {
  return new RowQuotes(tradeCacheStore, (...followed) => quoteWatch.follow(...followed), rows, systemClock);
}
