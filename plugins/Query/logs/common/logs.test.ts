/*
 * Tests which day the risk log takes for today, what the forms of both logs send or refuse, and
 * how their pages end. A made-up host answers for the back end, and each test replaces only the
 * parts that it is about. Since clock and business date are functions, a test can move time on
 * between two calls to the same list.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { questionOf } from '../../common/query-form';
import { flowLog, queryInstrFlowLog } from './flow-log';
import { clearZero, type RiskLogHost, riskDay, riskLog, riskLogQuery } from './risk-log';

/**
 * Shared by the tests, so one that reads it sets its length to 0 first.
 */
const asked: TradeRow[] = [];
/**
 * more is spread last, so that what a test brings wins over the defaults.
 */
const host = (more: Partial<RiskLogHost> = {}): RiskLogHost => ({
  ...{ clock: { now: () => 0 }, assets: () => [{ projectid: 1 }, { projectid: 2 }], mostAccounts: () => 100 },
  // the third and fourth of January 2026 are a weekend
  ...{ isTradeDay: (day) => !['20260103', '20260104'].includes(day), businessDate: () => '20260105' },
  ...{ dict: (_, code) => String(code), account: () => undefined, accounts: () => [], stockName: () => '' },
  ...{ organisations: () => ({}), riskRules: () => ({}), firmTime: () => new Date(2026, 0, 5, 9, 30) },
  askTables: async (funcid, params) => {
    asked.push({ funcid, ...params });
    // No table at all, which the risk log takes for a broken answer.
    return [];
  },
  ...more,
});
/**
 * Out of order and with 2 twice; the requests below have 1,2.
 */
const funds = { accountMode: 0, projectids: [2, 1, 2], custids: [] } as const;

// 9:29 on Monday goes back over the weekend to Friday. 8:00 on Sunday is early as well, but Sunday
// is no trading day, so the day stays.
test.each([
  ['9:29 on a Monday, when only Friday has a log', new Date(2026, 0, 5, 9, 29), '20260105', '20260102'],
  ['9:30', new Date(2026, 0, 5, 9, 30), '20260105', '20260105'],
  ['the early morning of a Sunday', new Date(2026, 0, 4, 8), '20260104', '20260104'],
])('the risk log of today at %s', (_when, now, today, day) => {
  expect(riskDay(host({ firmTime: () => now, businessDate: () => today }))).toBe(day);
});

test('a terminal that was left open overnight asks for the day that it is', async () => {
  // Changed below, after the list and its form were built.
  let today = '20260105';
  const list = riskLog(host({ businessDate: () => today }));
  const sent: object[] = [];
  const form = list.query!((values) => sent.push(values));
  form.set({ funds, intraday: false, dates: { begin: '20260105', end: '20260105' } });
  // The end must lie before today, and 20260105 is not before 20260105.
  expect(await form.submit()).toBe(false);
  expect(form.errorMsg).toBe('请输入小于当天的查询日期');
  today = '20260106';
  // The same form passes once it is the 6th. The array is filled from the left, so the length is
  // read after the submission; 1 shows that the refused one sent nothing.
  expect([await form.submit(), sent.length]).toEqual([true, 1]);
});

test('a log that was asked for before it was written stays that of the day before', async () => {
  let now = new Date(2026, 0, 5, 9, 29);
  const days: unknown[] = [];
  const list = riskLog(
    host({
      firmTime: () => now,
      async askTables(_, { risk_log_qry }) {
        days.push((risk_log_qry as TradeRow)['begin_date']);
        return [[{ total_count: 0 }]];
      },
    }),
  );
  let sent = {};
  const form = list.query!((values) => {
    sent = values;
  });
  form.set({ funds, intraday: true });
  await form.submit();
  expect(list.askedFor!(sent)).toBe('当日 20260102');
  // Asks the same question again before and after 9:30: the day was settled with the submission.
  for (const minutes of [29, 31]) {
    now = new Date(2026, 0, 5, 9, minutes);
    // Only runs the iterator to its end; the requests count here, not the rows.
    for await (const _ of list.everyRow!(sent));
  }
  expect(days).toEqual([20260102, 20260102]);
});

test('only what was chosen is asked for, and an answer without tables is none', async () => {
  asked.length = 0;
  // The empty orgid and risk_id must be missing from the request, and the text 3 must arrive as a
  // number.
  const values = questionOf({ funds, intraday: true, action: '3', orgid: '', risk_id: '' });
  await expect(riskLogQuery(host(), values)(undefined)).rejects.toThrow('风控日志查询返回的数据结构错误');
  const [begin_date, end_date] = [20260105, 20260105];
  const conditions = { action: 3, projectids: '1,2', begin_date, end_date, current_page: 1, page_size: 300 };
  expect(asked).toEqual([{ funcid: 44940, busi_type: 3, action_type: 81, risk_log_qry: conditions }]);
  // One table with a total of 0 is a valid answer without entries.
  const none = host({ askTables: async () => [[{ total_count: 0 }]] });
  expect(await riskLogQuery(none, values)(undefined)).toEqual({ rows: [], next: undefined, total: 0 });
});

test('steps of today are asked for without a day, and an only table has them', async () => {
  const step = { opertime: 93005007, usertype: '4' };
  // push returns the new length, which is never 0, so the request is recorded and the step given
  // in one expression.
  const one = host({ askTables: async (_, params) => [asked.push(params) ? [step] : []] });
  asked.length = 0;
  const page = await queryInstrFlowLog(one, questionOf({ funds, intraday: true, username: ' 1 ' }))();
  expect([page, asked[0]]).toMatchObject([
    { rows: [step], next: undefined },
    { accounts: '1,2', begindate: 0, enddate: 0, userinfo: '1', currpage: 1 },
  ]);
  const { values } = flowLog(one);
  expect([values['opertime']!(step), values['usertype']!(step)]).toEqual(['09:30:05.007', '审批员']);
});

// 100 has no point and keeps its zeros; 1.2.0 has two and is left alone.
test.each([
  ['1.2300', '1.23'],
  ['5.000', '5'],
  ['20.00%', '20%'],
  ['100', '100'],
  ['1.2.0', '1.2.0'],
])('%s is read as %s', (text, shown) => expect(clearZero(text)).toBe(shown));
