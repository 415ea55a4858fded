import { bsFlagConst, businessProps, PBDicts as F, numberOf, opTypeConst, type TradeRow, textOf } from '@ob/trade';
import { action, makeObservable, observableRef } from 'mobx';
import type { RowTerms } from '../../confirm-popups/common/confirmation';

// Trades on Shenzhen's platform for fixed income that both sides have agreed on can be released again, if both want that.

const { XQBJYJCSB, XQSJYJCSB } = bsFlagConst;
const releases = new Set<string>([XQBJYJCSB, XQSJYJCSB]);

/** The instruction itself releases a trade. */
export function isSZFixedIncomeTradeCancel(instr: TradeRow): boolean {
  return releases.has(textOf(instr[F.FN_BSFLAG]));
}

/** What the exchange wants to know of a release: the number that the other side has too, and why. */
export class ReleaseTerms implements RowTerms {
  tradeCancelNo = '';
  tradeCancelReason = '';
  readonly refusal = '';
  readonly tips = '';

  constructor() {
    makeObservable(this, { tradeCancelNo: observableRef, tradeCancelReason: observableRef, set: action });
  }

  set(change: Partial<Pick<ReleaseTerms, 'tradeCancelNo' | 'tradeCancelReason'>>): void {
    Object.assign(this, change);
  }

  applied(row: TradeRow): TradeRow {
    const { tradeCancelNo, tradeCancelReason } = this;
    return { ...row, tradeCancelNo, tradeCancelReason };
  }

  get choice(): string {
    return `${this.tradeCancelNo} ${this.tradeCancelReason}`;
  }

  agreed(): void {}
}

/** The declaration that releases the trade of an instruction. */
export function releaseOrderOf(instr: TradeRow, matches: readonly TradeRow[]): TradeRow {
  const isBuy = businessProps[textOf(instr[F.FN_BSFLAG])]?.opType === opTypeConst.Buy;
  return {
    ...instr,
    bsFlag: isBuy ? XQBJYJCSB : XQSJYJCSB,
    business_id: matches[0]?.[F.FN_BUSINESS_ID],
    price: numberOf(instr[F.FN_INSTRPRICE]),
    num: numberOf(instr[F.FN_INSTRQTY]),
    investstrategy: instr[F.FN_INVESTSTRATEGY],
  };
}
