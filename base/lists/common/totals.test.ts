/*
 * Checks the texts of a list's totals and the footer they make in a sheet.
 */
import { expect, test } from 'vitest';
import { sheetWithTotals, totalsOf } from './totals';

/**
 * Against the sums below, the third drops out because there is no `repos`, though `lent` is 9; the
 * fourth stays, but as `--`, because `unpriced` is 1.
 */
const totals = [
  { label: '指令条数', sum: 'count' },
  { label: '总买入金额', sum: 'bought', decimals: 2, needs: 'count' },
  { label: '总逆回购金额', sum: 'lent', needs: 'repos' },
  { label: '市值', sum: 'value', awaited: 'unpriced' },
];

test('a file ends with what its rows come to, under an empty line', () => {
  const told = totalsOf({ totals }, { count: 3, bought: 1234.5, lent: 9, value: 7, unpriced: 1 });
  const { footer, merges } = sheetWithTotals(told, [{ title: 'a', label: '甲' }], 3);
  expect(footer).toEqual([[], ['汇总信息', '指令条数', '总买入金额', '市值'], ['汇总信息', '3', '1,234.50', '--']]);
  // the header is line 0, the rows 1 to 3
  expect(merges).toEqual([{ s: { r: 5, c: 0 }, e: { r: 6, c: 0 } }]);
});
