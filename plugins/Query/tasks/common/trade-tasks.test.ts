/*
 * Pins the rules of tasks that need no server: which days may be asked for, how a plan becomes a
 * chart's numbers, and how finely a price limit is told.
 */
import { expect, test } from 'vitest';
import { judgeDate, planOf, type TaskHost, tradeTasks } from './trade-tasks';

const task = { tasksno: 7001, orgids: '1001', begin: '20260105', end: '20260205' };

// The order of the checks counts too: the month 13 is also later than its end, yet is refused as
// no day. The last case is the task's own first and last day, which are both allowed.
test.each([
  ['', '20260110', '请输入开始日期'],
  ['20260110', '', '请输入结束日期'],
  ['20261301', '20260110', '请输入对应的查询日期区间'],
  ['20270101', '20250101', '结束日期不能小于开始日期'],
  ['20260104', '20260110', '查询开始日期不能小于任务开始日期'],
  ['20260110', '20260206', '查询结束日期不能大于任务结束日期'],
  ['20260105', '20260205', ''],
])('days from "%s" to "%s": %s', (begin, end, fault) => {
  expect(judgeDate({ task, dates: { begin, end } })).toBe(fault);
});

test('parts without a plan are left out, and the axes reach what is left', () => {
  const rows = [
    { groupname: 1, planqty: 0, matchqty: 9000, taskpercent: 9 },
    { groupname: 2, planqty: '100', bid_matchqty: 80, blk_matchqty: 70, matchqty: 150, taskpercent: 0.15 },
  ];
  expect(planOf(rows)).toMatchObject({ steps: [{ name: '2', planned: 100 }], barMax: 150, lineMax: 15 });
  expect(planOf(rows.slice(0, 1))).toEqual({ steps: [], barMax: 0, lineMax: 0 });
});

test.each([
  ['E', '1.2365', '1.2365'],
  ['c', '0.0523', '0.0523'],
  ['', '0.0523', '0.0523'],
  ['0', '12.3456', '12.35'],
  ['0', '0', '-'],
])('the limit of a task is told as fine as its security is priced: %s at %s', (stktype, limitprice, told) => {
  const host = {
    organisations: () => ({}),
    businessDate: () => '20270102',
    isTradeDay: () => true,
    stktype: () => stktype,
  };
  const { limitprice: shown } = tradeTasks(host as unknown as TaskHost).values!;
  expect(shown!({ market: '1', stkcode: '510010', limitprice })).toBe(told);
});
