import { expect, test } from 'vitest';
import { ManualClock } from './clock';
import { askReader } from './presses';

test('a yes that comes before anybody can have read the question is none', async () => {
  const clock = new ManualClock();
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
  expect([await askReader(ask, clock), answers.length]).toEqual([true, 1]);
  expect(await askReader(ask, clock)).toBe(false);
});
