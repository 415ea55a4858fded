/*
 * Takes the templates that a test firm offers, fills them with rows as a user would, and follows
 * those rows through the import into the firm's instructions. A test opens a window, fetches a
 * template by name, builds a desk that connects the import to the window's cache and order calls,
 * reads the rows, and sends them. Faults are checked before or after sending, by row state and
 * message. The firm, its books and its manual clock are shared by the tests, so each takes the
 * number of instructions before sending and looks at what was added after it.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  createRepoCalc,
  formatDate,
  IMPORT_STATE,
  type ImportDescription,
  ImportRows,
  ManualClock,
  PB_LBM,
  systemClock,
  textOf,
} from '@ob/trade';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Sheet } from '../../../../base/workers/common/sheets';
import { readSheets } from '../../../../base/workers/node/sheets';
import { agreementBusinesses } from '../../agreements/common/businesses';
import { isContractOf } from '../../agreements/common/contracts';
import { refusalOf } from '../../agreements/common/operation';
import type { AlgoSelection } from '../../rules/common/order-form';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import {
  type AgreedRepoDesk,
  agreedRepoImport,
  declaredRepo,
  pledgeColumns,
  repoColumns,
  repoRequest,
  sendRepo,
} from '../common/agreed-repos';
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

const clock = new ManualClock(Date.now());
let firm: TestFirm;
let folder: string;
// The folder must exist before a template is fetched, as the download is written into it.
beforeAll(async () => {
  firm = await startFirm(clock);
  folder = mkdtempSync(join(tmpdir(), 'templates-'));
});
afterAll(async () => {
  rmSync(folder, { recursive: true });
  await firm.stop();
});
type Window = Awaited<ReturnType<TestFirm['open']>>;

/** The template that the firm has under a name. */
async function templateOf({ line }: Window, name: string) {
  // The firm lists its files over the window's line. The one with the wanted name is downloaded
  // and parsed from disk, by the same reader that a user's file would pass through in these tests.
  const { data } = await line.api.callLBMAsync(PB_LBM.QUERY_STATIC_FILE_INFO, {});
  const file = data.flat().find(({ resource_name }) => resource_name === name);
  // Each call overwrites the same file, so the sheets of one template have to be awaited before
  // another is asked for.
  const path = join(folder, 'template.xlsx');
  writeFileSync(path, new Uint8Array(await (await fetch(textOf(file?.['resource_path']))).arrayBuffer()));
  return readSheets({ path });
}

/**
 * These are the captions a template should carry, in column order: the header where a column has
 * one, else its label. Built columns have no place in the file.
 */
const captionsOf = (columns: ImportDescription['columns']) =>
  columns.filter(({ isBuilt }) => !isBuilt).map(({ header, label }) => header ?? label);

/** The template as a user fills it in. What the firm is asked about the rows is answered then. */
async function readInto(rows: ImportRows, template: Sheet, lines: readonly (readonly string[])[]): Promise<ImportRows> {
  // Cells belong to headers by position, and a line that stops early is filled up with empty
  // texts. The order of the cells in the tests below therefore follows the template.
  const texts = lines.map((line) => Object.fromEntries(template.headers.map((header, at) => [header, line[at] ?? ''])));
  rows.read([{ ...template, rows: texts }]);
  // Reading returns while some rows may still be asking the firm. Their states can be judged once
  // none is left in that state.
  await vi.waitFor(() => expect(rows.rows.filter((row) => row[IMPORT_STATE] === 'asking')).toEqual([]));
  return rows;
}

/**
 * Builds the desk for ordinary instructions. Without an algorithm, selectStore stays undefined and
 * the rows go as plain instructions; with one, its stored settings accompany the request.
 */
const ordinaryDesk = (
  { cache, rules }: Window,
  {
    algorithm,
    selectStore = algorithm?.selectStore,
  }: { algorithm?: AlgoSelection; selectStore?: object | undefined } = {},
): OrdinaryDesk => {
  // The order function refers to the desk that contains it. That works because it runs when rows
  // are sent, after the constant has been assigned.
  const desk: OrdinaryDesk = {
    ...{ cache, rules: rules.instrImport, algorithm: () => algorithm, isTrader: () => true },
    // A number that matches no asset gives undefined, which the import reports as an account that
    // does not exist or may not be used.
    account: (number) => cache.getAsset().find(({ exfundacct }) => exfundacct === number),
    loadQuotes: async () => {},
    order: (rows, heard) =>
      sendImported(
        { clock: systemClock, heard, send: (request) => rules.instrImport.instrOrderMulti(request) },
        rows.map((row) => asked(desk, row)),
        (row) => requestOf(rules.instrImport, row, { remark: '导入', algorithm: selectStore }),
      ),
  };
  return desk;
};

// Seven rows cover the ways a row can end: four are booked, one is refused by the firm, and two
// are faulty before anything is sent. The last two carry group number 7.
test('a filled template reaches the books row by row, and what went out once never goes again', async () => {
  const window = await firm.open();
  const desk = ordinaryDesk(window);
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
  // Reads the rows anew at each call, so the same function shows the states before and after
  // sending.
  const told = () => rows.rows.map((row) => [row[IMPORT_STATE], row['importResult']]);
  // These two faults are found while reading. The row for 600013 is not among them: its refusal
  // comes when it is sent.
  expect(told().slice(3, 5)).toEqual([
    ['faulty', '无法识别价格类型“对方九档”'],
    ['faulty', '资金账号 9999 不存在，或您不能用它导入指令'],
  ]);

  const { instrs } = firm.practice.exchange;
  const before = instrs.size;
  await rows.send([]);
  // A refused row does not hold up those after it, and faulty rows keep their state because they
  // are not sent.
  expect(told().map(([state]) => state)).toEqual(['done', 'done', 'refused', 'faulty', 'faulty', 'done', 'done']);
  // The quantities all differ, so sorting by them gives a fixed order whatever the order of
  // arrival.
  const booked = [...instrs.values()]
    .slice(before)
    .sort((one, other) => Number(one['instrqty']) - Number(other['instrqty']));
  // The code typed as 1 is booked as 000001, since a spreadsheet cell may lose leading zeros. The
  // rows of group 7 get instrtype 2 and keep their number, while the single one gets 1.
  expect(booked).toMatchObject([
    { stkcode: '600000', instrqty: 100, instrtype: '1', instrsource: 'I', investstrategy: '导入' },
    { stkcode: '000001', instrqty: 200, pricemode: '3', pricetype: 'A' },
    { stkcode: '600002', instrqty: 500, instrtype: '2', local_group_no: '7' },
    { stkcode: '600003', instrqty: 600, instrtype: '2', local_group_no: '7' },
  ]);
  // Four of seven rows were booked. A second send leaves the count at before + 4, so neither the
  // done rows nor the refused one add an instruction.
  await rows.send([]);
  expect(instrs.size).toBe(before + 4);
  window.line.close();
});

test('market orders say their kind and the worst price that they take', async () => {
  const window = await firm.open();
  const [template] = await templateOf(window, '指令导入模板');
  // The market decides the code: 000001 for 深市, 600000 otherwise. The further cells are price
  // type, price and quantity.
  const at = (market: string, ...more: string[]) => [
    ...['8810010001', market, market === '深市' ? '000001' : '600000', '买入', '市价', ...more],
  ];
  // The first two rows pass. The third is the second without its price of 90 and is faulty for
  // that, whereas the first passes with no price. The fourth names no price type, and its message
  // lists the ones allowed.
  const rows = await readInto(new ImportRows(ordinaryImport(ordinaryDesk(window))), template!, [
    at('深市', '对手方最优', '', '100'),
    at('沪市', '五档即成剩撤', '90', '200'),
    at('沪市', '五档即成剩撤', '', '100'),
    at('深市', '', '', '100'),
  ]);
  const { instrs } = firm.practice.exchange;
  const before = instrs.size;
  await rows.send([]);
  expect(rows.rows.map((row) => [row[IMPORT_STATE], row['importResult']])).toEqual([
    ['done', ''],
    ['done', ''],
    ['faulty', '市价交易需填入保护价格，请确认核实'],
    ['faulty', '市价指令的价格类型须为五档即成剩撤、即成剩撤、对手方最优、本方最优、全额成或撤'],
  ]);
  const booked = [...instrs.values()].slice(before).sort((one, other) => one.instrqty - other.instrqty);
  expect(booked).toMatchObject([
    { pricemode: '1', pricetype: 'a', instrqty: 100 },
    { pricemode: '1', pricetype: 'f', instrqty: 200 },
  ]);
  window.line.close();
});

test('an algorithm gets the rows that it trades at its own kind of price, and the others go without it', async () => {
  const window = await firm.open();
  const [template] = await templateOf(window, '指令导入模板');
  // The day comes from the firm's clock, so the algorithm's start and end fall on the day that the
  // firm is in.
  const day = formatDate('yyyyMMdd', new Date(clock.now()));
  const value = { strategy_id: '3001', TimeStart: `${day}-00:00:01`, TimeEnd: `${day}-23:59:59` };
  // Imitates an algorithm as it was left chosen beside the import. The price mode is the variable
  // part: with 4 the rows are read as 任意价, with 2 as 限价.
  const left = (priceMode: string): AlgoSelection => ({
    ...{ selectType: 'QXAlgo', isQXAlgo: true },
    selectStore: {
      ...{ type: 'QXAlgo', algoType: '3001', currentAlgoName: 'KF VWAP', priceMode, orderName: 'paramvalue' },
      value: { ...value, hidden: ['hidden', 'strategy_id'] },
    },
  });
  const of = (code: string, ...more: string[]) => ['8810010001', '沪市', code, '买入', ...more];
  // The bond 175301 stands here twice. Alone, in row 3, it can fall back to an ordinary
  // instruction. In group 7, as row 5, it is faulty, and row 4 is held back with it although
  // nothing is wrong with row 4 itself.
  const lines = [
    of('600000', '限价', '', '25', '100'),
    of('600001', '市价', '', '', '200'),
    of('175301', '限价', '', '100', '300'),
    of('600002', '跟盘价', '对方一档', '', '400', '7'),
    of('175301', '限价', '', '100', '500', '7'),
  ];
  const read = (algorithm: AlgoSelection) =>
    readInto(new ImportRows(ordinaryImport(ordinaryDesk(window, { algorithm }))), template!, lines);
  const rows = await read(left('4'));
  // The row number in the group's message counts lines of data from 1, without the header: the
  // faulty bond at index 4 is called row 5.
  expect(rows.rows.map((row) => [row['instrtype'], row['modetext'], row['typetext'], row['importResult']])).toEqual([
    ['KF VWAP', '任意价', '', ''],
    ['KF VWAP', '任意价', '', ''],
    ['单券', '限价', '', 'KF VWAP算法暂不支持可转债之外的其他债券，按普通指令下达'],
    ['KF VWAP', '任意价', '', '同组的第 5 行有误，整组不下达'],
    ['KF VWAP', '限价', '', 'KF VWAP算法暂不支持可转债之外的其他债券'],
  ]);
  const { instrs } = firm.practice.exchange;
  const before = instrs.size;
  await rows.send([]);
  // Only the quantities 100, 200 and 300 are booked, as the group of 400 and 500 stays behind. The
  // bond among them has kept its limit price of 100 and carries the ordinary subtype.
  const booked = [...instrs.values()].slice(before).sort((one, other) => one.instrqty - other.instrqty);
  expect(booked).toMatchObject([
    { stkcode: '600000', instrsubtype: 'a', pricemode: '4', strategy_id: 3001 },
    { stkcode: '600001', instrsubtype: 'a', pricemode: '4', strategy_id: 3001 },
    { stkcode: '175301', instrsubtype: '1', pricemode: '2', instrprice: 100 },
  ]);
  // one that keeps to a limit has to be told it
  const limited = await read(left('2'));
  // The same lines are read again under a limit. The first has a price of 25 and passes; the
  // second has none, and its message offers both ways out.
  expect(limited.rows.slice(0, 2).map((row) => [row['modetext'], row['importResult']])).toEqual([
    ['限价', ''],
    ['限价', '算法按限价执行，须填写指令价格，或改为任意价执行'],
  ]);
  window.line.close();
});

// Shows that an import can object in two ways: a faulty row cannot go, while a ready row may still
// carry a message that the user should see first.
test('bonds are declared on the platform of their exchange, and what a declaration lacks is told before', async () => {
  const window = await firm.open();
  const { cache, bond, line } = window;
  const investors = new Map([['WI001', '03']]);
  // Units and investors are answered with nothing here, and the investor type comes from the small
  // map above; an unknown investor has an empty type.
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
  // Fills the cells the rows have in common. What follows W001 is the investor, one more cell, and
  // then the agreed number, so the last argument is the number under test.
  const row = (market: string, code: string, side: string, ...more: string[]) => [
    ...['1', '8810010001', market, code, side, '协商成交', '', '100', '100000', '', 'W001', ...more],
  ];
  // Rows 1 and 2 are complete for their exchanges, with agreed numbers of 3 and 8 digits. Rows 3
  // and 4 spoil just that number. The last three break a code, a side and, through the replacement
  // at index 6, the mark for merged declaration.
  const rows = await readInto(new ImportRows(fixedIncomeImport(desk)), template!, [
    row('沪市', '175301', '债券买入', '', '', '123'),
    row('深市', '148301', '债券买入', 'WI001', '', '12345678'),
    row('沪市', '175301', '债券买入', '', '', '12'),
    row('深市', '148301', '债券买入', 'WI001', '', ''),
    row('沪市', '600000', '债券买入', '', '', '123'),
    row('沪市', '175301', '买进', '', '', '123'),
    row('沪市', '175301', '债券买入', '', '', '123').with(6, 'Y'),
  ]);
  // A wrong or absent agreed number leaves the row ready with a message, but a cell that cannot be
  // recognised makes it faulty.
  expect(rows.rows.map((one) => [one[IMPORT_STATE], one['importResult']])).toEqual([
    ['ready', ''],
    ['ready', ''],
    ['ready', '固收约定编号必须填3位'],
    ['ready', '申报信息未录入约定编号信息，请确认'],
    ['faulty', '债券代码不存在'],
    ['faulty', '无法识别买卖方向“买进”'],
    ['faulty', '无法识别是否合并申报“Y”'],
  ]);
  // The same message is available for chosen rows, so it can be shown before they are sent.
  expect(declarationTips(desk, rows.rows.slice(2, 3))).toBe('固收约定编号必须填3位');
  // Fields added to a declared row after reading, here a serial number, have to survive into the
  // JSON text of the request.
  const checked = { ...declaredRow(rows.rows[0]!), serialNum: 'S1', pellmarStatus: '2' };
  expect(textOf(declarationOf(desk, checked, {}).datas[0]!['ori_paramvalue'])).toContain('"serialNum":"S1"');
  const { instrs } = firm.practice.exchange;
  const before = instrs.size;
  // Naming two rows sends just those. An empty choice would also include the ready rows that carry
  // a message.
  await rows.send(rows.rows.slice(0, 2));
  expect(rows.rows.slice(0, 2).map((one) => [one[IMPORT_STATE], one['importResult']])).toEqual([
    ['done', ''],
    ['done', ''],
  ]);
  // A price cell of 100 and an amount cell of 100000 become 1000 units in the books.
  expect([...instrs.values()].slice(before)).toMatchObject([
    { stkcode: '175301', instrqty: 1000, instrprice: 100 },
    { stkcode: '148301', instrqty: 1000 },
  ]);
  line.close();
});

test('agreed repos begin with what the second sheet pledges for them, and contracts that are due are found by their number', async () => {
  const window = await firm.open();
  const { cache, bond, line } = window;
  const calendar = { min: 0, max: 0 };
  const today = formatDate('yyyyMMdd', new Date(clock.now()));
  const calc = createRepoCalc({ cache, calendar: () => calendar, today: () => today });
  const desk: AgreedRepoDesk = {
    ...{ cache, bond, deskOf: (contract) => ({ contract, calc, calendar, today, unit: '张' }) },
    account: (number) => cache.getAsset().find(({ exfundacct }) => exfundacct === number),
    order: (rows, heard) =>
      sendImported(
        { clock: systemClock, heard, send: ({ datas = [] }) => sendRepo(datas[0]!) },
        rows.map(declaredRepo),
        (row) => repoRequest(row, {}),
      ),
  };
  const [repos, pledges] = await templateOf(window, '新沪深协议回购指令导入模板');
  expect([repos!.headers, pledges!.headers]).toEqual([captionsOf(repoColumns), captionsOf(pledgeColumns)]);
  // The first Shanghai operation is the one used to find a contract that is due; its refusal rules
  // decide, so the test does not repeat them.
  const [purchase] = agreementBusinesses.sh_repurchase.operations;
  const days = { today: () => today, settledOn: (day: string) => calc.getSettleDate(day) };
  // Searches the cache at each call, because the contracts may arrive some time after the window
  // has opened. The wait below calls it until one is found.
  const dueToday = () =>
    [...cache.getBuybackContract().values()].find(
      (row) =>
        isContractOf('sh_repurchase', row) && Number(row['projectid']) === 1002 && !refusalOf(purchase!, row, days),
    )!;
  await vi.waitFor(() => expect(dueToday()).toBeDefined(), 5000);
  const due = dueToday();
  const sheetOf = (sheet: Sheet, lines: readonly (readonly string[])[]): Sheet => ({
    ...sheet,
    rows: lines.map((texts) => Object.fromEntries(sheet.headers.map((header, at) => [header, texts[at] ?? '']))),
  });
  // Begins a line for a new repo: rate 0.025, no amount, 7 days. With the amount left empty it is
  // not compared with the pledges.
  const first = (no: string, kind: string, ...more: string[]) => [
    ...[no, '8810020001', kind, '正回购', '0.025', '', '7', 'W001', '远山资产', '9001', ...more],
  ];
  const rows = new ImportRows(agreedRepoImport(desk));
  // Rows 3 and 4 name the same contract, which can be bought back today but not ended early from
  // the other side. Row 5 has no line with its serial on the second sheet.
  rows.read([
    sheetOf(repos!, [
      first('1', '成交申报'),
      first('2', '初始申报', 'WI001'),
      ['3', '8810020001', '到期购回', '逆回购', '', '', '', '', '', '', '', textOf(due['trdmatchid'])],
      ['4', '8810020001', '提前终止', '正回购', '', '', '', '', '', '', '', textOf(due['trdmatchid'])],
      first('5', '成交申报'),
    ]),
    sheetOf(pledges!, [
      ['1', '175301', '沪市', '入质', '1000', '80000'],
      ['1', '175302', '沪市', '入质', '500', '40000'],
      ['2', '148301', '深市', '入质', '1000', '80000', '非限售流通'],
    ]),
  ]);
  const told = () => rows.rows.map((row) => [row[IMPORT_STATE], row['importResult']]);
  // The rate is also kept as a percentage with three decimals: 0.025 gives 2.500.
  expect(rows.rows[0]).toMatchObject({ percent: '2.500' });
  const faults = [
    ['faulty', `合约 ${textOf(due['trdmatchid'])} 的状态、到期日或方向不支持提前终止`],
    ['faulty', '没有对应的质押券信息'],
  ];
  expect(told()).toEqual([...Array.from({ length: 3 }, () => ['ready', '']), ...faults]);
  const { instrs } = firm.practice.exchange;
  const before = instrs.size;
  // The two faulty rows stay as they were while the three ready ones go. The first is booked with
  // 1000 + 500 = 1500 pledged units under the common code.
  await rows.send([]);
  expect(told()).toEqual([...Array.from({ length: 3 }, () => ['done', '']), ...faults]);
  // several bonds go under a common code, and what is bought back is so for both sides
  expect([...instrs.values()].slice(before)).toMatchObject([
    { stkcode: '888888', instrqty: 1500, bsflag: '0b', instrprice: 0.025 },
    { stkcode: '148301', instrqty: 1000, bsflag: '0b', instrprice: 0.025 },
    { stkcode: due['stkcode'], bsflag: '0i' },
  ]);

  // what would go out otherwise than written stays, and says why
  const change = agreementBusinesses.sz_repurchase.operations.find(({ name }) => name === 'pledgeChange')!;
  const changed = [...cache.getBuybackContract().values()].find(
    (row) => isContractOf('sz_repurchase', row) && Number(row['projectid']) === 1002 && !refusalOf(change, row, days),
  );
  // Fills a line for a change of pledge. Seven blanks lead up to the contract number at index 11,
  // followed by the type of renewal and the type of change.
  const about = (no: string, type: string, renewal: string) => [
    ...[
      no,
      '8810020001',
      '质押券变更',
      '正回购',
      '',
      '',
      '',
      '',
      '',
      '',
      '',
      textOf(changed?.['trdmatchid']),
      renewal,
      type,
    ],
  ];
  // Reading again replaces the earlier rows. Each repo here breaks one rule: a serial used twice,
  // an amount of 90000 against pledges of 80000, unknown words, or the wrong count of bonds going
  // in and out.
  rows.read([
    sheetOf(repos!, [
      first('1', '成交申报'),
      first('1', '成交申报'),
      first('2', '成交申报').with(5, '90000'),
      about('3', '换入', ''),
      about('4', '换入换出', ''),
      about('5', '仅换入', '新对手'),
      about('6', '仅换入', ''),
      first('7', '成交申报'),
    ]),
    sheetOf(pledges!, [
      ['1', '175301', '沪市', '入质', '1000', '80000'],
      ['2', '175301', '沪市', '入质', '1000', '80000'],
      ['4', '148301', '深市', '入质', '1000', '80000'],
      ['6', '148301', '深市', '入质', '1000', '80000'],
      ['6', '148302', '深市', '入质', '1000', '80000'],
      ['7', '175301', '沪市', '质出', '1000', '80000'],
    ]),
  ]);
  // Both holders of a repeated serial are faulty, not just the later one. An unknown word is
  // reported ahead of the missing pledges, as rows 3 and 5 have none. The last fault lies on the
  // second sheet, so it gives the line there, counted from 1.
  expect(told()).toEqual(
    [
      '外部序号 1 重复',
      '外部序号 1 重复',
      '指令金额与质押券的成交金额之和 80000 不符',
      '无法识别变更类型“换入”',
      '该质押券变更须有1只入质、1只出质的质押券，文件中为1只、0只',
      '无法识别续做类型“新对手”',
      '该质押券变更须有1只入质、0只出质的质押券，文件中为2只、0只',
      '质押券第 6 行：无法识别质押方向“质出”',
    ].map((fault) => ['faulty', fault]),
  );
  line.close();
});
