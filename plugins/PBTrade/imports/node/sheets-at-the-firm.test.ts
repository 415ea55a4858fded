import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { IMPORT_STATE, type ImportDescription, ImportRows, ManualClock, PB_LBM, systemClock, textOf } from '@ob/trade';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Sheet } from '../../../../base/workers/common/sheets';
import { readSheets } from '../../../../base/workers/node/sheets';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import {
  declarationOf,
  declarationTips,
  declaredRow,
  type FixedIncomeDesk,
  fixedIncomeColumns,
  fixedIncomeImport,
  sendDeclared,
} from '../common/fixed-income';
import { asked, type OrdinaryDesk, ordinaryColumns, ordinaryImport, requestOf } from '../common/ordinary';
import { sendImported } from '../common/send-imported';

// Sheets as users fill them in, from the firm's template to its books.

let firm: TestFirm;
let folder: string;
beforeAll(async () => {
  firm = await startFirm(new ManualClock(Date.now()));
  folder = mkdtempSync(join(tmpdir(), 'templates-'));
});
afterAll(async () => {
  rmSync(folder, { recursive: true });
  await firm.stop();
});
type Window = Awaited<ReturnType<TestFirm['open']>>;

/** The template that the firm has under a name. */
async function templateOf({ line }: Window, name: string) {
  const { data } = await line.api.callLBMAsync(PB_LBM.QUERY_STATIC_FILE_INFO, {});
  const file = data.flat().find(({ resource_name }) => resource_name === name);
  const path = join(folder, 'template.xlsx');
  writeFileSync(path, new Uint8Array(await (await fetch(textOf(file?.['resource_path']))).arrayBuffer()));
  return readSheets({ path });
}

const captionsOf = (columns: ImportDescription['columns']) =>
  columns.filter(({ isBuilt }) => !isBuilt).map(({ header, label }) => header ?? label);

/** The template as a user fills it in. What the firm is asked about the rows is answered then. */
async function readInto(rows: ImportRows, template: Sheet, lines: readonly (readonly string[])[]): Promise<ImportRows> {
  const texts = lines.map((line) => Object.fromEntries(template.headers.map((header, at) => [header, line[at] ?? ''])));
  rows.read([{ ...template, rows: texts }]);
  await vi.waitFor(() => expect(rows.rows.filter((row) => row[IMPORT_STATE] === 'asking')).toEqual([]));
  return rows;
}

test('a filled template reaches the books row by row, and what went out once never goes again', async () => {
  const window = await firm.open();
  const { cache, rules } = window;
  const desk: OrdinaryDesk = {
    ...{ cache, rules: rules.instrImport, algorithm: () => undefined, isTrader: () => true },
    account: (number) => cache.getAsset().find(({ exfundacct }) => exfundacct === number),
    loadQuotes: async () => {},
    order: (rows, heard) =>
      sendImported(
        { clock: systemClock, heard, send: (request) => rules.instrImport.instrOrderMulti(request) },
        rows.map((row) => asked(desk, row)),
        (row) => requestOf(rules.instrImport, row, { remark: '导入' }),
      ),
  };
  const [template] = await templateOf(window, '指令导入模板');
  expect(template!.headers).toEqual(captionsOf(ordinaryColumns));
  const lines = [
    ['8810010001', '沪市', '600000', '买入', '限价', '', String(firm.securities.get('1:600000')!['closeprice']), '100'],
    ['8810010001', '深市', '1', '买入', '跟盘价', '对方一档', '', '200'],
    ['8810010001', '沪市', '600013', '买入', '跟盘价', '对方一档', '', '300'],
    ['8810010001', '沪市', '600001', '买入', '跟盘价', '对方九档', '', '400'],
    ['9999', '沪市', '600001', '买入', '跟盘价', '对方一档', '', '400'],
    ['8810010001', '沪市', '600002', '买入', '跟盘价', '对方一档', '', '500', '7', '七'],
    ['8810010001', '沪市', '600003', '买入', '跟盘价', '对方一档', '', '600', '7', '七'],
  ];
  const rows = await readInto(new ImportRows(ordinaryImport(desk)), template!, lines);
  const told = () => rows.rows.map((row) => [row[IMPORT_STATE], row['importResult']]);
  expect(told().slice(3, 5)).toEqual([
    ['faulty', '无法识别价格类型“对方九档”'],
    ['faulty', '资金账号 9999 不存在，或您不能用它导入指令'],
  ]);

  const { instrs } = firm.practice.exchange;
  const before = instrs.size;
  await rows.send([]);
  expect(told().map(([state]) => state)).toEqual(['done', 'done', 'refused', 'faulty', 'faulty', 'done', 'done']);
  const booked = [...instrs.values()]
    .slice(before)
    .sort((one, other) => Number(one['instrqty']) - Number(other['instrqty']));
  expect(booked).toMatchObject([
    { stkcode: '600000', instrqty: 100, instrtype: '1', instrsource: 'I', investstrategy: '导入' },
    { stkcode: '000001', instrqty: 200, pricemode: '3', pricetype: 'A' },
    { stkcode: '600002', instrqty: 500, instrtype: '2', local_group_no: '7' },
    { stkcode: '600003', instrqty: 600, instrtype: '2', local_group_no: '7' },
  ]);
  await rows.send([]);
  expect(instrs.size).toBe(before + 4);
  window.line.close();
});

test('bonds are declared on the platform of their exchange, and what a declaration lacks is told before', async () => {
  const window = await firm.open();
  const { cache, bond, line } = window;
  const investors = new Map([['WI001', '03']]);
  const desk: FixedIncomeDesk = {
    ...{ cache, bond, units: async () => new Map(), loadInvestors: async () => {} },
    account: (number) => cache.getAsset().find(({ exfundacct }) => exfundacct === number),
    investorType: (investor) => investors.get(investor) ?? '',
    order: (rows, heard) =>
      sendImported(
        { clock: systemClock, heard, send: ({ datas = [] }) => sendDeclared(desk, datas[0]!) },
        rows.map(declaredRow),
        (row) => declarationOf(desk, row, {}),
      ),
  };
  const [template] = await templateOf(window, '固收指令导入模板');
  expect(template!.headers).toEqual(captionsOf(fixedIncomeColumns));
  const row = (market: string, code: string, side: string, ...more: string[]) => [
    ...['1', '8810010001', market, code, side, '协商成交', '', '100', '100000', '', 'W001', ...more],
  ];
  const rows = await readInto(new ImportRows(fixedIncomeImport(desk)), template!, [
    row('沪市', '175301', '债券买入', '', '', '123'),
    row('深市', '148301', '债券买入', 'WI001', '', '12345678'),
    row('沪市', '175301', '债券买入', '', '', '12'),
    row('深市', '148301', '债券买入', 'WI001', '', ''),
    row('沪市', '600000', '债券买入', '', '', '123'),
    row('沪市', '175301', '买进', '', '', '123'),
  ]);
  expect(rows.rows.map((one) => [one[IMPORT_STATE], one['importResult']])).toEqual([
    ['ready', ''],
    ['ready', ''],
    ['ready', '固收约定编号必须填3位'],
    ['ready', '申报信息未录入约定编号信息，请确认'],
    ['faulty', '债券代码不存在'],
    ['faulty', '无法识别买卖方向“买进”'],
  ]);
  expect(declarationTips(desk, rows.rows.slice(2, 3))).toBe('固收约定编号必须填3位');
  const { instrs } = firm.practice.exchange;
  const before = instrs.size;
  await rows.send(rows.rows.slice(0, 2));
  expect(rows.rows.slice(0, 2).map((one) => [one[IMPORT_STATE], one['importResult']])).toEqual([
    ['done', ''],
    ['done', ''],
  ]);
  expect([...instrs.values()].slice(before)).toMatchObject([
    { stkcode: '175301', instrqty: 1000, instrprice: 100 },
    { stkcode: '148301', instrqty: 1000 },
  ]);
  line.close();
});
