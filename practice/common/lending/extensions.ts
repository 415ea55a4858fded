/*
 * Checks a request to let a loan end later and shows the extension as a row. The caller supplies
 * the loan, the quantity still open, today and the way days are counted, and gets back either the
 * values read or a refusal that says why. Dates and whole numbers follow the same rules as for new
 * demands, whose helpers are used here.
 */
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { type DemandStatus, dayIn, dayText, isWhole, momentText } from './demands';
import type { Loan } from './loans';
import { LONGEST } from './offers';

// Loans that shall end later.

export interface Extension {
  readonly id: number;
  readonly clientId: string;
  readonly loan: Loan;
  readonly qty: number;
  readonly days: number;
  readonly from: number;
  readonly to: number;
  readonly rate: number;
  /** Another source may take the place of the first, at its own rate. */
  readonly isAdjustable: boolean;
  readonly validUntil: number | undefined;
  readonly created: number;
  status: DemandStatus;
  /**
   * Holds just what can differ from the request; quantity, length and new end are shown as they
   * were asked for.
   */
  confirmed: { readonly rate: number; readonly day: number } | undefined;
  age: number;
}

type Wanted = Pick<Extension, 'qty' | 'days' | 'to' | 'rate' | 'isAdjustable' | 'validUntil'>;

/** What is wanted, or what is wrong with it. */
export function readExtension(
  asked: TradeRow,
  {
    loan,
    left,
    today,
    daysLater,
  }: { loan: Loan; left: number; today: number; daysLater(day: number, days: number): number },
): Wanted | string {
  const { demandNum, durationNum, compactExpiredDate, rate, acceptAdjustment, expiredDate } = asked;
  if (!left) return '合约已了结，不能展期';
  if (loan.end < today) return '合约已过期，不能展期';
  // A loan is extended for all that is left of it or not at all: with 300 left, asking for 200 is
  // refused.
  if (Number(demandNum) !== left) return `demandNum应为合约剩余数量${left}：${textOf(demandNum)}`;
  if (!isWhole(durationNum, LONGEST)) return `durationNum应为1至${LONGEST}的整数：${textOf(durationNum)}`;
  const [days, to] = [Number(durationNum), dayIn(compactExpiredDate)];
  // The new end is counted from the loan's present end, not from today, and has to agree with the
  // number of days.
  if (!to || to !== daysLater(loan.end, days))
    return `compactExpiredDate与durationNum不符：${textOf(compactExpiredDate)}`;
  if (!(Number(rate) > 0 && Number(rate) < 1)) return `rate应为小数：${textOf(rate)}`;
  if (!['0', '1'].includes(textOf(acceptAdjustment))) return `acceptAdjustment不存在：${textOf(acceptAdjustment)}`;
  const validUntil = textOf(expiredDate) ? dayIn(expiredDate) : undefined;
  // The day is optional, but one that is given must be readable and not before today.
  if (textOf(expiredDate) && !(validUntil && validUntil >= today)) return `expiredDate有误：${textOf(expiredDate)}`;
  return { qty: left, days, to, rate: Number(rate), isAdjustable: textOf(acceptAdjustment) === '1', validUntil };
}

/**
 * Each step of `age` counts as half a second, so at age 4 the last change lies two seconds after
 * creation.
 */
export function extensionRow({ loan, confirmed, ...one }: Extension): TradeRow {
  return {
    ...{ id: one.id, orderNo: `ZQ${one.id}`, orderStatus: one.status, clientId: one.clientId, demandCode: loan.code },
    ...{ stockName: loan.name, demandType: 'EXTEND', oldCompactExpiredDate: dayText(one.from), demandNum: one.qty },
    ...{ durationNum: one.days, compactExpiredDate: dayText(one.to), rate: one.rate, compactId: loan.compactId },
    ...{ beginDate: momentText(one.created).slice(0, 10), createdDate: momentText(one.created) },
    ...{ lastExtendDate: dayText(one.from), expiredDate: one.validUntil ? dayText(one.validUntil) : '' },
    lastModifiedDate: momentText(one.created + 500 * one.age),
    ...(confirmed && {
      ...{ confirmBeginDate: dayText(confirmed.day), confirmDemandNum: one.qty, confirmDurationNum: one.days },
      ...{ confirmCompactExpiredDate: dayText(one.to), confirmRate: confirmed.rate },
    }),
  };
}
