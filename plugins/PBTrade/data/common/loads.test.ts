/*
 * Plays the firm's side of the loads that follow a login: answers that fail, come late, come in
 * part or change with the day. A mocked question or load function feeds the class under test, and
 * the case then checks what is kept, what is asked for again and who is told. Two rules come back
 * throughout: a failed answer does not wipe out what an earlier one brought, and a retry ends once
 * it has succeeded or been given up. Retries hang on a ManualClock, so they run when a case
 * advances it.
 */
import {
  FundAccountInfo,
  ManualClock,
  marketType,
  PB_LBM,
  PB_MENU,
  type StoreEvent,
  SYS_PARAMS,
  storeEvent,
  type Told,
  type TradeRow,
} from '@ob/trade';
import { expect, it, vi } from 'vitest';
import { AccountLoads } from './account-loads';
import { AssetPushCheck } from './asset-push-check';
import { CacheReadyMonitor } from './cache-ready-monitor';
import { ExchangeRates } from './exchange-rates';
import { FundLists } from './fund-lists';
import { FundRights } from './fund-rights';
import { HKPriceSteps } from './hk-price-steps';
import { PriceUnits } from './price-units';
import { type BaseInfo, TradeCacheStore } from './trade-cache-store';

/**
 * An answer in the form the firm gives it. Without arguments it is a success with no rows; any
 * errcode but 0 stands for a failure, whatever the rows.
 */
const told = (data: TradeRow[] = [], errcode = 0): Told => ({ errcode, errmsg: '', data, more: [] });

it('asks up to three times for accounts whose records do not come, with longer and longer pauses', () => {
  const clock = new ManualClock(0);
  // The check writes into this very reloading object and clears it again, so the case can read
  // from it which accounts are under way.
  const [reloading, load, emit, giveUp] = [{}, vi.fn(), vi.fn(), vi.fn()];
  const here = new Set<unknown>([1]);
  const accounts = () => [1, 2, 3].map((projectid) => ({ projectid }));
  // Accounts are numbers in the list but strings in what is loaded, so both forms are brought to a
  // number before they are looked up.
  const hasCome = (projectid: unknown) => here.has(Number(projectid));
  new AssetPushCheck({ clock, accounts, hasCome, reloading, load, emit, giveUp }).start();
  clock.advance(299_999);
  expect(load).not.toHaveBeenCalled();
  // The first check falls exactly at 300 000 ms. Account 1 has come by then, so 2 and 3 are asked
  // for in one call.
  clock.advance(1);
  expect(load.mock.calls).toEqual([[['2', '3']]]);
  expect(reloading).toEqual({ 2: { msg_recvid: '2', projectid: '2' }, 3: { msg_recvid: '3', projectid: '3' } });
  // Account 2 comes between two tries: it leaves reloading, is told as recovered, and the second
  // try asks for 3 alone.
  here.add(2);
  clock.advance(600_000);
  expect([load.mock.calls.at(-1), Object.keys(reloading)]).toEqual([[['3']], ['3']]);
  // Long enough for the third try and the end after it. Account 3 never came, yet nothing stays in
  // reloading and no timer is left; giveUp gets its number instead.
  clock.advance(10_000_000);
  expect([load.mock.calls.length, reloading, clock.pending]).toEqual([3, {}, 0]);
  // each is told once, as missing and as there again
  expect(emit.mock.calls).toEqual([
    [storeEvent.PIDLoseMsgReloadChange, ['2', '3']],
    [storeEvent.PIDLoseMsgRecoverChange, ['2']],
  ]);
  expect(giveUp.mock.calls).toEqual([[['3']]]);
});

it('asks again for an account whose records broke off, though its balances are pushed', async () => {
  const clock = new ManualClock(0);
  const cache = new TradeCacheStore({ data: { asset: [], fund: [] } } as unknown as BaseInfo);
  cache.setRecordsState('complete');
  const [emit, giveUp] = [vi.fn(), vi.fn()];
  // The first load apart breaks off, the later ones come whole.
  const isWhole = vi.fn(async () => true).mockResolvedValueOnce(false);
  new AssetPushCheck({
    ...{ clock, reloading: {}, emit, giveUp, accounts: () => [{ projectid: 1 }] },
    hasCome: (projectid) => cache.hasCome(projectid),
    // The check does not wait for the load, so the promise is dropped here. The case therefore
    // uses advanceAsync, which lets promises settle between the timers.
    load: (projects) => void cache.loadApart(projects, isWhole),
  }).start();
  await clock.advanceAsync(300_000);
  // A balance for the account arrives while its records are still incomplete. If that counted as
  // having come, the second load would not happen and the recovery would be told too early.
  cache.receive({ topic: 'asset', data: [{ projectid: 1 }] });
  await clock.advanceAsync(600_000);
  expect([isWhole.mock.calls.length, emit.mock.calls]).toEqual([2, [[storeEvent.PIDLoseMsgReloadChange, ['1']]]]);
  // The second load was whole, so the next check tells the recovery, and nothing is given up.
  await clock.advanceAsync(900_000);
  expect(emit.mock.lastCall).toEqual([storeEvent.PIDLoseMsgRecoverChange, ['1']]);
  expect([cache.lacksRecords(1), giveUp.mock.calls]).toEqual([false, []]);
});

it('is ready when the lists are there that it can not do without; one that fails is asked for once more', async () => {
  const { CACHE_STKHOLDER, CACHE_INDEX_INFO, SYS_BUS_PARAM } = PB_LBM;
  const events: StoreEvent[] = [];
  const writeError = vi.fn();
  // How many times each list still fails. One failure is made good by the second question, two are
  // not.
  const failures = new Map<number, number>([
    [CACHE_STKHOLDER, 1],
    [CACHE_INDEX_INFO, 2],
  ]);
  // Counts down with every question. A list that isn't in the map starts at 0 and succeeds at
  // once, and counts below 0 succeed too.
  const ask = async (funcid: number) => {
    const left = failures.get(funcid) ?? 0;
    failures.set(funcid, left - 1);
    // The row carries the number of its list, so the calls of put show which lists have arrived.
    return left > 0 ? told([], -109999) : told([{ funcid }]);
  };
  const monitor = new CacheReadyMonitor({ ask, writeError, emit: (event) => events.push(event) });
  const put = vi.fn();
  // One after the other: the first list comes at the second question, the next fails twice and is
  // never put, the last comes at once. That makes two notes of a repeated question and one of a
  // failure.
  for (const funcid of [CACHE_STKHOLDER, CACHE_INDEX_INFO, SYS_BUS_PARAM]) await monitor.load(funcid, {}, put);
  expect(put.mock.calls.map(([rows]) => rows)).toEqual([[{ funcid: CACHE_STKHOLDER }], [{ funcid: SYS_BUS_PARAM }]]);
  expect([events, monitor.isCacheReady]).toEqual([[storeEvent.BaseCacheLoadFailed], false]);
  // 28 characters are the fixed beginning of these texts; what follows them is left unchecked.
  expect(writeError.mock.calls.map(([text]) => text.slice(0, 28))).toEqual([
    '[CacheReady] Load Once More!',
    '[CacheReady] Load Once More!',
    '[CacheReady] Found Failed! [',
  ]);
  // Its two failures are used up, so the list comes now and the cache is ready. Loading it once
  // more must not tell the end a second time.
  await monitor.load(CACHE_INDEX_INFO, {}, put);
  await monitor.load(CACHE_INDEX_INFO, {}, put);
  expect([events.slice(1), monitor.isCacheReady]).toEqual([[storeEvent.BaseCacheFinished], true]);
});

it('loads exchange rates once, and again only after a failure', async () => {
  const load = vi.fn<() => Promise<TradeRow[] | undefined>>();
  load.mockResolvedValueOnce(undefined).mockResolvedValue([{ market: '1', stkcode: '019501', exchrate: '0.98765' }]);
  const rates = new ExchangeRates(load);
  // Two callers at the same moment share one question. It fails, so there is no rate yet.
  await Promise.all([rates.queryExchrateFromServer(), rates.queryExchrateFromServer()]);
  expect([load.mock.calls.length, rates.get('1', '019501')]).toEqual([1, undefined]);
  // The failure isn't remembered as an answer, so this call asks again. The one after it finds the
  // rates and asks nothing, which leaves the count at 2.
  await rates.queryExchrateFromServer();
  await rates.queryExchrateFromServer();
  // The rate comes as text and is kept as a number with three decimals: '0.98765' becomes 0.988.
  expect([load.mock.calls.length, rates.get('1', '019501')]).toEqual([2, 0.988]);
  // the next day has others, and says nothing before they are there
  load.mockResolvedValueOnce([]).mockResolvedValue([{ market: '1', stkcode: '019501', exchrate: '0.9' }]);
  // An empty answer counts as a failure for a new day. The caller hears of it by the rejection,
  // and the old rate stays in use until a renewal brings rows.
  await expect(rates.renew()).rejects.toThrow();
  expect(rates.get('1', '019501')).toBe(0.988);
  await rates.renew();
  expect([load.mock.lastCall, rates.get('1', '019501')]).toEqual([[true], 0.9]);
});

it('has the ETFs of the day before until the firm has some of the new one, and those of who logs in too early', async () => {
  const clock = new ManualClock();
  const lists = new FundLists({ stock: () => undefined });
  // Each question for the ETF list takes the next entry: nothing, day 1, nothing, day 2.
  const days: TradeRow[][] = [[], [{ tradingday: '1' }], [], [{ tradingday: '2' }]];
  const ask = vi.fn(async (funcid: number) =>
    told(
      funcid === PB_LBM.QUERY_ETF_BASE_INFO ? days.shift()?.map((row) => ({ ...row, market: '1', stkcode: 'A' })) : [],
    ),
  );
  // Advancing brings a due retry, and the awaits give its answer a turn to arrive before the list
  // is read.
  const dayOf = async (pause: number) => {
    await clock.advance(pause);
    await clock.advance(0);
    return lists.etf('1', 'A')?.['tradingday'];
  };
  // The first answer is empty, so there is no ETF at all until the question is repeated within 30
  // seconds.
  lists.load(ask, clock);
  expect(await dayOf(0)).toBeUndefined();
  expect(await dayOf(30_000)).toBe('1');
  // Empty again, but this time there is a list of the day before. It stays until the repeated
  // question brings day 2.
  lists.load(ask, clock);
  expect(await dayOf(0)).toBe('1');
  expect(await dayOf(30_000)).toBe('2');
});

it('asks again for the price steps of Hong Kong that did not come with a new day', async () => {
  // One band from 0 to 10 for type 'A'. The stock below is of that type and the price asked for is
  // 5, so this band gives the step.
  const bands = (priceunit: string) => told([{ hk_stktype: 'A', startprice: '0', endprice: '10', priceunit }]);
  const ask = vi.fn(async () => bands('0.01'));
  const steps = new HKPriceSteps(ask, { stock: () => ({ hk_stktype: 'A' }) } as never);
  // Nothing has been loaded yet, so there is nothing to renew and no question goes out.
  await steps.renew();
  expect(ask).not.toHaveBeenCalled();
  await steps.load();
  // The first renewal fails and must leave the step at 0.01; the second brings 0.005.
  ask.mockResolvedValueOnce(told([], -1)).mockResolvedValue(bands('0.005'));
  await expect(steps.renew()).rejects.toThrow();
  expect(steps.of(marketType.ggt, '00700', '5')).toBe(0.01);
  await steps.renew();
  expect(steps.of(marketType.ggt, '00700', '5')).toBe(0.005);
});

it('asks again for the lists of an account that did not come at the login', async () => {
  const clock = new ManualClock();
  const asset = [{ projectid: 1, busiflag: '3', pathtype: 'a', fundacctstatus: '0' }];
  const cache = new TradeCacheStore({ data: { asset, fund: [] } } as unknown as BaseInfo);
  // While this is set, one of the credit lists fails and the others come. So the account has its
  // collateral and still counts as lacking lists.
  let isBusy = true;
  const ask = vi.fn(async (funcid: number) =>
    isBusy && funcid === PB_LBM.QUERY_TARGET_STOCK_INFO
      ? told([], -109999)
      : told([{ market: '1', stkcode: '600000' }]),
  );
  const changes = { addAccounts() {}, loseAccounts() {}, barAccounts() {}, checkPushes() {} };
  const asking = { ask, subscribeTopic: () => ({ dispose() {} }), refreshAccounts: async () => told() };
  await new AccountLoads({ clock, cache, ...asking, ...changes }).setUp();
  const lacks = () => cache.asset(1)!.lacksCreditLists;
  expect([lacks(), cache.asset(1)!.getCollateral('1', '600000')]).toEqual([true, expect.anything()]);
  // The first retry falls into the busy time and fails like the login did, so another one has to
  // follow it.
  await clock.advanceAsync(30_000);
  isBusy = false;
  const changed = vi.fn();
  cache.on(storeEvent.AssetChange, changed);
  // This retry succeeds. The change is told once, and no timer may be left behind.
  await clock.advanceAsync(30_000);
  expect([lacks(), changed.mock.calls.length, clock.pending]).toEqual([false, 1, 0]);
});

it("knows a bond's price unit after one question, and takes the usual one when the firm does not say", async () => {
  // Three kinds of answer: code '1' gets an error, code '9' is silently left out, and others get a
  // unit of 0.0001.
  const ask = vi.fn(async (_funcid: number, params: object = {}) => {
    const { market, stkcode, tradingtype } = params as Record<string, string>;
    if (stkcode === '1') return told([], 5);
    const codes = stkcode!.split(',').filter((code) => code !== '9');
    return told(codes.map((code) => ({ market, stkcode: code, tradingtype, priceunit: '0.0001' })));
  });
  const units = new PriceUnits(ask);
  // The precision is the number of decimals of the unit: 4 for '0.0001'. The same question again
  // is answered from memory, so ask has been called once.
  expect(await units.getFixedIncomePriceUnit('1', '019501', '2')).toMatchObject({ priceunit: '0.0001', precision: 4 });
  expect(await units.getFixedIncomePriceUnit('1', '019501', '2')).toMatchObject({ precision: 4 });
  expect(ask).toHaveBeenCalledOnce();
  // The firm gives an error, so the usual unit 0.001 with 3 decimals is taken instead of failing.
  expect(await units.getFixedIncomePriceUnit('1', '1', '2')).toMatchObject({ priceunit: 0.001, precision: 3 });
  expect(await units.getFixedIncomePriceUnit('1', '019501', '')).toMatchObject({ precision: 3 });
  // 019501 is known for this trading type, so the question names just the other two. Code 9 gets
  // no answer and is absent from the result rather than filled with the usual unit.
  const many = await units.getBondTradeInfo('1', ['019501', '9', '019502'], '2');
  expect([...many.keys()]).toEqual(['1:019501:2', '1:019502:2']);
  expect(ask.mock.lastCall?.[1]).toMatchObject({ stkcode: '9,019502' });
});

it('loads what belongs to an account by its kind, and keeps the old list when the new one does not come whole', async () => {
  const asset = [
    { projectid: 1, busiflag: '3', pathtype: 'a', fundacctstatus: '0' },
    { projectid: 2, busiflag: '1', pathtype: '2', fundacctstatus: '0' },
    { projectid: 3, busiflag: '0', pathtype: '2', fundacctstatus: '0' },
    { projectid: 4, busiflag: '3', pathtype: 'a', fundacctstatus: '1' },
  ];
  const data = { asset, fund: [] };
  const cache = new TradeCacheStore({ data } as unknown as BaseInfo);
  // The market whose questions fail. Questions that name no market are not affected by it.
  let failing = '';
  const ask = vi.fn(async (funcid: number, params: object = {}) => {
    const { market = '', projectid } = params as Record<string, string>;
    if (market && market === failing) return told([], 7);
    if (funcid === PB_LBM.QUERY_FUTURES_MARGIN)
      return told([{ projectid, market: 'F', stkcode: 'IF2701', specu_buy: '0.12' }]);
    return told([{ projectid, pathtype: 'a', market, stkcode: '600000', rzmarginrate: '1.00', enable_qty: '5' }]);
  });
  const subscribeTopic = vi.fn(() => ({ dispose() {} }));
  // Puts a new list in place: account 4 is now active, and 5 is a copy of 3 that the user didn't
  // have before. The first call doesn't get here, because a single failed answer is queued for it
  // below.
  const refreshAccounts = vi.fn(async () => {
    data.asset = [...asset.map((row) => ({ ...row, fundacctstatus: '0' })), { ...asset[2]!, projectid: 5 }];
    return told();
  });
  refreshAccounts.mockResolvedValueOnce(told([], 7));
  const [addAccounts, loseAccounts, barAccounts] = [vi.fn(), vi.fn(), vi.fn()];
  const changes = { clock: new ManualClock(), addAccounts, loseAccounts, barAccounts, checkPushes() {} };
  const loads = new AccountLoads({ cache, ask, subscribeTopic, refreshAccounts, ...changes });
  await loads.setUp();
  const credit = cache.asset(1)!;
  expect(credit.getCollateral('1', '600000')).toBeDefined();
  // Numbers come as text and are kept as numbers: '1.00' is 1 here, and the margin '0.12' below is
  // 0.12.
  expect(credit.getTargetStock('0', '600000')).toMatchObject({ rzmarginrate: 1 });
  expect(cache.getCreditCashPublicByMarketCode('a', '1', '600000')).toMatchObject({ enable_qty: '5', cash_type: '1' });
  expect(cache.futuresMargin(2, 'F', 'IF2701')).toMatchObject({ specu_buy: 0.12 });
  expect(subscribeTopic).toHaveBeenCalledOnce();
  // Takes the calls out of the mock's log as it reads them, so each use tells of the questions
  // since the last one. Where the result is thrown away, it just empties the log.
  const askedFor = () => new Set(ask.mock.calls.splice(0).map(([, params]) => (params as TradeRow)['projectid']));
  // Account 3 is of a kind that has no such lists, and 4 was not active at the login.
  expect(askedFor()).toEqual(new Set([1, 2]));
  // of another day, or not at all
  ask.mockResolvedValueOnce(told([], 7));
  // The renewal fails as a whole, and the margin of the earlier day remains.
  await expect(loads.renewMargins()).rejects.toThrow();
  expect(cache.futuresMargin(2, 'F', 'IF2701')).toMatchObject({ specu_buy: 0.12 });
  ask.mockResolvedValueOnce(told([{ projectid: 2, market: 'F', stkcode: 'IF2701', specu_buy: '0.15' }]));
  await loads.renewMargins();
  expect(cache.futuresMargin(2, 'F', 'IF2701')).toMatchObject({ specu_buy: 0.15 });
  // Changed by hand, so that a renewal shows by the quantity going back to 5.
  cache.setCreditCashPublic('a', '1', '600000', { enable_qty: '0' });
  ask.mockResolvedValueOnce(told([], 7));
  // One list fails and the renewal rejects, but each list stands for itself: the old collateral is
  // kept, while the cash list that did come has replaced the changed one.
  await expect(loads.renewCreditLists()).rejects.toThrow();
  expect(credit.getCollateral('1', '600000')).toBeDefined();
  expect(cache.getCreditCashPublicByMarketCode('a', '1', '600000')).toMatchObject({ enable_qty: '5' });
  await loads.renewCreditLists();
  askedFor();

  // after a gap in the line any of them may have changed: only what was activated has no lists yet
  await loads.changed(PB_LBM.CACHE_ASSET, 0);
  // one that the user hadn't at his login has cards of its own, which are told of all accounts together
  expect(ask).toHaveBeenCalledWith(PB_LBM.CACHE_STKHOLDER, {});
  // undefined comes from the question for cards, which names no account. 1 and 2 have their lists
  // and are not asked for again.
  expect(askedFor()).toEqual(new Set([undefined, 4]));
  // Each call gets an array of accounts, so two levels are taken off to reach the accounts
  // themselves.
  expect(addAccounts.mock.calls.flat(2)).toMatchObject([{ projectid: 5 }]);
  expect(loseAccounts).not.toHaveBeenCalled();
  // what was asked for before may take longer
  const slow = loads.setUp();
  // This later set-up has nothing to wait for. If settled followed the latest one alone, it would
  // resolve before the slow one and hasCome would still be false.
  void loads.setUp([]);
  let hasCome = false;
  void slow.then(() => (hasCome = true));
  await loads.settled;
  expect(hasCome).toBe(true);
  askedFor();

  failing = '0';
  // The question for market '0' fails, so the collateral known for it must survive. The retry 30
  // seconds later asks for account 1 alone and leaves no timer behind.
  await loads.changed(PB_LBM.QUERY_CLTRL_INFO, 1);
  expect(credit.getCollateral('0', '600000')).toBeDefined();
  // the firm says only once that it has changed
  askedFor();
  failing = '';
  await changes.clock.advanceAsync(30_000);
  expect([askedFor(), changes.clock.pending]).toEqual([new Set([1]), 0]);
});

it('tells once of accounts that were given and taken together, though the firm says it of each', async () => {
  const [kept, taken, given, barred] = [1, 2, 3, 4].map((projectid) => ({
    ...{ projectid, busiflag: '0', fundacctstatus: '0', operflag: '1' },
  }));
  const data = { asset: [kept, taken, barred], fund: [] };
  const cache = new TradeCacheStore({ data } as unknown as BaseInfo);
  let failures = 0;
  const refreshAccounts = async () => {
    // With 0 the first call succeeds, and the count going negative changes nothing. Set to 5,
    // exactly the next five calls fail.
    if (failures-- > 0) return told([], -109999);
    // The answer comes in a later turn of the event loop, so the second message arrives while the
    // first is still being worked on.
    await new Promise(setImmediate);
    data.asset = next;
    return told();
  };
  // The list after the change: 2 is gone, 3 is new, and 4 is still there but with operflag '0'. It
  // is declared after the function that reads it, which works because that function isn't called
  // before.
  let next = [kept, given, { ...barred!, operflag: '0' }];
  const [addAccounts, loseAccounts, barAccounts] = [vi.fn(), vi.fn(), vi.fn()];
  const clock = new ManualClock();
  const host = { clock, cache, ask: async () => told(), subscribeTopic: () => ({ dispose() {} }), checkPushes() {} };
  const loads = new AccountLoads({ ...host, refreshAccounts, addAccounts, loseAccounts, barAccounts });
  // Two messages, but the refreshed list holds all the changes. Each account must be told once,
  // whichever message finds it.
  await Promise.all([2, 3].map((projectid) => loads.changed(PB_LBM.CACHE_ASSET, projectid)));
  expect(addAccounts.mock.calls.flat(2)).toMatchObject([{ projectid: 3 }]);
  expect(loseAccounts.mock.calls.flat(2)).toMatchObject([{ projectid: 2 }]);
  expect(barAccounts.mock.calls.flat(2)).toMatchObject([{ projectid: 4 }]);
  const isBarred = () => [1, 2, 3, 4].map((projectid) => loads.isBarred(projectid));
  // An account that was taken counts as barred, just like one that is there but may not be used.
  expect(isBarred()).toEqual([false, true, false, true]);
  next = [kept, taken, given, barred];
  // the firm is busy for minutes, and doesn't say it once more
  failures = 5;
  // Not awaited, since it can't settle before the clock has moved: five tries fail first, all
  // within the five minutes.
  void loads.changed(PB_LBM.CACHE_ASSET, 0);
  await clock.advanceAsync(5 * 60_000);
  // setImmediate is real and doesn't follow the manual clock, so the last answer needs a real turn
  // of the event loop too.
  await new Promise(setImmediate);
  expect(isBarred()).toEqual([false, false, false, false]);
});

it("tells at once of an account that was taken, though the switches of products don't come", async () => {
  const [kept, taken] = [1, 2].map((projectid) => ({ projectid, busiflag: '0', fundacctstatus: '0', operflag: '1' }));
  const data = { asset: [kept, taken], fund: [] };
  const cache = new TradeCacheStore({ data } as unknown as BaseInfo);
  // The account list is replaced although the answer is an error, so the caller must look at the
  // list and not at the errcode alone.
  const refreshAccounts = async () => {
    data.asset = [kept];
    return told([], -109999);
  };
  const loseAccounts = vi.fn();
  const changes = { addAccounts() {}, loseAccounts, barAccounts() {}, checkPushes() {} };
  const asking = { ask: async () => told(), subscribeTopic: () => ({ dispose() {} }), refreshAccounts };
  const clock = new ManualClock();
  const loads = new AccountLoads({ clock, cache, ...asking, ...changes });
  // The refresh never succeeds here, so awaiting this call could hang the case.
  void loads.changed(PB_LBM.CACHE_ASSET, 2);
  await clock.advanceAsync(0);
  expect([loads.isBarred(2), loseAccounts.mock.calls.flat(2)]).toMatchObject([true, [{ projectid: 2 }]]);
  // it isn't told again with each try
  await clock.advanceAsync(20 * 60_000);
  expect(loseAccounts).toHaveBeenCalledOnce();
});

// Each row changes one condition of the allowed case, and any one of them is enough to forbid the
// export. For funds, a single one without '97' in its fundswitch forbids it for all.
it.each([
  ['all may', {}, true],
  ['one product may not', { funds: [fund(1, '95,97'), fund(2, '95')] }, false],
  ['the firm has switched it off', { parameter: '0' }, false],
  ['nobody is logged in', { isLoggedIn: false }, false],
  ['the user has no menu for it', { menus: [] as number[] }, false],
])('records are exported by themselves: %s', (_what, change, isAllowed) => {
  const given = {
    funds: [fund(1, '95,97')],
    parameter: '1',
    isLoggedIn: true,
    menus: [PB_MENU.FILE_FILE_EXPORT] as number[],
  };
  // The change is laid over the allowed case, so what a row doesn't name stays as it was.
  const { funds, parameter, isLoggedIn, menus } = { ...given, ...change };
  const rights = new FundRights({
    ...{ funds: () => funds, sysParam: () => parameter, isLoggedIn: () => isLoggedIn },
    hasMenu: (menuid) => menus.includes(menuid),
  });
  expect(rights.canAutoExport()).toBe(isAllowed);
  // The value given is compared with the parameter itself: '1' fits unless the row has switched it
  // to '0', and 3 fits neither.
  expect(rights.checkSysAndFundAuth(SYS_PARAMS.DATA_AUTO_EXPORT_ENABLE, '1')).toBe(parameter === '1');
  expect(rights.checkSysAndFundAuth(SYS_PARAMS.DATA_AUTO_EXPORT_ENABLE, 3)).toBe(false);
});

/**
 * A function declaration is hoisted, and it has to be: the table above calls it while the module
 * is still being evaluated.
 */
function fund(fundid: number, fundswitch: string) {
  return new FundAccountInfo({ fundid, fundswitch });
}
