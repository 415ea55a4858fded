import { calcMoneyDepositRate, isBondStkType, mul, numberOf, round, type TradeCache, textOf } from '@ob/trade';
import { dirtyPrice } from './bond-prices';

export interface PricedOrder {
  readonly market?: unknown;
  readonly stkcode?: unknown;
  readonly price?: unknown;
  readonly qty?: unknown;
}

/**
 * What an order comes to: with a share's fee where it is bought. Bonds are paid for with the interest that has accrued,
 * and cost no fee. `rate` is what one unit of the price counts.
 */
export function orderMoney(
  cache: Pick<TradeCache, 'stock' | 'bond'>,
  { market, stkcode, price, qty }: PricedOrder,
  { isSale, rate = 1 }: { isSale: boolean; rate?: number },
): number {
  const [exchange, code, value] = [textOf(market), textOf(stkcode), numberOf(price) || 0];
  const isBond = isBondStkType(cache.stock(exchange, code)?.stktype ?? '', code);
  const cost = isBond && value ? dirtyPrice(cache, exchange, code, value) : value;
  const amount = mul(cost, numberOf(qty) || 0, rate);
  return isSale || isBond ? round(amount, 2) : calcMoneyDepositRate(amount);
}
