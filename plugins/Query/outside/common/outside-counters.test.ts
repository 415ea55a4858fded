/*
 * Holds the counters' code to two rules: the place of an HTS page is returned digit for digit, and
 * orders listed on an earlier day are not sent for cancelling. A small function takes the
 * counter's part in both tests and records what reaches it.
 */
import type { Ask, KeptAccount, TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { cancelOutside } from './cancel-orders';
import { htsPages } from './hts-day';

test('the place behind a page of HTS goes back as it was told, however long it is', async () => {
  const asked: unknown[] = [];
  // This is 2^53 + 1. Turned into a number it would become 9007199254740992, so the test fails as
  // soon as the place goes through `Number` on its way.
  const last = '9007199254740993';
  const ask: Ask = async (_funcid, params = {}) => {
    asked.push((params as TradeRow)['position_str']);
    return { errcode: 0, errmsg: '', data: Array(200).fill({ browindex: last }), more: [] };
  };
  const account = { projectid: 1, fundacct: '88', pathtype: 'o' } as unknown as KeptAccount;
  const any = { market: '', stkcode: '', entrust_no: '', isOpen: false, chosen: '' };
  const read = htsPages('orders', account, any, ask);
  const { next } = await read(undefined);
  await read(next);
  expect(asked).toEqual(['0', last]);
});

test.each(['ATP', 'HTS'] as const)('orders of %s whose question stood overnight are not sent', async (counter) => {
  const rows = [{ projectid: 1, asked_on: '20240105' }];
  const sent: TradeRow[] = [];
  const send = async (request: TradeRow) => {
    sent.push(request);
    return { errcode: 0 };
  };
  const outcomesOn = (day: string) => cancelOutside(counter, rows, { fundacct: () => '88', today: () => day, send });
  expect(await outcomesOn('20240108')).toMatchObject([{ state: 'kept' }]);
  // Has to stand before the second call: on the day of the rows they are sent, and `sent` is no
  // longer empty.
  expect(sent).toEqual([]);
  expect(await outcomesOn('20240105')).toMatchObject([{ state: 'done' }]);
});
