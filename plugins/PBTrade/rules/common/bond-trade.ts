/*
 * Works out quantities, amounts and price notes for bond orders. Both sides value a bond through
 * `costOf`, the price including accrued interest, so what can be bought and what a sale brings
 * rest on the same figure. The sides and the check of the typed number are bundled in `bondTrade`
 * and handed to `InstrRules`, which `BondTradeRules` extends with the price in the other quotation
 * and the interest of all accounts.
 */
import {
  type Account,
  add,
  calcMinUtil,
  calcSaleAvl,
  Deci,
  dirtyPrice,
  formatMoneyDefault,
  formatNumWithUnit,
  getAccruedInterest,
  isCleanQuoted,
  moneyForBuying,
  mul,
  netpriceflag,
  nextInterest,
  numberOf,
  numTypeConst,
  opTypeConst,
  round,
  sub,
} from '@ob/trade';
import { faceOf } from './bond-face';
import { InstrRules } from './instr-rules';
import type { Availability, OrderForm, OrderInput, OrderRow } from './order-form';
import type { Business, RulesHost } from './order-rules-base';
import { type Side, sellable, selling, typedPrice } from './sides';
import type { Check } from './stock-checks';

// Bonds on the exchanges. They are paid for with the interest that has accrued, and cost no fee.

const PLACES = 8;

/**
 * Without a typed price 0 is used, so the result then rests on the interest alone.
 */
const costOf = (form: OrderForm) =>
  dirtyPrice(form.cache, form.input.market ?? '', form.input.stkcode ?? '', typedPrice(form) || 0);

const whole = ({ security }: OrderForm, qty: number) => calcMinUtil(qty, security?.buyunit);
const affordable = (form: OrderForm, money: number) => whole(form, calcSaleAvl(money, costOf(form)));
/**
 * The account's money is turned into a quantity at `costOf`, then fitted to the buying unit by
 * `whole`.
 */
const buyable = (form: OrderForm, asset: Account) => affordable(form, moneyForBuying(asset));

const buyBond: Side = {
  label: '可买',
  quantity: buyable,
  // 20 bonds at a cost of 101.2345 come to 2024.69.
  amount: (form, asset) => round(mul(buyable(form, asset), costOf(form)), 2),
  ofMoney: affordable,
  whole,
  over: (most, isCut) =>
    isCut
      ? `指令买入数量超出账户资金最大可买数量，取账户最大可买数量${most}张。`
      : `指令买入数量超出账户资金最大可买数量${most}张，请确认核实。`,
};

/**
 * Amount and message must stay below the spread, since they replace what `selling` supplies.
 */
const sellBond: Side = {
  ...selling({ price: costOf }),
  amount: (form, asset) => round(mul(sellable(form, asset), costOf(form)), 2),
  over: (most, isCut) =>
    isCut
      ? `指令卖出数量超出账户持仓最大可卖数量，取账户最大可卖数量${most}张。`
      : `指令卖出数量超出账户持仓最大可卖数量${most}张，请确认核实。`,
};

export const wrongUnit = (unit: number) => `债券交易面额需为${formatNumWithUnit(faceOf(unit))}元面额或者其整数倍`;

const typed: Check = ({ input, security }) => {
  const { num, numType = numTypeConst.NUM_TYPE, opType } = input;
  // The tests below are written as `!(value > 0)` so that a number that can't be read (`NaN`)
  // fails along with 0 and negative ones.
  const value = numberOf(num as number);
  // what is held may be sold to the last bond, but a face value may come to a part of one
  const unit = opType === opTypeConst.Sale ? 1 : security?.buyunit || 1;
  const step = security?.priceunit;
  // No unit, or a unit of 0, means no test. Decimal arithmetic is needed because plain `0.3 % 0.1`
  // leaves a remainder. With a unit of 10, buying 25 leaves 5 and fails, while selling 25 is
  // tested against 1 and passes.
  const isSplit = (by: number | undefined) => Boolean(by) && new Deci(value).mod(by).toNumber() !== 0;
  if (numType === numTypeConst.NUM_TYPE) {
    return [
      { isError: !(value > 0), errorMsg: '请输入正确的数量', errorField: 'num' },
      { isError: isSplit(unit), errorMsg: wrongUnit(unit), errorField: 'num' },
    ];
  }
  if (numType !== numTypeConst.MONEY_TYPE) return [];
  return [
    { isError: !(value > 0), errorMsg: '请输入正确的价格', errorField: 'num' },
    { isError: isSplit(step), errorMsg: '价格变动单位不符合变动单位', errorField: 'num' },
  ];
};

const bondTrade: Business = {
  sides: { [opTypeConst.Buy]: buyBond, [opTypeConst.Sale]: sellBond },
  checks: [typed],
  // however large: the exchange has no cap for one order
  quantityRemark: () => '',
};

export interface BondCalcInfo extends Availability {
  /** The price in the way in which the bond is not quoted. */
  price: number | string;
  /**
   * Tells how the bond is quoted, that is, the kind of price typed in; `price` above is of the
   * opposite kind.
   */
  tradePriceType: string;
}

export class BondTradeRules extends InstrRules {
  constructor(host: RulesHost) {
    super(host, bondTrade);
  }

  getCalcInfo(input: OrderInput): BondCalcInfo {
    const { market = '', stkcode = '', opType = '', funds = [], price } = input;
    const { cache } = this.host;
    const isClean = isCleanQuoted(cache, market, stkcode);
    const interest = nextInterest(cache, market, stkcode);
    const value = numberOf(price as number) || 0;
    // For a bond quoted with interest, a typed 101.5 with interest of 1.2 gives 100.3.
    const other = isClean ? dirtyPrice(cache, market, stkcode, value) : sub(value, interest);
    // A transfer without a price shows just the interest with its sign: `+` where it is added to
    // the quoted price, `-` where it is taken off.
    const isOpen = opType === opTypeConst.Transfer && !value;
    // Availability is given for exactly one account and only for buying or selling, as `sides` has
    // no other entries.
    const isTold = Boolean(stkcode) && value > 0 && funds.length === 1 && opType in this.business.sides;
    return {
      ...(isTold ? this.calcNumMoneyAvail(input) : { numAvail: 0, placeholder: '' }),
      price: isOpen ? `${isClean ? '+' : '-'}${round(interest, PLACES)}` : round(other, PLACES),
      tradePriceType: isClean ? netpriceflag.netprice : netpriceflag.fullprice,
    };
  }

  /** The price in the way in which the bond isn't quoted, and the interest that all accounts together pay or get. */
  priceNote(input: OrderInput, rows: readonly OrderRow[] = this.calcOrderData(input)): string | undefined {
    // The default `rows` are calculated before this line runs, even if the result is `undefined`,
    // so pass rows that are already at hand.
    const { market = '', stkcode = '', price } = input;
    if (!stkcode || !(numberOf(price as number) > 0)) return undefined;
    const info = this.getCalcInfo(input);
    const other = `${info.tradePriceType === netpriceflag.netprice ? '全价' : '净价'} ${info.price}`;
    // what can't go out costs nothing
    const ordered = rows.filter(({ qty, isHasError }) => qty > 0 && !isHasError);
    // Interest is taken for each account's quantity and then summed, not worked out once on the
    // total.
    const interests = ordered.map(({ qty }) => getAccruedInterest(this.host.cache, market, stkcode, qty));
    return ordered.length ? `${other}　应计利息 ${formatMoneyDefault(add(0, ...interests), 2)}` : other;
  }
}
