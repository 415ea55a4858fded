/*
 * Drives `ReadMarks` with a manual clock and a plain Map as its store; a second instance over the
 * same Map plays the restart.
 */
import { ManualClock } from '@ob/trade';
import { expect, test } from 'vitest';
import { ReadMarks } from './read-marks';

test('what was read today is new again tomorrow, and not after a restart', () => {
  const stored = new Map<string, unknown>();
  const clock = new ManualClock(new Date(2026, 11, 31, 23, 0).getTime());
  const begin = () => new ReadMarks(clock, stored);
  const marks = begin();
  expect([marks.isRead('a'), marks.read('a'), marks.read('a')]).toEqual([false, true, false]);
  expect(begin().isRead('a')).toBe(true);
  // 23:00 plus two hours is 01:00 on 1 January, so the stored date no longer matches.
  clock.advance(2 * 3_600_000);
  expect([marks.isRead('a'), begin().isRead('a')]).toEqual([false, false]);
});
