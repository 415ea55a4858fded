/*
 * Asks one ClosingTimes repeatedly, so the answers depend on the order of the calls.
 */
import { expect, test } from 'vitest';
import { ClosingTimes } from './closing-times';

test('a closing time comes once a day, and once more when the clock had been ahead of it', () => {
  const times = new ClosingTimes([{ hh: '15', mm: '5' }]);
  const at = (day: number, hour: number, minute = 0) => times.take(new Date(2026, 5, day, hour, minute));
  // The minute '5' is padded to 05, so 15:00 is 1500, before 1505.
  expect([at(10, 15), at(10, 15, 5), at(10, 16), at(11, 9), at(11, 15, 30)]).toEqual([false, true, false, false, true]);
  // set forward by a day, and corrected
  expect([at(12, 11), at(13, 16), at(12, 11), at(12, 15, 5), at(13, 15, 5)]).toEqual([false, true, false, true, true]);
});
