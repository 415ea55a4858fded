import type { Clock } from './clock';
import { formatDate } from './date';
import type { Disposable } from './lifecycle';
import { processLog } from './process-log';

/** How often the clock is looked at, in ms. */
const EVERY = 60_000;
/** What the firm publishes for a day is there by then, before anybody trades: 8:45, in ms. */
const PUBLISHED = 8.75 * 3_600_000;

/** Until what didn't come is asked for again, in ms. */
const AGAIN = 10 * 60_000;

type Renew = () => Promise<unknown>;

export interface DayListsHost {
  readonly clock: Pick<Clock, 'every' | 'passed'>;
  /** The firm's time. */
  now(): number;
  isWanted(): boolean;
  /** One after the other. Each rejects when it didn't come. */
  readonly lists: readonly Renew[];
}

/** Lists that were read at the login, or since, are read anew each morning: users have logged in before, or days ago. */
export function followDayLists({ clock, now, isWanted, lists }: DayListsHost): Disposable {
  const published = () => formatDate('yyyyMMdd', new Date(now() - PUBLISHED));
  let day = published();
  let due: readonly Renew[] = [];
  let next = 0;
  let isAsking = false;
  return clock.every(EVERY, () => {
    const today = published();
    if (today > day) [day, due, next] = [today, lists, 0];
    if (isAsking || !due.length || clock.passed() < next || !isWanted()) return;
    isAsking = true;
    void leftOf(due).then((left) => {
      isAsking = false;
      if (day !== today) return;
      due = left;
      next = clock.passed() + AGAIN;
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
