/*
 * Checks that mergedQuotes follows the pages of two accounts to the end, shows what both are told
 * once, and keeps the rows that came before a failure.
 */
import { Asset, type TradeRow, textOf } from '@ob/trade';
import { expect, test } from 'vitest';
import { type MergeQuery, mergedQuotes } from './shanghai-quotes';

const accounts = [1, 2].map(
  (projectid) => new Asset({ projectid, pathtype: 'm', busiflag: '0', fundname: `产品${projectid}` }),
);
const asked: MergeQuery = { stock: '', cbpconfer_id: '' };

/** Both accounts are told the same 250 declarations, a page of so many at a time. */
const firmWith =
  (fails: (projectid: unknown, from: number) => boolean) =>
  async (_funcid: number, params: TradeRow = {}) => {
    // The first page is asked from an empty position, which Number makes 0.
    const [from, count] = [Number(params['position_str']), Number(params['request_num'])];
    if (fails(params['projectid'], from)) return { errcode: -1, errmsg: '系统繁忙', data: [] };
    // From 200 on there are 50 left, 201 to 250, and the short page ends the paging.
    const numbers = Array.from({ length: Math.min(count, 250 - from) }, (_, index) => from + index + 1);
    const data = numbers.map((number) => ({
      position_str: String(number),
      exch_order_id: `E${number}`,
      entrust_bs: '1',
    }));
    return { errcode: 0, errmsg: '', data };
  };

test('every page of merged declarations comes, and once; an account that stops in the middle is told', async () => {
  const ask = (fails: Parameters<typeof firmWith>[0]) =>
    mergedQuotes({ ask: firmWith(fails) as never, accounts: () => accounts as never }, asked);
  const whole = await ask(() => false);
  expect([whole.rows.length, whole.note, textOf(whole.rows.at(-1)!.kid)]).toEqual([250, '', '250_E250_1_']);
  // Account 2 fails at once and account 1 at its third page, so 200 rows stay and both count as
  // incomplete.
  const part = await ask((projectid, from) => projectid === 2 || from === 200);
  expect([part.rows.length, part.note]).toEqual([200, expect.stringContaining('等2个账户的合并申报行情未能查询')]);
});
