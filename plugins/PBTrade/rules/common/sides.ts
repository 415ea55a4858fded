import {
  type Account,
  calcBuyAvl,
  calcBuyAvlMoney,
  calcMinUtil,
  calcSaleAvl,
  Deci,
  PBDicts as F,
  getOddShare,
  leastSale,
  moneyForBuying,
  mul,
  numberOf,
  opTypeConst,
  PriceMode,
  sub,
  type TradeRow,
} from '@ob/trade';
import type { OrderForm } from './order-form';

// What one account can order, by side. A business names its sides in a table, and changes what differs.

export interface Side {
  /** Stands before the available quantity. */
  readonly label: '可买' | '可配' | '可卖' | '应还' | '最大正回购' | '最大逆回购';
  /** The most that the account can order, and what that is worth. */
  quantity(form: OrderForm, asset: Account): number;
  amount(form: OrderForm, asset: Account): number;
  /** How much has to be ordered for an amount. */
  ofMoney(form: OrderForm, money: number): number;
  /** The nearest quantity below that the exchange takes. */
  whole(form: OrderForm, quantity: number, available: number): number;
  /** Of prices in another currency: yuan for one unit of it. */
  rate?(form: OrderForm): number;
  /** Of what a percentage is taken, where it is not the money for buying, or the holding. */
  money?(asset: Account): number;
  held?(form: OrderForm, asset: Account): number;
  /** What is told is the sum of all accounts: whoever types it means for each of several no more than its own part. */
  readonly isSummed?: boolean;
  /** What is told of more than the account can do, in words of its own. `isCut`: it gets what it can. */
  over?(most: number, isCut: boolean, form: OrderForm, asset: Account): string | undefined;
}

const sellingTypes = new Set<string>([opTypeConst.Sale, opTypeConst.MarginSale, opTypeConst.ContractSale]);

export const isSelling = (opType: string): boolean => sellingTypes.has(opType);

export interface SideOptions {
  /** What the account can spend. */
  money?(asset: Account): number;
  /** At which price a quantity, or an amount, is reckoned. */
  price?(form: OrderForm, of: 'quantity' | 'amount'): number;
  rate?: Side['rate'];
}

type Priced = NonNullable<SideOptions['price']>;
const inYuan = (priced: Priced, rate: Side['rate']): Priced =>
  rate ? (form, of) => mul(priced(form, of), rate(form)) : priced;

export function buying({ money = moneyForBuying, price: priced = buyingPrice, rate }: SideOptions = {}): Side {
  const units = ({ security }: OrderForm) => ({ unit: security?.buyunit, minimum: security?.minbuyqty });
  const price = inYuan(priced, rate);
  return {
    label: '可买',
    quantity: (form, asset) => calcBuyAvl(money(asset), price(form, 'quantity'), units(form)),
    amount: (form, asset) => calcBuyAvlMoney(money(asset), price(form, 'amount'), units(form)),
    ofMoney: (form, amount) => calcBuyAvl(amount, price(form, 'quantity'), units(form)),
    whole: ({ security }, quantity) => calcMinUtil(quantity, security?.buyunit, security?.minbuyqty),
    // without a price nobody knows how many that would be
    over: (_most, _isCut, form) => (price(form, 'quantity') > 0 ? undefined : ''),
    ...{ money, rate },
  };
}

export function selling({ price: priced = typedPrice, rate }: SideOptions = {}): Side {
  const price = inYuan(priced, rate);
  return {
    label: '可卖',
    quantity: sellable,
    amount: (form, asset) => new Deci(mul(sellable(form, asset), price(form, 'amount'))).ceil().toNumber(),
    ofMoney: (form, amount) => calcSaleAvl(amount, price(form, 'quantity')),
    whole(form, quantity, available) {
      const { buyunit: unit, minbuyqty: minimum } = form.security ?? {};
      if (quantity < available) return soldPart(Math.floor(quantity), available, { unit, minimum });
      // what all of it is worth was told in whole yuan, rounded up: who types more than that is told what he gets
      return mul(sub(quantity, available), price(form, 'amount')) > 1 ? quantity : available;
    },
    rate,
  };
}

/** What of a quantity the exchange takes as a sale. */
export function soldPart(qty: number, available: number, { unit = 0, minimum = 0 }): number {
  const least = leastSale({ buyunit: unit, minbuyqty: minimum });
  return least && qty < least && qty < available ? 0 : getOddShare(qty, available, unit || undefined);
}

/** What the account can sell of the form's security. */
export function sellable(form: OrderForm, asset: Account): number {
  return numberOf(holdingIn(form, asset)?.[F.FN_T0STKAVL]) || 0;
}

/** On the form's shareholder card, where it names one. */
export function holdingIn({ cache, input, secuid }: OrderForm, asset: Account): TradeRow | undefined {
  return cache.holding(asset.projectid, input.market ?? '', input.stkcode ?? '', { secuid });
}

/** A sale at the market's price may bring as little as the day's limit. */
export function sellingPrice({ input }: OrderForm): number {
  const isMarket = input.priceMode === PriceMode.MARKET_PRICE;
  return (isMarket && numberOf(input.downLimitPrice)) || numberOf(input.price);
}

/** A purchase at the market's price may cost as much as the day's limit. */
export function buyingPrice({ input }: OrderForm): number {
  const isMarket = input.priceMode === PriceMode.MARKET_PRICE;
  return (isMarket && numberOf(input.raiseLimitPrice)) || numberOf(input.price);
}

/** Shares. An amount is told at the typed price, on ChiNext at the day's limit where the order names no price. */
export const shares: Readonly<Record<'Buy' | 'Sale', Side>> = {
  Buy: buying({ price: (form, of) => (of === 'quantity' || isOnChiNext(form) ? buyingPrice : typedPrice)(form) }),
  Sale: selling({ price: (form) => (isOnChiNext(form) ? sellingPrice : typedPrice)(form) }),
};

export const typedPrice = ({ input }: OrderForm) => numberOf(input.price);
const isOnChiNext = ({ security }: OrderForm) => Boolean(security?.isChiNext());
