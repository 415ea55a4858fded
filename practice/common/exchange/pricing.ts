import { isStockOptionStkType, isZCZShMarkPriceStkType } from '../../../base/core/common/trade/security-kinds';
import { marketType, PriceMode, ZCZ_MARKET_PRICE } from '../../../base/core/common/vocabulary/codes';
import type { Security } from '../securities';
import type { Deal } from './deals';
import type { PriceChoice } from './rows';

// What an order in the market has to say of its price.

/** What a price can follow: the last one, the limits, either side of the book, yesterday's and today's first. */
const followed = 'MNKLQRABCDEFGHIJPO';
/** Exchanges have market orders of their own, Hong Kong's none. */
const marketOrders: Readonly<Record<string, string>> = {
  [marketType.sh]: 'fgij',
  [marketType.sz]: 'abcde',
  [marketType.NT]: 'pqrs',
  [marketType.ggt]: '',
  [marketType.szgt]: '',
};

/** Market orders in it name a price that they must not go beyond. */
export const isProtected = ({ market, stktype }: Security): boolean =>
  market === marketType.NT || isZCZShMarkPriceStkType({ isRegistration: () => true }, market, stktype);

/** Why an order can't have this price, or ''. */
export function priceRefusal(security: Security, { kind }: Deal, choice: PriceChoice): string {
  if (kind !== 'trade' && kind !== 'repo') return '';
  const { pricemode, price = 0 } = choice;
  const { market, stktype } = security;
  const isOneOf = (types: string) => Boolean(choice.pricetype) && types.includes(String(choice.pricetype));
  switch (pricemode) {
    case PriceMode.LIMIT_PRICE:
      return price > 0 ? '' : '委托价格必须大于0';
    case PriceMode.FOLLOW_PRICE:
      return isOneOf(followed) ? '' : '跟盘价没有价格类型';
    case PriceMode.MARKET_PRICE: {
      const types = isStockOptionStkType(stktype) ? undefined : marketOrders[market];
      if (types === undefined) return '';
      if (!isOneOf(types)) return '该市场不支持此市价类型';
      const isWithin = price > ZCZ_MARKET_PRICE.MIN && price < ZCZ_MARKET_PRICE.MAX;
      return isProtected(security) && !isWithin ? '市价委托没有保护价格' : '';
    }
    case PriceMode.ANY_PRICE:
      return '';
    default:
      return '委托没有价格模式';
  }
}
