import { expect, it, vi } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import type { TradeRow } from '../../../core/common/trade/row';
import {
  applyLoadReport,
  type LoadProgress,
  loadCaption,
  statusMapping,
  statusText,
} from '../../../core/common/vocabulary/base-cache';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';
import { type LbmResult, TIMED_OUT } from '../calls';
import { SessionRecord } from '../session-record';
import { CacheStore } from './cache-store';
import type { BaseInfoHost, FetchedFile } from './host';
import { answersForViews, ViewCache } from './view-cache';

type Answers = Record<number, ((params: TradeRow) => TradeRow[] | undefined) | TradeRow[]>;

const paramsOn = (...ids: number[]) => ids.map((paramid) => ({ paramid, paramvalue: '1' }));
const allLoads = paramsOn(999034, 999035, 999039, 999040);
const stock = (market: string, stkcode: string, more: TradeRow = {}) => ({
  market,
  stkcode,
  stkname: stkcode,
  ...more,
});

/** A window whose back end gives these rows; functions that aren't named give none. */
function open(answers: Answers = {}, files: Record<string, FetchedFile | Promise<FetchedFile>> = {}) {
  const calls: { funcid: number; params: TradeRow }[] = [];
  const events: string[] = [];
  const clock = new ManualClock();
  let loading: LoadProgress = { entries: [] };
  const user = new SessionRecord();
  user.PB_USERINFO.uid = 100001;
  const given: Answers = { [PB_LBM.SYS_PARAM]: allLoads, ...answers };
  const host: BaseInfoHost = {
    ...{ clock, user, initDict() {}, readPrivate: () => null, report() {}, refreshMenu() {}, markLogin() {} },
    serverTime: { query: async () => undefined, now: () => new Date(2026, 5, 1) },
    emit: (event) => void events.push(event),
    showLoading(report) {
      loading = applyLoadReport(loading, report);
    },
    fetchFile: async (url) => files[url] ?? { hasArrived: false },
    callConnector: async () => {
      const listed = Object.keys(files).map((url) => [url, { url, md5: 'x', funcId: Number.parseInt(url, 10) }]);
      return { errorCode: '0', data: { enabled: true, files: Object.fromEntries(listed) } };
    },
    async callLBM(funcid, params = {}) {
      calls.push({ funcid, params: params as TradeRow });
      await Promise.resolve();
      const answer = given[funcid] ?? [];
      const rows = typeof answer === 'function' ? answer(params as TradeRow) : answer;
      const result: LbmResult = { req: null, jdata: null, data: [], funcid, errcode: 0, errmsg: '' };
      if (!rows) return { ...result, errcode: TIMED_OUT, errmsg: 'late' };
      return { ...result, data: rows, jdata: { isHasConvert: true, results: [rows] } };
    },
  };
  const cache = new CacheStore(host);
  const rights = [...'01WF'].map((market) => ({ market }));
  const login = (row: TradeRow = {}) => {
    cache.onPreLoginCallback([{ igninfoload: '0', ...row }], 100001);
    cache.onLogin({ markets: rights, businessFlags: [{ busiflag: '0' }] });
    return cache.loadBaseInfo();
  };
  const asked = (funcid: number) => calls.filter((call) => call.funcid === funcid).map(({ params }) => params);
  const shown = () => loading.entries.map((entry) => `${loadCaption(entry)} ${statusText[entry.status]}`);
  return { cache, host, clock, events, login, asked, shown, calls };
}

const table = (rows: TradeRow[]) =>
  JSON.stringify({ data: [{ columns: Object.keys(rows[0]!), rows: rows.map((row) => Object.values(row)) }] });
const file = (rows: TradeRow[]) => ({ hasArrived: true, isValid: true, text: table(rows) });

it('knows securities, accounts and parameters when the login ends, and has shown what it loaded', async () => {
  const { cache, login, events, asked, shown } = open({
    [PB_LBM.QUERY_STOCK_INFO]: ({ market }) => [
      stock(String(market), '000001', { buyunit: '100', stkname: '平安银行' }),
    ],
    [PB_LBM.QUERY_FUTURES_INFO]: [stock('F', 'IF2601', { stkname: '', priceunit: '0.2', convertunit: '300' })],
    [PB_LBM.CACHE_ASSET]: [{ projectid: 7, busiflag: '3', pathtype: 'a' }],
  });
  await login();
  expect(events).toContain('loginSuccess');
  expect(cache.getStockInfo('0', '000001')).toMatchObject({ name: '平安银行', buyunit: 100 });
  expect(cache.futures('F', 'IF2601')).toMatchObject({ name: 'IF2601', convertunit: 300, precision: 1 });
  expect([cache.asset('7')?.isCreditAsset(), cache.asset(7)?.isATPAsset()]).toEqual([true, true]);
  expect(asked(PB_LBM.QUERY_STOCK_INFO)).toEqual([{ market: '0' }, { market: '1' }, { market: 'W' }]);
  expect(asked(PB_LBM.QUERY_STOCKOPTION_INFO)).toEqual([]);
  expect(shown()).toContain('证券信息 场外基金 成功');
  await vi.waitFor(() => expect(shown().filter((line) => !line.endsWith('成功'))).toEqual([]));
  await vi.waitFor(() => expect(cache.searchStocks('payh')).toHaveLength(3));
});

it('ends the login although loads failed, shows which, and loads them when the user tries again', async () => {
  let isDown = true;
  const unlessDown = (rows: TradeRow[]) => (isDown ? undefined : rows);
  const { cache, login, events, shown, asked } = open({
    [PB_LBM.QUERY_STOCK_INFO]: ({ market }) => {
      const stocks = [stock(String(market), '1')];
      return market === '1' ? unlessDown(stocks) : stocks;
    },
    [PB_LBM.QUERY_FUTURES_INFO]: () => unlessDown([stock('F', 'IF2601')]),
    [PB_LBM.CACHE_ASSET]: () => unlessDown([{ projectid: 7 }]),
  });
  await login();
  expect(events).toContain('loginSuccess');
  expect(shown()).toEqual(expect.arrayContaining(['证券信息 上交所 加载失败', '证券信息 深交所 成功']));
  const failed = ['证券信息 上交所', '期货基础信息', '资产单元信息'];
  expect(cache.loadingList.failed).toEqual(expect.arrayContaining(failed));
  await cache.loadAgain();
  expect(cache.loadingList.failed).toHaveLength(failed.length);
  isDown = false;
  await cache.loadAgain();
  expect(cache.loadingList.failed).toEqual([]);
  expect([cache.stock('1', '1')?.name, cache.futures('F', 'IF2601')?.name, cache.asset(7)?.projectid]).toEqual([
    ...['1', 'IF2601', 7],
  ]);
  expect(asked(PB_LBM.QUERY_STOCK_INFO).filter(({ market }) => market === 'W')).toHaveLength(1);
});

it('keeps the accounts that were asked for last, though an older answer comes after theirs', async () => {
  const { cache, host } = open();
  const answers: ((rows: TradeRow[]) => void)[] = [];
  vi.spyOn(host, 'callLBM').mockImplementation(
    (funcid) =>
      new Promise((resolve) =>
        answers.push((data) => resolve({ req: null, jdata: null, data, funcid, errcode: 0, errmsg: '' })),
      ),
  );
  const loads = [cache.queryAsset(), cache.queryAsset()];
  answers[1]!([{ projectid: 7, fundacctstatus: '2' }]);
  await loads[1];
  answers[0]!([{ projectid: 7, fundacctstatus: '0' }]);
  await loads[0];
  expect(cache.data.asset).toMatchObject([{ fundacctstatus: '2' }]);
});

it('believes that no account is left only when the firm says so again', async () => {
  const told: TradeRow[][] = [[{ projectid: 7 }], [], [{ projectid: 7 }], [], []];
  const { cache, clock } = open({ [PB_LBM.CACHE_ASSET]: () => told.shift() });
  const count = async () => {
    const load = cache.queryAsset();
    await clock.advanceAsync(1000);
    const meanwhile = cache.data.asset.length;
    await clock.advanceAsync(2000);
    await load;
    return [meanwhile, cache.data.asset.length];
  };
  expect([await count(), await count(), await count()]).toEqual([
    [1, 1],
    [1, 1],
    [1, 0],
  ]);
});

it('tells what failed to load after the login, once all has ended', async () => {
  const { cache, login } = open({
    [PB_LBM.QUERY_STOCK_INFO_STOP_FLAG]: () => undefined,
    [PB_LBM.CONTINUOUS_AUCTION_TIME]: () => undefined,
    [PB_LBM.PELLMAR_RISK_QUERY]: () => undefined,
  });
  const failed = new Promise((resolve) => cache.onAllEnded(() => resolve(cache.loadingList.failed)));
  await login();
  expect(cache.loadingList.failed).toEqual([]);
  expect(((await failed) as string[]).sort()).toEqual(['合规风险证券', '证券停牌信息', '连续竞价时间']);
});

it.each([
  [false, ['工作流节点消息', '产品信息']],
  [true, ['产品信息']],
])('keeps nobody from his work for want of what only traders read, in the back office: %s', (isBackOffice, failed) => {
  const { loadingList } = new CacheStore({ ...open().host, isBackOffice });
  for (const funcid of [PB_LBM.QUERY_WORK_FLOW_ONLINE, PB_LBM.CACHE_FUND]) {
    loadingList.send(funcid, statusMapping.fail);
  }
  expect(loadingList.failed).toEqual(failed);
});

it.each([
  ['a research user', { tyuser: '1' }, [PB_LBM.SYS_PARAM]],
  ['a user without base information', { igninfoload: '1' }, [PB_LBM.SYS_PARAM, PB_LBM.QUERY_DICT, PB_LBM.CACHE_ASSET]],
])('loads no securities for %s', async (_who, row, some) => {
  const { login, events, calls, asked } = open();
  await login(row);
  expect(events).toContain('loginSuccess');
  expect(calls.map(({ funcid }) => funcid)).toEqual(expect.arrayContaining(some));
  expect([PB_LBM.QUERY_STOCK_INFO, PB_LBM.QUERY_BOND_INFO, PB_LBM.QUERY_FUTURES_INFO].flatMap(asked)).toEqual([]);
});

it('takes files before answers, and answers for files that are wrong, broken or late', async () => {
  const { cache, login, asked, clock } = open(
    { [PB_LBM.QUERY_BOND_INFO]: [stock('1', '019547')], [PB_LBM.QUERY_DICT]: [] },
    {
      '44050': file([stock('G', '00700'), stock('8', '00700'), stock('0', '000001')]),
      '44050_W': { hasArrived: true, isValid: false },
      '44055': { hasArrived: true, isValid: true, text: 'broken' },
      '44056': new Promise(() => {}),
    },
  );
  const loggedIn = login();
  await clock.advanceAsync(6000);
  await loggedIn;
  expect(['8', 'G', '0'].map((market) => cache.stock(market, market === '0' ? '000001' : '00700')?.name)).toEqual([
    '00700 (沪)',
    '00700 (深)',
    '000001',
  ]);
  expect(asked(PB_LBM.QUERY_STOCK_INFO)).toEqual([{ market: 'W' }]);
  expect(asked(PB_LBM.QUERY_DICT)).toEqual([{ loadlevel: 'E' }]);
  expect(cache.bond('1', '019547')).toMatchObject({ name: '019547', stkid: '019547SS' });
});

it('asks for a security that it lacks once, for itself and for the views that it holds, and tells when it came', async () => {
  const { cache, host, login, asked } = open({
    [PB_LBM.QUERY_STOCK_INFO]: ({ stkcode }) => (stkcode === '600000' ? [stock('8', '600000')] : []),
  });
  await login({ igninfoload: '1' });
  const requests: number[] = [];
  const answers = answersForViews(cache);
  const view = new ViewCache(host, async (topic, payload) => {
    if (Array.isArray(payload)) requests.push(payload.length);
    return JSON.parse(JSON.stringify(await answers[topic]!(payload)));
  });
  view.isReady = true;
  const arrived: string[] = [];
  view.stockInfo.onChange((stocks) => arrived.push(...stocks.map(({ name }) => name)));
  expect([view.getStockInfo('8', '600000'), view.getStockInfo('1', 'none')]).toEqual([undefined, undefined]);
  expect(await view.getStockAsync('1', 'none')).toBeUndefined();
  expect(arrived).toEqual(['600000 (沪)']);
  view.getStockInfo('1', 'none');
  await view.getStockAsync('1', 'none');
  expect(requests).toEqual([2]);
  expect(asked(PB_LBM.QUERY_STOCK_INFO)).toHaveLength(2);
  const second = new ViewCache(host, async (topic, payload) => answers[topic]!(payload));
  const found = () => second.searchStocks('600', { filter: ({ market }) => market === '8' });
  const heard = new Promise((resolve) => second.stockInfo.onChange(resolve));
  expect(found()).toEqual([]);
  await heard;
  expect(found().map(({ stkcode }) => stkcode)).toEqual(['600000']);
});

it('finds single bonds by what they are, though one is missing from the answer', async () => {
  const { cache, asked } = open({
    [PB_LBM.QUERY_BONDINFO]: ({ batchstk }) =>
      (batchstk as { rows: [string, string][] }).rows
        .filter(([, stkcode]) => stkcode !== '5')
        .map(([market, stkcode]) => stock(market, stkcode))
        .reverse(),
  });
  const wanted = Array.from({ length: 301 }, (_, n) => ({ market: '1', stkcode: String(n) }));
  const bonds = await cache.querySimpleBondInfoBatch(wanted);
  expect(bonds.map((bond) => bond?.stkcode)).toEqual(
    wanted.map(({ stkcode }) => (stkcode === '5' ? undefined : stkcode)),
  );
  expect(asked(PB_LBM.QUERY_BONDINFO)).toHaveLength(2);
});

it("has each bond's interest of the day, however it was loaded, and from the day's file", async () => {
  let interest = '1.5';
  const bond = (stkcode: string) => ({ ...stock('1', stkcode), nextbondintr: interest });
  const files: Record<string, FetchedFile> = {};
  const { cache, login, asked } = open(
    {
      [PB_LBM.QUERY_BOND_INFO]: () => [bond('1')],
      [PB_LBM.QUERY_BONDINFO]: ({ batchstk }) => (batchstk as { rows: string[][] }).rows.map(([, code]) => bond(code!)),
    },
    files,
  );
  await login();
  await cache.queryBondInfoAllFromServer();
  await cache.querySimpleBondInfoBatch([{ market: '1', stkcode: '2' }]);
  const interests = () => ['1', '2'].map((code) => Number(cache.bond('1', code)?.nextbondintr));
  expect(interests()).toEqual([1.5, 1.5]);
  interest = '0.01';
  files[`${PB_LBM.QUERY_BOND_INFO}`] = file([bond('1')]);
  const before = asked(PB_LBM.QUERY_BOND_INFO).length;
  await cache.beginDay();
  expect([interests(), asked(PB_LBM.QUERY_BOND_INFO).length]).toEqual([[0.01, 0.01], before]);
});

it('has securities, futures and options as they are on another day, and so have its views', async () => {
  let [day, isLate] = ['a', false];
  const names: Record<string, string[]> = { a: ['1', '2'], b: ['2', '3'] };
  const rows = (market: string) => names[day]!.map((code) => stock(market, code, { stkname: `${code}${day}` }));
  const files: Record<string, FetchedFile> = {};
  const { cache, host, events, asked } = open(
    {
      [PB_LBM.QUERY_STOCK_INFO]: ({ market, stkcode }) =>
        rows(String(market)).filter((row) => !stkcode || row['stkcode'] === stkcode),
      [PB_LBM.QUERY_FUTURES_INFO]: () => rows('F'),
      [PB_LBM.QUERY_STOCKOPTION_INFO]: () => (isLate ? [] : rows('X')),
    },
    files,
  );
  cache.onPreLoginCallback([{ igninfoload: '0' }], 100001);
  cache.onLogin({ markets: [...'01F'].map((market) => ({ market })), businessFlags: [{ busiflag: '5' }] });
  await cache.loadBaseInfo();
  const alone = await cache.getStockAsync('G', '2');
  const answers = answersForViews(cache);
  const view = new ViewCache(host, async (topic, payload) => answers[topic]!(structuredClone(payload)));
  await view.getStocksAsync(['2', '3'].map((stkcode) => ({ market: '1', stkcode })));
  const known = () => [
    ...[cache.stock('1', '2')?.name, cache.stock('1', '3')?.name, cache.stock('G', '2')?.name],
    ...[cache.futuresInfo, cache.stockOption].map((map) => map.values().map(({ name }) => name)),
    ...[view.stock('1', '2')?.name, view.isReady],
  ];
  expect(alone?.name).toBe('2a (深)');
  expect(known()).toEqual(['2a', undefined, '2a (深)', ['1a', '2a'], ['1a', '2a'], '2a', false]);
  day = 'b';
  files['44050'] = file(rows('1'));
  await cache.beginDay();
  isLate = true;
  await expect(cache.renewSecurities()).rejects.toThrow();
  isLate = false;
  const before = asked(PB_LBM.QUERY_STOCK_INFO).length;
  await cache.renewSecurities();
  expect(asked(PB_LBM.QUERY_STOCK_INFO)).toHaveLength(before);
  await view.reloadSecurities();
  expect(known()).toEqual(['2b', '3b', '2b (深)', ['2b', '3b'], ['2b', '3b'], '2b', false]);
  expect((await view.getStockAsync('1', '3'))?.name).toBe('3b');
  expect(events.filter((event) => event === 'securities.renewed')).toHaveLength(2);
  expect(asked(PB_LBM.QUERY_STOCK_INFO).filter(({ market, stkcode }) => market === '1' && !stkcode)).toHaveLength(1);
});

it('goes by the parameters that administrators have set since the login, and begins quotes anew only when some are others', async () => {
  const params = [{ paramid: 911932, paramvalue: '0' }];
  let isLate = false;
  let hours = [{ market: '1' }];
  let names = [{ dictitem: '1', subitem: '2' }];
  const { cache, host, login, events } = open({
    [PB_LBM.SYS_PARAM]: () => (isLate ? undefined : structuredClone(params)),
    [PB_LBM.CONTINUOUS_AUCTION_TIME]: () => hours,
    [PB_LBM.QUERY_DICT]: () => names,
  });
  const initDict = vi.spyOn(host, 'initDict');
  await login();
  const count = () => events.splice(0).filter((event) => event === 'sys.params.loaded').length;
  expect(count()).toBe(1);
  await cache.renewSettings();
  expect(count()).toBe(0);
  params[0]!.paramvalue = '1';
  isLate = true;
  await expect(cache.renewSettings()).rejects.toThrow();
  isLate = false;
  await cache.renewSettings();
  expect([cache.sysParamValue(911932), count()]).toEqual(['1', 1]);
  // a part of the firm that has just begun has none yet
  hours = names = [];
  await expect(cache.renewSettings()).rejects.toThrow();
  expect([cache.data.continuousAuctionTime, initDict.mock.lastCall?.[0]]).toMatchObject([
    [{ market: '1' }],
    [{ subitem: '2' }],
  ]);
});

it('shows as suspended what the exchanges have suspended since the list of securities was made', async () => {
  const { cache, login } = open({
    [PB_LBM.QUERY_STOCK_INFO]: ({ market }) => ['1', '2'].map((code) => stock(String(market), code, { stopflag: 'F' })),
    [PB_LBM.QUERY_STOCK_INFO_STOP_FLAG]: [{ market: '1', stkcode: '2', stopflag: 'T' }],
  });
  await login();
  const flags = () => ['1', '2'].map((code) => cache.stock('1', code)?.stopflag);
  await vi.waitFor(() => expect(flags()).toEqual(['F', 'T']));
  expect(cache.stock('1', '2')?.name).toBe('2');
});

it("knows the switches of products as they are when accounts are read anew, also a new account's", async () => {
  const product = (fundid: number, fundswitch: string) => ({ fundid, fundswitch });
  const funds = [[product(1, '98')], [product(1, '')], [product(1, ''), product(2, '98')]];
  const accounts = [{ projectid: 11, fundid: 1 }];
  const { cache, login } = open({
    [PB_LBM.CACHE_FUND]: () => (funds.length > 1 ? funds.shift()! : funds[0]!),
    [PB_LBM.CACHE_ASSET]: () => [...accounts],
  });
  await login();
  const mayGoOn = () => cache.data.fund.map((fund) => fund.hasAuthority('98'));
  expect(mayGoOn()).toEqual([true]);
  accounts.push({ projectid: 21, fundid: 2 });
  await cache.queryAccounts();
  expect([mayGoOn(), cache.asset(21)?.fundid]).toEqual([[false, true], 2]);
});

it('keeps the switches of products when a part of the firm that has just begun knows of none, and tells when they are old', async () => {
  let funds: TradeRow[] | undefined = [{ fundid: 1, fundswitch: '98' }];
  const { cache, clock, login } = open({
    [PB_LBM.CACHE_FUND]: () => funds,
    [PB_LBM.CACHE_ASSET]: [{ projectid: 11, fundid: 1 }],
  });
  await login();
  const known = funds;
  const mayGoOn = () => cache.data.fund.some((fund) => fund.hasAuthority('98'));
  funds = [];
  const asked = cache.queryAccounts();
  await clock.advanceAsync(1000);
  expect(mayGoOn()).toBe(true);
  funds = known;
  await clock.advanceAsync(5000);
  expect([(await asked).errcode, mayGoOn()]).toEqual([0, true]);
  funds = undefined;
  expect((await cache.queryAccounts()).errcode).toBe(TIMED_OUT);
});

it('keeps no account of a user whose login was given up for another one', async () => {
  let accounts: TradeRow[] | undefined = [{ projectid: 11, fundid: 1 }];
  const { cache, login } = open({ [PB_LBM.CACHE_ASSET]: () => accounts });
  await login();
  expect(cache.asset(11)).toBeDefined();
  accounts = undefined;
  await login();
  expect([cache.asset(11), cache.loadingList.failed]).toEqual([undefined, ['资产单元信息']]);
});

it('knows of a security that is watched since the login', async () => {
  const watched: TradeRow[] = [];
  const { cache, clock, login } = open({ [PB_LBM.ORDER_MONITOR_STOCK_QUERY]: () => [...watched] });
  await login();
  await clock.advanceAsync(1000);
  watched.push({ stock_code: '600066', exchange_type: '1' });
  await clock.advanceAsync(15 * 60_000);
  expect(cache.data.orderMonitoredStockRiskList).toEqual([expect.objectContaining({ stock_code: '600066' })]);
});

it('knows all that is watched when the firm tells of many at once, and a later answer comes first', async () => {
  const { cache, host } = open();
  const firm: TradeRow[] = [];
  const answers: (() => void)[] = [];
  const { callLBM } = host;
  vi.spyOn(host, 'callLBM').mockImplementation(async (funcid, params) => {
    const data = [...firm];
    const result = await callLBM(funcid, params);
    if (funcid !== PB_LBM.ORDER_MONITOR_STOCK_QUERY) return result;
    await new Promise<void>((resolve) => void answers.push(resolve));
    return { ...result, data };
  });
  const loads = ['1', '2', '3'].map((stock_code) => {
    firm.push({ stock_code });
    return cache.loadWatched();
  });
  const isOver = Promise.all(loads).then(() => true);
  while (!(await Promise.race([isOver, new Promise((resolve) => setTimeout(resolve))]))) answers.pop()?.();
  expect(cache.data.orderMonitoredStockRiskList).toHaveLength(3);
});

it('follows the changes that the firm pushes', () => {
  const { cache } = open();
  cache.updateStockCache('U', stock('G', '1'));
  expect(cache.stockInfo.size).toBe(0);
  cache.updateStockCache('A', stock('G', '1', { buyunit: '100' }));
  cache.updateStockCache('A', stock('G', '1', { buyunit: '9' }));
  cache.updateStockCache('U', { market: 'G', stkcode: '1', stopflag: 'T' });
  expect(cache.stock('G', '1')).toMatchObject({ name: '1 (深)', buyunit: 100, stopflag: 'T' });
  cache.updateStockCache('D', stock('G', '1'));
  expect(cache.stock('G', '1')).toBeUndefined();
});

it('asks once more for an algorithm that failed at the login, while the others are there', async () => {
  let failures = 2;
  const describe = ({ config_type }: TradeRow) =>
    config_type === '1002' && failures-- > 0 ? undefined : [{ config_type: config_type ?? 'all' }];
  const { cache, clock } = open({ [PB_LBM.QUERY_UNIVERSAL_CONFIG]: describe });
  const offered: boolean[] = [];
  cache.onAlgorithms(() => {
    offered.push(cache.data.algoComp.flat().some((row) => row['config_type'] === '1002'));
  });
  void cache.queryAlgoComponentAllFromServer();
  await clock.advanceAsync(1000);
  // the firm is busy for longer than a moment
  expect([offered, failures]).toEqual([[false], 1]);
  await clock.advanceAsync(10_000);
  expect(offered).toEqual([false, true]);
});

it('learns later to whom algorithms are open, where that failed at the login', async () => {
  let failures = 1;
  const access = () => (failures-- > 0 ? undefined : [{ strategy_id: '1002', right_open_flag: '1' }]);
  const { cache, clock } = open({ [PB_LBM.DEFAULT_SHOW_ALGO_QUERY]: access });
  await cache.queryDefaultShowAlgo();
  expect(cache.data.algoOpenPrivilege).toEqual([]);
  const told = vi.fn();
  cache.onAlgorithms(told);
  await clock.advanceAsync(10_000);
  expect(told).toHaveBeenCalledOnce();
  expect(cache.data.algoOpenPrivilege).toMatchObject([{ openAlgoId: '1002', isAccessOpenAlgo: true }]);
});
