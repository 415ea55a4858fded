import { Deci, smaller, toFixed } from '../../../core/common/decimal';
import { numberOf, textOf } from '../../../core/common/trade/row';
import { stock_info_stopFlag } from '../../../core/common/vocabulary/codes/markets';
import { PriceType } from '../../../core/common/vocabulary/codes/orders';
import type { CachedQuote } from './cached-quote';

// The prices that orders take from a quote. Nothing here is a price that nobody named: 0 is none.

export const levels = [1, 2, 3, 4, 5] as const;

const opposite = 'ABCDE';
const own = 'FGHIJ';

/** Whether another price follows from another side. */
export function dependsOnSide(priceType: string): boolean {
  return opposite.includes(priceType) || own.includes(priceType);
}

/**
 * The price that an order of this type goes out at: the last one where that side of the book is empty, or the day knows no
 * such price.
 */
export function followedPrice(quote: CachedQuote, priceType: string, isBuy: boolean): number {
  const fields: Readonly<Record<string, string>> = {
    [PriceType.LAST_PRICE]: 'lastprice',
    [PriceType.AVG_PRICE]: 'avgprice',
    [PriceType.RAISE_LIMIT_PRICE]: 'maxrisevalue',
    [PriceType.DOWN_LIMIT_PRICE]: 'maxdownvalue',
    [PriceType.OPEN_PRICE]: 'openprice',
    [PriceType.PRE_CLOSE_PRICE]: 'closeprice',
  };
  const isOpposite = opposite.includes(priceType);
  const level = (isOpposite ? opposite : own).indexOf(priceType) + 1;
  const field = level ? `${isOpposite === isBuy ? 'saleprice' : 'buyprice'}${level}` : fields[priceType];
  return (field && numberOf(quote[field])) || lastPrice(quote);
}

const { stop, recoverable, unrecoverable } = stock_info_stopFlag;
const suspended = new Set<string>(['1', 'true', stop, recoverable, unrecoverable]);

/** The quote servers say 1 of it, and the firm by letters, also where trading is only interrupted: there "F" is traded. */
export function isSuspended(quote: { readonly stop?: unknown } | undefined): boolean {
  return suspended.has(textOf(quote?.stop));
}

/** The last price, or yesterday's before there was one today. */
export function lastPrice(quote: CachedQuote): number {
  return numberOf(quote.lastprice) || numberOf(quote.closeprice) || 0;
}

/** What a quick key names: "BuyOne" to "BuyFive", "SaleOne" to "SaleFive", or a figure of the day. */
export function namedPrice(quote: CachedQuote, name: string): number {
  const [, side = '', word = ''] = /^(Buy|Sale)(\w+)$/.exec(name) ?? [];
  const level = ['One', 'Two', 'Three', 'Four', 'Five'].indexOf(word) + 1;
  const days: Readonly<Record<string, unknown>> = {
    HighPrice: quote.maxrisevalue,
    LowPrice: quote.maxdownvalue,
    NewPrice: quote.lastprice,
    AvgPrice: quote.avgprice,
  };
  return numberOf(level ? quote[`${side.toLowerCase()}price${level}`] : days[name]) || 0;
}

/** The price so many per cent away, in whole ticks and within the day's limits where there are any. */
export function floatedPrice(quote: CachedQuote, price: number, percent: unknown, decimals: number): string {
  const floated = new Deci(price).mul(new Deci(numberOf(percent) || 0).div(100).add(1)).trunc(12);
  return toFixed(withinLimits(quote, floated.trunc(decimals).toNumber()), decimals);
}

/** Nobody can order beyond the day's limits, where there are any. */
export function withinLimits(quote: CachedQuote, price: number): number {
  const [highest, lowest] = [numberOf(quote.maxrisevalue), numberOf(quote.maxdownvalue)];
  const capped = highest && smaller(highest, price) ? highest : price;
  return lowest && smaller(capped, lowest) ? lowest : capped;
}
