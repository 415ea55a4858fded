/*
 * Checks how raw numbers become texts and values, and what a `LiveQuote` makes of sparse quotes
 * that have been through the codec.
 */
import { expect, it } from 'vitest';
import type { Quote } from '../../../schema/common/quote/records';
import { quoteCodec } from '../../../schema/node/quote/quote-codec';
import { LiveQuote } from './live-quote';
import { prepAmount, priceOf, setLang } from './quote-values';

it.each([
  [-5000, '-5000.0'],
  [12_345, '1.23万'],
  [12_000_000, '1200万'],
  [123_456_789, '1.23亿'],
  [12_345_678_900, '123.5亿'],
  [123_456_789_000, '1235亿'],
])('writes %i as %s', (raw, text) => {
  expect(prepAmount(raw).display).toBe(text);
  // Scaled up by 100 and read with two decimal places, a number gives the same text and value, but
  // `origin` stays the raw one.
  expect(prepAmount(raw * 100, 2)).toEqual({ display: text, value: raw, origin: raw * 100 });
});

it('never mixes up numbers that share a place, nor languages', () => {
  const prices = Array.from({ length: 20_000 }, (_, at) => 7 * at);
  expect(prices.map((raw) => priceOf(raw, 2).origin)).toEqual(prices);
  expect([priceOf(1234, 2).display, priceOf(1234, 3).display, priceOf(0, 2).display]).toEqual(['12.34', '1.234', '--']);
  // The language holds for the whole module, so it is set back at the end, or later cases would
  // get the other script.
  setLang('zh-hk');
  expect(prepAmount(12_345).display).toBe('1.23萬');
  setLang('zh-cn');
});

// With two decimal places 1100 becomes 11 and 990 becomes 9.9. A limit that nobody told is null as
// a plain number, but 0 as a `QuoteValue`.
it.each([
  [{ id: { exchange: 908, code: '1' } }, { market: '', maxrisevalue: null }],
  [
    { info: { name: '', type1: 10, type2: 0, stock: { priceUpperLimit: 1100 } } },
    { maxrisevalue: 11, maxdownvalue: null, opt_low_limit: { value: 0 } },
  ],
  [{ data: { type: 6, sector: { rise: 3 } } }, { rfstat: { rise: 3, leads: [] } }],
  [
    { data: { type: 3, hkStock: { cas: { lowerPrice: 990, imbVolume: 200 } } } },
    { cas: { lowerPrice: { value: 9.9 }, imbVolume: { value: 200 } } },
  ],
])('a quote of %o', (quote, record) => {
  const received = quoteCodec.decode('Quote', quoteCodec.encode('Quote', { priceBase: 2, data: {}, ...quote }));
  expect(new LiveQuote(received as unknown as Quote).toJSON()).toMatchObject(record);
});
