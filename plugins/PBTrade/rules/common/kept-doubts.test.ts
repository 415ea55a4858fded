/*
 * Tries the store of open doubts on a plain map in place of the settings, with the day handed in
 * as a function. The first case follows doubts over a change of day, the second counts reads to
 * keep large sheets cheap.
 */
import { expect, test } from 'vitest';
import { keptDoubts } from './kept-doubts';

test('money is in doubt on its own day, and leaves nothing behind in the settings', () => {
  const settings = new Map<string, unknown>([['Trade::Other', 1]]);
  let today = '20240305';
  const kept = keptDoubts(
    {
      keys: () => [...settings.keys()],
      getItem: (key) => settings.get(key),
      setItem: (key, value) => void settings.set(key, value),
      removeItem: (key) => void settings.delete(key),
    },
    () => today,
    'Money',
  );
  for (const about of ['转入1元', '转入2元']) kept.set(about, true);
  expect([kept.has('转入1元'), kept.has('转入3元')]).toEqual([true, false]);
  // The store asks for the day at each call, so moving this variable is enough to age what it
  // holds.
  today = '20240306';
  expect(kept.has('转入1元')).toBe(false);
  kept.set('转入3元', true);
  // Two entries are the foreign setting and today's doubt: yesterday's were cleared away.
  expect([kept.has('转入3元'), settings.size]).toEqual([true, 2]);
  kept.set('转入3元', false);
  expect([...settings.keys()]).toEqual(['Trade::Other']);
});

test('a sheet of thousands that nobody answers doesn’t look through all of them for each', () => {
  const settings = new Map<string, unknown>();
  let reads = 0;
  const kept = keptDoubts(
    {
      keys: () => [...settings.keys()],
      getItem(key) {
        reads++;
        return settings.get(key);
      },
      setItem: (key, value) => void settings.set(key, value),
      removeItem: (key) => void settings.delete(key),
    },
    () => '20240305',
    'Lending',
  );
  const sheet = Array.from({ length: 3000 }, (_, row) => `1001,${row}`);
  for (const about of sheet) kept.set(about, true);
  // Fewer reads than rows means that not even one read is spent on each `set`.
  expect(reads).toBeLessThan(sheet.length);
  expect(sheet.every((about) => kept.has(about))).toBe(true);
});
