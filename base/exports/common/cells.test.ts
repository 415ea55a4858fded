/*
 * Pins down what an exported cell holds and how files and sheets are named. The table of cases
 * runs single values through cellsOf, each with a column that leads to one of its rules. The last
 * test covers the helpers for names, whose results must be fit for a file system or a workbook.
 */
import { createElement } from 'react';
import { expect, it } from 'vitest';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { cellsOf } from './cells';
import { exportFileName, safeFileName, safeSheetName, unlike, withTime } from './names';

// Each case gives its name, the column, the value in the row and the expected cell. The type of
// the expected value counts too: 1234567 and '1234567' are different cells.
it.each([
  ['a quantity is a number', { dataType: 'number' }, 1234567, 1234567],
  ['also where it is a text already', { dataType: 'qty' }, '1,234,567', 1234567],
  ['and as exact as it is shown', { dataType: 'number', dataTypeParam: 2 }, 0.1 + 0.2, 0.3],
  [
    'more digits than a spreadsheet keeps stay a text',
    { dataType: 'number' },
    '12345678901234567890',
    /^12345678901234567/,
  ],
  ['a code keeps its zeros', {}, '000001', '000001'],
  ['an amount has its decimals and no separators', { dataType: 'money' }, 1234567.5, '1234567.50'],
  ['nothing stays nothing', { dataType: 'number' }, undefined, ''],
  ['a time has no thousandths', { dataType: 'time' }, 93005123, '09:30:05'],
  ['texts with numbers lose only separators', {}, '1,200/3,000,000', '1200/3000000'],
  ['but not what separates codes', {}, '600000,600004', '600000,600004'],
  ['a remark stays as it was typed', { title: F.FN_REMARK }, '减仓1,000股', '减仓1,000股'],
  ['a part of the whole', { title: F.FN_MATCHQTY_ORDERQTY }, 40, '40%'],
  ['a drawing is not read', {}, createElement('b', null, '已成'), ''],
] as const)('%s', (_what, column, value, expected) => {
  // The title is also the field that the row is read by, so cases without one share a neutral name
  // that triggers no rule for special titles.
  const title = 'title' in column ? column.title : 'value';
  const [cell] = cellsOf([{ label: '', title, ...column }], false)({ [title]: value });
  // A pattern is used where just the leading digits are certain, since formatting may alter the
  // last ones of a 20-digit number.
  if (expected instanceof RegExp) expect(cell).toMatch(expected);
  else expect(cell).toBe(expected);
});

it('times keep their thousandths for who wants them', () => {
  const cells = cellsOf([{ label: '', title: 'time', dataType: 'time' }], true);
  // 93005123 is 9:30:05 and 123 thousandths, without its leading zero.
  expect(cells({ time: 93005123 })[0]).toMatch(/^09:30:05.123$/);
});

it('names a file by its menu and panel, and never a folder', () => {
  expect(exportFileName({ fromPBTrade: true, queryType: 'match' }, '股票/期权')).toBe('股票-期权今日成交');
  // 'toString' is inherited by plain objects, so a careless lookup of the query type would find a
  // function instead of nothing.
  expect(exportFileName({ fromPBTrade: true, queryType: 'toString' }, 'A股')).toBe('A股');
  expect(exportFileName({ pageType: 'stockOption', queryType: 'q' }, 'A股')).toBe('opt_q');
  // Months of a Date count from 0, so the 0 here becomes 01.
  expect(withTime('委托', new Date(2026, 0, 2, 3, 4, 5))).toBe('委托_20260102_030405');
  expect(withTime('', new Date())).toBe('');
  expect(safeFileName('..\\..\\etc/a:b ')).toBe('..-..-etc-a-b');
  expect(safeSheetName("'[今日]委托/成交'")).toBe('-今日-委托-成交');
  const taken = new Set<string>();
  // The names differ only in case and still count as the same. With a limit of 5 characters, '委托a'
  // is cut to '委托' to make room for '(2)'.
  expect([unlike('委托A', taken), unlike('委托a', taken, 5)]).toEqual(['委托A', '委托(2)']);
});
