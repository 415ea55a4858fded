import { formatDate } from '@ob/trade';
import type { CloseMarketTime } from './live-exports';

/** The times at which a day's files are written once more. Each comes once a day, by the server's clock. */
export class ClosingTimes {
  private readonly come = new Set<string>();

  constructor(private readonly times: readonly CloseMarketTime[]) {}

  /** Whether one has come since the last question. */
  take(now: Date): boolean {
    const [day, minute] = [formatDate('yyyyMMdd', now), formatDate('hhmm', now)];
    const due = this.times
      .map(({ hh, mm }) => `${hh.padStart(2, '0')}${mm.padStart(2, '0')}`)
      .filter((time) => time <= minute && !this.come.has(`${day}${time}`));
    for (const time of due) this.come.add(`${day}${time}`);
    return due.length > 0;
  }
}
