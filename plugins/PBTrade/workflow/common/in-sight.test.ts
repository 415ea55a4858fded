/*
 * Moves a `ManualClock` by hand to check both guards against answers given too fast. `InSight`
 * must have known a row unchanged for `READING` before it counts as seen, and `InHand` measures a
 * press against the last change that the user didn't make. Each case of the table changes what is
 * drawn after a minute's rest.
 */
import { PBDicts as F, ManualClock, READING, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { InHand, InSight } from './in-sight';

const instr = (kid: string, over: TradeRow = {}): TradeRow => ({
  ...{ kid, [F.FN_INSTRQTY]: 300, [F.FN_EX_CURRENT_INSTROPERTYPE]: '1' },
  ...over,
});

test('what has come, or is another than it was, a moment ago has been read by nobody', () => {
  const clock = new ManualClock();
  const sight = new InSight(clock);
  const row = instr('a');
  expect(sight.isSeen(row)).toBe(false);
  sight.see(row);
  clock.advance(READING - 1);
  expect(sight.isSeen(row)).toBe(false);
  clock.advance(1);
  // Seeing the same row again keeps its first time; if it started anew, the next check would fail.
  sight.see(row);
  expect(sight.isSeen(row)).toBe(true);
  // records change in place
  row[F.FN_INSTRQTY] = 3000;
  expect(sight.isSeen(row)).toBe(false);
  sight.see(row);
  expect(sight.isSeen(row)).toBe(false);
});

test.each<[string, (take: (row?: TradeRow) => void, waiting: Set<string>, clock: ManualClock) => void, boolean]>([
  [
    'the next one, once a colleague has taken the first',
    (take, waiting) => waiting.delete('a') && take(instr('b')),
    true,
  ],
  [
    'the next one, which comes when the place is empty',
    (take, waiting) => {
      waiting.delete('a');
      take();
      take(instr('b'));
    },
    true,
  ],
  ['the one that the user has chosen', (take) => take(instr('b')), false],
  ['the same at another quantity', (take) => take(instr('a', { [F.FN_INSTRQTY]: 900 })), true],
  ['the same with a part ordered', (take) => take(instr('a', { [F.FN_ORDERQTY]: 100 })), false],
  [
    'the same with that part taken back',
    (take) => {
      take(instr('a', { [F.FN_ORDERQTY]: 100 }));
      // The part ordered was no change, but it replaced the row that is kept, so its return is
      // measured against 100 ordered.
      take(instr('a'));
    },
    true,
  ],
  [
    'what has come where nothing was left',
    (take, waiting, clock) => {
      waiting.delete('a');
      take();
      clock.advance(60_000);
      take(instr('b'));
    },
    true,
  ],
])('a press a moment after its button is about %s', (_, change, isNew) => {
  const clock = new ManualClock();
  const waiting = new Set(['a', 'b']);
  const hand = new InHand(clock, (kid) => waiting.has(kid));
  hand.take(instr('a'));
  clock.advance(60_000);
  change((row) => hand.take(row), waiting, clock);
  const at = clock.counted();
  // A press at `at - 1` comes before a change made at `at`: -1 is below `READING`, so it is new.
  // At `at + READING` the difference is no longer below it.
  expect([at - 1, at + READING].map((press) => hand.isNew(press))).toEqual([isNew, false]);
});
