import { isHKMarket } from '../../../base/core/common/trade/security-kinds';
import type { Security } from '../securities';

/** Yuan for a Hong Kong dollar: who sells shares gets the first, who buys them pays the second. */
export const hongKongRates = { buy: 0.912, sale: 0.928 } as const;

export function yuanRate({ market }: Security, isPurchase: boolean): number {
  if (!isHKMarket(market)) return 1;
  return isPurchase ? hongKongRates.sale : hongKongRates.buy;
}
