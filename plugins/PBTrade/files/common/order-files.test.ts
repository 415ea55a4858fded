/*
 * Checks how dropped order files become orders and result lines, mostly by handing small literal
 * texts to pure functions. The cases follow a file's path: its name is recognised and sorted, its
 * text is split into rows, rows that are doubtful or already sent are held back, cancels are
 * validated, and results are written out as lines. Expected messages and lines are compared
 * literally, since users and other programs read them. Only the last case depends on time, and it
 * moves a manual clock itself.
 */
import { ManualClock } from '@ob/trade';
import { describe, expect, it } from 'vitest';
import { BufferQueue } from './buffer-queue';
import { validateCancelRow } from './cancel-file';
import { endOf, parseOrderCsv } from './order-csv';
import { findOrderFiles, kindOf, nameWithMoment, takenFileOf, takenName, taskKinds } from './order-kinds';
import { readRawOrders } from './order-reading';
import { resultLines } from './result-lines';
import type { RowContext } from './row-context';

describe('names', () => {
  it('finds order files by their names, instructions first, of each kind the greatest number first', () => {
    // Numbers are compared as BigInt: as text "2" would come before "10", and twenty digits are
    // more than a plain number holds exactly. `.instr_3.csv` has to drop out too, because what
    // stands before its underscore is ".instr", which is no kind.
    const names = ['instr_2.csv', 'cancel_99.csv', 'instr_10.csv', 'instr_20240305093000123456.csv', '.instr_3.csv'];
    const others = ['instr_x.csv', 'instr_4.csv.tmp', 'result_instr.20240305.csv', 'done', 'task_new_1.csv'];
    expect(
      findOrderFiles([
        ...names,
        ...others,
        takenName({ name: 'instr_9.csv', moment: '1'.repeat(17), order: 3, owner: '0123abcd' }),
      ]),
    ).toEqual([
      ...['instr_20240305093000123456.csv', 'instr_10.csv', 'instr_2.csv'].map((name) => ({
        name,
        kind: kindOf('instr'),
      })),
      { name: 'cancel_99.csv', kind: kindOf('cancel') },
    ]);
  });

  it('finds changes of tasks in their order, so that of two that wait the later one holds', () => {
    // Stamps of tasks are compared as text. Only `task_modify` runs upwards; the other kinds put
    // the greatest first.
    const names = ['task_modify.2.csv', 'task_new.1.csv', 'task_modify.1.csv', 'task_new.2.csv'];
    const found = findOrderFiles(names, taskKinds).map(({ name }) => name);
    expect(found).toEqual(['task_new.2.csv', 'task_new.1.csv', 'task_modify.1.csv', 'task_modify.2.csv']);
  });

  it('gives a taken file its own name back', () => {
    // The name has underscores and a space of its own. It still comes back whole, because the
    // fields before it have fixed forms and the rest belongs to the name.
    const file = { name: 'instr_1_组合 甲.csv', moment: '20240305093000123', order: 12, owner: '0123abcd' };
    expect(takenFileOf(takenName(file))).toEqual(file);
    expect(takenFileOf(file.name)).toBeUndefined();
    expect(nameWithMoment(file.name, file.moment)).toBe('instr_1_组合 甲.20240305093000123.csv');
  });
});

it('splits at every comma outside of tabs, keeps double quotes, and counts lines as the file does', () => {
  const text = 'a,b,c\r\n"1,2",\tx,y\t\r\n\r\n,\t,\t\n1,2,3,4';
  expect(parseOrderCsv(text).lines.map(({ line, row }) => [line, ...Object.values(row)])).toEqual([
    [2, '"1', '2"', 'x,y'],
    [4, '', ',', ''],
    [5, '1', '2', '3'],
  ]);
  // A tab without a partner encloses nothing and stays in the value.
  expect(parseOrderCsv('a,b\n\tx,1').lines[0]?.row).toEqual({ a: '\tx', b: '1' });
});

// Without a line break at its end, a last row with a value for each column is "open" and one with
// fewer is "cut". The long text is exactly 4,096 bytes and counts as "cut" although both its
// columns are filled.
it.each([
  ['a,b\n1,2\n', 'whole'],
  ['a,b\n1,2', 'open'],
  ['a,b\n1', 'cut'],
  [`a,b\n1,${'2'.repeat(4090)}`, 'cut'],
  ['a,b\n', 'cut'],
  ['', 'cut'],
])('tells by the end of a text whether its writer is done %#', (text, end) => {
  expect(endOf(Buffer.from(text))).toBe(end);
});

it('makes no order of a last row that lacks columns which all others have', () => {
  const read = (rows: string) => readRawOrders(kindOf('instr'), `local_report_no,qty,algo_type\n${rows}`);
  // `b,2` could be the beginning of a longer quantity, as the row before it goes on to a third
  // column. The text passed on is rebuilt without it.
  expect(read('a,1,\nb,2')).toMatchObject({
    found: { effective: 1, invalid: 1, minModeData: ['local_report_no,qty,algo_type\na,1,\n'] },
    faults: [{ message: '第3行：内容不完整，本行未发送' }],
  });
  // If the other rows stop after `qty` as well, a short last row is complete.
  expect([read('a,1\nb,2'), read('a,1\nb,2\n'), read('a,1,\nb,2,')].map((one) => one?.found.effective)).toEqual([
    2, 2, 2,
  ]);
});

it('orders no 200 where 200,000 were meant', () => {
  const read = (rows: string) => readRawOrders(kindOf('instr'), `local_report_no,qty\n${rows}`);
  // The first row has three values for two columns, so 200 can't be trusted as its quantity. An
  // empty value too many, as in `b,2,`, does no harm.
  expect(read('a,200,000\nb,2,\n')).toMatchObject({
    found: { effective: 1, invalid: 1, minModeData: ['local_report_no,qty\nb,2,\n'] },
    faults: [{ message: expect.stringMatching(/^第2行：.*逗号.*未发送/) }],
  });
  // where columns behind it are empty, or have no name
  const lines = [
    ['local_report_no,qty,price,remark', 'a,200,000,,'],
    ['local_report_no,qty,', 'a,1,200,'],
    ['local_report_no,qty,price', 'a,100,120.50,'],
    ['local_report_no,qty,', 'a,100,急'],
  ];
  // "000" and "200" could be the rest of a number written with a thousands comma, even where they
  // land in a column. "120.50" and "急" couldn't, so those rows go out.
  const sent = lines.map((text) => readRawOrders(kindOf('instr'), `${text.join('\n')}\n`)?.found.effective);
  expect(sent).toEqual([0, 0, 1, 1]);
});

it('takes no file that names a quantity twice', () => {
  expect(readRawOrders(kindOf('instr'), 'local_report_no,qty,qty,,\na,100,200,,\n')).toBeUndefined();
  // Repeated headings are harmless if they are empty or a remark.
  for (const text of ['local_report_no,qty,,\na,100,,\n', 'local_report_no,备注,qty,备注\na,急,100,\n']) {
    expect(readRawOrders(kindOf('instr'), text)?.found.effective).toBe(1);
  }
});

/**
 * Each account fails at a different step: 1 passes, 2 isn't scanned, 3 is scanned but may not
 * cancel, and 9 isn't the user's at all.
 */
const context: RowContext = {
  ...{
    uname: '王经理',
    combids: new Map([
      ['1', ''],
      ['2', ''],
      ['3', ''],
    ]),
    isAutoScan: true,
    algoComp: [],
  },
  ...{ autoScanProjectIds: new Set(['1', '3']), permitCancelProjectIds: new Set(['1']), today: '20240305' },
};

it.each([
  [{}, ''],
  [{ local_cancel_no: '' }, '第2行：本地撤单编号为空'],
  [{ local_cancel_no: 'x'.repeat(256) }, `第2行：本地撤单编号${'x'.repeat(256)}超过限制长度255字符`],
  [{ local_cancel_no: 'a\tb' }, '第2行：本地撤单编号a\tb不符合要求'],
  [{ group_flag: undefined, local_no: '' }, '第2行：批量处理标记为空'],
  [{ group_flag: '2' }, '第2行：批量标识“2”不合法，0单笔；1批量'],
  [{ local_no: '' }, '第2行：本地报单组编号为空'],
  [{ projectid: '' }, '第2行：资产单元编号为空'],
  [{ projectid: '9' }, "第2行：资产单元“9”不在用户“王经理”的产品操作范围内'"],
  [{ projectid: '2' }, "第2行：资产单元“2”不能进行自动扫描'"],
  [{ projectid: '3' }, '第2行：资产单元“3”不具备文件单撤单权限'],
])('says what is wrong with a cancel %#', (change, message) => {
  // `change` is spread last, so even an explicit `undefined` replaces the valid value.
  const row = { local_cancel_no: 'c1', group_flag: '0', local_no: 'a1', projectid: '1', ...change };
  expect(validateCancelRow(row, 2, context)).toBe(message);
});

it('writes results in the columns of their file, and no value can begin another one', () => {
  const keys = ['result', 'remark', 'local_cancel_no', 'errlevel', 'projectid', 'cancel_filename'];
  const line = (...row: unknown[]) => resultLines(kindOf('cancel'), { keys, rows: [row] })[0]?.line;
  // A level of 500 replaces the code `E_X`, while 300 is below 400 and becomes 999. The results 0
  // and 200 stand whatever their level. A line break of two characters becomes one "，".
  expect([
    line(0, 'a,b\r\nc', 'c1', '', '1', 'cancel_1.csv'),
    line('E_X', '', 'c,1', 500, 1, 'f'),
    line('E_X', '', 'c1', 300, 1, 'f'),
    line(200, '', 'c1', 500, 1, 'f'),
  ]).toEqual(['cancel_1.csv,c1,1,0,a，b，c', 'f,c，1,1,500,', 'f,c1,1,999,', 'f,c1,1,200,']);
  const named = { keys: ['instr_filename', 'result'], rows: [['{"name":"instr_1.csv","startTime":"1"}', '0']] };
  expect(resultLines(kindOf('instr'), named)[0]?.line).toBe('instr_1.csv,,,,,,,0,');
});

it('leaves out of a raw text what went out today, and refuses a number that is used for something else', () => {
  const read = (rows: string, sent?: ReadonlyMap<string, string>) =>
    readRawOrders(kindOf('instr'), `local_report_no,qty\n${rows}`, sent);
  const first = read('a,1\nb,2\na,3\n');
  expect(first?.found).toMatchObject({ effective: 2, invalid: 1, minModeData: ['local_report_no,qty\na,1\nb,2\n'] });
  // Per number, the values of the row that went out, so that the same row can be told from another
  // use of its number.
  const sent = new Map([
    ['a', '["a","1"]'],
    ['b', '["b","2"]'],
  ]);
  // `a,1` is the same row again and is left out without a fault; `b,5` differs from what was sent
  // and is refused. Its fault is named "b\n3", apart from the earlier "b".
  const again = read('a,1\nb,5\nc,6\n', sent);
  expect(again?.found).toMatchObject({ effective: 1, invalid: 1, minModeData: ['local_report_no,qty\nc,6\n'] });
  expect(again?.faults.map(({ no, message }) => [no, message])).toEqual([
    ['b\n3', '第3行：本地编号“b”今日已使用，本行未发送'],
  ]);
  // With no row left there is no text at all, not one with just a heading.
  expect(read('a,1\nb,2\n', sent)?.found).toMatchObject({ sum: 0, minModeData: [] });
});

it('hands on at once when nothing waits, and in turn however many follow', () => {
  const clock = new ManualClock();
  const batches: [number, number[]][] = [];
  const queue = new BufferQueue<number>(clock, (items) => batches.push([clock.passed(), items]));
  queue.count = 2;
  for (let item = 0; item < 6; item++) {
    queue.add([item]);
    clock.advance(40);
  }
  clock.advance(1000);
  queue.add([6]);
  // Item 0 goes at once. Items 1 and 2, added at 40 and 80, wait until 100. Item 6 comes after a
  // long pause and goes at once again, at 240 + 1000.
  expect(batches).toEqual([
    [0, [0]],
    [100, [1, 2]],
    [200, [3, 4]],
    [300, [5]],
    [1240, [6]],
  ]);
});
