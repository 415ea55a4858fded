import { expect, test } from 'vitest';
import { judgeDate, planOf } from './trade-tasks';

const task = { tasksno: 7001, orgids: '1001', begin: '20260105', end: '20260205' };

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
