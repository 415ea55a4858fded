/*
 * Drives FileWriter against a real temporary folder. The helper turns plain sheets into the
 * messages a page would send, queues them in an Incoming and lets a writer consume them. The cases
 * then read the results back with a spreadsheet library, a text decoder and an unzip helper, so
 * they check the bytes on disk and not the writer's inner state. All cases share the folder
 * variable, which is filled before each case and whose folder is deleted after it, so a case can
 * compare the whole listing of the folder.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { read, utils } from '@e965/xlsx';
import iconv from 'iconv-lite';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { unzip } from '../../core/node/archive';
import type { Cell, ExportOrder, SettledFile, SheetLooks, ToWriter } from '../common/export-file';
import { FileWriter } from './file-writer';
import { Incoming } from './incoming';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'export-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

type Sheet = Partial<SheetLooks> & { rows: Cell[][] };

async function write(files: Record<string, Sheet[]>, order: Partial<ExportOrder> = {}): Promise<SettledFile[]> {
  const incoming = new Incoming(() => {});
  // The header row and the rest go as two messages, so row numbers have to carry on across
  // batches. The reported total leaves out the header: four rows count as 3.
  const messages = Object.entries(files).flatMap(([name, sheets]): ToWriter[] => [
    { k: 'file', name },
    ...sheets.flatMap(({ rows, ...looks }, at): ToWriter[] => [
      { k: 'sheet', looks: { name: `sheet${at + 1}`, headerLines: [0], ...looks } },
      { k: 'rows', rows: rows.slice(0, 1) },
      { k: 'rows', rows: rows.slice(1) },
      { k: 'sheetEnd', totalData: rows.length - 1 },
    ]),
    { k: 'fileEnd' },
  ]);
  // Without the closing "end", files() would wait for one more message and write() would never
  // settle.
  for (const message of [...messages, { k: 'end' } as const]) incoming.add(message);
  const settled: SettledFile[] = [];
  const writer = new FileWriter({ folder, fileType: 'xlsx', ...order });
  await writer.write(incoming.files(), (file) => settled.push(file));
  return settled;
}

const names = () => readdirSync(folder).sort();
const sheetsOf = (name: string) => read(readFileSync(join(folder, name)), { cellStyles: true });

/**
 * Each value strains one rule: text that looks like a formula, a leading space, quotes, a line
 * feed, text that looks like an XML escape, a control character, and a zero beside empty cells.
 */
const rows: Cell[][] = [
  ['证券代码', '数量', '备注'],
  ['000001', 1200, '=1+1'],
  ['600000', -3.5, ' <a> & "b"\n_x0041_\u0001'],
  ['', 0, ''],
];

it('writes workbooks whose cells are read as they were', async () => {
  const second = { name: '第二张', rows: [['甲', ''], ['乙']], merges: [{ s: { r: 0, c: 0 }, e: { r: 0, c: 1 } }] };
  const settled = await write({ 今日委托: [{ rows, widths: [20] }, second] });
  // The first sheet reports 3 rows and the second 1, and a file's total is the sum over its
  // sheets.
  expect(settled).toEqual([{ fullPath: join(folder, '今日委托.xlsx'), totalData: 4 }]);
  expect(names()).toEqual(['今日委托.xlsx']);
  const { Sheets, SheetNames } = sheetsOf('今日委托.xlsx');
  expect(SheetNames).toEqual(['sheet1', '第二张']);
  const cells = utils.sheet_to_json(Sheets['sheet1']!, { header: 1, defval: '' });
  expect(cells.slice(0, 2)).toEqual(rows.slice(0, 2));
  // The control character has no place in XML and is dropped, while _x0041_ comes back as typed
  // because its underscore was escaped.
  expect(cells[2]).toEqual(['600000', -3.5, ' <a> & "b"\n_x0041_']);
  expect(Sheets['sheet1']?.['C2']).toMatchObject({ t: 's', v: '=1+1' });
  expect(Sheets['sheet1']?.['C2'].f).toBeUndefined();
  expect(Sheets['sheet1']?.['A1'].s).toMatchObject({ fgColor: { rgb: 'FAF7F0' } });
  expect(Sheets['第二张']?.['!merges']).toEqual(second.merges);
});

it('writes text tables that spreadsheets neither misread nor run', async () => {
  await write({ 表: [{ rows: [...rows, ['-12', '+8.5%', '@SUM(1)']] }] }, { fileType: 'csv' });
  const text = iconv.decode(readFileSync(join(folder, '表.csv')), 'gbk');
  // Only two lines are compared because the next row has a line feed inside its quotes. The text
  // =1+1 gets an apostrophe in front but no quotes, as it holds no comma, quote or line break.
  expect(text.split('\r\n').slice(0, 2)).toEqual(['证券代码,数量,备注', "000001,1200,'=1+1"]);
  expect(text).toContain('" <a> & ""b""\n');
  // Signed numbers and percentages keep their form; the apostrophe is for text that starts like a
  // formula without being a number.
  expect(text).toContain("-12,+8.5%,'@SUM(1)");
});

it('packs all files into one archive', async () => {
  const settled = await write({ '股票/期权': [{ rows }], '..': [{ rows }] }, { zipName: '../全部' });
  // With a zipName the outcome is told once for the archive, with 3 + 3 rows. The slash turns into
  // a dash, so the name cannot lead out of the folder.
  expect(settled).toEqual([{ fullPath: join(folder, '..-全部.zip'), totalData: 6 }]);
  expect(names()).toEqual(['..-全部.zip']);
  await unzip(join(folder, '..-全部.zip'), join(folder, 'out'));
  // The name ".." loses its trailing dots, is then empty and falls back to 导出.
  expect(readdirSync(join(folder, 'out')).sort()).toEqual(['导出.xlsx', '股票-期权.xlsx'].sort());
});

it('leaves no half of a file, says what is in the way, and writes the others', async () => {
  // A folder in the place of the target lets the temporary file be written in full and makes only
  // the final rename fail.
  mkdirSync(join(folder, '甲.xlsx'));
  const settled = await write({ 甲: [{ rows }], 乙: [{ rows }] });
  expect(settled).toEqual([
    { fullPath: join(folder, '甲.xlsx'), totalData: 0, errmsg: '已有同名的文件夹' },
    { fullPath: join(folder, '乙.xlsx'), totalData: 3 },
  ]);
  expect(names()).toEqual(['乙.xlsx', '甲.xlsx'].sort());

  // and one that is cancelled leaves nothing
  const incoming = new Incoming(() => {});
  const writer = new FileWriter({ folder, fileType: 'xlsx' });
  const writing = writer.write(incoming.files(), () => {});
  incoming.add({ k: 'file', name: '丙' });
  incoming.add({ k: 'sheet', looks: { name: '丙', headerLines: [] } });
  // No rows have been sent yet, so the writer is now held in the middle of a sheet with its
  // temporary file already on disk.
  await expect.poll(() => names().some((name) => name.includes('丙') && name.endsWith('.part'))).toBe(true);
  writer.abandon();
  expect(names()).toHaveLength(2);
  // Abandoning removes the file but does not stop the reading, so the remaining messages must
  // still arrive or the next await would hang.
  for (const message of [{ k: 'sheetEnd', totalData: 0 }, { k: 'fileEnd' }, { k: 'end' }] as const)
    incoming.add(message);
  await writing;
  expect(existsSync(join(folder, '丙.xlsx'))).toBe(false);
});
