/*
 * Drives the daily renewal of lists with a clock moved by hand, so that mornings, retries and a
 * weekend pass at once. Each test records what was asked for and compares the record after chosen
 * stretches of time. The start times lie close to 8:45, when a day's lists count as published. The
 * last test checks the day key by itself, without a clock.
 */
import { expect, test } from 'vitest';
import { ManualClock } from './clock';
import { followDayLists, reckonedDay } from './day-lists';

/**
 * Goes minute by minute and lets pending promises settle after each. A round that is still being
 * asked blocks the next one, so without the real timeout retries would come late or not at all.
 */
async function pass(clock: ManualClock, minutes: number): Promise<void> {
  for (let minute = 0; minute < minutes; minute++) {
    clock.advance(60_000);
    await new Promise((resolve) => setTimeout(resolve));
  }
}

test('lists of a day are read anew once they are published; one that fails is asked for again, without the others', async () => {
  const clock = new ManualClock(new Date(2026, 5, 10, 8, 40).getTime());
  const asked: string[] = [];
  const bonds = async () => {
    // `push` returns the new length, so only the very first request fails.
    if (asked.push('bonds') === 1) throw new Error('not yet');
  };
  const rates = async () => void asked.push('rates');
  followDayLists({ ...{ clock, now: () => clock.now(), isWanted: () => true }, lists: [bonds, rates] });
  await pass(clock, 4);
  expect(asked).toEqual([]);
  await pass(clock, 30);
  // At 8:45 both are asked for; a minute later only the one that failed.
  expect(asked).toEqual(['bonds', 'rates', 'bonds']);
  clock.advance(24 * 3_600_000);
  await pass(clock, 1);
  expect(asked.slice(3)).toEqual(['bonds', 'rates']);
});

test('a computer that wakes up without a line doesn’t wait long for it, and who goes by yesterday’s lists is told once', async () => {
  const clock = new ManualClock(new Date(2026, 5, 10, 8, 44).getTime());
  const asked: number[] = [];
  const told: number[] = [];
  // Minutes since 8:45. The test ends at 8:59, so the hour doesn't change and the count stays
  // simple.
  const minute = () => new Date(clock.now()).getMinutes() - 45;
  const securities = async () => {
    asked.push(minute());
    throw new Error('no line');
  };
  const lists = new Set([securities]);
  followDayLists({
    ...{ clock, lists, now: () => clock.now(), isWanted: () => true },
    tellOld: (left) => told.push(minute(), left.length),
  });
  await pass(clock, 15);
  // The waits double: 1, 2 and 4 minutes lead to requests at 0, 1, 3 and 7, and the next would
  // come at 15, after the end. The third failure, at minute 3, is the one that is told, with one
  // list left.
  expect([asked, told]).toEqual([
    [0, 1, 3, 7],
    [3, 1],
  ]);
});

test('who has left his terminal on over the weekend gets Monday’s lists once they are published, not at midnight', async () => {
  // 12 June 2026 is a Friday, and at 9:00 its lists already count as read.
  const clock = new ManualClock(new Date(2026, 5, 12, 9, 0).getTime());
  const asked: string[] = [];
  const securities = async () => void asked.push(new Date(clock.now()).toTimeString().slice(0, 5));
  const isWanted = () => ![0, 6].includes(new Date(clock.now()).getDay());
  followDayLists({ ...{ clock, now: () => clock.now(), isWanted }, lists: [securities] });
  clock.advance(27 * 3_600_000);
  // Saturday noon and 36 hours give Monday 0:00: the lists are wanted again, but the last
  // published day is still Sunday.
  clock.advance(36 * 3_600_000);
  await pass(clock, 10);
  expect(asked).toEqual([]);
  clock.advance(8.5 * 3_600_000);
  await pass(clock, 10);
  expect(asked).toEqual(['08:45']);
});

// The key joins the day counted from 4:00 with the day counted from 8:45; a change in either makes
// it differ. 23:59 and 0:01 share both, as neither hour has been passed in between.
test.each([
  ['is old when a night has passed, though the firm has published nothing yet', [9, 18, 0], [10, 8, 30], false],
  ['is old when the firm has published its day', [10, 8, 30], [10, 8, 50], false],
  ['holds in a session of the night', [9, 23, 59], [10, 0, 1], true],
] as const)('what was reckoned %s', (_what, before, now, holds) => {
  const at = ([day, hour, minute]: readonly [number, number, number]) =>
    reckonedDay(new Date(2026, 5, day, hour, minute).getTime());
  expect(at(before) === at(now)).toBe(holds);
});
