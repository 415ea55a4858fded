import { expect, test } from 'vitest';
import { riskDetailAction } from '../../base/core/common/vocabulary/codes';
import { stockClassType } from '../../base/risk/common/stock-class';
import { logInFirst, main, practice } from './logged-in';

const RISK_MANAGEMENT = 65010000;
const lists = { union_list: [], except_list: [], inter_list: [], in_list: [], not_list: [] };

logInFirst(80012, {
  ...{ projects: 60, isBackOffice: true },
  prepare() {
    const securities = ['600001', '600002'].map((stkcode) => ({ market: '1', stkcode }));
    const made = {
      class_sno: 0,
      class_type: stockClassType.list,
      orgid: '1001',
      class_name: '核心消费',
      comb_mode: '',
    };
    practice.exchange.risk.classes.save({ ...made, securities, issuers: [], lists }, '1001');
    return main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${RISK_MANAGEMENT}))`);
  },
});

const page = () => main.locator(`[data-menu="${RISK_MANAGEMENT}"]`);
const dialog = () => main.getByRole('dialog');
const button = (name: string) => page().getByRole('button', { name, exact: true });

/** What is done in a dialog, and its main button. */
async function inDialog(run: () => Promise<void>): Promise<void> {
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
const rule = () => practice.exchange.risk.rules.get(5);

/** What the firm says of a trader who wants to buy for that part of the product. */
function said(part: number): string | undefined {
  const { exchange } = practice;
  const product = [...exchange.accounts.values()].filter(({ project }) => project.fundid === 501);
  const net = product.reduce((all, account) => all + Number(account.assetRow()['netasset']), 0);
  const order = { projectid: 1001, market: '1', stkcode: '600001', bsflag: '0B', pricemode: '2', price: 10, more: {} };
  const line = { ...order, qty: Math.floor((net * part) / 1000) * 100, amount: 0 };
  const results = exchange.risk.tryLine(line, { uid: 100_001 });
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
  const sentence = '核心消费证券合计持仓市值，占产品净资产的比例大于 4% 时预警，大于 5% 时禁止。';
  expect(await page().locator('.says').textContent()).toBe(sentence);
  expect(rule()).toBeUndefined();
  await button('保存').click();
  await expect.poll(() => rule()?.risk_ctrl.map(({ ctrl_value }) => ctrl_value)).toEqual([0.04, 0.05]);
  const { warn, ban } = riskDetailAction;
  expect([0.03, 0.045, 0.055].map(said)).toEqual(['1', warn, ban]);

  // saved untouched but for its name, it stays as it was
  await expect.poll(() => button('保存').isDisabled()).toBe(true);
  const before = structuredClone(rule());
  await page().getByLabel('风控名称').fill('单类集中度');
  await page().getByText('1 处修改').waitFor();
  // a switch takes nothing of what isn't saved
  await page().getByRole('switch', { name: '启用单类占净值' }).click();
  await expect.poll(() => said(0.055)).toBeUndefined();
  await page().getByText('1 处修改').waitFor();
  await button('保存').click();
  await expect.poll(() => rule()?.risk_info.summary).toBe('单类集中度');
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
  await inDialog(async () => {});
  await page().getByText('当日委托金额').click();
  await expect.poll(() => name.inputValue()).toBe('当日委托金额');
});
