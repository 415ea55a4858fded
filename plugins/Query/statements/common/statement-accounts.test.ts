/*
 * Runs the account list as a real `ListPage` against a host whose answers each test supplies.
 * `listAt` opens the page and picks customers A and B; a test then submits the form and polls,
 * because the rows and the refusal arrive later.
 */
import { PBDicts as F, FilterCatalog, ListPage, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { expect, test } from 'vitest';
import { statementAccounts } from './statement-accounts';

/**
 * The two account numbers differ on purpose: the firm's `ast_acct_agt_id` is matched with
 * `exfundacct`, while `fundacct` is only shown.
 */
const assets = [
  { projectid: 1, custid: 'A', fundname: '甲', projectname: '普通', fundacct: 'a1', exfundacct: 'x1' },
  { projectid: 2, custid: 'B', fundname: '乙', projectname: '普通', fundacct: 'b1', exfundacct: 'y1' },
];

function listAt(answer: (interface_id: number, body: TradeRow) => unknown): ListPage {
  const host = {
    ...{ assets: () => assets, mostAccounts: () => 100, isTradeDay: () => true, businessDate: () => '20260610' },
    ...{ clock: { now: () => 0 }, files: () => [] },
    askStatements: async (interface_id: number, body: TradeRow) => answer(interface_id, body),
  };
  const page = new ListPage(statementAccounts(host, []), new FilterCatalog({}));
  page.see(true);
  page.form!.$('funds').value = { accountMode: 1, projectids: [], custids: ['A', 'B'] };
  return page;
}

test('lists every account of each customer, those that the terminal knows first', async () => {
  const pages: unknown[] = [];
  const page = listAt((interface_id, { pty_id, curPage, end_date }) => {
    if (interface_id === PB_LBM.STATEMENT_ACCOUNT_CUSTOMER) return { pty_id, pty_name: `客户${textOf(pty_id)}` };
    pages.push(`${textOf(pty_id)}${textOf(curPage)} ${textOf(end_date)}`);
    // A has two full pages and an empty third, B a single row: 100 + 100 + 0 + 1 = 201.
    const count = pty_id === 'B' ? 1 : curPage === 3 ? 0 : 100;
    const first = { pty_id, ast_acct_agt_id: pty_id === 'A' ? 'x1' : 'y1' };
    const others = Array.from({ length: count }, (_, at) => ({ pty_id, ast_acct_agt_id: `${textOf(curPage)}-${at}` }));
    return { data_list: count ? [...(curPage === 1 ? [first] : []), ...others].slice(0, count) : [] };
  });
  await page.form!.submit();
  await expect.poll(() => page.rows.value.length).toBe(201);
  // Sorted because the customers are asked side by side. A full second page makes the third
  // question necessary.
  expect(pages.sort()).toEqual(['A1 2026-06-09', 'A2 2026-06-09', 'A3 2026-06-09', 'B1 2026-06-09']);
  // With two assets, x1 has order 0, y1 has 1 and the other accounts of A have 2, so B's known
  // account comes before them.
  const names = page.rows.value.slice(0, 3).map((row) => [row[F.FN_FUNDNAME_PROJECTNAME], row['pty_name'], row['kid']]);
  expect(names).toEqual([
    ['甲/普通', '客户A', 'accountData_A_x1'],
    ['乙/普通', '客户B', 'accountData_B_y1'],
    ['A/1-0', '客户A', 'accountData_A_1-0'],
  ]);
});

test('shows no list without the customer whose accounts are not known', async () => {
  const page = listAt((_, { pty_id }) => {
    if (pty_id === 'B') throw new Error('系统忙');
    return { data_list: [{ pty_id, ast_acct_agt_id: 'x1' }] };
  });
  await page.form!.submit();
  await expect.poll(() => page.note).toContain('客户B：系统忙');
  // A did answer, but its row must not appear without those of B.
  expect(page.rows.value).toEqual([]);
});
