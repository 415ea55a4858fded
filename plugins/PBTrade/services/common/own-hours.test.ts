/*
 * Checks which moments of a day count as a security's own hours, by filtering one list of times
 * for each kind.
 */
import { expect, test } from 'vitest';
import { isInOwnHours } from './own-hours';

test.each([
  ['Hong Kong’s shares', { market: '8', stkcode: '00700', stktype: '0' }, ['11:45', '15:10', '15:45']],
  ['repos', { market: '1', stkcode: '204001', stktype: 'G' }, ['15:10']],
  ['bonds', { market: '1', stkcode: '019547', stktype: '1' }, ['15:10']],
  ['convertible bonds', { market: '1', stkcode: '113050', stktype: 'C' }, []],
  ['shares', { market: '1', stkcode: '600000', stktype: '0' }, []],
])('while the exchanges of the mainland rest, %s are traded as long as they are there', (_name, security, open) => {
  // 12:30 falls into everybody's break, and 16:00 is out because the end of a span no longer
  // belongs to it.
  const times = ['09:00', '11:45', '12:30', '15:10', '15:45', '16:00'];
  expect(times.filter((time) => isInOwnHours(security, new Date(`2027-01-04T${time}`)))).toEqual(open);
});
