/*
 * Drives one `ExecSwitch` against a fake firm that keeps its text in `kept`: a query, an accepted
 * change, then a refused one.
 */
import { expect, test } from 'vitest';
import { ExecSwitch } from './exec-switch';

test.each([
  ['', '1'],
  ['10', '00'],
  ['01', '11'],
])('of "%s" the first character is turned, and the rest stays: "%s"', async (before, after) => {
  let kept = before;
  const requests = {
    queryExecInstr: async () => kept,
    changeExecInstr: async (text: string) => {
      kept = text;
    },
  };
  const own = new ExecSwitch({ requests, remember: () => {} });
  await own.queryExecInstr();
  expect(await own.changeExecInstr()).toBe('');
  expect([kept, own.isExecutingStr]).toEqual([after, after]);
  // The switch looks this up on `host.requests` at each call, so a replacement reaches the
  // instance already built.
  requests.changeExecInstr = async () => {
    throw new Error('柜台繁忙');
  };
  expect(await own.changeExecInstr()).toBe('柜台繁忙');
  expect([own.isExecutingStr, own.isBusy]).toEqual([after, false]);
});
