import { expect, it } from 'vitest';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from '../logged-in';
import { doubleClick, until } from '../terminal';

// Holdings as their user sees, sells and completes them: what the exchange's books have is what the lists show.

const USER = 100001;
const [ACCOUNT, SCHEME] = [1060, 10_601];
logInFirst(USER, {
  projects: 60,
  async prepare() {
    await main.getByRole('radiogroup', { name: '今日记录' }).getByText('持仓', { exact: true }).click();
    await tab('总仓');
  },
});

const held = (stkcode: string, schemeid = 0) => {
  const account = practice.exchange.accounts.get(ACCOUNT)!;
  return [...account.holdings.values()].find((row) => row.stkcode === stkcode && row.schemeid === schemeid)!;
};
const list = () => main.locator('.list-panel:visible');
/** The lists begin with the last account. */
const row = (stkcode: string) => list().locator('.GridRow', { hasText: stkcode }).first();
const dialog = () => main.getByRole('dialog');
const isClosed = async () => (await dialog().count()) === 0;
const tab = (label: string) => main.getByRole('radiogroup', { name: '持仓' }).getByText(label).click();
const newest = () => [...practice.exchange.instrs.values()].at(-1);
/** Confirms as soon as the risk rules have spoken. */
async function confirm(button: string): Promise<void> {
  await until(button, () => dialog().getByRole('button', { name: button }).isEnabled());
  await dialog().getByRole('button', { name: button }).click();
  await until('the end of the question', isClosed);
}

it('sells a part of a holding: no more than there is, and in whole units', async () => {
  await row('600220').locator('.check_box').click();
  await main.keyboard.press('F9');
  const quantity = dialog().getByLabel('数量');
  await dialog().getByLabel('减持比例').click();
  await main.getByRole('option', { name: '25%' }).click();
  await until('a quarter', async () => (await quantity.inputValue()) === '5,000');
  await quantity.fill('99999');
  await dialog().getByText('按 20000 下达').first().waitFor();
  await quantity.fill('350');
  await dialog().getByText('按 300 下达').first().waitFor();
  await dialog().getByText('市价', { exact: true }).click();
  await confirm('减仓');
  await until('the sale in the books', () => held('600220').stkholdqty === 19_700);
  await until('the rest in the list', async () => (await row('600220').innerText()).includes('19,700'));
  expect(newest()).toMatchObject({ projectid: ACCOUNT, stkcode: '600220', bsflag: '0S', instrqty: 300 });
});

it('an impatient Enter after a sale of half a holding asks for no other half', async () => {
  await row('600220').locator('.check_box').click();
  await main.getByRole('button', { name: /减仓/ }).click();
  await dialog().getByLabel('减持比例').click();
  await main.getByRole('option', { name: '50%' }).click();
  await until('the trial', () => dialog().getByRole('button', { name: '减仓' }).isEnabled());
  practice.faults.add({ kind: 'late', funcid: PB_LBM.INSTR_ORDER_MULTI, ms: 3000 });
  const before = practice.exchange.instrs.size;
  await main.keyboard.press('Enter');
  await until('the end of the question', isClosed);
  // a key that bounces is sooner
  await main.waitForTimeout(200);
  await main.keyboard.press('Enter');
  await main.getByText('上一次减仓尚未收到应答').waitFor();
  await main.getByText('减仓：成功 1 条').waitFor();
  expect([practice.exchange.instrs.size - before, await isClosed()]).toEqual([1, true]);
});

it('brings a scheme to its target: buys what it lacks, sells what it has too much', async () => {
  await tab('组合仓');
  await row('红利精选').locator('.check_box').click();
  await main.keyboard.press('F8');
  await dialog().getByText('市价', { exact: true }).click();
  await dialog().getByText('已选 2 / 2').waitFor({ state: 'attached' });
  await confirm('补单');
  const quantities = () => [held('603220', SCHEME).stkholdqty, held('002221', SCHEME).stkholdqty];
  await until('the targets', () => quantities().join() === '2500,1000');
  // the account has it all, and the scheme's own wish stays as it was
  expect([held('603220').stkholdqty, held('603220', SCHEME).targetqty]).toEqual([6500, 2500]);

  await row('红利精选').locator('.check_box').click();
  await main.keyboard.press('F8');
  await dialog()
    .getByText(/不可补仓持仓篮子为公仓/)
    .waitFor();
  await main.keyboard.press('Escape');
});

it('gives a scheme another name, and ends it: what it held stays with the account', async () => {
  await tab('组合仓');
  const before = held('603220').stkholdqty;
  const [scheme, member] = [list().locator('.GridRow').first(), row('600220')];
  if (!(await member.getAttribute('class'))?.includes('checked')) await member.locator('.check_box').click();
  await main.getByRole('button', { name: '重命名' }).click();
  await dialog().getByLabel('修改后名称').fill('稳健一号');
  await main.keyboard.press('Enter');
  await until('the new name', async () => (await scheme.innerText()).includes('稳健一号'));
  await main.getByRole('button', { name: '删除组合' }).click();
  await dialog().getByText('删除组合后组合内的持仓将归集到总仓内').waitFor();
  await main.keyboard.press('Enter');
  await until('the end of the scheme', async () => !(await scheme.innerText()).includes('稳健一号'));
  expect(held('603220').stkholdqty).toBe(before);
});

it('keeps ticked holdings as a basket, whose name is free once', async () => {
  await tab('总仓');
  const save = async () => {
    await row('603220').locator('.check_box').click();
    await main.keyboard.press('F12');
    await dialog().getByLabel('篮子名称').fill('我的持仓');
    await main.keyboard.press('Enter');
    await until('the end of the question', isClosed);
  };
  const isTicked = async () => (await row('603220').getAttribute('class'))?.includes('checked');
  await save();
  await until('the saved basket', async () => !(await isTicked()));
  await save();
  await main.getByText('篮子名称已存在：我的持仓').first().waitFor({ state: 'attached' });
  expect(await isTicked()).toBe(true);
});

it('a double click fills the sale into the order form, for that account alone', async () => {
  await tab('总仓');
  await doubleClick(row('603220'));
  const form = main.locator('.order-panel');
  await until('the code', async () => (await form.getByPlaceholder('代码/简称/拼音').inputValue()).includes('603220'));
  expect(await main.getByLabel('账户信息').getByText('已选').first().innerText()).toMatch(/已选\s*1/);
  // a part of it, and no other code
  await main.keyboard.type('100');
  expect(await form.getByLabel('委托数量').inputValue()).toBe('100');
});

it('shows the trades of today', async () => {
  const sale = { projectid: ACCOUNT, market: '1', stkcode: '600220', bsflag: '0S', qty: 100, amount: 0, more: {} };
  practice.exchange.place([{ ...sale, pricemode: '1', price: 0 }], { uid: USER, name: '周明远' });
  await main.getByRole('radiogroup', { name: '今日记录' }).getByText('成交', { exact: true }).click();
  await until('the trades', async () => (await list().locator('.list-summary').innerText()).includes('已成'));
  expect(await row('600220').innerText()).toContain('证券卖出');
  await list().getByText('成交金额', { exact: true }).waitFor();
});
