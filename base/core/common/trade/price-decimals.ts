import { round } from '../decimal';
import type { OptionContract } from './cache';
import { precisionOf } from './futures';
import { isFtMarket } from './markets';
import { numberOf } from './row';

interface Priced {
  readonly precision?: number;
}

/** Where securities are found. */
export interface PricedSecurities {
  stock(market: string, stkcode: string): Priced | undefined;
  futures(market: string, stkcode: string): Priced | undefined;
  getStockOption(market: string, stkcode: string): OptionContract | undefined;
}

const OF_OPTIONS = 4;

/** Decimals of a security's price, whatever it is. Nothing for one that isn't known. */
export function priceDecimals(cache: PricedSecurities, market: string, stkcode: string): number | undefined {
  if (isFtMarket(market)) return cache.futures(market, stkcode)?.precision;
  return cache.stock(market, stkcode)?.precision ?? (cache.getStockOption(market, stkcode) && OF_OPTIONS);
}

const FINEST = 4;

/** Of a price that stands there already: two sides may agree on a finer one than the exchange's book has. */
export const decimalsOfPrice = (price: unknown, decimals = 2): number =>
  Math.max(decimals, precisionOf(round(numberOf(price) || 0, FINEST)));
