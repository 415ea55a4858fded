import type { Clock } from './clock';
import { formatDate } from './date';
import type { Disposable } from './lifecycle';
import { processLog } from './process-log';

/** How often the clock is looked at, in ms. */
const EVERY = 60_000;
/** What the firm publishes for a day is there by then, before anybody trades: 8:45, in ms. */
const PUBLISHED = 8.75 * 3_600_000;
/** Sessions of the night are over by then, and nobody has come to work: 4:00, in ms. */
const NIGHT_ENDS = 4 * 3_600_000;

/** Until what didn't come is asked for again, in ms: at first, as a computer that wakes up has no line yet, and at last. */
const SOON = 60_000;
const LATEST = 10 * 60_000;
/** After so many rounds it is told that what is there is the day before's. */
const PATIENCE = 3;

/** Reads anew what holds for a day. It rejects when that didn't come. */
export type Renew = () => Promise<unknown>;

/** The last day of which the firm has published what holds on it, as yyyyMMdd: in the early morning that is yesterday. */
export const publishedDay = (now: number): string => formatDate('yyyyMMdd', new Date(now - PUBLISHED));

/** Of two moments that give the same, what was reckoned at one holds at the other: no night, and no new day's data lies between them. */
export const reckonedDay = (now: number): string =>
  `${formatDate('yyyyMMdd', new Date(now - NIGHT_ENDS))} ${publishedDay(now)}`;

export interface DayListsHost {
  readonly clock: Pick<Clock, 'every' | 'passed'>;
  /** The firm's time. */
  now(): number;
  isWanted(): boolean;
  /** One after the other. Those that are there when the day begins. */
  readonly lists: Iterable<Renew>;
  /** These don't come. Once a day. */
  tellOld?(left: readonly Renew[]): void;
}

/** Lists that were read at the login, or since, are read anew each morning: users have logged in before, or days ago. */
export function followDayLists({ clock, now, isWanted, lists, tellOld }: DayListsHost): Disposable {
  let day = publishedDay(now());
  let due: readonly Renew[] = [];
  let [next, rounds] = [0, 0];
  let isAsking = false;
  return clock.every(EVERY, () => {
    const today = publishedDay(now());
    if (today > day) [day, due, next, rounds] = [today, [...lists], 0, 0];
    // what is left over at midnight, as after a weekend, would be taken for the next day's, which isn't there yet
    const isPublished = formatDate('yyyyMMdd', new Date(now())) === today;
    if (isAsking || !due.length || !isPublished || clock.passed() < next || !isWanted()) return;
    isAsking = true;
    void leftOf(due).then((left) => {
      isAsking = false;
      if (day !== today) return;
      due = left;
      next = clock.passed() + Math.min(LATEST, SOON * 2 ** rounds++);
      if (left.length && rounds === PATIENCE) tellOld?.(left);
    });
  });
}

async function leftOf(due: readonly Renew[]): Promise<Renew[]> {
  const left: Renew[] = [];
  for (const renew of due) {
    await renew().catch((error) => {
      processLog.warn('[followDayLists] what holds today is asked for again', error);
      left.push(renew);
    });
  }
  return left;
}
