/*
 * Drops order and cancel files into a folder and compares the lines of the result file, the
 * monitor's list of files and the instructions in the practice firm's books. One firm and one
 * manual clock serve all tests, so the books keep what earlier tests have sent, and each test
 * needs numbers of its own. The folder is new for each test; begin opens a window on it and leaves
 * the cleanup in opened. Faults put into the firm disturb its answers, to show that results still
 * come and nothing is booked twice.
 */
import { closeSync, openSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { FoProgressStatus, fileModeType, formatDate, ManualClock, PB_LBM } from '@ob/trade';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import type { Fault } from '../../../../practice/common/faults';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { UNKNOWN_RESULT } from '../common/row-results';
import { openFiles } from './file-window.testing';
import { instrHeading, OrderFolder } from './order-folder.testing';

// From a file in the folder to the firm's books, and back to the result file. Nothing is in the books twice.

const clock = new ManualClock(Date.now());
let firm: TestFirm;
let folder: OrderFolder;
const opened: (() => unknown)[] = [];
beforeAll(async () => {
  firm = await startFirm(clock);
});
afterAll(() => firm.stop());
beforeEach(() => {
  folder = new OrderFolder();
});
afterEach(async () => {
  firm.practice.faults.clear();
  // Runs from the last entry to the first: begin adds the line before files.end, so the monitor
  // ends while its line is still open, and the folder goes when nobody reads it.
  while (opened.length) await opened.pop()!();
  folder.remove();
});

const begin = async (wanted: Partial<Parameters<typeof openFiles>[2]> = {}) => {
  const window = await firm.open();
  const files = await openFiles(window, folder, { clock, ...wanted });
  opened.push(() => window.line.close(), files.end);
  return files;
};

const heading = `${instrHeading},local_group_no,local_group_name`;
const cancelHeading = 'local_cancel_no,group_flag,local_no,projectid';
const fileOf = (first: string, ...lines: string[]) => [first, ...lines, ''].join('\n');
/** Buys within the day's limits, and rests in the market. */
function buy(no: string, code = '600000', group = '', projectid = '1001'): string {
  // 92 percent of the close, rounded up to the cent: a close of 10.01 gives 920.92, then 921, then
  // 9.21.
  const price = Math.ceil(Number(firm.securities.get(`1:${code}`)!['closeprice']) * 92) / 100;
  return `${projectid},${no},1,${code},0B,2,,${price},100,${group},${group && '一篮子'}`;
}

/**
 * Counts on through all runs of test.each: they share one test body and one set of books, where
 * fixed numbers would meet those of the run before.
 */
let last = 0;
const newNumbers = (count: number) => Array.from({ length: count }, () => `N${++last}`);

/** What the books have of these numbers, each as often as it is there. */
const booked = (...nos: string[]) =>
  [...firm.practice.exchange.instrs.values()].filter((row) => nos.includes(String(row['local_report_no'])));
/**
 * Keeps repeats and the order of the books, so comparing it with a list of numbers also shows that
 * none was booked twice.
 */
const numbersOf = (...nos: string[]) => booked(...nos).map((row) => row['local_report_no']);
/** Lines of the day's result file by their numbers, with what became of them. */
function results(kind: 'instr' | 'cancel'): Record<string, string> {
  const name = folder.names().find((one) => one.startsWith(`result_${kind}`));
  const lines = name ? folder.read(name).split(/\r?\n/).slice(1) : [];
  const told = lines.map((line) => {
    const cells = line.split(',');
    // The line "instr_1.csv,,,A1,…,1001,0," has A1 in cell 3, and its last two cells give "0,". A
    // plain comma in a reason would shift them; the reasons expected here have full-width ones.
    const no = cells[kind === 'instr' ? 3 : 1]!;
    return [no, cells.slice(-2).join()] as const;
  });
  // a second line of one row would be lost in a record
  expect(told.map(([no]) => no)).toEqual([...new Set(told.map(([no]) => no))]);
  return Object.fromEntries(told);
}

test('each row of a file becomes an instruction or a reason, and each has its line in the result file', async () => {
  const { until, files, log } = await begin();
  const rows = [buy('A1'), buy('A2', '600013'), buy('A3', '600002', '7'), buy('A4', '600003', '7')];
  folder.drop('instr_1.csv', fileOf(heading, ...rows));
  await until(() => expect(Object.keys(results('instr'))).toHaveLength(4));
  await until(() => expect(files()[0]?.progressStatus).toBe(FoProgressStatus.complete));
  const refusal = '风控禁止：600013在公司黑名单中，禁止交易';
  expect(results('instr')).toEqual({ A1: '0,', A2: `999,${refusal}`, A3: '0,', A4: '0,' });
  expect(files()).toMatchObject([{ sum: 4, successNum: 3, failNum: 1, remark: refusal }]);
  expect(log.at(-1)).toBe(
    `报单 instr_1.csv文件 指令处理完成，成功数量3条，失败数量1条。具体结果如下：|第3行：${refusal}`,
  );
  const [a1, a3, a4] = booked('A1', 'A3', 'A4');
  expect([a1, a3, a4]).toMatchObject([
    { instrsource: 'F', instrtype: '1' },
    { instrtype: '2', local_group_no: '7', stkcode: '600002' },
    { instrtype: '2', local_group_no: '7', stkcode: '600003' },
  ]);
  // One instruction number for both rows shows that group 7 was booked as one basket.
  expect(a3!.instrsno).toBe(a4!.instrsno);
  const [, line] = folder.read(folder.names().at(-1)!).split(/\r?\n/);
  expect(line).toBe(`instr_1.csv,,,A1,${a1!.instrsno},${a1!.instrsno}_0_600000SS,1001,0,`);
});

test('cancels take back what files have brought, one instruction or a whole basket', async () => {
  const { until, files } = await begin();
  folder.drop('instr_2.csv', fileOf(heading, buy('B1'), buy('B2', '600002', 'B'), buy('B3', '600003', 'B')));
  // Dropped without waiting for the orders: both files name 1001:B1 and 1001:B, and by that
  // FileTurns keeps the cancel behind them. The flag 1 in C2 makes B a group, so B2 and B3 go
  // together.
  folder.drop('cancel_2.csv', fileOf(cancelHeading, 'C1,0,B1,1001', 'C2,1,B,1001', 'C3,0,none,1001'));
  await until(() => expect(Object.keys(results('cancel'))).toHaveLength(3));
  expect(results('cancel')).toEqual({ C1: '0,', C2: '0,', C3: '999,未找到本地编号为none的最新指令，未撤单' });
  expect(booked('B1', 'B2', 'B3').map(({ instrstkstatus }) => instrstkstatus)).toEqual(['3', '3', '3']);
  await until(() => expect(files().map(({ successNum }) => successNum)).toEqual([3, 2]));
});

test('the cancel of an order that had a comma in its quantity takes back no earlier one of its number', async () => {
  const { until } = await begin();
  folder.drop('instr_10.csv', fileOf(heading, buy('Q1')));
  await until(() => expect(results('instr')).toEqual({ Q1: '0,' }));
  // The added cell makes the row one too long, as a quantity of 100,000 would, and it is refused.
  // From then on Q1 stands for this row and no more for the order in the books, so the cancel
  // finds nothing.
  folder.drop('instr_11.csv', fileOf(heading, `${buy('Q1')},000`));
  await until(() => expect(folder.read(folder.names().at(-1)!)).toContain('逗号'));
  folder.drop('cancel_10.csv', fileOf(cancelHeading, 'Q2,0,Q1,1001'));
  await until(() => expect(results('cancel')).toEqual({ Q2: '999,未找到本地编号为Q1的最新指令，未撤单' }));
});

test('the cancel of a group takes back all of it, also where its file was read before its last rows were written', async () => {
  const { until } = await begin();
  // The file stays open between the two writes, as with a program that is still writing, so its
  // first row is read and booked alone.
  const file = openSync(join(folder.path, 'instr_9.csv'), 'a');
  writeSync(file, fileOf(heading, buy('P1', '600000', 'P')));
  await until(() => expect(results('instr')).toEqual({ P1: '0,' }));
  // The first argument is just the first line, so here a row takes the place of the heading and
  // the file gets no second one.
  writeSync(file, fileOf(buy('P2', '600002', 'P'), buy('P3', '600003', 'P')));
  closeSync(file);
  await until(() => expect(results('instr')).toEqual({ P1: '0,', P2: '0,', P3: '0,' }));
  folder.drop('cancel_9.csv', fileOf(cancelHeading, 'P4,1,P,1001'));
  await until(() => expect(results('cancel')).toEqual({ P4: '0,' }));
  expect(booked('P1', 'P2', 'P3').map(({ instrstkstatus }) => instrstkstatus)).toEqual(['3', '3', '3']);
});

const { INSTR_ORDER_MULTI, INSTR_ORDER_MULTI_MIN, INSTR_ORDER_CANCEL_MULTI_MIN } = PB_LBM;

test.each<[string, Omit<Fault, 'funcid'>]>([
  ['comes late', { kind: 'late', ms: 500 }],
  ['comes twice', { kind: 'twice' }],
  ['never comes', { kind: 'lose' }],
])('an instruction whose answer %s gets what the records show, and goes out once', async (_name, fault) => {
  const { until } = await begin();
  firm.practice.faults.add({ ...fault, funcid: INSTR_ORDER_MULTI });
  const nos = newNumbers(2);
  folder.drop('instr_3.csv', fileOf(heading, ...nos.map((no) => buy(no))));
  // With a lost answer the rows are booked all the same, and only the records can tell their
  // results.
  await until(() => expect(results('instr')).toEqual(Object.fromEntries(nos.map((no) => [no, '0,']))));
  expect(numbersOf(...nos)).toEqual(nos);
});

test('what a terminal has left gets its results from the next one, and is never sent again', async () => {
  // Not automatic, so both files wait in the list, and the test can have instr_5 sent and instr_4
  // not.
  const first = await begin({ isAutomatic: false });
  folder.drop('instr_4.csv', fileOf(heading, buy('E1'), buy('E2')));
  await first.until(() => expect(first.files()).toHaveLength(1));
  folder.drop('instr_5.csv', fileOf(heading, buy('E3'), buy('E4', '600013'), buy('E5')));
  await first.until(() => expect(first.files()).toHaveLength(2));
  firm.practice.faults.add({ kind: 'lose', funcid: INSTR_ORDER_MULTI, times: 3 });
  const kid = first.files().find(({ name }) => name === 'instr_5.csv')!.kid;
  expect(first.monitor.doFoMonitorExec(new Set([kid]))).toBe(true);
  // The books show that the orders have arrived while their answers are lost. Only then may the
  // terminal end, or no row would be left in doubt.
  await first.until(() => expect(numbersOf('E3', 'E5')).toEqual(['E3', 'E5']));
  await first.end();

  // The new terminal leaves the rows of instr_5 open until its records are current. Those of
  // instr_4 were not sent, and it needs no records to say so.
  let isCurrent = false;
  const { until, files, warn } = await begin({ isCurrent: () => isCurrent });
  await until(() => expect(results('instr')).toEqual({ E1: '999,终端已退出，未下达', E2: '999,终端已退出，未下达' }));
  const told = () => Object.fromEntries(files().map(({ name, remark }) => [name, remark]));
  expect(told()).toEqual({
    'instr_4.csv': '【2】条未处理指令因退出登录归入失败数量内',
    'instr_5.csv': '【3】条未处理指令因退出登录需在指令明细中确认是否处理完成',
  });
  isCurrent = true;
  // E3 and E5 are found in the records. E4 was refused and stands in none, so its result stays
  // unknown, and it is the one row that the remark counts.
  await until(() => expect(results('instr')).toMatchObject({ E3: '0,', E4: `999,${UNKNOWN_RESULT}`, E5: '0,' }));
  await until(() => expect(told()['instr_5.csv']).toMatch(/^【1】条.*999 系统处理异常/));
  await until(() => expect(warn).toHaveBeenCalledTimes(1));
  expect(numbersOf('E1', 'E2', 'E3', 'E4', 'E5')).toEqual(['E3', 'E5']);
});

const FAST = { mode: fileModeType.speedMode } as const;

test.each<[string, Omit<Fault, 'funcid'> | undefined]>([
  ['in all its parts', undefined],
  ['twice', { kind: 'twice' }],
  ['without one part', { kind: 'lose', part: 2 }],
])('a text that the firm answers %s gets a result for each row', async (_name, fault) => {
  const { until, files } = await begin(FAST);
  if (fault) firm.practice.faults.add({ ...fault, funcid: INSTR_ORDER_MULTI_MIN });
  const nos = newNumbers(4);
  const rows = nos.map((no, at) => buy(no, at === 3 ? '600013' : '600000'));
  folder.drop('instr_6.csv', fileOf(heading, ...rows));
  await until(() => expect(Object.keys(results('instr'))).toHaveLength(4));
  // a refusal that was lost with its part stands in no record
  const why = fault?.kind === 'lose' ? expect.stringMatching(/^999,/) : '999,风控禁止：600013在公司黑名单中，禁止交易';
  expect(results('instr')).toEqual(Object.fromEntries(nos.map((no, at) => [no, at === 3 ? why : '0,'])));
  // The first three are booked in each case: a lost or doubled part changes the answer, not what
  // the firm has done.
  expect(numbersOf(...nos)).toEqual(nos.slice(0, 3));
  // one that failed stays in the list
  await until(() => expect(files().map(({ progressStatus }) => progressStatus)).toEqual(['2']));
});

test('a text that is refused as a whole gets one line, and cancels in texts find their rows', async () => {
  const { until, files } = await begin(FAST);
  firm.practice.faults.add({ kind: 'refuse', funcid: INSTR_ORDER_MULTI_MIN, text: '系统忙，请稍后' });
  folder.drop('instr_7.csv', fileOf(heading, buy('G1'), buy('G2')));
  // Refused as a whole, the text has one line without a number, so it stands under the empty key.
  // That line stays in the day's file, and the check of G3 to G5 therefore allows other keys.
  await until(() => expect(results('instr')).toEqual({ '': '999,系统忙，请稍后' }));
  folder.drop('instr_8.csv', fileOf(heading, buy('G3'), buy('G4', '600002', 'G'), buy('G5', '600003', 'G')));
  await until(() => expect(results('instr')).toMatchObject({ G3: '0,', G4: '0,', G5: '0,' }));
  firm.practice.faults.add({ kind: 'lose', funcid: INSTR_ORDER_CANCEL_MULTI_MIN, part: 1 });
  folder.drop('cancel_8.csv', fileOf(cancelHeading, 'H1,0,G3,1001', 'H2,1,G,1001', 'H3,0,none,1001'));
  await until(() => expect(results('cancel')).toMatchObject({ H1: '0,', H2: '0,', H3: /^999/ }), 30_000);
  // instr_8 has left the list, as all its rows succeeded; the other two hold rows that failed.
  expect(files().map(({ name }) => name)).toEqual(['instr_7.csv', 'cancel_8.csv']);
}, 40_000);

test('what is added to the one file of the day goes out as it comes, each row once', async () => {
  const { until, files } = await begin({ mode: fileModeType.singleFileMode });
  const name = `instr_${formatDate('yyyyMMdd', new Date())}.csv`;
  folder.drop(name, fileOf(heading, buy('J1'), buy('J2')));
  await until(() => expect(results('instr')).toEqual({ J1: '0,', J2: '0,' }));
  // The file is given again with its first two rows unchanged, so only J3 may go out.
  folder.drop(name, fileOf(heading, buy('J1'), buy('J2'), buy('J3')));
  await until(() => expect(results('instr')).toMatchObject({ J3: '0,' }));
  expect([numbersOf('J1', 'J2', 'J3'), files()]).toEqual([['J1', 'J2', 'J3'], []]);
});
