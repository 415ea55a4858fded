import { expect, it } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import type { ToPushSide } from './envelope';
import { PushSides } from './push-sides';

it('a side that is stuck says nothing of its line: what came from there is taken for old until it answers', () => {
  const clock = new ManualClock();
  const payload = { url: 'ws://site', conectTime: 1, missedHeartbeats: 0 };
  let isStuck = false;
  const sides = new PushSides({
    clock,
    post(side, message: ToPushSide) {
      if (message.type === 'PING' && !isStuck) sides.receive(side, { type: 'PONG', payload });
    },
  });
  const told: boolean[] = [];
  sides.onAnsweringChange((isAnswering) => told.push(isAnswering));
  sides.connect('ws://site');
  for (const side of ['process', 'thread'] as const) sides.receive(side, { type: 'READY', payload });
  clock.advance(60_000);
  expect(told).toEqual([true]);
  isStuck = true;
  clock.advance(5000);
  expect(told).toEqual([true]);
  clock.advance(5000);
  expect([told, sides.isReady]).toEqual([[true, false], true]);
  isStuck = false;
  clock.advance(2000);
  expect(told).toEqual([true, false, true]);
  // without a line there is nobody to ask
  sides.disconnect();
  expect(clock.pending).toBe(0);
});
