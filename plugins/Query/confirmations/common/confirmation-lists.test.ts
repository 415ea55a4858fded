/*
 * Checks the confirmation lists and the fund queries under them, with hosts that hold a handful of
 * methods and answer askTables from fixed tables. Two tests go through a whole ListPage: it is
 * shown with see, its form is set and submitted, and the rows or the questions that reached the
 * host are compared. The other two call fundOrderPages directly, which gives back a function that
 * takes a page mark, undefined for the first page.
 */
import { bsFlagConst, FilterCatalog, ListPage, noAccounts, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import type { QueryValues } from '../../common/query-form';
import { fundOrderPages } from '../../trades/common/fund-trades';
import { fundDetails } from '../../trades/common/trade-details';
import { toConfirmationDownloadItem } from './confirmation-files';
import { type ConfirmationHost, fundMatchConfirmations } from './confirmation-lists';

test('the confirmation of a matched conversion is that of the fund it ends in', async () => {
  const assets = [{ projectid: 1011, fundacct: '881', custid: 'A' }];
  // The conversion starts in stkcode '000001' and ends in exchangecode '000002'. The host's
  // fundName knows just '000002', so the expected 乙 cannot have come from the row's own stkname 甲.
  const row = { projectid: 1011, bsflag: bsFlagConst.JJZH, stkcode: '000001', stkname: '甲', exchangecode: '000002' };
  const host = {
    ...{ clock: { now: () => 0 }, assets: () => assets, mostAccounts: () => 100, isTradeDay: () => true },
    ...{ businessDate: () => '20260105', fundName: (code: string) => ({ '000002': '乙' })[code] ?? '' },
    askTables: async () => [[row], [{}]],
  } as unknown as ConfirmationHost;
  const page = new ListPage(
    fundMatchConfirmations(host, { actions: [], operation: () => ({}) }),
    new FilterCatalog({}),
  );
  page.see(true);
  page.form!.set({ funds: { accountMode: 0, projectids: [1011], custids: [] } });
  await page.form!.submit();
  // Gives promises still pending after the submit a timer turn to settle before the rows are read.
  await new Promise((resolve) => setTimeout(resolve));
  expect(page.rows.map((told) => toConfirmationDownloadItem(told, 'fund', ''))).toMatchObject([
    { stkcode: '000002', stkname: '乙' },
  ]);
});

test('what funds have paid is among their trades unless it is left out', async () => {
  const heard: unknown[] = [];
  const host = {
    ...{ clock: { now: () => 0 }, assets: () => [{ projectid: 1, fundacct: '881' }], mostAccounts: () => 100 },
    ...{ isTradeDay: () => true, businessDate: () => '20260105', fundName: () => '' },
    async askTables(_funcid: number, { has_monetary_dividend }: TradeRow) {
      heard.push(has_monetary_dividend);
      return [[]];
    },
  } as unknown as ConfirmationHost;
  for (const describe of [
    fundDetails.match,
    (one: ConfirmationHost) => fundMatchConfirmations(one, { actions: [], operation: () => ({}) }),
  ]) {
    const page = new ListPage(describe(host), new FilterCatalog({}));
    page.see(true);
    page.form!.set({ funds: { accountMode: 0, projectids: [1], custids: [] } });
    await page.form!.submit();
    page.form!.set({ omitdividend: true });
    await page.form!.submit();
  }
  // Both lists submit twice: has_monetary_dividend goes out as 1 while the form is left alone, and
  // as 0 once omitdividend is set.
  expect(heard).toEqual([1, 0, 1, 0]);
});

test('without settings of dividends all else is there that was ordered over the counter', async () => {
  const heard: string[][] = [];
  const host = {
    ...{ assets: () => [], fundName: () => '' },
    async askTables(_: number, { conditions }: { conditions: { bsflag: string } }) {
      heard.push(conditions.bsflag.split(','));
      return [[]];
    },
  } as unknown as ConfirmationHost;
  await fundOrderPages(host, { funds: noAccounts, intraday: true, has_dividend_way: true } as QueryValues)(undefined);
  const { JJSG, LCSG, XTSH, FHFS, LCFHFS, XTFHFS } = bsFlagConst;
  expect(heard[0]).toEqual(expect.arrayContaining([JJSG, LCSG, XTSH]));
  // With has_dividend_way true, none of the three flags of dividend settings may be in the
  // question.
  expect(heard[0]!.filter((flag) => [FHFS, LCFHFS, XTFHFS].includes(flag as never))).toEqual([]);
});

test('orders of funds go on where the firm gives fewer at a time than it is asked for', async () => {
  const pages = [[{ ordersno: 1 }, { ordersno: 2 }], [{ ordersno: 3 }]];
  const host = {
    ...{ assets: () => [], fundName: () => '' },
    askTables: async (_: number, { conditions }: { conditions: { current_page: number } }) => [
      pages[conditions.current_page - 1],
      [{ page_size: 2 }],
    ],
  } as unknown as ConfirmationHost;
  const funds = { accountMode: 0, projectids: [1], custids: [] };
  const ask = fundOrderPages(host, { funds, intraday: true } as unknown as QueryValues);
  // The second table tells a page_size of 2. Page 1 has 2 rows, so it is full and page 2 is next;
  // page 2 has 1 row and ends the paging.
  expect(await ask(undefined)).toMatchObject({ rows: pages[0], next: 2 });
  expect((await ask(2)).next).toBeUndefined();
});
