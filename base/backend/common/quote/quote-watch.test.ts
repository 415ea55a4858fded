/*
 * Drives QuoteWatch and a real QuoteTable together through a hand-moved clock and a fake live
 * source, and checks what ends up in the table and what followers hear. Messages go in through the
 * callbacks that the watch handed to the fake source, or through update as an answer of the firm;
 * results are read from the table's rows, its change messages or the followers' own lists. Waiting
 * times pass only when a test advances the clock, and some messages to a new follower need one
 * microtask as well. Every test opens its own set, so no state is carried over.
 */
import { expect, it, vi } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import type { TradeRow } from '../../../core/common/trade/row';
import type { CachedQuote } from './cached-quote';
import type { QuoteRecord } from './quote-record';
import { QuoteTable } from './quote-table';
import { QuoteWatch } from './quote-watch';

/**
 * Market codes, which also form the first half of the keys "market:code" in the feeds. HK has to
 * be one of the markets that QuoteTable counts as Hong Kong, or the 30 seconds of grace would
 * never apply.
 */
const [SH, SZ, HK] = ['1', '0', '8'];

/**
 * The key of a feed is its subscription id too, so unsub removes exactly that entry, and feeds
 * tells at any moment what is still subscribed to. told collects each onChange of the table,
 * repeated and outdated quotes included.
 */
function open({ delay = 0, isPolling = false } = {}) {
  const clock = new ManualClock(1);
  const told: CachedQuote[] = [];
  const quotes = new QuoteTable({ onChange: (quote) => told.push(quote), hongKongTimeout: () => 30 });
  const feeds = new Map<string, Record<'onData' | 'onStatus' | 'onAside', (message: TradeRow) => void>>();
  const queryQuote = vi.fn(async () => []);
  const watch = new QuoteWatch({
    ...{ clock, quotes, queryQuote, isPolling: () => isPolling, unsubscribeDelay: () => delay },
    live: {
      // An async function runs at once up to its first await, so the callbacks are in feeds as
      // soon as sub has been called. Tests may therefore fetch them right after subscribing,
      // without waiting for the id.
      async sub({ market, code }, onData, onStatus, onAside) {
        feeds.set(`${market}:${code}`, { onData, onStatus, onAside });
        return { subId: `${market}:${code}` };
      },
      unsub: (subId) => feeds.delete(subId),
    },
    futures: { follow: () => ({ dispose() {} }) },
  });
  return { clock, told, quotes, feeds, queryQuote, watch };
}

const value = (number: number) => ({ value: number, display: String(number), origin: number });
/**
 * The time is 09:30:00.000 at each call, so a second price is no newer than the first. Live prices
 * must get through without a comparison of times, as they do in QuoteTable.push; update would drop
 * them. The book has one level only, which is why buyprice2 is expected to be 0.
 */
const live = (code: string, now: number) =>
  ({
    ...{ code, time: '20261231093000000', now: value(now), closeprice: value(9), openprice: value(9), high: value(9) },
    ...{ low: value(9), avg: value(9), volume: value(1), amount: value(9), risepercent: value(1), stop: 0 },
    ...{ buysales: [{ bid: value(8.9), bidSize: value(1), ask: value(9.1), askSize: value(2) }], maxrisevalue: 9.9 },
  }) as unknown as QuoteRecord;

it('turns a live quote into plain numbers, and says when no more come', async () => {
  const { told, quotes, feeds, watch, clock } = open();
  watch.subscribeStock({ market: SH, stkcode: '600000' });
  feeds.get('1:600000')!.onData({ data: live('600000', 9.05) });
  expect(quotes.get(SH, '600000')).toMatchObject({
    ...{ market: SH, stkcode: '600000', lastprice: 9.05, closeprice: 9, maxrisevalue: 9.9 },
    ...{ buyprice1: 8.9, salevolume1: 2, buyprice2: 0, isOld: false },
  });
  // A fault leaves the last price in place and only marks it as old; the next price takes the mark
  // away again.
  feeds.get('1:600000')!.onStatus({ errno: 5 });
  expect(told.at(-1)).toMatchObject({ lastprice: 9.05, isOld: true });
  feeds.get('1:600000')!.onData({ data: live('600000', 9.06) });
  expect(told.at(-1)).toMatchObject({ lastprice: 9.06, isOld: false });
  // nobody looks at it any more
  watch.unsubscribeStock({ market: SH, stkcode: '600000' });
  // Even with a delay of 0 the subscription is ended by way of the clock, so the feed is looked at
  // only after a step of 1 ms.
  await clock.advanceAsync(1);
  expect([feeds.size, quotes.get(SH, '600000')?.isOld]).toEqual([0, true]);
});

it('turns a book of the second level into the same, whatever its units are', () => {
  const { quotes, feeds, watch } = open();
  watch.subscribeStock({ market: SH, stkcode: '600000' });
  const tell = (type: string, data: object) => feeds.get('1:600000')!.onData({ type, data });
  tell('order', live('600000', 9.05));
  // Prices are divided by priceBase and sizes by numBase: 9,070,000 / 1,000,000 = 9.07 and 120,000
  // / 100 = 1200. The empty offer lists must give 0. The book names no closing price, so the 9 of
  // the quote before it has to survive.
  const body = { TradePx: 9_070_000, bidPrice: [9_060_000], bidOrderQty: [120_000], offerPrice: [], offerOrderQty: [] };
  tell('order', { body: { ...body, highLimited: 9_900_000 }, priceBase: 1_000_000, numBase: 100 });
  const known = { lastprice: 9.07, buyprice1: 9.06, buyvolume1: 1200, saleprice1: 0, closeprice: 9, maxrisevalue: 9.9 };
  expect(quotes.get(SH, '600000')).toMatchObject({ ...known, isOld: false });
  // trades are no quote, and who has none says so
  tell('tick', []);
  tell('noExist', {});
  expect(quotes.get(SH, '600000')).toMatchObject({ ...known, isOld: true });
  // half a book has no last price: that of before is none of now
  tell('order', { body: { bidPrice: [9_000_000], bidOrderQty: [100] }, priceBase: 1_000_000, numBase: 100 });
  // The missing last price must be written as 0. Were the field just left out, push would fill it
  // from the known quote of the same day and 9.07 would stand beside a newer book.
  expect(quotes.get(SH, '600000')).toMatchObject({ lastprice: 0, buyprice1: 9, isOld: false });
});

it('takes nothing of yesterday for what the first book of a day does not tell', () => {
  const { quotes, feeds, watch } = open();
  watch.subscribeStock({ market: SH, stkcode: '600000' });
  const { onData } = feeds.get('1:600000')!;
  onData({ data: live('600000', 9.05) });
  // Months count from 0, so 11 is December, and day 32 rolls over to 1 January 2027. Without
  // priceBase the prices are taken as they are.
  const book = (day: number) => ({
    TradePx: 9.1,
    PrevClosePx: 9.05,
    _FETimestamp: new Date(2026, 11, day, 9, 31).getTime(),
  });
  onData({ data: { body: book(31) } });
  expect(quotes.get(SH, '600000')).toMatchObject({ lastprice: 9.1, highprice: 9, avgprice: 9, maxrisevalue: 9.9 });
  onData({ data: { body: book(32) } });
  // The dates 20261231 and 20270101 differ in their first eight digits, so ofSameDay passes
  // nothing on. Only the closing price is there, since the book itself brings it as PrevClosePx.
  const { highprice, avgprice, openprice, maxrisevalue, closeprice } = quotes.get(SH, '600000')!;
  expect([highprice, avgprice, openprice, maxrisevalue, closeprice]).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
    9.05,
  ]);
});

it('takes no limits of yesterday that ordinary quotes have told for those of the first book of a day', () => {
  const { quotes, feeds, watch } = open();
  watch.subscribeStock({ market: SH, stkcode: '600000' });
  const { onData, onAside } = feeds.get('1:600000')!;
  const book = (day: number) => ({ data: { body: { _FETimestamp: new Date(2026, 11, day, 9, 31).getTime() } } });
  const limit = () => quotes.get(SH, '600000')?.maxrisevalue;
  onAside({ data: live('600000', 9.05) });
  onData(book(31));
  expect(limit()).toBe(9.9);
  onData(book(32));
  expect(limit()).toBeUndefined();
  // An ordinary quote of the new day supplies the limit at once, with no further book needed.
  onAside({ data: { ...live('600000', 9.05), time: '20270101093100000' } });
  expect(limit()).toBe(9.9);
});

it('knows from ordinary quotes what no book tells, and takes no price of theirs', () => {
  const { told, quotes, feeds, watch } = open();
  watch.subscribeStock({ market: SH, stkcode: '600000' });
  const { onData, onAside, onStatus } = feeds.get('1:600000')!;
  const ordinary = (now: number, stop: number) => onAside({ data: { ...live('600000', now), stop } });
  const book = { data: { body: { TradePx: 9_070_000 }, priceBase: 1_000_000, numBase: 100 } };
  ordinary(1, 0);
  expect(told).toEqual([]);
  onData(book);
  // toMatchObject also compares the length of a list, so this proves that the book caused exactly
  // one message. splice empties the list for the next check.
  expect(told.splice(0)).toMatchObject([{ lastprice: 9.07, stop: 0, maxrisevalue: 9.9 }]);
  ordinary(2, 0);
  ordinary(3, 1);
  // Of the two ordinary quotes only the second is passed on, because it changes stop. The prices 2
  // and 3 never show.
  expect(told.splice(0)).toMatchObject([{ lastprice: 9.07, stop: 1 }]);
  onStatus({ errno: 5 });
  ordinary(4, 0);
  // While the book's level is down, an ordinary quote must not make the old price look alive: stop
  // stays 1 until the next book arrives, which then brings the 0 learned meanwhile.
  expect(quotes.get(SH, '600000')).toMatchObject({ lastprice: 9.07, stop: 1, isOld: true });
  onData(book);
  expect(quotes.get(SH, '600000')).toMatchObject({ lastprice: 9.07, stop: 0, isOld: false });
});

it('shows who follows a price what the others see, until he leaves, and why none comes', async () => {
  const { quotes, feeds, watch } = open();
  const follow = () => {
    const heard: unknown[] = [];
    const onQuote = ({ lastprice }: CachedQuote) => heard.push(lastprice);
    return { heard, end: watch.follow({ market: SH, stkcode: '600000' }, onQuote, (fault) => heard.push(fault)) };
  };
  const first = follow();
  await Promise.resolve();
  const feed = feeds.get('1:600000')!;
  feed.onData({ data: live('600000', 1) });
  feed.onStatus({ errno: 5, errmsg: '行情中断' });
  const second = follow();
  await Promise.resolve();
  feed.onData({ data: live('600000', 2) });
  first.end.dispose();
  feed.onData({ data: live('600000', 3) });
  // Who joins during a fault is told the fault and not the outdated 1. The empty text withdraws
  // the fault before the next price. The first follower gets no 3, having left before it came.
  expect([first.heard, second.heard]).toEqual([
    [1, '行情中断', '', 2],
    ['行情中断', '', 2, 3],
  ]);
  second.end.dispose();
  expect([quotes.get(SH, '600000')?.isOld, watch.size]).toEqual([true, 0]);
});

it('says that quotes are switched off, of old and of new securities, until the next price comes', async () => {
  const { quotes, feeds, watch } = open();
  const heard: unknown[] = [];
  const follow = (stkcode: string) =>
    watch.follow(
      { market: SH, stkcode },
      ({ lastprice }) => heard.push(lastprice),
      (fault) => heard.push(fault),
    );
  follow('600000');
  await Promise.resolve();
  feeds.get('1:600000')!.onData({ data: live('600000', 1) });
  watch.destroy();
  const off = expect.stringContaining('行情订阅已关闭');
  // Switching off tells each follower why and marks the price as old, but keeps it in the table.
  expect([heard.splice(0), quotes.get(SH, '600000')?.isOld]).toEqual([[1, off], true]);
  follow('600001');
  await Promise.resolve();
  expect(heard.splice(0)).toEqual([off]);
  // a price that a list has asked for is followed by no other
  quotes.update(SH, '600000', { busidate: 20261231, updatetime: 93100, lastprice: 2 });
  // The answer of the firm is passed on as a price, yet the notice follows again, since there is
  // still no live subscription behind it.
  expect(heard.splice(0)).toEqual([2, off]);
  watch.restore();
  feeds.get('1:600000')!.onData({ data: live('600000', 3) });
  // One waiting notice comes for each of the two securities; only the one that gets a price has
  // its notice withdrawn.
  expect(heard).toEqual(['等待行情', '等待行情', '', 3]);
});

it('has the price of a security that was looked at before when the firm is asked for it in a break', () => {
  const { quotes, feeds, watch } = open();
  const ask = (updatetime: number) => {
    quotes.update(SH, '600000', { busidate: 20261231, updatetime, lastprice: 9.05 });
    return quotes.get(SH, '600000')?.isOld;
  };
  watch.subscribeStock({ market: SH, stkcode: '600000' });
  const { onData, onStatus } = feeds.get('1:600000')!;
  onData({ data: { ...live('600000', 9.05), time: '20261231113000120' } });
  // the firm's own quotes may stand still, too
  onStatus({ errno: 5 });
  // The price is old but still followed, so the strict comparison applies: 11:30:00.000 is not
  // later than 11:30:00.120, and the answer is dropped.
  expect(ask(113000)).toBe(true);
  watch.unsubscribeStock({ market: SH, stkcode: '600000' });
  // Once nobody follows it, the known time is cut to the whole second. 11:29:59 is still earlier
  // and is dropped, while 11:30:00 equals 11:30:00 and makes the price current again.
  expect([ask(112959), ask(113000)]).toEqual([true, false]);
});

it('takes no price for a new one that the firm was asked for long ago', async () => {
  const { quotes, feeds, watch, clock } = open();
  const ask = (stkcode: string, minute: number) =>
    quotes.update(SH, stkcode, { busidate: 20261231, updatetime: 90000 + minute * 100, lastprice: minute });
  const heard: unknown[] = [];
  const take = async (stkcode: string) => {
    await Promise.resolve();
    return [...heard.splice(0), quotes.get(SH, stkcode)?.isOld];
  };
  const follow = (stkcode: string) =>
    watch.follow(
      { market: SH, stkcode },
      ({ lastprice }) => heard.push(lastprice),
      (fault) => heard.push(fault),
    );
  ask('600000', 1);
  ask('600001', 1);
  clock.advance(5000);
  follow('600000');
  // An answer 5 seconds old is still handed to a new follower as current. The one for the other
  // security is 65 seconds old by the time it is followed, so it is marked as old and not told.
  expect(await take('600000')).toEqual([1, false]);
  clock.advance(60_000);
  follow('600001');
  expect(await take('600001')).toEqual([true]);

  feeds.get('1:600001')!.onStatus({ errno: 5, errmsg: '行情中断' });
  ask('600001', 2);
  clock.advance(5000);
  expect(await take('600001')).toEqual(['行情中断', 2, false]);
  clock.advance(26_000);
  // 31 seconds after the answer it no longer counts as current, and the fault is told again
  // because it was never withdrawn. A live price doesn't age like this: it is still current after
  // 60 seconds.
  expect(await take('600001')).toEqual(['行情中断', true]);
  feeds.get('1:600001')!.onData({ data: live('600001', 4) });
  clock.advance(60_000);
  expect(await take('600001')).toEqual(['', 4, false]);
});

it('watches a security until the last of those who look at it has left, and the Shanghai index for ever', async () => {
  const { feeds, watch, clock } = open({ delay: 3000 });
  for (const stkcode of ['600000', '600000', '000001', '000001']) watch.subscribeStock({ market: SH, stkcode });
  // Four subscriptions to two securities make two entries, so viewers are counted within an entry.
  // The first to leave 600000 therefore ends nothing.
  expect(watch.size).toBe(2);
  const leave = async (stkcode: string) => {
    watch.unsubscribeStock({ market: SH, stkcode });
    await clock.advanceAsync(3000);
    return [...feeds.keys()];
  };
  expect(await leave('600000')).toEqual(['1:600000', '1:000001']);
  expect(await leave('600000')).toEqual(['1:000001']);
  expect(await leave('000001')).toEqual(['1:000001']);
  watch.destroy();
  await clock.advanceAsync(1);
  // Destroying doesn't wait for the 3 seconds of delay and ends the index as well. Restoring
  // brings back the index alone, as nobody looks at 600000 any more.
  expect(feeds.size).toBe(0);
  watch.restore();
  expect([...feeds.keys()]).toEqual(['1:000001']);
});

it('tells how far the price that the firm was asked for has moved, not the one before', () => {
  const { quotes, feeds, watch } = open();
  watch.subscribeStock({ market: SH, stkcode: '600000' });
  feeds.get('1:600000')!.onData({ data: { ...live('600000', 9.05), time: '20261231093000000' } });
  quotes.update(SH, '600000', { busidate: 20261231, updatetime: 93003, lastprice: 9.2, closeprice: 9 });
  // 9.2 / 9 - 1 is 0.02222, rounded to 222 hundredths of a per cent and shown as 2.22%. Without a
  // newly worked out roc the merge would keep the one that belongs to 9.05.
  expect(quotes.get(SH, '600000')).toMatchObject({ lastprice: 9.2, roc: '2.22%' });
});

it('calls back once: with the next price, or after a while with what is known', () => {
  const { quotes, feeds, watch, clock } = open();
  const [first, second] = [vi.fn(), vi.fn()];
  watch.subscribeStock({ market: SH, stkcode: '600000' }, first);
  watch.subscribeStock({ market: SZ, stkcode: '000002' }, second, 500);
  feeds.get('1:600000')!.onData({ data: live('600000', 9) });
  clock.advance(5000);
  // The 5 seconds cover both waits. The first callback was removed from the waiting list when its
  // price came, so it isn't called again; the second gets a single undefined, as nothing is known
  // of its security.
  expect(first.mock.calls).toEqual([[quotes.get(SH, '600000'), true]]);
  expect(second.mock.calls).toEqual([[undefined]]);
});

// The Hong Kong rows turn on the 30 seconds set in open: 20 seconds newer is not enough against a
// second bid other than 0, 31 is. With a second bid of 0 there is no grace, and one second
// suffices.
it.each([
  ['newer', SH, 93001, {}, true],
  ['of the same second', SH, 93000, {}, false],
  ['older', SH, 92959, {}, false],
  ['from Hong Kong, 20 seconds newer than a whole book', HK, 93020, { buyprice2: 8 }, false],
  ['from Hong Kong, 31 seconds newer than a whole book', HK, 93031, { buyprice2: 8 }, true],
  ['from Hong Kong, newer than one without a book', HK, 93001, { buyprice2: 0 }, true],
])("takes the firm's own quote only when it says something new: %s", (_what, market, updatetime, known, isTaken) => {
  const { quotes } = open();
  const day = { busidate: 20261231, lastprice: 1 };
  quotes.set(market, '00001', { ...day, updatetime: 93000, ...known });
  expect(quotes.get(market, '00001')?.time).toBe(20261231093000000);
  quotes.update(market, '00001', { ...day, updatetime, lastprice: 2 });
  expect(quotes.get(market, '00001')).toMatchObject({ lastprice: isTaken ? 2 : 1, ...known });
});

it('asks for a few quotes every 3 seconds where the firm wants that, and not for many', async () => {
  const { queryQuote, watch, clock } = open({ isPolling: true });
  const follow = (stkcode: string) =>
    watch.follow(
      { market: SH, stkcode },
      () => {},
      () => {},
    );
  follow('000001');
  await clock.advanceAsync(10_000);
  // The index alone causes no query.
  expect(queryQuote).not.toHaveBeenCalled();
  // one answer that doesn't come ends nothing
  queryQuote.mockRejectedValueOnce(new Error('busy'));
  for (let code = 1; code <= 9; code++) follow(`60000${code}`);
  await clock.advanceAsync(9001);
  // Nine securities beside the index are asked for at 3, 6 and 9 seconds, although the first query
  // fails. One more security stops the queries, and they go on once it is dropped.
  expect(queryQuote).toHaveBeenCalledTimes(3);
  const last = follow('600010');
  await clock.advanceAsync(9000);
  expect(queryQuote).toHaveBeenCalledTimes(3);
  last.dispose();
  await clock.advanceAsync(3001);
  expect(queryQuote).toHaveBeenCalledTimes(4);
});

it('keeps a price up to date for a moment after the last one has left, where the firm grants that', async () => {
  const { quotes, feeds, watch, clock } = open({ delay: 3000 });
  const heard: unknown[] = [];
  const follow = () =>
    watch.follow(
      { market: SH, stkcode: '600000' },
      ({ lastprice }) => heard.push(lastprice),
      (fault) => heard.push(fault),
    );
  const first = follow();
  feeds.get('1:600000')!.onData({ data: live('600000', 1) });
  first.dispose();
  await clock.advanceAsync(2000);
  feeds.get('1:600000')!.onData({ data: live('600000', 2) });
  const second = follow();
  await clock.advanceAsync(5000);
  // The price 2 came while nobody followed, so it can only have been heard by the second follower
  // on joining. Joining within the 3 seconds also calls off the pending end, or the feed would
  // have gone during the 5 seconds that follow.
  expect([heard, quotes.get(SH, '600000')?.isOld]).toEqual([[1, 2], false]);
  second.dispose();
  await clock.advanceAsync(3001);
  expect([feeds.size, quotes.get(SH, '600000')?.isOld]).toEqual([0, true]);
});
