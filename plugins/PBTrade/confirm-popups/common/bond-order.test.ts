/*
 * Checks how partOf words and colours a price deviation, including rounding, blanks and the red
 * threshold.
 */
import { expect, test } from 'vitest';
import { partOf } from './bond-order';

test.each([
  [0.021, '+2.10%', 'red'],
  [-0.02, '-2.00%', undefined],
  [-0.00001, '0.00%', undefined],
  [undefined, '--', undefined],
])('a price that is off by %s is told as %s', (ratio, text, colour) => {
  expect(partOf(ratio)).toEqual({ text, ...(colour && { colour }) });
});
