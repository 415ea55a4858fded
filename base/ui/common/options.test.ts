/*
 * Searches a short list by label and by keys, checking the order of what is found and when a typed
 * text settles on one option.
 */
import { expect, test } from 'vitest';
import { findOptions, meantOption } from './options';

const stocks = [
  { label: '浦发银行', keys: '600000 PFYH' },
  { label: '银行ETF', keys: '512800 YHETF' },
  { label: '银行', keys: 'YH' },
  { label: '五粮液', keys: '000858 WLY' },
];
const found = (query: string) => findOptions(stocks, query).map(({ label }) => label);

test('what is named exactly comes first, then what begins with the text, then what holds it', () => {
  expect(found('银行')).toEqual(['银行', '银行ETF', '浦发银行']);
  expect(found(' yh ')).toEqual(['银行', '银行ETF', '浦发银行']);
  // It begins the key 000858 but stands inside 600000, so the later option comes first.
  expect(found('000')).toEqual(['五粮液', '浦发银行']);
  expect(found('')).toHaveLength(4);
});

test('a text that was left stands for an option only when it can be no other', () => {
  // "银行" is in three labels but names one exactly; "银" names none.
  const cases: [string, string | undefined][] = [
    ['银行', '银行'],
    ['wly', '五粮液'],
    ['5128', '银行ETF'],
    ['银', undefined],
    ['', undefined],
    ['茅台', undefined],
  ];
  for (const [typed, label] of cases) expect(meantOption(stocks, typed)?.label).toBe(label);
});
