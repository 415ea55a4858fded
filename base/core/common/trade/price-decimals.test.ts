/*
 * Checks that a price's own decimals, counted up to four, can raise the security's number but not
 * lower it.
 */
import { expect, test } from 'vitest';
import { decimalsOfPrice } from './price-decimals';

test.each([
  [100.1234, 3, 4],
  ['100.5', 3, 3],
  [0.1 + 0.2, 2, 2],
  ['', undefined, 2],
])('the price %s of a security with %s decimals is told with %s', (price, own, told) => {
  expect(decimalsOfPrice(price, own)).toBe(told);
});
