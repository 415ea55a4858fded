import { ManualClock } from '@ob/trade';
import { expect, test } from 'vitest';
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
  madeUp.answered({ row, state: 'refused', reason: '' });
  expect(state()).toBe('free');
  madeUp.sending([row]);
  madeUp.answered({ row, state: 'done', reason: '' });
  clock.advance(5000);
  untold.completeUntil(clock.passed());
  expect(state()).toBe('sent');
});
