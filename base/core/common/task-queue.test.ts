/*
 * Drives a `TaskQueue` by a clock that moves only when told, and notes the time at which each task
 * starts. A second test asks for a shared queue by name.
 */
import { expect, test, vi } from 'vitest';
import { ManualClock } from './clock';
import { TaskQueue } from './task-queue';

// Vitest lifts this above the imports, so the queue gets the silent log; `info` is all it calls.
vi.mock('./process-log', () => ({ processLog: { info: () => {} } }));

test('tasks run one after the other with the pause between them, and a failing one stops nothing', async () => {
  const clock = new ManualClock();
  const queue = new TaskQueue('export', 500, clock);
  const events: [string, number][] = [];
  const task = (name: string, work: () => unknown) => () => {
    events.push([name, clock.now()]);
    return work();
  };

  queue.enqueue(task('slow', () => new Promise((resolve) => clock.after(200, () => resolve(undefined)))));
  queue.enqueue(
    task('throws', () => {
      throw new Error('disk full');
    }),
  );
  queue.enqueue(task('rejects', () => Promise.reject(new Error('refused'))));
  queue.enqueue(task('last', () => {}));
  expect(events).toEqual([['slow', 0]]);

  // 'slow' ends at 200, and 500 of pause make 700; the two that fail take no time, hence 1200 and
  // 1700.
  await clock.advanceAsync(5000);
  expect(events).toEqual([
    ['slow', 0],
    ['throws', 700],
    ['rejects', 1200],
    ['last', 1700],
  ]);

  // The pause after 'last' found nothing waiting and left the queue idle, so this task starts
  // inside `enqueue`.
  queue.enqueue(task('after a rest', () => {}));
  expect(events.at(-1)).toEqual(['after a rest', 5000]);
});

test('a name always gives the same queue, with the pause it was made with', () => {
  const queue = TaskQueue.getInstance('notices', 500);
  expect(TaskQueue.getInstance('notices', 10)).toBe(queue);
  expect(queue.time).toBe(500);
});
