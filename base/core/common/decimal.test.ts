/*
 * Checks that decimal arithmetic gives the results one would get on paper, for numbers, texts and
 * chained values. Chosen cases cover rounding, missing values and long texts. The last test then
 * compares the functions with the library at 100 digits, over many pairs on both sides of the
 * limit where the quick computation with whole numbers gives way to the library.
 */
import { Decimal as Library } from 'decimal.js';
import { describe, expect, test } from 'vitest';
import { add, Deci, div, larger, largerEq, mod, mul, round, smaller, smallerEq, sub, toFixed } from './decimal';

describe('plain numbers and texts', () => {
  // `toBe` compares like `Object.is`, so NaN equals itself and -0 would not pass for 0. The texts
  // with 16 digits differ by 1 only if they are not turned into numbers first, as 9007199254740993
  // has no number of its own.
  test.each([
    [add(0.1, 0.2), 0.3],
    [add(0.1, 0.2, '0.3', 0.4), 1],
    [sub(1, 0.9), 0.1],
    [mul(1.005, 1000), 1005],
    [mul('123456789.12', 100), 12345678912],
    [div(0.3, 0.1), 3],
    [div(1, 3), 1 / 3],
    [div(100, 8, 2.5), 5],
    [mod(5.3, 0.1), 0],
    [mod(-7.5, 2), -1.5],
    [add(null, undefined, '', 5), 5],
    [add(' '.repeat(20), '0.1'.padEnd(20), 0.2), 0.3],
    [add('9007199254740993', '-9007199254740992'), 1],
    [div(1, 0), Infinity],
    [add('停牌', 1), Number.NaN],
  ])('%d is %d', (result, expected) => expect(result).toBe(expected));

  test('halves round away from zero, whatever the binary value says', () => {
    // 1.005 is taken as 1005 thousandths: 100 whole hundredths and a rest of 5, which is half of
    // 10 and so carries to 1.01.
    expect([round(1.005, 2), round(-1.005, 2), round(2.5), round(-2.5), round(1.4999)]).toEqual([
      1.01, -1.01, 3, -3, 1,
    ]);
    expect([toFixed(1.005, 2), toFixed(999.995, 2), toFixed('0.5'), toFixed(-0.001, 2)]).toEqual([
      '1.01',
      '1000.00',
      '1',
      '0.00',
    ]);
    // With six places this needs 18 digits, more than a number holds, so the library has to write
    // it.
    expect(toFixed(123456789012.3, 6)).toBe('123456789012.300000');
    expect(toFixed('12345678901234567890.125', 2)).toBe('12345678901234567890.13');
  });

  test('comparisons read texts as numbers, and nothing compares with what is no number', () => {
    // Compared as texts, "10" would stand before "9".
    expect([larger('10', '9'), larger(0.3, add(0.1, 0.2)), largerEq('0.30', 0.3)]).toEqual([true, false, true]);
    expect([smaller('9', 10), smallerEq(2, '2.000'), smaller('x', 1), largerEq('x', 1)]).toEqual([
      true,
      true,
      false,
      false,
    ]);
  });
});

describe('Deci', () => {
  test('a chain keeps what a number between the steps would lose', () => {
    // The third is kept to 20 digits; times 3 that is 0.99999999999999999999, and the nearest
    // number is 1.
    expect(new Deci(1).div(3).mul(3).toNumber()).toBe(1);
    expect(new Deci(0.1).add(0.2).mul(10).div(3).toFixed(2)).toBe('1.00');
    // The product has 25 digits, and none may be cut.
    expect(new Deci('123456789012345.678').mul('1000000.1').toString()).toBe('123456801358024579234.5678');
  });

  test('rounds in each direction', () => {
    // A negative value tells the directions apart: `trunc` and `ceil` go towards zero, `floor`
    // away from it. Six places are more than it has, so it stays as it is.
    const value = new Deci(-1234.5678);
    const results = [value.round(2), value.trunc(2), value.floor(2), value.ceil(2), value.floor(), value.round(6)];
    expect(results.map(String)).toEqual(['-1234.57', '-1234.56', '-1234.57', '-1234.56', '-1235', '-1234.5678']);
    expect(new Deci(1).div(3).trunc(12).toNumber()).toBe(0.333333333333);
  });
});

test('the fast way and the library agree on every kind of number', () => {
  const Exact = Library.clone({ precision: 100, rounding: Library.ROUND_HALF_UP });
  const values = [0, 0.1, 100, 12.34, 0.0001, 99999999.99, 1e14, 1e15, 1e21, 1e-9, 1 / 3, 123456789012.345];
  // A fixed seed gives the same values in each run, so a failure can be repeated.
  let seed = 7;
  for (let i = 0; i < 60; i++) {
    seed = (seed * 48271) % 2147483647;
    // Signs alternate, and the divisor runs from 1 to 10 to the 12th, which varies the number of
    // places.
    values.push((i % 2 ? -1 : 1) * (seed / 10 ** (seed % 13)));
  }
  for (const a of values) {
    for (const b of values) {
      const [x, y] = [new Exact(a), new Exact(b)];
      const got = [add(a, b), sub(a, b), mul(a, b), mod(a, b), new Deci(a).add(b).toFixed(3), round(a, 2)];
      // Adding 0 turns -0 into 0, as the functions under test do with their results.
      const expected = [x.plus(y), x.minus(y), x.times(y), x.modulo(y)].map((value) => value.toNumber() + 0);
      // The operands stand in both lists so that a failure shows which pair it was.
      expect([a, b, ...got]).toEqual([
        a,
        b,
        ...expected,
        x.plus(y).toDecimalPlaces(3).toFixed(3),
        x.toDecimalPlaces(2).toNumber() + 0,
      ]);
      expect([a, b, div(a, b)]).toEqual([a, b, x.dividedBy(y).toNumber() + 0]);
    }
  }
});
