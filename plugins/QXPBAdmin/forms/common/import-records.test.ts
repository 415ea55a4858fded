/*
 * Runs spreadsheet-like rows through an import spec and compares the requests that would go out,
 * along with the state or fault left on each row. A spec from importOf is handed to ImportRows,
 * which must read the rows before it can send them. The injected call stands in for the server: it
 * records its parameters and answers with a success or a refusal. Cells are keyed by the displayed
 * captions, while the recorded requests are keyed by field names.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { ImportRows, RESULT, STATE } from '../../../../base/imports/common/import-rows';
import { Dictionaries } from '../../common/dictionaries';
import type { LbminField } from './definitions';
import { importOf } from './import-records';

/**
 * These sources yield nothing, so names can resolve to codes only through the dictitem text on a
 * column.
 */
const dicts = new Dictionaries({ items: () => [], rows: () => undefined, stock: () => undefined });
const inputs: LbminField[] = [
  { paramname: 'share', ctrltype: '2', paramtype: 'F', ctrlstyles: { scale: '2', max: '100' } },
  { paramname: 'begin', ctrltype: 'b', paramtype: 'D' },
  { paramname: 'count', ctrltype: '2', paramtype: 'I' },
];
const captions = { id: '编号', share: '费率', begin: '生效日期', count: '数量' };
/**
 * Two codes share the name 成长, so that name alone cannot pick one, while 稳健增利 leads to 3.
 */
const fields = [
  ...Object.entries(captions).map(([fieldname, displayname]) => ({ fieldname, displayname })),
  { fieldname: 'fundid', displayname: '产品', dictitem: '1|成长;2|成长;3|稳健增利', datalen: 4 },
];

/**
 * The isLeft flag sits in an object that the spec reads through a closure, so a test can flip it
 * between sends. Parameters are recorded before the refusal is decided, so refused requests count
 * in sent too.
 */
function imported(lines: readonly TradeRow[], refuses: (params: TradeRow) => boolean = () => false) {
  const sent: TradeRow[] = [];
  const around = { isLeft: false };
  const spec = importOf('a', { callid: 7, defaultparams: 'action=A' }, fields, {
    ...{ dicts, inputs, isLeft: () => around.isLeft },
    async call(_funcid, params) {
      sent.push(params);
      return refuses(params) ? { errcode: -1, errmsg: '已存在', data: [] } : { errcode: 0, errmsg: '', data: [] };
    },
  });
  const rows = new ImportRows(spec);
  rows.read([
    { name: '', headers: fields.map(({ displayname }) => displayname), rows: lines as Record<string, string>[] },
  ]);
  return { rows, sent, around, states: () => rows.rows.map((row) => row[STATE]) };
}

test('a list that was exported comes back with the values that the firm has', async () => {
  const { rows, sent } = imported([
    { 编号: 'a', 费率: '5.00%', 生效日期: '2026-01-05', 数量: '1,200', 产品: '稳健增利' },
    { 编号: 'b', 费率: '0.05', 生效日期: '20260105', 数量: '' },
    { 编号: 'c', 费率: '', 生效日期: '', 数量: '0' },
  ]);
  await rows.send([]);
  // Blank number and date cells go out as '0', but a blank dictionary cell stays ''. Both 5.00%
  // and 0.05 end as 0.05.
  expect(sent).toEqual([
    { action: 'A', id: 'a', share: '0.05', begin: '20260105', count: '1200', fundid: '3' },
    { action: 'A', id: 'b', share: '0.05', begin: '20260105', count: '0', fundid: '' },
    { action: 'A', id: 'c', share: '0', begin: '0', count: '0', fundid: '' },
  ]);
});

// The limit of 100 applies in percents: a bare 5 means 500% and is too large, whereas 0.05 would
// be 5%.
test.each([
  [{ 费率: '5' }, '费率“5”大于100'],
  [{ 产品: '成长' }, '产品“成长”有多个（1、2），请填写代码'],
  [{ 产品: '别的' }, '产品“别的”不存在'],
  [{ 费率: '多' }, '费率“多”不是有效数字'],
  [{ 生效日期: '2026-02-30' }, '生效日期“2026-02-30”不是有效日期'],
  [{ 数量: '1.5' }, '数量“1.5”不是整数'],
  [{ 数量: '5%' }, '数量“5%”不是有效数字'],
])('%j is said to be wrong, and not sent', async (line, fault) => {
  const { rows, sent } = imported([line]);
  await rows.send([]);
  expect([rows.rows[0]?.[RESULT], sent]).toEqual([fault, []]);
});

test('only what was refused goes out again, and nothing after its user has left', async () => {
  let isRefusing = true;
  const { rows, sent, around, states } = imported([{ 编号: 'a' }, { 编号: 'b' }], ({ id }) => isRefusing && id === 'b');
  await rows.send([]);
  expect(states()).toEqual(['done', 'refused']);
  around.isLeft = true;
  await rows.send([]);
  // The refused row is back to ready although nothing was sent: the count stays at the 2 requests
  // of the first round.
  expect([states(), sent.length]).toEqual([['done', 'ready'], 2]);
  [around.isLeft, isRefusing] = [false, false];
  await rows.send([]);
  expect([states(), sent.map(({ id }) => id)]).toEqual([
    ['done', 'done'],
    ['a', 'b', 'b'],
  ]);
});

/** What goes out of a file with one cell, and what is wrong with it. */
async function sendCell(text: string, column: { fieldname: string; displayname: string }, input: LbminField) {
  const sent: unknown[] = [];
  const spec = importOf('a', { callid: 7 }, [column], {
    ...{ dicts, inputs: [input], isLeft: () => false },
    async call(_funcid, params) {
      sent.push(params[column.fieldname]);
      return { errcode: 0, errmsg: '', data: [] };
    },
  });
  const rows = new ImportRows(spec);
  rows.read([{ name: '', headers: [column.displayname], rows: [{ [column.displayname]: text }] }]);
  await rows.send([]);
  // A row without a fault reads as '', so the cases can compare plain strings.
  return [sent, rows.rows[0]?.[RESULT] ?? ''];
}

test.each([
  ['5', '2', [], '占比“5”没有百分号，请写成“5%”'],
  ['5%', '2', ['0.05'], ''],
  ['0.05', '2', ['0.05'], ''],
  ['130', '0', ['130'], ''],
])('a share of %s in percents, which the firm keeps by %s digits less', async (text, scale, taken, fault) => {
  // Replacing ctrlstyles whole also drops the max of 100, so 130 can pass when scale is 0.
  const share: LbminField = { ...inputs[0]!, ctrlstyles: { scale, suffixmsg: '%' } };
  expect(await sendCell(text, { fieldname: 'share', displayname: '占比' }, share)).toEqual([taken, fault]);
});

// Codes go out as 1,2 whichever order the cell has, and one unknown name holds back the whole
// cell.
test.each([
  ['二号, 一号', ['1,2'], ''],
  ['2,1', ['1,2'], ''],
  ['一号，三号', [], '产品“一号，三号”中的“三号”不存在'],
])('of several products that are named %s', async (text, taken, fault) => {
  const column = { fieldname: 'funds', displayname: '产品', dictitem: '1|一号;2|二号' };
  expect(await sendCell(text, column, { paramname: 'funds', ctrltype: '5' })).toEqual([taken, fault]);
});
