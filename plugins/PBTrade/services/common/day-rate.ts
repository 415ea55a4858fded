import { type Clock, type Disposable, processLog } from '@ob/trade';

export interface DayRateHost {
  readonly clock: Pick<Clock, 'every'>;
  /** Whether somebody is logged in on a day on which there is a rate. */
  isWanted(): boolean;
  /** As yyyyMMdd. */
  today(): string;
  /** Of the rate that the terminal has; '' while it has none. */
  rateDay(): string;
  queryRate(): Promise<unknown>;
}

const EVERY = 60_000;

/**
 * What a Hong Kong dollar costs is published in the morning. Users have logged in before that, or the evening before: asks for
 * it until the day's own is there.
 */
export function followDayRate({ clock, isWanted, today, rateDay, queryRate }: DayRateHost): Disposable {
  let isAsking = false;
  return clock.every(EVERY, () => {
    if (isAsking || !isWanted() || rateDay() >= today()) return;
    isAsking = true;
    void queryRate()
      .catch((error) => processLog.warn('[followDayRate] the rate did not come', error))
      .finally(() => (isAsking = false));
  });
}
