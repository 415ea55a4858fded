import { type Clock, systemClock } from './clock';
import type { Disposable } from './lifecycle';

// When and how many at a time asynchronous work runs. Plugins use these too, so a clock comes last and may be left out.

export type Task<T> = () => T | Promise<T>;

/** What a promise rejects with when its work was taken back before it ran. */
export function canceled(): Error {
  const error = new Error('Canceled');
  error.name = error.message;
  return error;
}

/** A gate that opens once, with a value for everyone who waits at it. */
export class Barrier<T = unknown> {
  private opened = false;
  private pass!: (value: T | true) => void;
  private readonly passed = new Promise<T | true>((resolve) => {
    this.pass = resolve;
  });

  isOpen(): boolean {
    return this.opened;
  }

  open(value?: T): void {
    this.opened = true;
    this.pass(value === undefined ? true : value);
  }

  wait(): Promise<T | true> {
    return this.passed;
  }
}

/** Opens by itself when nobody has opened it in time. */
export class AutoOpenBarrier<T = unknown> extends Barrier<T> {
  private readonly timer: Disposable;

  constructor(ms: number, clock: Clock = systemClock) {
    super();
    this.timer = clock.after(ms, () => this.open());
  }

  override open(value?: T): void {
    this.timer?.dispose();
    super.open(value);
  }
}

/** Runs at most `limit` tasks at once, the others in the order they came. */
export class Limiter {
  private running = 0;
  private readonly waiting: (() => void)[] = [];

  constructor(private readonly limit: number) {}

  /** Tasks that run or wait. */
  get size(): number {
    return this.running + this.waiting.length;
  }

  async queue<T>(task: Task<T>): Promise<T> {
    if (this.running < this.limit) this.running++;
    else await new Promise<void>((resolve) => this.waiting.push(resolve));
    try {
      return await task();
    } finally {
      // the place goes straight to the next one, so that nobody who comes in between overtakes it
      const next = this.waiting.shift();
      if (next) next();
      else this.running--;
    }
  }
}

/** One task after another. */
export class Sequencer extends Limiter {
  constructor() {
    super(1);
  }
}

/** One task after another for each key; the keys do not wait for each other. */
export class SequencerByKey<K> {
  private readonly lanes = new Map<K, Sequencer>();

  async queue<T>(key: K, task: Task<T>): Promise<T> {
    const lane = this.lanes.get(key) ?? new Sequencer();
    this.lanes.set(key, lane);
    try {
      return await lane.queue(task);
    } finally {
      if (lane.size === 0) this.lanes.delete(key);
    }
  }
}

/**
 * One task at a time. Of those that come while one runs, only the latest will run, and everyone who waited gets its
 * result.
 */
export class Throttler {
  private running: Promise<unknown> | undefined;
  private latest: Task<unknown> | undefined;
  private next: Promise<unknown> | undefined;

  queue<T>(task: Task<T>): Promise<T> {
    if (!this.running) return this.run(task);
    this.latest = task;
    this.next ??= this.running.then(
      () => this.runLatest(),
      () => this.runLatest(),
    );
    return this.next as Promise<T>;
  }

  private runLatest(): Promise<unknown> {
    const task = this.latest!;
    this.latest = undefined;
    this.next = undefined;
    return this.run(task);
  }

  private run<T>(task: Task<T>): Promise<T> {
    const result = (async () => task())();
    const settled = () => {
      // with a task waiting, the lane is taken: who comes now joins those who wait
      if (!this.next) this.running = undefined;
    };
    this.running = result;
    result.then(settled, settled);
    return result;
  }
}

/** As a delay: run before anything else does, after the code that runs now. */
export const MicrotaskDelay = Symbol('MicrotaskDelay');
export type Delay = number | typeof MicrotaskDelay;

/** Runs the latest task once the delay has passed without a newer one. All who triggered meanwhile get its result. */
export class Delayer<T> implements Disposable {
  private timer: Disposable | undefined;
  private task: Task<T> | undefined;
  private done: { promise: Promise<T>; resolve(value: T | Promise<T>): void; reject(error: Error): void } | undefined;

  constructor(
    private readonly delay: Delay,
    private readonly clock: Clock = systemClock,
  ) {}

  isTriggered(): boolean {
    return this.timer !== undefined;
  }

  trigger(task: Task<T>, delay: Delay = this.delay): Promise<T> {
    this.task = task;
    this.timer?.dispose();
    this.done ??= openPromise<T>();
    const { promise } = this.done;
    this.timer = after(this.clock, delay, () => this.run());
    return promise;
  }

  /** Takes the waiting task back: those who triggered it get `canceled()`. */
  cancel(): void {
    this.timer?.dispose();
    this.timer = undefined;
    this.done?.reject(canceled());
    this.done = undefined;
  }

  dispose(): void {
    this.cancel();
  }

  private run(): void {
    const { task, done } = this;
    this.timer = undefined;
    this.done = undefined;
    done?.resolve((async () => task!())());
  }
}

/** A `Delayer` whose tasks never overlap. */
export class ThrottledDelayer<T> implements Disposable {
  private readonly delayer: Delayer<T>;
  private readonly throttler = new Throttler();

  constructor(delay: Delay, clock: Clock = systemClock) {
    this.delayer = new Delayer(delay, clock);
  }

  isTriggered(): boolean {
    return this.delayer.isTriggered();
  }

  trigger(task: Task<T>, delay?: Delay): Promise<T> {
    return this.delayer.trigger(() => this.throttler.queue(task), delay);
  }

  cancel(): void {
    this.delayer.cancel();
  }

  dispose(): void {
    this.delayer.dispose();
  }
}

/** The results in the order of the tasks, at most `limit` running at once. After a failure no further task starts. */
export async function concurrency<T>(tasks: readonly Task<T>[], limit: number): Promise<T[]> {
  const results: T[] = [];
  let next = 0;
  let failed = false;
  async function lane(): Promise<void> {
    while (next < tasks.length && !failed) {
      const index = next++;
      try {
        results[index] = await tasks[index]!();
      } catch (error) {
        failed = true;
        throw error;
      }
    }
  }
  await Promise.all(Array.from({ length: Math.max(1, Math.min(limit, tasks.length)) }, lane));
  return results;
}

/** The promise's value, or after `ms` what `onTimeout` returns or throws. */
export function raceTimeout<T, F = undefined>(
  promise: Promise<T>,
  ms: number,
  onTimeout?: () => F,
  clock: Clock = systemClock,
): Promise<T | F> {
  return new Promise((resolve, reject) => {
    const timer = clock.after(ms, () => {
      try {
        resolve(onTimeout?.() as F);
      } catch (error) {
        reject(error);
      }
    });
    const settle = (): void => {
      timer.dispose();
      resolve(promise);
    };
    promise.then(settle, settle);
  });
}

/** Tries up to `tries` times with a pause between; throws what the last try threw. */
export async function retry<T>(task: Task<T>, pause: number, tries: number, clock: Clock = systemClock): Promise<T> {
  for (let left = tries - 1; ; left--) {
    try {
      return await task();
    } catch (error) {
      if (left <= 0) throw error;
      await sleep(pause, undefined, clock);
    }
  }
}

/** Like `retry`; a try that takes longer than `timeout` has failed. */
export function retryWithTimeout<T>(
  task: Task<T>,
  timeout: number,
  pause: number,
  tries: number,
  clock: Clock = systemClock,
): Promise<T> {
  const attempt = () => raceTimeout((async () => task())(), timeout, timedOut, clock);
  return retry(attempt, pause, tries, clock);
}

export function sleep(ms: number, callback?: () => void, clock: Clock = systemClock): Promise<void> {
  return new Promise((resolve) => {
    clock.after(ms, () => {
      callback?.();
      resolve();
    });
  });
}

function timedOut(): never {
  throw new Error('Timeout');
}

function after(clock: Clock, delay: Delay, run: () => void): Disposable {
  if (typeof delay === 'number') return clock.after(delay, run);
  let live = true;
  queueMicrotask(() => live && run());
  return {
    dispose: () => {
      live = false;
    },
  };
}

function openPromise<T>() {
  let resolve!: (value: T | Promise<T>) => void;
  let reject!: (error: Error) => void;
  const promise = new Promise<T>((settle, refuse) => {
    resolve = settle;
    reject = refuse;
  });
  return { promise, resolve, reject };
}
