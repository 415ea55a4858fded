/*
 * Feeds literal rows to the display helpers and compares the exact text, side letter, colour or
 * style class that comes back. Absent rows and unknown codes sit beside ordinary ones, which pins
 * the fallbacks too.
 */
import { expect, test } from 'vitest';
import {
  getBsflagColor,
  getBsflagDirection,
  getBsflagName,
  getCustidGroups,
  getSpecialTag,
  getStkName,
} from './record-display';

test.each([
  [{ stkname: '腾讯控股', market: 'G' }, '腾讯控股 (深)'],
  [{ stkname: '腾讯控股', market: '8' }, '腾讯控股 (沪)'],
  [{ stkname: '腾讯控股 (深)', market: '8' }, '腾讯控股 (深)'],
  [{ stkname: '浦发银行', market: '1' }, '浦发银行'],
  [null, ''],
])('%o is called %s', (row, name) => expect(getStkName(row)).toBe(name));

// For JH the kind picks the price field: the same instrprice of 1 reads 激活 as an instruction,
// while an order ignores it and turns '2.000' into 2. An unknown flag is white, a missing one has
// no colour.
test.each([
  [{ bsflag: '0B' }, 'order', ['证券买入', 'B', 'red']],
  [{ bsflag: '0S' }, 'match', ['证券卖出', 'S', 'green']],
  [{ bsflag: 'JH', instrprice: 1, orderprice: 2 }, 'instr', ['激活', '', 'red']],
  [{ bsflag: 'JH', instrprice: 1, orderprice: '2.000' }, 'order', ['挂失或重置', '', 'green']],
  [{ bsflag: '??' }, 'order', ['', '', 'white']],
  [{}, 'order', ['', '', '']],
] as const)('%o as %s shows %o', (row, kind, shown) => {
  expect([getBsflagName(row, kind), getBsflagDirection(row, kind), getBsflagColor(row, kind)]).toEqual(shown);
});

test('a customer number is grouped, a tag read from its character', () => {
  expect(getCustidGroups({ custid: 1234567890 })).toEqual(['1234', '5678', '90']);
  expect(getCustidGroups(undefined)).toEqual([]);
  expect([48, 49, 50, undefined].map((tag) => getSpecialTag({ otc_sp_tag: tag }))).toEqual([
    'yellow-tag',
    'green-tag',
    '',
    '',
  ]);
});
