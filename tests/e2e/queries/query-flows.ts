/*
 * Drives the pages for flows, holdings, contracts, transfers and statements in a running terminal,
 * and checks what they show and save against the books of the practice firm, which the tests read
 * directly. A typical test leads to a page, fills its form, waits until the summary tells the
 * expected count, and then looks at sums, files or the exchange. Faults added to the practice firm
 * make a chosen request fail, come late or stay unanswered. One login serves all tests, so forms,
 * preferences and balances outlive a test, and some tests depend on the order in which they stand.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { read, utils } from '@e965/xlsx';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { formatDate } from '../../../base/core/common/date';
import { add } from '../../../base/core/common/decimal';
import { formatMoneyDefault } from '../../../base/core/common/format';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { DetailQueryType, type DetailRecord } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { orderDay } from '../../../practice/common/confirmations';
import { detailTypeOf } from '../../../practice/common/day-records';
import { logInFirst, main, practice } from '../logged-in';
import { press, until } from '../terminal';

// Of this user's accounts 1011 has bought funds over the counter: some 400 deliveries in three years.
logInFirst(100001, { projects: 60 });

const form = () => main.locator('form[name="query.flow.otcFund"]');
const summary = () => main.locator('[data-plugin=Query] .list-summary:visible').innerText();
const ask = () => form().getByRole('button', { name: '查询' }).click();

/**
 * The same account and the same span that askForDeliveries asks for, so page and books can be
 * compared row by row.
 */
const booked = () => practice.past.deliveries([1011], 20240101, Number(formatDate('yyyyMMdd', new Date())));

// Each test starts from this page, but what was typed into its form stays. Faults aren't cleared
// here either, so a test has to use up those it adds.
beforeEach(async () => {
  // right after the login the terminal opens a page of its own choice
  await until('the page', async () => {
    await main.evaluate(
      "import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.OUT_DELVERY_FLOW))",
    );
    return form().isVisible();
  });
});

/** Of three years. */
async function askForDeliveries(): Promise<void> {
  await form().getByLabel('账户', { exact: true }).fill('8810110001');
  await main.keyboard.press('Enter');
  await main.keyboard.press('Escape');
  await form().locator('.tm-range input').first().fill('2024-01-01');
  await ask();
  // The summary says 已载入 while more pages may follow and 共 once the count is final; a page holds
  // 300 rows.
  await until('the first page', async () => (await summary()).includes('已载入 300 条'));
}

// Counts on an account field that nobody has filled yet, so it has to run before the tests that
// fill this form.
it('asks for an account first, then shows page after page as far as somebody looks', async () => {
  await ask();
  await form().getByText('请选择需查询的资金账户').waitFor();
  await askForDeliveries();
  const { length } = booked();
  expect(length).toBeGreaterThan(300);
  // by keys too
  await main.locator('[data-plugin=Query] .GridRow:visible').nth(5).click();
  // Jumping to the last row makes the list fetch on; the total is told once every page is there.
  await main.keyboard.press('End');
  await until('all of them', async () => (await summary()).includes(`共 ${length} 条`));
  // a form that is sent again unchanged is a refresh: its rows stay when it fails
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNJJJG, text: '柜台忙' });
  // One request is refused and no more: the query after this one is answered again.
  await ask();
  await main.getByText(/查询失败：柜台忙，为.*的记录/).waitFor();
  expect(await summary()).toContain(`共 ${length} 条`);
  // The box restricts the query to today, when this account has no deliveries. The second click
  // takes it off again and brings the long span back for later tests.
  await form().getByText('查询当日').click();
  await ask();
  await until('those of today alone', async () => (await summary()).includes('共 0 条'));
  await form().getByText('查询当日').click();
  await ask();
  await until('the first page again', async () => (await summary()).includes('已载入 300 条'));
});

it('opens every menu below a menu, by its tab and from elsewhere, and comes back to the last', async () => {
  const tab = (name: string) => main.locator('[data-plugin=Query]').getByText(name, { exact: true });
  const deliveries = main.locator('form[name="query.flow.deliveries"]');
  await tab('场内证券交割流水').click();
  await deliveries.waitFor();
  // who opens a page begins with its accounts
  await main.keyboard.type('8810');
  // Typed without a click before it, so this holds only if the opened page has put the focus into
  // its account field.
  expect(await deliveries.getByLabel('账户', { exact: true }).inputValue()).toBe('8810');
  // Leaves for another group of flows and comes back by the group's own tab, which has to show the
  // menu last open there.
  await tab('交易流水').click();
  await tab('账户变动流水').click();
  await deliveries.waitFor();
  await main.evaluate(
    "import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.OUT_DELVERY_FLOW))",
  );
  await form().waitFor();
});

it('exports all pages as the firm has them, and nothing when the firm stops halfway', async () => {
  // The rows may still be there from the first test; run alone, this test has to load them itself.
  if (!(await summary()).includes('已载入')) await askForDeliveries();
  const folder = mkdtempSync(join(tmpdir(), 'exported-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // Set through the preference, so no dialog of the system is needed to choose a folder.
  await main.evaluate(
    `import('@ob/renderer').then(({ host }) => host.prefs.savePref('QueryPanelExportConfig', 'filePath', '${folder}'))`,
  );
  const tell = async () => {
    await main.locator('[data-plugin=Query]').getByRole('button', { name: '导出' }).click();
    await main.keyboard.press('Enter');
  };
  // The first page of 300 passes and the second is refused, hence the 300 in the message. The
  // export asks for the pages itself, from the first on, though rows are loaded already.
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNJJJG, after: 1, text: '柜台忙' });
  await tell();
  await main.getByText('查询到第300条后中断：柜台忙').first().waitFor();
  await expect.poll(() => readdirSync(folder)).toEqual([]);
  await main.keyboard.press('Escape');
  await tell();
  await main.getByRole('dialog').getByText('文件导出成功').waitFor();
  await main.keyboard.press('Escape');
  const [name = ''] = readdirSync(folder);
  expect(name).toMatch(/^场外基金交割流水_\d{8}_\d{6}\.xlsx$/);
  const sheet = read(readFileSync(join(folder, name))).Sheets['sheet1']!;
  const rows = utils.sheet_to_json<Record<string, unknown>>(sheet);
  // Cells are compared as text: a number cell and a string cell with the same digits count as
  // equal, and a quantity of 100 has to be told as 100.00.
  const told = rows.map((row) =>
    [row['交易日期'], row['证券代码'], row['发生数量(份)'], row['前后收费类型']].map(String),
  );
  expect(told).toEqual(
    booked().map(({ day, security, qty }) => [String(day), security.code, qty.toFixed(2), '前收费']),
  );
});

it.each([
  ['DATAQUERY_STKHOLD_FUTURES', 'rb27', /^rb27/],
  ['DATAQUERY_STKHOLD_OPTION', '9000302', /^9000302/],
])('finds contracts by their codes: %s', async (menu, typed, code) => {
  await main.evaluate(`import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.${menu}))`);
  const asked = main.locator('form[name^="query.hold"]:visible');
  // Typed key by key, as the list of suggestions answers to typing; the chosen option then leaves
  // a field that begins with the code.
  await asked.getByLabel('证券', { exact: true }).pressSequentially(typed);
  await main.getByRole('option', { name: code }).first().click();
  await asked.getByLabel('账户', { exact: true }).waitFor();
  expect(await asked.getByLabel('证券', { exact: true }).inputValue()).toMatch(code);
});

it('tells of money from a bank beside what the user does by then, and leads to where it is booked', async () => {
  const goTo = (menu: string) =>
    main.evaluate(`import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.${menu}))`);
  await goTo('BANK_SECURITIES_T');
  const panel = main.getByRole('region', { name: '银证转账' });
  await panel.getByLabel('银行账户').first().fill('衡江银行/1002');
  await press(main, 'Enter');
  const amount = panel.getByLabel('转账金额');
  await amount.click();
  // as it comes from a sheet: neither a yuan nor a million
  await amount.evaluate((field) => {
    // Text selected in a throwaway field gets onto the real clipboard, so the paste below goes the
    // way a user's does.
    const source = document.body.appendChild(document.createElement('textarea'));
    source.value = '1.000.000';
    source.select();
    document.execCommand('copy');
    source.remove();
    (field as HTMLInputElement).select();
  });
  await main.keyboard.press('Control+V');
  // With two points the text is no amount, so the field stays empty rather than take 1 or 1000000.
  await expect.poll(() => amount.inputValue()).toBe('');
  // The third decimal is dropped, not rounded: 1234.567 becomes 1,234.56 in the notice and in the
  // books.
  await amount.pressSequentially('1234.567');
  await panel.getByLabel('银行密码').first().fill('123456');
  // The answer is held back for a second, so it arrives while the user types on another page.
  practice.faults.add({ kind: 'late', funcid: PB_LBM.FUND_TRANSFER_ACCOUNTS, ms: 1000 });
  await press(main, 'Enter', 'Enter');
  await goTo('OUT_DELVERY_FLOW');
  const accounts = form().getByLabel('账户', { exact: true });
  await accounts.fill('88');
  const notice = main.locator('.money-notice');
  await notice.getByText('1,234.56元').waitFor();
  // Typing goes on where it was: 88 and 1011 make 881011 only if the notice has left the focus in
  // the field.
  await main.keyboard.type('1011');
  expect(await accounts.inputValue()).toBe('881011');
  // who has to cancel something needn't close it first
  expect(await main.evaluate("import('@ob/ui').then(({ isHasPopup }) => isHasPopup())")).toBe(false);
  await notice.getByRole('button').click();
  const flows = main.locator('form[name="query.flow.bank"]');
  await flows.getByLabel('账户', { exact: true }).fill('8810020001');
  await press(main, 'Enter', 'Escape');
  await flows.getByText('查询当日').click();
  await flows.getByRole('button', { name: '查询' }).click();
  await until('the transfer', async () => (await summary()).includes('共 1 条'));
  // The balance is 100,000,000 plus the transfer. It holds only while no other test has moved
  // money on 1002, so the next test, which does, has to come later.
  expect([await summary(), practice.exchange.accounts.get(1002)!.available]).toEqual([
    expect.stringContaining('1,234.56'),
    100_001_234.56,
  ]);
});

it('asks before money moves again that nobody has answered for, and the Enter that has led there is no answer', async () => {
  await main.evaluate(
    "import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.BANK_SECURITIES_T))",
  );
  const { moves } = practice.money;
  const before = moves.length;
  const panel = main.getByRole('region', { name: '银证转账' });
  await panel.getByLabel('银行账户').first().fill('衡江银行/1002');
  await press(main, 'Enter');
  await panel.getByLabel('转账金额').fill('2000');
  // The firm carries out the transfer but its answer is lost, which is why one move is booked in
  // the end.
  practice.faults.add({ kind: 'lose', funcid: PB_LBM.FUND_TRANSFER_ACCOUNTS });
  const send = async () => {
    await panel.getByLabel('银行密码').first().fill('123456');
    await press(main, 'Enter');
  };
  await send();
  await main.locator('.money-notice').getByText('银证转账超时').waitFor({ timeout: 15_000 });
  await press(main, 'Escape');
  // The same account and amount as before: this repeat has to raise the question instead of going
  // out.
  await send();
  await main.getByText('上一次相同的提交没有收到应答').waitFor();
  // Escape declines, so the count grows by one, not two. The Enter that sent the form must not
  // have answered the question already.
  await press(main, 'Escape');
  await panel.getByRole('button', { name: '转账', exact: true }).waitFor();
  expect(moves.length).toBe(before + 1);
});

it('names the account whose counter fails, has all of them after another try', async () => {
  const goTo = (menu: string) =>
    main.evaluate(`import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.${menu}))`);
  const askForAll = async (name: string) => {
    const list = main.locator(`form[name="${name}"]`);
    await list.getByLabel('账户', { exact: true }).fill('88');
    await press(main, 'Enter', 'Escape');
    await list.getByRole('button', { name: '查询' }).click();
  };
  const { accounts, credit } = practice.exchange;
  const lent = [...accounts.keys()].flatMap((id) => credit.loans.of(id, practice.exchange.moment().date));
  await goTo('DATAQUERY_CONTRACT_SPECIAL');
  // Two requests pass and the third is refused. The page then lacks the account it names, whose
  // two loans make up the difference to the full count.
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.QUERY_AMOUNT_FROM_UF20, after: 2, text: '柜台忙' });
  await askForAll('query.contract.special');
  await main.getByText(/信用 8810150001 查询失败：柜台忙，以下记录和合计不含该账户/).waitFor();
  expect(await summary()).toContain(`共 ${lent.length - 2} 条`);
  await main.locator('[data-plugin=Query]').getByRole('button', { name: '重试' }).click();
  // Still owed is what was lent less what has been returned; the total must include the failed
  // account after the retry.
  const left = lent.reduce((sum, loan) => sum + loan.qty - credit.returnedOf(loan), 0);
  await until('all of them', async () => (await summary()).includes(`剩余合约数量 ${left.toLocaleString('en')}`));

  await goTo('DATAQUERY_DETAILINFO_BOND');
  await askForAll('query.pledgeLibrary');
  // Holdings of schemes are left out. Number reads the quantity whether it is text or a number;
  // one that is missing becomes NaN and isn't counted.
  const pledged = [...accounts.values()].flatMap((account) =>
    [...account.holdings.values()].filter((row) => !row.schemeid && Number(row['impawn_qty']) > 0),
  );
  await until('the pledges', async () => (await summary()).includes(`共 ${pledged.length} 条`));
});

it('names one folder for confirmations on all pages that save them', async () => {
  const folder = main.locator('[data-plugin=Query] .folder-tool:visible input');
  const goTo = async (menu: string) => {
    await main.evaluate(`import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.${menu}))`);
    await main
      .locator(`form[name="TradeConfirmation_${menu.endsWith('ORDER') ? 'Order' : 'Match'}FundGrid_name"]`)
      .waitFor();
  };
  // Both pages are opened before the folder is chosen, so the first has to take over a change made
  // on the second.
  await goTo('STATEMENT_MANAGEMENT_ORDER');
  await goTo('STATEMENT_MANAGEMENT_MATCH');
  // Takes the place of the folder dialog: the next invoke gets a fixed path, and the real one is
  // put back before that answer, so later calls go through as usual.
  await main.evaluate(`{
    const { ipc } = OB;
    const { invoke } = ipc;
    ipc.invoke = async (...call) => {
      ipc.invoke = invoke;
      return { filePaths: ['/tmp/confirmed'] };
    };
  }`);
  await folder.click();
  await expect.poll(() => folder.inputValue()).toBe('/tmp/confirmed');
  await goTo('STATEMENT_MANAGEMENT_ORDER');
  expect(await folder.inputValue()).toBe('/tmp/confirmed');
});

it('tells what moved on an account as the books have it, and leads from a delivery to all of its security', async () => {
  const day = (back: number) => formatDate('yyyyMMdd', new Date(Date.now() - back * 86_400_000));
  const asked = (name: string) => main.locator(`form[name="query.flow.${name}"]`);
  for (const [menu, name, projectid] of [
    ['ASSET_FLOW', 'options', 1005],
    ['DELVERY_FLOW', 'deliveries', 1001],
  ] as const) {
    await main.evaluate(`import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.${menu}))`);
    await asked(name).getByLabel('账户', { exact: true }).fill(`88${projectid}0001`);
    await press(main, 'Enter', 'Escape');
    await asked(name).locator('.tm-range input').first().fill(day(90));
    await asked(name).getByRole('button', { name: '查询' }).click();
    // The books are read from 90 days ago to yesterday; the end of the span in the form is left as
    // the page set it.
    const flows = practice.past.deliveries([projectid], Number(day(90)), Number(day(1)));
    // Added with the decimal helper, as plain sums of fractions drift: 0.1 + 0.2 isn't 0.3 in
    // binary numbers.
    const balance = formatMoneyDefault(flows.reduce((sum, one) => add(sum, one.balance), 0));
    await until(name, async () => (await summary()).includes(`共 ${flows.length} 条`));
    expect(await summary()).toContain(`发生金额合计 ${balance}`);
  }
  // With an empty list the default keeps the destructuring from throwing. The first delivery in
  // the books must also be the first row on the page.
  const [{ security } = { security: undefined }] = practice.past.deliveries([1001], Number(day(90)), Number(day(1)));
  await main.locator('[data-plugin=Query] .GridRow:visible').first().click();
  await main.getByRole('button', { name: '胜率报告' }).click();
  await main.getByRole('dialog', { name: `${security?.code} 胜率报告` }).waitFor();
  await press(main, 'Escape');
  // the other days are with another system: half of them would look like all
  await asked('deliveries').locator('.tm-range input').first().fill(day(300));
  await asked('deliveries').getByRole('button', { name: '查询' }).click();
  await asked('deliveries').getByText('请选择正确的日期区间').waitFor();
  await main.getByRole('tooltip').getByText('不可跨度筛选').waitFor();
});

it('mails receipts once the user has said so, and shows what the firm has when that fails', async () => {
  await main.evaluate(
    "import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.RECEIPT_SENDING_SETTING_WEB))",
  );
  const task = main.getByRole('switch').nth(1);
  // What the firm has on record, apart from what the switch shows; '0' is off and '1' on.
  const isOn = () => practice.receipts.find({}, new Set(['1003']))[0]?.receipt_status;
  await task.click();
  // Added after the click, since the request goes out only with the Enter that confirms it.
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.RECEIPT_SENDING_SENTING_MANAGE_INTERFACE, text: '服务忙' });
  await press(main, 'Enter');
  await main.getByText('启用失败').waitFor();
  await press(main, 'Enter');
  // The refusal has to put the switch back, so that window and firm agree.
  await until('the switch as it was', async () => !(await task.isChecked()));
  expect(isOn()).toBe('0');
  await task.click();
  await press(main, 'Enter');
  await main.getByText('启用成功').waitFor();
  await press(main, 'Enter');
  expect([await task.isChecked(), isOn()]).toEqual([true, '1']);
});

it('shows the contracts of chosen accounts as the books have them, and none when nobody is chosen', async () => {
  const goTo = (menu: string) =>
    main.evaluate(`import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.${menu}))`);
  const { credit, contracts } = practice.exchange;
  const cases = [
    [
      'DATAQUERY_CONTRACT_MINGLE',
      'margin',
      1003,
      [...credit.contracts.values()].filter((one) => one.projectid === 1003),
    ],
    [
      'DATAQUERY_CONTRACT_BONDLENDING',
      'loan',
      1002,
      [...contracts.of(1002)].filter((one) => one.contract.business === 'loan'),
    ],
  ] as const;
  for (const [menu, name, projectid, booked] of cases) {
    await goTo(menu);
    const asked = main.locator(`form[name="query.contract.${name}"]`);
    // of today: some days before the practice day nobody trades
    await asked.getByText('查询当日').click();
    // Sent without an account on purpose: the form has to ask for one and not query all.
    await asked.getByRole('button', { name: '查询' }).click();
    await asked.getByText('请选择需查询的资金账户').waitFor();
    await asked.getByLabel('账户', { exact: true }).fill(`88${projectid}0001`);
    await press(main, 'Enter', 'Escape');
    await asked.getByRole('button', { name: '查询' }).click();
    await until(name, async () => (await summary()).includes(`共 ${booked.length} 条`));
    // A count of 0 on both sides would agree too and prove nothing.
    expect(booked.length).toBeGreaterThan(0);
  }
  // each loan shows on which bonds it stands
  const [contract] = [...contracts.of(1002)].flatMap(({ contract: one }) => (one.business === 'loan' ? [one] : []));
  // The first visible row is taken to be the first loan in the books; the number in brackets is
  // that of its pledged bonds.
  await main.locator('[data-plugin=Query] .GridRow:visible').first().getByRole('button', { name: '查看' }).click();
  const pledge = main.locator('.pledge-library');
  await pledge.getByText(`质押库信息(${contract?.pledged.length})`).waitFor();
  for (const { security } of contract?.pledged ?? []) await pledge.getByText(security.code).waitFor();
});

it('applies for statements once their customers have signed, and saves each file once', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'statements-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await main.evaluate(
    `import('@ob/renderer').then(({ host, PB_MENU }) => {
      host.prefs.savePref('StatementDownloadConfig', 'filePath', '${folder}');
      return host.router.navigateTo(PB_MENU.STATEMENT_MANAGEMENT_STATEMENT);
    })`,
  );
  practice.statements.making = 0;
  const asked = main.locator('form[name="query.statements"]');
  await asked.waitFor();
  // two accounts of a customer who hasn't signed, typed where the page begins
  await main.keyboard.type('8810030001');
  await press(main, 'Enter', 'Escape');
  await asked.getByRole('button', { name: '查询' }).click();
  await until('both accounts', async () => (await summary()).includes('共 2 条'));
  await main.locator('[data-menu="99041430"]').getByLabel('全选').click();
  // Clicked three times below: the first click brings the risk notice to sign, the second applies
  // for the statement, the third saves it.
  const download = main.locator('[data-action=downloadStatements]');
  await download.click();
  await main.getByText('全部产品/账户未签署《T+1对账单风险揭示书》').waitFor();
  await press(main, 'Enter');
  await main.getByText('我已阅读并知悉风险').click();
  await press(main, 'Enter');
  await main.getByText('1个客户已签署').waitFor();
  await download.click();
  await main.getByText('已自动帮您申请生成').waitFor();
  await press(main, 'Enter');
  await download.click();
  await main.getByText('已保存 1 个文件').waitFor();
  await press(main, 'Escape');
  // Two accounts were ticked, but they belong to one customer and share a file, so a second name
  // would be one too many.
  const [name = '', ...others] = readdirSync(folder);
  expect(others).toEqual([]);
  expect(name).toMatch(/^20502-.*\.pdf$/);
  // latin1 turns every byte into one character, so binary content can't break the reading; the s
  // flag lets the dot cross line ends. Head and tail together show that the file was written to
  // its end.
  expect(readFileSync(join(folder, name), 'latin1')).toMatch(/^%PDF.*%%EOF\n$/s);
});

it('tells what accounts held on a day, in each tab what was asked last', async () => {
  await main.evaluate(
    "import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.DATAQUERY_STKHOLD_STOCK))",
  );
  const asked = main.locator('form[name^="query.hold.stock"]:visible');
  const open = (name: string) =>
    main.getByRole('radiogroup', { name: '现货持仓' }).getByText(name, { exact: true }).click();
  // The day is declared further down, which works as long as nobody calls this before the form has
  // been read. The flag picks holdings with a scheme or those without.
  const shares = (projectid: number, isOfSchemes = false) =>
    practice.past.holdings(projectid, Number(day)).filter(({ holding }) => Boolean(holding.schemeid) === isOfSchemes)
      .length;
  await asked.getByLabel('账户', { exact: true }).fill('8810010001');
  await press(main, 'Enter', 'Escape');
  // The date that the page offers, without dashes: 2024-01-05 becomes 20240105, as the books count
  // days.
  const day = (await asked.getByLabel('查询日期').inputValue()).replaceAll('-', '');
  await asked.getByRole('button', { name: '查询' }).click();
  await until('all that it had', async () => (await summary()).includes(`共 ${shares(1001)} 条`));
  await open('组合仓');
  await until('what schemes had', async () => (await summary()).includes(`共 ${shares(1001, true)} 条`));
  await open('空头仓');
  await main.getByText('仅信用账户存在现货空头仓信息').first().waitFor();
  await asked.getByLabel('账户选择方式').click();
  await main.getByRole('option', { name: '客户编号' }).click();
  await asked.getByLabel('账户', { exact: true }).fill('20502');
  await press(main, 'Enter', 'Escape', 'Enter');
  // Any count but 0 will do, as the pattern wants a first digit from 1 to 9.
  await until('what its customer has sold short', async () => /共 [1-9]\d* 条/.test(await summary()));
  // 1003 and 1004 are his
  await open('总仓');
  await until('all of both accounts', async () => (await summary()).includes(`共 ${shares(1003)} 条`));
});

it('fetches confirmations one after the other, each under a name of its own, and keeps them', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'confirmations-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await main.evaluate(
    `import('@ob/renderer').then(({ host, PB_MENU }) => {
      host.prefs.savePref('QueryPanelConfirmExportConfig', 'filePath', '${folder}');
      return host.router.navigateTo(PB_MENU.STATEMENT_MANAGEMENT_ORDER);
    })`,
  );
  const asked = main.locator('form[name="TradeConfirmation_OrderFundGrid_name"]');
  await asked.getByLabel('账户', { exact: true }).fill('8810110001');
  await press(main, 'Enter', 'Escape');
  const { past } = practice;
  const [latest] = past.deliveries([1011], 20260101, 20991231).filter(({ security }) => security.market === 'W');
  // The form is asked by the day of the order, which orderDay derives from the delivery.
  const day = String(orderDay(latest!)).replace(/(....)(..)(..)/, '$1-$2-$3');
  await asked.locator('.tm-range input').first().fill(day);
  await asked.getByRole('button', { name: '查询' }).click();
  const rows = main.locator('[data-menu="99041410"] .GridRow');
  await rows.first().waitFor();
  await rows.first().getByRole('button', { name: '下载' }).click();
  await main.getByText('已保存 1 个文件').waitFor();
  await press(main, 'Escape');
  const count = await rows.count();
  await main.locator('[data-menu="99041410"]').getByLabel('全选').click();
  await main.locator('[data-action=downloadConfirmations]:visible').click();
  await main.getByText(`已保存 ${count} 个文件`).waitFor();
  await press(main, 'Escape');
  // One file from the single download and one for each row: the confirmation fetched twice must
  // not overwrite its first copy.
  expect(readdirSync(folder)).toHaveLength(count + 1);
  // The pattern leaves room for a digit after the time, which keeps names apart that would
  // otherwise be equal.
  expect(readdirSync(folder)[0]).toMatch(/^\d{6}_.+_基金(申购|赎回)委托确认单_\d{14}(_\d)?\.pdf$/);
});

it('has the instructions, orders and trades of any day as the books have them, and so does their file', async () => {
  const { exchange, dayRecords } = practice;
  const line = { projectid: 1001, market: '1', bsflag: '0B', pricemode: '1', price: 0, qty: 100, amount: 0, more: {} };
  const basket = ['600000', '600002'].map((stkcode) => ({ ...line, stkcode }));
  exchange.place(basket, { uid: 100001, name: '甲' });
  await until('the trades', () => exchange.matches.size > 1 || undefined);
  await main.evaluate(
    "import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.DATAQUERY_DETAILINFO_STOCK))",
  );
  const asked = main.locator('[data-plugin=Query] form:visible');
  const query = () => asked.getByRole('button', { name: '查询' }).click();
  await asked.getByLabel('账户', { exact: true }).fill('8810010001');
  await press(main, 'Enter', 'Escape');
  const { date } = exchange.moment();
  const isMeant = (row: TradeRow) => detailTypeOf(row) === DetailQueryType.stock;
  const booked = (record: DetailRecord, begin: number, end: number) => {
    // The search gives the count and a reader for a stretch of rows; 0 and count fetch the whole.
    const { count, rows } = dayRecords.find(record, { ids: [1001], begin, end, isMeant });
    return rows(0, count);
  };
  const tabs = { 指令: 'instr', 委托: 'order', 成交: 'match' } as const;
  // Goes through the three tabs with the same span; count and traded amount must both agree with
  // the books.
  const expectBooked = async (begin: number, end: number) => {
    for (const [label, record] of Object.entries(tabs)) {
      await main.locator('[data-plugin=Query] [role=radiogroup]:visible').getByText(label, { exact: true }).click();
      const rows = booked(record, begin, end);
      const amount = formatMoneyDefault(rows.reduce((sum, row) => add(sum, Number(row['matchamt'])), 0));
      await until(`${label} ${begin}`, async () => (await summary()).includes(`共 ${rows.length} 条`));
      expect(await summary()).toContain(`成交金额 ${amount}`);
    }
  };
  await asked.getByText('查询当日').click();
  await query();
  await expectBooked(date, date);
  await asked.getByText('查询当日').click();
  const begin = formatDate('yyyy-MM-dd', new Date(Date.now() - 300 * 86_400_000));
  await asked.locator('.tm-range input').first().fill(begin);
  await query();
  const since = Number(begin.replaceAll('-', ''));
  const all = booked('match', since, date - 1);
  expect(all.length).toBeGreaterThan(300);

  const folder = mkdtempSync(join(tmpdir(), 'exported-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await main.evaluate(
    `import('@ob/renderer').then(({ host }) => host.prefs.savePref('QueryPanelExportConfig', 'filePath', '${folder}'))`,
  );
  // With the first 300 of more rows loaded, the export has to fetch the rest itself.
  await until('the first page', async () => (await summary()).includes('已载入 300'));
  await main.locator('[data-plugin=Query]').getByRole('button', { name: '导出' }).click();
  await press(main, 'Enter');
  await main.getByRole('dialog').getByText('文件导出成功').waitFor();
  await press(main, 'Escape');
  const [name = ''] = readdirSync(folder);
  const told = utils.sheet_to_json<Record<string, unknown>>(read(readFileSync(join(folder, name))).Sheets['sheet1']!);
  const figures = ['日期', '代码', '成交数量', '成交金额'].map((label) => (row: Record<string, unknown>) => row[label]);
  // Thousands separators go before comparing: 1,234.50 has to equal 1234.50 from the books.
  expect(told.map((row) => figures.map((of) => String(of(row)).replaceAll(',', '')))).toEqual(
    all.map((row) => [
      ...[String(row['trddate']), row['stkcode'], String(row['matchqty'])],
      Number(row['matchamt']).toFixed(2),
    ]),
  );
});
