import type { Clock } from '../../base/core/common/clock';
import type { Disposable } from '../../base/core/common/lifecycle';
import { daysLater, openDay } from './agreements/interest';
import { momentAt } from './moment';

/**
 * The firm's clock, from which follows everything that it says of days and times. The trading day is the one that it shows:
 * it goes on to the next one with `end`, whatever day it is elsewhere.
 */
export class BusinessDay implements Clock {
  private ahead = 0;
  /** On which days the firm works: weekdays, until its calendar is there. */
  isOpen = (day: number): boolean => openDay(day) === day;

  constructor(private readonly clock: Clock) {}

  /** As 20261231. */
  get today(): number {
    return momentAt(this.now()).date;
  }

  /** The trading day after it. */
  get next(): number {
    const days = Array.from({ length: 30 }, (_, at) => daysLater(this.today, at + 1));
    return days.find((day) => this.isOpen(day)) ?? openDay(days[0]!);
  }

  /** It is the same time of the next trading day. */
  end(): void {
    const [then, { next }] = [new Date(this.now()), this];
    then.setFullYear(Math.floor(next / 10_000), (Math.floor(next / 100) % 100) - 1, next % 100);
    this.ahead += then.getTime() - this.now();
  }

  now(): number {
    return this.clock.now() + this.ahead;
  }

  passed(): number {
    return this.clock.passed();
  }

  counted(): number {
    return this.clock.counted();
  }

  after(ms: number, run: () => void): Disposable {
    return this.clock.after(ms, run);
  }

  every(ms: number, run: () => void): Disposable {
    return this.clock.every(ms, run);
  }
}
