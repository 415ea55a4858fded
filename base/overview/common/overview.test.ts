/*
 * Drives the stores and the pure helpers of the fund overview through whole scenarios, with a fake
 * firm in place of the real one. `start` wires a `FundOverviewInfo` and an `AssetDirectionStore`
 * to one shared host, whose questions go through a fake `ask` that logs them and answers by rules.
 * A test triggers a store, moves the manual clock where time matters, awaits `settled` so that the
 * answers arrive, and then compares the state or the number of questions. The last tests call the
 * helpers for shares, lines and scales directly, without a host.
 */
import { expect, test } from 'vitest';
import type { Told } from '../../backend/common/ask';
import { isWeekend } from '../../core/common/calendar';
import { ManualClock } from '../../core/common/clock';
import type { TradeRow } from '../../core/common/trade/row';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { changeSince, filterAssets, sumOf } from './asset-classes';
import { AssetDirectionStore } from './asset-direction';
import { FundOverviewInfo } from './fund-info';
import { FundOverviewApi } from './overview-api';
import { rangeOf } from './periods';
import { assetTrendTooltip, changeText, scaleOf, trendOf } from './trend';

/**
 * Rows become a success with `errcode` 0, a fault becomes `errcode` -1 with empty data, and
 * 'never' becomes a promise that stays pending.
 */
type Answer = TradeRow[] | 'never' | { fault: string };
type Rule = (params: TradeRow) => Answer;

/**
 * A timer runs after the promise callbacks that are already queued, so chains of immediate answers
 * have finished by then. It is a real timer: the manual clock neither drives it nor is moved by
 * it.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

/** A firm that answers as told, and writes down what it was asked. */
function start({
  uid = 7,
  rights = [],
  stored = {},
  funds = 5,
  ...rules
}: Partial<{
  uid: number;
  rights: string[];
  stored: Record<string, unknown>;
  funds: number;
  sync: Rule;
  assets: Rule;
  flow: Rule;
  trend: Rule;
  index: Rule;
}> = {}) {
  // Months count from 0 here, so 5 is June: the clock starts on 19 June 2026, the same day that
  // `today` gives below.
  const clock = new ManualClock(Date.UTC(2026, 5, 19, 2));
  const asked: { funcid: number; params: TradeRow }[] = [];
  // Numbers run up from 501, so five funds are 501 to 505, and a smaller `funds` drops products
  // from the end.
  const products = Array.from({ length: funds }, (_, index) => ({
    ...{ fundid: 501 + index, fundname: `产品${index + 1}`, total_value: 100 },
  }));
  // A rule given to `start` replaces the default for its function. By default the flow and the
  // trend echo the product's number as their value, and the asset question gives one product if it
  // names one, otherwise all. A function with no entry here makes `ask` throw.
  const answers: Readonly<Record<number, Rule>> = {
    [PB_LBM.DATA_SYNC]: rules.sync ?? (() => []),
    [PB_LBM.FUND_OVERVIEW_ASSET_INFO]:
      rules.assets ?? (({ fundid }) => (fundid ? products.filter((one) => one.fundid === fundid) : products)),
    [PB_LBM.FUND_OVERVIEW_ASSET_FLOW]: rules.flow ?? (({ fundid }) => [{ fund_profit: fundid }]),
    [PB_LBM.FUND_OVERVIEW_ASSET_DIRECTION]:
      rules.trend ?? (({ fundid }) => [{ currdate: 20260619, total_value: fundid }]),
    [PB_LBM.FUND_OVERVIEW_INDEX_BENCHMARK_DIRECTION]: rules.index ?? (() => [{ lastdate: 20260619, closeprice: 1 }]),
  };
  const ask = (funcid: number, params: object = {}): Promise<Told> => {
    // Logged before the answer is worked out, so questions that stay unanswered are counted too.
    asked.push({ funcid, params: params as TradeRow });
    const answer = answers[funcid]!(params as TradeRow);
    if (answer === 'never') return new Promise(() => {});
    // An array has no key `fault`, so this one check tells rows from a refusal, once 'never' has
    // been dealt with.
    const isFault = 'fault' in answer;
    return Promise.resolve({
      ...{ errcode: isFault ? -1 : 0, errmsg: isFault ? answer.fault : '', data: isFault ? [] : answer, more: [] },
    });
  };
  // One map backs both `settings` and `choices()`, so a test can plant a remembered choice through
  // `stored` and read what was written through `kept`.
  const kept = new Map(Object.entries(stored));
  const settings = { get: (key: string) => kept.get(key), set: (key: string, value: unknown) => kept.set(key, value) };
  const host = {
    ...{ clock, api: new FundOverviewApi(ask), settings, choices: () => settings },
    // Goes through the same `ask`, so the `sync` rule decides these answers as well as those to
    // `queryFundAuthority`. The latter carry a `datafilter`, by which tests pick them out of the
    // log.
    sync: (request: TradeRow) => ask(PB_LBM.DATA_SYNC, request),
    today: () => '20260619',
    isTradeDay: (day: string) => !isWeekend(day),
    // Product 501 has account '88501' and project 1001, so a rule can tell the accounts apart by
    // their number.
    accounts: () => products.map(({ fundid }) => ({ fundid, projectid: fundid + 500, fundacct: `88${fundid}` })),
    serverGroupOf: () => 1,
    user: () => ({ uid, rights, orgs: [{ orgid: '1001', orgname: '总部' }] }),
    refreshInterval: () => 60,
  };
  const info = new FundOverviewInfo(host);
  const direction = new AssetDirectionStore(host, info);
  const count = (funcid: number) => asked.filter((one) => one.funcid === funcid).length;
  return { clock, asked, kept, info, direction, count, host };
}

// Period '1' on 20261020 goes back two months to 20260801, a Saturday, and moves on to Monday
// 20260803. An unknown code such as '9' falls back to today alone.
test.each([
  ['0', '20260620', 20260601],
  ['1', '20260620', 20260401],
  ['1', '20261020', 20260803],
  ['2', '20260620', 20260101],
  ['3', '20260620', 20260101],
  ['9', '20260620', 20260620],
  // nothing has been traded yet in this month
  ['0', '20260801', 20260801],
])('period %s of %s begins on its first day of trading', (period, today, begin_date) => {
  // Only weekends are closed here, so 1 January counts as a day of trading. The end stays today
  // even on a Saturday such as 20260620.
  expect(rangeOf(period, today, (day) => !isWeekend(day))).toEqual({ begin_date, end_date: Number(today) });
});

test('there are no figures before the firm has told them, and one answer of a counter is enough to ask', async () => {
  // Accounts are asked three at a time and the first answer of a batch decides. 88502 answers
  // while its two neighbours stay silent, so the second batch, 88504 and 88505, is never asked.
  const { info, count, asked } = start({ sync: ({ fundacct }) => (fundacct === '88502' ? [] : 'never') });
  info.queryFundAuthority();
  // The second call must add no questions: the log below holds just three accounts.
  info.queryFundAuthority();
  expect([info.isLoading, info.activeAsset, info.assets]).toEqual([true, undefined, []]);
  await settled();
  expect([info.isLoading, info.assets.length, info.activeAsset?.fundid]).toEqual([false, 5, 501]);
  expect(asked.filter(({ params }) => params['datafilter']).map(({ params }) => params['fundacct'])).toEqual([
    ...['88501', '88502', '88503'],
  ]);
  // all of them, and the one that is looked at
  expect(count(PB_LBM.FUND_OVERVIEW_ASSET_INFO)).toBe(2);
});

test.each([
  ['whose counters are silent', { sync: () => 'never' as const }],
  ['who sees more than he trades', { rights: ['22'] }],
  ['who administers', { uid: 8888 }],
])('a user %s has his products after a second and a half', async (_who, options) => {
  const { info, clock, asked } = start(options);
  info.queryFundAuthority();
  // One millisecond short of the limit there must be nothing yet; the next one brings the
  // products.
  clock.advance(1499);
  await settled();
  expect(info.assets).toEqual([]);
  clock.advance(1);
  await settled();
  expect(info.assets).toHaveLength(5);
  // Users let in by right or by `uid` wait the same time, but no counter is asked on their behalf.
  if (!('sync' in options)) expect(asked.filter(({ params }) => params['datafilter'])).toEqual([]);
});

test('the product that was looked at last is looked at again, by its number, while it is still the user’s', async () => {
  const first = start();
  first.info.queryFundAuthority();
  await settled();
  first.info.setActiveAsset(first.info.assets[2]);
  // Only the number is kept, not the figures, which would be stale by the next visit.
  expect(first.kept.get('activeAsset')).toEqual({ fundid: 503 });
  const asked = first.asked.length;
  first.info.setActiveAsset(first.info.assets[2]);
  // Choosing the product that is already active asks the firm nothing.
  expect(first.asked).toHaveLength(asked);
  // With five funds the remembered 503 is found again. With two, only 501 and 502 exist, so the
  // first of the list takes its place.
  for (const [funds, active] of [
    [5, 503],
    [2, 501],
  ] as const) {
    const { info } = start({ funds, stored: { activeAsset: { fundid: 503 } } });
    info.queryFundAuthority();
    await settled();
    expect(info.activeAsset?.fundid).toBe(active);
  }
});

test('figures that come anew say how they have moved; a refusal leaves the old ones and its reason', async () => {
  // The rule reads this variable at each question, so a new value changes the next answer without
  // a new `start`.
  let answer: Answer = [];
  const { info } = start({ assets: () => answer });
  const told = async (...values: [number, unknown][]) => {
    answer = values.map(([fundid, total_value]) => ({ fundid, total_value }));
    await info.queryFundInfo();
    await settled();
    return info.assets.map(({ fundid, diffVal }) => `${fundid} ${diffVal}`);
  };
  // 501 comes twice in the answer but is listed once, and a first figure has nothing to differ
  // from, hence 'equal'.
  expect(await told([501, 100], [502, 100], [501, 7])).toEqual(['501 equal', '502 equal']);
  answer = [{ fundid: 502, total_value: '' }];
  expect(await told([501, 101], [502, 99])).toEqual(['501 rise', '502 low']);
  answer = { fault: '服务忙' };
  await info.queryFundInfo();
  // The refusal sets `fault` while both products stay in the list.
  expect([info.fault, info.assets.length]).toEqual(['服务忙', 2]);
});

test('who asks for newer figures hears that a counter has none, until it has', async () => {
  let answer: Answer = { fault: '柜台未连接' };
  const { info } = start({ sync: () => answer });
  info.queryFundAuthority();
  await settled();
  // The refused counter doesn't stop the refresh with an error: its reason ends up in `fault`,
  // behind a warning that the figures may be old.
  await info.refreshData(501);
  await settled();
  expect(info.fault).toBe('柜台未同步，资产可能不是最新：柜台未连接');
  answer = [];
  await info.refreshData(501);
  await settled();
  expect(info.fault).toBe('');
});

test('a fault of one product ends with its next answer, and a late one is none; another organisation begins with nothing', async () => {
  // Each question from here on waits at its own place in this list, so the test can answer in
  // whatever order it likes.
  const waiting: ((told: Told) => void)[] = [];
  const { info, host } = start();
  info.queryFundAuthority();
  await settled();
  // Replaced only after the first load, so that product 502 starts with its value of 100.
  host.api.queryFundOverview = () => new Promise((resolve) => waiting.push(resolve));
  const told = (total_value: number): Told => ({
    errcode: 0,
    errmsg: '',
    data: [{ fundid: 502, total_value }],
    more: [],
  });
  const refused: Told = { errcode: -1, errmsg: '服务忙', data: [], more: [] };
  const answer = async (...answers: [number, Told][]) => {
    for (const [at, one] of answers) waiting[at]!(one);
    await settled();
    return [info.assets[1]?.['total_value'], info.fault];
  };
  void info.refreshFundInfo(502);
  expect(await answer([0, refused])).toEqual([100, '服务忙']);
  void info.refreshFundInfo(502);
  void info.refreshFundInfo(502);
  // The newer question, at 2, is answered first with 102. The older one then brings 101 and must
  // be dropped.
  expect(await answer([2, told(102)], [1, told(101)])).toEqual([102, '']);
  info.changeOrg('1002');
  // Both are emptied at once, before the firm has answered for the new organisation.
  expect([info.assets, info.activeAsset]).toEqual([[], undefined]);
  expect(await answer([3, refused])).toEqual([undefined, '服务忙']);
});

test('who comes back after a minute gets new figures, whatever the time of day is by then, and of all that hangs on them', async () => {
  const { info, direction, clock, count } = start();
  const [ASSETS, FLOW, TREND] = [
    PB_LBM.FUND_OVERVIEW_ASSET_INFO,
    PB_LBM.FUND_OVERVIEW_ASSET_FLOW,
    PB_LBM.FUND_OVERVIEW_ASSET_DIRECTION,
  ];
  info.queryFundAuthority();
  await settled();
  // Visiting both periods loads the lines of each, so the later counts show which of them are
  // asked for again.
  await direction.changeTimeType('1');
  await direction.changeTimeType('0');
  // Counts are compared with this state, as loading has already asked each function.
  const before = [ASSETS, FLOW, TREND].map(count);
  const since = async () => {
    info.refreshAfter(60_000);
    await settled();
    return [ASSETS, FLOW, TREND].map((funcid, at) => count(funcid) - before[at]!);
  };
  clock.advance(59_000);
  expect(await since()).toEqual([0, 0, 0]);
  // The time of day goes back an hour, yet 59 and 2 seconds have passed, which is over the minute.
  // An age worked out from `now()` would be negative here and nothing would be refreshed.
  clock.setNow(clock.now() - 3_600_000);
  clock.advance(2_000);
  // One question for the list, one for the flow, and one for each of the three products compared.
  expect(await since()).toEqual([1, 1, 3]);
  // the other stretch of time is as old as the figures were
  await direction.changeTimeType('1');
  // Three more for the lines of the other period, while the list and the flow, just renewed, are
  // left alone.
  expect(await since()).toEqual([1, 1, 6]);
});

test('one to three products are compared, and each refusal is told for three seconds', async () => {
  const { info, direction, clock, kept } = start();
  info.queryFundAuthority();
  await settled();
  const checked = () => direction.checked.map(({ fundid }) => fundid).join();
  expect([checked(), direction.fundid, direction.indexIndex]).toEqual(['501,502,503', '501', 0]);
  // A fourth product is refused and the selection stays as it was.
  direction.toggleFund('504');
  expect([direction.tips, checked()]).toEqual(['最多展示三个产品', '501,502,503']);
  clock.advance(3000);
  expect(direction.tips).toBe('');
  direction.toggleFund('501');
  // Taking away the product that is looked at passes the look on to the next one compared.
  expect(direction.fundid).toBe('502');
  direction.toggleFund('503');
  direction.toggleFund('502');
  expect([direction.tips, checked()]).toEqual(['最少展示一个产品', '502']);
  direction.selectIndex(2);
  // one that isn't compared takes the place of the one that was
  direction.selectFund('505');
  expect([checked(), direction.indexIndex]).toEqual(['505', 0]);
  // The benchmark is remembered per product: 502 keeps its index 2, while 505 has none stored and
  // starts at 0.
  expect([kept.get('selectFund'), kept.get('fundsIndex')]).toEqual(['505', [{ fundid: '502', index: 2 }]]);
});

test('an index that doesn’t answer counts as empty after five seconds, and holds no other line up', async () => {
  const { info, direction, clock } = start({
    // `Object()` lets a value of unknown type be read without a cast, and turns a missing one into
    // an empty object. Only the index shown first stays silent.
    index: ({ stock_params }) =>
      Object(stock_params).stkcode === '000001' ? 'never' : [{ lastdate: 1, closeprice: 1 }],
  });
  info.queryFundAuthority();
  await settled();
  // The product's line is there although its benchmark is still awaited: `undefined` means no
  // answer yet, unlike the empty rows after the timeout.
  expect([direction.daysOf('501')?.rows.length, direction.indexDays]).toEqual([1, undefined]);
  clock.advance(5000);
  await settled();
  expect(direction.indexDays).toEqual({ rows: [], fault: '指数行情查询超时' });
  direction.selectIndex(1);
  expect(direction.indexDays?.rows).toHaveLength(1);
});

test('an answer to the question before is not taken for the one that was asked last', async () => {
  const waiting: ((rows: TradeRow[]) => void)[] = [];
  const api = new FundOverviewApi(
    () => new Promise((resolve) => waiting.push((data) => resolve({ errcode: 0, errmsg: '', data, more: [] }))),
  );
  const { info } = start();
  // This store gets its own host, whose answers are held back by hand; `info` has loaded nothing,
  // so no products interfere.
  const direction = new AssetDirectionStore(
    {
      ...{ clock: new ManualClock(), api, today: () => '20260619', isTradeDay: () => true },
      choices: () => ({ get: () => undefined, set: () => undefined }),
    },
    info,
  );
  void direction.queryAssetDir('501', '0', true);
  void direction.queryAssetDir('501', '0', true);
  // The later question is answered first, and the earlier answer that follows must not overwrite
  // it.
  waiting[1]!([{ currdate: 2 }]);
  waiting[0]!([{ currdate: 1 }]);
  await settled();
  expect(direction.daysOf('501')?.rows).toEqual([{ currdate: 2 }]);
});

test('the kinds of assets of a product that it has any of, with their shares', () => {
  // Text counts as a number, and kinds that are zero or blank are left out. No total is given, so
  // the shares come from the sum of the kinds: 75.5 of 100 is 0.755.
  const kinds = filterAssets({ cash_asset: '75.5', stk_asset: 24.5, bond_asset: 0, opt_asset: '' });
  expect(kinds.map(({ label, share }) => [label, share])).toEqual([
    ['现金', 0.755],
    ['A股', 0.245],
  ]);
  expect(filterAssets(undefined)).toEqual([]);
  // The sum must be exactly 0.3, without the binary remainder that 0.1 + 0.2 leaves. One row
  // without the value, or no rows, makes the sum unknown rather than 0.
  expect([sumOf([{ a: 0.1 }, { a: '0.2' }], 'a'), sumOf([{ a: 1 }, {}], 'a'), sumOf([], 'a')]).toEqual([
    ...[0.3, undefined, undefined],
  ]);
});

test('lines show how far they have come since their first day, each by its own days', () => {
  const rows = (...values: [number, unknown][]) => values.map(([day, value]) => ({ day, value }));
  const line = (id: string, ...values: [number, unknown][]) => ({
    ...{ id, name: id, colour: 'red', rows: rows(...values), dayField: 'day', valueField: 'value' },
  });
  // The rows of 'fund' come out of order and must be sorted before the first day is taken: from
  // 100, a value of 0 is -1 and 98 is -0.02. 'index' starts a day later, from 3000. 'new' never
  // has a value above 0, so it has no base and no changes.
  const trend = trendOf([
    line('fund', [20260603, 98], [20260601, 100], [20260602, 0]),
    line('index', [20260602, 3000], [20260603, 3060]),
    line('new', [20260601, ''], [20260602, 0]),
  ]);
  expect(trend.days).toEqual(['20260601', '20260602', '20260603']);
  expect(trend.lines.map(({ changes }) => changes)).toEqual([
    [0, -1, -0.02],
    [undefined, 0, 0.02],
    [undefined, undefined, undefined],
  ]);
  // A step of 0.01 would need 5 + 2 = 7 intervals, over the limit of 6. A step of 0.02 needs 3 + 1
  // = 4, which gives five values from -0.02. Without lines the smallest step still yields one
  // interval.
  expect(scaleOf([{ ...trend.lines[1]!, changes: [-0.013, 0.048] }])).toEqual([-0.02, 0, 0.02, 0.04, 0.06]);
  expect(scaleOf([])).toEqual([0, 0.0005]);
  const [fund, index] = trend.lines;
  expect(assetTrendTooltip(2, fund, index).map(({ text, style }) => [text, style])).toEqual([
    ['98.00', undefined],
    ['-2.00%', 'fall'],
    ['index', undefined],
    ['+2.00%', 'rise'],
  ]);
  // Without a product the benchmark's name comes first, so its change is at place 1.
  expect(assetTrendTooltip(0, undefined, index)[1]).toMatchObject({ text: '--', style: 'fall' });
  // No change carries no plus sign, and 3.16 million on 100 million is 0.0316.
  expect([changeText(0), changeSince(100_000_000, 103_160_000)]).toEqual(['0.00%', 0.0316]);
});
