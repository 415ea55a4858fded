import { type Day, isDay, isWeekend, shiftDay } from '../calendar';

/** As the firm sends it: in which markets each day is one of trading, from the first day it knows to the last. */
export interface TradeCalendar {
  readonly min: number;
  readonly max: number;
  readonly [day: string]: unknown;
}

/** Whether a day is traded on in one of these markets, or anywhere. Beyond the calendar only the weekends are known. */
export function isTradeDay(calendar: TradeCalendar, day: Day, markets: readonly string[] = []): boolean {
  if (!isDay(day)) return false;
  if (Number(day) < calendar.min || Number(day) > calendar.max) return !isWeekend(day);
  const open = String(calendar[day] ?? '');
  return markets.length ? open.split(',').some((market) => markets.includes(market)) : open !== '';
}

/** The first one after a day; "" after what is none. */
export function findNextTradeDay(calendar: TradeCalendar, day: Day, markets?: readonly string[]): Day {
  // no exchange closes for longer, but a calendar may leave out a market
  for (let days = 1; isDay(day) && days <= 60; days++) {
    const next = shiftDay(day, days);
    if (isTradeDay(calendar, next, markets)) return next;
  }
  return '';
}

/** So many trading days after a day, which doesn't count itself. */
export function calcIncludeTradeDate(
  calendar: TradeCalendar,
  days: number,
  day: Day,
  markets?: readonly string[],
): Day {
  let result = day;
  for (let left = days; left > 0 && result; left--) result = findNextTradeDay(calendar, result, markets);
  return result;
}

/** The first one before a day; "" before what is none. */
export function findLastTradeDay(calendar: TradeCalendar, day: Day, markets?: readonly string[]): Day {
  for (let days = 1; isDay(day) && days <= 60; days++) {
    const before = shiftDay(day, -days);
    if (isTradeDay(calendar, before, markets)) return before;
  }
  return '';
}
