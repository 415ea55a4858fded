import { expect, it } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import { type TapName, type TapPlace, Taps } from './taps';

type Press = [from: number, to: number, at?: TapPlace, end?: TapPlace];
const here = { x: 10, y: 10 };

it.each<[string, Press[], string]>([
  ['a short press', [[0, 100]], 'tap sgltap'],
  ['a press that is held', [[0, 800]], ''],
  ['a press that moves', [[0, 100, here, { x: 28, y: 10 }]], ''],
  [
    'two within 400 ms',
    [
      [0, 50],
      [300, 350],
    ],
    'tap tap dbltap',
  ],
  [
    'two with more between them',
    [
      [0, 50],
      [550, 600],
    ],
    'tap sgltap tap sgltap',
  ],
  [
    'two in different places',
    [
      [0, 50],
      [200, 250, { x: 90, y: 10 }],
    ],
    'tap tap sgltap sgltap',
  ],
])('hears of %s', (_what, presses, told) => {
  const clock = new ManualClock();
  const taps = new Taps(clock);
  const heard: TapName[] = [];
  let now = 0;
  const wait = (until: number) => {
    clock.advance(until - now);
    now = until;
  };
  for (const [from, to, at = here, end = at] of presses) {
    wait(from);
    taps.start(at);
    wait(to);
    taps.end(end, (name) => {
      heard.push(name);
      return name === 'dbltap';
    });
  }
  expect(taps.isTaken(here)).toBe(told.includes('dbltap'));
  wait(now + 1000);
  expect([heard.join(' '), taps.isTaken(here)]).toEqual([told, false]);
});
