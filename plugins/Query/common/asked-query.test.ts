/*
 * Tests the way from a filled-in form to its rows: the checks that stop a question, the paging of
 * two kinds of system, the reading of an answer's tables, and a question about today that outlives
 * the day. The surroundings are stubs: `host` supplies accounts and trade days, and scripted
 * answers take the server's place. What was sent is gathered in `heard`, so the tests can check
 * the questions as well as the results.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { accountRules, type CheckHost, createValidator, dateRules, pickRules } from './query-checks';
import { askedQuery, type QueryValues } from './query-form';
import { INCREMENT_PAGESIZE, numberedPages, pageIn, recordedPages } from './query-pages';

/**
 * Customer A has two accounts while one is the most allowed, so choosing the customer breaks the
 * limit and choosing account 1 does not. 20260105 is today, and 20260103 is the one day without
 * trade.
 */
const host: CheckHost = {
  assets: () => [
    { projectid: 1, custid: 'A' },
    { projectid: 2, custid: 'A' },
    { projectid: 3, custid: 'B' },
  ],
  mostAccounts: () => 1,
  isTradeDay: (day) => day !== '20260103',
  businessDate: () => '20260105',
};
const asked: QueryValues = {
  ...{ funds: { accountMode: 0, projectids: [1], custids: [] }, date: '20260102', intraday: false, input_stock: '' },
  ...{ dates: { begin: '20260101', end: '20260102' }, market: [], kinds: [] },
};
const day = ['查询日期不为空', '查询日期格式', '查询日期为交易日', '查询日期小于当天'] as const;

test.each<[string, Partial<QueryValues>, Partial<Record<keyof QueryValues, string>>]>([
  ['nothing is wrong', {}, {}],
  ['nobody is chosen', { funds: { ...asked.funds, projectids: [] } }, { funds: '请选择需查询的资金账户' }],
  [
    'a customer has more accounts than may be asked about',
    { funds: { accountMode: 1, projectids: [], custids: ['A'] } },
    { funds: '选择总数不能超过1个' },
  ],
  [
    'a customer has none, which the firm would take for all',
    { funds: { accountMode: 1, projectids: [], custids: ['C'] } },
    { funds: '该客户没有账户' },
  ],
  ['nobody trades on the day', { date: '20260103' }, { date: '查询日期必须为交易日期' }],
  ['the day is today', { date: '20260105' }, { date: '请输入小于当天的查询日期' }],
  ['it is about today alone', { date: '', intraday: true }, {}],
  [
    'day and accounts are wrong: the day is told',
    { date: '', funds: { ...asked.funds, projectids: [] } },
    { date: '请输入查询日期' },
  ],
])('when %s, that is what the user is told', (_, values, told) => {
  const validator = createValidator(pickRules([...day, ...accountRules]), host);
  // The whole result is compared, so a second message beside the expected one fails the case. The
  // last case needs this: its accounts are wrong too, but the rules of the day stand first.
  expect(validator.getResult({ ...asked, ...values })).toEqual(told);
});

test('pages go on while they are full, each in the way of its system', async () => {
  const rows = (count: number) => Array.from({ length: count }, (_, sno) => ({ sno }));
  const heard: TradeRow[] = [];
  const answering = (...answers: TradeRow[][][]) => ({
    async askTables(_: number, params: TradeRow) {
      // Answers are used up in the order given, one for each request, and the pagers below share
      // `heard`.
      heard.push(params);
      return answers.shift()!;
    },
  });
  const full = rows(INCREMENT_PAGESIZE);
  const numbered = numberedPages(answering([[{ total: 300 }], full], [[{ total: 300 }]]), 1, { accounts: '1' });
  expect(await numbered(undefined)).toEqual({ rows: full, total: 300, next: 2 });
  // The second answer holds its record alone. A page without rows names no next one, and so the
  // paging ends.
  expect(await numbered(2)).toEqual({ rows: [], total: 300 });
  expect(heard.map(({ current_page }) => current_page)).toEqual([1, 2]);

  // the firm gives no more at a time
  const small = numberedPages(answering([[{ page_size: 100 }], rows(100)]), 1, {});
  // A page counts as full by the size that the answer states: 100 rows of 100 lead on to page 2.
  expect((await small(undefined)).next).toBe(2);

  // Here the place to go on from is a record behind the rows, and its `position_str` is sent back
  // with the next request. One row is no full page and ends the list. A full page without such a
  // record cannot go on, so a note says that there may be more.
  const recorded = recordedPages(answering([full, [{ position_str: '7' }]], [rows(1)], [full]), 1, {});
  expect((await recorded(undefined)).next).toEqual({ position_str: '7' });
  expect(await recorded({ position_str: '7' })).toEqual({ rows: rows(1) });
  expect(heard.at(-1)).toMatchObject({ position_str: '7', request_num: INCREMENT_PAGESIZE });
  expect((await recorded({})).note).toMatch('可能还有更多记录');
});

// A single table can be either kind: one row with `current_page` and `page_size` is taken for the
// record and gives no rows, while one with `sno` is a row itself.
test.each<[string, TradeRow[][], TradeRow[]]>([
  ['a record and rows', [[{ total_count: 1 }], [{ sno: 1 }]], [{ sno: 1 }]],
  ['a record and an empty table', [[{ total_count: 0 }], []], []],
  ['a record alone', [[{ current_page: 1, page_size: 300 }]], []],
  ['rows alone', [[{ sno: 1 }]], [{ sno: 1 }]],
  ['nothing', [], []],
])('an answer with %s has no row that is none', (_, tables, rows) => expect(pageIn(tables).rows).toEqual(rows));

test('what was asked of today is about that day still when another one has begun', async () => {
  // The host reads this variable at each call, so the test can let the next day begin between two
  // pages.
  let today = '20260105';
  const heard: QueryValues[] = [];
  const told: string[] = [];
  const { query, source, askedFor } = askedQuery<number>(
    { ...host, mostAccounts: () => 9, businessDate: () => today, clock: { now: () => 0 } },
    {
      ...{ fields: ['funds', 'dates', 'intraday'], rules: [...dateRules, ...accountRules] },
      question: (values) => async () => {
        heard.push(values);
        // Only a question about today names a next page, which gives `more` something to go on
        // with.
        return { rows: [], ...(values.intraday && { next: 2 }) };
      },
    },
  );
  // A timer fires after the promises that are already waiting, so pending answers have arrived by
  // then.
  const settled = () => new Promise((resolve) => setTimeout(resolve));
  let sent: object = {};
  const form = query((values) => {
    sent = values;
  });
  form.set({ funds: asked.funds, intraday: true });
  await form.submit();
  expect(askedFor(sent)).toBe('当日 20260105');
  const rows = { replaceAll() {}, push() {} };
  const target = { rows, accepts: () => true, tell: (text: string) => told.push(text) };
  const list = source.open(target as unknown as Parameters<typeof source.open>[0]);
  list.ask?.({ values: sent, condition: { text: '', params: [] }, sort: [] });
  await settled();
  today = '20260106';
  // the next page of today would be another day's
  list.more?.();
  await settled();
  // Still one question: `more` told the user of the new day instead of asking.
  expect([heard.length, told.at(-1)]).toEqual([1, expect.stringContaining('已是新的交易日')]);
  list.reload?.();
  await settled();
  // a file has what came since
  expect(list.all?.()).toBeDefined();
  // The reload still means 20260105, which is now a past day: `intraday` is off and both ends of
  // the range are that day.
  expect(heard).toMatchObject([{ intraday: true }, { intraday: false, dates: { begin: '20260105', end: '20260105' } }]);
  list.ask?.({ values: { ...sent, intraday: false }, condition: { text: '', params: [] }, sort: [] });
  await settled();
  // Once the question is about past days from the start, the list offers no rows of its own for a
  // file.
  expect(list.all?.()).toBeUndefined();
});
