/*
 * Checks that each listed template, its import and the explanation beside it agree on the columns.
 * A test downloads the template from the firm, writes one full line under the header of each
 * sheet, saves and reads the file, and expects the same texts back from rows that are ready. The
 * descriptions are then counted against the columns. The import specs use the window of a shared
 * test firm, while their order functions do nothing, so no instruction leaves here.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { read, utils, write } from '@e965/xlsx';
import {
  IMPORT_STATE,
  type ImportDescription,
  ImportRows,
  ManualClock,
  PB_LBM,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { readSheets } from '../../../../base/workers/node/sheets';
import { calendar, repoCalc, startAgreementFirm, today, window } from '../../agreements/node/agreements.testing';
import { memberImport } from '../../baskets/common/basket-templates';
import { conditionImport, conditionTips } from '../../conditions/common/condition-import';
import { repoTips } from '../common/agreed-repo-tips';
import { agreedRepoImport } from '../common/agreed-repos';
import { fixedIncomeImport } from '../common/fixed-income';
import { fixedIncomeTips } from '../common/fixed-income-tips';
import { ordinaryImport } from '../common/ordinary';
import { ordinaryTips } from '../common/ordinary-tips';

// Every template that the terminal offers is filled in as a user does, in all its columns, and loaded again.

startAgreementFirm();
let folder: string;
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'templates-'));
});
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * Stands in for sending and for saving the basket. The tests end at the state ready.
 */
const order = async () => [];
const account = (number: string) => window.cache.getAsset().find(({ exfundacct }) => exfundacct === number);

/**
 * The specs are functions because the test table is built while tests are collected, before the
 * setup hooks have run. The window is first read when a test calls its spec.
 */
const ordinary = () =>
  ordinaryImport({
    ...{ cache: window.cache, rules: window.rules.instrImport, algorithm: () => undefined, isTrader: () => true },
    ...{ account, loadQuotes: async () => {}, order },
  });
const fixedIncome = () =>
  fixedIncomeImport({
    ...{ cache: window.cache, bond: window.bond, units: async () => new Map(), loadInvestors: async () => {} },
    ...{ account, investorType: () => '', order },
  });
/**
 * Takes the flag first and gives back the function that the table needs, so the templates with and
 * without the number column can share one definition.
 */
const repos = (hasNumbers: boolean) => () =>
  agreedRepoImport({
    ...{ cache: window.cache, bond: window.bond, hasNumbers: () => hasNumbers, account, order },
    deskOf: (contract) => ({ contract, calc: repoCalc(), calendar, today: today(), unit: '张' }),
  });
const conditions = () =>
  conditionImport({
    ...{ cache: window.cache, clock: new ManualClock(), account: (id) => window.cache.asset(id) },
    ...{
      isAllowed: () => true,
      isFreeUser: () => false,
      nextOperator: () => '',
      chosen: async () => new Set<TradeRow>(),
    },
    manageConditionOrder: async () => ({}),
  });
const basket = () => memberImport({ righttype: () => '1', stock: window.cache.stock.bind(window.cache), save: order });

const repo = ['1', '8810020001', '初始申报', '正回购', '0.025', '80000', '7', 'W001', '远山资产', '9001', 'WI001'];
/**
 * A first declaration refers to no running contract, hence the blank. The cells after it are still
 * filled in, as every column of the template has to be covered.
 */
const ofNoContract = ['', '原对手方', '换入换出', '同意', '1'];
const pledge = ['1', '148301', '深市', '入质', '1000', '80000', '非限售流通'];
const bond = ['1', '8810010001', '沪市', '175301', '债券买入', '协商成交', '否', '100', '100000', '多边净额'];

// The lines match the sheets by position: a repo template has its pledges second. The last entry
// holds the tips, and the basket has none.
test.each<[name: string, spec: () => ImportDescription, lines: string[][], columns: unknown[]]>([
  [
    ...([ordinaryTips.templateName, ordinary] as const),
    [['8810010001', '深市', '000001', '买入', '跟盘价', '对方一档', '25.1', '100', '7', '七']],
    [ordinaryTips],
  ],
  [
    ...([fixedIncomeTips.templateName, fixedIncome] as const),
    [[...bond, 'W001', 'WI001', '9001', '123', '备注']],
    [fixedIncomeTips],
  ],
  [repoTips(true).templateName, repos(true), [[...repo, ...ofNoContract, '12', '备注'], pledge], [repoTips(true)]],
  [repoTips(false).templateName, repos(false), [[...repo, ...ofNoContract, '备注'], pledge], [repoTips(false)]],
  [
    ...([conditionTips.templateName, conditions] as const),
    [['1001', '1', '000001SZ', '0B', '3', 'M', '1', '0.5', '1', '100', '93000-150000', 'LAST(000001SZ)>=1', '1', '']],
    [conditionTips],
  ],
  ['篮子导入模板', basket, [['深市', '000001', '100', '10', '1000']], []],
])('%s', async (name, specOf, lines, [tips]) => {
  const { data } = await window.line.api.callLBMAsync(PB_LBM.QUERY_STATIC_FILE_INFO, {});
  const file = data.flat().find(({ resource_name }) => resource_name === name);
  // The cellNF option keeps the number formats of the cells, so they are still known when the
  // workbook is written again.
  const book = read(await (await fetch(textOf(file?.['resource_path']))).arrayBuffer(), { cellNF: true });
  for (const [at, line] of lines.entries()) {
    const sheet = book.Sheets[book.SheetNames[at]!]!;
    // A column added to or removed from the template fails here, before a misplaced cell can cause
    // a less obvious fault further down.
    expect(utils.sheet_to_json<string[]>(sheet, { header: 1 })[0]).toHaveLength(line.length);
    // Starting at A2 puts the line directly under the header and leaves the header untouched.
    utils.sheet_add_aoa(sheet, [line], { origin: 'A2' });
  }
  const path = join(folder, 'filled.xlsx');
  writeFileSync(path, write(book, { type: 'buffer', bookType: 'xlsx' }));

  const rows = new ImportRows(specOf());
  rows.read(await readSheets({ path }));
  await vi.waitFor(() => expect(rows.rows[0]?.[IMPORT_STATE]).not.toBe('asking'));
  // Rows of a second sheet are kept under details. Templates with one sheet are cut to the main
  // rows, so an empty details list is not compared.
  const loaded = [rows.rows, rows.details.rows].slice(0, lines.length);
  // The texts have to come back exactly as typed, including the leading zeros of 000001 and the
  // form of 0.025.
  expect(loaded.map((sheet) => sheet.map((row) => Object.values(rows.textsOf(row))))).toEqual(
    lines.map((line) => [line]),
  );
  expect(loaded.flat().map((row) => [row[IMPORT_STATE], row['importResult']])).toEqual(lines.map(() => ['ready', '']));
  // what stands beside the template tells of each of its columns
  const told = (tips as { configs: { data: TradeRow[] }[] } | undefined)?.configs;
  // Counts the fields that have a meaning, sheet by sheet. A column with an empty description
  // lowers the count and fails. For the basket, without tips, the lengths of the lines take the
  // place of the counts.
  expect(
    told?.map(({ data: fields }) => fields.filter(({ 字段说明 }) => 字段说明).length) ?? lines.map((l) => l.length),
  ).toEqual(lines.map((line) => line.length));
});
