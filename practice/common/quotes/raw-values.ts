/*
 * Turns prices, times and dates into the numbers and texts of the quote servers, and steps between
 * days by their local midnights.
 */
import { formatDate } from '../../../base/core/common/date';
import type { Listed } from './listing';
import { startOfDay } from './trading-day';

// Numbers, times and days as the quote servers tell them.

const DAY = 86_400_000;

export function raw(value: number, { priceBase }: Pick<Listed, 'priceBase'>): number {
  return Math.round(value * 10 ** priceBase);
}

/** In hundredths of a per cent. */
export function percent(value: number, of: number): number {
  // 11 against 10 gives 1,000.
  return Math.round((value / of - 1) * 10_000);
}

export function timeText(time: number): string {
  return formatDate('yyyyMMddhhmmssS', new Date(time));
}

export function dayOf(date: string): number {
  return new Date(Number(date.slice(0, 4)), Number(date.slice(4, 6)) - 1, Number(date.slice(6))).getTime();
}

/**
 * A day and a half on is about noon of the next day, so a day of 23 or 25 hours can't upset the
 * step.
 */
export function dayAfter(day: number): number {
  return startOfDay(day + 1.5 * DAY);
}

/** The last weekday. */
export function dayBefore(day: number): number {
  const before = startOfDay(day - DAY / 2);
  return isWeekend(before) ? dayBefore(before) : before;
}

export function isWeekend(day: number): boolean {
  // getDay gives 0 for Sunday and 6 for Saturday, the two without a remainder.
  return new Date(day).getDay() % 6 === 0;
}

export function sum(numbers: readonly number[]): number {
  return numbers.reduce((all, one) => all + one, 0);
}
