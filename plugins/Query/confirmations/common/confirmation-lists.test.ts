import { bsFlagConst, FilterCatalog, ListPage } from '@ob/trade';
import { expect, test } from 'vitest';
import { toConfirmationDownloadItem } from './confirmation-files';
import { type ConfirmationHost, fundMatchConfirmations } from './confirmation-lists';

test('the confirmation of a matched conversion is that of the fund it ends in', async () => {
  const assets = [{ projectid: 1011, fundacct: '881', custid: 'A' }];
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
  await new Promise((resolve) => setTimeout(resolve));
  expect(page.rows.map((told) => toConfirmationDownloadItem(told, 'fund', ''))).toMatchObject([
    { stkcode: '000002', stkname: '乙' },
  ]);
});
