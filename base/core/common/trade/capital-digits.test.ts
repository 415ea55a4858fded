/*
 * Compares amounts with their expected capital digits, then the coloured pieces, then input that
 * can't be written.
 */
import { expect, test } from 'vitest';
import { getCapitalChineseDigit } from './capital-digits';

// In 100010 only the leading 壹拾 is shortened to 拾, and the zeros between become one 零.
test.each([
  ['1234.56', '元', '壹千贰百叁拾肆元伍角陆分'],
  ['1234.5', '元', '壹千贰百叁拾肆元伍角'],
  ['100000000', '元', '壹亿元'],
  ['100010', '元', '拾万零壹拾元'],
  [' 10 ', '元', '拾元'],
  [100, '元', '壹百元'],
  ['0.05', '元', '伍分'],
  ['1500', '股', '壹千伍百'],
  ['12.5', '%', '拾贰点伍'],
  ['12.05', '%', '拾贰点零伍'],
  [300, '万元', '叁百萬'],
  ['1.5', '万元', '壹点伍萬'],
])('writes %s %s in capital digits', (value, unit, text) => {
  expect(getCapitalChineseDigit(value, unit).capitalChineseDigit).toBe(text);
});

test('marks the units', () => {
  expect(getCapitalChineseDigit(20, '万元').ele).toEqual([
    { text: '贰' },
    { text: '拾' },
    { text: '万元', color: 'red' },
  ]);
});

test('writes nothing for what is no plain amount', () => {
  // The last value has 17 digits; with two decimals that needs 19 places, and 元 offers 18.
  for (const value of ['-5', '01', '1.', '', 'abc', '12345678901234567']) {
    expect(getCapitalChineseDigit(value, '元')).toEqual({ text: '' });
  }
  expect(getCapitalChineseDigit('0.00', '元')).toEqual({ text: '零元' });
});
