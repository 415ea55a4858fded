/*
 * Checks the guards against presses meant for something else, on a manual clock that the fake
 * questions move forward themselves, so no test really waits.
 */
import { expect, test } from 'vitest';
import { ManualClock } from './clock';
import { askReader, onPressLeft, pressQuickKey, watchWaking } from './presses';

test('a yes that comes before anybody can have read the question is none, and its user is told', async () => {
  const clock = new ManualClock();
  let told = 0;
  onPressLeft(() => told++);
  const answers: [ms: number, yes: boolean][] = [
    [180, true],
    [2000, true],
    [180, false],
  ];
  const ask = async () => {
    const [ms, yes] = answers.shift()!;
    clock.advance(ms);
    return yes;
  };
  // The yes after 180 ms is under `READING`, so it is reported and asked again; the one after 2000
  // ms counts. One answer is left for the next call, where a no is accepted at once.
  expect([await askReader(ask, clock), answers.length, told]).toEqual([true, 1, 1]);
  expect(await askReader(ask, clock)).toBe(false);
});

// The first two questions get a quick key 150 ms before their yes, which restarts the reading
// time; the third gets none and is accepted. A fourth would answer no, which ends the asking.
test('a yes right after a quick key is none: that was for what lies below the question', async () => {
  const clock = new ManualClock();
  let questions = 0;
  const ask = async () => {
    clock.advance(2000);
    if (questions++ < 2) pressQuickKey();
    clock.advance(150);
    return questions < 4;
  };
  expect([await askReader(ask, clock), questions]).toEqual([true, 3]);
});

test('a press that wakes the machine means nothing that stood there before, also when no timer has run since', () => {
  const clock = new ManualClock();
  const isWaking = watchWaking(clock);
  clock.advance(60_000);
  expect(isWaking()).toBe(false);
  clock.sleep(3600_000);
  expect(isWaking()).toBe(true);
  // Waking lasts 1000 ms from the look that noticed the gap: 900 is still inside, 1100 is not.
  clock.advance(900);
  expect(isWaking()).toBe(true);
  clock.advance(200);
  expect(isWaking()).toBe(false);
  // a timer may be the first to see it
  clock.sleep(3600_000);
  clock.advance(1000);
  expect(isWaking()).toBe(true);
});
