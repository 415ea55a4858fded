/*
 * Checks that sorting by a field without a data type tells long whole-number texts apart even
 * where their rounded numbers are equal.
 */
import { expect, it } from 'vitest';
import { compareBy } from './compare';

it('numbers of 64 bits stand in their order, though JavaScript takes several of them for one', () => {
  const numbers = ['202701010000000012', '202701010000000011', '17', '202701010000000013'];
  const sorted = numbers.map((no) => ({ no })).sort(compareBy('no', true));
  expect(sorted.map(({ no }) => no)).toEqual([
    ...['17', '202701010000000011', '202701010000000012', '202701010000000013'],
  ]);
});
