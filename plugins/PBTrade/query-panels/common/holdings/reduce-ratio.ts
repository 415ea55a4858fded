import { calcMinUtil, div, isBondStkType, isBuyBackStkType, mul, numberOf, type TradeRow, textOf } from '@ob/trade';
import { action, makeObservable, observableRef } from 'mobx';
import type { RowTerms } from '../../../confirm-popups/common/confirmation';
import type { RulesCache } from '../../../rules/common/order-form';

// How much of each holding is sold: a share of what can be, the same for all rows.

const ALL = '100';
export const OTHER = 'other';
export const ratios: readonly { readonly value: string; readonly label: string }[] = [
  ...[ALL, '75', '50', '25', '10'].map((value) => ({ value, label: `${value}%` })),
  { value: OTHER, label: '自定义' },
];

/** The exchange's STAR board takes no order for less. */
const STAR_LEAST = 200;
const NOTHING_SOLD = '减持卖出数量为0，该指令将不下达至市场，请确认核实。';

export class ReduceHoldRatioStore {
  select = ALL;
  /** The user's own ratio, in per cent. */
  input = ALL;

  constructor() {
    makeObservable(this, { select: observableRef, input: observableRef, choose: action, type: action });
  }

  choose(select: string): void {
    this.select = select;
  }

  type(input: string): void {
    this.input = input;
  }

  get ratio(): string {
    return this.select === OTHER ? this.input : this.select;
  }

  /** Why nothing can be sold like this, or "". */
  get refusal(): string {
    if (!this.ratio) return '请输入自定义减持比例值。';
    return Number(this.ratio) > 100 ? '减持比例不能超过100%。' : '';
  }
}

/** What is sold of a holding: the whole with its odd lot, or a part in whole units. */
export function reducedQuantity(cache: Pick<RulesCache, 'stock'>, row: TradeRow, ratio: string): number {
  const available = numberOf(row['t0stkavl']) || 0;
  if (!ratio || Number(ratio) === 100) return available;
  const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
  const security = cache.stock(market, stkcode);
  const share = div(mul(available, ratio), 100);
  if (security?.isSTI() && share < STAR_LEAST) return 0;
  const stktype = security?.stktype ?? '';
  const isBond = isBondStkType(stktype, stkcode) || isBuyBackStkType(stktype);
  return calcMinUtil(share, security?.buyunit, isBond ? security?.buyunit : security?.minbuyqty);
}

/** The ratio, and how what it comes to is priced. */
export class ReduceTerms implements RowTerms {
  constructor(
    private readonly cache: Pick<RulesCache, 'stock'>,
    private readonly store: ReduceHoldRatioStore,
    private readonly prices: RowTerms,
  ) {}

  applied(row: TradeRow): TradeRow {
    const qty = reducedQuantity(this.cache, row, this.store.ratio);
    return this.prices.applied({ ...row, qty, remark: qty ? '' : NOTHING_SOLD });
  }

  get refusal(): string {
    return this.store.refusal || this.prices.refusal;
  }

  get tips(): string {
    return this.prices.tips;
  }

  get choice(): string {
    return JSON.stringify([this.store.ratio, this.prices.choice]);
  }

  faultOf(row: TradeRow): string {
    return this.prices.faultOf?.(row) ?? '';
  }

  warningOf(row: TradeRow): string {
    return this.prices.warningOf?.(row) ?? '';
  }

  agreed(): void {
    this.prices.agreed();
  }
}
