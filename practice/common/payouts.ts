import { add, round } from '../../base/core/common/decimal';
import { stkType_const as kind, marketType } from '../../base/core/common/vocabulary/codes';
import { daysLater, openDay } from './agreements/interest';
import { noise } from './quotes/trading-day';
import type { Security } from './securities';

// What shares give to whoever holds them, once a year, each on a day of its own: money, and every second one of them a new
// share for ten, some other day.

export type PayoutKind = 'dividend' | 'bonus';

export interface Payout {
  /** YYYYMMDD. */
  readonly day: number;
  /** For one share: yuan, or shares. */
  readonly each: number;
}

const exchanges = new Set<string>([marketType.sh, marketType.sz, marketType.NT]);
const marks = { dividend: '息', bonus: '送' } as const;
const BONUS = 0.1;
const PREFERRED = 4.5;

/** Of the days between these, both included. */
export function payoutsOf(security: Security, what: PayoutKind, from: number, to: number): Payout[] {
  const { code, market, stktype } = security;
  const isPreferred = stktype === kind.fgkyxg;
  if (!exchanges.has(market) || (stktype !== kind.gp && !isPreferred)) return [];
  if (what === 'bonus' && (isPreferred || noise(`${code}十`) < 0.5)) return [];
  const each = what === 'bonus' ? BONUS : isPreferred ? PREFERRED : round(add(0.1, noise(code) / 2), 2);
  const place = Math.floor(364 * noise(code + marks[what]));
  const payouts: Payout[] = [];
  for (let year = Math.floor(from / 10_000) - 1; year <= Math.floor(to / 10_000); year++) {
    const day = openDay(daysLater(year * 10_000 + 101, place));
    if (day >= from && day <= to) payouts.push({ day, each });
  }
  return payouts;
}

/** The last one, that day included. */
export const lastPayout = (security: Security, what: PayoutKind, upTo: number): Payout | undefined =>
  payoutsOf(security, what, daysLater(upTo, -370), upTo).at(-1);
