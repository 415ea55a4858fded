/*
 * Checks that `deliveryRows` keeps two deliveries of the same second apart by their index, formats
 * 93005 as 09:30:05, and shows a flag's code when it has no name.
 */
import { expect, test } from 'vitest';
import { deliveryRows } from './win-rate';

test('deliveries of one second stand apart, each at its time of day', () => {
  const record = { tradeDate: 20260930, tradeTime: 93005, businessFlag: 4001, businessPrice: 12.5 };
  const rows = deliveryRows([record, { ...record, businessFlag: 9, adjBusinessPrice: 12.1 }], (flag) =>
    flag === '4001' ? '证券买入' : '',
  );
  expect(rows).toMatchObject([
    { kid: '20260930-93005-0', tradeTime: '09:30:05', businessFlag: '证券买入', adjBusinessPrice: '' },
    { kid: '20260930-93005-1', tradeTime: '09:30:05', businessFlag: '9', adjBusinessPrice: '12.1' },
  ]);
});
