/*
 * Holds the conversions between bonds and face value at 100 yuan each, the texts built on them,
 * and the split into whole units.
 */
import { expect, test } from 'vitest';
import { bondsText, bothWays, faceText, shareOf, toldInFace } from './bond-face';

test.each([
  ['', ''],
  ['0.1', '10'],
  ['10', '1000'],
  ['12.7', '1270'],
  ['123456789', '12345678900'],
])('%s bonds have a face value of %s yuan, which comes back as the same number of them', (bonds, face) => {
  expect([faceText(bonds), bondsText(face)]).toEqual([face, bonds]);
});

test.each([
  [1000, '1000张 = 10万元面额'],
  [0, ''],
])('%i is told as %s', (bonds, text) => {
  expect(bothWays(bonds)).toBe(text);
});

test.each([
  ['最大逆回购1010', '最大逆回购101000'],
  ['可入库125张', '可入库12500元'],
  ['', ''],
])('%s is told in a field for face values as %s', (bonds, face) => {
  expect(toldInFace(bonds)).toBe(face);
});

// A third of 1000 is 33.3 steps of ten, cut to 33. Without a unit the step is 1, so half of 5 is
// 2.
test.each([
  [1000, 3, 10, 330],
  [1000, 1, 10, 1000],
  [5, 2, undefined, 2],
])('of %i, one in %i parts by units of %s is %i', (available, parts, unit, share) => {
  expect(shareOf(available, parts, unit)).toBe(share);
});
