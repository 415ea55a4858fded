/*
 * Asks the pages on corporate actions and new shares, and compares their rows with what the
 * practice firm works out for the same securities and days. A test opens a page with open, sends
 * the form with ask, and passes the number of rows from told to counted, which waits for it. After
 * that the rows can be exported and compared one by one. The second test follows the form through
 * its answers: a missing account, a refused request and a single code.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { read, utils } from '@e965/xlsx';
import { expect, it, onTestFinished } from 'vitest';
import { shiftDay } from '../../base/core/common/calendar';
import { formatDate } from '../../base/core/common/date';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { PB_MENU } from '../../base/core/common/vocabulary/menus';
import { type ActionKind, corporateActions } from '../../practice/common/corporate-actions';
import { logInFirst, main, practice } from './logged-in';
import { press, until } from './terminal';

// What the firm tells of securities, and whose accounts it concerns.
logInFirst(100001, { projects: 24 });

/**
 * Worked out once when the module loads, so the ranges in told start from one and the same day.
 */
const today = formatDate('yyyyMMdd', new Date());
const form = () => main.locator('[data-plugin=Query] form:visible');
const ask = () => form().getByRole('button', { name: '查询' }).click();
/**
 * There is no first() here: two visible summaries would make innerText throw.
 */
const summary = () => main.locator('[data-plugin=Query] .list-summary:visible').innerText();
/**
 * Waits for the count rather than reading it once, because the old summary may stay until the
 * answer is in. 1234 is written as 1,234.
 */
const counted = (count: number) =>
  until(`${count} rows`, async () => (await summary()).includes(`共 ${count.toLocaleString('en')} 条`));
/**
 * The securities come from account 1001 of the exchange. Called without dates it covers the 30
 * days up to yesterday, which has to agree with what an untouched form asks for.
 */
const told = (what: ActionKind, from = shiftDay(today, -30), to = shiftDay(today, -1)) => {
  const { securities } = practice.exchange.accounts.get(1001)!;
  return corporateActions(what, { securities, now: Date.now(), from, to }).map(({ row }) => row);
};

/** Right after the login the terminal opens a page of its own choice. */
async function open(menu: keyof typeof PB_MENU): Promise<void> {
  // The menu's value is put into the script here, so the window needs nothing but the router.
  await until(menu, async () => {
    await main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${PB_MENU[menu]}))`);
    return main.locator(`[data-menu="${PB_MENU[menu]}"] form`).isVisible();
  });
}

async function exported(): Promise<Record<string, string>[]> {
  const folder = mkdtempSync(join(tmpdir(), 'exported-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await main.evaluate(
    `import('@ob/renderer').then(({ host }) => host.prefs.savePref('QueryPanelExportConfig', 'filePath', '${folder}'))`,
  );
  // The export runs on the rows of the last query, so ask and counted have to come first.
  await main.locator('[data-plugin=Query]').getByRole('button', { name: '导出' }).click();
  await press(main, 'Enter');
  await main.getByRole('dialog').getByText('文件导出成功').waitFor();
  await press(main, 'Escape');
  const [name = ''] = readdirSync(folder);
  // With raw off, cells are read as the formatted text, which plain then brings to the firm's
  // form.
  return utils.sheet_to_json(read(readFileSync(join(folder, name))).Sheets['sheet1']!, { raw: false });
}

it.each([
  ['PREFERRED_STOCK_DIVIDEND', 'dividend', '股权登记日', 'registdate'],
  ['DATAQUERY_SECURITYINFO_BONDPUTBACK', 'putBack', '回售价格', 'price'],
  ['DATAQUERY_SECURITYINFO_BONDCONVERTTOSTOCK', 'conversion', '正股代码', 'linkstkid'],
] as const)('%s has what the firm knows, on the screen and in a file', async (menu, what, label, field) => {
  await open(menu);
  await ask();
  const rows = told(what);
  await counted(rows.length);
  // Strips hyphens and commas: "2024-01-05" becomes "20240105.000" and "12.5" becomes "12.500". An
  // empty cell and a missing value both end as "0.000".
  const plain = (value: unknown) => (Number(String(value).replace(/[-,]/g, '')) || 0).toFixed(3);
  const file = await exported();
  // Rows are compared in order, so a file with the right rows in another order fails.
  expect(file.map((row) => [Object.values(row).find((value) => /^\d{6}$/.test(value)), plain(row[label])])).toEqual(
    rows.map((row) => [row['stkcode'], plain(row[field])]),
  );
});

it('says whom it concerns, what speaks against a question, and why nothing came', async () => {
  await open('DATAQUERY_SECURITYINFO_BONDPUTBACK');
  await form().getByText('关联账户').click();
  await ask();
  await form().getByText('请选择需查询的资金账户').waitFor();
  await form().getByLabel('账户', { exact: true }).last().fill('8810010001');
  await press(main, 'Enter', 'Escape');
  await ask();
  const { holdings } = practice.exchange.accounts.get(1001)!;
  // Several holdings may have one code; the set answers whether the account has it at all.
  const codes = new Set([...holdings.values()].map(({ stkcode }) => stkcode));
  await counted(told('putBack').filter(({ stkcode }) => codes.has(String(stkcode))).length);

  await open('DATAQUERY_SECURITYINFO_NEWSTOCK');
  // Added after the page is open and right before the query, so that this query is the one
  // refused. The following one must work again.
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.INVESTMENTCALENDAR_NEWSTOCKINFO_QUERY, text: '系统维护中' });
  await ask();
  await main.getByText(/查询失败：系统维护中（接口95040请求错误, \w+）/).waitFor();
  await form().getByText('查询当日').click();
  await ask();
  // The range is today alone, as the form was just told; the default would end yesterday.
  await counted(told('newStock', today, today).length);
  await form().getByLabel('证券代码').fill('730991');
  await ask();
  await counted(1);
});
