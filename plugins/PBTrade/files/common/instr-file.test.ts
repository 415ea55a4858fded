/*
 * Feeds rows to InstrFile and compares the faults that come back and the data that would be sent.
 * The cases start from three rows that pass, share, algo and future, and change a few fields.
 * faultOf and sentOf make a new InstrFile for one row, so the number A1 that the rows have in
 * common isn't a repeated one there. The last tests keep one file over several rows, since
 * repeated numbers and groups depend on what came before.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { instrCells } from './file-orders';
import { InstrFile } from './instr-file';
import type { RowContext } from './row-context';

const permission = [{ name: 'Style', options: [{ val: '1', text: '保守' }] }];
/**
 * Account 1002 may order but isn't open to automatic scanning, and 1003 is in neither list, so the
 * two account checks can fail apart. 3B is left out of supportBsflag as a known code that isn't
 * supported here.
 */
const context: RowContext = {
  ...{ uname: '周明远', combids: new Map(['1001', '1002', '1004'].map((projectid) => [projectid, '7'])) },
  ...{ isAutoScan: true, autoScanProjectIds: new Set(['1001', '1004']), permitCancelProjectIds: new Set() },
  algoComp: [{ config_type: '2001', config_info: JSON.stringify({ permission }) }],
  ...{ today: '20240105', supportBsflag: '0B,0S,1U,4S,7A,0n,T0' },
};

const share: TradeRow = {
  ...{ projectid: '1001', local_report_no: 'A1', market: '1', stkcode: '600000', bsflag: '0B' },
  ...{ price_mode: '2', price: '10.01', qty: '100' },
};
/**
 * An algorithm brings its own price mode, so price_mode and price stay empty. An algo_price of 0
 * means no limit.
 */
const algo: TradeRow = {
  ...{ ...share, price_mode: '', price: '', algo_type: '2001', algo_price: '0' },
  ...{ start_time: '093000', end_time: '145700' },
};
const future: TradeRow = { ...share, projectid: '1004', market: 'F', stkcode: 'IF2403', bsflag: '1U' };

const faultOf = (row: TradeRow) => new InstrFile(context).take(row, 2)[0]?.message ?? '';

// The expected message comes first, and '' stands for a row that must pass. Messages are compared
// whole, so a second complaint about the same row fails the case.
test.each<[string, TradeRow]>([
  ['', share],
  ['资产单元编号为空', { ...share, projectid: '' }],
  ["资产单元“1003”不在用户“周明远”的产品操作范围内'", { ...share, projectid: '1003' }],
  ["资产单元“1002”不能进行自动扫描'", { ...share, projectid: '1002' }],
  ['本地报单编号为空', { ...share, local_report_no: undefined }],
  ['本地报单编号a,b不符合要求', { ...share, local_report_no: 'a,b' }],
  [`本地报单组名称${'组'.repeat(256)}超过限制长度255字符`, { ...share, local_group_name: '组'.repeat(256) }],
  ['交易市场“7”不合法', { ...share, market: '7' }],
  ['交易方向“0b”不合法', { ...share, bsflag: '0b' }],
  ['交易方向“3B”不支持文件单', { ...share, bsflag: '3B' }],
  ['交易方向“1U”不适用于交易市场“1”', { ...share, bsflag: '1U' }],
  ['指令数量“1e3”须为大于0的数字', { ...share, qty: '1e3' }],
  ['限价指令的指令价格“-1”须为大于0的数字', { ...share, price: '-1' }],
  ['价格模式为空', { ...share, price_mode: '' }],
  ['价格类型为空', { ...share, price_mode: '3' }],
  ['', { ...share, price_mode: '1', price_type: 'f' }],
  ['价格类型“a”不适用于该市场和价格模式', { ...share, price_mode: '1', price_type: 'a' }],
  ['融券卖出不支持市价', { ...share, bsflag: '4S', price_mode: '1', price_type: 'f' }],
  ['', { ...share, bsflag: '0n', price: '' }],
  ['', { ...future, price_mode: '1', price: '' }],
  ['上期所不支持市价委托', { ...future, market: 'H', price_mode: '1' }],
  ['投机套保标志“9”不合法', { ...future, hedgeflag: '9' }],
  ['', algo],
  ['算法类型“1”不合法', { ...algo, algo_type: '1' }],
  ['算法限价“”须为数字，0为不限价', { ...algo, algo_price: '' }],
  ['算法开始时间“93000”不合法，须为hhmmss', { ...algo, start_time: '93000' }],
  ['算法结束时间“093000”须晚于开始时间“093000”', { ...algo, end_time: '093000' }],
  ['执行风格“9”不合法', { ...algo, algo_style: '9' }],
  ['参与率“10”须大于0，不超过1', { ...algo, part_rate: '10' }],
  ['交易方向“0B”不适用于算法类型“15001”', { ...algo, algo_type: '15001' }],
  ['交易方向“T0”不适用于算法类型“2001”', { ...algo, bsflag: 'T0' }],
  ['', { ...algo, bsflag: 'T0', algo_type: '15001', algo_price: '', start_time: '', end_time: '' }],
])('%s', (message, row) => {
  expect(faultOf(row)).toBe(message && `第2行：${message}`);
});

/** A row as it is sent, by name. */
function sentOf(row: TradeRow): TradeRow {
  const file = new InstrFile(context);
  expect(file.take(row, 2)).toEqual([]);
  const { instr, ft } = file.data;
  // With one row taken, one of the two lists is empty and [0] finds the row in the other. A row
  // with a group number would be in neither, but in combine.
  return Object.fromEntries([...instr, ...ft][0]!.data.map((value, at) => [instrCells[at], value]));
}

test('each algorithm is told its parameters by its own names and in its own units', () => {
  const told = (row: TradeRow) => {
    const { pricemode, price, strategy_id, paramvalue } = sentOf({ ...algo, ...row });
    return [pricemode, price, strategy_id, (paramvalue as TradeRow)['StkAlgoParam']];
  };
  const [TimeStart, TimeEnd] = ['20240105-09:30:00', '20240105-14:57:00'];
  const [part_rate, after_action, limit_action] = ['0.07', '1', '0'];
  const jn = { StartTime: TimeStart, EndTime: TimeEnd, ParticipationRate: '7.00' };
  // For this type a rate of 0.07 becomes the percentage 7.00, and a limit above 0 gives mode 2
  // with the price as a number.
  expect(told({ part_rate, algo_price: '10.5' })).toEqual(['2', 10.5, '2001', jn]);
  const ft = { TimeStart, TimeEnd, ExpireContinue: 'Yes', MinAmount: '5' };
  // The limit of 9 and the part_rate are given but must not show: the price is 0, and toEqual
  // would report an extra parameter.
  expect(told({ algo_type: '4001', algo_price: '9', after_action, min_amt: '5', part_rate })).toEqual([
    '4',
    0,
    '4001',
    ft,
  ]);
  const hx = { TimeStart, TimeEnd, limit_action: 'False', participation_rate: part_rate, after_action: 'True' };
  expect(told({ algo_type: '5001', after_action, limit_action, part_rate })).toEqual(['4', 0, '5001', hx]);
});

test('shares and futures go out apart, with the numbers that their file gave them', () => {
  expect(sentOf({ ...future, price_mode: '1', price: '' })).toMatchObject({
    ...{ projectid: '1004', combid: '7', pricemode: '1', realpricetype: 'h', price: 0, hedgeflag: '0' },
    ori_paramvalue: '{"FileTrade":{"local_report_no":"A1"}}',
  });
  // future is built from share and has its number too, so it needs A2 to pass in the same file.
  const file = new InstrFile(context);
  file.take(share, 2);
  file.take({ ...future, local_report_no: 'A2' }, 3);
  expect(file.data).toMatchObject({ instr: [{ dataLine: 2 }], ft: [{ dataLine: 3 }], combine: {} });
});

test('a number is used once in a file: its first row goes out, the next one is refused under another name', () => {
  const file = new InstrFile(context);
  expect(file.take(share, 2)).toEqual([]);
  expect(file.take(share, 3)).toMatchObject([{ no: 'A1\n3', message: '第3行：本地报单编号“A1”与第2行重复' }]);
  expect([file.effective, file.invalid, file.data.instr.length]).toEqual([1, 1, 1]);
});

test('rows of a group that are priced differently hold up the group, for their account alone', () => {
  const file = new InstrFile(context);
  let line = 1;
  const take = (row: TradeRow) =>
    file
      .take(
        { ...share, local_group_no: '__proto__', local_group_name: '组', local_report_no: `A${line}`, ...row },
        ++line,
      )
      .map((one) => one.line);
  const market = { price_mode: '1', price_type: 'f' };
  expect([take({}), take({}), take({ projectid: '1004' })]).toEqual([[], [], []]);
  expect(take(market)).toEqual([2, 3, 5]);
  // The group is already broken: only the new row is reported, though it is priced like the first.
  expect(take({})).toEqual([6]);
  const other = { ...market, local_group_no: 'g2' };
  expect(take(other)).toEqual([]);
  // Price types are compared per market, so a on market 0 goes with f on market 1. The g that
  // follows on market 1 does not.
  expect(take({ ...other, market: '0', stkcode: '000001', price_type: 'a' })).toEqual([]);
  expect(take({ ...other, price_type: 'g' })).toEqual([7, 8, 9]);
  expect([file.effective, file.invalid]).toEqual([1, 7]);
  // This group number must come out as a key of its own. Assigned to a plain object, it would set
  // the prototype instead.
  expect(Object.entries(file.data.combine)).toMatchObject([['__proto__', { name: '组', dataLines: { 1004: [4] } }]]);
});
