/*
 * Checks that a missing `agree_stat` or '1' counts as signed, and that another state or a nonzero
 * `errcode` gives a reason, '没有应答' for want of a text.
 */
import { expect, it } from 'vitest';
import { signingFault } from './signing-fault';

it.each([
  [{ results: [[{ agree_stat: '1' }]] }, ''],
  [{ results: [[{}]] }, ''],
  [{ results: [[{ agree_stat: '2' }]] }, '协议未生效'],
  [{ errcode: -1, errmsg: '证书已过期' }, '证书已过期'],
  [{ errcode: -1 }, '没有应答'],
])('after %o an agreement is signed unless there is a reason: "%s"', (answer, fault) => {
  expect(signingFault({ errcode: 0, errmsg: '', results: [], ...answer })).toBe(fault);
});
