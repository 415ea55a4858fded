/*
 * Runs one order row through both uses of the manager's price: as the text of a fault, and as a
 * price pulled back to the limit.
 */
import { bsFlagConst as f, PriceMode, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { managersFault, managersPrice, withinManagers } from './managers-price';

const advices = new Map([
  ['7', { adviceprice: 10.5 }],
  ['8', { adviceprice: 0 }],
]);
/**
 * A precision of 3 is why the limits read 10.500.
 */
const cache = { getAdvice: () => advices, stock: () => ({ precision: 3 }) };
const { LIMIT_PRICE, FOLLOW_PRICE } = PriceMode;

// Intention 9 is not in the map, so the row's own instrprice, 10.2, is the limit; 8 is known with
// 0, so 10.6 stands.
test.each([
  ['a purchase above it', {}, 10.5, '指令价格超过指令限定价格10.500'],
  ['a sale below it', { bsflag: f.ZQMC, price: 10.4 }, 10.5, '指令价格低于指令限定价格10.500'],
  ['a purchase at it', { price: 10.5 }, 10.5, ''],
  [
    'a purchase that follows the market',
    { price: 10, pricemode: FOLLOW_PRICE },
    10,
    '交易意向限定价格10.500，只能按限价下达',
  ],
  ['any price', { advicesno: 8 }, 10.6, ''],
  ['no intention', { advicesno: 0 }, 10.6, ''],
  ['an intention that has not come yet', { advicesno: 9, instrprice: 10.2 }, 10.2, '指令价格超过指令限定价格10.200'],
])('the price that a manager names: %s', (_, change: TradeRow, kept, fault) => {
  const row = { advicesno: 7, bsflag: f.ZQMR, price: 10.6, pricemode: LIMIT_PRICE, ...change };
  expect(managersFault(cache, row)).toBe(fault);
  expect(withinManagers(managersPrice(cache, row), row.price, row)).toBe(kept);
});
