import { expect, test } from 'vitest';
import type { LbmAnswer } from '../../backend/common/calls';
import { ManualClock } from '../../core/common/clock';
import { inTheEnd, inTimeOrLater, outcomesIn } from './outcomes';

test('a request without an answer is unknown after ten seconds, and its late answer is heard all the same', async () => {
  const clock = new ManualClock();
  let answer = (_: LbmAnswer) => {};
  const asked = inTimeOrLater(clock, new Promise((resolve) => (answer = resolve)));
  clock.advance(10_000);
  const [outcome] = outcomesIn([{ kid: '1' }], await asked);
  expect(outcome!.state).toBe('unknown');
  answer({ errcode: -5, errmsg: '委托已成交' });
  expect(await inTheEnd(outcome!)).toMatchObject({ state: 'refused', reason: '委托已成交' });
});
