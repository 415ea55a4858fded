import { isFtMarket } from '@ob/trade';
import type { TradeCacheStore } from './trade-cache-store';

const OF_OPTIONS = 4;

/** Decimals of a security's price, whatever it is. Nothing for one that isn't known. */
export function priceDecimals(
  cache: Pick<TradeCacheStore, 'stock' | 'futures' | 'getStockOption'>,
  market: string,
  stkcode: string,
): number | undefined {
  if (isFtMarket(market)) return cache.futures(market, stkcode)?.precision;
  return cache.stock(market, stkcode)?.precision ?? (cache.getStockOption(market, stkcode) && OF_OPTIONS);
}
