/*
 * Builds records by hand to check how `handsOf` tells whose turn it is, while `answersBy` counts a
 * user's entries in the operate lists. `answerShown` needs both: the count must have grown, and
 * the hand must fit.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { answerShown, answersBy, handsOf } from './hands';

const own = { userid: 7 };
const recordOf = (lists: object, awaitlist: object[] = []): TradeRow => ({
  ...{ flowtype: '1', instrqty: 100, matchqty: 0, awaitlist },
  instr_operate_list: JSON.stringify(lists),
});

test('what a colleague does with an instruction that came back to its approver isn’t his second answer', () => {
  const colleague = { userid: 8 };
  const back = recordOf({ transferList: [own] }, [own, colleague]);
  const taken = recordOf({ transferList: [own, colleague] });
  expect([back, taken].map(handsOf(7))).toEqual(['waiting', 'passed']);
  expect([back, taken].map((row) => answersBy(7, row))).toEqual([1, 1]);
  // An entry in each list counts: 1 + 1 = 2.
  expect(answersBy(7, recordOf({ transferList: [own], refuseList: [own] }))).toBe(2);
});

test('who passes an instruction on to himself has passed it, and has refused nothing', () => {
  const next = recordOf({ transferList: [own] }, [own]);
  const shows = (wanted: 'passed' | 'refused', before: number) => answerShown(7, wanted)(next, before);
  // With one entry, `before` 1 fails the count. `before` 0 gets past it, and the hand 'waiting'
  // then fits 'passed' but not 'refused'.
  expect([shows('passed', 0), shows('passed', 1), shows('refused', 0)]).toEqual([true, false, false]);
});

test('a purchase for an amount waits for its dealer, though it has no quantity to be matched', () => {
  const purchase = { ...recordOf({}, [own]), instrqty: 0, instramt: 10_000 };
  expect(handsOf(7)(purchase)).toBe('waiting');
});
