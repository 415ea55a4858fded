/*
 * Checks how an answer is split into notice tables, and for whom and when notices are silenced.
 * Both tests use plain data, without a host.
 */
import { expect, test } from 'vitest';
import { isSilenced, noticeTables } from './option-notices';

test('each kind of notice has its table, and without any nothing is told', () => {
  expect(noticeTables({ data: [], more: [[], []] })).toBeUndefined();
  // Table 0 is data and the rest follow from more, so its second entry is table 2, covered; keys
  // count from 0 within it.
  const tables = noticeTables({ data: [], more: [[], [{ projectid: 1 }, { projectid: 2 }]] });
  expect([...tables!].map(([field, rows]) => [field, rows.length])).toContainEqual(['covered', 2]);
  expect(tables!.get('covered')![1]).toEqual({ projectid: 2, kid: 'covered_1' });
});

test('who wants no more notices today silences neither tomorrow’s nor anybody else’s', () => {
  // The number used as a key becomes text, and the user's id must be turned into text to match it.
  const days = { 100001: '20270101' };
  const silent = [
    [100001, '20270101'],
    [100001, '20270102'],
    [100002, '20270101'],
  ].map(([user, day]) => isSilenced(days, user, String(day)));
  expect(silent).toEqual([true, false, false]);
});
