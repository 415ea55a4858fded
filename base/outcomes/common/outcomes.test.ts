/*
 * Checks how a request's outcome is settled when its answer is late, and how a summary names the
 * row it is about.
 */
import { expect, test } from 'vitest';
import type { LbmAnswer } from '../../backend/common/calls';
import { ManualClock } from '../../core/common/clock';
import { inTheEnd, inTimeOrLater, outcomesIn } from './outcomes';
import { summaryOf } from './summary';

test('a request without an answer is unknown after ten seconds, and its late answer is heard all the same', async () => {
  const clock = new ManualClock();
  // The Promise runs its executor at once, so this is already its resolve function before the
  // clock moves.
  let answer = (_: LbmAnswer) => {};
  const asked = inTimeOrLater(clock, new Promise((resolve) => (answer = resolve)));
  // Nothing has answered yet, so the limit resolves the request as timed out, with the original
  // promise kept as `later`.
  clock.advance(10_000);
  const [outcome] = outcomesIn([{ kid: '1' }], await asked);
  expect(outcome!.state).toBe('unknown');
  answer({ errcode: -5, errmsg: '委托已成交' });
  // `inTheEnd` waits for `later`, where the nonzero code -5 reads as refused.
  expect(await inTheEnd(outcome!)).toMatchObject({ state: 'refused', reason: '委托已成交' });
});

test('what is done with money is called by its account, not by the code of no security', () => {
  const row = { stkcode: '000000', stkname: '东岭银行1号/信用' };
  const told = summaryOf('现金还款', [{ row, state: 'refused', reason: '资金不足' }]);
  expect(told?.text).toBe('现金还款：被拒 1 条（资金不足）：东岭银行1号/信用');
});
