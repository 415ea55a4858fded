import { formatDate } from '../../../core/common/date';
import { numberOf } from '../../../core/common/trade/row';
import type { CachedQuote } from './cached-quote';
import type { Level2BookSnapshot } from './level2-sources';
import { type PlainBook, type PlainLevel, plainBook } from './plain-book';
import { changeText } from './quote-values';

// Between a book and the quote that order forms read: in both of them prices are yuan, and quantities shares.

const LEVELS = 5;
/** No day's average is so many times its last price. */
const MOST_APART = 5;

/**
 * What the book doesn't tell of the day is missing, as it may be known from elsewhere. Where it has no last price or no
 * orders there is none now, whatever there was before.
 */
export function quoteOfBook(market: string, stkcode: string, snapshot: Level2BookSnapshot): CachedQuote {
  const book = plainBook(snapshot);
  const { last = 0, high, low, open, close, highest, lowest, volume, amount } = book;
  const average = volume && amount && amount / volume;
  // Shanghai's books count bonds by tens, and money for ten is no price of one
  const isPrice = average && average < MOST_APART * (last || close || average);
  const time = numberOf(formatDate('yyyyMMddhhmmssS', snapshot.body._FETimestamp ?? null)) || undefined;
  const quote: CachedQuote = {
    ...{ market, stkcode, code: stkcode, lastprice: last, isOld: false },
    ...(time && { time }),
    ...(high && { highprice: high }),
    ...(low && { lowprice: low }),
    ...(open && { openprice: open }),
    ...(close && { closeprice: close }),
    ...(highest && { maxrisevalue: highest }),
    ...(lowest && { maxdownvalue: lowest }),
    ...(last && close && { roc: changeText(last, close) }),
    ...(average && { volume, amount }),
    ...(isPrice && { avg: average, avgprice: average }),
  };
  for (let index = 0; index < LEVELS; index++) {
    const [ask, bid] = [book.asks[index], book.bids[index]];
    quote[`buyprice${index + 1}`] = bid?.price ?? 0;
    quote[`buyvolume${index + 1}`] = bid?.volume ?? 0;
    quote[`saleprice${index + 1}`] = ask?.price ?? 0;
    quote[`salevolume${index + 1}`] = ask?.volume ?? 0;
  }
  return quote;
}

/** Five levels of an ordinary quote, for who has to wait for the book. */
export function bookOfQuote(quote: CachedQuote): PlainBook {
  const value = (field: string) => numberOf(quote[field]) || 0;
  const side = (name: 'buy' | 'sale') =>
    Array.from({ length: LEVELS }, (_, at) => ({
      price: value(`${name}price${at + 1}`),
      volume: value(`${name}volume${at + 1}`),
    })).filter(({ price }) => price);
  return {
    ...{ asks: side('sale'), bids: side('buy'), last: value('lastprice') },
    ...{ high: value('highprice'), low: value('lowprice'), open: value('openprice'), close: value('closeprice') },
    ...{ highest: value('maxrisevalue'), lowest: value('maxdownvalue') },
  };
}

/** For sources that don't tell what has changed. A price that wasn't there before has no change. */
export function withChanges(book: PlainBook, before: PlainBook | undefined): PlainBook {
  if (!before) return book;
  const side = (name: 'asks' | 'bids'): PlainLevel[] => {
    const volumes = new Map(before[name].map(({ price, volume }) => [price, volume]));
    return book[name].map(({ price, volume }) => ({ price, volume, change: volume - (volumes.get(price) ?? volume) }));
  };
  return { ...book, asks: side('asks'), bids: side('bids') };
}
