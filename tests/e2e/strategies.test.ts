/*
 * Takes one strategy through its life in the main window: two files are chosen, it is run in
 * simulation mode, its log is read and it is stopped. Where the page alone proves little, the
 * practice system's own records are compared.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { logInFirst, main, practice } from './logged-in';
import { until } from './terminal';

logInFirst(100001, { projects: 12 });

it('runs a strategy with two files, reads what it says, and stops it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'strategy-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // Unescaped in a URL, # would cut the name off there, so the second file shows whether names
  // arrive whole.
  for (const name of ['one.json', 'two#.json']) writeFileSync(join(folder, name), name);
  await main.getByRole('tab', { name: '策略平台' }).click();
  await main.getByRole('tab', { name: '策略交易' }).click();
  await main.getByRole('button', { name: '新建实例' }).click();
  await main.getByRole('button', { name: '选择文件' }).click();
  await main.getByLabel('文件夹', { exact: true }).fill(folder);
  await main.getByLabel('文件夹', { exact: true }).press('Enter');
  await main.locator('li', { hasText: 'one.json' }).click();
  // Control adds this file to the one already chosen.
  await main.locator('li', { hasText: 'two#.json' }).click({ modifiers: ['Control'] });
  await main.getByRole('button', { name: '选择', exact: true }).click();
  await main.getByLabel('运行模式').click();
  await main.getByRole('option', { name: '仿真' }).click();
  await main.getByRole('button', { name: '运行', exact: true }).click();
  await main.getByText('运行成功').waitFor();
  await main.getByRole('button', { name: '确定' }).click();
  // This record is looked at again after the stop, so it has to be the practice system's own
  // object and not a copy.
  const [instance] = practice.strategies.instances.values();
  const files = practice.strategies.filesOf(`i${instance!['instance_sno']}`);
  expect(files.map(({ file_name }) => file_name)).toEqual(['one.json', 'two#.json']);
  await main.getByText('运行日志').click();
  await main.getByText('信号计算完成').first().waitFor();
  await main.getByRole('button', { name: '停止' }).click();
  await main.getByRole('button', { name: '确认' }).click();
  // The system's state comes first, then what the page makes of it.
  await until('its end', () => instance!['instance_status'] === 3);
  await main.locator('.strategy-instances').getByText('已停止').waitFor();
});
