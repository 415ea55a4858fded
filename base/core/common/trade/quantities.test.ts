/*
 * Checks the arithmetic of trading units with worked numbers: tolerant comparison, rounding down
 * to units, odd shares, repo amounts, and what money buys once fees are paid.
 */
import { expect, test } from 'vitest';
import {
  calcBuyAvl,
  calcBuyAvlMoney,
  calcBuyBackAmtAvl,
  calcMinUtil,
  calcMoneyDepositRate,
  fbg,
  feq,
  getOddShare,
} from './quantities';

// The same difference of 0.000001 is equal at 100, where 0.00001 is allowed, but not at 1, where
// only 0.000000001 is.
test('compares within a tolerance that grows with the value', () => {
  expect([feq(0.1 + 0.2, 0.3), feq(100.000001, 100), feq(1.000001, 1)]).toEqual([true, true, false]);
  expect([fbg(100.000001, 100), fbg(1.000001, 1)]).toEqual([false, true]);
});

// 99.9999999 passes the minimum within the tolerance, yet holds no whole unit and gives 0.
test.each([
  [1234, 100, undefined, 1200],
  ['1234.5', 100, undefined, 1200],
  [150, 100, 200, 0],
  [250, 1, 200, 250],
  [99.9999999, 100, undefined, 0],
  [300 * (1 / 3), 100, undefined, 100],
  [0.3, 0.1, undefined, 0.3],
  [500, 0, undefined, 0],
  ['abc', 100, undefined, 0],
])('%s in units of %s, at least %s: %s', (qty, unit, minimum, expected) => {
  expect(calcMinUtil(qty, unit, minimum)).toBe(expected);
});

// Of 250 shares 50 are odd. Selling 120 would leave 30 of them, so 100 are sold; selling 180 would
// leave 70, so the 50 go along and 150 are sold.
test.each([
  ['nothing odd is left behind', 250, 350, false, 250],
  ['the odd shares go whole', 150, 250, false, 150],
  ['half of the odd shares stay', 120, 250, false, 100],
  ['too much of them would go', 180, 250, false, 150],
  ['all of the holding', 250, 250, false, 250],
  ['left alone where odd shares are held', 120, 250, true, 120],
])('sells odd shares whole or not at all: %s', (_name, qty, available, keep, expected) => {
  expect(getOddShare(qty, available, 100, keep)).toBe(expected);
});

// With a unit of 1000 the step is 100,000. Spending the whole million leaves nothing for the fee,
// so one step is taken off.
test.each([
  ['Shanghai pays the fee of what it buys', 1_000_000, 1000, 0, 900_000],
  ['Shenzhen', 100_000, 10, 0.0001, 99_000],
  ['an impossible rate is replaced', 100_000, 10, 5, 99_000],
  ['too little', 99_999, 1000, 0, 0],
  ['another market', 1_000_000, undefined, 0, 0],
  ['debts', -5, 10, 0, 0],
  ['no number', 'x', 10, 0, 0],
])('repo amount: %s', (_name, money, unit, rate, expected) => {
  expect(calcBuyBackAmtAvl(money, unit, rate)).toBe(expected);
});

test('needs a unit for a repo amount', () => {
  expect(calcBuyBackAmtAvl(1_000_000, undefined)).toBe(0);
});

// A unit costs 1000.5 with its fee, so 10,000 buys nine for 9004.5, rounded up to 9005, and 10,005
// buys exactly ten.
test.each([
  ['the fee does not fit in', 10_000, 10, {}, 900, 9005],
  ['it does', 10_005, 10, {}, 1000, 10_005],
  ['without a fee', 10_000, 10, { fee: 0 }, 1000, 10_000],
  ['single shares, but 200 at least', 2100, 10, { unit: 1, minimum: 200 }, 209, 2092],
  ['fewer than that', 1900, 10, { unit: 1, minimum: 200 }, 0, 0],
  ['no price', 1900, 0, {}, 0, 0],
])('what money buys: %s', (_name, money, price, units, quantity, amount) => {
  expect([calcBuyAvl(money, price, units), calcBuyAvlMoney(money, price, units)]).toEqual([quantity, amount]);
});

// 1234.5 with its fee is 1235.11725, kept to two places.
test('freezes an amount with its fees', () => {
  expect([calcMoneyDepositRate(1234.5), calcMoneyDepositRate(-1), calcMoneyDepositRate('x')]).toEqual([1235.12, 0, 0]);
});
