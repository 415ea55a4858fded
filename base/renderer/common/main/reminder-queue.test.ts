/*
 * Drives the queue by a clock that moves only when told, so what is on screen can be read at exact
 * moments. The tests show reminders, point, close or let time pass, then compare the ids from left
 * to right.
 */
import { expect, test } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { ReminderQueue } from './reminder-queue';

test('a few reminders are seen at once, the weightiest first, and each for as long as it takes to read it', () => {
  const clock = new ManualClock(0);
  const queue = new ReminderQueue(clock);
  const seen = () => queue.seen.map(({ id }) => id).join();
  for (const id of ['a', 'b', 'c']) queue.show({ id, stays: 1000 });
  queue.show({ id: 'urgent', rank: 3 });
  // `urgent` goes first by rank and `a` by age, yet both stand in order of arrival. As `a` ends by
  // itself, no third place opens.
  expect([seen(), queue.waiting]).toEqual(['a,urgent', 2]);
  queue.point('a');
  clock.advance(5000);
  expect(seen()).toBe('a,urgent');
  queue.point('');
  // Pointing stopped the timer of `a`, so it gets its full 1000 ms again.
  clock.advance(1000);
  expect(seen()).toBe('b,urgent');
  clock.advance(500);
  // it has something new to say
  queue.show({ id: 'b', stays: 1000 });
  // 1400 ms after `b` came up, but only 900 after it was shown anew.
  clock.advance(900);
  expect(seen()).toBe('b,urgent');
  queue.point('urgent');
  queue.close('urgent');
  queue.show({ id: 'urgent', stays: 10 });
  clock.advance(10);
  expect(seen()).toBe('b,c');
  // `b` and `c` end 1000 ms after the close and `urgent`, seen only from then on, 10 ms later:
  // 1010 in all.
  clock.advance(1000);
  expect([seen(), clock.pending]).toEqual(['', 0]);
});

test('what nobody closes keeps nothing else from being seen', () => {
  const clock = new ManualClock(0);
  const queue = new ReminderQueue(clock);
  const seen = () => queue.seen.map(({ id }) => id).join();
  for (const id of ['failed', 'urgent', 'missing']) queue.show({ id, rank: 4 });
  queue.show({ id: 'news', stays: 1000 });
  queue.show({ id: 'approval', rank: 2, stays: 1000 });
  // `missing` outranks `approval` but waits: the extra place goes only to one that ends by itself.
  expect([seen(), queue.waiting]).toEqual(['failed,urgent,approval', 2]);
  clock.advance(1000);
  expect(seen()).toBe('failed,urgent,news');
});

test('one that somebody points at keeps its place until he leaves it, whatever comes', () => {
  const clock = new ManualClock(0);
  const queue = new ReminderQueue(clock);
  let drawn = '';
  queue.onChange(() => (drawn = queue.seen.map(({ id }) => id).join()));
  queue.show({ id: 'news', stays: 1000 });
  queue.point('news');
  for (const id of ['failed', 'urgent']) queue.show({ id, rank: 4 });
  queue.show({ id: 'approval', rank: 2, stays: 1000 });
  // they stand at the right edge: what comes behind it would push it away
  expect(drawn).toBe('failed,urgent,news');
  queue.point('');
  expect(drawn).toBe('failed,urgent,approval');
  queue.point('urgent');
  queue.show({ id: 'gone', rank: 4 });
  clock.advance(5000);
  expect(drawn).toBe('failed,urgent,approval');
  // a pointer that was left there keeps nothing else
  clock.advance(6000);
  // The hold ends at 10,000 ms. `approval` then takes the third place until 11,000, and `news`
  // follows it.
  expect(drawn).toBe('news,failed,urgent');
});
