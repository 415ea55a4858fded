/*
 * Checks sums and means over the same small rows, for a plain field and for one that is computed.
 */
import { expect, test } from 'vitest';
import { average, summary } from './summary';

/**
 * '--' adds 0 but still counts as a row: 0.3 / 3 = 0.1.
 */
const rows = [
  { qty: 1, amt: '0.1' },
  { qty: 2, amt: 0.2 },
  { qty: 3, amt: '--' },
];
const fields = ['amt', { field: 'double', sumFn: (row: { qty: number }) => row.qty * 2 }];

test('sums and means are exact, and texts without a number count as 0', () => {
  const [sums, means, none] = [{ name: '合计' }, {}, {}];
  summary(sums, rows, fields);
  average(means, rows, fields);
  average(none, [], ['amt']);
  expect([sums, means, none]).toEqual([{ name: '合计', amt: 0.3, double: 12 }, { amt: 0.1, double: 4 }, { amt: 0 }]);
});
