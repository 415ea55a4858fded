/*
 * Checks which securities a typed keyword finds and in what order. A handful of rows pins down
 * single rules by exact code lists; a large generated table then checks that typed beginnings of
 * codes, names and initials lead to matches in the right column.
 */
import { expect, it } from 'vitest';
import { systemClock } from '../../../core/common/clock';
import { Initials } from './initials';
import { recordsOf, Stock } from './records';
import { SecuritySearch } from './search';
import { securitiesTable } from './securities.testing';

const stocks = recordsOf(Stock, {
  columns: ['market', 'stkcode', 'stkname', 'spellid', 'stktype'],
  rows: [
    ['1', '600000', '浦发银行', 'PFYH', '0'],
    ['0', '000001', '平安银行', 'PAYH', '0'],
    ['0', '000002', '万  科Ａ', '', '0'],
    ['0', '160000', '南方债券', 'NFZQ', '4'],
    ['1', '600132', '重庆啤酒', '', '0'],
    ['0', '000003', '重庆啤酒转债', '', '1'],
    ['1', '000001', '上证指数', 'SZZS', 'x'],
  ],
});

/**
 * Learning must finish first: the initials column is built once, at the first search that needs
 * it, and keeps what `initials.of` returned then.
 */
async function search() {
  const initials = new Initials(systemClock);
  await initials.learn(stocks);
  return new SecuritySearch(stocks, (stock) => initials.of(stock));
}

// For "600", 600000 and 600132 begin with it and come first; 160000 only holds it from its second
// digit, so it follows despite its lower code.
it.each([
  ['a code, first where it begins, then where it is found', '600', {}, ['600000', '600132', '160000']],
  ['no more than wanted', '重庆啤酒', { limit: 1 }, ['600132']],
  ['one code in two markets', '000001', {}, ['000001', '000001']],
  ['initials that the firm sent, in any case', 'pf', {}, ['600000']],
  ['initials that it did not send', 'cqpjz', {}, ['000003']],
  ['a whole name before longer ones', '重庆啤酒', {}, ['600132', '000003']],
  ['a name written with spaces and wide letters', '万科a', {}, ['000002']],
  ['the middle of a name', '银行', {}, ['000001', '600000']],
  ['letters as a code when initials are off', 'PF', { isAutoPinyin: false }, []],
  ['only kinds that are allowed', '600', { conditions: { and: { stktype: ['4'] } } }, ['160000']],
  ['none of those that are excluded', '600', { conditions: { not: { stktype: ['0'] } } }, ['160000']],
  ['nothing for nothing', ' ', {}, []],
  [
    'the first by code for nothing, if allowed',
    '',
    { isAllowEmptyKeyword: true, limit: 3 },
    ['000001', '000001', '000002'],
  ],
])('finds %s', async (_what, keyword, options, codes) => {
  expect((await search()).find(keyword, options).map(({ stkcode }) => stkcode)).toEqual(codes);
});

it('finds what begins with any text that a user can type on the way to any of 30,000 securities', {
  timeout: 30_000,
}, () => {
  const all = recordsOf(Stock, securitiesTable());
  const search = new SecuritySearch(all);
  const expected = { stkcode: new Map<string, number>(), name: new Map<string, number>(), spellid: new Map() };
  let keystrokes = 0;
  for (const stock of all) {
    for (const [column, counts] of Object.entries(expected)) {
      const word = String(stock[column]);
      for (let length = 1; length <= word.length; length++, keystrokes++) {
        const typed = word.slice(0, length);
        // Counts how many values share a beginning: 600000 and 600132 would give "600" two and
        // "6000" one.
        counts.set(typed, (counts.get(typed) ?? 0) + 1);
      }
    }
  }
  // Without enough generated text the loops below would check little and still pass.
  expect(keystrokes).toBeGreaterThan(450_000);
  const wrong: string[] = [];
  for (const [column, counts] of Object.entries(expected)) {
    for (const [typed, count] of counts) {
      // The column is not passed on, so `find` must pick the right one from the text alone.
      const found = search.find(typed).map((stock) => String(stock[column]));
      const first = found.slice(0, count);
      // The default limit is 8: with a count of 3, three or more must come back and the first
      // three begin with the text, while later ones may merely hold it; with 20, eight are enough.
      if (found.length < Math.min(count, 8) || !first.every((text) => text.startsWith(typed))) wrong.push(typed);
    }
  }
  expect(wrong).toEqual([]);
});
