/*
 * Fills the dictionaries twice and checks the names that come out, by property and by `nameOf`,
 * for known, unknown and unnamed dictionaries.
 */
import { expect, test } from 'vitest';
import { createSystemDict } from './system-dict';

test('names codes by their dictionary, "" for those that were never sent', () => {
  const dict = createSystemDict({ 26028: 'markets' });
  const rows = [
    { dictitem: 26028, subitem: '1', subitemname: '上海' },
    { dictitem: 26028, subitem: '0', subitemname: '深圳' },
    { dictitem: 'flowtype', subitem: 'a', subitemname: '投顾' },
    { dictitem: 'other', subitem: 'x', subitemname: 'X' },
  ];
  // The second `init` replaces this one, so code `9` reads as "" afterwards.
  dict.init([{ dictitem: 'markets', subitem: '9', subitemname: 'from the last login' }]);
  dict.init(rows);
  expect([dict.markets['0'], dict.markets['9'], dict.flowtype['a'], dict.bsflags['0B']]).toEqual([
    '深圳',
    '',
    '投顾',
    '',
  ]);
  expect(dict.markets.raws).toEqual(rows.slice(0, 2));
  // `raws` keeps the order of arrival, 1 then 0, while `dictMap` is sorted by code.
  expect(dict.dictMap['26028']?.map((row) => row.subitem)).toEqual(['0', '1']);
  expect(dict.dictMap['other']).toHaveLength(1);
  const names = [
    dict.nameOf('markets', '0'),
    dict.nameOf('other', 'x'),
    dict.nameOf('other', 'y'),
    dict.nameOf('no', ''),
  ];
  expect(names).toEqual(['深圳', 'X', '', '']);
});
