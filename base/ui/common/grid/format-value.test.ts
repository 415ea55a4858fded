/*
 * Checks the text that a value gets for its data type, with and without a given number of
 * decimals.
 */
import { expect, test } from 'vitest';
import { formatWithDatatype } from './format-value';
import type { DataType } from './types';

// A price shows at least two decimals, a quantity only those it needs. Text that is no number
// passes unchanged, and a time is filled up to six digits: 1352 reads as 001352.
test.each<[DataType, unknown, number | undefined, string]>([
  ['price', 0.1 + 0.2, undefined, '0.30'],
  ['price', 3.912, undefined, '3.912'],
  ['price', '1482.6000', undefined, '1,482.60'],
  ['price', 3.912, 4, '3.9120'],
  ['price', '市价', undefined, '市价'],
  ['qty', 0.1 + 0.2, undefined, '0.3'],
  ['number', 1200, undefined, '1,200'],
  ['money', '', undefined, ''],
  ['time', 93005, undefined, '09:30:05'],
  ['time', 1352, undefined, '00:13:52'],
  ['date', 20240105, undefined, '2024-01-05'],
  ['date', 0, undefined, ''],
])('%s %s with %s decimals reads %s', (dataType, value, dataTypeParam, text) => {
  expect(formatWithDatatype({ dataType, dataTypeParam }, value)).toBe(text);
});

test('a price has the decimals of its security, and more where it has more', () => {
  // Three decimals are the least here: 99.73 is padded, while 101.23456 is rounded to four.
  const texts = [99.73, 99.718, 101.23456].map((value) =>
    formatWithDatatype({ dataType: 'price', leastDecimals: () => 3 }, value),
  );
  expect(texts).toEqual(['99.730', '99.718', '101.2346']);
});
