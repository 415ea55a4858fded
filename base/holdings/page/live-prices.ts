/*
 * Asks the live feed once for the prices of some securities and turns the answer into rows that a
 * holdings list can take. Securities outside the quoted markets are dropped first; the rest become
 * feed ids, and a map leads from a quote back to its security. The first update, a failure or the
 * timeout settles the promise, whichever comes first.
 */
import type { QuoteRecord } from '../../backend/common/quote/quote-record';
import { systemClock } from '../../core/common/clock';
import { transMarket } from '../../core/common/trade/quote-constants';
import type { TradeRow } from '../../core/common/trade/row';
import { marketType } from '../../core/common/vocabulary/codes/markets';
import { Exchange } from '../../core/common/vocabulary/enums';
import { fixMarket } from '../../core/common/vocabulary/quote-sub-keys';
import { CacheStore, StockRealtime } from '../../renderer/page/market';
import type { HoldingValuesHost } from '../common/holding-values';

const quoted = new Set<string>([marketType.sh, marketType.sz, marketType.ggt, marketType.szgt, marketType.NT]);
/** How long an answer may take. */
const PATIENCE = 8000;

const optionExchanges: Readonly<Record<string, number>> = {
  [marketType.sh]: Exchange.SSEOPT,
  [marketType.sz]: Exchange.SZEOPT,
};

type Listed = Parameters<HoldingValuesHost['look']>[0][number];

/** The live prices of some securities, once. Nothing when none can be had now. */
export async function lookAtPrices(securities: readonly Listed[]): Promise<readonly TradeRow[] | undefined> {
  const wanted = securities.filter(({ market }) => quoted.has(market));
  // An empty list means there was nothing to ask for, while undefined means the feed failed or
  // stayed silent too long.
  return wanted.length ? lookAt(wanted) : [];
}

function lookAt(securities: readonly Listed[]): Promise<readonly TradeRow[] | undefined> {
  const ids = securities.map(({ market, stkcode }) => {
    const isOption = CacheStore.stockOption.has(market, stkcode);
    const exchange = isOption ? optionExchanges[market]! : transMarket(fixMarket(market));
    return { market: fixMarket(market), code: stkcode, exchange };
  });
  // Quotes carry an exchange, not a market, so the key uses the exchange sent in the id. Indexing
  // by position works because ids keeps the order of securities.
  const byId = new Map(ids.map(({ exchange, code }, at) => [`${exchange}:${code}`, securities[at]!]));
  const watch = new StockRealtime('RTBatch', ids);
  return new Promise((resolve) => {
    const end = (quotes?: readonly TradeRow[]) => {
      patience.dispose();
      watch.dispose();
      resolve(quotes);
    };
    // Must exist before the listeners below, since end reads it.
    const patience = systemClock.after(PATIENCE, () => end());
    watch.onFailure(() => end());
    watch.onUpdate((quotes) => end([quotes].flat().flatMap((quote) => pricesOf(byId, quote))));
    watch.set(ids[0]!.market, ids[0]!.code);
  });
}

function pricesOf(byId: ReadonlyMap<string, Listed>, quote: QuoteRecord): TradeRow[] {
  const security = byId.get(`${quote.exchange}:${quote.code}`);
  // Quotes that match no wanted security add no row.
  if (!security) return [];
  // what is not traded today is worth what it was
  const lastprice = quote.now.value || quote.closeprice.value;
  return [{ ...security, lastprice, roc: quote.risepercent.display }];
}
