import { type Disposable, toDisposable } from './lifecycle';

/** Time as a service gets it: handed in, so that a test can hold it still and a worker can bring its own. */
export interface Clock {
  /** Milliseconds since the epoch: for times of day that are shown, stored or sent. Users set it forward and back. */
  now(): number;
  /**
   * Milliseconds on a stopwatch that only goes forward: for ages, waits and limits. It counts from another moment in each
   * process, so what goes to another one is how much time is left, never a reading of this. It begins near 0: "never yet"
   * is `undefined` or -Infinity. What the machine slept counts, though no timer ran meanwhile.
   */
  passed(): number;
  /** The bare stopwatch, which stands still while the machine sleeps and knows nothing of the time of day: see `Transit`. */
  counted(): number;
  after(ms: number, run: () => void): Disposable;
  every(ms: number, run: () => void): Disposable;
}

declare const performance: { now(): number };
declare const setTimeout: (run: () => void, ms: number) => unknown;
declare const clearTimeout: (id: unknown) => void;
declare const setInterval: (run: () => void, ms: number) => unknown;
declare const clearInterval: (id: unknown) => void;

/** Smaller differences are those of two clocks that don't run quite alike. */
const STEP = 1000;

/**
 * On some systems what is `counted` leaves out the time that the machine slept, and an order that waited would go out
 * hours later as if it were fresh. The time of day tells. It can't tell a sleep from a clock that was set forward, and what
 * waits is rather taken for too old than for younger than it is.
 */
export function stopwatch(now: () => number, counted: () => number): () => number {
  let slept = 0;
  let ahead = now() - counted();
  return () => {
    const time = counted();
    const step = now() - time - ahead;
    if (Math.abs(step) > STEP) {
      ahead += step;
      slept += Math.max(0, step);
    }
    return Math.floor(time + slept);
  };
}

/** The running program's own timers. Only the outermost code (a page, a process, a worker) reaches for this one. */
export const systemClock: Clock = {
  now: () => Date.now(),
  passed: stopwatch(
    () => Date.now(),
    () => performance.now(),
  ),
  counted: () => performance.now(),
  after(ms, run) {
    const id = setTimeout(run, ms);
    return toDisposable(() => clearTimeout(id));
  },
  every(ms, run) {
    const id = setInterval(run, ms);
    return toDisposable(() => clearInterval(id));
  },
};

export function sleep(clock: Clock, ms: number): Promise<void> {
  return new Promise((resolve) => {
    clock.after(ms, resolve);
  });
}

const LOOK = 1000;
/** More than a busy program is late. */
export const ASLEEP = 10_000;

/**
 * Says that the machine has slept, within a second of its waking. Lines look as alive then as they did before, and what they
 * have told last as new. A clock that was set forward looks the same.
 */
export function onWaking(clock: Pick<Clock, 'passed' | 'every'>, woke: () => void): Disposable {
  let last = clock.passed();
  return clock.every(LOOK, () => {
    const before = last;
    last = clock.passed();
    if (last - before > LOOK + ASLEEP) woke();
  });
}

/** A clock that stands still until a test moves it. Timers due on the way run in the order of their time. */
export class ManualClock implements Clock {
  private timers: { at: number; every?: number; run: () => void }[] = [];
  private time = 0;
  private slept = 0;

  constructor(private began = 0) {}

  now(): number {
    return this.began + this.passed();
  }

  passed(): number {
    return this.time + this.slept;
  }

  counted(): number {
    return this.time;
  }

  /** As a user does who corrects the computer's time: no time passes, and no timer hears of it. */
  setNow(now: number): void {
    this.began = now - this.passed();
  }

  /** As a machine does whose lid is closed: timers go on afterwards from where they stood. */
  sleep(ms: number): void {
    this.slept += ms;
  }

  after(ms: number, run: () => void): Disposable {
    return this.add({ at: this.time + ms, run });
  }

  every(ms: number, run: () => void): Disposable {
    return this.add({ at: this.time + ms, every: Math.max(1, ms), run });
  }

  get pending(): number {
    return this.timers.length;
  }

  advance(ms: number): void {
    const end = this.time + ms;
    for (;;) {
      const due = this.timers.filter((timer) => timer.at <= end).sort((a, b) => a.at - b.at)[0];
      if (!due) break;
      this.time = Math.max(this.time, due.at);
      if (due.every) due.at += due.every;
      else this.timers = this.timers.filter((timer) => timer !== due);
      due.run();
    }
    this.time = end;
  }

  /** Like `advance`, and lets the promises that a timer settled run before the next timer. */
  async advanceAsync(ms: number, settle = tenTurns): Promise<void> {
    const end = this.time + ms;
    await settle();
    while (this.time < end) {
      const next = Math.min(...this.timers.map((timer) => timer.at), end);
      this.advance(Math.max(0, next - this.time));
      await settle();
    }
  }

  private add(timer: { at: number; every?: number; run: () => void }): Disposable {
    this.timers.push(timer);
    return toDisposable(() => {
      this.timers = this.timers.filter((other) => other !== timer);
    });
  }
}

async function tenTurns(): Promise<void> {
  for (let turn = 0; turn < 10; turn++) await Promise.resolve();
}
