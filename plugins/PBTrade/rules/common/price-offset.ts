import { add, div, mul, numberOf, type TradeCache } from '@ob/trade';

export interface PriceOffset {
  readonly isSale: boolean;
  readonly offset: number;
  /** It is a part of the price: 0.01 is a hundredth. */
  readonly isRate: boolean;
}

/** A price and what its order adds to it, within the day's limits. An offset goes the way of the order: who buys offers more. */
export function offsetPrice(
  cache: Pick<TradeCache, 'quote' | 'stock'>,
  { market, stkcode }: { readonly market: string; readonly stkcode: string },
  price: number,
  { isSale, offset, isRate }: PriceOffset,
): number {
  const moved = add(price, mul(isSale ? -1 : 1, isRate ? mul(price, offset) : offset));
  const { maxrisevalue = 0, maxdownvalue = 0 } = cache.quote(market, stkcode) ?? {};
  const capped = Math.max(maxrisevalue ? Math.min(moved, maxrisevalue) : moved, maxdownvalue);
  const unit = numberOf(cache.stock(market, stkcode)?.priceunit) || 0.01;
  return mul(Math.round(div(capped, unit)), unit);
}
