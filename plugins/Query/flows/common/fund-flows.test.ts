/*
 * Checks where flowQuestion sends a range of days and that it refuses one which reaches across the
 * split. The helper builds a fake host, asks for one page and returns the requests together with
 * the serial numbers, which differ by system.
 */
import { PB_LBM, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import type { FlowQuery } from './flow-query';
import { type FundFlowHost, flowQuestion } from './fund-flows';

const ask = async (dates: FlowQuery['dates'], { splitDate = '20260901', intraday = false } = {}) => {
  const asked: [number, TradeRow][] = [];
  // Months count from 0, so this is 30 September 2026, a minute before midnight in local time.
  const host = {
    clock: { now: () => new Date(2026, 8, 30, 23, 59).getTime() },
    accountIds: () => [],
    splitDate: () => splitDate,
    async ask(funcid: number, params: TradeRow) {
      asked.push([funcid, params]);
      return { errcode: 0, errmsg: '', data: [{ serial_no: 1 }], more: [] };
    },
    async askHistory(id: number, params: TradeRow) {
      asked.push([id, params]);
      return { errorCode: '0', data: { list: [{ serial_no: 2 }] } };
    },
  } as unknown as FundFlowHost;
  const question = flowQuestion(host, () => true)({ accounts: [], dates, intraday });
  // Without a record this is the first page, and its single row is less than a page, so one
  // request is enough.
  const { rows } = await question();
  return { asked, numbers: rows.map((row) => row['serial_no']) };
};

// The days expected are numbers, though the form has them as text.
test.each([
  [
    'ends before the day that splits the history',
    '20260801',
    '20260831',
    {},
    PB_LBM.QUERY_FUND_FLOW,
    [20260801, 20260831],
  ],
  ['begins on it', '20260901', '20260930', {}, PB_LBM.ACCOUNT_ROLLOVER_OBOP_ZJBD, [20260901, 20260930]],
  [
    'is split by none',
    '20260801',
    '20260930',
    { splitDate: '' },
    PB_LBM.ACCOUNT_ROLLOVER_OBOP_ZJBD,
    [20260801, 20260930],
  ],
  ['is today', '20260801', '20260831', { intraday: true }, PB_LBM.ACCOUNT_ROLLOVER_OBOP_ZJBD, [20260930, 20260930]],
] as const)('a range that %s is asked where it is kept', async (_name, begin, end, more, id, days) => {
  const { asked, numbers } = await ask({ begin, end }, more);
  expect(asked).toMatchObject([[id, { begin_date: days[0], end_date: days[1] }]]);
  expect(numbers).toEqual([id === PB_LBM.QUERY_FUND_FLOW ? 2 : 1]);
});

// The narrowest such range: its last day is the split day itself, which already belongs to the
// newer system.
test('a range across that day is refused: half of it would look like all', async () => {
  await expect(ask({ begin: '20260831', end: '20260901' })).rejects.toThrow('请选择正确的日期区间');
});
