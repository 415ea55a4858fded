/*
 * Checks the texts and looks of quoteFigures and the shares of bookShares with small quotes made
 * by hand.
 */
import type { CachedQuote } from '@ob/trade';
import { expect, it } from 'vitest';
import { bookShares, quoteFigures } from './figures';

const quote = (own: object) => ({ market: '1', stkcode: '510050', ...own }) as CachedQuote;
/**
 * Joins text and look into one string and leaves out the label, so a figure is known by its place
 * alone.
 */
const told = (own: object) => quoteFigures(quote(own)).map(({ text, look }) => `${text}${look ? ` ${look}` : ''}`);

it('compares prices as numbers with the last close, and tells nothing of what isn’t traded', () => {
  const day = { closeprice: 9, openprice: 9, lastprice: 10, avgprice: 8.5, volume: 100 };
  // Against a close of 9, 10 has risen by 1 / 9, or 11.11%, and 8.5 has fallen; the opening at 9
  // has no look. The volume is cut off.
  expect(told(day).slice(0, 5)).toEqual(['9.00', '9.00', '10.00 up', '+11.11% up', '8.50 down']);
  expect(told({ ...day, stop: 'T' })).toEqual(['-', '-', '已停牌', '-', '-', '-']);
});

it.each([
  [300, 100, { buy: 75, sell: 25 }],
  [0, 0, { buy: 0, sell: 0 }],
])('of %s wanted and %s offered', (bidsize, asksize, shares) => {
  expect(bookShares(quote({ bidsize, asksize }))).toEqual(shares);
});
