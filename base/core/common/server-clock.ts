import type { Clock } from './clock';
import { formatDate } from './date';
import { Emitter } from './lifecycle';

/** The firm tells whole seconds, and its answer was on its way for a while. */
const UNSURE = 1000;
/** More than timers are late. In ms. */
export const LEAP = 3000;
/** Until then the firm has told what time it is, if it can be reached. */
const ASKED = 15_000;
const DAY = 86_400_000;
/** Behind a day that is this computer's. */
const UNTOLD = '?';

/**
 * The firm's time: what it has told last, and since then a stopwatch, so that it stays right whatever users do to this
 * computer's clock. Until it has told any, that clock has to do.
 */
export class ServerClock {
  /** When the stopwatch stood at 0. */
  private begin: number | undefined;
  /** What the stopwatch has added by then for sleep, and since when it has added more. */
  private slept = 0;
  private leaptAt: number | undefined;
  private readonly told = new Emitter<void>();
  readonly onTold = this.told.event;

  constructor(private readonly clock: Pick<Clock, 'now' | 'passed' | 'counted'>) {}

  now(): Date {
    const { begin, clock } = this;
    return new Date(begin === undefined ? clock.now() : begin + clock.passed() - this.doubtful());
  }

  /** The day under which something is kept for `mayBeToday`. */
  get dayToKeep(): string {
    return formatDate('yyyyMMdd', this.now()) + (this.begin === undefined ? UNTOLD : '');
  }

  /**
   * Whether the firm's day may be the one under which something was kept. Before it has told the time its calendar may be a day away
   * from this computer's.
   */
  mayBeToday(kept: unknown): boolean {
    const day = String(kept);
    const days = this.begin === undefined || day.endsWith(UNTOLD) ? [-DAY, 0, DAY] : [0];
    return days.some((away) => day.startsWith(formatDate('yyyyMMdd', new Date(this.now().getTime() + away))));
  }

  /** How far the firm is ahead of this computer's clock, in milliseconds; 0 when nothing shows that they differ. */
  get timeDiff(): number {
    const diff = this.now().getTime() - this.clock.now();
    return Math.abs(diff) < UNSURE ? 0 : diff;
  }

  /** As another process of this computer has found it. */
  set timeDiff(diff: number) {
    this.set(this.clock.now() + diff);
  }

  /**
   * The firm's own words, in whole seconds, `waited` ms after it was asked: they are as old as that at most. What was known
   * to the millisecond stays where it fits them.
   */
  tell(seconds: number, waited = 0): void {
    const known = this.now().getTime();
    const fits = known > seconds - UNSURE && known < seconds + 2 * UNSURE + waited;
    this.set(fits ? known : seconds + (UNSURE + waited) / 2);
  }

  /**
   * A clock that was set forward looks like a sleep. Until the firm says which it was, time goes on from before: for a moment
   * on another day what was sent today would be forgotten, and what is due at an hour would begin.
   */
  private doubtful(): number {
    const counted = this.clock.counted();
    const leap = this.clock.passed() - counted - this.slept;
    if (leap < LEAP) return 0;
    this.leaptAt ??= counted;
    if (counted - this.leaptAt < ASKED) return leap;
    this.slept += leap;
    this.leaptAt = undefined;
    return 0;
  }

  private set(now: number): void {
    const passed = this.clock.passed();
    this.begin = now - passed;
    this.slept = passed - this.clock.counted();
    this.leaptAt = undefined;
    this.told.fire();
  }
}
