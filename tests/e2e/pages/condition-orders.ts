import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from '../logged-in';
import { press, until } from '../terminal';

// What trades by itself: orders that wait for a price, from the hands of their user to their trade, and strategies.

logInFirst(100001, { projects: 60 });

const orders = () => practice.conditions.of(new Set([1001]));
const desk = () => main.locator('.condition-desk');
const rows = () => desk().locator('.GridRow');

it('an order is written by keys, fires and shows its trade; those of yesterday stay until their user says what becomes of them', async () => {
  await main.getByRole('tab', { name: '条件单', exact: true }).click();
  const unfinished = main.getByRole('dialog', { name: '未完成条件单' });
  await unfinished.waitFor();
  // who closes it has decided nothing
  await press(main, 'Escape');
  await until('the list', async () => (await rows().filter({ hasText: '待确认' }).count()) === 2);
  expect(orders().map(({ strategy_status }) => strategy_status)).toEqual(['b', 'b']);

  await desk().getByRole('button', { name: '新建条件单' }).click();
  const form = main.getByRole('dialog', { name: '新建条件单' });
  await form.waitFor();
  // its kind, whose price, at least or at most, and how much
  await press(main, 'Tab', 'Tab', 'Tab');
  await main.keyboard.type('0.5');
  await form.getByLabel('证券', { exact: true }).focus();
  await main.keyboard.type('600020');
  // the first one is still the code's
  await press(main, 'Enter', 'Enter');
  await form.getByText('请填入价格').waitFor();
  expect(orders()).toHaveLength(2);
  await form.getByLabel('价格', { exact: true }).focus();
  await main.keyboard.type('99');
  await press(main, 'Tab');
  await main.keyboard.type('100');
  // two presses within a second are one to a popup, and no user is that quick
  await new Promise((resolve) => setTimeout(resolve, 1000));
  await press(main, 'Enter');
  const doubt = main.getByRole('dialog', { name: '委托可能作废' });
  await doubt.getByText(/的价格99高于今日涨停价/).waitFor();
  expect(orders()).toHaveLength(2);
  await doubt.getByRole('button', { name: '仍然提交' }).click();
  await form.waitFor({ state: 'detached' });
  await until('its end', async () => (await rows().filter({ hasText: '已完成' }).count()) === 1);
  const [fired] = orders().filter(({ instr_sno }) => instr_sno);
  expect(fired).toMatchObject({ stkid: '600020SS', param_value: 'LAST(600020SS)>=0.5', qty: 100 });
  await main
    .locator('.GridRow')
    .filter({ hasText: `${fired!.instr_sno}` })
    .last()
    .waitFor();

  // a list in a dialog has its buttons and keys, and the one behind it hears none of them
  await rows().filter({ hasText: '已完成' }).getByTitle('查看触发的指令').click();
  const placed = main.getByRole('dialog', { name: '触发的指令' });
  await placed
    .locator('.GridRow')
    .filter({ hasText: `${fired!.instr_sno}` })
    .locator('.label-ui')
    .click();
  await press(main, 'F5');
  await main.getByRole('dialog', { name: '撤单确认' }).waitFor();
  await press(main, 'Escape', 'Escape');

  const [meant] = orders().filter(({ strategy_status }) => strategy_status === 'b');
  const code = String(meant!.stkid).slice(0, 6);
  await rows().filter({ hasText: '待确认' }).filter({ hasText: code }).first().click();
  await desk().getByRole('button', { name: '删除' }).click();
  await main.getByRole('dialog', { name: '删除条件单' }).getByText(code).waitFor();
  await press(main, 'Escape');
});

it('a strategy that buys at the upper limit is signed for, waits there for its turn, and shows what it has become', async () => {
  await main.getByRole('tab', { name: '打板交易', exact: true }).click();
  const form = main.locator('.own-panel:visible .order-form');
  await form.getByLabel('产品/账户', { exact: true }).focus();
  await main.keyboard.type('8810010001');
  await press(main, 'Enter', 'Tab');
  await main.keyboard.type('600010');
  await form.getByText('银滩银行').waitFor();
  await press(main, 'Enter');
  await form.getByLabel('金额', { exact: true }).fill('50000');
  await press(main, 'Enter');
  const agreement = main.getByRole('dialog', { name: '条件单服务协议' });
  await agreement.getByText('我已阅读并同意').click();
  await press(main, 'Enter');
  const list = main.locator('.GridRow').filter({ hasText: '触涨停' });
  await list.filter({ hasText: '监控中' }).waitFor();
  practice.faults.add({ kind: 'rise', code: '600010' });
  await list.filter({ hasText: '已完成' }).waitFor();
  await main.getByText('今日指令', { exact: true }).last().click();
  await main.locator('.GridRow').filter({ hasText: '600010' }).filter({ hasText: '已委托' }).waitFor();
});

it('who wants a strategy once more while nobody has answered for the first one says so before it goes out', async () => {
  const known = orders().length;
  await main.getByRole('tab', { name: '打板交易', exact: true }).click();
  const form = main.locator('.own-panel:visible .order-form');
  const buy = async () => {
    await form.getByLabel('金额', { exact: true }).fill('60000');
    await press(main, 'Enter');
  };
  practice.faults.add({ kind: 'stall' });
  await buy();
  const agreement = main.getByRole('dialog', { name: '条件单服务协议' });
  await agreement.getByText('我已阅读并同意').click();
  await press(main, 'Enter');
  await form.getByText('结果未知').waitFor();
  await buy();
  const doubt = main.getByText('可能重复，请先核对');
  await doubt.waitFor();
  await press(main, 'Escape');
  await buy();
  await doubt.waitFor();
  // nobody reads it sooner
  await new Promise((resolve) => setTimeout(resolve, 1000));
  await main.getByRole('button', { name: '仍然提交' }).click();
  await agreement.getByText('我已阅读并同意').click();
  practice.faults.clear();
  await until('the first one', () => orders().length > known);
  await new Promise((resolve) => setTimeout(resolve, 1000));
  await press(main, 'Enter');
  const told = main.locator('.tm-message', { hasText: '提交已成功，本次未再提交' });
  await told.locator('.tm-icon-button').click();
  expect(orders()).toHaveLength(known + 1);
  // who presses once more is asked once more, and then it goes out
  await buy();
  await doubt.waitFor();
  await new Promise((resolve) => setTimeout(resolve, 1000));
  await main.getByRole('button', { name: '仍然提交' }).click();
  await agreement.getByText('我已阅读并同意').click();
  expect(orders()).toHaveLength(known + 1);
  await press(main, 'Enter');
  await until('the second one', () => orders().length === known + 2);
});

it('runs a strategy with two files, reads what it says, and stops it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'strategy-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const name of ['one.json', 'two#.json']) writeFileSync(join(folder, name), name);
  // nobody sells what it buys
  practice.faults.add({ kind: 'rise', code: '600000' });
  await main.getByRole('tab', { name: '策略平台' }).click();
  await main.getByRole('tab', { name: '策略交易' }).click();
  await main.getByRole('button', { name: '新建实例' }).click();
  await main.getByRole('button', { name: '选择文件' }).click();
  await main.getByLabel('文件夹', { exact: true }).fill(folder);
  await main.getByLabel('文件夹', { exact: true }).press('Enter');
  await main.locator('li', { hasText: 'one.json' }).click();
  await main.locator('li', { hasText: 'two#.json' }).click({ modifiers: ['Control'] });
  await main.getByRole('button', { name: '选择', exact: true }).click();
  await main.getByLabel('运行模式').click();
  await main.getByRole('option', { name: '仿真' }).click();
  await main.getByRole('button', { name: '运行', exact: true }).click();
  await main.getByText('运行成功').waitFor();
  await main.getByRole('button', { name: '确定' }).click();
  const [instance] = practice.strategies.instances.values();
  const files = practice.strategies.filesOf(`i${instance!['instance_sno']}`);
  expect(files.map(({ file_name }) => file_name)).toEqual(['one.json', 'two#.json']);
  await main.getByText('运行日志').click();
  await main.getByText('信号计算完成').first().waitFor();
  await main.getByRole('button', { name: '退出登录' }).click();
  await main.getByText('1个策略实例在策略平台运行，退出后继续交易').waitFor();
  await press(main, 'Escape');
  const lists = main.locator('.strategy-lists');
  await lists.getByText('今日指令').click();
  await lists.locator('.GridRow:visible', { hasText: '600000' }).first().locator('.check_box').click();
  await lists.getByRole('button', { name: '撤单 (F5)' }).click();
  await main.getByText('1个策略实例仍在运行，撤单后可能再次下单').waitFor();
  await press(main, 'Escape');
  await main.locator('.strategy-instances').getByRole('button', { name: '停止' }).click();
  await main.getByRole('button', { name: '确认' }).click();
  await until('its end', () => instance!['instance_status'] === 3);
  await main.getByText('策略下达的指令还有1条未结束').waitFor();
  await main.locator('.strategy-instances').getByText('已停止').waitFor();
});

it('who runs a strategy once more while nobody knows whether it runs already says so before', async () => {
  const { instances } = practice.strategies;
  const known = instances.size;
  for (const name of ['策略平台', '策略交易']) await main.getByRole('tab', { name }).click();
  const run = async () => {
    await main.getByRole('button', { name: '新建实例' }).click();
    await main.getByLabel('运行模式').click();
    await main.getByRole('option', { name: '仿真' }).click();
    await main.getByRole('button', { name: '运行', exact: true }).click();
  };
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.STRATEGY_INSTANCE_QUERY, times: 1000, text: '平台繁忙' });
  await run();
  await main.getByText('结果未知').waitFor();
  await main.getByRole('button', { name: '确定' }).click();
  await run();
  await main.getByText('再运行一个可能重复交易').waitFor();
  await press(main, 'Escape', 'Escape');
  practice.faults.clear();
  expect(instances.size).toBe(known + 1);
});
