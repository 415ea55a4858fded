import { buildStkid } from '../../../base/core/common/trade/markets';
import { isBondStkType, isConvertibleBond } from '../../../base/core/common/trade/security-kinds';
import { marketType, CollateralKindCode as settle } from '../../../base/core/common/vocabulary/codes';
import { allotments, type Security } from '../securities';

// What a bond promises, and what is known of it. All of it follows from its code, so that base information, the
// calculator, pledges and settlements say the same. A coupon is paid once a year, and a year has 365 days.

export const YEAR = 365;
export const FACE = 100;

export interface BondTerms {
  /** Of the yearly coupon, in per cent. */
  rate: number;
  /** Days until it is paid back. */
  left: number;
}

export const isBond = ({ stktype, code }: Security) => isBondStkType(stktype, code);

/** Neither an order code nor one that is still to be listed. */
export const isTradedBond = (one: Security) => isBond(one) && !one.standsFor && !one.issue && !allotments.includes(one);

/** Terminals ask for what is behind an order code as they do for bonds. */
export const hasBondInfo = (security: Security) => isBond(security) || security.standsFor !== undefined;

export function termsOf({ code }: Security): BondTerms {
  return { rate: 2 + (Number(code.slice(-2)) % 20) / 10, left: 200 + (Number(code.slice(-3)) % 30) * 100 };
}

/** Of the running year, for 100 yuan, so many days before the bond is paid back. */
export function accruedInterest({ rate }: Pick<BondTerms, 'rate'>, left: number): number {
  const untilCoupon = ((left - 1) % YEAR) + 1;
  return (rate * (YEAR - untilCoupon)) / YEAR;
}

/** Convertible bonds are quoted with their interest. */
export const isQuotedClean = ({ stktype }: Security) => !isConvertibleBond(stktype);

export function interestOf(security: Security): number {
  const terms = termsOf(security);
  return Number(accruedInterest(terms, terms.left).toFixed(8));
}

/** What is paid for a bond beside its price. */
export const interestBeside = (security: Security): number =>
  isBond(security) && isQuotedClean(security) ? interestOf(security) : 0;

/** What an independent office says that a bond is worth. It looks at none that can be changed into shares. */
export function valuationOf(security: Security): { net: number; full: number } | undefined {
  if (!isBond(security) || !isQuotedClean(security)) return undefined;
  return { net: security.close, full: Number((security.close + interestOf(security)).toFixed(4)) };
}

/** At which a bond counts as standard bonds. */
export const exchangeRateOf = ({ code }: Security): number =>
  Number((0.7 + (Number(code.slice(-2)) % 28) / 100 + 0.0004).toFixed(4));

/** What its issuer owes wasn't paid in time. */
export const isDefaulted = ({ stktype, code }: Security) => stktype === COMPANY && code.endsWith('221');
const COMPANY = '2';

/** In the codes of ratings: AAA, AA+ or AA, and D for who doesn't pay. */
export const ratingOf = (security: Security): string =>
  isDefaulted(security) ? 'A' : 'ZXW'[Number(security.code.slice(-1)) % 3]!;

/** It was another one until lately, for bonds whose codes end in 3 (less) or 6 (more). */
export function exchangeRateChangeOf(security: Security): { last: number; trend: string } {
  const [now, end] = [exchangeRateOf(security), security.code.slice(-1)];
  const last = end === '3' ? now - 0.01 : end === '6' ? now + 0.01 : now;
  return { last: Number(last.toFixed(4)), trend: end === '3' ? '1' : end === '6' ? '2' : '0' };
}

/** One way to settle, or both. */
export function settleTypeOf({ code }: Security): string {
  return [settle.DBJFDBJS, settle.DBJS, settle.FDBJS][Number(code.slice(-1)) % 3]!;
}

export function mayBeSettled(security: Security, type: string): boolean {
  const known = settleTypeOf(security);
  return known === type || (known === settle.DBJFDBJS && (type === settle.DBJS || type === settle.FDBJS));
}

/** Where it is traded: marks of two characters each. */
export function platformMarksOf({ market, code }: Security): string {
  const isOnBoth = Number(code.slice(-1)) !== 5;
  if (market === marketType.sh) return isOnBoth ? '2H2I' : '2H';
  return market === marketType.sz ? (isOnBoth ? '0U0W' : '0W') : '';
}

export const stkidOf = ({ market, code }: Security) => buildStkid(market, code);
