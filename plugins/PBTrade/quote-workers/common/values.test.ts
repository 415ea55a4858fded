import type { Quote } from '@ob/quotes';
import { quoteCodec } from '@ob/workers';
import { expect, it } from 'vitest';
import { quoteRecordOf } from './prepare';
import { QuoteSdkConfigStore } from './settings';
import { prepAmount, priceOf, setLang } from './values';

it.each([
  [-5000, '-5000.0'],
  [12_345, '1.23万'],
  [12_000_000, '1200万'],
  [123_456_789, '1.23亿'],
  [12_345_678_900, '123.5亿'],
  [123_456_789_000, '1235亿'],
])('writes %i as %s', (raw, text) => {
  expect(prepAmount(raw).display).toBe(text);
  expect(prepAmount(raw * 100, 2)).toEqual({ display: text, value: raw, origin: raw * 100 });
});

it('never mixes up numbers that share a place, nor languages', () => {
  const prices = Array.from({ length: 20_000 }, (_, at) => 7 * at);
  expect(prices.map((raw) => priceOf(raw, 2).origin)).toEqual(prices);
  expect([priceOf(1234, 2).display, priceOf(1234, 3).display, priceOf(0, 2).display]).toEqual(['12.34', '1.234', '--']);
  setLang('zh-hk');
  expect(prepAmount(12_345).display).toBe('1.23萬');
  setLang('zh-cn');
});

it.each([
  [{ id: { exchange: 908, code: '1' } }, { market: '', maxrisevalue: null }],
  [
    { info: { name: '', type1: 10, type2: 0, stock: { priceUpperLimit: 1100 } } },
    { maxrisevalue: 11, maxdownvalue: null, opt_low_limit: { value: 0 } },
  ],
  [{ data: { type: 6, sector: { rise: 3 } } }, { rfstat: { rise: 3, leads: [] } }],
])('a quote of %o', (quote, record) => {
  const received = quoteCodec.decode('Quote', quoteCodec.encode('Quote', { priceBase: 2, data: {}, ...quote }));
  expect(quoteRecordOf(received as unknown as Quote)).toMatchObject(record);
});

it.each([
  ['connectTimeout', 999, 3000],
  ['connectTimeout', '1500.9', 1500],
  ['hearbeatInterval', 3000, 3000],
  ['lostHearbeatCount', 0, 2],
  ['lostHearbeatCount', 'x', 2],
  ['softwareVer', '12', 12],
  ['softwareVer', 'x', undefined],
  ['appid', 5, '5'],
  ['gzipCodeList', false, undefined],
  ['tradeOpStation', 'kept', 'kept'],
])('setting %s to %s', (name, value, kept) => {
  const settings = new QuoteSdkConfigStore();
  settings.set({ [name]: value });
  expect(settings.get(name)).toBe(kept);
  expect(settings.getAll()).not.toHaveProperty('tradeOpStation');
});
