/*
 * Checks how typed scales are read and limited, and how steps behave.
 */
import { expect, test } from 'vitest';
import { formatScale, parseScale, stepScale } from './interface-scale';

test.each([
  ['0', '50%'],
  ['300', '200%'],
  ['115%', '115%'],
  ['abc', undefined],
  ['', undefined],
])('a typed scale of "%s" is %s', (typed, shown) => {
  const scale = parseScale(typed);
  expect(scale === undefined ? undefined : formatScale(scale)).toBe(shown);
});

// In plain floating point 1.1 + 0.1 is 1.2000000000000002, so the exact comparison needs decimal
// addition.
test('steps are tenths and end at half and double size', () => {
  expect([stepScale(1.1, 1), stepScale(0.7, -1), stepScale(2, 1), stepScale(0.5, -1)]).toEqual([1.2, 0.6, 2, 0.5]);
});
