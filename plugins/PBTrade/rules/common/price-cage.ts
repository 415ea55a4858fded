import {
  Deci,
  isGpStkType,
  isSuspended,
  marketType,
  numberOf,
  opTypeConst,
  type Quote,
  round,
  type Security,
  type TradeCache,
} from '@ob/trade';

// While a market trades continuously it takes limit orders only within a cage around the best price.

export interface PriceCage {
  /** How a price beyond the limit compares with it. */
  operator: '>' | '<';
  /** The price lies beyond the limit. */
  isShow: boolean;
  price: number;
}

export interface CagedOrder {
  price: number;
  stock: Security | undefined;
  opType: string;
  quote: Quote | undefined;
}

const { Buy, MarginBuy, ContractBuy, Sale, MarginSale, SpecialMarginSale, ContractSale } = opTypeConst;
const buys = new Set<string>([Buy, MarginBuy, ContractBuy]);
const sales = new Set<string>([Sale, MarginSale, SpecialMarginSale, ContractSale]);

/** How far a price may be from the best one, up and down. Low prices have ten ticks in any case. */
const mainland = { buy: 1.02, sale: 0.98 };
const beijing = { buy: 1.05, sale: 0.95 };

/** Nothing where there is no cage, or where it can't be told. */
export function checkPriceCage(
  cache: Pick<TradeCache, 'isContinuousAuction' | 'isRegistration'>,
  { price, stock, opType, quote }: CagedOrder,
): PriceCage | undefined {
  const isBuy = buys.has(opType);
  if (!stock?.stkcode || !quote?.closeprice || quote.isOld || isSuspended(quote) || !(isBuy || sales.has(opType)))
    return undefined;
  const range = cache.isContinuousAuction(stock.market) && rangeOf(stock, cache.isRegistration());
  if (!range) return undefined;

  const { buyprice1, saleprice1, lastprice, closeprice } = quote;
  const best = isBuy ? [saleprice1, buyprice1] : [buyprice1, saleprice1];
  const reference = new Deci([...best, lastprice].find((value) => numberOf(value)) ?? closeprice);
  const { precision = 2, priceunit = 0.01 } = stock;
  const share = reference.mul(isBuy ? range.buy : range.sale).round(stock.isSTI() ? 2 : precision);
  const ticks = new Deci(priceunit).mul(10);
  const limits = [share.toNumber()];
  if (!stock.isSTI()) limits.push((isBuy ? reference.add(ticks) : reference.sub(ticks)).round(precision).toNumber());
  const limit = isBuy ? Math.max(...limits) : Math.min(...limits);
  return { operator: isBuy ? '>' : '<', isShow: isBuy ? price > limit : price < limit, price: limit };
}

function rangeOf(stock: Security, isRegistration: boolean): typeof mainland | undefined {
  const { market, stktype } = stock;
  const isShare = isGpStkType(stktype);
  if (market === marketType.NT) return isShare ? beijing : undefined;
  const isMainland = market === marketType.sh || market === marketType.sz;
  return isMainland && (stock.isSTI() || (isRegistration && (isShare || stock.isCDR()))) ? mainland : undefined;
}

/** How far a price is from the last day's, in per cent. At a limit it is the limit's own rate, which is a whole one. */
export function calcRiseFallRate(price: unknown, quote: Quote | undefined): number {
  const [value, close] = [numberOf(price), numberOf(quote?.closeprice)];
  if (!value || !close) return 0;
  const isLimit = value === numberOf(quote?.maxrisevalue) || value === numberOf(quote?.maxdownvalue);
  return round(new Deci(value).sub(close).div(close).mul(100), isLimit ? 0 : 2);
}
