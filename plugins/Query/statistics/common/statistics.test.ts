/*
 * Checks how traded amounts get their sign, that Hong Kong trades are summed apart, and how a
 * chosen security narrows the markets asked for. The last test feeds one form's values to both the
 * paged statistics and the put-back query.
 */
import { marketType, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { amountSums } from '../../common/amount-sums';
import { questionOf } from '../../common/query-form';
import { putBackParams } from './put-backs';
import { type StatisticsHost, signedAmount, statisticPages } from './statistics';

test.each([
  ['0S', 12.5, -12.5],
  ['0S', 0.5, -0.5],
  ['0S', 0, 0],
  ['0B', 0.5, 0.5],
])('what was traded as %s for %s counts as %s', (bsflag_ret, matchamt, amount) => {
  // toBe tells 0 from -0, so the row with nothing sold also makes sure that zero isn't negated.
  expect(signedAmount('matchamt')({ bsflag_ret, matchamt })).toBe(amount);
});

test('dollars from Hong Kong are not added to yuan', () => {
  const { sums, totals } = amountSums({ 成交金额: signedAmount('matchamt') });
  const rows = [
    { market: marketType.sh, bsflag_ret: '0B', matchamt: 1000 },
    { market: marketType.ggt, bsflag_ret: '0B', matchamt: 300 },
  ];
  // Each total names the sum it adds up. The row of 300 at ggt adds 0 to the first total and the
  // row of 1000 adds 0 to the second.
  const told = totals.map(({ label, sum }) => [label, rows.reduce((all, row) => all + Number(sums[sum]!(row)), 0)]);
  expect(told).toEqual([
    ['成交金额', 1000],
    ['港股成交金额(港元)', 300],
  ]);
});

test('a security that was chosen is asked for at its own market', async () => {
  // Keeps just the conditions of each request, which is where the security and its market belong.
  const asked: TradeRow[] = [];
  const host = {
    assets: () => [{ projectid: 1, fundacct: '881' }],
    async askTables(_: number, params: TradeRow) {
      asked.push(params['conditions'] as TradeRow);
      return [[{ current_page: 1, page_size: 300 }]];
    },
  } as unknown as StatisticsHost;
  const values = questionOf({
    funds: { accountMode: 0, projectids: [1], custids: [] },
    market: [marketType.sh, marketType.sz],
    input_stock: { market: marketType.sz, stkcode: '000001' },
  });
  const { rows } = await statisticPages(host, 'spot', values)(undefined);
  expect([rows, asked]).toMatchObject([[], [{ markets: marketType.sz, stkcode: '000001' }]]);
  // The same choice, under another name: market here, markets in the paged request.
  expect(putBackParams(host, values)).toMatchObject({ market: marketType.sz, stkcode: '000001' });
});
