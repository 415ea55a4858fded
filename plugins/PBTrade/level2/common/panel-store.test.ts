import type { CachedQuote } from '@ob/trade';
import { ManualClock, type Security, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { TestLevel2Hub } from './hub.testing';
import { bookScreens, panelSettings } from './panel-settings';
import { type KnownPicture, Level2PanelStore, WAITING } from './panel-store';

const bank = { market: '0', stkcode: '000001', name: '银行' };
const other = { market: '0', stkcode: '000002', name: '地产' };
/** 10.00 and 10.01 yuan, 5 and 3 lots. */
const body = { TradePx: 10_010_000, bidPrice: [10_000_000], bidOrderQty: [50_000], offerPrice: [10_010_000] };
/**
 * Prices are in millionths: 10_100_000 is read as 10.10. This high and low lie inside those of
 * `level1`, so a test can tell which of the two has set a figure.
 */
const book = { ...body, offerOrderQty: [30_000], HighPx: 10_100_000, LowPx: 9_900_000, PrevClosePx: 10_000_000 };
/**
 * Months count from 0, so day 4 is 4 January. It is local time, as the store also reads the local
 * date from it: 20270104.
 */
const madeAt = (day: number, hour: number) => ({ _FETimestamp: new Date(2027, 0, day, hour).getTime() });

/** What was promised has come. */
async function settle(clock: ManualClock) {
  // Moves no time, so no drawing or query that waits for a later moment runs. Several rounds are
  // needed as one promise often waits for another.
  for (let step = 0; step < 5; step++) await clock.advance(0);
}

function open(screen: keyof typeof bookScreens = 'plus', stored = {}, security: Partial<Security> = {}) {
  const clock = new ManualClock();
  const hub = new TestLevel2Hub();
  const quotes = new Set<(quote: CachedQuote) => void>();
  const faults = new Set<(fault: string) => void>();
  const asked: number[] = [];
  const answers: TradeRow[] = [];
  const kept: [string, unknown][] = [];
  const known = new Map<string, KnownPicture>();
  // Trades are on unless `stored` says otherwise, and the default interval is 100 ms, on which the
  // clock steps in the tests rely.
  const settings = panelSettings({ showTick: true, ...stored }, bookScreens[screen]);
  const store = new Level2PanelStore(`${bookScreens[screen].panelId}0`, bookScreens[screen], {
    ...{ clock, now: () => clock.now(), hub, known, settings },
    securityOf: async (stock) => ({ ...stock, stktype: '0', precision: 2, ...security }) as unknown as Security,
    // The terminal has no quote at hand, so ordinary figures come only from what a test tells or
    // answers.
    quoteOf: () => undefined,
    watchQuote(_stock, onQuote, onFault) {
      quotes.add(onQuote);
      faults.add(onFault);
      // `quotes.size` thereby shows whether the store still follows ordinary quotes.
      return { dispose: () => quotes.delete(onQuote) && faults.delete(onFault) };
    },
    async queryQuote() {
      // Noted when the request really goes out, which is up to 500 ms after the store has decided
      // on it.
      asked.push(clock.passed());
      return answers.at(-1);
    },
    // Otherwise books of the `ama` source would be put aside in favour of ordinary quotes on the
    // plus screen.
    isOpeningAuction: () => false,
    keep: (panelId, stock) => kept.push([panelId, stock]),
  });
  // A store begins paused and would subscribe to nothing when a security is chosen.
  store.resume();
  let pictures = 0;
  store.onDraw(() => pictures++);
  const drawn = () => {
    const count = pictures;
    pictures = 0;
    return count;
  };
  return { clock, hub, quotes, faults, asked, answers, kept, store, drawn };
}

test('a hundred books a second are a picture each 100 ms, each of the latest one, and a book that is the same is none', async () => {
  const { store, hub, clock, drawn } = open();
  store.initPbStock(bank);
  await settle(clock);
  drawn();
  for (let at = 0; at < 100; at++) {
    hub.book('000001', { ...book, TradePx: 10_000_000 + at * 10_000 });
    // The book at 0 ms is drawn at once. The one at 10 ms sets a timer for 100 ms, which draws
    // whatever came last before it, and so on to 1000 ms: 1 + 10 = 11 pictures, the last with
    // 10_000_000 + 99 × 10_000, or 10.99.
    clock.advance(10);
  }
  // the first one at once
  expect(drawn()).toBe(11);
  expect(store.picture.book?.last).toBe(10.99);
  drawn();
  for (let at = 0; at < 5; at++) {
    // All five are the same book. The first replaces the one at 10.99; for the others the store
    // keeps the book object it has, and fires nothing when neither book nor trades are new.
    hub.book('000001', { ...book, _FERecvTime: { i: 777 } });
    clock.advance(100);
  }
  expect(drawn()).toBe(1);
});

test('what has come and gone at a price is told since the picture before', async () => {
  const { store, hub, clock } = open();
  store.initPbStock(bank);
  await settle(clock);
  hub.book('000001', book);
  clock.advance(100);
  // At 10.00 the quantity grows by 62_300 − 50_000 = 12_300, shown as 123. The price 10.005 wasn't
  // in the picture before, so its change is 0.
  hub.book('000001', { ...book, bidPrice: [10_005_000, 10_000_000], bidOrderQty: [900, 62_300] });
  clock.advance(100);
  const { bids = [], asks = [] } = store.picture.book ?? {};
  expect([bids.map(({ change }) => change), asks.map(({ change }) => change)]).toEqual([[0, 123], [0]]);
});

test('a book is old from the fault on until the source has told the next one', async () => {
  const { store, hub, clock } = open();
  store.initPbStock(bank);
  await settle(clock);
  hub.book('000001', book);
  expect(store.fault).toBe('');
  hub.status('000001', -1, '深圳行情源已中断');
  // Still drawn, but while the source is down a book doesn't clear the fault.
  hub.book('000001', book);
  clock.advance(200);
  expect(store.fault).toBe('深圳行情源已中断');
  // The all-clear only ends the state of being down. The text stays, since what is shown is still
  // from before the trouble.
  hub.status('000001', 0);
  expect(store.fault).toBe('深圳行情源已中断');
  hub.book('000001', book);
  clock.advance(200);
  expect(store.fault).toBe('');

  store.pause();
  // The subscription is given back in a promise callback, so the hub hears of it only after this.
  await settle(clock);
  expect(hub.subscribed.size).toBe(0);
  store.resume();
  await settle(clock);
  expect(store.fault).toBe('等待最新行情');
  hub.book('000001', book);
  clock.advance(200);
  expect(store.fault).toBe('');
});

test('a panel that goes on while the hub waits for its login leaves no subscription behind, and shows none of its books', async () => {
  const { store, hub, clock, kept } = open();
  // Both subscriptions now wait for their ids. The first is ended before it has one, so it must be
  // given back as soon as the id arrives.
  const release = hub.hold();
  store.initPbStock(bank);
  store.initPbStock(other);
  release();
  await settle(clock);
  expect([...hub.subscribed.values()].map(({ request }) => request.code)).toEqual(['000002']);
  hub.book('000001', book);
  expect(store.picture.book).toBeUndefined();
  store.initPbStock(undefined);
  await settle(clock);
  expect(hub.subscribed.size).toBe(0);
  expect(kept.map(([, stock]) => stock)).toEqual([bank, other, undefined]);
});

test('who comes back to a security sees its last book at once, as an old one', async () => {
  const { store, hub, clock } = open();
  store.initPbStock(bank);
  await settle(clock);
  hub.book('000001', book);
  // Leaving empties the picture, but the map of known pictures keeps the book under code and
  // market. Nothing is awaited below: it must be there before the source answers.
  store.initPbStock(other);
  expect(store.picture.book).toBeUndefined();
  store.initPbStock(bank);
  expect([store.picture.book?.last, store.fault]).toEqual([10.01, '等待最新行情']);
});

const level1 = { market: '0', stkcode: '000001', lastprice: 10, highprice: 10.2, lowprice: 9.8 } as CachedQuote;

test('ordinary quotes tell the limits, and are followed no longer than that takes', async () => {
  const { store, hub, clock, quotes } = open();
  store.initPbStock(bank);
  await settle(clock);
  hub.book('000001', book);
  const tell = (quote: object) => {
    for (const onQuote of quotes) onQuote({ ...level1, ...quote });
  };
  tell({});
  // The book and this quote give high and low, but no limits yet, so the quotes are still
  // followed.
  expect([quotes.size, store.figures.maxrisevalue]).toEqual([1, 0]);
  // The lower high of 10.05 doesn't replace 10.2. With both limits known and a book there, nothing
  // more is needed and the watch ends.
  tell({ highprice: 10.05, maxrisevalue: 11, maxdownvalue: 9 });
  expect(store.figures).toMatchObject({ maxrisevalue: 11, maxdownvalue: 9, high: 10.2, low: 9.8 });
  expect(quotes.size).toBe(0);
});

test('the next day has figures, limits and trades of its own', async () => {
  const { store, hub, clock, quotes, answers } = open();
  store.initPbStock(bank);
  await settle(clock);
  hub.book('000001', { ...book, ...madeAt(4, 14) });
  hub.trades('000001', [{ no: 1, TradePrice: 10_000_000, TradeQty: 100, TradeBSFlag: 'B' }]);
  clock.advance(100);
  const tell = (quote: object) => {
    for (const onQuote of quotes) onQuote({ ...level1, ...quote });
  };
  tell({ time: 20270104140000000, maxrisevalue: 11, maxdownvalue: 9 });
  expect([store.figures.high, store.figures.maxrisevalue, store.picture.trades.length, quotes.size]).toEqual([
    ...[10.2, 11, 1, 0],
  ]);
  // The first word of 5 January clears figures and trades and opens the quotes again. This book
  // tells only a previous close, so all else stays 0.
  hub.book('000001', { PrevClosePx: 10_010_000, ...madeAt(5, 9) });
  clock.advance(100);
  await settle(clock);
  expect(store.figures).toEqual({ maxrisevalue: 0, maxdownvalue: 0, high: 0, low: 0, open: 0, close: 10.01 });
  expect([store.picture.trades, quotes.size]).toEqual([[], 1]);
  // a quote that was asked for may still be the last day's
  tell({ time: 20270104150000000, maxrisevalue: 11 });
  // A high of 0 is not known yet, so the watch goes on although the limit has come.
  tell({ time: 20270105091500000, highprice: 0, lowprice: 0, maxrisevalue: 11.01 });
  expect(store.figures).toMatchObject({ high: 0, maxrisevalue: 11.01 });
  // the firm says the day in its own way
  answers.push({ busidate: '20270104', updatetime: 150000, highprice: 10.5, maxrisevalue: 11 });
  // Forced, as the three minutes since the last request aren't over. The answer's day is 20270104,
  // before the store's 20270105, so it is dropped whole.
  store.queryQuote(true);
  await clock.advance(1000);
  expect(store.figures).toMatchObject({ high: 0, maxrisevalue: 11.01 });
});

test.each([
  ['an ordinary quote is its first word', false],
  ['somebody comes back to the security', true],
])('no trades of the day before stand beside the book of the next one when %s', async (_when, comesBack) => {
  const { store, hub, clock } = open();
  store.initPbStock(bank);
  await settle(clock);
  hub.book('000001', { ...book, ...madeAt(4, 14) });
  hub.trades('000001', [{ no: 1, TradePrice: 10_000_000, TradeQty: 100, TradeBSFlag: 'B' }]);
  clock.advance(100);
  expect(store.picture.trades).toHaveLength(1);
  if (comesBack) {
    store.initPbStock(other);
    // The known picture brings back its trades together with its day. Without that day the next
    // book would be the first to name one, and the old trades would stay.
    store.initPbStock(bank);
    await settle(clock);
  } else store.updateStockByQuote({ ...level1, time: 20270105091500000 });
  hub.book('000001', { ...book, ...madeAt(5, 9) });
  clock.advance(100);
  expect(store.picture.trades).toEqual([]);
});

test('a book of the day before says that it is old, and tells no limits of today', async () => {
  const { store, hub, clock } = open();
  store.initPbStock(bank);
  await settle(clock);
  const tell = (day: number) => {
    hub.book('000001', { ...book, highLimited: 11_000_000, _FETimestamp: new Date(2027, 0, day, 9, 30).getTime() });
    clock.advance(100);
    return [store.fault, store.figures.maxrisevalue];
  };
  expect(tell(4)).toEqual(['', 11]);
  store.updateStockByQuote({ ...level1, time: 20270105091500000, maxrisevalue: 11.5 });
  expect(store.fault).toBe(WAITING);
  // The late book of the 4th leaves the limit at the quote's 11.5. The one of the 5th ends the
  // fault and sets its own 11.
  expect([tell(4), tell(5)]).toEqual([
    [WAITING, 11.5],
    ['', 11],
  ]);
});

test('a book that tells no time is of the day on which it comes', async () => {
  const { store, hub, clock } = open();
  store.initPbStock(bank);
  await settle(clock);
  store.updateStockByQuote({ ...level1, time: 20270105091500000 });
  hub.book('000001', { ...book, _FETimestamp: 0 });
  clock.advance(100);
  expect([store.fault, store.picture.book?.last]).toEqual(['', 10.01]);
});

test('the first trades of a day stay when the book comes after them', async () => {
  const { store, hub, clock } = open();
  store.initPbStock(bank);
  await settle(clock);
  const tell = (day: number) => {
    const trade = { no: day, TradePrice: 10_000_000, TradeQty: 100, TradeBSFlag: 'B' } as const;
    // The trade's own time opens the new day. The store drops the old trades then, before it takes
    // these, so the book that follows finds the day already begun.
    hub.trades('000001', [{ ...trade, TransactTime: `2027010${day}093000000` }]);
    clock.advance(100);
    hub.book('000001', { ...book, _FETimestamp: new Date(2027, 0, day, 9, 30).getTime() });
    clock.advance(100);
    return store.picture.trades.map(({ no }) => no);
  };
  expect([tell(4), tell(5)]).toEqual([[4], [5]]);
});

test('a panel that shows ordinary quotes says when none of them come any more, and one with a book of its source doesn’t', async () => {
  const { store, hub, clock, quotes, faults } = open('plus', { szL2Source: 'ama' });
  store.initPbStock(bank);
  await settle(clock);
  const tell = () => {
    for (const onQuote of quotes) onQuote({ ...level1, buyprice1: 9.99 });
    clock.advance(1000);
    return store.fault;
  };
  const fail = () => {
    for (const onFault of faults) onFault('网络错误');
    return store.fault;
  };
  expect([tell(), fail(), tell(), fail()]).toEqual(['', '网络错误', '', '网络错误']);
  // From here on the source's book is shown, and a failure of ordinary quotes no longer concerns
  // what the panel shows.
  hub.book('000001', book);
  clock.advance(1000);
  expect([store.fault, fail()]).toEqual(['', '']);
});

test('without price limits none are shown, and high and low are enough', async () => {
  const { store, hub, clock, quotes } = open('plus', {}, { limitpriceflag: '0' });
  store.initPbStock(bank);
  await settle(clock);
  hub.book('000001', { ...book, highLimited: 11_000_000 });
  for (const onQuote of quotes) onQuote({ ...level1, maxrisevalue: 11 });
  expect([store.figures.maxrisevalue, quotes.size]).toEqual([0, 0]);
});

test('the firm is asked for a quote each three minutes, and 5 seconds after a new high', async () => {
  const { store, hub, clock, asked } = open();
  store.initPbStock(bank);
  for (let second = 0; second < 200; second++) {
    hub.book('000001', book);
    clock.advance(1000);
  }
  // One request at the start and one when 180 seconds have passed; the books in between find the
  // time not yet over.
  expect(asked).toHaveLength(2);
  hub.book('000001', { ...book, TradePx: 10_200_000 });
  clock.advance(4900);
  expect([store.figures.high, asked.length]).toEqual([10.2, 2]);
  // 5000 ms after the picture with the new high the request is made, and it goes out 1 to 500 ms
  // later: by 5600 ms it must be there.
  clock.advance(700);
  expect(asked).toHaveLength(3);
});

test.each([
  { screen: 'plus', stock: bank, stored: {}, type: 'all', sourceType: 'plus' },
  { screen: 'plus', stock: bank, stored: { szL2Source: 'ama', showTick: false }, type: 'order', sourceType: 'ama' },
  { screen: 'plus', stock: { ...bank, market: '1' }, stored: {}, type: 'all', sourceType: 'ama' },
  { screen: 'ama', stock: bank, stored: { orderSize: 5 }, type: 'tick_snapshot', sourceType: 'ama' },
] as const)('%j asks its source', async ({ screen, stock, stored, type, sourceType }) => {
  const { store, hub, clock } = open(screen, stored);
  store.initPbStock(stock);
  await settle(clock);
  const market = stock.market === '0' ? 'sz' : 'sh';
  const [{ request } = { request: {} }] = hub.subscribed.values();
  expect(request).toMatchObject({ type, sourceType, market, orderSize: 10, tickSize: 20 });
});

test('no setting makes a panel draw more often than each 50 ms, and with trades there are 12 of them', () => {
  const stored = { num: 16, minInterval: 1, minTickInterval: 'x', shL2Source: 'else' };
  // 16 is cut to 12, 1 is raised to 50, and what can't be read falls back to its default.
  const expected = { num: 12, minInterval: 50, minTickInterval: 150, shL2Source: 'ama', szL2Source: 'plus' };
  expect(panelSettings(stored, bookScreens.plus)).toMatchObject(expected);
  expect(panelSettings({ ...stored, showTick: false }, bookScreens.plus).num).toBe(16);
});
