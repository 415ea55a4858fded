import { add, Deci, mul, type Numeric, round as roundTo, sub } from '../decimal';

// Quantities in whole trading units, and the amounts that follow from them. Money is divided exactly and cut to 12
// places before it is counted in units, so that a third of three is one.

const PLACES = 12;
const DEFAULT_UNIT = 100;
const BUY_BACK_FEE = 0.0003;
/** What is kept back for fees, as a share of the amount. */
export const DEPOSIT_RATE = 0.0005;

function tolerance(value: number): number {
  return value > 10 ? 0.00001 : 0.000000001;
}

/** Equal, within what a price or quantity may be off by. */
export function feq(a: number, b: number): boolean {
  return Math.abs(a - b) < tolerance(a);
}

export function fbg(a: number, b: number): boolean {
  return a - b > tolerance(a);
}

export function fls(a: number, b: number): boolean {
  return fbg(b, a);
}

/** The quantity in whole units, rounded down; nothing below the smallest quantity that may be traded. */
export function calcMinUtil(qty: Numeric, unit: Numeric = DEFAULT_UNIT, minimum: Numeric = unit): number {
  const [value, step] = [new Deci(qty), new Deci(unit)];
  if (!value.isFinite() || !(step.toNumber() > 0) || fls(value.toNumber(), new Deci(minimum).toNumber())) return 0;
  return value.round(PLACES).div(step).floor().mul(step).toNumber();
}

export interface Units {
  unit?: Numeric;
  minimum?: Numeric;
  /** The share of the amount that fees take. */
  fee?: number;
}

/**
 * How much money buys, fees paid, in whole units. Forms ask for hundreds of accounts with every key, and a product is
 * exact at a tenth of a quotient's cost: so the number of units is estimated and then tried.
 */
export function calcBuyAvl(
  money: Numeric,
  price: Numeric,
  { unit = DEFAULT_UNIT, minimum = unit, fee = DEPOSIT_RATE }: Units = {},
): number {
  const cost = mul(price, unit, add(1, fee));
  const available = new Deci(money).toNumber();
  if (!(available > 0) || !(cost > 0)) return 0;
  const estimate = Math.floor(available / cost);
  const units = [estimate + 1, estimate].find((count) => mul(count, cost) <= available) ?? estimate - 1;
  const quantity = mul(units, unit);
  return quantity < new Deci(minimum).toNumber() ? 0 : quantity;
}

/** What that costs, fees included, rounded up to a whole amount. */
export function calcBuyAvlMoney(money: Numeric, price: Numeric, units: Units = {}): number {
  const { fee = DEPOSIT_RATE } = units;
  return new Deci(calcBuyAvl(money, price, units)).mul(price).mul(add(1, fee)).ceil().toNumber();
}

/** How much has to be sold for an amount. */
export function calcSaleAvl(money: Numeric, price: Numeric): number {
  const quantity = new Deci(price).gt(0) ? new Deci(money).div(price).toNumber() : 0;
  return Number.isFinite(quantity) ? quantity : 0;
}

/** An amount with the fees that are frozen along with it. */
export function calcMoneyDepositRate(amount: Numeric, rate: number = DEPOSIT_RATE): number {
  const value = new Deci(amount);
  return value.gt(0) ? value.mul(add(1, rate)).round(2).toNumber() : 0;
}

/** What is left of a quantity beside its whole units. */
function oddPart(qty: number, unit: number): number {
  return sub(qty, calcMinUtil(qty, unit));
}

/**
 * A sale takes the odd shares of a holding whole or not at all: the exchange takes no order that would split them.
 * `keepWhenOdd` leaves a quantity alone as long as the holding has any.
 */
export function getOddShare(qty: number, available: number, unit = DEFAULT_UNIT, keepWhenOdd = false): number {
  const odd = oddPart(available, unit);
  const oddLeft = oddPart(sub(available, qty), unit);
  if ((keepWhenOdd && odd > 0) || oddLeft === 0 || feq(oddLeft, odd)) return qty;
  return add(calcMinUtil(qty, unit), oddLeft > odd ? odd : 0);
}

/** The largest repo amount, in hundreds of the unit, that money can buy and still pay its fee. */
export function calcBuyBackAmtAvl(money: Numeric, unit: number | undefined, rate = 0): number {
  const available = new Deci(money);
  if (!available.isFinite() || !unit || available.lt(0)) return 0;
  const step = mul(unit, 100);
  const fee = rate > 1 || rate < 0 ? BUY_BACK_FEE : rate;
  let amount = calcMinUtil(available.div(add(1, fee)), step);
  while (amount > 0 && available.sub(amount).lt(mul(amount, fee || BUY_BACK_FEE))) amount = sub(amount, step);
  return amount;
}

/** The value to so many places, halves up; 0 when there is none. */
export function round(value: Numeric, places = 0): number {
  const result = roundTo(value, places);
  return Number.isNaN(result) ? 0 : result;
}
