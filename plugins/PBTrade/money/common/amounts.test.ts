import { expect, test } from 'vitest';
import { changeAmount, formatTransferAmount } from './amounts';
import { patienceOf } from './secret-request';

test.each([
  ['12.345', '12.34'],
  ['1.2.', '1.2'],
  ['007', '0'],
  ['12.', '12.'],
  ['-5', '5'],
  ['12x', '12'],
  [' 1,234,567.80\n', '1234567.80'],
  ['￥１，０００', '1000'],
  ['1,5', ''],
  ['1.000,50', ''],
  ['1.000.000', ''],
  ['100万', ''],
  ['1e5', ''],
  ['.', '0.'],
  ['.5', '0.5'],
])('%s is taken for %s', (typed, amount) => expect(changeAmount(typed)).toBe(amount));

test.each([
  [1234567.001, undefined, '1,234,567.01'],
  // as a number it lies a little above
  ['1.1', undefined, '1.10'],
  ['999999.99', undefined, '999,999.99'],
  [999.995, undefined, '1,000.00'],
  ['1234.5', 0, '1,235'],
  ['none', undefined, '0.00'],
])('%s is shown as an amount', (value, n, text) => expect(formatTransferAmount(value, n)).toBe(text));

test('banks get a second more than the firm says', () => {
  expect(['10', '0', '', undefined, 'x'].map(patienceOf)).toEqual([11_000, 1000, 5000, 5000, 5000]);
});
