import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { utils, write } from '@e965/xlsx';
import iconv from 'iconv-lite';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { readSheets } from './sheets';

let folder: string;
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'sheets-'));
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const put = (name: string, content: Uint8Array | string) => {
  const path = join(folder, name);
  writeFileSync(path, content);
  return path;
};
const headers = ['账户', '代码', '数量', '价格', '日期'];
const row = { 账户: '660128070001234', 代码: '000001', 数量: '1200', 价格: '0.3', 日期: '2026-01-05' };

it.each(['xlsx', 'biff8'] as const)('reads what the cells of a %s file mean', async (bookType) => {
  const sheet = utils.aoa_to_sheet([
    headers,
    [],
    [
      660128070001234,
      { t: 'n', v: 1, z: '000000' },
      { t: 'n', v: 1200, z: '#,##0' },
      0.1 + 0.2,
      { t: 'n', v: 46027, z: 'm/d/yy' },
    ],
  ]);
  const book = utils.book_new();
  utils.book_append_sheet(book, sheet, '指令');
  utils.book_append_sheet(book, utils.aoa_to_sheet([]), '空');
  const path = put(bookType, write(book, { bookType, type: 'buffer' }));
  expect(await readSheets({ path })).toEqual([
    { name: '指令', headers, rows: [row] },
    { name: '空', headers: [], rows: [] },
  ]);
});

it('reads percents as a number, or as people see them', async () => {
  const sheet = utils.aoa_to_sheet([['收益率'], [{ t: 'n', v: 0.07, z: '0.00%' }]]);
  const book = utils.book_new();
  utils.book_append_sheet(book, sheet, '产品');
  const path = put('percents.xlsx', write(book, { bookType: 'xlsx', type: 'buffer' }));
  const read = async (showsPercents: boolean) => (await readSheets({ path, showsPercents }))[0]?.rows;
  expect([await read(false), await read(true)]).toEqual([[{ 收益率: '0.07' }], [{ 收益率: '7%' }]]);
});

it('reads text tables in the encoding that they name, else in the one that was set', async () => {
  const text = `${headers.join()}\r\n660128070001234,000001,1200,0.3,2026-01-05\r\n`;
  for (const content of [iconv.encode(text, 'gbk'), `\ufeff${text}`]) {
    const [sheet] = await readSheets({ path: put('table.csv', content) });
    expect(sheet).toMatchObject({ headers, rows: [row] });
  }
});

it.each([
  ['two columns of one name', '数量,数量\n1,2\n', '两列名为“数量”'],
  ['one share where a thousand were meant', '代码,数量\n600000,100\n600001,1,000\n', '“600001”一行.*逗号'],
  ['the same before an empty column', '代码,数量,价格\n600000,100,\n600001,200,000,\n', '“600001”一行.*逗号'],
])('refuses %s', async (_what, text, fault) => {
  await expect(readSheets({ path: put('wrong.csv', text), encoding: 'utf8' })).rejects.toThrow(new RegExp(fault));
});

it.each([
  ['separated by tabs', '代码\t数量\t价格\n600000\t100\t200\t大\n'],
  ['quoted', '"代码","数量","价格"\n"600000","100","200","大"\n'],
])('takes numbers for two where they are %s, also in front of a column without a caption', async (_what, text) => {
  const [sheet] = await readSheets({ path: put('right.csv', text), encoding: 'utf8' });
  expect(sheet?.rows).toEqual([{ 代码: '600000', 数量: '100', 价格: '200', 第4列: '大' }]);
});

it('takes a long table for what it is without looking through all of it for each row', async () => {
  const rows = Array.from({ length: 50_000 }, (_, at) => `${600000 + at}\t100\t200\t1,${100 + (at % 900)}.50\n`);
  const [sheet] = await readSheets({ path: put('long.csv', `代码\t数量\t价格\n${rows.join('')}`), encoding: 'utf8' });
  expect(sheet?.rows.at(-1)).toEqual({ 代码: '649999', 数量: '100', 价格: '200', 第4列: '1,599.50' });
});
