import { PriceMode, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { askedPrice, becomes } from './what-is-asked';

const { MARKET_PRICE, LIMIT_PRICE, FOLLOW_PRICE, ANY_PRICE } = PriceMode;
const share = { market: '1', stkcode: '600000', bsflag: '0B', instrprice: 10.41 };

test.each<[name: string, row: TradeRow, told: string]>([
  ['a limit', { ...share, pricemode: LIMIT_PRICE }, '10.41'],
  ['what follows the market goes out at another price', { ...share, pricemode: FOLLOW_PRICE }, '跟盘价 10.41'],
  ['the firm books the worst price of the day', { ...share, pricemode: MARKET_PRICE }, '市价'],
  ['an algorithm without a limit', { ...share, pricemode: ANY_PRICE, instrprice: 0 }, '任意价'],
  ['nobody can change the limits of a hedge', { ...share, pricemode: LIMIT_PRICE, hedgeuuid: 'h1' }, '10.41'],
  ['a rate', { ...share, bsflag: '0b', instrprice: 0.0215 }, '2.150%'],
  ['what is pledged has none', { ...share, bsflag: '0n', pricemode: LIMIT_PRICE }, ''],
])('who approves reads the price as it is meant: %s', (_name, row, told) => {
  expect(askedPrice(row)).toBe(told);
});

test('who passes a conversion reads which fund it ends in', () => {
  const row = { bsflag: '0k', stkcode: '000288', otherstkcode: '000688', otherstkname: '昆仑科创混合' };
  expect([becomes(row), becomes({ ...row, bsflag: '03' })]).toEqual([' → 昆仑科创混合 000688', '']);
});
