/*
 * Checks the overview page of funds: first the figures and holdings of one unit against the
 * exchange's accounts, then the export of many lists in one go. The export test runs twice in the
 * same dialog, once with two refused requests and once cut short while one answer is held back.
 * Between the runs the folder is emptied, so that the files found in it belong to the second run
 * alone.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { read, utils } from '@e965/xlsx';
import { expect, it, onTestFinished } from 'vitest';
import { formatMoneyDefault } from '../../base/core/common/format';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from './logged-in';
import { press, until } from './terminal';

logInFirst(100001, {
  projects: 60,
  // Navigation is repeated until the overview is visible, so the tests can start from it without
  // opening it themselves.
  prepare: () =>
    until('the overview', async () => {
      await main.evaluate(
        "import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.DATAQUERY_FUNDOVERVIEW_SUB))",
      );
      return main.locator('.query-overview').isVisible();
    }),
});

const page = () => main.locator('.query-overview');
/**
 * Picked by its title text, so that another open dialog is not taken for it.
 */
const dialog = () => main.getByRole('dialog').filter({ hasText: '一键查询导出' });

it('tells what each unit of a product has and holds, as the books have it', async () => {
  const { accounts } = practice.exchange;
  const units = page().locator('.fund-units');
  await units.getByRole('row').filter({ hasText: '8810020001' }).click();
  const { holdings, available } = accounts.get(1002)!;
  // Holdings under a scheme and those with a quantity of zero get no card, so they are left out of
  // the expected ones.
  const held = [...holdings.values()].filter(({ schemeid, stkholdqty }) => !schemeid && stkholdqty);
  const row = units.getByRole('row').filter({ hasText: '8810020001' });
  await row.getByText(formatMoneyDefault(available), { exact: true }).first().waitFor();
  const cards = page().locator('.hold-detail article');
  // The cards are counted before they are read, since those of the formerly chosen unit may still
  // be there just after the click.
  await until('its holdings', async () => (await cards.count()) === held.length);
  for (const { stkname, stkholdqty } of held) {
    const card = cards.filter({ has: main.getByTitle(String(stkname), { exact: true }) }).first();
    expect(await card.textContent()).toContain(`持仓数量${formatMoneyDefault(stkholdqty, 0)}`);
  }
});

it('exports many lists in one go, says which failed, and ends when it is told to', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'exported-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await main.evaluate(
    `import('@ob/renderer').then(({ host }) => host.prefs.savePref('QueryPanelExportConfig', 'filePath', '${folder}'))`,
  );
  await page().getByRole('button', { name: '一键查询导出' }).click();
  await dialog().getByLabel('账户', { exact: true }).fill('88');
  await press(main, 'Enter', 'Escape');
  for (const menu of ['持仓查询', '账户变动流水']) {
    await dialog().getByRole('region', { name: menu }).getByText(menu, { exact: true }).click();
  }
  const status = dialog().getByRole('status').last();
  const begin = () => dialog().getByRole('button', { name: '导出', exact: true }).click();
  // Cuts the time stamp off: "持仓_20240105_093000.xlsx" becomes "持仓", which makes names comparable
  // between runs.
  const files = () => readdirSync(folder).map((name) => name.replace(/_\d{8}_\d{6}\.xlsx$/, ''));
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNJG, text: '柜台忙' });
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.DATAQUERY_DETAILINFO_OBOP_XHCC_ZHC, text: '柜台忙' });
  await begin();
  // The lists chosen make 18 files, so two refusals leave 16. The message must also name the two
  // that failed.
  await status
    .getByText('部分导出成功部分失败：已导出 16 个文件，2 个失败（现货持仓组合仓、场内证券交割流水）')
    .waitFor({ timeout: 60_000 });
  expect(files()).toHaveLength(16);
  expect(files()).not.toContain('场内证券交割流水');
  const name = readdirSync(folder).find((one) => one.startsWith('现货持仓总仓'))!;
  const rows = utils.sheet_to_json<Record<string, unknown>>(read(readFileSync(join(folder, name))).Sheets['sheet1']!);
  // The day is taken from the export itself, "2024-01-05" giving 20240105, so the books are read
  // for the day that the file is about.
  const day = Number(String(rows[0]!['查询日期']).replace(/\D/g, ''));
  const held = practice.past.holdings(1002, day).map(({ holding }) => holding);
  // Both sides are sorted because the order of the rows is not under test here. Market W is left
  // out of the expected codes along with scheme holdings and empty ones.
  expect(
    rows
      .filter((row) => row['资金账户'] === '8810020001')
      .map((row) => row['代码'])
      .sort(),
  ).toEqual(
    held
      .filter(({ schemeid, stkholdqty, market }) => !schemeid && stkholdqty && market !== 'W')
      .map(({ stkcode }) => stkcode)
      .sort(),
  );

  for (const one of readdirSync(folder)) rmSync(join(folder, one));
  // The list refused in the first run is now held back for 15 seconds, which leaves time to cancel
  // while it is still under way.
  practice.faults.add({ kind: 'late', funcid: PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNJG, ms: 15_000 });
  await begin();
  // One list must be finished before the cancel, to show that files already written are kept.
  await dialog().getByRole('row').filter({ hasText: '资金变动流水' }).getByText('已导出').waitFor({ timeout: 60_000 });
  await dialog().getByRole('button', { name: '取消', exact: true }).click();
  await status.getByText(/导出已取消：已导出 \d+ 个文件/).waitFor({ timeout: 5000 });
  const done = await dialog().getByRole('cell', { name: '已导出', exact: true }).count();
  // The folder is polled until it has as many files as the dialog has rows marked as exported.
  await expect.poll(files).toHaveLength(done);
  expect(files()).not.toContain('场内证券交割流水');
  await press(main, 'Escape');
  await dialog().waitFor({ state: 'hidden' });
}, 120_000);
