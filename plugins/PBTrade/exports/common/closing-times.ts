import { type Clock, type Disposable, formatDate } from '@ob/trade';
import type { CloseMarketTime } from './live-exports';

/** The times at which a day's files are written once more. Each comes once a day, by the server's clock. */
export class ClosingTimes {
  private readonly come = new Set<string>();

  constructor(private readonly times: readonly CloseMarketTime[]) {}

  /** Whether one has come since the last question. */
  take(now: Date): boolean {
    const [day, minute] = [formatDate('yyyyMMdd', now), formatDate('hhmm', now)];
    // after this computer's clock is set forward the server's time is wrong, too, until the firm has told it anew
    for (const time of this.come) if (time > `${day}${minute}`) this.come.delete(time);
    const due = this.times
      .map(({ hh, mm }) => `${hh.padStart(2, '0')}${mm.padStart(2, '0')}`)
      .filter((time) => time <= minute && !this.come.has(`${day}${time}`));
    for (const time of due) this.come.add(`${day}${time}`);
    return due.length > 0;
  }
}

/** What is owed since a closing time came. */
export interface Closing {
  /** It was over when exports began: files that are there stay as they are. */
  readonly isLate: boolean;
  /** What is written and needs no second try. */
  readonly done: Set<unknown>;
}

export interface ClosingRunsHost {
  readonly clock: Clock;
  readonly times: readonly CloseMarketTime[];
  /** How often it is looked whether a time has come, in milliseconds. */
  readonly every: number;
  /** Between two tries, at least. */
  readonly pause: number;
  /** The server's time of day. */
  now(): Date;
  /** Gives what is still missing and why, or "". */
  write(closing: Closing): Promise<string>;
  /** After each try. */
  tell(fault: string): void;
}

/** Writes what closing times ask for, and tries again until nothing is missing: a file may be open elsewhere, or the firm busy. */
export class ClosingRuns implements Disposable {
  private readonly times: ClosingTimes;
  private readonly timer: Disposable;
  private owed: (Closing & { readonly day: string }) | undefined;
  private notBefore = Number.NEGATIVE_INFINITY;
  private isBusy = false;
  private isOver = false;

  constructor(private readonly host: ClosingRunsHost) {
    this.times = new ClosingTimes(host.times);
    this.timer = host.clock.every(host.every, () => void this.look(false));
    void this.look(true);
  }

  dispose(): void {
    this.isOver = true;
    this.timer.dispose();
  }

  private async look(isLate: boolean): Promise<void> {
    const { clock, now, pause, tell, write } = this.host;
    const day = formatDate('yyyyMMdd', clock.now());
    if (this.times.take(now())) {
      this.owed = { isLate, day, done: new Set() };
      this.notBefore = Number.NEGATIVE_INFINITY;
    }
    const { owed } = this;
    if (!owed || this.isBusy || clock.passed() < this.notBefore) return;
    if (owed.day !== day) {
      // files are called after the day on which they are written: these would be taken for those of the new one
      this.owed = undefined;
      return tell(`${owed.day}的文件未能在当日写完，已停止重试`);
    }
    this.isBusy = true;
    const fault = await write(owed);
    this.isBusy = false;
    this.notBefore = clock.passed() + pause;
    if (this.isOver) return;
    if (!fault && this.owed === owed) this.owed = undefined;
    tell(fault && `${fault}。终端会自动重试`);
  }
}
