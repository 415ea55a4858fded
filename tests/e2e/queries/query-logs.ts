/*
 * Drives the query pages of the terminal's main window and holds what they show against what the
 * practice firm has in memory. A test typically opens a page with goTo, picks an account with
 * choose, sends the question with ask and waits until the count line gives the expected number.
 * Where the rows themselves matter, exported has the page write a spreadsheet and reads it back.
 * Expected counts and sums are largely worked out from practice while the test runs. A fault has
 * to be added after the page is open and before the request it is meant for.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { read, utils } from '@e965/xlsx';
import type { Locator } from 'playwright-core';
import { describe, expect, it, onTestFinished } from 'vitest';
import { shiftDay } from '../../../base/core/common/calendar';
import { formatDate } from '../../../base/core/common/date';
import { add } from '../../../base/core/common/decimal';
import { formatMoneyDefault, formatQty } from '../../../base/core/common/format';
import { contractType, PriceMode } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { PB_MENU } from '../../../base/core/common/vocabulary/menus';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { openDay } from '../../../practice/common/agreements/interest';
import { type ActionKind, corporateActions } from '../../../practice/common/corporate-actions';
import { dayText } from '../../../practice/common/lending/demands';
import type { TradeTask } from '../../../practice/common/trade-tasks';
import { logInFirst, main, practice } from '../logged-in';
import { press, until } from '../terminal';

// What the firm has written down of instructions, trades, accounts and tasks: the screen is held against its books.

logInFirst(100001, {
  projects: 60,
  // Two tests depend on these orders: the one on instruction steps needs something recorded for
  // project 1001, and the one on risk rules counts exactly one forbidden row. Another order that
  // the rules forbid would change that count.
  prepare() {
    // the second one is on the firm's black list
    for (const stkcode of ['600000', '600013']) {
      const security = { market: '1', stkcode };
      // The limit is the security's own closing price, so the order does not depend on a price
      // written into the test.
      const { close: price } = practice.exchange.security(security);
      const terms = { bsflag: bsFlagConst.ZQMR, pricemode: PriceMode.LIMIT_PRICE, price, qty: 100, amount: 0 };
      practice.exchange.place([{ ...security, ...terms, projectid: 1001, more: {} }], { uid: 100001, name: '周明远' });
    }
  },
});

const page = () => main.locator('[data-plugin=Query]');
/**
 * Pages that are in the document but hidden are passed over by :visible, and first() is needed
 * because innerText throws when a locator matches more than one element.
 */
const summary = () => page().locator('.list-summary:visible').first().innerText();
const ask = (form: Locator) => form.getByRole('button', { name: '查询' }).click();

async function goTo(menu: string, form: string): Promise<Locator> {
  const asked = main.locator(`form[name="${form}"]`);
  // The navigation is repeated at each attempt, not sent once, because the terminal may still open
  // a page of its own after the login and cover the one asked for.
  await until(menu, async () => {
    await main.evaluate(`import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.${menu}))`);
    return asked.isVisible();
  });
  return asked;
}

async function choose(form: Locator, account: string): Promise<void> {
  // The exact label keeps out other fields whose label merely contains this word.
  await form.getByLabel('账户', { exact: true }).fill(account);
  await press(main, 'Enter', 'Escape');
}

/** Raw numbers are numbers; others are text as the file shows it. */
async function exported(raw = true): Promise<Record<string, unknown>[]> {
  // A new folder for each call means the file found in it can only be the one just exported, so
  // its name need not be known.
  const folder = mkdtempSync(join(tmpdir(), 'exported-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // The folder has to be in the preferences before the export button is pressed, since the dialog
  // is then confirmed with Enter and no path is typed.
  await main.evaluate(
    `import('@ob/renderer').then(({ host }) => host.prefs.savePref('QueryPanelExportConfig', 'filePath', '${folder}'))`,
  );
  await page().getByRole('button', { name: '导出' }).first().click();
  await press(main, 'Enter');
  // The success message is awaited before the folder is read; earlier there might be no file yet,
  // and the lookup of the first name would give undefined.
  await main.getByRole('dialog').getByText('文件导出成功').waitFor();
  await press(main, 'Escape');
  return utils.sheet_to_json(read(readFileSync(join(folder, readdirSync(folder)[0]!))).Sheets['sheet1']!, { raw });
}

it('tells the steps of instructions, and says whether there are none or nobody could tell', async () => {
  const form = await goTo('INSTR_FLOW_LOG', 'query.log.flow');
  await choose(form, '8810010001');
  await form.getByText('查询当日').click();
  await ask(form);
  // The expected steps are read after the query is sent and kept in one array, so that the count
  // and the exported rows are compared with the same list.
  const steps = practice.exchange.steps.filter(({ instr }) => instr.projectid === 1001);
  await until('its steps', async () => (await summary()).includes(`共 ${steps.length} 条`));
  // The exchange keeps steps in the order they happened while the page lists the newest first,
  // hence the reverse. Order is part of the check, because the arrays are compared place by place.
  expect((await exported()).map((row) => [row['证券代码'], row['操作人']].map(String))).toEqual(
    steps.map(({ instr, user }) => [instr.stkcode, user.name]).reverse(),
  );
  // A name nobody has must give the text for an empty result. The refused request further down
  // must give a different text, so that a failure can't be taken for an empty log.
  await form.getByLabel('操作人').fill('没有此人');
  await ask(form);
  await page().getByText('没有找到匹配的结果').waitFor();
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.INSTRFLOWLOG_QUERY, text: '日志库忙' });
  await ask(form);
  await page()
    .getByText(/查询失败：日志库忙/)
    .waitFor();
});

it('tells what the risk rules forbade, and begins again with what was looked for', async () => {
  const form = await goTo('DATAQUERY_LOG', 'query.log.risk');
  await choose(form, '8810010001');
  // before half past nine of a trade day today's log is that of the day before
  const { date } = practice.exchange.moment();
  // Hours and minutes are joined into one number: 9:15 gives 9 * 100 + 15 = 915, which is below
  // 930, and 10:05 gives 1005, which is not. On a day that is no trade day the first comparison
  // fails and the time doesn't matter.
  const isEarly = openDay(date) === date && new Date().getHours() * 100 + new Date().getMinutes() < 930;
  await form.getByLabel('风控结果').click();
  await main.getByRole('option', { name: '禁止' }).click();
  await ask(form);
  // Early in the day the right answer is 0 rows, so the count is still checked then and just the
  // look at the row's text is left out.
  await until('the one on the black list', async () => (await summary()).includes(`共 ${isEarly ? 0 : 1} 条`));
  if (!isEarly) expect(await page().locator('.GridRow:visible').innerText()).toContain('证券黑名单');
  // Sending the question is what stores it; the preference must then hold the chosen result and
  // the project number 1001 that belongs to account 8810010001.
  const kept = await main.evaluate(
    "import('@ob/renderer').then(({ host }) => host.prefs.getPref('Query_RiskLog_Params').queryData)",
  );
  expect(kept).toMatchObject({ action: '3', funds: { projectids: [1001] } });
});

it('sums up what an account has traded as it was delivered', async () => {
  const form = await goTo('DATAQUERY_STOCK', 'query.statistics.spot');
  await choose(form, '8810010001');
  const today = practice.exchange.moment().date;
  // The range starts where the first task began, which replaces whatever start the form proposes.
  const begin = practice.tradeTasks.tasks[0]!.begin;
  await form.locator('.tm-range input').first().fill(dayText(begin));
  await ask(form);
  // Today is left out by plain subtraction on a yyyyMMdd number. On 20240301 it gives 20240300,
  // which is no real day but still lies between 20240229 and 20240301 as a number. Deliveries
  // other than buys and sales are dropped because they aren't trades.
  const deals = practice.past
    .deliveries([1001], begin, today - 1)
    .filter(({ kind }) => kind === 'buy' || kind === 'sale');
  // Deals of one security on the same side fall together in the set, while a buy and a sale of it
  // stay two entries, just as the page has a row for each.
  const kinds = new Set(deals.map(({ security, kind }) => `${security.market}${security.code}${kind}`));
  await until('a row for each security and side', async () => (await summary()).includes(`共 ${kinds.size} 条`));
  // The sign of a sale is turned before adding, so a buy of 500 and a sale booked as -800 make
  // 1300 and not -300.
  const total = add(0, ...deals.map(({ kind, amount }) => (kind === 'sale' ? -amount : amount)));
  expect(await summary()).toContain(`成交金额合计 ${formatMoneyDefault(total, 2)}`);
  const rows = await exported();
  // The comparison is exact, so both sums go through the decimal helper; with plain + a difference
  // like that of 0.1 + 0.2 and 0.3 could fail it.
  expect(add(0, ...rows.map((row) => Number(row['成交金额'])))).toBe(total);
});

it('tells all that is known of accounts on credit as soon as it is opened', async () => {
  // No query button is pressed in this test: the rows must come from opening the page alone.
  await goTo('DATAQUERY_MARGINACCOUNT', 'query.account.margin');
  // The pattern wants a first digit from 1 to 9, so a summary of 0 rows shown while the page loads
  // doesn't end the wait.
  await until('its accounts', async () => /共 [1-9]\d* 条/.test(await summary()));
  const row = page().locator('.GridRow:visible', { hasText: '8810030001' });
  // what was lent is the same at any price
  const loans = practice.exchange.credit.open(1003, contractType.financing);
  const debt = formatMoneyDefault(add(0, ...loans.map((loan) => loan.total_unrepaid_contract_amt)), 2);
  expect(await row.innerText()).toContain(debt);
  await row.getByRole('button', { name: '查看' }).click();
  await main.getByRole('dialog', { name: '两融账户信息详情' }).getByText(debt).first().waitFor();
  await press(main, 'Enter');
});

it('finds what was asked of the lender of securities', async () => {
  // The client number is taken from the window's own cache, so the demand is entered for the same
  // client that the page will ask about.
  const { custid } = (await main.evaluate(
    "import('@ob/renderer').then(({ CacheStore }) => ({ custid: CacheStore.asset(1003).custid }))",
  )) as { custid: string };
  const asked = practice.exchange.lender.demand({
    ...{ clientId: custid, demandCode: '600040', demandNum: '300', orderChannel: 'OBL' },
    beginDate: dayText(openDay(practice.exchange.moment().date)),
    demandDurationList: [{ durationType: '7', durationNum: 7, rate: 0.09 }],
  });
  // A number as the answer is the sign that the demand was accepted; without this check a refusal
  // would show up later as a missing row.
  expect(asked).toEqual(expect.any(Number));
  const form = await goTo('DATAQUERY_EXT_APPLY', 'query.lending.demands');
  await choose(form, '8810030001');
  await ask(form);
  // The whole list of the client is counted, not just the demand entered above, because others may
  // be on the books already.
  const all = practice.exchange.lender.demandsOf(new Set([custid]));
  await until('all that its client has asked for', async () => (await summary()).includes(`共 ${all.length} 条`));
  // The rate of 0.09 is shown as 9%, and that text picks out the row.
  const row = page().locator('.GridRow:visible', { hasText: '9%' }).first();
  // The parts between are matched with [\s\S]* because the cells' text may be split by line
  // breaks, which a dot would not cross.
  expect(await row.innerText()).toMatch(/600040[\s\S]*300[\s\S]*7天 9%/);
  await page().getByText('展期申请', { exact: true }).click();
  await page().getByText('没有找到匹配的结果').last().waitFor();
});

it('follows a task by what was traded for it, and says which answer has failed', async () => {
  const [first, second] = practice.tradeTasks.tasks as [TradeTask, TradeTask];
  const progress = page().getByRole('region', { name: '任务详情' });
  // Gives the traded quantity of a task as the page writes it: the deliveries since its beginning,
  // narrowed to its security and side. Quantities are added by size, so sales of -300 and -200
  // count as 500.
  const traded = ({ projectids, security, side, begin }: TradeTask) =>
    formatQty(
      practice.past
        .deliveries([...projectids], begin, practice.exchange.moment().date)
        .filter((one) => one.security.code === security.code && one.kind === (side === 'buy' ? 'buy' : 'sale'))
        .reduce((sum, { qty }) => sum + Math.abs(qty), 0),
    );
  await goTo('TRADE_EXEC_PROGRESS', 'query.tasks');
  // The first task's details must appear without a click. Waiting for them here also keeps the
  // fault added next from hitting this first load.
  await progress.locator('.GridRow', { hasText: traded(first) }).waitFor();
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.CMBL_ORGCSP, text: '任务服务忙' });
  await page()
    .locator('.GridRow:visible', { hasText: String(second.sno) })
    .click();
  await progress.getByText(/查询失败：任务服务忙/).waitFor();
  // The retry succeeds without the fault being taken away, so the test relies on a refusal being
  // used up by one request.
  await progress.getByRole('button', { name: '重试' }).click();
  await progress.locator('.GridRow', { hasText: traded(second) }).waitFor();
  await progress.getByText('计划进度', { exact: true }).click();
  await progress.getByRole('img', { name: '计划进度' }).waitFor();
});

describe('what the firm tells of securities, and whose accounts it concerns', () => {
  const today = formatDate('yyyyMMdd', new Date());
  const form = () => main.locator('[data-plugin=Query] form:visible');
  // Hides the function of the same name further up and takes no form, because it looks for the
  // visible one at the moment of the click.
  const ask = () => form().getByRole('button', { name: '查询' }).click();
  // Large counts are shown with separators, so 1234 rows are looked for as "共 1,234 条".
  const counted = (count: number) =>
    until(`${count} rows`, async () => (await summary()).includes(`共 ${count.toLocaleString('en')} 条`));
  // The default range has to be the one the form proposes, since the tests press the query button
  // without touching the dates.
  const told = (what: ActionKind, from = shiftDay(today, -30), to = shiftDay(today, -1)) => {
    const { securities } = practice.exchange.accounts.get(1001)!;
    return corporateActions(what, { securities, now: Date.now(), from, to }).map(({ row }) => row);
  };

  /** Right after the login the terminal opens a page of its own choice. */
  async function open(menu: keyof typeof PB_MENU): Promise<void> {
    await until(menu, async () => {
      await main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${PB_MENU[menu]}))`);
      // The form is looked for inside the element of this very menu, so a form of the page that
      // the terminal opened itself doesn't end the wait.
      return main.locator(`[data-menu="${PB_MENU[menu]}"] form`).isVisible();
    });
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
    // Brings the screen's text and the firm's value to one form: "2024-01-05" and 20240105 both
    // become "20240105.000", and "1,234.5" becomes "1234.500". What is empty or no number becomes
    // "0.000" on either side.
    const plain = (value: unknown) => (Number(String(value).replace(/[-,]/g, '')) || 0).toFixed(3);
    const file = (await exported(false)) as Record<string, string>[];
    // The code is found by its shape, as the first value of six digits, so the three lists need
    // not share a column name for it.
    expect(file.map((row) => [Object.values(row).find((value) => /^\d{6}$/.test(value)), plain(row[label])])).toEqual(
      rows.map((row) => [row['stkcode'], plain(row[field])]),
    );
  });

  it('says whom it concerns, what speaks against a question, and why nothing came', async () => {
    await open('DATAQUERY_SECURITYINFO_BONDPUTBACK');
    await form().getByText('关联账户').click();
    // Asked on purpose with no account chosen: the form must answer with its own hint.
    await ask();
    await form().getByText('请选择需查询的资金账户').waitFor();
    await form().getByLabel('账户', { exact: true }).last().fill('8810010001');
    await press(main, 'Enter', 'Escape');
    await ask();
    const { holdings } = practice.exchange.accounts.get(1001)!;
    // The page narrows the list to securities the account holds, so the expected rows are filtered
    // by the codes of its holdings.
    const codes = new Set([...holdings.values()].map(({ stkcode }) => stkcode));
    await counted(told('putBack').filter(({ stkcode }) => codes.has(String(stkcode))).length);

    await open('DATAQUERY_SECURITYINFO_NEWSTOCK');
    practice.faults.add({ kind: 'refuse', funcid: PB_LBM.INVESTMENTCALENDAR_NEWSTOCKINFO_QUERY, text: '系统维护中' });
    await ask();
    await main.getByText(/查询失败：系统维护中（接口95040请求错误, \w+）/).waitFor();
    await form().getByText('查询当日').click();
    await ask();
    // With the choice of the current day both ends of the range are today, in place of the default
    // that stops at yesterday.
    await counted(told('newStock', today, today).length);
    await form().getByLabel('证券代码').fill('730991');
    await ask();
    await counted(1);
  });
});
