/*
 * Checks the order and timing of the asynchronous helpers without real waiting. The timed cases
 * make their own `ManualClock` and hand it to the helper or to `sleep` inside the tasks, so their
 * timers run only when the test moves it. `advanceAsync` also lets promises settle between timers,
 * since a chained task sets its timer only after the one before has ended.
 */
import { describe, expect, it } from 'vitest';
import {
  AutoOpenBarrier,
  Barrier,
  concurrency,
  Delayer,
  MicrotaskDelay,
  raceTimeout,
  retryWithTimeout,
  SequencerByKey,
  ThrottledDelayer,
  Throttler,
} from './async';
import { ManualClock, sleep } from './clock';

/**
 * Never settles, so that in a race only the timer can bring an end.
 */
const never = new Promise<never>(() => {});

it('lets everyone through a barrier once it is open, with the first value', async () => {
  const barrier = new Barrier<number>();
  const early = barrier.wait();
  expect(barrier.isOpen()).toBe(false);
  barrier.open(5);
  // A promise keeps its first resolution, so the 6 is lost.
  barrier.open(6);
  expect([await early, await barrier.wait(), barrier.isOpen()]).toEqual([5, 5, true]);

  const clock = new ManualClock();
  const automatic = new AutoOpenBarrier(100, clock);
  clock.advance(99);
  expect(automatic.isOpen()).toBe(false);
  clock.advance(1);
  expect(await automatic.wait()).toBe(true);
});

it('runs the tasks of one key in order, past a failure, and other keys beside them', async () => {
  const clock = new ManualClock();
  const lanes = new SequencerByKey<string>();
  const log: string[] = [];
  const step = (name: string, ms: number) => async () => {
    log.push(`${name} starts`);
    await sleep(clock, ms);
    log.push(`${name} ends`);
    if (name === 'a1') throw new Error('a1 failed');
    return name;
  };
  const results = Promise.allSettled([
    lanes.queue('a', step('a1', 20)),
    lanes.queue('a', step('a2', 1)),
    lanes.queue('b', step('b1', 10)),
  ]);
  // a1 runs to 20 and fails, a2 follows from 20 to 21, and b1 ends at 10 in its own lane.
  await clock.advanceAsync(30);
  expect(log).toEqual(['a1 starts', 'b1 starts', 'b1 ends', 'a1 ends', 'a2 starts', 'a2 ends']);
  expect((await results).map((result) => result.status)).toEqual(['rejected', 'fulfilled', 'fulfilled']);
});

it('keeps only the latest task while one runs, and answers all who waited with it', async () => {
  const clock = new ManualClock();
  const throttler = new Throttler();
  const ran: number[] = [];
  const task = (n: number) => async () => {
    ran.push(n);
    await sleep(clock, 10);
    return n;
  };
  const first = throttler.queue(task(1));
  // Hooked on before 2 and 3 come, this queues 4 when 1 has ended but before the throttler starts
  // the waiting task. The lane still counts as taken, so 4 replaces 3, and those who asked for 2
  // and 3 get 4.
  const atItsEnd = first.then(() => throttler.queue(task(4)));
  const waiting = Promise.all([2, 3].map((n) => throttler.queue(task(n))));
  await clock.advanceAsync(40);
  expect([await first, await waiting, await atItsEnd]).toEqual([1, [4, 4], 4]);
  expect(await Promise.all([throttler.queue(task(5)), clock.advanceAsync(10)])).toEqual([5, undefined]);
  expect(ran).toEqual([1, 4, 5]);
});

describe('a delayer', () => {
  it('runs the latest task after a quiet time', async () => {
    const clock = new ManualClock();
    const delayer = new Delayer<string>(50, clock);
    const first = delayer.trigger(() => 'first');
    await clock.advanceAsync(40);
    const second = delayer.trigger(() => 'second');
    // The second trigger at 40 moves the run from 50 to 90; this stops at 89.
    await clock.advanceAsync(49);
    expect(delayer.isTriggered()).toBe(true);
    await clock.advanceAsync(1);
    expect([await first, await second, delayer.isTriggered()]).toEqual(['second', 'second', false]);
    const taken = delayer.trigger(() => 'never');
    delayer.cancel();
    await expect(taken).rejects.toThrow('Canceled');
    expect(await delayer.trigger(() => 'at once', MicrotaskDelay)).toBe('at once');
  });

  it('never overlaps its tasks when throttled', async () => {
    const clock = new ManualClock();
    const delayer = new ThrottledDelayer<void>(10, clock);
    let running = 0;
    let most = 0;
    const task = async () => {
      most = Math.max(most, ++running);
      await sleep(clock, 100);
      running--;
    };
    const all = [delayer.trigger(task)];
    await clock.advanceAsync(20);
    all.push(delayer.trigger(task));
    // The first task runs from 10 to 110. The second is due at 30, but the throttler holds it
    // until 110, and it ends at 210.
    await clock.advanceAsync(300);
    await Promise.all(all);
    expect(most).toBe(1);
  });
});

it('keeps to the limit, answers in task order and starts nothing after a failure', async () => {
  const clock = new ManualClock();
  let running = 0;
  const task = (n: number) => async () => {
    expect(++running).toBeLessThanOrEqual(2);
    await sleep(clock, 10 - n);
    running--;
    return n;
  };
  // Later tasks sleep less: 2 ends at 8, before 1 at 9, yet the results keep the order of the
  // tasks.
  const results = concurrency([1, 2, 3, 4].map(task), 2);
  await clock.advanceAsync(50);
  expect(await results).toEqual([1, 2, 3, 4]);
  expect(await concurrency([], 2)).toEqual([]);

  let started = 0;
  const failing = () => {
    started++;
    throw new Error('refused');
  };
  await expect(concurrency([failing, failing, failing], 1)).rejects.toThrow('refused');
  expect(started).toBe(1);
});

it('gives up waiting in time', async () => {
  const clock = new ManualClock();
  const late = raceTimeout(never, 100, () => -1, clock);
  await clock.advanceAsync(100);
  expect(await late).toBe(-1);
  expect(await raceTimeout(Promise.resolve(1), 100, () => -1, clock)).toBe(1);
  const fail = () => {
    throw new Error('too late');
  };
  // The expectation is attached before the clock moves, or the rejection would come with nobody
  // handling it.
  const refused = expect(raceTimeout(never, 100, fail, clock)).rejects.toThrow('too late');
  await clock.advanceAsync(100);
  await refused;
  expect(clock.pending).toBe(0);

  let tries = 0;
  // Tries time out at 10 and 25, with pauses to 15 and 30, so the third starts and answers at 30.
  const answer = retryWithTimeout(() => (++tries < 3 ? never : 'third'), 10, 5, 3, clock);
  await clock.advanceAsync(30);
  expect(await answer).toBe('third');
});
