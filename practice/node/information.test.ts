/*
 * Tests what a user is told about dividends. The answer is compared with the deliveries that the
 * practice firm has booked for the same accounts, and a request for a foreign account must be
 * refused.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { openFirm } from './test-trader';

let firm: Awaited<ReturnType<typeof openFirm>>;
let trader: Awaited<ReturnType<typeof firm.logIn>>;
beforeAll(async () => {
  firm = await openFirm();
  trader = await firm.logIn('100001');
});
afterAll(() => firm.stop());

const year = { begindate: 20230110, enddate: 20240104, market: '', stkcode: '', unionacct: '1' };

test('what a share pays is told to its holders as it was booked to them', async () => {
  const rows = await trader.ask(PB_LBM.QUERYPREFERREDSTOCK_DIVIDEND, { ...year, projectids: '1001,1002' });
  // Dividends count only for securities of stktype 0, while a bonus counts for any.
  const booked = firm.practice.past
    .deliveries([1001, 1002], 20230101, 20240104)
    .filter(({ kind, security }) => kind === 'bonus' || (kind === 'dividend' && security.stktype === '0'));
  // Joining the fields to one text lets numbers and texts of the same value compare as equal.
  const got = (rows as Record<string, string>[]).map((row) =>
    [row['projectid'], row['stkcode'], row['paydate'], row['dividendamt'], row['dividendqty']].join(),
  );
  // An empty answer would pass the comparison below, since every list contains all of nothing.
  expect(got.length).toBeGreaterThan(5);
  // a day on which holders were written down may lie before the year that was asked about
  expect(booked.map((one) => [one.projectid, one.security.code, one.day, one.amount, one.qty].join())).toEqual(
    expect.arrayContaining(got),
  );
});

test('nobody is told what others hold', async () => {
  expect(await trader.ask(PB_LBM.QUERYPREFERREDSTOCK_DIVIDEND, { ...year, projectids: '99999' })).toBe(
    '没有查询该账户的权限',
  );
});
