import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { type Practice, startPractice } from '../../practice/node/practice';
import { type RunningTerminal, startTerminal, until } from './terminal';

// A dealer answers what a manager has placed for a product that leaves its instructions to dealers.

const [MANAGER, DEALER, DEALT] = [100001, 100009, 1009];
let folder: string;
let practice: Practice;
let terminal: RunningTerminal;
let main: Page;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'manage-'));
  practice = await startPractice({ folder });
  const { origin, sites } = practice;
  const userData = join(folder, 'user');
  terminal = await startTerminal({ userData, env: { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) } });
  main = await terminal.page('main');
  const login = await terminal.page('login');
  await login.getByLabel('账户').fill(String(DEALER));
  await login.getByLabel('密码', { exact: true }).fill('practice');
  await login.getByLabel('已阅读并同意').check();
  await login.getByLabel('密码', { exact: true }).press('Enter');
  await until('the end of the login window', () => login.isClosed(), 60_000);
  await main.getByRole('tab', { name: '指令管理' }).first().click();
});
afterAll(async () => {
  await terminal?.stop();
  await practice?.stop();
  rmSync(folder, { recursive: true, force: true });
});

function place(stkcode: string) {
  const line = { projectid: DEALT, market: '1', stkcode, bsflag: '0B', qty: 300, amount: 0, more: {}, pricemode: '1' };
  const [outcome] = practice.exchange.place([{ ...line, price: 0 }], { uid: MANAGER, name: '周明远' });
  expect(outcome?.errmsg).toBe('');
  return practice.exchange.findInstr(Number(outcome!['instrsno']), '1', stkcode)!;
}
const row = (code: string) => main.locator('.instr-manage [role=row]', { hasText: code });

it('executes what is ticked, by its key, and keeps in hand what was refused', async () => {
  const instrs = ['600000', '600001', '600002'].map(place);
  for (const code of ['600000', '600001']) await row(code).locator('.check_box').click();
  await main.keyboard.press('F10');
  await main.getByRole('dialog', { name: '指令执行' }).getByText('是否执行以下指令？').waitFor();
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.BATCH_ORDER, text: '柜台繁忙' });
  await main.keyboard.press('Enter');
  await main.getByText('执行：成功 1 条；被拒 1 条（柜台繁忙）').waitFor();
  expect(instrs.map(({ orderqty }) => orderqty).sort()).toEqual([0, 0, 300]);
  await until('the rows that wait', async () => (await main.locator('.instr-manage [role=row]').count()) === 2);
  expect(await main.getByRole('button', { name: /执行 .*\(1\)/ }).count()).toBe(1);
});

it('orders a part of one instruction, and the rest when it is asked to', async () => {
  const instr = place('600005');
  await row('600005').click();
  const detail = main.getByRole('region', { name: '指令详情' });
  await detail.getByLabel('执行数量').fill('100');
  await detail.getByRole('button', { name: '部分执行' }).click();
  await main.getByText('部分执行：成功 1 条').waitFor();
  expect([instr.orderqty, instr.order_counts]).toEqual([100, 1]);
  await until('the rest', async () => (await detail.getByLabel('执行数量').inputValue()) === '200');
  await detail.getByRole('button', { name: '执行', exact: true }).click();
  await main.getByRole('dialog', { name: '指令执行' }).waitFor();
  await main.keyboard.press('Enter');
  await until('the whole', () => instr.orderqty === 300);
});

it('refuses with a reason, which no Enter key turns into an order', async () => {
  const instr = place('600006');
  await row('600006').click();
  await main.getByRole('region', { name: '指令详情' }).getByRole('button', { name: '执行', exact: true }).click();
  await main.getByLabel('拒绝原因').fill('价格不合适');
  await main.keyboard.press('Enter');
  await main.waitForTimeout(200);
  expect(await main.getByRole('dialog', { name: '指令执行' }).count()).toBe(1);
  await main.getByRole('dialog').getByRole('button', { name: '拒绝' }).click();
  await main.getByText('驳回：成功 1 条').waitFor();
  expect(instr).toMatchObject({ order_counts: 0, remark: '价格不合适' });
  await main.getByRole('tab', { name: '已驳回' }).click();
  await row('600006').waitFor();
});
