import { isWatchingQuotes } from '@ob/renderer';
import type { CachedQuote, Disposable, Watched } from '@ob/trade';
import { processLog, sleep, systemClock, textOf, toDisposable } from '@ob/trade';
import { quoteWatch, tradeCacheStore } from './trade-data';
import { tradeRequestService } from './trade-requests';

/** A little less, in ms, than the time for which a price counts that was asked for. */
const RENEWED_AFTER = 25_000;
/** Of a basket each price is due by a timer of its own. In ms. */
const TOGETHER = 20;

const due = new Map<string, Watched>();
let asking: Promise<void> | undefined;

/** What is asked for at the same time is one question. */
function ask({ market, stkcode }: Watched): Promise<void> {
  due.set(`${market}:${stkcode}`, { market, stkcode });
  asking ??= sleep(systemClock, TOGETHER).then(async () => {
    const stocks = [...due.values()];
    due.clear();
    asking = undefined;
    try {
      const quotes = await tradeRequestService.queryQuote(stocks);
      if (!isWatchingQuotes()) quotes.forEach(takeLatest);
    } catch (error) {
      processLog.warn('[行情查询] the quotes that were asked for did not come', stocks, error);
    }
  });
  return asking;
}

/** Without live ones a price is no older where nothing has been traded since. */
function takeLatest(quote: Readonly<Record<string, unknown>>): void {
  const [market, stkcode] = [textOf(quote['market']), textOf(quote['stkcode'])];
  const { quotes } = tradeCacheStore;
  quotes.follow(market, stkcode, false);
  quotes.update(market, stkcode, quote);
  if (quoteWatch.has(market, stkcode)) quotes.follow(market, stkcode, true);
}

/**
 * For orders. Where no live quote comes the firm is asked for one: what follows the market needs a price, and what leaves it
 * to the market is reckoned by the day's limits, which nothing else tells. It stays told that none come. Who wants no live
 * ones has it renewed for as long as he looks.
 */
export function followOrAsk(
  stock: Watched,
  onQuote: (quote: CachedQuote) => void,
  onFault: (fault: string) => void,
): Disposable {
  let [fault, hasCome, isAsking, hasLeft] = ['', false, false, false];
  let renewal: Disposable | undefined;
  const renew = async () => {
    isAsking = true;
    await ask(stock);
    isAsking = false;
    if (!fault || hasLeft) return;
    onFault(fault);
    if (isWatchingQuotes()) return;
    isAsking = true;
    renewal = systemClock.after(RENEWED_AFTER, () => void renew());
  };
  const hear = (quote: CachedQuote) => {
    hasCome = true;
    onQuote(quote);
  };
  const following = quoteWatch.follow(stock, hear, (told) => {
    fault = told;
    onFault(told);
    if (told && !isAsking && !(hasCome && isWatchingQuotes())) void renew();
  });
  return toDisposable(() => {
    hasLeft = true;
    renewal?.dispose();
    following.dispose();
  });
}

/** The same for what orders by itself, and reads the price in the cache when it does. */
export const keepQuoted = (market: string, stkcode: string): Disposable =>
  followOrAsk(
    { market, stkcode },
    () => {},
    () => {},
  );
