/*
 * Each case builds its own subject, surrounds it with mocks and looks at what it hands on:
 * messages posted, callbacks called, events of the cache. No state is shared between the cases.
 * Where time matters it moves through a ManualClock, so the seconds and counts expected follow
 * from the numbers given here.
 */
import { Emitter, ManualClock, storeEvent, type TradeRow, toldSecurities } from '@ob/trade';
import { expect, it, vi } from 'vitest';
import { Asset } from './account';
import { AgentLine } from './agent-line';
import { ContractTeller } from './contract-teller';
import { GatewayOrders, gatewayOrder } from './gateway-order';
import { LoginStream } from './login-stream';
import { type BaseInfo, TradeCacheStore } from './trade-cache-store';

/**
 * Just the account and fund lists are given. The cast hides the rest of BaseInfo, so code that
 * reads another part of it would find undefined.
 */
const emptyCache = () => new TradeCacheStore({ data: { asset: [], fund: [] } } as unknown as BaseInfo);

it('asks for pushes that are missing, but not for those of records that are being loaded anew', () => {
  const heard = new Emitter<unknown>();
  const [loadMissing, validInterval, postMessage] = [vi.fn(), vi.fn(), vi.fn()];
  const line = new AgentLine({
    channel: { postMessage, onMessage: heard.event },
    session: () => ({
      ...{ startTime: 1, login: {}, isT0User: false, isSimpleTradeUser: false, assetCount: 2, isLoaded: false },
      ...{ checkInterval: 3, longestSilence: 0 },
    }),
    securities: () => [{ market: '1', stkcode: '600055', name: '甲', stktype: '0', stkstatus: 'N' }] as never,
    // Keyed by account number. 1002 is under way already, so a message that names it alone must
    // not lead to another load.
    reloading: () => ({ 1002: {} }),
    ...{ loadMissing, validInterval, report() {} },
  });
  heard.fire({ type: 'PBMSG_FIXED', payload: { 1002: 7 } });
  expect(loadMissing).not.toHaveBeenCalled();
  // 1001 has no entry in reloading, so it alone is asked for. It comes out as '1001' because the
  // keys of an object are strings.
  heard.fire({ type: 'PBMSG_FIXED', payload: { 1001: 5, 1002: 7 } });
  expect(loadMissing.mock.lastCall?.[0]).toMatchObject({ keys: ['recvid', 'lastsno'], rows: [['1001', 5]] });
  heard.fire({ type: 'VALID_PBASSET', payload: { currTime: 99, CHECK_PBASSET_CALC_INTERVAL: 10_000 } });
  expect(validInterval).toHaveBeenCalledWith(10_000);
  line.ready();
  expect(postMessage).toHaveBeenCalledWith({
    type: 'READY',
    payload: expect.objectContaining({
      ...{ MAX_CHECK_MSG_RECVTIME: 5, CHECK_MSG_INTERVAL: 3000, ASSETNUM: 2 },
      CACHE: { stockInfo: expect.any(String), inFirstDayList: [] },
    }),
  });
  // The securities travel as one text. Read back, they are keyed by market and code, and of this
  // row they hold the name and type but not stkstatus.
  expect([...toldSecurities(postMessage.mock.lastCall?.[0].payload.CACHE.stockInfo)]).toEqual([
    ['1:600055', { name: '甲', stktype: '0' }],
  ]);
});

it('follows the login load part by part, and tells its end once', () => {
  const clock = new ManualClock();
  // The load was asked for at 1000 and ends at 5500: (5500 - 1000) / 1000 gives the 4.5 seconds
  // told below.
  clock.advance(5500);
  const cache = emptyCache();
  const [onPart, onFinished, onEvent] = [vi.fn(), vi.fn(), vi.fn()];
  const shown: string[] = [];
  cache.on(storeEvent.LoadingFinished, onEvent);
  const stream = new LoginStream({
    ...{ clock, cache, onPart, onFinished, startedAt: () => 1000 },
    showProgress: (payload) => shown.push(...payload.map(({ name }) => name)),
  });
  stream.receive([{ remark: '0.50', projectid: 1001 }]);
  stream.receive([{ remark: 'loading.finished' }]);
  // A repeated end still shows progress, hence the doubled last line, but hasFinished stops it
  // before the callback and the event.
  stream.receive([{ remark: 'loading.finished' }]);
  expect(shown).toEqual(['资产单元1001流水', '资产单元流水全部', '资产单元流水全部']);
  expect([onPart.mock.calls, onFinished.mock.calls, onEvent.mock.calls]).toEqual([
    [['0.50']],
    [[4.5]],
    [['loading.finished']],
  ]);
});

it('gives the local gateway the accounts with their money, and lets it export only what may be exported', () => {
  const cache = emptyCache();
  cache.receive({ topic: 'asset', data: [{ kid: 'a', projectid: 1, netasset: 5, fee: 1 }] });
  // Account 2 has had no push, so its entry in the order has no minDetail.
  const accounts = [
    { projectid: 1, fundid: 7 },
    { projectid: 2, fundid: 8 },
  ].map((row) => new Asset(row, cache));
  // Just fund 7 may export. Account 1 belongs to it and is listed for export; account 2 is in the
  // order all the same.
  const funds = [7, 8].map((fundid) => ({ fundid, hasAuthority: () => fundid === 7 })) as never[];
  const data = { accounts, funds, fileTradeMode: 'speedMode', ipos: [], shareholders: [{ secuid: 'B1' }] };
  const order = gatewayOrder({ ...data, address: { ip: '127.0.0.1', port: 12011 } });
  // it travels as JSON
  expect(JSON.parse(JSON.stringify(order))).toEqual({
    ...{ type: 'createWs', mode: 'mini', IPSetting: { ip: '127.0.0.1', port: 12011 } },
    cache: {
      ...{ IPOInfo: [], secuidDatasAll: [{ secuid: 'B1' }], authExportProjectIdInfo: { 1: 1 } },
      asset: [
        { projectid: 1, fundid: 7, minDetail: { projectid: 1, netasset: 5 } },
        { projectid: 2, fundid: 8 },
      ],
    },
  });
});

it('tells the gateway of accounts only when others may be exported than before', () => {
  let exported = { 1: 1 };
  const send = vi.fn();
  const orders = new GatewayOrders(() => ({ cache: { authExportProjectIdInfo: exported } }), send);
  orders.tell();
  orders.accountsChanged();
  expect(send).toHaveBeenCalledTimes(1);
  // The getter reads this variable at each call, so a new object here is what the orders compare
  // next.
  exported = {} as typeof exported;
  orders.accountsChanged();
  expect(send).toHaveBeenCalledTimes(2);
});

// Records come at 0, 400, 800 and 1200 ms. An interval of 1000 leaves room for two events, 5000
// for the first one only, and without an interval each record is told. An account's own entry goes
// before '*'.
it.each([
  ['own', { 9: 1000, '*': 5000 }, 2],
  ["everybody's", { '*': 5000 }, 1],
  ['no', {}, 4],
])('tells of credit contracts as seldom as the firm wants: by %s interval', async (_whose, creditContract, count) => {
  const clock = new ManualClock(0);
  const cache = emptyCache();
  const teller = new ContractTeller(cache, clock);
  teller.start();
  const paramvalue = JSON.stringify({ creditContract });
  const data: TradeRow[] = [{ paramname: 'TradeRecodeEmitEventInterval', paramvalue }];
  await teller.setCalcCreditContractChangeHandlerInterval(async () => ({ errcode: 0, errmsg: '', data, more: [] }), 9);
  const told = vi.fn();
  cache.on(storeEvent.CalcCreditContractChange, told);
  for (let turn = 0; turn < 4; turn++) {
    cache.receive({ topic: 'credit.contract', data: [{ kid: `c${turn}` }] });
    clock.advance(400);
  }
  expect(told).toHaveBeenCalledTimes(count);
});
