/*
 * Pins down how a filter, its orders and its limits become the tail of a SELECT, comparing whole
 * strings, blanks included.
 */
import { expect, test } from 'vitest';
import { getQuerySql } from './filter';

// In the double-quoted case the outer quotes turn single, each "" shrinks to one double quote, the
// apostrophe is doubled, and the "||" inside stays.
test.each([
  ['bsflag==="0B" || market == 1', " WHERE bsflag='0B' OR market = 1"],
  ['a==1||b!==2', ' WHERE a=1 OR b!=2'],
  ['a=1 && b=2', ' WHERE a=1 AND b=2'],
  ['a=1 && b=2 && c=3', ' WHERE a=1 AND b=2 AND c=3'],
  ['a=1&&b=2', ' WHERE a=1&&b=2'],
  ["stkname == 'x || y==z' || remark=='it''s && ok'", " WHERE stkname = 'x || y==z' OR remark='it''s && ok'"],
  [`a="it's ""so"" || so"`, ` WHERE a='it''s "so" || so'`],
  ['', ''],
])('reads the condition %s', (text, sql) => {
  expect(getQuerySql(text)).toBe(sql);
});

test('adds order, limit and offset only where there are any', () => {
  const orders = [
    { columnName: 'ordertime', order: 'DESC' },
    { columnName: 'kid', order: 'ASC' },
  ] as const;
  expect(getQuerySql('a=1', orders, 10, 20)).toBe(' WHERE a=1 ORDER BY ordertime DESC,kid ASC LIMIT 10 OFFSET 20');
  expect(getQuerySql('', [], 0, 0)).toBe('');
});
