/*
 * Checks how the rows of an order are summed by side and how one account's share is worded, with
 * rows reduced to the fields that are read.
 */
import { expect, test } from 'vitest';
import type { OrderRow } from '../../rules/common/order-form';
import { orderedOf, totalsOf } from './order-totals';

test('what a rebalancing brings isn’t told as what it takes', () => {
  const rows = [
    { opType: 'Buy', qty: 1000, money: 25_222.61 },
    { opType: 'Sale', qty: 19_000, money: 478_990 },
    { opType: 'Sale', qty: 100, money: 2521 },
    // it can't go out
    { opType: 'Sale', qty: 500, money: 9000, isHasError: true },
    // there is nothing to sell
    { opType: 'Sale', qty: 0, money: 0 },
  ] as unknown as OrderRow[];
  // The row with an error is left out and the one with quantity 0 isn't counted, so three remain:
  // 1,000 + 19,000 + 100 = 20,100. Sold money is 478,990 + 2,521 = 481,511.
  expect(totalsOf(rows)).toMatchObject({
    all: { count: 3, qty: 20_100 },
    bought: { qty: 1000, money: 25_222.61 },
    sold: { qty: 19_100, money: 481_511 },
  });
});

test('of a rebalancing each account says whether it buys or sells', () => {
  const row = (opType: string, qty: number) => ({ opType, qty, money: 0 }) as unknown as OrderRow;
  const told = [row('Buy', 1500), row('Sale', 300), row('Sale', 0), undefined].map((one) => orderedOf(one, '股', true));
  expect(told).toEqual(['买 1,500 股', '卖 300 股', '—', '—']);
  expect(orderedOf(row('Sale', 300), '股', false)).toBe('300 股');
});
