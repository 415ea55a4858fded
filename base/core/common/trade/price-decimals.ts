import type { OptionContract } from './cache';
import { isFtMarket } from './markets';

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
