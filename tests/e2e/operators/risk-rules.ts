/*
 * Builds risk rules and classes of securities on their back-office pages and then asks `practice`,
 * the simulated firm, what they do to orders. The first test makes a rule that `rule` and `said`
 * follow from the first save to its being switched off, and the next two work on rules that are
 * already there. The inner block has helpers of its own and goes from an imported file to a
 * refused order. Changes by colleagues are made at the firm or through the terminal's interface,
 * past the page, which then has to notice them.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { PriceMode, riskDetailAction } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { riskStatus } from '../../../base/risk/common/rule';
import { stockClassType } from '../../../base/risk/common/stock-class';
import { logInFirst, main, practice } from '../logged-in';
import { answerWithFile, press, until } from '../terminal';

const RISK_MANAGEMENT = 65010000;
const lists = { union_list: [], except_list: [], inter_list: [], in_list: [], not_list: [] };

logInFirst(80012, {
  ...{ projects: 60, isBackOffice: true },
  // Uses `openRules`, which is defined further down, so it must run after the whole module has
  // been evaluated and not within the call of `logInFirst`.
  prepare() {
    const securities = ['600001', '600002'].map((stkcode) => ({ market: '1', stkcode }));
    const made = {
      class_sno: 0,
      class_type: stockClassType.list,
      orgid: '1001',
      class_name: '核心消费',
      comb_mode: '',
    };
    // The class has to exist before the page is opened, as the first test picks it by name for its
    // rule.
    practice.exchange.risk.classes.save({ ...made, securities, issuers: [], lists }, '1001');
    return openRules();
  },
});

const openRules = () =>
  main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${RISK_MANAGEMENT}))`);

const page = () => main.locator(`[data-menu="${RISK_MANAGEMENT}"]`);
const dialog = () => main.getByRole('dialog');
/**
 * `exact` matters here: 新增 is also the beginning of 新增因子指标 and 新增分档.
 */
const button = (name: string) => page().getByRole('button', { name, exact: true });

/** What is done in a dialog, and its main button. */
async function inDialog(run: () => Promise<void>): Promise<void> {
  // The dialog may open a moment after the click that calls for it. The main button reads 确定 in
  // some dialogs and 确认 in others. An entry that is refused keeps the dialog open, so the helper
  // fails at its last poll.
  await dialog().waitFor();
  await run();
  await dialog()
    .getByRole('button', { name: /^确[定认]/ })
    .click();
  await expect.poll(() => dialog().count()).toBe(0);
}
async function choose(field: string, option: string): Promise<void> {
  await dialog().getByRole('combobox', { name: field }).click();
  await dialog().getByRole('option', { name: option }).click();
}
/**
 * 5 is the number that the first new rule gets, so no other rule may be saved before it in this
 * file.
 */
const rule = () => practice.exchange.risk.rules.get(5);

/** What the firm says of a trader who wants to buy for that part of the product. */
function said(part: number): string | undefined {
  const { exchange } = practice;
  const product = [...exchange.accounts.values()].filter(({ project }) => project.fundid === 501);
  // The share is measured against the whole product, so the net assets of every account in fund
  // 501 are added up, though the order is for account 1001 alone.
  const net = product.reduce((all, account) => all + Number(account.assetRow()['netasset']), 0);
  const order = { projectid: 1001, market: '1', stkcode: '600001', bsflag: '0B', pricemode: '2', price: 10, more: {} };
  // At a price of 10, a hundred shares cost 1000. With net assets of 1,000,000 and a part of 0.045
  // that makes 45,000, so 45 lots or 4500 shares; a remainder below one lot is dropped.
  const line = { ...order, qty: Math.floor((net * part) / 1000) * 100, amount: 0 };
  const results = exchange.risk.tryLine(line, { uid: 100_001 });
  // Undefined means that rule 5 wasn't applied at all, which differs from '1', the answer for an
  // order that it lets pass.
  return results.find(({ risk_id }) => risk_id === 5)?.action;
}

test('a rule that is made in the back office warns traders, stops them, and lets them go when it is switched off', async () => {
  await button('新增').click();
  await dialog().getByText('我已阅读并同意').click();
  await dialog().getByRole('button', { name: '确定' }).click();
  await dialog().getByLabel('风控名称').waitFor();
  await inDialog(async () => {
    await dialog().getByLabel('风控名称').fill('单类占净值');
    await choose('产品范围', '501');
    await dialog().getByLabel('风控名称').click();
  });
  await button('新增因子指标').click();
  await inDialog(async () => {
    await choose('证券分类', '核心消费');
    await choose('汇总方式', '证券合计');
  });
  await page().getByRole('combobox', { name: '分母指标' }).click();
  await page().getByRole('option', { name: '产品净资产' }).click();
  // The empty defaults are there for the types alone, as both pairs are complete.
  for (const [value = '', action = ''] of [
    ['4', '预警'],
    ['5', '禁止'],
  ]) {
    await button('新增分档').click();
    await inDialog(async () => {
      await dialog().getByRole('textbox', { name: '阈值' }).fill(value);
      await dialog().getByText(action).click();
    });
  }
  // The sentence is put together from every choice made so far: class, way of summing, denominator
  // and both steps.
  const sentence = '核心消费证券合计持仓市值，占产品净资产的比例大于 4% 时预警，大于 5% 时禁止。';
  expect(await page().locator('.says').textContent()).toBe(sentence);
  // Up to here all of it exists in the form only; the dialogs have sent nothing to the firm.
  expect(rule()).toBeUndefined();
  await button('保存').click();
  // Typed as percentages and kept as fractions: 4 becomes 0.04 and 5 becomes 0.05.
  await expect.poll(() => rule()?.risk_ctrl.map(({ ctrl_value }) => ctrl_value)).toEqual([0.04, 0.05]);
  const { warn, ban } = riskDetailAction;
  // 3% is below both steps and passes, 4.5% lies between them and warns, 5.5% is above the second
  // and is stopped.
  expect([0.03, 0.045, 0.055].map(said)).toEqual(['1', warn, ban]);

  // saved untouched but for its name, it stays as it was
  await expect.poll(() => button('保存').isDisabled()).toBe(true);
  // A copy is needed, as the firm might change the rule in place and `before` would then change
  // along with it.
  const before = structuredClone(rule());
  await page().getByLabel('风控名称').fill('单类集中度');
  await page().getByText('1 处修改').waitFor();
  // a switch takes nothing of what isn't saved
  await page().getByRole('switch', { name: '启用单类占净值' }).click();
  // The rule is off at once, without a save, while the new name is still waiting as the one
  // unsaved change.
  await expect.poll(() => said(0.055)).toBeUndefined();
  await page().getByText('1 处修改').waitFor();
  await button('保存').click();
  await expect.poll(() => rule()?.risk_info.summary).toBe('单类集中度');
  // Two things may differ from the copy: the name, and the status '1' that the switch has left.
  // Saving the name must neither switch the rule on again nor touch its steps.
  const risk_info = { ...before!.risk_info, summary: '单类集中度', status: '1' };
  expect(rule()).toEqual({ ...before, risk_info });
});

test('who leaves a rule that is not saved is asked, and stays with it if he wants', async () => {
  const name = page().getByLabel('风控名称');
  await page().getByText('银行股集中度').click();
  await expect.poll(() => name.inputValue()).toBe('银行股集中度');
  await name.fill('未保存的名称');
  await page().getByRole('tab', { name: '交易类' }).click();
  await dialog().getByText('当前风控设置尚未保存').waitFor();
  await dialog().getByRole('button', { name: '取消' }).click();
  expect(await name.inputValue()).toBe('未保存的名称');
  await page().getByRole('tab', { name: '交易类' }).click();
  // Nothing is to be filled in; this only presses the main button and waits for the question to
  // go, which lets the unsaved name be dropped.
  await inDialog(async () => {});
  await page().getByText('当日委托金额').click();
  await expect.poll(() => name.inputValue()).toBe('当日委托金额');
});

test('who opens a threshold types another one', async () => {
  await page().getByRole('tab', { name: '持仓类' }).click();
  await page().getByRole('gridcell', { name: '银行股集中度', exact: true }).click();
  await button('编辑').last().click();
  await dialog().waitFor();
  // The keys go to whatever has the focus. That the field then reads 25 and nothing more shows
  // that it was focused and that its old value was replaced, not added to.
  await main.keyboard.type('25');
  expect(await dialog().getByRole('textbox', { name: '阈值' }).inputValue()).toBe('25');
  await press(main, 'Escape');
  await dialog().waitFor({ state: 'detached' });
});

/** From a file to the orders that a rule holds against it. */
describe('classes of securities', () => {
  const CLASSES = 65020000;

  const page = () => main.locator(`[data-menu="${CLASSES}"]`);
  const dialog = (name: string) => main.getByRole('dialog', { name });
  const classes = () => practice.exchange.risk.classes;
  const named = (name: string) =>
    classes()
      .of('1001')
      .find(({ class_name }) => class_name === name);
  // A class that doesn't exist counts as 0, so the number can be asked for before the first save.
  const members = (name: string) => {
    const known = named(name);
    return known ? classes().membersOf(known).length : 0;
  };
  // Unlike `inDialog` it doesn't wait for the dialog to close, because some tests expect a
  // question or a form that stays. The wait comes first, to keep this click apart from an earlier
  // one.
  const confirm = async (name: string) => {
    await main.waitForTimeout(1100);
    await dialog(name).getByRole('button', { name: '确定' }).click();
  };

  async function chooseFile(lines: readonly string[]): Promise<void> {
    const folder = mkdtempSync(join(tmpdir(), 'classes-'));
    // The folder goes when the test ends, also when it fails.
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const path = join(folder, 'class.csv');
    writeFileSync(path, `${lines.join('\r\n')}\r\n`);
    // The answer to the file dialog has to be in place before the button is clicked.
    await answerWithFile(main, path);
    await main.getByRole('button', { name: '文件导入' }).click();
  }

  // Orders 100 shares at the last close directly from the firm. The result is the firm's
  // objection, or an empty string when the order is taken.
  const buy = (stkcode: string) => {
    const { close: price } = practice.exchange.security({ market: '1', stkcode });
    const terms = { bsflag: bsFlagConst.ZQMR, pricemode: PriceMode.LIMIT_PRICE, price, qty: 100, amount: 0, more: {} };
    const line = { ...terms, projectid: 1001, market: '1', stkcode };
    return practice.exchange.place([line], { uid: 100001, name: '周明远' })[0]!.errmsg;
  };

  // `isVisible` answers at once and doesn't wait, so the page is called up again until the list
  // shows a known class.
  beforeEach(() =>
    until('the classes', async () => {
      await main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${CLASSES}))`);
      return page().getByText('可投银行股').isVisible();
    }),
  );

  test('a class comes from a file of 500 shares, changes, and a rule that names it holds its new members', async () => {
    await page().getByRole('button', { name: '新增' }).click();
    await main.getByRole('menuitem', { name: '证券列表' }).click();
    const form = dialog('新增证券列表');
    // The tags belong to the name: they have to appear as typed and must not be taken for markup.
    await form.getByLabel('分类名称').fill('<b>重仓</b>');
    // Codes 600100 to 600599, so 600101 is a member and 600001 is not. The extra line with 999999
    // is the one that fails, and it doesn't hold up the other 500.
    const shares = Array.from({ length: 500 }, (_, at) => `1,${600100 + at}`);
    await chooseFile(['market,stkcode', ...shares, '1,999999']);
    await dialog('提示').getByText('导入成功500条, 导入失败1条').waitFor();
    await dialog('提示').getByText('证券代码不存在').waitFor();
    await press(main, 'Escape');
    await form.getByText('已选代码(500)').waitFor();
    await confirm('新增证券列表');
    await page().getByText('<b>重仓</b>').waitFor();
    expect(members('<b>重仓</b>')).toBe(500);

    const { rules } = practice.exchange.risk;
    const black = rules.get(1)!;
    const { class_sno } = named('<b>重仓</b>')!;
    // Rule 1 serves as the pattern. Its parameters are copied and only the factor that names a
    // class gets the new class number, so rule 1 itself keeps its own.
    const risk_param = black.risk_param.map(({ risk_factor_param }) => ({
      risk_factor_param: risk_factor_param.map((one) =>
        one.factor_key === '021000' ? { ...one, factor_value: String(class_sno) } : one,
      ),
    }));
    const risk_info = { ...black.risk_info, summary: '限制', risk_source: 1, status: riskStatus.on };
    const officer = { orgid: '1001', isAdmin: true, funds: new Set<number>(), users: new Set<number>() };
    // Saved with number 0 the rule becomes a new one, and the firm answers with the number that it
    // was given.
    expect(rules.save({ ...black, risk_id: 0, risk_info, risk_param }, officer)).toBeGreaterThan(0);
    expect([buy('600101'), buy('600001')]).toEqual([expect.stringContaining('风控禁止'), '']);

    await page().getByText('<b>重仓</b>').dblclick();
    const edited = dialog('编辑证券列表');
    await edited.getByLabel('证券代码').fill('600001');
    await press(main, 'Enter');
    await edited.getByText('已选代码(501)').waitFor();
    // The counter follows the search: 501 codes are chosen, but one matches. The deletion and the
    // save are then made with the search still on, and the codes out of sight have to stay.
    await edited.getByLabel('已选代码搜索').fill('600101');
    await edited.getByText('已选代码(1)').waitFor();
    await edited.locator('.GridRow', { hasText: '600101' }).getByRole('button', { name: '删除' }).click();
    await confirm('编辑证券列表');
    // One was added and one removed, so the count is 500 before and after and proves nothing by
    // itself; the closed form shows that the save went through.
    await until('the change', async () => members('<b>重仓</b>') === 500 && !(await edited.isVisible()));
    // The answers have changed places though the rule was not saved again: it holds the number of
    // the class, and the members are looked up when the order comes.
    expect([buy('600101'), buy('600001')]).toEqual(['', expect.stringContaining('风控禁止')]);
  });

  test('a class that somebody else has made is in the list by itself', async () => {
    const upd = {
      class_type: 50,
      orgid: '1001',
      class_name: '同事的',
      risk_custom_classify_list: [{ market: '1', stkcode: '600000' }],
    };
    const asked = JSON.stringify({ busi_type: 1, action_type: 65, risk_stkctrlclass_upd: upd });
    // Sent through the terminal's interface and not through the form, so the page gets no hint
    // from its own buttons and has to show the class unasked.
    await main.evaluate(
      `import('@ob/renderer').then(({ api }) => api.callLBMAsync(${PB_LBM.RISKINFO_QUERY}, ${asked}))`,
    );
    await page().getByText('同事的').waitFor();
  });

  test('what a colleague changes meanwhile is not overwritten unasked, and a failed reading takes no members away', async () => {
    const bank = named('银行股')!;
    const before = members('银行股');
    await page().getByText('银行股', { exact: true }).dblclick();
    const form = dialog('编辑证券列表');
    await form.getByText(`已选代码(${before})`).waitFor();
    const lists = { union_list: [], except_list: [], inter_list: [], in_list: [], not_list: [] };
    const own = { class_sno: bank.class_sno, class_type: '2', orgid: '1001', class_name: '银行股', comb_mode: '' };
    // The number of the existing class makes this replace it: one member is left at the firm while
    // the open form still lists the old ones.
    classes().save({ ...own, securities: [{ market: '1', stkcode: '600000' }], issuers: [], lists }, '1001');
    await confirm('编辑证券列表');
    await main.getByText('分类已变化').waitFor();
    await press(main, 'Escape');
    // Escape declines to overwrite, so the colleague's single member stands. The next Escape
    // leaves the form itself.
    expect(members('银行股')).toBe(1);
    await press(main, 'Escape');

    practice.faults.add({ kind: 'refuse', funcid: PB_LBM.RISKINFO_QUERY, text: '后台忙' });
    await page().getByText('银行股', { exact: true }).dblclick();
    await form.getByText('证券分类加载失败：后台忙').waitFor();
    await confirm('编辑证券列表');
    // The form could not read the members, so pressing 确定 must neither close it nor save an empty
    // list over the one member.
    expect([await form.isVisible(), members('银行股')]).toEqual([true, 1]);
    await form.getByRole('button', { name: '重试' }).click();
    await form.getByText('已选代码(1)').waitFor();
    await press(main, 'Escape');
  });
});

test('products are called as the firm calls them by now, also where its tables were read before', async () => {
  await openRules();
  // The name of the product is kept with each of its accounts, so a new name has to be written to
  // all of them.
  const own = [...practice.exchange.accounts.values()]
    .map(({ project }) => project)
    .filter((one) => one.fundid === 501);
  const called = async (fundname: string) => {
    for (const project of own) Object.assign(project, { fundname });
    // `true` asks for the table of products to be read again, though the terminal has it already.
    const load = `import('@ob/renderer').then(({ agCacheStore }) => agCacheStore.getCacheConfigData(['@fund'], true))`;
    await main.evaluate(`${load}.then(() => {})`);
    await page().getByRole('listbox', { name: '产品' }).getByText(fundname).waitFor();
  };
  const { fundname } = own[0]!;
  await called('更名一号');
  // Gives the old name back and at the same time checks that a second change is followed too.
  await called(fundname);
});
