import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { answersBy, handsOf } from './hands';

test('what a colleague does with an instruction that came back to its approver isn’t his second answer', () => {
  const [own, colleague] = [{ userid: 7 }, { userid: 8 }];
  const recordOf = (lists: object, awaitlist: object[] = []): TradeRow => ({
    ...{ flowtype: '1', instrqty: 100, matchqty: 0, awaitlist },
    instr_operate_list: JSON.stringify(lists),
  });
  const back = recordOf({ transferList: [own] }, [own, colleague]);
  const taken = recordOf({ transferList: [own, colleague] });
  expect([back, taken].map(handsOf(7))).toEqual(['waiting', 'passed']);
  expect([back, taken].map((row) => answersBy(7, row))).toEqual([1, 1]);
  expect(answersBy(7, recordOf({ transferList: [own], refuseList: [own] }))).toBe(2);
});
