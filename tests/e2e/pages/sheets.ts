import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { utils, write } from '@e965/xlsx';
import { expect, it } from 'vitest';
import { SAME_PRESS } from '../../../base/core/common/presses';
import { logInFirst, main, placed } from '../logged-in';
import { answerWithFile, until } from '../terminal';

// A sheet on its whole way, from the file to the firm's books.

logInFirst(100001, { projects: 60 });

const dialog = (name: string) => main.getByRole('dialog', { name });
const agree = () => main.keyboard.press('Enter');
const rows = () => main.locator('.import-panel:visible .GridRow');

async function choose(path: string): Promise<void> {
  await answerWithFile(main, path);
  await main.locator('.import-panel:visible').getByRole('button', { name: '文件导入' }).click();
}

it('whoever looks for a menu gets it, also beside another one of the same page', async () => {
  const open = (name: string) =>
    main.evaluate(`import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.${name}))`);
  const shown = (name: string) => main.getByRole('tab', { name, exact: true, selected: true }).waitFor();
  await open('FILEORDER_INST_MAIN');
  await shown('文件单');
  await open('REPURCHASE_INSTR_IMPORT');
  await shown('协议回购指令导入');
});

it('a sheet goes out once, however often its button is pressed, and is asked about when it is chosen again', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sheets-'));
  const path = join(folder, 'orders.xlsx');
  const headers = ['资金账号', '交易市场', '证券代码', '业务类型', '价格模式', '价格类型', '指令数量'];
  const lines = [100, 200, 300].map((qty) => ['8810010001', '沪市', '600000', '买入', '跟盘价', '最新价', qty]);
  lines.push(['9999', '沪市', '600000', '买入', '跟盘价', '最新价', 400]);
  const book = utils.book_new(utils.aoa_to_sheet([headers, ...lines]), '指令');
  writeFileSync(path, write(book, { type: 'buffer', bookType: 'xlsx' }));
  await main.getByText('文件交易', { exact: true }).first().click();
  await main.getByRole('tab', { name: '指令导入', exact: true }).click();
  await choose(path);
  const ready = rows().filter({ hasText: '待导入' });
  await until('the rows', async () => (await ready.count()) === 3);

  const order = main.locator('.import-panel:visible').getByRole('button', { name: '指令下达' });
  await order.click();
  await dialog('汇总提示').waitFor();
  await agree();
  const yes = dialog('下单确认').getByRole('button', { name: '确定' });
  await until('the trial', () => yes.isEnabled());
  await yes.dblclick();
  await until('the outcomes', async () => (await rows().filter({ hasText: '成功' }).count()) === 3);
  expect(
    placed()
      .map(({ instrqty }) => instrqty)
      .sort(),
  ).toEqual([100, 200, 300]);
  await new Promise((later) => setTimeout(later, SAME_PRESS));

  await choose(path);
  await until('the rows', async () => (await ready.count()) === 3);
  await order.click();
  await dialog('汇总提示').waitFor();
  await agree();
  await dialog('重复提示').getByText('其中3行与今日已有的指令相同').waitFor();
  await main.keyboard.press('Escape');
  await until('the answer', async () => (await rows().filter({ hasText: '今日已有相同的指令' }).count()) === 3);
  expect(placed()).toHaveLength(3);
  rmSync(folder, { recursive: true });
});
