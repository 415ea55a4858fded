import {
  calcMoneyDepositRate,
  dirtyPrice,
  isBondStkType,
  isBuyBackStkType,
  isConvertibleBond,
  isFtMarket,
  isHKMarket,
  mul,
  numberOf,
  round,
  textOf,
} from '@ob/trade';
import type { RulesCache } from './order-form';

export type MoneyCache = Pick<RulesCache, 'stock' | 'bond' | 'futures' | 'getStockOption' | 'getHKExchangeRate'>;

export interface PricedOrder {
  readonly market?: unknown;
  readonly stkcode?: unknown;
  readonly price?: unknown;
  readonly qty?: unknown;
}

/** What one unit of a repo moves: its price is a rate. */
export const REPO_FACE = 100;

/**
 * What an order comes to in yuan: with a share's fee where it is bought. Bonds are paid for with the interest that has
 * accrued, and cost no fee. `rate` is what one unit of the price counts, where its market doesn't say it.
 */
export function orderMoney(
  cache: MoneyCache,
  { market, stkcode, price, qty }: PricedOrder,
  { isSale, rate }: { isSale: boolean; rate?: number | undefined },
): number {
  const [exchange, code, value] = [textOf(market), textOf(stkcode), numberOf(price) || 0];
  const stktype = cache.stock(exchange, code)?.stktype ?? '';
  if (isBuyBackStkType(stktype)) return mul(REPO_FACE, numberOf(qty) || 0);
  const isBond = isBondStkType(stktype, code) || isConvertibleBond(stktype);
  const cost = isBond && value ? dirtyPrice(cache, exchange, code, value) : value;
  const amount = mul(cost, numberOf(qty) || 0, rate ?? yuanFor(cache, exchange, code, isSale));
  return isSale || isBond ? round(amount, 2) : calcMoneyDepositRate(amount);
}

/** For one unit of a price: Hong Kong's are in dollars, and a lot of futures, or an option, has many units. */
function yuanFor(cache: MoneyCache, market: string, stkcode: string, isSale: boolean): number {
  if (isFtMarket(market)) return cache.futures(market, stkcode)?.convertunit || 1;
  if (isHKMarket(market)) {
    const { buy, sale } = cache.getHKExchangeRate(market);
    return isSale ? buy : sale;
  }
  // options aren't among the securities
  return cache.stock(market, stkcode) ? 1 : cache.getStockOption(market, stkcode)?.multiplierunit || 1;
}
