/*
 * Tests the lists of applications to a lender without any page. `hostWith` builds a host around a
 * fake askSystem, and `answerTo` opens the source of a list by hand, asks it once and collects the
 * rows and the note it hands over. The tests look at which clients are asked, how a refusal is
 * told, how further pages are fetched and when confirmed figures are shown.
 */
import type { SourceTarget, TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import type { QueryConnectorRequest } from '../../common/query-connector';
import { demandApplications, extensionApplications, type LenderHost } from './lender-applications';

const account = (projectid: number, custid: string, isCredit = true) => ({
  ...{ projectid, custid, fundname: '稳健', projectname: String(projectid), exfundacct: `88${projectid}` },
  isCreditAsset: () => isCredit,
});
/**
 * Accounts 1 and 2 share client A, and 4 is no credit account. Choosing all four must therefore
 * lead to two questions, for A and for B.
 */
const assets = [account(1, 'A'), account(2, 'A'), account(3, 'B'), account(4, 'C', false)];

function hostWith(askSystem: LenderHost['askSystem']): LenderHost {
  return {
    ...{ clock: { now: () => 0 }, assets: () => assets, accounts: () => assets, mostAccounts: () => 100, askSystem },
    ...{ isTradeDay: () => true, businessDate: () => '20260106', dict: (_, code) => String(code) },
    ...{ account: (id) => assets.find(({ projectid }) => projectid === id), stockName: () => '浦江银行' },
  };
}

/**
 * `told` is filled in place, and each call replaces the rows or the note of the one before, so the
 * last state is what a test sees.
 */
async function answerTo(list: ReturnType<typeof demandApplications>, values: object) {
  const told = { rows: [] as readonly TradeRow[], note: '' };
  const rows = { replaceAll: (found: readonly TradeRow[]) => Object.assign(told, { rows: found }) };
  const target = { rows, accepts: () => true, tell: (note: string) => Object.assign(told, { note }) };
  const funds = { accountMode: 0, projectids: [1, 2, 3, 4], custids: [] };
  const asked = { condition: { text: '', params: [] }, sort: [], values: { funds, ...values } };
  list.source.open(target as unknown as SourceTarget).ask!(asked);
  // The fake lenders answer through promises alone, so a short timer leaves room for several pages
  // in a row.
  await new Promise((resolve) => setTimeout(resolve, 5));
  return told;
}

test('each client is asked about once, and one who is refused is named with the words of the lender', async () => {
  const asked: QueryConnectorRequest[] = [];
  const host = hostWith(async (request) => {
    asked.push(request);
    const { clientId } = request.urlParams!;
    // The lender's refusal is JSON inside the error's message. The note must show its `message`
    // and not the raw text.
    if (clientId === 'B') throw new Error(JSON.stringify({ code: 400, message: '没有权限' }));
    return { code: 0, data: { content: [{ id: 7, clientId, lastModifiedDate: '20260105 10:00:00' }] } };
  });
  const list = extensionApplications(host);
  // `intraday` wins over the dates beside it: both ends become the business date 20260106, not a
  // day of 2025 and not the clock's 0.
  const { rows, note } = await answerTo(list, { intraday: true, dates: { begin: '20250101', end: '20250102' } });
  expect(asked.map(({ urlParams }) => urlParams)).toMatchObject([
    { clientId: 'A', createdDateBeg: '20260106', createdDateEnd: '20260106', sort: 'orderNo,desc', status: '' },
    { clientId: 'B' },
  ]);
  // Without a chosen security the parameter is left out altogether, while `status` is sent as an
  // empty text.
  expect(asked[0]!.urlParams).not.toHaveProperty('stock');
  // Client B has only account 3, named by its fund, its project and its exfundacct, 88 followed by
  // the projectid. The rows of A are still there.
  expect(note).toBe('稳健/3 883 查询失败：没有权限，以下记录和合计不含该账户');
  expect(rows.map((row) => list.values['lastModifiedDate']!(row))).toEqual(['2026-01-05 10:00:00']);
});

test('a lender who gives fewer at a time than he is asked for is asked for the rest', async () => {
  const all = Array.from({ length: 250 }, (_, id) => ({ id, clientId: 'A' }));
  const list = extensionApplications(
    hostWith(async ({ urlParams }) => {
      // The size that was asked for is ignored. Pages count from 0 and hold 100 at most, so 250
      // rows come as 100, 100 and 50, and stopping after the first short page would lose the rest.
      const [page, size] = [Number(urlParams!['page']), 100];
      return { code: 0, data: { content: all.slice(page * size, (page + 1) * size), totalElements: all.length } };
    }),
  );
  const funds = { accountMode: 0, projectids: [1], custids: [] };
  const { rows, note } = await answerTo(list, { funds, dates: { begin: '20260101', end: '20260106' } });
  expect([rows.length, note]).toEqual([250, '']);
});

test('only what has succeeded shows what was confirmed', async () => {
  const told = { confirmDemandNum: '2000', confirmDurationNum: '7', confirmRate: '0.085', clientId: 'A' };
  // All three carry the same confirmed figures, so a difference in the text can come only from
  // orderStatus.
  const content = ['SUCCESS', 'PROCESSING', 'FAIL'].map((orderStatus, id) => ({ ...told, orderStatus, id }));
  const list = demandApplications(hostWith(async () => ({ code: 0, data: { content } })));
  const { rows } = await answerTo(list, { dates: { begin: '20260101', end: '20260106' } });
  // The rate is a fraction, 0.085 being shown as 8.5%. The fake gives the same content to each
  // client it is asked about, so only the first three rows are compared.
  expect(rows.slice(0, 3).map((row) => row['confirmRateText'])).toEqual(['2,000/7天 8.5%', '', '']);
});
