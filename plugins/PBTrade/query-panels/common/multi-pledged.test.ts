/*
 * Checks how pledged bonds are turned into rows, totals and columns, with one bond that has just a
 * joint `stkid` and one that has code and market apart.
 */
import { expect, test } from 'vitest';
import { pledgeColumns, pledgeRows, pledgeTotals } from './multi-pledged';

const bonds = [
  { stkid: '019501SS', instrqty: 0.1, instramt: 1000, impawn_bs: 1 },
  { stkcode: '101501', market: '0', instrqty: 0.2, instramt: 0.5, stock_property: '01' },
];

test('a pledged bond is named by its code and market, or by the one text that has both', () => {
  const stock = (market: string, stkcode: string) => ({ name: `${market}:${stkcode}` });
  expect(pledgeRows(bonds, { stock })).toMatchObject([
    { stkcode: '019501', stkname: '1:019501', market: '沪市', impawn_bs_s: '入质' },
    { stkcode: '101501', stkname: '0:101501', market: '深市', stock_property: '限售流通' },
  ]);
});

// 0.1 and 0.2 add up to 0.3, which shows as 0 without decimals. The face value of 3,000.00 comes
// from the order, not from the bonds. 'DB' is an exchange, so it has no totals but a fifth column
// for the direction.
test.each([
  ['', {}, ['质押总数量：0', '总成交金额：1,000.50'], 4],
  [
    'bondLend',
    { bsflag: 'DA', total_ticketprice: '3000' },
    ['质押证券数量：2', '质押总数量：0', '质押面值总额：3,000.00'],
    4,
  ],
  // bonds come in and go out: they don't add up
  ['bondLend', { bsflag: 'DB' }, [], 5],
  ['repurchase_instr_import', {}, [], 6],
] as const)('%s of %o is summed up as %o', (kind, order, told, count) => {
  expect(pledgeTotals(kind, bonds, order).map((entry) => entry.join(''))).toEqual(told);
  expect(pledgeColumns(kind, order)).toHaveLength(count);
});
