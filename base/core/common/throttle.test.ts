/*
 * Checks when `throttle` and `leading` let a call through, on a clock moved by hand.
 */
import { expect, it } from 'vitest';
import { ManualClock } from './clock';
import { leading, throttle } from './throttle';

// 'c' replaces the planned 'b' and runs at 100; 'd' comes at 150 and so waits until 200.
it('runs at once, then at the end of the interval with the latest arguments', () => {
  const clock = new ManualClock();
  const runs: [number, string][] = [];
  const run = throttle((text: string) => runs.push([clock.now(), text]), clock);
  for (const text of ['a', 'b', 'c']) run(text);
  clock.advance(150);
  run('d');
  clock.advance(1000);
  run('e');
  expect(runs).toEqual([
    [0, 'a'],
    [100, 'c'],
    [200, 'd'],
    [1150, 'e'],
  ]);
});

// The press at 2000 is swallowed but restarts the wait, so the one at 6000 counts as 4000 after
// it.
it('takes a second press for the first one', () => {
  const clock = new ManualClock();
  const runs: number[] = [];
  const press = leading(() => runs.push(clock.now()), clock, 3000);
  press();
  clock.advance(2000);
  press();
  clock.advance(4000);
  press();
  expect(runs).toEqual([0, 6000]);
  // a key isn't dead until the clock has caught up
  clock.setNow(0);
  clock.advance(4000);
  press();
  expect(runs).toEqual([0, 6000, 4000]);
});
