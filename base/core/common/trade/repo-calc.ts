import { type Day, daysBetween, isDay, shiftDay } from '../calendar';
import { Deci, round, smaller, sub } from '../decimal';
import type { TradeCache } from './cache';
import { getDenomination, getInterest, getSettleAmt, readNumbers, type SecurityRef, YEAR } from './fixed-income';
import { numberOf, textOf } from './row';
import { findNextTradeDay, isTradeDay, type TradeCalendar } from './trade-days';

// What agreement repos and bond loans come to. Rates and ratios are percentages, amounts yuan, days YYYYMMDD; values may
// be texts as forms hold them. What can't be told is undefined, for a day or a term "", and never 0.

export interface RepoCalcHost {
  readonly cache: Pick<TradeCache, 'asset' | 'bond' | 'holding' | 'stock'>;
  calendar(): TradeCalendar;
  /** The business date. */
  today(): Day;
}

/** A term is typed as days or as the day on which it ends. */
export interface Term {
  days?: unknown;
  date?: unknown;
}

export type RepoCalc = ReturnType<typeof createRepoCalc>;

export function createRepoCalc({ cache, calendar, today }: RepoCalcHost) {
  const hasTerm = ({ days, date }: Term) => readNumbers({ days }) !== undefined || textOf(date) !== '';
  const settledOn = (day: Day) => (isTradeDay(calendar(), day) ? day : findNextTradeDay(calendar(), day));

  return {
    /** The face value of a quantity. */
    getDenomination: ({ qty, ...security }: SecurityRef & { qty: unknown }) => getDenomination(cache, qty, security),

    getMatchamt(of: { denomination: unknown; ratio: unknown }): number | undefined {
      const known = readNumbers(of);
      return known && new Deci(known.denomination).mul(known.ratio).div(100).round(2).toNumber();
    },

    /** What is paid now for an amount that is settled later. */
    getMatchamtSZ(of: { settleAmt: unknown; rate: unknown; days: unknown }): number | undefined {
      const known = readNumbers(of);
      const growth = known && new Deci(known.rate).div(100).mul(known.days).div(YEAR).add(1);
      return growth && !growth.eq(0) ? new Deci(known.settleAmt).div(growth).round(2).toNumber() : undefined;
    },

    getRatio(of: { matchamt: unknown; denomination: unknown }): number | undefined {
      const known = readNumbers(of);
      if (!known || new Deci(known.denomination).eq(0)) return undefined;
      const ratio = new Deci(known.matchamt).div(known.denomination);
      return smaller(ratio, 1e-6) ? 0 : ratio.mul(100).round(2).toNumber();
    },

    /** Runs over the days of use, which may be others than the term. */
    getInterest: ({ amount, days, rate }: { amount: unknown; days: unknown; rate: unknown }) =>
      getInterest(amount, days, rate),

    getInterestSZ(of: { settleAmt: unknown; matchamt: unknown }): number | undefined {
      const known = readNumbers(of);
      return known && round(sub(known.settleAmt, known.matchamt), 2);
    },

    /** The yearly rate that brings such an interest. */
    getPrice(of: { amount: unknown; interest: unknown; days: unknown }): number | undefined {
      const known = readNumbers(of);
      if (!known) return undefined;
      const yearly = new Deci(known.days).mul(known.amount).div(YEAR);
      return yearly.eq(0) ? 0 : new Deci(known.interest).div(yearly).mul(100).round(3).toNumber();
    },

    getSettleAmt: ({ matchamt, interest }: { matchamt: unknown; interest: unknown }) =>
      getSettleAmt(matchamt, interest),

    getMatchDate: (term: Term): Day => (hasTerm(term) ? today() : ''),

    /** On which the money is paid. */
    getFirstSettleDate: (term: Term): Day => (hasTerm(term) ? settledOn(today()) : ''),

    /** The day on which a term ends. */
    getBuybackMatchdate({ from, days }: { from: unknown; days: unknown }): Day {
      const [start, known] = [textOf(from), readNumbers({ days })];
      return known && isDay(start) ? shiftDay(start, Math.trunc(Number(known.days))) : '';
    },

    /** On which the money comes back: what ends on a holiday is settled after it. */
    getSettleDate: (date: unknown): Day => settledOn(textOf(date)),

    /** The days of use, by the calendar. */
    getTakeUpDay(of: { firstSettleDate: unknown; settleDate: unknown }): number | undefined {
      const [from, to] = [textOf(of.firstSettleDate), textOf(of.settleDate)];
      return isDay(from) && isDay(to) ? daysBetween(from, to) : undefined;
    },

    getBuybackDays({ from, to }: { from: unknown; to: unknown }): string {
      const [first, last] = [textOf(from), textOf(to)];
      return isDay(first) && isDay(last) ? String(daysBetween(first, last)) : '';
    },

    /** The days that are left of a bond. */
    getInstrDuration: ({ market, code }: SecurityRef) => cache.bond(market, code)?.leftterm,

    /** What an account can pledge of a bond today. */
    getAvalNum({ projectid, market, code }: SecurityRef & { projectid: unknown }): number | undefined {
      if (!cache.asset(projectid)) return undefined;
      return numberOf(cache.holding(projectid, market, code)?.['t0stkavl']) || 0;
    },

    getTraderId: (projectid: unknown) => textOf(cache.asset(projectid)?.getTraderInfo?.()['trader_id']),
  };
}
