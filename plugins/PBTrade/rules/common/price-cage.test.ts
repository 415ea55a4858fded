/*
 * Checks the price limits around the best price, the cases that have none, the rate of rise and
 * fall, and the market order types of Shanghai. The cage cases start from a market that trades
 * continuously after registration, and each one varies the order, the quote or the market.
 */
import { expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { type CagedOrder, calcRiseFallRate, checkPriceCage } from './price-cage';
import { marketPriceTypes } from './price-types';

const open = { isContinuousAuction: () => true, isRegistration: () => true };
const star = securityOf({ stkcode: '688001', isSTI: () => true });
const shenzhen = securityOf({ market: '0', stkcode: '000001', precision: 2, priceunit: 0.01 });
const beijing = securityOf({ market: '9', stkcode: '830001' });
/**
 * With one argument both sides of the book are equal. The last price and the close differ from
 * them and from each other, so a limit shows which price it was taken from.
 */
const quote = (saleprice1: number, buyprice1 = saleprice1) => ({ saleprice1, buyprice1, lastprice: 7, closeprice: 8 });

// For Shenzhen the wider of two per cent and ten ticks counts. At 2 that is 2.1 rather than 2.04,
// and at 5 both give 5.1. STAR has the two per cent alone.
test.each<[string, CagedOrder, object]>([
  [
    'STAR, within',
    { price: 10.2, stock: star, opType: 'Buy', quote: quote(10) },
    { operator: '>', isShow: false, price: 10.2 },
  ],
  ['STAR, beyond', { price: 10.21, stock: star, opType: 'Buy', quote: quote(10) }, { isShow: true, price: 10.2 }],
  [
    'two per cent',
    { price: 5.1, stock: shenzhen, opType: 'MarginBuy', quote: quote(5) },
    { isShow: false, price: 5.1 },
  ],
  ['ten ticks of a low price', { price: 2.1, stock: shenzhen, opType: 'Buy', quote: quote(2) }, { price: 2.1 }],
  [
    'and for a sale',
    { price: 1.89, stock: shenzhen, opType: 'Sale', quote: quote(2) },
    { operator: '<', isShow: true, price: 1.9 },
  ],
  ['Beijing', { price: 21.01, stock: beijing, opType: 'Buy', quote: quote(20) }, { isShow: true, price: 21 }],
  [
    'Beijing, for a sale',
    { price: 19, stock: beijing, opType: 'Sale', quote: quote(20) },
    { isShow: false, price: 19 },
  ],
  ['a sale goes by the best bid', { price: 9, stock: shenzhen, opType: 'Sale', quote: quote(11, 10) }, { price: 9.8 }],
  ['no orders: the last price', { price: 9, stock: shenzhen, opType: 'Buy', quote: quote(0) }, { price: 7.14 }],
  ['none yet: the close', { price: 9, stock: shenzhen, opType: 'Buy', quote: { closeprice: 8 } }, { price: 8.16 }],
])('the cage: %s', (_name, order, expected) => {
  // Compares just the fields a case lists; where only `price` is given, the limit is what matters.
  expect(checkPriceCage(open, order)).toMatchObject(expected);
});

test.each<[string, Partial<CagedOrder>, Partial<typeof open>]>([
  ['an auction', {}, { isContinuousAuction: () => false }],
  ['a suspended security', { quote: { ...quote(5), stop: '1' } }, {}],
  ['no quote', { quote: undefined }, {}],
  ['an old quote', { quote: { ...quote(5), isOld: true } }, {}],
  ['another operation', { opType: 'Transfer' }, {}],
  ['a fund', { stock: securityOf({ stktype: 'E' }) }, {}],
  ['main boards before registration', {}, { isRegistration: () => false }],
])('no cage: %s', (_name, over, market) => {
  // Without an override this order has a cage with a limit of 5.1, so each undefined result comes
  // from the one thing its case changes.
  const order = { price: 99, stock: shenzhen, opType: 'Buy', quote: quote(5), ...over };
  expect(checkPriceCage({ ...open, ...market }, order)).toBeUndefined();
});

test('a limit has a whole rate', () => {
  const day = { closeprice: 10.02, maxrisevalue: 11.02, maxdownvalue: 9.02 };
  // 11.02 is 9.98 per cent above the close and gives 10 because it is the upper limit. 11 is no
  // limit and keeps two decimals. Zero and empty prices give 0.
  expect([11.02, '11.02', 11, 9.02, 0, ''].map((price) => calcRiseFallRate(price, day))).toEqual([
    10, 10, 9.78, -10, 0, 0,
  ]);
  expect([calcRiseFallRate(5, undefined), calcRiseFallRate(5, { closeprice: 0 })]).toEqual([0, 0]);
});

test('Shanghai takes the best prices only since registration', () => {
  // Counts the choices in each row of the first group, which is Shanghai; its second row stays,
  // but empty, without the best prices.
  const shanghai = (hasOwnPrices: boolean) => marketPriceTypes(hasOwnPrices)[0]!.rows.map((row) => row.length);
  expect([shanghai(true), shanghai(false)]).toEqual([
    [2, 2],
    [2, 0],
  ]);
});
