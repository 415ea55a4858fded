/*
 * Turns a chosen basket and a typed number into a quantity and an amount for each row, and returns
 * where money is short. `fill` picks the way by the basket's `righttype` and by what the number
 * counts: a percentage of holdings, weights, quantities or amounts. Each way rounds or caps the
 * number and ends in `order`. Results are kept in the rows themselves, so the order of steps
 * matters: the totals and the margin read what `order` has just written.
 */
import {
  add,
  bsFlagConst,
  businessProps,
  CashType,
  calcBuyAvl,
  calcMinUtil,
  calcMoneyDepositRate,
  DEPOSIT_RATE,
  Deci,
  div,
  PBDicts as F,
  getOddShare,
  mul,
  numberOf,
  numTypeConst,
  opTypeConst,
  right_type_val,
  round,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type BasketMoney, basketMoney, isOnMargin } from './basket-money';
import { getCreditMarginRate } from './credit-calc';
import { heldQty } from './holdings';
import type { RulesCache } from './order-form';
import { unknownLimit } from './order-remarks';

// How much of each of its securities a basket comes to. The rows are the lists' own, and are written to.

export interface BasketInput {
  opType: string;
  /** What `num` counts: baskets, money or a percentage. */
  type: string;
  num: unknown;
  /** The chosen basket: its securities have quantities, weights or amounts. */
  code?: { data?: TradeRow } | undefined;
}

/** The basket takes more money than the account has. */
export interface Overflow {
  fund: TradeRow;
  buyAvlAmt: number;
  /**
   * What was typed less fees, or the amount or margin that the rows come to.
   */
  curAmt: number;
}

const { ZXRQMC, RQMC, RZMR } = bsFlagConst;
const { AVL_NUM_RATIO_TYPE, TARGET_NUM_RATIO_TYPE } = numTypeConst;
const ofHolding = new Set<string>([AVL_NUM_RATIO_TYPE, TARGET_NUM_RATIO_TYPE]);
/**
 * Ratios are cut to this many places, not rounded, so that shares of a whole don't add up to more
 * than it.
 */
const PLACES = 12;

export const cutTo = (available: number) => `卖出数量已超过账户持仓可用数量，取最大可用数量${available}`;
export const flagOf = (row: TradeRow): string => textOf(row[F.FN_BSFLAG]);
export const sideOf = (row: TradeRow): string => businessProps[flagOf(row)]?.opType ?? '';
const isShort = (row: TradeRow) => flagOf(row) === ZXRQMC || flagOf(row) === RQMC;
export const amountOf = (row: TradeRow, field: string): number => numberOf(row[field]) || 0;

/** What a sale brings is told without fees. */
export function withFees(row: TradeRow, amount: number): number {
  // A flag that `businessProps` doesn't have gives the side '' and so bears the fees too.
  return calcMoneyDepositRate(amount, sideOf(row) === opTypeConst.Sale ? 0 : DEPOSIT_RATE);
}

export class BasketQuantities {
  constructor(private readonly cache: RulesCache) {}

  /** Fills in the quantities and amounts, and says where money is short. */
  fill(rows: readonly TradeRow[], input: BasketInput, fund: TradeRow = {}): Overflow[] {
    const kind = textOf(input.code?.data?.['righttype']);
    // A basket of amounts skips this even with a percentage type: `byAmount` takes `num` as a
    // count of baskets.
    if (kind !== right_type_val.AMT_MODE && ofHolding.has(input.type)) {
      const held = kind === right_type_val.RIGHT_MODE ? F.FN_STKHOLDQTY : F.FN_T0STKAVL;
      const base = input.type === TARGET_NUM_RATIO_TYPE ? F.FN_TARGETQTY : held;
      // 50 becomes the ratio 0.5. Without a kind the rows stay as they are.
      if (kind) this.ofHoldings(rows, new Deci(textOf(input.num)).div(100).trunc(PLACES), base);
      return [];
    }
    const money = basketMoney(input.opType, input.type, input.num, fund);
    const over = money.overFlowAsset ? [{ fund, ...money.overFlowAsset }] : [];
    if (kind === right_type_val.RIGHT_MODE) return [...over, ...this.byWeight(rows, input, { fund, money })];
    if (kind === right_type_val.QUANTITY_MODE) this.byQuantity(rows, numberOf(input.num) || 0);
    else if (kind === right_type_val.AMT_MODE) this.byAmount(rows, numberOf(input.num) || 0);
    else return [];

    const isMargin = input.opType === opTypeConst.MarginBuy;
    // `order` has written the amounts by now, with fees on all but sales; on financing it is the
    // margin that counts.
    const total = isMargin ? this.marginOf(rows) : add(0, ...rows.map((row) => amountOf(row, F.FN_INSTRAMT)));
    const isBuy = isMargin || input.opType === opTypeConst.Buy;
    if (isBuy && total > 0 && total > money.buyAvlAmt) over.push({ fund, buyAvlAmt: money.buyAvlAmt, curAmt: total });
    return over;
  }

  /** The margin that a purchase on financing of this amount takes. */
  marginFor(row: TradeRow, amount: number): number {
    const asset = this.cache.asset(row[F.FN_PROJECTID]);
    const [stkcode, market] = [textOf(row[F.FN_STKCODE]), textOf(row[F.FN_MARKET])];
    const rate = getCreditMarginRate(this.cache, asset, stkcode, market, true, CashType.NORMAL_CASH);
    return round(mul(amount, rate), 2) || 0;
  }

  private marginOf(rows: readonly TradeRow[]): number {
    // Other directions take no margin. The amount is price times ordered quantity, before fees.
    const financed = rows.filter((row) => flagOf(row) === RZMR);
    const amount = (row: TradeRow) => mul(amountOf(row, F.FN_INSTRPRICE), amountOf(row, F.FN_INSTRQTY));
    return round(add(0, ...financed.map((row) => this.marginFor(row, amount(row)))), 2);
  }

  unitsOf(row: TradeRow): { unit: number | undefined; minimum: number | undefined } {
    const security = this.cache.stock(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
    return { unit: security?.buyunit, minimum: security?.minbuyqty };
  }

  /** What the row's account holds of it in the row's scheme. */
  heldIn(row: TradeRow): TradeRow | undefined {
    const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
    return this.cache.holding(row[F.FN_PROJECTID], market, stkcode, { schemeid: row[F.FN_SCHEMEID] });
  }

  /** The same on all of the account's shareholder cards. */
  heldQty(row: TradeRow): number {
    const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
    // This calls the import from `holdings`, not the method itself.
    return heldQty(this.cache, { projectid: row[F.FN_PROJECTID], market, stkcode, schemeid: row[F.FN_SCHEMEID] });
  }

  private whole(row: TradeRow, qty: number): number {
    const { unit, minimum } = this.unitsOf(row);
    return calcMinUtil(qty, unit, minimum);
  }

  /** A sale takes what is available at most, and then with its odd lot. */
  sellable(row: TradeRow, qty: number): number {
    // Purchases and short sales come back as they were, not even rounded to units.
    if (sideOf(row) !== opTypeConst.Sale || isShort(row)) return qty;
    const available = amountOf(this.heldIn(row) ?? {}, F.FN_T0STKAVL);
    // Only written when the limit is passed, and never cleared here. With 150 available, 250
    // wanted comes to 150 and a remark; exactly 150 passes whole and without one.
    if (qty > available) row[F.FN_REMARK] = unknownLimit(this.cache, row[F.FN_PROJECTID]) || cutTo(available);
    return qty >= available ? available : this.whole(row, qty);
  }

  private byQuantity(rows: readonly TradeRow[], baskets: number): void {
    for (const row of rows) {
      const [price, one] = [amountOf(row, F.FN_INSTRPRICE), amountOf(row, 'qty')];
      // These two amounts tell of one basket, not of the order: at a price of 10 with 200 in a
      // basket, 3 baskets order 600 while this stays 2000.
      const ofBasket = round(mul(price, one), 2);
      const wanted = mul(one, baskets);
      row[F.FN_EX_CALC_INSTRAMT] = ofBasket;
      row[F.FN_EX_CALC_DEPOSIT_INSTRAMT] = withFees(row, ofBasket);
      this.order(row, sideOf(row) === opTypeConst.Buy ? this.whole(row, wanted) : this.sellable(row, wanted));
    }
  }

  private byAmount(rows: readonly TradeRow[], baskets: number): void {
    for (const row of rows) {
      const price = amountOf(row, F.FN_INSTRPRICE);
      // Without a price nothing is ordered, which also avoids dividing by 0. An amount of 10000, 2
      // baskets and a price of 12.5 want 1600; a negative amount counts by its size.
      const wanted = price ? Math.abs(div(mul(amountOf(row, 'stkamt'), baskets), price)) : 0;
      // `sellable` would hand a short sale back unrounded.
      const isWhole = sideOf(row) === opTypeConst.Buy || isShort(row);
      const qty = isWhole ? this.whole(row, wanted) : this.sellable(row, wanted);
      // Here `qty` becomes what is ordered, whereas `byQuantity` reads it as the number in one
      // basket.
      row['qty'] = qty;
      this.order(row, qty);
    }
  }

  /** Money is shared out by weight. Whatever is left of the whole belongs to the last one. */
  private byWeight(
    rows: readonly TradeRow[],
    { opType, num }: BasketInput,
    { fund, money }: { fund: TradeRow; money: BasketMoney },
  ): Overflow[] {
    const total = add(0, ...rows.map((row) => amountOf(row, F.FN_RIGHT_RATE)));
    const baskets = numberOf(num) || 0;
    let rest = 1;
    for (const [index, row] of rows.entries()) {
      const weight = amountOf(row, F.FN_RIGHT_RATE);
      const part = total ? new Deci(weight).div(total).trunc(PLACES).toNumber() : 0;
      // Three equal weights get 0.333333333333 twice, and the last one 0.333333333334. A last row
      // without weight gets nothing, and the rest stays unspent.
      const share = index < rows.length - 1 ? part : weight ? rest : 0;
      rest = sub(rest, share);
      const price = amountOf(row, F.FN_INSTRPRICE);
      // No fee here, since `basketMoney` has already taken it off a typed amount or percentage for
      // purchases.
      const affordable = calcBuyAvl(mul(money.buyAvlAmt, share), price, { ...this.unitsOf(row), fee: 0 });
      const isNothing = baskets > 0 && sideOf(row) === opTypeConst.Buy && affordable === 0;
      // Has to come before `sellable`, whose own remark it would wipe out. It also clears the one
      // from an earlier filling.
      row[F.FN_REMARK] = isNothing ? '篮子成分股分配金额不足，证券数量为0' : '';
      // With nothing typed the shares are still written, but no quantity.
      const qty = baskets ? this.sellable(row, affordable) : 0;
      row[F.FN_EX_INDEX_DETAIL_RATE] = share;
      row[F.FN_EX_INDEX_DETAIL_QTY] = qty;
      row['qty'] = qty;
      this.order(row, qty);
      row[F.FN_EX_CALC_INSTRAMT] = mul(qty, price);
      // `order` must have run: this copies its amount with fees, beside the one without.
      row[F.FN_EX_CALC_DEPOSIT_INSTRAMT] = row[F.FN_INSTRAMT];
    }
    if (!isOnMargin(opType) || opType === opTypeConst.MarginSale) return [];
    const margin = this.marginOf(rows);
    // Measured against all that the account has, not against the part that was typed.
    return margin > money.amtAvl ? [{ fund, buyAvlAmt: money.amtAvl, curAmt: margin }] : [];
  }

  /** A share of what is held, or of what is to be held. */
  private ofHoldings(rows: readonly TradeRow[], ratio: Deci, base: string): void {
    for (const row of rows) {
      const held = this.heldIn(row);
      // Comes first because `base` is read from the row below. Without a holding the row's own
      // fields count.
      if (held) for (const field of heldFields) row[field] = held[field] ?? 0;
      const wanted = ratio.mul(amountOf(row, base)).toNumber();
      const most = Math.min(wanted, this.sellable(row, wanted));
      const isSale = sideOf(row) === opTypeConst.Sale;
      this.order(row, isSale ? getOddShare(most, most, this.unitsOf(row).unit) : this.whole(row, most));
    }
  }

  order(row: TradeRow, qty: number): void {
    // The amount follows from this quantity, so both are set together; price times quantity is
    // rounded to cents before fees.
    row[F.FN_INSTRQTY] = qty;
    row[F.FN_INSTRAMT] = withFees(row, round(mul(amountOf(row, F.FN_INSTRPRICE), qty), 2));
  }
}

/**
 * Declared below the class, which works because it is read only once a method runs.
 */
const heldFields = [F.FN_T0STKAVL, F.FN_TARGETQTY, F.FN_STKHOLDQTY];
