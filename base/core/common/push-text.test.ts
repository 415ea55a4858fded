/*
 * Sends short messages through `parseFixMessage` and compares the rows that come back. Each text
 * of the table passes `parse` first, which swaps readable marks for the control characters. The
 * cases share `row` as the start of what they expect.
 */
import { expect, test } from 'vitest';
import { parseFixMessage } from './push-text';

/** Written with | between records, ; between groups, & between fields and = before values. */
function parse(text: string) {
  const marks: Record<string, string> = { '|': '\x05', ';': '\x04', '&': '\x03', '=': '\x02' };
  // The pattern and the keys of `marks` must list the same characters, or the `!` would hide an
  // undefined that lands in the text.
  return parseFixMessage(text.replace(/[|;&=]/g, (mark) => marks[mark]!));
}

const row = { lbmname: 'X', action: 'Y' };

// In 'qty&qty=20&qty=30' the first value is empty and takes row 0, 20 takes row 1, and 30 finds no
// row left.
test.each([
  [
    'rows begin where a key field comes again',
    'X:Y:kid=1&kid=2;qty=10&qty=20',
    [
      { ...row, keyField: ['kid'], kid: '1', qty: '10' },
      { ...row, keyField: ['kid'], kid: '2', qty: '20' },
    ],
  ],
  [
    'an empty value stays with its own row, and one too many is dropped',
    'X:Y:kid=1&kid=2;qty&qty=20&qty=30',
    [
      { ...row, keyField: ['kid'], kid: '1', qty: '' },
      { ...row, keyField: ['kid'], kid: '2', qty: '20' },
    ],
  ],
  [
    'records keep their order, empty ones give nothing',
    '||A:add:kid=1||B:del:||C|',
    [
      { lbmname: 'A', action: 'add', keyField: ['kid'], kid: '1' },
      { lbmname: 'B', action: 'del', keyField: [] },
      { lbmname: 'C', action: undefined, keyField: [] },
    ],
  ],
  ['a colon in a value is part of it', 'X:Y:t=09:30:15=x', [{ ...row, keyField: ['t'], t: '09:30:15' }]],
  [
    'no field name can harm a row',
    'X:Y:keyField=1&__proto__=2&toString=3&=4;constructor=5',
    [{ ...row, keyField: ['toString'], toString: '3', constructor: '5' }],
  ],
])('%s', (_name, text, rows) => expect(parse(text)).toEqual(rows));
