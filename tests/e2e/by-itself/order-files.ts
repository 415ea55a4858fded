/*
 * Tests trading by files from end to end: a CSV is written into a folder that the terminal scans,
 * then the page, the result files written back and the books of the practice exchange are
 * compared. The first test drops plain orders, the second conditional tasks that place an order
 * once their condition holds. Both use the same login one after the other, so each stops its scan
 * before it ends. Their folders are made fresh under the terminal's user data and share no files.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { accountRight } from '../account-right';
import { logInFirst, main, practice } from '../logged-in';
import { chooseFolder, until } from '../terminal';

// Another program drops orders into a folder that the user has chosen.

const running = logInFirst(100014, { projects: 60 });

/**
 * Looks in the visible page alone, as the pages of both tests have a button 导入文件夹.
 */
const choose = (label: string, folder: string) =>
  chooseFolder(main.locator('.menu-page:visible').getByRole('button', { name: label }), folder);

it('sends what is dropped, shows and writes what became of it, and asks before its scan ends', async () => {
  const folder = mkdtempSync(join(running.terminal.userData, 'orders-'));
  await main.getByRole('tab', { name: '文件交易' }).click();
  // Without a folder the scan must not start, which is why this click comes before the folder is
  // chosen.
  await main.getByRole('button', { name: '启动扫描' }).click();
  await main.getByRole('alert').getByText('请输入合法的文件导入路径').waitFor();
  await choose('导入文件夹', folder);
  await main.getByRole('button', { name: '启动扫描' }).click();
  await main.getByRole('status').getByText('自动扫描中').waitFor();

  const heading = 'projectid,local_report_no,market,stkcode,bsflag,price_mode,price_type,price,qty';
  const rows = ['1001,A1,1,600000,0B,3,A,,100', '1001,A2,1,600013,0B,3,A,,100'];
  // The empty last element gives the final row its line break too.
  writeFileSync(join(folder, 'instr_1.csv'), [heading, ...rows, ''].join('\r\n'));
  await main.getByRole('row', { name: /instr_1\.csv.*处理完成/ }).waitFor();
  // False until the result file is there with exactly two rows below its heading, so a
  // half-written one is read again. Sorted, as the order of the rows doesn't matter.
  const written = () => {
    const name = readdirSync(folder).find((one) => one.startsWith('result_instr'));
    const lines = name ? readFileSync(join(folder, name), 'latin1').split('\n').slice(1) : [];
    return lines.length === 2 && lines.map((line) => line.split(',')[7]).toSorted();
  };
  // One row is taken and the other refused, so only A1 may be in the books below.
  expect(await until('the results', written)).toEqual(['0', '999']);
  const booked = [...practice.exchange.instrs.values()].filter(({ instrsource }) => instrsource === 'F');
  expect(booked.map((instr) => instr['local_report_no'])).toEqual(['A1']);

  // an account that he gets meanwhile, the first one of its product
  const GIVEN = 1060;
  practice.changeWorkflow({ ...practice.workflows.of(GIVEN)[0]!, nodes: [[100014]] });
  accountRight(100014, GIVEN).give();
  // Given as text, since it runs in the page, where GIVEN is unknown: its number is put in
  // beforehand.
  await until('the account', () =>
    main.evaluate(`import('@ob/renderer').then(({ CacheStore }) => CacheStore.asset(${GIVEN}) !== undefined)`),
  );
  await main.waitForTimeout(1000);
  writeFileSync(join(folder, 'instr_2.csv'), [heading, `${GIVEN},B1,1,600000,0B,3,A,,100`, ''].join('\r\n'));
  await main.getByRole('row', { name: /instr_2\.csv.*处理完成/ }).waitFor();
  expect([...practice.exchange.instrs.values()].at(-1)).toMatchObject({ projectid: GIVEN, local_report_no: 'B1' });

  // Escape turns the logout down, and the next test needs the login that this keeps.
  await main.getByRole('button', { name: '退出登录' }).click();
  await main.getByRole('dialog', { name: '用户退出' }).getByText('自动扫描中').waitFor();
  await main.keyboard.press('Escape');
  await main.getByRole('button', { name: '停止扫描' }).click();
  await main.getByRole('status').getByText('未启动自动扫描').waitFor();
});

it('creates tasks that are dropped, and writes what becomes of them', async () => {
  const makeFolder = (name: string) => mkdtempSync(join(running.terminal.userData, `${name}-`));
  const [folder, details] = [makeFolder('tasks'), makeFolder('details')];
  await main.getByRole('tab', { name: '条件单' }).click();
  await main.getByRole('button', { name: '稍后处理' }).click();
  await main.getByRole('tab', { name: '条件单导入' }).click();
  const page = main.locator('.menu-page:visible');
  await choose('导入文件夹', folder);
  await choose('导出文件夹', details);
  await page.getByRole('button', { name: '启动扫描' }).click();
  await page.getByRole('status').getByText('自动扫描中').waitFor();

  const heading = 'projectid,local_task_no,stk_id,bs_flag,price_mode,price_type,qty,valid_period,condition';
  // The condition holds at any price from 0.01 up, so T1 orders without waiting for the market. T2
  // is on the third line, counting the heading, and that is the line the page names.
  const rows = ['T1,600000SS', 'T2,123456SS'].map((begin) => `1001,${begin},0B,3,A,100,1,LAST(600000SS)>=0.01`);
  writeFileSync(join(folder, 'task_new.20270101093000.csv'), [heading, ...rows, ''].join('\n'));
  await page.getByRole('row', { name: /task_new.*处理完成.*第3行：请填入正确的 stk_id/ }).waitFor();
  const [name = ''] = readdirSync(folder).filter((one) => one.startsWith('result_task_new'));
  const results = readFileSync(join(folder, name), 'latin1').trimEnd().split('\n');
  // The heading comes last because digits sort before letters.
  expect(results.map((line) => line.split(',').slice(0, 3).join()).toSorted()).toEqual([
    ...['1001,T1,0', '1001,T2,200', 'projectid,local_task_no,result'],
  ]);
  // Undefined until a line of T1 has a third column that begins with 8, so the wait goes on while
  // only earlier states are written.
  const detail = () => {
    const [file] = readdirSync(details).filter((one) => one.startsWith('task_detail'));
    const lines = file ? readFileSync(join(details, file), 'latin1').split('\n') : [];
    return lines.find((line) => line.startsWith('1001,T1,8'));
  };
  const told = await until('the task has placed its order', detail);
  const instr = [...practice.exchange.instrs.values()].find(({ instrsource }) => instrsource === 'T');
  // Ties the file to the books: the sixth column must be the number of the instruction that the
  // task placed.
  expect(told.split(',')[5]).toBe(String(instr?.['instrsno']));
  await page.getByRole('button', { name: '停止扫描' }).click();
  await page.getByRole('status').getByText('未启动自动扫描').waitFor();
});
