/*
 * Checks that a handler from intoForm hands an unmoved row to its first callback, and for a moved
 * one calls only the second.
 */
import { expect, test, vi } from 'vitest';
import { intoForm } from './into-form';

test('a row that has just moved below a double click is in no form, and its user is told', () => {
  const [take, tell] = [vi.fn(), vi.fn()];
  const open = intoForm(take, tell);
  const [meant, other] = [{ kid: 'meant' }, { kid: 'other' }];
  open(meant, false, false);
  open(other, false, true);
  expect([take.mock.calls, tell.mock.calls.length]).toEqual([[[meant]], 1]);
});
