import type { CachedQuote, Level2Hub, Level2SubRequest } from '@ob/trade';
import {
  type Clock,
  type Disposable,
  DisposableStore,
  fixMarket,
  marketType,
  processLog,
  quoteOfBook,
  toDisposable,
} from '@ob/trade';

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
  readonly clock: Pick<Clock, 'every'>;
  /** The exchange looks for its opening price, of which this source's books say nothing. */
  isSilent(market: string): boolean;
}

const listed: readonly string[] = [marketType.sh, marketType.sz];
const LOOK = 1000;
const WAITING = '等待行情';

/**
 * Quotes whose prices are those of the second level's books. What a book doesn't tell, such as the day's limits, is taken
 * from the ordinary quotes. These never stand in for a book: when that is old, the quote is. Only where there are no books,
 * in other markets and in opening auctions, they count themselves.
 */
export function watchBook<Stock extends Followed>(
  { hub, request, clock, isSilent }: BookSource,
  watchQuote: WatchQuote<Stock>,
): WatchQuote<Stock> {
  return (stock, onQuote, onFault) => {
    const { market, stkcode } = stock;
    if (!listed.includes(market)) return watchQuote(stock, onQuote, onFault);
    const own = new DisposableStore();
    let known: CachedQuote | undefined;
    let knownFault = '';
    /** Why no books come; '' while they do. */
    let down = '';
    let hasLeft = false;
    let isOrdinary = isSilent(market);
    own.add(
      watchQuote(
        stock,
        (quote) => {
          known = quote;
          knownFault = '';
          if (isOrdinary) onQuote(quote);
        },
        (fault) => {
          knownFault = fault;
          if (isOrdinary) onFault(fault);
        },
      ),
    );
    const look = () => {
      if (isSilent(market) === isOrdinary) return;
      isOrdinary = !isOrdinary;
      if (isOrdinary && known && !knownFault) onQuote(known);
      // what stands there is the other one's
      else onFault((isOrdinary ? knownFault : down) || WAITING);
    };
    own.add(clock.every(LOOK, look));
    const fail = (fault: string) => {
      down = fault;
      if (!hasLeft && !isOrdinary) onFault(fault);
    };
    const asked = { code: stkcode, market: fixMarket(market), interval: 100, ...request(market) };
    const subscribing = hub.sub(
      asked,
      (message) => {
        if (!hasLeft) look();
        // it is said once, perhaps while ordinary quotes count
        if (message.type === 'noExist') return fail('极速行情没有此证券，可在设置中改用普通行情');
        if (hasLeft || down || isOrdinary) return;
        if (message.type === 'order') onQuote({ ...known, ...quoteOfBook(market, stkcode, message.data) });
      },
      ({ errno, errmsg }) => {
        if (errno) fail(errmsg || '极速行情中断');
        else down = '';
      },
    );
    subscribing.then(
      ({ subId }) => subId || down || fail('极速行情未能订阅'),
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
