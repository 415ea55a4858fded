import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { logInFirst, main, practice } from './logged-in';
import { logIn, startTerminal, until } from './terminal';

// An approver answers what a manager has placed for a product that wants his consent.

const [MANAGER, APPROVER, DEALER, APPROVED] = [100001, 100010, 100012, 1021];
logInFirst(APPROVER, {
  async prepare() {
    await main.getByRole('tab', { name: '指令管理' }).first().click();
  },
});

function place(stkcode: string, over: object = {}) {
  const line = {
    projectid: APPROVED,
    market: '1',
    stkcode,
    bsflag: '0B',
    qty: 300,
    amount: 0,
    more: {},
    pricemode: '1',
  };
  const [outcome] = practice.exchange.place([{ ...line, price: 0, ...over }], { uid: MANAGER, name: '周明远' });
  expect(outcome?.errmsg).toBe('');
  return [...practice.exchange.instrs.values()].find(({ instrsno }) => instrsno === outcome!['instrsno'])!;
}
/** Another user of the same firm. */
async function open(account: number) {
  const { origin, sites } = practice;
  const terminal = await startTerminal({ env: { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) } });
  const page = await terminal.page('main');
  await logIn(terminal, account);
  return { terminal, page };
}
const row = (code: string) => main.locator('.instr-manage [role=row]', { hasText: code });

const tab = (name: string) => main.getByRole('tab', { name });
const isWith = ({ awaitlist }: Record<string, unknown>, user: number) =>
  JSON.stringify(awaitlist).includes(String(user));

it('passes all that is ticked, in lists that nobody has opened too, and names them before', async () => {
  const shares = ['600020', '600021', '600022'].map((code) => place(code));
  const block = place('600023', { bsflag: '1I' });
  await row('600022').waitFor();
  await main.getByRole('button', { name: /通过.*\(4\)/ }).waitFor();
  await row('600021').locator('.check_box').click();
  await main.keyboard.press('F10');
  const question = main.getByRole('dialog', { name: '指令审批' });
  await question.getByText('3 条：股票 2 条、大宗交易 1 条').waitFor();
  await main.keyboard.press('Enter');
  await main.getByText('通过：成功 3 条').waitFor();
  expect([...shares, block].map((instr) => isWith(instr, 100009))).toEqual([true, false, true, true]);
  await until('the rest', async () => (await main.locator('.instr-manage [role=row]').count()) === 1);
  await tab('已通过').click();
  await row('600020').waitFor();
});

it('refuses with a reason, and what he lets be keeps its tick', async () => {
  await tab('待审批').click();
  const instr = place('600030');
  await row('600030').waitFor();
  await main.getByRole('button', { name: /拒绝.*\(1\)/ }).click();
  await main.getByLabel('拒绝原因').fill('超出限额');
  await main.getByRole('dialog').getByRole('button', { name: '拒绝' }).click();
  await main.getByText('拒绝：成功 1 条').waitFor();
  expect(instr).toMatchObject({ order_counts: 0, remark: '超出限额' });
  await tab('已拒绝').click();
  await row('600030').waitFor();
});

it('one trade in three terminals: placed, passed on to whom the approver chose, and ordered in parts', async () => {
  await tab('待审批').click();
  const others = await Promise.all([MANAGER, DEALER].map((account) => open(account)));
  const [manager, dealer] = others.map(({ page }) => page) as [Page, Page];
  await dealer.getByRole('tab', { name: '指令管理' }).first().click();
  const instr = place('600040');
  const ofManager = manager.locator('[role=row]', { hasText: '600040' });
  await ofManager.getByText('未审批').waitFor();
  await row('600040').click();
  const users = main.getByRole('region', { name: '分发设置' }).getByRole('radiogroup', { name: /^1021 默认/ });
  await users.getByRole('radio', { name: /程万里/ }).check();
  await main.getByRole('region', { name: '指令详情' }).getByRole('button', { name: '通过' }).click();
  await main.keyboard.press('Enter');
  await until('the one who was chosen', () => isWith(instr, DEALER) && !isWith(instr, 100009));
  await ofManager.getByText('未执行').waitFor({ timeout: 1000 });
  await dealer.locator('.instr-manage [role=row]', { hasText: '600040' }).click();
  const form = dealer.getByRole('region', { name: '指令执行' });
  for (const [part, left] of [
    ['100', '200'],
    ['200', ''],
  ] as const) {
    await form.getByLabel('执行数量').fill(part);
    // what follows another press within a second is the same one
    await dealer.waitForTimeout(1000);
    await form.getByRole('button', { name: '证券买入' }).click();
    if (left) await until('the rest', async () => (await form.getByLabel('执行数量').inputValue()) === left);
  }
  await until('both parts', () => instr.order_counts === 2 && instr.orderqty === 300);
  await ofManager
    .getByText(/已委托|全部成交|已成交/)
    .first()
    .waitFor({ timeout: 2000 });
  for (const { terminal } of others) await terminal.stop();
}, 150_000);

it('passes a thousand in one go, with an outcome for each, while the page stays of use', async () => {
  const line = { projectid: APPROVED, market: '1', stkcode: '600050', bsflag: '0B', qty: 100, amount: 0, more: {} };
  for (let i = 0; i < 1000; i++) {
    practice.exchange.place([{ ...line, pricemode: '1', price: 0 }], { uid: MANAGER, name: '周明远' });
  }
  await main.getByRole('button', { name: /通过.*\(1000\)/ }).waitFor();
  await main.keyboard.press('F10');
  await main.getByRole('dialog', { name: '指令审批' }).getByText('1000 条').first().waitFor();
  await main.evaluate(() => {
    const state = { longest: 0, last: performance.now() };
    Object.assign(window, { state });
    const frame = (now: number) => {
      state.longest = Math.max(state.longest, now - state.last);
      state.last = now;
      requestAnimationFrame(frame);
    };
    requestAnimationFrame(frame);
  });
  const begin = Date.now();
  await main.keyboard.press('Enter');
  await main.getByText('通过：成功 1000 条').waitFor();
  const longest = await main.evaluate(() => (window as unknown as { state: { longest: number } }).state.longest);
  console.info(`1000 passed in ${Date.now() - begin} ms, the longest frame took ${Math.round(longest)} ms`);
  expect(longest).toBeLessThan(2000);
  await until('none left', async () => (await row('600050').count()) === 0);
});
