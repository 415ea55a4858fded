import { add, type Numeric } from '../../core/common/decimal';
import type { TradeCache } from '../../core/common/trade/cache';
import { numberOf, textOf } from '../../core/common/trade/row';
import { isBlankValue } from '../../core/common/trade/validation';
import { netpriceflag } from '../../core/common/vocabulary/codes/bonds';

/**
 * What a bond costs: who pays for a clean quote pays the interest that has accrued as well. Without a price it isn't known:
 * money would buy a hundred times as many for the interest alone.
 */
export function dirtyPrice(cache: Pick<TradeCache, 'bond'>, market: string, stkcode: string, price: Numeric): number {
  if (numberOf(price as number) === 0) return 0;
  return isCleanQuoted(cache, market, stkcode)
    ? add(price, nextInterest(cache, market, stkcode))
    : numberOf(price as number);
}

export function isCleanQuoted(cache: Pick<TradeCache, 'bond'>, market: string, stkcode: string): boolean {
  const flag = cache.bond(market, stkcode)?.netpriceflag;
  return isBlankValue(flag) || textOf(flag) === netpriceflag.netprice;
}

export function nextInterest(cache: Pick<TradeCache, 'bond'>, market: string, stkcode: string): number {
  return numberOf(cache.bond(market, stkcode)?.nextbondintr) || 0;
}
