/*
 * Checks the futures helpers with plain values: flags become words, a price type and a quote give
 * a price, and money, price and rates give a number of contracts. Pricing cases vary one shared
 * quote, while the quantity case uses a stub cache that has rates for project 1 only.
 */
import { expect, test } from 'vitest';
import type { Account } from './cache';
import * as futures from './futures';

test.each([
  ['1U', '买入', '开仓'],
  ['1V', '卖出', '平仓'],
  ['1W', '卖出', '开仓'],
  ['1X', '买入', '平仓'],
  ['0B', '买入', '开仓'],
])('flag %s is %s %s', (flag, buysell, direction) => {
  expect(futures.getBuySellAndDirection(flag)).toEqual({ buysell, direction });
});

// 0.0000001 prints as 1e-7, which has no plain fraction to count, so it gives 0 decimals.
test.each([
  [0.2, 1],
  ['0.0100', 2],
  [0.005, 3],
  [1, 0],
  ['', 0],
  [0.0000001, 0],
])('a price unit of %s has %s decimals', (unit, places) => {
  expect(futures.precisionOf(unit)).toBe(places);
});

const quote = { lastprice: 100, maxrisevalue: 110, maxdownvalue: 90, buyprice1: 99.8, saleprice1: 100.2 };

test.each([
  ['market price', '1', 'M', '1U', '0.00'],
  ['the last price', '3', 'M', '1U', '100.00'],
  ['a buyer at the other side', '2', 'A', '1U', '100.20'],
  ['a seller at the other side', '2', 'A', '1V', '99.80'],
  ['a buyer at the own side', '2', 'F', '1X', '99.80'],
  ['a typed price', '2', 'Z', '1U', 5],
  ['an unknown type', '2', '?', '1U', 5],
])('prices %s', (_name, mode, type, flag, expected) => {
  expect(futures.calcInstrPrice(mode, type, quote, 5, flag)).toBe(expected);
});

test('keeps prices within the limits of the day, as far as these are known', () => {
  const price = (saleprice1: number, limits = {}) =>
    futures.calcInstrPrice('2', 'A', { ...quote, ...limits, saleprice1 }, 5, '1U');
  // 120 is cut to the upper limit and 80 is raised to the lower one. An upper limit of 0 counts as
  // unknown, so 120 stays.
  expect([price(120), price(80), price(120, { maxrisevalue: 0 })]).toEqual(['110.00', '90.00', '120.00']);
  expect(futures.calcInstrPrice('2', 'M', { lastprice: 101.235 }, 5, '1U', 3)).toBe('101.235');
});

test('opens what the money covers at the margin rate', () => {
  const rates = { specu_buy: 0.1, specu_sell: 0.12, hedge_buy: 0.05, hedge_sell: 0, arbi_buy: 0, arbi_sell: 0 };
  const cache = {
    futures: () => ({ convertunit: 300, maxrisevalue: 4400 }),
    futuresMargin: (projectid: unknown) => (projectid === 1 ? rates : undefined),
  };
  const asset: Account = { projectid: 1, detail: { t1insassetavl: 1_000_000 }, isCreditAsset: () => false };
  const input = { market: 'F', stkcode: 'IF2406', price: 4000, priceMode: '2' };
  // A long lot ties up 4000 × 300 × 0.1 = 120,000, so a million covers 8. The short rate makes it
  // 144,000 and leaves 6, the upper limit of 4400 makes it 132,000 and leaves 7, and the hedge
  // rate halves it and leaves 16.
  expect(futures.getAvlQty(cache, input, asset)).toBe(8);
  expect(futures.getAvlQty(cache, input, asset, 'S')).toBe(6);
  expect(futures.getAvlQty(cache, { ...input, priceMode: '1' }, asset)).toBe(7);
  expect(futures.getAvlQty(cache, { ...input, hedgeFlag: '1' }, asset)).toBe(16);
  const exactly = (money: number) => futures.getAvlQty(cache, input, { ...asset, detail: { t1insassetavl: money } });
  // a lot's margin is 120,000, and its fee is kept back
  expect([exactly(120_000), exactly(120_600)]).toEqual([0, 1]);
  // Without rates, or without a contract, nothing can be opened.
  expect(futures.getAvlQty(cache, input, { ...asset, projectid: 2 })).toBe(0);
  expect(futures.getAvlQty({ ...cache, futures: () => undefined }, input, asset)).toBe(0);
});
