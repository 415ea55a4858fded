import { expect, it } from 'vitest';
import type { TradeRow } from '../../core/common/trade/row';
import { GridData } from '../../ui/common/grid/row-store';
import { type ImportDescription, ImportRows, importList } from './import-list';

const sheet = (...lines: string[][]) => {
  const [headers = [], ...rows] = lines;
  return {
    name: '',
    headers,
    rows: rows.map((line) => Object.fromEntries(headers.map((header, at) => [header, line[at] ?? '']))),
  };
};
const sent: unknown[][] = [];
let answer: ImportDescription['send'] = async () => [];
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

it('tells of each row what is wrong with it or what became of it, and sends none twice while nobody knows', async () => {
  const rows = new ImportRows(spec);
  const shown = new GridData();
  const list = importList(spec, rows);
  rows.open({ rows: shown, accepts: () => true, tell: () => {} });
  expect(() => rows.read(sheet(['代码'], ['600000']))).toThrow('文件缺少列：证券代码、数量');
  expect(() => rows.read(sheet(['证券代码', '数量']))).toThrow('文件中没有数据');

  const lines = [
    ['000001', '100'],
    ['', '5'],
    ['600000', '-1'],
    ['600004', '7'],
    ['600005', '8'],
    ['600006', '9'],
  ];
  rows.read(sheet(['证券代码', '数量', '别的'], ...lines, ['600006', '9']));
  const results = () => shown.map((row: TradeRow) => list.values['importResult']!(row));
  const faults = ['有误：证券代码不能为空', '有误：数量须大于 0'];
  const twice = ['有误：代码重复', '有误：代码重复'];
  expect(results()).toEqual(['待导入', ...faults, '待导入', '待导入', ...twice]);

  answer = async ([first, second]) => [
    { row: first!, state: 'done', reason: '' },
    { row: second!, state: 'refused', reason: '停牌' },
  ];
  expect(await rows.send([])).toMatchObject([{ stkcode: '000001' }]);
  const unknown = '结果未知：没有收到回应，请核对结果后再导入';
  expect(results()).toEqual(['成功', ...faults, '失败：停牌', unknown, ...twice]);

  // only what was refused goes again, and an answer that comes after the next file was chosen changes nothing there
  answer = async (again) => {
    rows.read(sheet(['证券代码', '数量'], ['1', '1'], ['2', '1'], ['3', '1'], ['4', '1']));
    return again.map((row) => ({ row, state: 'done', reason: '' }));
  };
  await rows.send([]);
  expect(sent).toEqual([['000001', '600004', '600005'], ['600004']]);
  expect(results()).toEqual(['待导入', '待导入', '待导入', '待导入']);
});
