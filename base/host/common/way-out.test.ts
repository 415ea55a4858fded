/*
 * Checks how `WayOut.leave` goes through its guards. One test holds an answer open with a promise
 * so that calls overlap, the other records the order of the steps.
 */
import { expect, it, vi } from 'vitest';
import { WayOut } from './way-out';

it('lets the user go when every guard agrees, asks once at a time, and locks nobody in', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const gone = vi.fn();
  const way = new WayOut();
  let answer = (_yes: boolean) => {};
  const asked = vi.fn(() => new Promise<boolean>((resolve) => (answer = resolve)));
  const asking = way.guard(asked);
  way.guard(() => {
    throw new Error('broken');
  });
  const first = way.leave({ closeSystem: true }, gone);
  // Returns at once while the first call still waits, so `asked` is not called again.
  await way.leave({ closeSystem: true }, gone);
  answer(false);
  await first;
  expect([asked.mock.calls.length, gone.mock.calls.length]).toEqual([1, 0]);
  // `leave` calls the guard before it first yields, so `answer` already belongs to this second
  // question.
  const second = way.leave({ closeSystem: true }, gone);
  answer(true);
  await second;
  expect(gone).toHaveBeenCalledTimes(1);
  asking.dispose();
  await way.leave({ closeSystem: false }, gone);
  expect([asked.mock.calls.length, gone.mock.calls.length]).toEqual([2, 2]);
});

it('ends what runs only when nobody else would rather have the user stay, whoever came first', async () => {
  const way = new WayOut();
  const steps: string[] = [];
  let isSaved = false;
  // Registered first, yet it runs last. `push` returns the new length, so this guard agrees.
  way.ending(() => steps.push('hedges end') > 0);
  way.guard(() => {
    steps.push('unsaved rules');
    return isSaved;
  });
  await way.leave({ closeSystem: true }, () => steps.push('gone'));
  isSaved = true;
  await way.leave({ closeSystem: true }, () => steps.push('gone'));
  expect(steps).toEqual(['unsaved rules', 'unsaved rules', 'hedges end', 'gone']);
});
