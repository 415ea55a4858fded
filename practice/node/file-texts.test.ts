import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { LbmAnswer } from '../../base/backend/common/calls';
import { toDataset } from '../../base/core/common/dataset';
import type { TradeRow } from '../../base/core/common/trade/row';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { practice, startPracticeFirst } from './practice.testing';
import { connectApi } from './test-api';

let line: Awaited<ReturnType<typeof connectApi>>;
startPracticeFirst({ projects: 12 });
beforeAll(async () => {
  line = await connectApi(practice);
});
afterAll(() => {
  line.close();
});

const header =
  'projectid,local_report_no,local_group_no,market,stkcode,bsflag,price_mode,price_type,price,qty,algo_type,algo_price,start_time,end_time';
const file = JSON.stringify({ FileTrade: { instr_filename: { name: 'instr_1.csv' }, fileMode: 'mini1' } });

/** What is answered to a text, row by row, and in how many parts. */
async function send(file_content: string, funcid: number = PB_LBM.INSTR_ORDER_MULTI_MIN, awaited = 1) {
  const answers: LbmAnswer[] = [];
  line.messages.callBiz(funcid, { file_content, ori_paramvalue: file, version: 30 }, (_request, answer) => {
    answers.push(answer);
  });
  await vi.waitFor(() => expect(answers).toHaveLength(awaited));
  const rows = answers.flatMap(({ results = [] }) => (results as TradeRow[][]).flat());
  return { answers, rows };
}

const recordsOf = (local_report_no: string) =>
  [...practice.exchange.instrs.values()].filter((instr) => instr['local_report_no'] === local_report_no);

test('a text is answered in parts, row by row, and what is sent twice is taken twice', async () => {
  const text = [
    header,
    '1001,A1,,1,600000,0B,3,A,,100,,,,',
    '1001,A2,,1,600013,0B,3,A,,100,,,,',
    '1001,A3,g1,1,600001,0B,3,A,,100,,,,',
    '1001,A4,g1,0,000001,0B,3,A,,100,,,,',
    '9999,A5,,1,600000,0B,3,A,,100,,,,',
    `1001,A6,,1,600002,0B,,,,1000,2001,0,000000,235959`,
  ].join('\r\n');
  const { rows } = await send(text, undefined, 3);
  expect(rows.map(({ local_report_no, anscnt, result, errmsg }) => [local_report_no, anscnt, result, errmsg])).toEqual([
    ['A1', '3', '1', ''],
    ['A2', '3', '0', '风控禁止：600013在公司黑名单中，禁止交易'],
    ['A3', '3', '1', ''],
    ['A4', '3', '1', ''],
    ['A5', '3', '0', '没有该资产单元的交易权限'],
    ['A6', '3', '1', ''],
  ]);
  const [third, fourth] = [recordsOf('A3'), recordsOf('A4')].map(([instr]) => instr!);
  expect(third).toMatchObject({ instrsource: 'F', instrtype: '2', instrsno: fourth!.instrsno, local_group_no: 'g1' });
  expect(JSON.parse(String(third!['ori_param_value_instr']))).toMatchObject({
    FileTrade: { instr_filename: { name: 'instr_1.csv' }, local_group_no: 'g1' },
  });
  expect(rows[2]!['instrstk_no']).toBe(third!.kid);
  await send(`${header}\n1001,A1,,1,600000,0B,3,A,,100,,,,`);
  expect(recordsOf('A1')).toHaveLength(2);
});

test.each([
  ['文件没有数据行', header],
  ['文件缺少列projectid', 'local_report_no,market,stkcode,bsflag,qty\nA1,1,600000,0B,100'],
])('a text that can’t be read is refused whole: %s', async (errmsg, text) => {
  expect((await send(text)).answers).toMatchObject([{ errmsg }]);
});

test('cancels name what their file called it, by text and by table, and their number comes back', async () => {
  const waiting = (no: string, group = '') => `1001,${no},${group},1,600005,0B,2,,1,100,,,,`;
  await send([header, waiting('B1'), waiting('B2', 'g2'), waiting('B3')].join('\n'), undefined, 3);
  const cancels = 'local_cancel_no,group_flag,local_no,projectid';
  const { rows } = await send(
    `${cancels}\nC1,0,B1,1001\nC2,1,g2,1001\nC3,0,none,1001`,
    PB_LBM.INSTR_ORDER_CANCEL_MULTI_MIN,
    3,
  );
  expect(rows.map(({ result, errmsg }) => [result, errmsg])).toEqual([
    ['1', ''],
    ['1', ''],
    ['0', '没有编号为none的指令'],
  ]);
  const keys = ['projectid', 'bsflag', 'market', 'local_report_no', 'ori_paramvalue'];
  const noted = JSON.stringify({ FileTrade: { local_report_no: 'B3', local_cancel_no: 'C4' } });
  await line.api.callLBMAsync(PB_LBM.BATCH_INSTR_CANCEL, {
    instrstk: toDataset(keys, [[1001, '0B', '1', 'B3', noted]]),
    ori_paramvalue: JSON.stringify({ FileTrade: { cancel_filename: { name: 'instr_1.csv' } } }),
  });
  const told = ['B1', 'B2', 'B3']
    .flatMap(recordsOf)
    .map((instr) => [instr.instrstkstatus, JSON.parse(String(instr['ori_param_value_instr_stk'])).FileTrade]);
  expect(told).toEqual([
    ['3', { local_report_no: 'B1', local_cancel_no: 'C1' }],
    ['3', { local_report_no: 'B2', local_cancel_no: 'C2' }],
    ['3', { local_report_no: 'B3', local_cancel_no: 'C4' }],
  ]);
});

test('one part of an answer can be late or never come', async () => {
  const text = [header, ...['D1', 'D2', 'D3'].map((no) => `1001,${no},,1,600000,0B,3,A,,100,,,,`)].join('\n');
  practice.faults.add({ kind: 'lose', funcid: PB_LBM.INSTR_ORDER_MULTI_MIN, part: 2 });
  practice.faults.add({ kind: 'late', funcid: PB_LBM.INSTR_ORDER_MULTI_MIN, part: 1, ms: 50 });
  const { rows } = await send(text, undefined, 2);
  expect(rows.map(({ local_report_no }) => local_report_no)).toEqual(['D3', 'D1']);
  expect(recordsOf('D2')).toHaveLength(1);
});
