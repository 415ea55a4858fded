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
  today = '20240306';
  expect(kept.has('转入1元')).toBe(false);
  kept.set('转入3元', true);
  expect([kept.has('转入3元'), settings.size]).toEqual([true, 2]);
  kept.set('转入3元', false);
  expect([...settings.keys()]).toEqual(['Trade::Other']);
});

test('what is in doubt isn’t forgotten while nobody knows which day the firm has', () => {
  const settings = new Map<string, unknown>([['Trade::MoneyInDoubt::转入1元', '20240305']]);
  const store = {
    keys: () => [...settings.keys()],
    getItem: (key: string) => settings.get(key),
    setItem: (key: string, value: unknown) => void settings.set(key, value),
    removeItem: (key: string) => void settings.delete(key),
  };
  const kept = keptDoubts(
    store,
    () => '20240306',
    'Money',
    (day) => day === '20240305' || day === '20240306',
  );
  kept.set('转入2元', true);
  expect(['转入1元', '转入2元', '转入3元'].map(kept.has)).toEqual([true, true, false]);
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
  expect(reads).toBeLessThan(sheet.length);
  expect(sheet.every((about) => kept.has(about))).toBe(true);
});
