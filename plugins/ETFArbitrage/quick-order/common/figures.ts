/*
 * Turns a cached quote into the labelled texts beside the book, and its two sizes into
 * percentages. Both functions are pure and take a missing quote: numbers that are absent or
 * unreadable become 0, and 0 is then shown as '-' or as empty shares.
 */
import { type CachedQuote, formatMoneyDefault, isSuspended, numberOf, volumeOf } from '@ob/trade';

// What the quote panel tells of a security beside its book.

export interface Figure {
  readonly label: string;
  readonly text: string;
  /** Risen, fallen or neither. */
  readonly look?: 'up' | 'down' | undefined;
}

/**
 * 0 means unknown on either side, so a missing price isn't shown as fallen.
 */
const lookOf = (value: number, base: number): Figure['look'] =>
  !value || !base || value === base ? undefined : value > base ? 'up' : 'down';

/** Nothing but labels of one that isn't traded. */
export function quoteFigures(quote: CachedQuote | undefined, decimals = 2): readonly Figure[] {
  const isStopped = isSuspended(quote);
  // For a suspended security each field reads as 0, which turns prices, change and volume into '-'
  // without a check in each of them.
  const of = (field: string) => (isStopped ? 0 : numberOf(quote?.[field]) || 0);
  const [close, last] = [of('closeprice'), of('lastprice')];
  const price = (label: string, field: string, isCompared = true): Figure => {
    const value = of(field);
    return {
      ...{ label, text: value ? formatMoneyDefault(value, decimals) : '-' },
      look: isCompared ? lookOf(value, close) : undefined,
    };
  };
  // Undefined unless both prices are there, which keeps the division from 0. An unchanged price
  // gives a real 0, shown as 0.00% without a plus; 9.5 after 10 gives -5.00%.
  const change = last && close ? ((last - close) / close) * 100 : undefined;
  const volume = of('volume');
  return [
    price('昨收', 'closeprice', false),
    price('今开', 'openprice'),
    isStopped ? { label: '最新价', text: '已停牌' } : price('最新价', 'lastprice'),
    {
      ...{ label: '涨跌幅', look: lookOf(last, close) },
      text: change === undefined ? '-' : `${change > 0 ? '+' : ''}${change.toFixed(2)}%`,
    },
    price('均价', 'avgprice'),
    { label: '成交量', text: volume ? volumeOf(volume).display : '-' },
  ];
}

/** In whole percent, of all that is offered and wanted. */
export function bookShares(quote: CachedQuote | undefined): { readonly buy: number; readonly sell: number } {
  const [bid, ask] = [numberOf(quote?.['bidsize']) || 0, numberOf(quote?.['asksize']) || 0];
  if (!(bid + ask)) return { buy: 0, sell: 0 };
  const sell = Math.round((100 * ask) / (ask + bid));
  // Only one share is rounded and the other is the rest, so they add up to 100. With 199 wanted
  // and 1 offered this gives 99 and 1, where rounding both would give 100 and 1.
  return { buy: 100 - sell, sell };
}
