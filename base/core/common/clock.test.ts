import { expect, it } from 'vitest';
import { stopwatch } from './clock';

it('what waits grows older while the machine sleeps, and never younger', () => {
  let [now, counted] = [1_000_000, 50];
  const passed = stopwatch(
    () => now,
    () => counted,
  );
  const after = (byClock: number, byCount: number) => {
    now += byClock;
    counted += byCount;
    return passed();
  };
  expect(passed()).toBe(50);
  expect(after(200, 200)).toBe(250);
  // set back by an hour
  expect(after(-3_599_900, 100)).toBe(350);
  // asleep for ten minutes
  expect(after(600_000, 0)).toBe(600_350);
  // two clocks that don't run quite alike, read often
  for (let turn = 0; turn < 100; turn++) after(turn % 2, 0.5);
  expect(passed()).toBe(600_400);
});
