/*
 * Checks the pure text functions behind a number field: what a key, a deletion, a paste or a step
 * makes of the text, and where the caret lands. Most tests are tables, and the input is compared
 * along with the result so that a failing row names itself.
 */
import { expect, it } from 'vitest';
import { caretAfter, groupedNumber, leftNumber, pastedNumber, steppedNumber, typedNumber } from './number-text';

it('a key that would make no such number does nothing', () => {
  const price = { decimals: 2 };
  // Decimals decide about a leading zero: 05 becomes 5 for whole numbers, but is refused for a
  // price, where the point may still be coming. The long row has 16 digits, one above the limit.
  const cases: [string, object, string | undefined][] = [
    ['1,234', {}, '1234'],
    ['12.', price, '12.'],
    ['.', price, '0.'],
    ['１2。5', price, '12.5'],
    ['12.345', price, undefined],
    ['12a', price, undefined],
    ['1.2.3', price, undefined],
    ['00', price, undefined],
    ['05', {}, '5'],
    ['05', price, undefined],
    ['12.', {}, undefined],
    ['-1', {}, undefined],
    ['-1', { minus: true }, '-1'],
    ['1234567890123456', {}, undefined],
    ['', {}, ''],
  ];
  for (const [text, rules, value] of cases) expect([text, typedNumber(text, rules)]).toEqual([text, value]);
});

it('a number whose first figure was deleted keeps its zeros in sight for the next one', () => {
  // Without a fourth entry the text is refused, and the answer is undefined, not an object.
  const cases: [text: string, decimals: number, value: string | undefined, shown?: string][] = [
    [',000', 0, '0', '000'],
    ['0,500', 0, '500', '0500'],
    ['05.20', 2, '5.20', '05.20'],
    ['.5', 2, '0.5', '0.5'],
    ['1,00', 0, '100', '100'],
    ['', 0, '', ''],
    ['1.234', 2, undefined],
  ];
  for (const [text, decimals, value, shown] of cases) {
    expect([text, leftNumber(text, { decimals })]).toEqual([text, value === undefined ? undefined : { value, shown }]);
  }
});

it('a pasted number is taken whole or not at all', () => {
  // Surplus decimals may go only if they are zeros: 0.0500 with three places gives 0.050, while
  // 100.50 as a whole number is a fault.
  const cases: [string, number, string | undefined][] = [
    ['1,000.50', 2, '1000.50'],
    ['1,000', 0, '1000'],
    ['100.00', 0, '100'],
    [' １，０００\n', 0, '1000'],
    ['000100', 0, '100'],
    ['0.0500', 3, '0.050'],
    ['.5', 1, '0.5'],
    ['100.50', 0, undefined],
    ['10.555', 2, undefined],
    ['1,5', 2, undefined],
    ['1,0000', 0, undefined],
    ['12万', 0, undefined],
    ['-5', 0, undefined],
    ['', 0, undefined],
    [',', 0, undefined],
  ];
  for (const [text, decimals, value] of cases) {
    const read = pastedNumber(text, { decimals });
    expect([text, 'value' in read ? read.value : undefined]).toEqual([text, value]);
    if (!value) expect(read).toEqual({ fault: expect.stringMatching(/[\u4e00-\u9fff]/) });
  }
});

it('steps lead to whole multiples and stop at the limits', () => {
  const lots = { step: 100, min: 100, max: 950 };
  const prices = { step: 0.01, decimals: 2 };
  // 150 is 1.5 steps: up takes the floor plus one, 200, and down the ceiling less one, 100. From
  // 900 the next would be 1000, so the maximum 950 stands in. Prices give no minimum, and 0 serves
  // as one.
  const cases: [string, 1 | -1, typeof lots | typeof prices, string][] = [
    ['150', 1, lots, '200'],
    ['150', -1, lots, '100'],
    ['200', -1, lots, '100'],
    ['100', -1, lots, '100'],
    ['900', 1, lots, '950'],
    ['5000', 1, lots, '950'],
    ['5000', -1, lots, '950'],
    ['', 1, lots, '100'],
    ['0.07', 1, prices, '0.08'],
    ['1.10', 1, prices, '1.11'],
    ['0.00', -1, prices, '0.00'],
  ];
  for (const [from, direction, rules, to] of cases)
    expect([from, steppedNumber(from, direction, rules)]).toEqual([from, to]);
});

it('the caret stays behind the same figure when separators move', () => {
  expect(groupedNumber('1234567.5000')).toBe('1,234,567.5000');
  // The fourth figure of 1,234,567 is the 4 at index 4, so the caret stands at 5. More figures
  // than there are lead to the end.
  expect([caretAfter('1,234,567', 4), caretAfter('1,234', 0), caretAfter('12', 5)]).toEqual([5, 0, 2]);
});
