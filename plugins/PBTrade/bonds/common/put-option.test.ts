/*
 * Checks when a bond can be put back: a price must be told, and both the first and the last day
 * count.
 */
import { expect, test } from 'vitest';
import { isPutOptionOpen } from './put-option';

const dated = { operationprice: 100.5, operbegdate: '20260105', operenddate: '20260109' };

// A begin of '0' or a missing end sets no bound, so the second bond is open.
test.each([
  ['without a price of its own', {}, '20260106', false],
  ['whose days are not told', { operationprice: 100.5, operbegdate: '0' }, '20260106', true],
  ['the day before', dated, '20260104', false],
  ['on the last day', dated, '20260109', true],
  ['the day after', dated, '20260110', false],
  ['nobody knows', undefined, '20260106', false],
])('a bond %s', (_what, bond, today, isOpen) => {
  expect(isPutOptionOpen(bond, 'putBack', today)).toBe(isOpen);
});
