import { systemClock, type TradeRow } from '@ob/trade';
import { followOrAsk } from '../../data/page/follow-or-ask';
import { tradeCacheStore } from '../../data/page/trade-data';
import { RowQuotes } from '../common/price-terms';

/** Watches the securities of a confirmation's rows until that is disposed. */
export function rowQuotes(rows: readonly TradeRow[]): RowQuotes {
  return new RowQuotes(tradeCacheStore, followOrAsk, rows, systemClock);
}
