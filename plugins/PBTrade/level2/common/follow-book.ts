import { type Disposable, DisposableStore, fixMarket, marketType, processLog, toDisposable } from '@ob/trade';
import type { CachedQuote } from '../../data/common/cached-quote';
import { quoteOfBook } from './book-quote';
import type { Level2Hub, Level2SubRequest } from './types';

interface Followed {
  readonly market: string;
  readonly stkcode: string;
}

/** Follows a security's quote. A fault says why none comes; the next quote ends it. */
export type WatchQuote<Stock extends Followed> = (
  stock: Stock,
  onQuote: (quote: CachedQuote) => void,
  onFault: (fault: string) => void,
) => Disposable;

/** Where the books of a price source come from, and what it is asked for. */
export interface BookSource {
  readonly hub: Level2Hub;
  request(market: string): Pick<Level2SubRequest, 'type' | 'sourceType'>;
}

const listed: readonly string[] = [marketType.sh, marketType.sz];

/**
 * Quotes whose prices are those of the second level's books. What a book doesn't tell, such as the day's limits, is taken
 * from the ordinary quotes. These never stand in for a book: when that is old, the quote is. Other markets have no books.
 */
export function watchBook<Stock extends Followed>(
  { hub, request }: BookSource,
  watchQuote: WatchQuote<Stock>,
): WatchQuote<Stock> {
  return (stock, onQuote, onFault) => {
    const { market, stkcode } = stock;
    if (!listed.includes(market)) return watchQuote(stock, onQuote, onFault);
    const own = new DisposableStore();
    let known: CachedQuote | undefined;
    let isDown = false;
    let hasLeft = false;
    own.add(
      watchQuote(
        stock,
        (quote) => {
          known = quote;
        },
        () => {},
      ),
    );
    const fail = (fault: string) => {
      isDown = true;
      if (!hasLeft) onFault(fault);
    };
    const asked = { code: stkcode, market: fixMarket(market), interval: 100, ...request(market) };
    const subscribing = hub.sub(
      asked,
      (message) => {
        if (hasLeft || isDown) return;
        if (message.type === 'noExist') return fail('极速行情没有此证券，可在设置中改用普通行情');
        if (message.type === 'order') onQuote({ ...known, ...quoteOfBook(market, stkcode, message.data) });
      },
      ({ errno, errmsg }) => {
        if (errno) fail(errmsg || '极速行情中断');
        else isDown = false;
      },
    );
    subscribing.then(
      ({ subId }) => subId || isDown || fail('极速行情未能订阅'),
      (error: unknown) => {
        processLog.error('[fast][L2QuoteSub]', stkcode, error);
        fail('极速行情未能订阅');
      },
    );
    own.add(
      toDisposable(() => {
        hasLeft = true;
        void subscribing.then(
          ({ subId }) => subId && hub.unsub(subId),
          () => {},
        );
      }),
    );
    return own;
  };
}
