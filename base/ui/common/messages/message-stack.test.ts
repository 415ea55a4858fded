/*
 * Runs the stack on a clock that is moved by hand, so that each message's end can be checked to
 * the millisecond. Every test begins with a new clock and an empty stack.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { type MessageOptions, MessageStack } from './message-stack';

let clock: ManualClock;
let stack: MessageStack<string>;
beforeEach(() => {
  clock = new ManualClock();
  stack = new MessageStack(clock);
});
const show = (look: string, more?: Partial<MessageOptions<string>>) => stack.show({ kind: 'info', look, ...more });
const seen = () => stack.messages.map(({ look }) => look);

test('messages go when their time is over, errors later, and nothing goes while somebody reads', () => {
  show('info');
  const error = show('error', { kind: 'error' });
  show('stays', { duration: 0 });
  clock.advance(3000);
  expect(seen()).toEqual(['error', 'stays']);
  stack.hold(error);
  // others may be over meanwhile, as what was under way
  stack.close(show('loading', { duration: 0 }));
  // `hold` has stopped the timers, so even a minute ends nothing. Letting go starts the error's
  // 6000 ms afresh, though 3000 had passed before.
  clock.advance(60_000);
  stack.hold(undefined);
  clock.advance(5999);
  expect(seen()).toEqual(['error', 'stays']);
  clock.advance(1);
  expect(seen()).toEqual(['stays']);
  // who closes what he reads has read it, and the next one goes again
  const read = show('read');
  stack.hold(read);
  stack.close(read);
  show('info');
  clock.advance(3000);
  expect(seen()).toEqual(['stays']);
});

// "b" ends "a" but not "other", which has another owner. "c" is shown at 2000 and again at 4000,
// which moves its end from 5000 to 7000: at 6000 it is the one left.
test('a message makes room for the next of its kind, and one that is shown is not shown again', () => {
  show('a', { owner: 'api', max: 1 });
  show('other', { owner: 'notices' });
  show('b', { owner: 'api', max: 1 });
  clock.advance(2000);
  show('c', { key: 'offline' });
  clock.advance(2000);
  show('c', { key: 'offline' });
  clock.advance(2000);
  expect(seen()).toEqual(['c']);
});

test('owners hear how many of theirs are shown, and a message ends once', () => {
  const told: unknown[] = [];
  const onClose = vi.fn();
  stack.onChange(({ owner, change, count }) => told.push(`${owner} ${change} ${count}`));
  const first = show('a', { owner: 'api', onClose });
  show('b', { owner: 'notices' });
  show('c', { owner: 'api' });
  stack.close(first);
  // The second call finds no such id, so it neither tells nor calls `onClose`.
  stack.close(first);
  expect(told).toEqual(['api show 1', 'notices show 1', 'api show 2', 'api hide 1']);
  expect(onClose).toHaveBeenCalledTimes(1);
});
