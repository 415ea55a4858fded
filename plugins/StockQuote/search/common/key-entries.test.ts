/*
 * Checks the search box's entries: the label a security gets, the order and number of what is
 * offered, and the history of opened securities. The helpers below build the input, and each case
 * changes only the fields it is about.
 */
import { expect, it } from 'vitest';
import { entriesFor, historyOf, isStock, type KeyEntry, stockEntry, withEntry } from './key-entries';

/**
 * By default an A-share of `sh`, with its code as its name; `more` comes last and so overrides any
 * field.
 */
const stock = (code: string, more: object = {}) => ({
  market: 'sh',
  code,
  name: code,
  type1: 10,
  type2: 1001,
  ...more,
});
/**
 * The type is the position, so `VOL` gets 2, the kind that is labelled as an expert system further
 * down.
 */
const indicators = ['MA', 'MACD', 'VOL'].map((label, type) => ({ type, label, name: label }));

// The `ggt` row keeps `type1` 10, yet the market decides its label first. `NT` matches no table
// and gets an empty one.
it.each([
  ['沪A', {}],
  ['深B', { market: 'sz', type2: 1002 }],
  ['板块', { market: 'sect', type1: 9, type2: 910 }],
  ['基金', { type1: 11, type2: 0 }],
  ['沪港通', { market: 'ggt', type2: 1003 }],
  ['', { market: 'NT' }],
])('says %s of a security', (text, more) => {
  expect(stockEntry(stock('1', more)).market_zh).toBe(text);
});

// Two indicators begin with `MA`, which leaves seven of the nine places for securities. Case
// counts: `ma` matches no indicator, so all nine are securities.
it('offers nine: indicators that begin so, then securities', () => {
  const stocks = Array.from({ length: 12 }, (_, at) => stock(`${at}`));
  const codes = (text: string, known = indicators) => entriesFor(text, stocks, known).map(({ code }) => code);
  expect(entriesFor('D', [{ market: '', code: 'DJI', name: '' }, ...stocks], [])).toEqual(entriesFor('D', stocks, []));
  expect(codes('MA')).toEqual(['MA', 'MACD', '0', '1', '2', '3', '4', '5', '6']);
  expect([codes('ma').length, codes('MA', [])[0], codes('')[0]]).toEqual([9, '0', '0']);
  expect(entriesFor('V', [], indicators).map((entry) => [isStock(entry), entry.type, entry.market_zh])).toEqual([
    [false, 2, '专家系统'],
  ]);
});

// After 1 to 9 the history is 98765432, as 1 has dropped out. Opening 5 again moves it to the
// front instead of adding it twice: 59876432.
it('keeps the last eight that were opened, the latest first', () => {
  let history: KeyEntry[] = [];
  for (const code of [...'123456789', '5']) history = withEntry(history, stockEntry(stock(code)));
  expect(history.map(({ code }) => code).join('')).toBe('59876432');
  expect(historyOf(JSON.parse(JSON.stringify({ list: history })))).toEqual(history);
  expect([historyOf(undefined), historyOf({ list: 'broken' })]).toEqual([[], []]);
});
