import { add, div, mul, round } from '../../../base/core/common/decimal';

// Simple interest over the days that money or bonds are used. Days are numbers, YYYYMMDD; rates are fractions.

const YEAR = 365;
const DAY_MS = 86_400_000;

const toTime = (day: number) => Date.UTC(Math.floor(day / 10_000), (Math.floor(day / 100) % 100) - 1, day % 100);

export function daysLater(day: number, days: number): number {
  const date = new Date(toTime(day) + days * DAY_MS);
  return date.getUTCFullYear() * 10_000 + (date.getUTCMonth() + 1) * 100 + date.getUTCDate();
}

export const daysBetween = (from: number, to: number): number => (toTime(to) - toTime(from)) / DAY_MS;

/** The day itself, or the Monday after it. */
export function openDay(day: number, step = 1): number {
  return new Date(toTime(day)).getUTCDay() % 6 ? day : openDay(daysLater(day, step), step);
}

export const interestOf = (amount: number, rate: number, days: number): number =>
  round(div(mul(amount, rate, days), YEAR), 2);

export interface Use {
  amount: number;
  rate: number;
  begun: number;
  due: number;
}

/** What an amount costs until it is settled, which no exchange does on a weekend. */
export function costOf({ amount, rate, begun, due }: Use) {
  const [first, last] = [openDay(begun), openDay(due)];
  const days = daysBetween(first, last);
  const interest = interestOf(amount, rate, days);
  return { first, last, days, interest, total: round(add(amount, interest), 2) };
}

/** And what it has cost when it ends today, before its day. */
export function costUntil(today: number, { amount, rate, begun }: Omit<Use, 'due'>) {
  const days = Math.max(0, daysBetween(openDay(begun), today));
  const interest = interestOf(amount, rate, days);
  return { days, interest, total: round(add(amount, interest), 2) };
}
