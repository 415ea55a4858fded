import { expect, test } from 'vitest';
import type { OrderRow } from '../../rules/common/order-form';
import { totalsOf } from './order-totals';

test('what a rebalancing brings isn’t told as what it takes', () => {
  const rows = [
    { opType: 'Buy', qty: 1000, money: 25_222.61 },
    { opType: 'Sale', qty: 19_000, money: 478_990 },
    { opType: 'Sale', qty: 100, money: 2521 },
  ] as unknown as OrderRow[];
  expect(totalsOf(rows)).toMatchObject({
    all: { qty: 20_100 },
    bought: { qty: 1000, money: 25_222.61 },
    sold: { qty: 19_100, money: 481_511 },
  });
});
