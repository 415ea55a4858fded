/*
 * Checks what a typed text finds and in what order: an empty one leaves the list as it stands,
 * others sort the matches by value.
 */
import { expect, it } from 'vitest';
import { searchByParts } from './token-search';

const options = [
  { value: 3, label: '工商银行 601398' },
  { value: 1, label: '招商银行 600036' },
  { value: 2, label: '行云 600999 abc' },
  { value: 600, label: '其他' },
];

it.each([
  ['', [3, 1, 2, 600]],
  ['600 银行', [1]],
  ['行银', [1, 3]],
  ['行行', []],
  ['商 工', [3]],
  ['600', [1, 2, 600]],
  ['ABC', [2]],
  ['a', [2]],
])('finds by "%s"', (text, values) => {
  expect(searchByParts(options, text).map(({ value }) => value)).toEqual(values);
});
