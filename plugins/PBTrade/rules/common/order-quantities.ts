import {
  type Account,
  add,
  type CachedQuote,
  calcMinUtil,
  Deci,
  div,
  PBDicts as F,
  fundMode,
  lastPrice,
  moneyForBuying,
  mul,
  numberOf,
  numTypeConst,
  opTypeConst,
  PriceMode,
  PriceType,
  sub,
} from '@ob/trade';
import type { OrderForm, OrderInput } from './order-form';
import { isSelling, type Side, sellable } from './sides';
import { isMarketPrice } from './stock-checks';

// What the typed number comes to for each of the ticked accounts.

export interface Wanted {
  /** The part of a shared quantity, else the number as it was typed. */
  num: number;
  qty: number;
  /** The user typed shares, and gets what was typed. All else is worked out, and stays within what the account can do. */
  isTyped: boolean;
}

/**
 * At the market's price, or at a limit of the day: as if the order named the last one. How much an amount is, or what is to be held,
 * hangs on what that is worth, not on how far the order may go: by the day's limit, half as much again would be sold.
 */
export function valuedForm(form: OrderForm): OrderForm {
  const { cache, input } = form;
  if (!isBeyondWorth(input)) return form;
  const quote = cache.quote(input.market ?? '', input.stkcode ?? '') as CachedQuote | undefined;
  return { ...form, input: { ...input, priceMode: PriceMode.LIMIT_PRICE, price: quote ? lastPrice(quote) : 0 } };
}

/** The order's price says how far it may go. A sale at the upper limit waits until the security is worth that. */
export const isBeyondWorth = ({
  priceMode,
  priceType,
  opType = '',
}: Pick<OrderInput, 'priceMode' | 'priceType' | 'opType'>): boolean =>
  isMarketPrice({ priceMode }) ||
  priceType === PriceType.DOWN_LIMIT_PRICE ||
  (priceType === PriceType.RAISE_LIMIT_PRICE && !isSelling(opType));

/** `valued`: by which an amount is reckoned. */
export function wantedOf(form: OrderForm, asset: Account, side: Side, num: number, valued = form): Wanted {
  const { numType = numTypeConst.NUM_TYPE, funds = [] } = form.input;
  if (numType === numTypeConst.NUM_TYPE) return { num, qty: num, isTyped: !(side.isSummed && funds.length > 1) };
  const available = side.held ? side.held(form, asset) : sellable(form, asset);
  const qty =
    numType === numTypeConst.AVL_NUM_RATIO_TYPE
      ? percent(available, num)
      : side.ofMoney(valued, moneyOf(asset, side, numType, num));
  return { num, qty: side.whole(form, qty, available), isTyped: false };
}

/** The amount that the typed number stands for. */
function moneyOf(asset: Account, { money = moneyForBuying }: Side, numType: string, num: number): number {
  if (numType === numTypeConst.MONEY_TYPE) return num;
  if (numType === numTypeConst.NETASSET_TYPE) return percent(numberOf(asset.detail?.[F.FN_NETASSET]), num);
  return numType === numTypeConst.AVL_MONEY_RATIO_TYPE ? percent(money(asset), num) : 0;
}

function percent(value: number, rate: number): number {
  return new Deci(mul(value, rate)).div(100).trunc(12).toNumber() || 0;
}

/**
 * The typed number for each account: the same for all, or shared out by their rates. A part is whole units, and no less
 * than the exchange takes: what would be less goes to the next account. The parts add up to what was typed, and what is no
 * whole unit goes to the last, but isn't bought.
 */
export function numbersOf({ input, security }: OrderForm): number[] {
  const typed = numberOf(input.num) || 0;
  const funds = input.funds ?? [];
  if (input.fundMode !== fundMode.apportion || input.numType !== numTypeConst.NUM_TYPE) return funds.map(() => typed);
  const rates = funds.map(({ rate }) => Math.max(0, numberOf(rate) || 0));
  const total = add(0, ...rates);
  const unit = security?.buyunit || 1;
  const num = input.opType === opTypeConst.Buy ? calcMinUtil(typed, unit) : typed;
  const least = Math.max(unit, security?.minbuyqty || 0);
  const parts = funds.map(() => 0);
  let [passed, given, served] = [0, 0, -1];
  for (const index of funds.keys()) {
    passed = add(passed, total ? rates[index]! : 1);
    const until = calcMinUtil(mul(num, div(passed, total || funds.length)), unit);
    if ((total && !rates[index]) || sub(until, given) < least) continue;
    parts[index] = sub(until, given);
    [given, served] = [until, index];
  }
  const last = total ? rates.findLastIndex((rate) => rate > 0) : funds.length - 1;
  const rest = sub(num, given);
  // too little to be an order of its own
  const heir = served >= 0 && rest < least ? served : last;
  if (heir >= 0) parts[heir] = add(parts[heir]!, rest);
  return parts;
}
