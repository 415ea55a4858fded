import type { CachedQuote, Disposable, Watched } from '@ob/trade';
import { processLog, toDisposable } from '@ob/trade';
import { quoteWatch } from './trade-data';
import { tradeRequestService } from './trade-requests';

const due = new Map<string, Watched>();
let asking: Promise<void> | undefined;

/** What is asked for at the same time is one question. */
function ask({ market, stkcode }: Watched): Promise<void> {
  due.set(`${market}:${stkcode}`, { market, stkcode });
  asking ??= Promise.resolve().then(async () => {
    const stocks = [...due.values()];
    due.clear();
    asking = undefined;
    try {
      await tradeRequestService.queryQuote(stocks);
    } catch (error) {
      processLog.warn('[行情查询] the quotes that were asked for did not come', stocks, error);
    }
  });
  return asking;
}

/**
 * For orders. Where no live quote comes the firm is asked for one, once: what follows the market needs a price, and what
 * leaves it to the market is reckoned by the day's limits, which nothing else tells. It stays told that none come.
 */
export function followOrAsk(
  stock: Watched,
  onQuote: (quote: CachedQuote) => void,
  onFault: (fault: string) => void,
): Disposable {
  let [fault, isDue, hasLeft] = ['', true, false];
  const hear = (quote: CachedQuote) => {
    isDue = false;
    onQuote(quote);
  };
  const following = quoteWatch.follow(stock, hear, (told) => {
    fault = told;
    onFault(told);
    if (!told || !isDue) return;
    isDue = false;
    void ask(stock).then(() => fault && !hasLeft && onFault(fault));
  });
  return toDisposable(() => {
    hasLeft = true;
    following.dispose();
  });
}
