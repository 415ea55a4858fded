import { expect, test } from 'vitest';
import { formatAmountWithUnit, unitName } from './amounts';
import { filterDecimal, filterInteger, filterPercent } from './number-filters';

test('amounts in units add up to what they were', () => {
  const cases: [number, boolean, boolean, string][] = [
    [9999, false, false, '9999'],
    [1234, true, false, '1千234'],
    [123_456_789, false, false, '1亿2345万6789'],
    [123_456_789, false, true, '1.23456789亿'],
    [12_000, true, false, '1万2千'],
    [12_000, true, true, '1.2万'],
    [100_000_000.5, false, false, '1亿0.5'],
  ];
  for (const [amount, thousands, decimal, text] of cases) {
    expect(formatAmountWithUnit(amount, thousands, decimal)).toBe(text);
  }
  expect([unitName(123_000_000), unitName('9999'), unitName(1e11), unitName('x'), unitName(0)]).toEqual([
    '亿',
    '',
    '千亿',
    '',
    '',
  ]);
});

test('a pasted number is taken as it was meant or refused aloud, and a key that does not fit does nothing', () => {
  const cases: [typeof filterInteger, string, string, string, boolean][] = [
    [filterInteger, '1,000', '', '1000', false],
    [filterInteger, '100.00', '', '100', false],
    [filterInteger, '100.50', '', '', true],
    [filterInteger, '1,5', '', '', true],
    [filterInteger, '1,5', '12345', '12345', true],
    [filterInteger, '12a', '12', '12', false],
    [filterInteger, '', '1', '', false],
    [filterDecimal, '12.345', '12.34', '12.34', false],
    [filterDecimal, '1,234.50', '', '1234.50', false],
    [filterPercent, '101', '10', '100', false],
  ];
  for (const [filter, text, before, value, isRefused] of cases) {
    const found = filter(text, before);
    expect([text, found.value, Boolean(found.fault)]).toEqual([text, value, isRefused]);
  }
});
