/*
 * Tests the ETF store and its channel against a scripted trading window and a clock that moves
 * only when a test advances it. The open() helper wires them together and hands back the arrays in
 * which it records messages sent, functions asked for and codes looked up. So tests can check what
 * went out as well as what the store holds. Retries and the notice of silence hang on clock
 * timers, so they happen only once a test moves the time on.
 */
import { ManualClock, QuoteWatch, type Stock, type TradeRow, toDisposable } from '@ob/trade';
import { expect, it } from 'vitest';
import { EtfChannel } from './etf-channel';
import { EtfStore } from './etf-store';
import { defaultSetting } from './trade-setting';

/** A trading window that answers what it is told to, and a page that speaks with it. */
function open(answers: Readonly<Record<string, unknown>> = {}, funds: readonly TradeRow[] = [], errcode = 0) {
  const asked: unknown[] = [];
  const sent: [string, unknown][] = [];
  const heard = new Map<string, (message: { payload?: unknown }) => void>();
  const looked: unknown[] = [];
  const clock = new ManualClock(5);
  const channel = new EtfChannel(
    {
      on(topic, listener) {
        heard.set(topic, listener);
        return toDisposable(() => heard.delete(topic));
      },
      async request(topic, payload) {
        sent.push([topic, payload]);
        // A topic that `answers` doesn't name gets an undefined payload.
        return { payload: answers[topic] };
      },
      async requestCacheSync(options) {
        sent.push(['sync', options]);
      },
    },
    clock,
  );
  const store = new EtfStore({
    ...{ clock, channel, user: { orgid: 1001 }, since: () => '20260610' },
    async ask(funcid) {
      asked.push(funcid);
      // The same errcode goes to each function, so one other than 0 fails the list and the menu
      // subscription alike.
      return { errcode, errmsg: '', data: funcid === 922013 ? [...funds] : [], more: [] };
    },
    cache: {
      // Code 3 is a security that the cache doesn't know, code 4 one with another trdid. The test
      // of the ETF list needs both to see them left out.
      stock: (_market, code) => (code === '3' ? undefined : ({ trdid: code === '4' ? '1' : '0' } as unknown as Stock)),
      getStocksAsync: async (wanted) => looked.push(...wanted.map(({ stkcode }) => stkcode)),
      sysParamValue: () => '',
    },
  });
  return { sent, heard, looked, channel, store, clock, asked };
}

it('no answer is no record of the trade', async () => {
  const silence = { errcode: -1, errno: -1, errmsg: 'timeout', data: [] };
  const { channel, store } = open({ callPBCacheEvent: silence, queryOrSaveClientSetting: silence });
  expect((await channel.pbCacheStore('getNotice')).payload).toBeUndefined();
  // No setting has been read here, so the store refuses with -1 by itself, and what it has in
  // memory stays the default.
  expect(await store.saveTradeSetting({ ...defaultSetting, range_default: '9' })).toMatchObject({ errcode: -1 });
  expect(store.tradeSetting.range_default).toBe(defaultSetting.range_default);
});

it('tells of other accounts when this page has them, and wishes say when they were pressed', async () => {
  const { sent, heard, channel } = open();
  const before = await new Promise((resolve) => {
    // The copy is taken when the page is told, so it shows that the sync was requested before that
    // and not after.
    channel.on('CacheAssetInfoChange', () => resolve([...sent]));
    heard.get('CacheAssetInfoChange')!({});
  });
  expect(before).toEqual([['sync', { cacheKeys: ['asset'], user: false }]]);
  channel.ubSubscribeStock({ market: '1', stkcode: '510050' });
  channel.doTrade({
    projectid: 1,
    market: '1',
    stkcode: '5',
    bsflag: '0B',
    price: '1',
    num: '1',
    etfcode: '',
    profit_sno: '',
  });
  // The clock starts at 5 and hasn't moved, hence pressedAt 5. An empty object matches whatever
  // that payload holds.
  expect(sent.slice(1)).toMatchObject([
    ['unSubscribeStock', {}],
    ['doTrade', { pressedAt: 5 }],
  ]);
});

it('who wants an order, and hears nothing of the trading window, is told soon that its outcome is unknown', async () => {
  const clock = new ManualClock(5);
  let answer = (_message: { payload?: unknown }) => {};
  const line = {
    ...{ on: () => toDisposable(() => {}), requestCacheSync: async () => undefined },
    // Each request replaces `answer`, so only the latest one can be answered.
    request: () => new Promise<{ payload?: unknown }>((resolve) => (answer = resolve)),
  };
  const channel = new EtfChannel(line, clock);
  const told: string[] = [];
  channel.onSilence((text) => told.push(text));
  channel.operateInstr({ operation: 'issueOrders', dataList: [] });
  answer({ payload: { errcode: 0 } });
  // A real timer lets the promise callbacks of the answer finish before the manual clock jumps.
  // Without it the order could still count as unanswered.
  await Promise.resolve().then(() => new Promise((resolve) => setTimeout(resolve)));
  clock.advance(60_000);
  expect(told).toEqual([]);
  channel.operateInstr({ operation: 'issueOrders', dataList: [] });
  clock.advance(5000);
  expect(told).toEqual([expect.stringContaining('补单是否已执行未知')]);
});

it('lists each ETF once that there may be something to gain from', async () => {
  const fund = { market: '1', etftype: '1', chaneltype: '0', updatedate: '20260610' };
  const { store } = open({}, [
    { ...fund, ofcode: '1', chaneltype: '1' },
    { ...fund, ofcode: '1' },
    { ...fund, ofcode: '2', updatedate: '20260609' },
    { ...fund, ofcode: '3' },
    { ...fund, ofcode: '4' },
    { ...fund, ofcode: '5', etftype: '2', ext_etftype: '1' },
    { ...fund, ofcode: '6', etftype: '2', ext_etftype: '2' },
    { ...fund, ofcode: '7', etftype: '4' },
  ]);
  await store.loadBaseInfo();
  // Each text is ofcode followed by chaneltype. Code 1 comes twice, and the later row wins because
  // its chaneltype 0 is less than 1: '10'. Code 2 is a day older than `since`, and 3 and 4 fail by
  // what the cache says of them.
  expect(store.ETFArbitrageBaseInfo.map(({ ofcode, chaneltype }) => ofcode + chaneltype)).toEqual(['10', '50']);
});

it('an ETF is known by the code that trades, too: the quick order is about that one', async () => {
  const { store, looked } = open({}, [
    { market: '1', ofcode: '510051', etfcode0: '510050' },
    { market: '2', ofcode: '159919', etfcode0: '159919' },
  ]);
  await store.loadBaseInfo();
  // The second ETF has the same code twice and is looked up once, so two ETFs make three codes.
  expect(looked).toEqual(['510051', '510050', '159919']);
});

it('what fails is tried again once in ten seconds, however often it was asked for', async () => {
  const { store, clock, asked } = open({}, [], 5);
  await Promise.all([store.loadBaseInfo(), store.loadBaseInfo(), store.subscribeMenu(), store.loadBaseInfo()]);
  asked.length = 0;
  await clock.advanceAsync(20_000);
  // A failure replaces the timer planned under its name, so three failed loads leave one retry.
  // That one runs at 10 seconds, fails and plans the next at 20: two rounds of two questions.
  expect(asked.sort()).toEqual([90230, 90230, 922013, 922013]);
});

it('who has no live quotes and comes back to a security finds its price, though nobody has traded it since', async () => {
  const { store, clock } = open();
  const watch = new QuoteWatch({
    ...{ clock, quotes: store.quotes, unsubscribeDelay: () => 0, isPolling: () => false, queryQuote: async () => [] },
    live: { sub: async () => ({ subId: '' }), unsub() {} },
    futures: { follow: () => toDisposable(() => {}) },
  });
  watch.destroy();
  const quote = { market: '1', stkcode: '510050', time: '20260610113000000', lastprice: 2.5, maxrisevalue: 2.75 };
  // The quote has the same time on both visits, and `heard` starts empty on each. The second visit
  // passes only if a quote no newer than the stored one is still delivered.
  for (const visit of ['first', 'second']) {
    const heard: unknown[] = [];
    const following = watch.follow(
      quote,
      ({ maxrisevalue }) => heard.push(maxrisevalue),
      () => {},
    );
    await clock.advanceAsync(100);
    store.takeLatest('1', '510050', quote);
    expect(heard, visit).toEqual([2.75]);
    await clock.advanceAsync(60_000);
    following.dispose();
  }
});
