// Orders that come from files: another program drops them, or a user imports them.
import { mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { utils, write } from '@e965/xlsx';
import { awayFrom, confirm, openMenu, PATIENCE, until } from './hand.mjs';

/** Another program drops a file, and reads what became of it. */
export async function dropFile(page, { business, projectid, code, qty, number, userData, price }, press) {
  const folder = folderOf(userData);
  mkdirSync(folder, { recursive: true });
  await openMenu(page, business.menu);
  await page.getByRole('tab', { name: '文件单', exact: true }).click({ timeout: 15_000 });
  const shown = page.locator('.menu-page:visible');
  const isRunning = () => shown.getByRole('status').getByText('自动扫描中').count();
  if (!(await isRunning())) {
    await shown.getByRole('button', { name: '导入文件夹' }).click();
    const path = page.getByRole('textbox', { name: '文件夹', exact: true });
    await path.fill(folder);
    await path.press('Enter');
    await page.getByRole('button', { name: '选择该文件夹' }).click();
    await shown.getByRole('button', { name: '启动扫描' }).click();
    await until('the scan', isRunning);
  }
  const heading = 'projectid,local_report_no,market,stkcode,bsflag,price_mode,price_type,price,qty';
  const drop = (name, ...lines) => {
    writeFileSync(join(folder, `${name}.part`), [...lines, ''].join('\r\n'));
    renameSync(join(folder, `${name}.part`), join(folder, name));
  };
  // what is taken back again waits below the market
  const terms = price ? `2,,${awayFrom(price, business)}` : '3,A,';
  press(`instr_${number}.csv`);
  drop(`instr_${number}.csv`, heading, `${projectid},S${number},1,${code},0B,${terms},${qty}`);
  const answer = await until('the result', () => resultOf(userData, number), PATIENCE);
  if (!price || answer.said !== 'done') return answer;
  drop(`cancel_${number}.csv`, 'projectid,local_cancel_no,group_flag,local_no', `${projectid},C${number},0,S${number}`);
  return until('the result of the cancel', () => cancelOf(userData, number), PATIENCE);
}

const folderOf = (userData) => join(userData, 'dropped');

/** What the files say that other programs read. */
export const resultOf = (userData, number) => resultIn(folderOf(userData), 'result_instr', `S${number}`);
export const cancelOf = (userData, number) => resultIn(folderOf(userData), 'result_cancel', `C${number}`);

function resultIn(folder, kind, own) {
  for (const name of readdirSync(folder).filter((one) => one.startsWith(kind))) {
    const [heading = '', ...lines] = readFileSync(join(folder, name), 'latin1').split('\n');
    const place = heading.split(',').indexOf('result');
    const line = lines.findLast((one) => one.split(',').includes(own));
    const result = line?.split(',')[place].trim();
    if (result) return { said: { 0: 'done', 999: 'unknown' }[result] ?? 'refused', text: result, asked: [] };
  }
  return undefined;
}

/** One row of a sheet. What became of it stands beside the row. */
export async function importSheet(page, { business, account, code, qty, number, userData, tools }, press) {
  const path = join(userData, `sheet-${number}.xlsx`);
  const rows = [
    ['资金账号', '交易市场', '证券代码', '业务类型', '价格模式', '价格类型', '指令数量'],
    [account, '沪市', code, '买入', '跟盘价', '最新价', qty],
  ];
  writeFileSync(path, write(utils.book_new(utils.aoa_to_sheet(rows), '指令'), { type: 'buffer', bookType: 'xlsx' }));
  await openMenu(page, business.menu);
  await page.getByRole('tab', { name: business.tab, exact: true }).click({ timeout: 15_000 });
  const form = () => page.locator('.import-panel:visible');
  const row = form().locator('.GridRow', { hasText: code });
  await tools.answerWithFile(page, path);
  await form().getByRole('button', { name: '文件导入' }).click();
  // what became of the last file may have to be read first
  const question = page.locator('dialog[open]');
  await until('the row', async () => {
    if (await question.count()) await page.keyboard.press('Enter');
    return row.getByText('待导入').count();
  });
  await form().getByRole('button', { name: '指令下达' }).click();
  const isBusy = () => row.getByText('导入中').count();
  const asked = await confirm(page, { form, isBusy }, press);
  if (asked.said !== 'done') return asked;
  const text = await row.innerText();
  const [, said = 'silent'] = sheetVerdicts.find(([words]) => words.test(text)) ?? [];
  return { ...asked, said, text: text.replace(/\s+/g, ' ') };
}

const sheetVerdicts = [
  [/结果未知/, 'unknown'],
  [/失败|待导入/, 'refused'],
  [/成功/, 'done'],
];
