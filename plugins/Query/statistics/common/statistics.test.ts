import { marketType } from '@ob/trade';
import { expect, test } from 'vitest';
import { amountSums } from '../../common/amount-sums';
import { signedAmount } from './statistics';

test.each([
  ['0S', 12.5, -12.5],
  ['0S', 0.5, -0.5],
  ['0S', 0, 0],
  ['0B', 0.5, 0.5],
])('what was traded as %s for %s counts as %s', (bsflag_ret, matchamt, amount) => {
  expect(signedAmount('matchamt')({ bsflag_ret, matchamt })).toBe(amount);
});

test('dollars from Hong Kong are not added to yuan', () => {
  const { sums, totals } = amountSums({ 成交金额: signedAmount('matchamt') });
  const rows = [
    { market: marketType.sh, bsflag_ret: '0B', matchamt: 1000 },
    { market: marketType.ggt, bsflag_ret: '0B', matchamt: 300 },
  ];
  const told = totals.map(({ label, sum }) => [label, rows.reduce((all, row) => all + Number(sums[sum]!(row)), 0)]);
  expect(told).toEqual([
    ['成交金额', 1000],
    ['港股成交金额(港元)', 300],
  ]);
});
