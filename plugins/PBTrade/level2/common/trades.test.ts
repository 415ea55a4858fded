/*
 * Checks that `plainTrades` brings the differing time fields of raw trades into one form, or an
 * empty text without any.
 */
import { expect, test } from 'vitest';
import { plainTrades } from './trades';

test.each([
  [{ TransactTimeShort: '09:30:01' }, '09:30:01'],
  [{ TransactTime: '20260105093002120' }, '09:30:02'],
  [{ TransactTime: 93_003 }, '09:30:03'],
  [{ TransactTime: 93_004_120 }, '09:30:04'],
  [{}, ''],
])('a trade with %j was at %s', (time, shown) => {
  // The bases divide: 10_010_000 / 1_000_000 is 10.01, and 30_000 / 100 is 300.
  const trade = { no: 1, TradePrice: 10_010_000, TradeQty: 30_000, TradeBSFlag: 'B' as const, ...time };
  const [plain] = plainTrades({ data: [trade], priceBase: 1_000_000, numBase: 100 });
  expect(plain).toEqual({ no: 1, time: shown, price: 10.01, volume: 300, side: 'B' });
});
