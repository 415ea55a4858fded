import { ManualClock, toDataset } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { UntoldInstrs } from '../../data/common/untold-instrs';
import { MadeUp } from './made-up';

test('without an answer a make-up is free again only when the firm’s records are complete without it', () => {
  const [clock, untold, row] = [new ManualClock(), new UntoldInstrs(), { kid: 'a' }];
  const madeUp = new MadeUp(clock, untold);
  const state = () => madeUp.stateOf(row);
  madeUp.sending([row]);
  expect(state()).toBe('sent');
  madeUp.answered({ row, state: 'unknown', reason: '' });
  // it may still be carried out
  clock.advance(59_000);
  untold.completeUntil(clock.passed());
  expect(state()).toBe('sent');
  clock.advance(1000);
  expect(state()).toBe('doubtful');
  clock.advance(5000);
  expect(state()).toBe('doubtful');
  untold.completeUntil(clock.passed());
  expect(state()).toBe('free');

  madeUp.sending([row]);
  const line = toDataset(['projectid', 'market', 'stkcode', 'ori_paramvalue'], [[1, '1', '600000', '{}']]);
  Object.assign(row, { projectid: 1, market: '1', stkcode: '600000' });
  const [now, missing] = [clock.passed(), vi.fn()];
  untold.sending('order', { instrstk: line }, now, () => 1, missing);
  clock.advance(61_000);
  untold.completeUntil(clock.passed());
  // it is looked for at the firm, where orders may wait
  expect([state(), missing.mock.calls.length]).toEqual(['doubtful', 1]);
  untold.release('order');
  expect(state()).toBe('free');

  madeUp.sending([row]);
  madeUp.answered({ row, state: 'refused', reason: '' });
  expect(state()).toBe('free');
  madeUp.sending([row]);
  madeUp.answered({ row, state: 'done', reason: '' });
  clock.advance(5000);
  untold.completeUntil(clock.passed());
  expect(state()).toBe('sent');
});
