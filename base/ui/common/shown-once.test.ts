import { expect, it, vi } from 'vitest';
import { ShownOnce } from './shown-once';

it.each([
  [undefined, true],
  ['false', true],
  ['true', false],
  ['1', false],
])('a record that says %s: the hint is wanted %s', async (kept, isWanted) => {
  const write = vi.fn();
  const hint = new ShownOnce({ read: async () => kept, write });
  expect(await hint.isWanted()).toBe(isWanted);
  hint.settle();
  hint.settle();
  expect([await hint.isWanted(), write.mock.calls.length]).toEqual([false, isWanted ? 1 : 0]);
});

it('leaves the user alone while nobody can say whether he knows it, and asks again the next time', async () => {
  const read = vi.fn<() => Promise<unknown>>().mockRejectedValueOnce(new Error('断线')).mockResolvedValue('');
  const hint = new ShownOnce({ read, write() {} });
  expect([await hint.isWanted(), await hint.isWanted()]).toEqual([false, true]);
});
