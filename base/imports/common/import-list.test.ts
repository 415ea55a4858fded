/*
 * Runs imports from sheet to result: `read` takes in the rows, the checks set their state, `send`
 * passes the open ones to a scripted answer, and the tests compare the texts of the list's result
 * column. `openRows` ties an `ImportRows` to a grid and the list for that. `sent` and `answer` are
 * shared by the tests, so their order matters: the first counts on an empty `sent`, and later ones
 * that use it empty it themselves.
 */
import { expect, it } from 'vitest';
import type { TradeRow } from '../../core/common/trade/row';
import { GridData } from '../../ui/common/grid/row-store';
import { importList } from './import-list';
import { countSending, DETAILS, type ImportDescription, ImportRows } from './import-rows';

/**
 * The first line gives the keys of all the others, and a cell that a short line lacks becomes ''.
 * With captions alone there are no rows.
 */
const sheet = (...lines: string[][]) => {
  const [headers = [], ...rows] = lines;
  return {
    name: '',
    headers,
    rows: rows.map((line) => Object.fromEntries(headers.map((header, at) => [header, line[at] ?? '']))),
  };
};
const sent: unknown[][] = [];
/**
 * Looked up at each send, so a test can change it between two sends of the same rows. An answer
 * that names no row leaves it unknown.
 */
let answer: (rows: readonly TradeRow[]) => ReturnType<ImportDescription['send']> = async () => [];
const spec: ImportDescription = {
  name: 'test',
  columns: [
    { label: '代码', title: 'stkcode', header: '证券代码', isRequired: true },
    { label: '数量', title: 'qty', isRequired: true },
    { label: '备注', title: 'remark' },
  ],
  checks: [
    ({ qty }) => (Number(qty) > 0 ? '' : '数量须大于 0'),
    (row, all) => (all.some((other) => other !== row && other['stkcode'] === row['stkcode']) ? '代码重复' : ''),
  ],
  send(rows) {
    sent.push(rows.map((row) => row['stkcode']));
    return answer(rows);
  },
};

const openRows = (own: ImportDescription = spec) => {
  const rows = new ImportRows(own);
  const shown = new GridData();
  // Until a target is open, changes to the rows reach no grid, and `results` would have nothing to
  // show.
  rows.shown.open({ rows: shown, accepts: () => true, tell: () => {} });
  const list = importList(rows);
  return { rows, results: () => shown.map((row: TradeRow) => list.values['importResult']!(row)) };
};

it('tells of each row what is wrong with it or what became of it, and sends none twice while nobody knows', async () => {
  const { rows, results } = openRows();
  // `header` goes before `label`, so a file that says 代码 lacks the column 证券代码.
  expect(() => rows.read([sheet(['代码'], ['600000'])])).toThrow('文件缺少列：证券代码、数量');
  expect(() => rows.read([sheet(['证券代码', '数量'])])).toThrow('导入文件数据为空，请确认');

  const lines = [
    ['000001', '100'],
    ['', '5'],
    ['600000', '-1'],
    ['600004', '7'],
    ['600005', '8'],
    ['600006', '9'],
  ];
  // Seven rows: the last repeats 600006, and the column 别的 is dropped as no description asks for
  // it. An empty required cell is found before any check runs.
  rows.read([sheet(['证券代码', '数量', '别的'], ...lines, ['600006', '9'])]);
  const faults = ['有误：证券代码不能为空', '有误：数量须大于 0'];
  const twice = ['有误：代码重复', '有误：代码重复'];
  expect(results()).toEqual(['待导入', ...faults, '待导入', '待导入', ...twice]);

  // Will hold what settles the `later` of the third row, so the test decides when the late news
  // comes.
  let heard = (_state: string) => {};
  answer = async ([first, second, third]) => [
    { row: first!, state: 'done', reason: '' },
    { row: second!, state: 'refused', reason: '停牌' },
    {
      ...{ row: third!, state: 'unknown', reason: '' },
      later: new Promise((resolve) => {
        heard = (state) => resolve({ row: third!, state, reason: '' });
      }),
    },
  ];
  // Not awaited: `send` marks its rows before it first waits, so 000001, 600004 and 600005 are
  // already under way on the next line.
  const pressed = rows.send([]);
  // while they are under way nothing goes out again, and no file takes their place
  const again = rows.send([]);
  expect(countSending()).toBe(3);
  expect(() => rows.read([sheet(['证券代码', '数量'], ['1', '1'])])).toThrow('上一批仍在处理中');
  // The first row is on its way, so this removes nothing, and seven results are still there below.
  rows.remove(rows.rows.slice(0, 1));
  expect(await again).toEqual([]);
  expect(await pressed).toMatchObject([{ stkcode: '000001' }]);
  expect(countSending()).toBe(0);
  expect(results()).toEqual(['成功', ...faults, '失败：停牌', '结果未知', ...twice]);
  heard('done');
  // Lets the waiting promise callbacks run before the result is looked at.
  await new Promise((resolve) => setImmediate(resolve));
  expect(results()[4]).toBe('成功');

  // only what was refused goes again; who doesn't agree in the end keeps his row
  answer = async (again) => again.map((row) => ({ row, state: 'kept', reason: '已取消' }));
  await rows.send([]);
  expect(sent).toEqual([['000001', '600004', '600005'], ['600004']]);
  expect(results()[3]).toBe('待导入：已取消');
  answer = () => Promise.reject(new Error('断线'));
  await rows.send([]);
  await rows.send([]);
  // The failed send leaves the row unknown, which may not go again. So the second press adds
  // nothing: three sends, not four.
  expect([sent.length, results()[3]]).toEqual([3, '结果未知：断线']);
});

it('looks at rows again when one is mended or removed, and holds those that belong together', async () => {
  const together = (row: TradeRow) => String(row['remark']);
  const { rows, results } = openRows({ ...spec, together, warnings: [({ qty }) => (qty === '7' ? '零股' : '')] });
  const lines = [
    ['1', '7', ''],
    ['1', '8', ''],
    ['2', '0', '甲'],
    ['3', '9', '甲'],
  ];
  rows.read([sheet(['证券代码', '数量', '备注'], ...lines)]);
  // The row with 9 is fine by itself, but shares 甲 with the one whose quantity is 0. An empty
  // remark means no group, so the first two don't hold each other.
  const held = '有误：同组的第 3 行有误，整组不下达';
  expect(results()).toEqual(['有误：代码重复', '有误：代码重复', '有误：数量须大于 0', held]);
  rows.remove([rows.rows[1]!]);
  // After the removal index 1 is the file's third line. Mending its quantity frees the fourth too,
  // and the first, no longer a duplicate, now shows its warning.
  expect(rows.change([rows.rows[1]!], { qty: '5' })).toBe(1);
  expect(results()).toEqual(['待导入：零股', '待导入', '待导入']);
  expect(rows.textsOf(rows.rows[1]!)).toEqual({ stkcode: '2', qty: '5', remark: '甲' });
});

it('asks the firm about rows that pass, and drops what it says of texts that are mended since', async () => {
  const asked: ((faults: ReadonlyMap<unknown, string>) => void)[] = [];
  const ask = () => new Promise<ReadonlyMap<unknown, string>>((resolve) => asked.push(resolve));
  const { rows, results } = openRows({ ...spec, ask });
  rows.read([sheet(['证券代码', '数量'], ['1', '7'], ['2', '8'])]);
  expect(results()).toEqual(['核对中', '核对中']);
  const [first, second] = rows.rows;
  rows.change([first!], { stkcode: '3' });
  // The first answer names both rows by `kid`, which mending keeps. The first row has new texts
  // since, so only the second takes the fault, and the first is asked about once more.
  asked[0]!(new Map([first!, second!].map(({ kid }) => [kid, '黑名单'])));
  await new Promise((resolve) => setImmediate(resolve));
  expect(results()).toEqual(['核对中', '有误：黑名单']);
  for (const tell of asked.slice(1)) tell(new Map());
  await new Promise((resolve) => setImmediate(resolve));
  expect(results()[0]).toBe('待导入');
});

it('reads a second sheet whose rows belong to those of the first, and columns by their place', () => {
  const { rows, results } = openRows({
    ...{ ...spec, columns: [{ label: '序号', title: 'no', place: 1 }], checks: [], sheet: '指令' },
    details: {
      ...{ name: 'parts', label: '质押券', sheet: '质押库', key: 'no' },
      columns: [
        { label: '外部序号', title: 'no' },
        { label: '数量（张）', title: 'qty' },
      ],
      checks: [({ qty }) => (Number(qty) > 0 ? '' : '数量须大于 0')],
    },
  });
  const first = { ...sheet(['甲', '乙'], ['x', '1'], ['x', '2'], ['x', '3']), name: '协议指令' };
  // Quotes and blanks in captions don't count. The part for 9 has no owner, so it holds back no
  // row.
  const second = {
    ...sheet(['"外部 序号"', '数量（张）'], ['1', '5'], ['1', '6'], ['2', '-'], ['9', '1']),
    name: '质押库',
  };
  expect(() => rows.read([first, { ...second, name: '质押券' }])).toThrow('质押库模板表名错误，导入数据为空，请确认');
  rows.read([first, second]);
  expect(rows.rows.map((row) => (row[DETAILS] as unknown[]).length)).toEqual([2, 1, 0]);
  expect(results()).toEqual(['待导入', '有误：质押券第 3 行：数量须大于 0', '待导入']);
  // the last one takes along what it was for, and a row all that belongs to it
  rows.remove([rows.details.rows[2]!]);
  // Row 2 went with its only part. Now row 1 takes its two parts along, which leaves row 3 and the
  // part that belongs to nobody.
  rows.remove([rows.rows[0]!]);
  expect([rows.rows.length, rows.details.rows.length]).toEqual([1, 1]);
});

it('never sends anew what went out because something that belongs to it is mended, nor what was taken from it', async () => {
  const { rows, results } = openRows({
    ...{ ...spec, columns: [{ label: '序号', title: 'no' }], checks: [] },
    // Parts are joined to their rows before this runs, so `parts` follows each removal: '6,7'
    // becomes '7'.
    complete: (row) => ({ parts: (row[DETAILS] as TradeRow[]).map(({ qty }) => qty).join() }),
    details: {
      ...{ name: 'parts', label: '质押券', key: 'no' },
      columns: [
        { label: '序号', title: 'no' },
        { label: '数量', title: 'qty' },
      ],
    },
  });
  rows.read([
    sheet(['序号'], ['1'], ['2'], ['3']),
    sheet(['序号', '数量'], ['1', '5'], ['2', '6'], ['2', '7'], ['3', '8']),
  ]);
  const states = ['done', 'refused', 'unknown'];
  answer = async (open) => open.map((row, at) => ({ row, state: states[at]!, reason: '' }));
  await rows.send([]);
  const [first, second, , last] = rows.details.rows;
  // Both parts are open themselves, but their owners are done and unknown, so neither may be
  // mended.
  expect([rows.change([first!], { qty: '9' }), rows.change([last!], { qty: '9' })]).toEqual([0, 0]);
  rows.remove([second!]);
  expect(results()).toEqual(['成功', '待导入', '结果未知']);
  const again: unknown[] = [];
  answer = async (open) => {
    again.push(...open.map(({ no, parts }) => [no, parts]));
    return [];
  };
  await rows.send([]);
  expect(again).toEqual([['2', '7']]);
});

it('leaves a row alone that is on its way again when news of its first way come late', async () => {
  const late: (() => void)[] = [];
  const { rows, results } = openRows({
    ...spec,
    async send(open, heard) {
      const refused = open.map((row) => ({ row, state: 'refused', reason: '' }));
      late.push(() => heard?.(refused));
      return refused;
    },
  });
  rows.read([sheet(['证券代码', '数量'], ['1', '7'])]);
  await rows.send([]);
  const pressed = rows.send([]);
  // The first send is over, so its news is ignored. Otherwise the row would show as refused in the
  // middle of its second send.
  late[0]!();
  expect(results()).toEqual(['导入中']);
  await pressed;
});

it('sends a group whole or not at all, also when a part of it was chosen', async () => {
  const { rows, results } = openRows({ ...spec, together: ({ remark }) => String(remark) });
  rows.read([sheet(['证券代码', '数量', '备注'], ['1', '7', '甲'], ['2', '8', '甲'], ['3', '9', ''])]);
  sent.length = 0;
  answer = async (open) => open.map((row) => ({ row, state: 'done', reason: '' }));
  await rows.send([rows.rows[0]!, rows.rows[2]!]);
  // Row 2 wasn't chosen, so row 1 is held but stays ready, while row 3 has no group and goes. The
  // next send takes both of 甲.
  expect(results()).toEqual(['待导入：同组的第 2 行未选中或不能下达，整组不下达', '待导入', '成功']);
  await rows.send([]);
  expect(sent).toEqual([['3'], ['1', '2']]);
});

it('holds a part of a group that could go again while nobody knows yet whether the rest does', async () => {
  let end = () => {};
  sent.length = 0;
  const { rows, results } = openRows({
    ...{ ...spec, together: ({ remark }) => String(remark) },
    send(open, heard) {
      const kept = open.map((row) => ({ row, state: 'kept', reason: '' }));
      sent.push(kept);
      // Puts the first row back to ready while the second is still under way, which is the moment
      // the second `send` meets.
      heard?.(kept.slice(0, 1));
      return new Promise((resolve) => {
        end = () => resolve(kept);
      });
    },
  });
  rows.read([sheet(['证券代码', '数量', '备注'], ['1', '7', '甲'], ['2', '8', '甲'])]);
  const first = rows.send([]);
  await rows.send([]);
  expect([sent.length, results()]).toEqual([1, ['待导入：同组的第 2 行未选中或不能下达，整组不下达', '导入中']]);
  end();
  // Once both rows are kept, none is under way, and `countSending` no longer counts this import.
  await first;
});
