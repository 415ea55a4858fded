/*
 * Checks how much an account can order when it buys, when it sells and when the side is neither,
 * with stub accounts, a stub holding and one stub security.
 */
import { expect, test } from 'vitest';
import type { Account } from './cache';
import { getAvailableQuantity } from './order-quantity';
import { securityOf } from './security.testing';

const stock = securityOf();
const account = (t1insassetavl: number, credit = false): Account => ({
  projectid: 1,
  detail: { t1insassetavl, assure_enbuy_balance: 5000 },
  isCreditAsset: () => credit,
});
const cache = { holding: () => ({ t0stkavl: '1250' }) };

// Units are 100 shares, so at 10 each costs 1000.5 with its fee: 10,000 pays for nine units, and
// the 5000 of credit money for four.
test.each([
  ['the fee does not fit in', account(10_000), '0B', {}, 900],
  ['bonds have none', account(10_000), '0B', { stktype: '1' }, 1000],
  ['credit money', account(10_000, true), '0B', {}, 400],
  ['debts', account(-1), '0B', {}, 0],
  ['all that is held', account(0), '0S', {}, 1250],
  ['neither side', account(10_000), 'T0', {}, 0],
])('%s', (_name, asset, bsflag, over, expected) => {
  expect(getAvailableQuantity(cache, { asset, bsflag, price: 10, stockInfo: { ...stock, ...over } })).toBe(expected);
});

// The holding of 1250 is cut to 1200, and an account without a holding gets 0.
test('sells whole units when asked to', () => {
  const input = { asset: account(0), bsflag: '0S', price: 10, stockInfo: stock, isToFixed: true };
  expect(getAvailableQuantity(cache, input)).toBe(1200);
  expect(getAvailableQuantity({ holding: () => undefined }, input)).toBe(0);
});
