/*
 * Runs TradeQueries against a scripted host, then checks price types, trace timing and small
 * record helpers on their own. A test queues answers, calls a query, and looks at what was asked
 * and what came back. Each call to the fake firm takes the next answer from the queue, so the
 * order of the answers has to match the order of the calls. Queue, log of questions, clock and
 * days are shared by the tests and set anew before each one.
 */
import { Asset, type LbmAnswer, type LbmResult, ManualClock, type TradeRow } from '@ob/trade';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Asset as Account } from './account';
import { instrToOrderPriceType } from './order-price-type';
import { getPassthroughParameFromInstr, getSchemeCount, parse, stockNameWithConnectSuffix } from './record-helpers';
import type { RequestHost } from './requests';
import { TraceMarks, TraceStage } from './trace-marks';
import { TradeQueries } from './trade-queries';

type Options = { callback?: (result: LbmResult) => void; stream?: { dispose(): void } };

let asked: { funcid: number; params: TradeRow; options: Options }[];
let answers: (LbmAnswer | undefined)[];
let queries: TradeQueries;
let clock: ManualClock;
/** The firm's, and the one that its ETFs were told for. */
let [today, told] = ['', ''];
const updateStock = vi.fn();
const account = (row: TradeRow) => new Asset({ busiflag: '3', fundacctstatus: '0', ...row }) as Account;

/**
 * Columns come from the first row alone: a field that only a later row has is lost, and one that a
 * later row lacks is undefined there.
 */
const set = (...rows: TradeRow[]) => {
  const keys = Object.keys(rows[0] ?? {});
  return { keys, rows: rows.map((row) => keys.map((key) => row[key])), colnum: keys.length, rownum: rows.length };
};
const good = (...sets: TradeRow[][]): LbmAnswer => ({ errno: 0, data: sets.map((rows) => set(...rows)) });
const bad: LbmAnswer = { errno: -1, errmsg: '不行' };

// A new TradeQueries for each test matters, as the instance remembers ETF constituents and whether
// the futures report was accepted.
beforeEach(() => {
  [asked, answers] = [[], []];
  [today, told] = ['20260610', '20260610'];
  clock = new ManualClock(1000);
  // Holds just what these tests reach. The cast below hides a missing member from the type check,
  // so a query that needs more of the host fails only when it runs.
  const host = {
    clock,
    api: {
      async callLBMAsync(funcid: number, params: TradeRow, options: Options) {
        asked.push({ funcid, params, options });
        // With the queue empty there is no answer: the error code is set and the callback isn't
        // called.
        const jdata = answers.shift() ?? null;
        const result = { req: null, jdata, data: [], funcid, errcode: jdata ? 0 : -109999, errmsg: '' };
        if (jdata) options.callback?.(result);
        return result;
      },
      queryQuote: async (list: TradeRow[]) => list.map((entry) => ({ ...entry, lastprice: 5 })),
    },
    cache: {
      getAsset: () => [
        account({ custid: '1', fundacct: 'a' }),
        account({ custid: '2', fundacct: 'b', fundacctstatus: '1' }),
      ],
      // Two records, one paid in goods ("2") and one in cash ("1"), make the query choose cash and
      // so 510052. "told" is read at each call, so a test can change the day midway.
      getETFBaseInfo: () => [
        { ofcode: '510051', chaneltype: '2', tradingday: told },
        { ofcode: '510052', chaneltype: '1', tradingday: told },
      ],
      today: () => today,
      updateStock,
    },
  };
  queries = new TradeQueries(host as unknown as RequestHost);
});

test('parameters come in groups, and a refusal comes first', () => {
  // The number 1 and the text "1" have to match as group ids, since both are compared as text. The
  // second call takes the refusal.
  const heard = vi.fn();
  answers = [good([{ groupid: 1 }, { groupid: 2 }], [{ parentgroupid: '1', name: 'x' }]), bad];
  queries.sysBusParam({}, heard);
  queries.sysBusParam({}, heard);
  const groups = [
    { groupid: 1, childs: [{ parentgroupid: '1', name: 'x' }] },
    { groupid: 2, childs: [] },
  ];
  expect(heard.mock.calls).toEqual([
    [null, groups],
    [bad, null],
  ]);
});

test('an import goes on until it is told to be complete', async () => {
  const heard = vi.fn();
  answers = [good([{ percent: 30 }])];
  const imported = queries.ImportIndexstkdetail({}, heard);
  // At 30 per cent neither the callback nor the promise may be settled. The test then plays the
  // firm and pushes the last answer through the callback that was handed over.
  expect(heard).not.toHaveBeenCalled();
  const { callback, stream } = asked[0]!.options;
  const ended = vi.spyOn(stream!, 'dispose');
  const done = good([{ percent: 100 }]);
  callback!({ req: null, jdata: done, data: [], funcid: 1, errcode: 0, errmsg: '' });
  expect(await imported).toBe(done);
  expect([heard.mock.calls, ended.mock.calls.length]).toEqual([[[null, done]], 1]);
});

test('agreements to sign again are those of customers who can trade', async () => {
  answers = [good([{ varietyKind: '1', fundAccount: 'a', serviceCode: 's' }, { varietyKind: '2' }])];
  const heard = vi.fn();
  await queries.queryAgreementResignList(heard);
  // The account of customer 2 has another status and counts as unavailable, so one question goes
  // out. Of its two rows only the one of variety "1" is kept.
  expect(asked.map(({ params }) => params['custid'])).toEqual(['1']);
  expect(heard).toHaveBeenCalledWith([
    expect.objectContaining({ fund_account: 'a', is_sign: '0', sub_type: 's', agree_id_type: '1076' }),
  ]);
});

// Kind of counter, function, business number, and the column of the answer that holds the
// quantity. "m" takes the branch for all counters that are neither of the first two.
test.each([
  ['a', 34104, 400610, 'max_order_qty'],
  ['o', 34108, 611004, 'max_order_qty'],
  ['m', 34100, 335512, 'enable_amount'],
])('the counter "%s" is asked in its own way what can be given back', async (pathtype, funcid, businessid, field) => {
  const asset = account({ projectid: 3, pathtype, exfundacct: '88' });
  answers = [good([{ [field]: 700 }]), bad];
  expect(await queries.queryEnableAmount(asset, '600000', '1')).toMatchObject({
    unrepaid_contract_qty: 700,
    projectid: 3,
  });
  expect(asked[0]).toMatchObject({ funcid, params: { businessid, projectid: 3 } });
  // A refusal gives an empty record, while a missing code gives undefined before anything is
  // asked, so two answers do for three calls.
  expect(await queries.queryEnableAmount(asset, '600000', '1')).toEqual({});
  expect(await queries.queryEnableAmount(asset, '', '1')).toBeUndefined();
});

test('quotes are asked for where there are any, and kept', async () => {
  // This market isn't among the quoted ones, so the list is empty after filtering and the firm
  // isn't asked.
  expect(await queries.queryQuote([{ market: 'W', stkcode: '000011' }])).toEqual([]);
  expect(await queries.queryQuote([{ market: '1', stkcode: '600000' }])).toHaveLength(1);
  expect(updateStock.mock.calls).toEqual([['1', '600000', expect.objectContaining({ lastprice: 5 })]]);
});

test('the constituents of an ETF are asked for once they are there', async () => {
  const etf = { market: '1', stkcode: '510050' };
  // The empty answer isn't kept, so the second call asks again. The third is served from what the
  // second kept: three calls, two questions.
  answers = [good([]), good([{ stkcode: '600000', amount: '300' }])];
  expect(await queries.queryETFDetail(etf)).toEqual([]);
  const parts = [{ stkcode: '600000', amount: '300', qty: 300 }];
  expect([await queries.queryETFDetail(etf), await queries.queryETFDetail(etf)]).toEqual([parts, parts]);
  expect(asked).toHaveLength(2);
  // what can be redeemed in goods is asked for in cash
  expect(asked[1]?.params).toMatchObject({ chaneltype: '1', ofcode: '510052' });
});

test("the constituents of an ETF are those of the firm's day, and an answer that failed is none", async () => {
  const etf = { market: '1', stkcode: '510050' };
  const part = (stkcode: string) => good([{ stkcode, amount: '300' }]);
  // Constituents are kept under the firm's day joined with the trading day of the ETF. The refusal
  // keeps nothing, 600000 is kept for 20260610 with 20260610, 600001 for 20260611 with 20260610,
  // and 600002 once both are 20260611.
  answers = [bad, part('600000'), part('600001'), part('600002')];
  const parts = async () => (await queries.queryETFDetail(etf)).map(({ stkcode }) => stkcode);
  await expect(parts()).rejects.toThrow('ETF成分加载失败');
  expect(await parts()).toEqual(['600000']);
  // whatever this computer's clock says
  clock.advance(24 * 3600 * 1000);
  expect(await parts()).toEqual(['600000']);
  today = '20260611';
  expect(await parts()).toEqual(['600001']);
  // it was midnight, and the firm hadn't begun with the day
  told = today;
  expect(await parts()).toEqual(['600002']);
});

test('a broker of futures is told once from what machine is traded', () => {
  // The refusal leaves the report open, so the second call sends it again. Its success closes it,
  // and the third call sends nothing.
  answers = [bad, good([{}])];
  const report = JSON.stringify({ systeminfo: 'x', origin_len: 5, encode_len: 8 });
  for (let at = 0; at < 3; at++) queries.ctpLogin(report);
  expect(asked.map(({ params }) => params)).toEqual(Array(2).fill({ systeminfo: 'x', systeminfolen: 5, encodelen: 8 }));
});

// Mode, type, market, expected result. The title fills its placeholders by position, so the
// columns have to keep this order.
test.each([
  ['2', '', '1', '0'],
  ['3', 'A', '1', 'A'],
  ['1', 'a', '0', 'd'],
  ['1', 'f', '1', 'a'],
  ['1', 'j', '1', ''],
  ['1', '', 'F', '1'],
  ['4', '', 'F', ''],
])('mode %s, type "%s" of market %s is ordered as "%s"', (mode, type, market, expected) => {
  expect(instrToOrderPriceType(mode, type, market)).toBe(expected);
});

test('traces tell how long the pushes of a request take', () => {
  // Hides the shared clock, which begins at 1000, so that times here count from 0.
  const clock = new ManualClock(0);
  const lines: unknown[] = [];
  const logger = { info: (_tag: string, text: string) => lines.push(JSON.parse(text)) };
  const marks = new TraceMarks(clock);
  const push = (kid: string, msgid = 'm1') =>
    marks.mark(
      TraceStage.pushed,
      { kid, instrsno: 1, ori_param_value_instr_stk: JSON.stringify({ extend: { Base: { msgid } } }) },
      logger,
    );
  marks.mark(TraceStage.begun, { traceid: 'm1', info: 'x' }, logger);
  push('a');
  clock.advance(100);
  // A repeated key isn't counted, and "c" belongs to another request. What remains for m1 is 0 and
  // 100 ms, hence the mean of 50 and the count of 2 below.
  expect([push('b'), push('b'), push('c', 'other')]).toEqual([true, false, true]);
  clock.advance(5000);
  expect(lines).toEqual([
    { topic: 'instr', time: 0, traceid: 'm1-0', info: 'x' },
    { topic: 'instr', traceid: 'm1-3', mean: 50, max: 100, min: 0, count: 2 },
  ]);
});

test('small reads of records', () => {
  // Broken JSON becomes an empty record, and what isn't text comes back as it is.
  expect([parse('{"a":1}'), parse('{'), parse(5)]).toEqual([{ a: 1 }, {}, 5]);
  const name = (market: string, stkname: string) => stockNameWithConnectSuffix({ market, stkname });
  // A name that already carries its suffix doesn't get a second one.
  expect([name('G', '腾飞'), name('8', '腾飞'), name('G', '腾飞(深)'), name('1', '银行')]).toEqual([
    ...['腾飞 (深)', '腾飞 (沪)', '腾飞(深)', '银行'],
  ]);
  // The key joins fund, project and combination. Of the two entries only "7" is a real scheme, so
  // the count is 1; without a row it is 0.
  const schemes = new Map([
    [
      '1_2_0',
      new Map([
        ['0', '无组合'],
        ['7', '成长'],
      ]),
    ],
  ]);
  expect([getSchemeCount(schemes, { fundid: 1, projectid: 2, combid: 0 }), getSchemeCount(schemes, undefined)]).toEqual(
    [1, 0],
  );
  const repo = { ori_param_value_instr_stk: '{"Repurchase":{"ratio":90,"impawn_list":[1]}}', trdrivaltrader: '9' };
  const terms = getPassthroughParameFromInstr(repo);
  expect(terms).toMatchObject({ ratio: 90, impawn_list: [1], trdrivaltrader: '9', trdrivalinvestor: '', price: '' });
  // All fields are there even where the record has nothing for them, so adding one to the terms
  // changes this number.
  expect(Object.keys(terms)).toHaveLength(18);
});
