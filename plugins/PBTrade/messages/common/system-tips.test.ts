/*
 * Checks how issues are split into shares and bonds by their stktype, and how rows of options on
 * bonds are read.
 */
import { expect, test } from 'vitest';
import { issuesOfToday, putOptions } from './system-tips';

test('reminders tell shares from bonds, and what can be sold back from what can be changed', () => {
  const rows = ['0', '8', 'B', '5'].map((stktype) => ({ stktype }));
  const { shares, bonds } = issuesOfToday(rows);
  expect([shares.length, bonds.length]).toEqual([1, 2]);
  const options = [
    { stkid: '110059SS', type: 1, hszgcode: '182059SS', begindate: 20261228 },
    { stkid: '128001SZ', type: '2' },
  ];
  expect(putOptions(options)).toMatchObject([
    { market: '1', code: '110059', kind: '回售', orderCode: '182059', begin: '20261228' },
    { market: '0', code: '128001', kind: '转股', orderCode: '' },
  ]);
  expect(putOptions(options, new Set(['128001SZ']))).toHaveLength(1);
  // An empty set means that nothing is held and leaves no row, unlike a set that isn't given,
  // which filters nothing.
  expect(putOptions(options, new Set())).toEqual([]);
});
