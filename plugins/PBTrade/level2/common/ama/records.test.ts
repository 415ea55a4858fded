/*
 * Feeds hand-made trades and books into an `AmaRecords` and checks what comes back and what it
 * keeps, together with the subscription counter, the configuration and the date reader it is used
 * with. A real counter decides which records are wanted, so a security has to be subscribed before
 * its records are stored. The clock stands still. Within a test the records build on each other:
 * each trade or book is judged against those handed in before it, so their order matters.
 */
import { expect, it } from 'vitest';
import { SubCounter } from '../sub-counter';
import { amaConfig } from './config';
import { parseDigitDate } from './digit-date';
import { AmaRecords } from './records';

/**
 * What `SecurityID` 600000 with `exchId` 1 comes to; with `exchId` 2 it would end in sz.
 */
const KEY = '600000.sh';

/**
 * The subscription comes first, since a record of a security without one is answered with "unsub"
 * and not kept.
 */
function recordsOf(type = 'all') {
  const counter = new SubCounter();
  counter.setCodeTimes(KEY, true, type);
  return new AmaRecords({ now: () => 1 }, counter, () => '[ama]');
}

/**
 * `more` is spread last and so replaces the defaults. An `ExecType` of 'F' is no number and passes
 * the check for cancelled orders, which looks for 4.
 */
const trade = (no: number, more: object = {}) => ({
  ...{ SecurityID: '600000', exchId: 1, ApplSeqNum: no, TradePrice: 10_000_000, TradeBSFlag: 'N', ExecType: 'F' },
  ...more,
});

it('counts who watches what, never below none', () => {
  const counter = new SubCounter();
  expect([counter.setCodeTimes(KEY, false), counter.hasSub(KEY)]).toEqual([0, false]);
  counter.setCodeTimes(KEY, true, 'snapshot');
  // The snapshot counted one order; this adds a tick and a second order, which makes 3.
  expect(counter.setCodeTimes(KEY, true, 'tick_snapshot')).toBe(3);
  // Without a type one of each kind goes: ticks from 1 to 0, orders from 2 to 1.
  expect(counter.setCodeTimes(KEY, false)).toBe(1);
  counter.setCodeTimes(KEY, false, 'tick');
  expect([counter.hasSub(KEY, 'tick'), counter.hasSub(KEY, 'order')]).toEqual([false, true]);
  expect([counter.setCodeTimes(KEY, false, 'order'), counter.hasSub(KEY)]).toEqual([0, false]);
});

it('knows who wanted a trade and when, and keeps the last ones, each once and in its place', () => {
  const records = recordsOf();
  // The buyer's order has the higher number, 105 against 98, so it came later and the trade is a
  // 'B'.
  const ids = { BidApplSeqNum: 105, OfferApplSeqNum: 98 };
  records.handlerOnTick(trade(1, { ...ids, TransactTime: '20240105093000123' }), 3);
  records.handlerOnTick(JSON.stringify(trade(3, { BidApplSeqNum: 7, OfferApplSeqNum: 7, TransactTime: 93000 })), 3);
  // Trade 2 comes after 3 and has to be put before it.
  records.handlerOnTick(trade(2, { BidApplSeqNum: 1, OfferApplSeqNum: 7 }), 3);
  expect(records.handlerOnTick(trade(3), 3)).toBeUndefined();
  const trades = () => records.ticks.get(KEY)?.data.map(({ no, TradeBSFlag }) => `${no}${TradeBSFlag}`);
  expect(trades()).toEqual(['1B', '2S', '3N']);
  expect(records.ticks.get(KEY)?.data.map(({ TransactTimeShort }) => TransactTimeShort)).toEqual(['09:30:00', '', '']);
  records.handlerOnTick(trade(4), 3);
  // Trade 1 has already fallen out of the last three: put in front of 2, 3 and 4, it is cut off
  // again at once.
  expect([records.handlerOnTick(trade(1), 3), records.handlerOnTick(trade(5, { ExecType: '4' }))]).toEqual([
    undefined,
    undefined,
  ]);
  expect(trades()).toEqual(['2S', '3N', '4N']);
  expect(records.handlerOnTick(trade(1, { exchId: 2 }))).toMatchObject({ key: '600000.sz', action: 'unsub' });
});

it('reads books in both forms; changes stay on their price, and what a record leaves out stays as it was', () => {
  const records = recordsOf('order');
  const read = (record: object, stream: 'book' | 'snapshot' = 'book') =>
    records.handlerOnData({ body: { SecurityID: '600000', exchId: 1, ...record } }, stream)?.data?.body;
  // The pair of -1 is no level, so two bids are left of three pairs.
  const first = read({ TradePx: 10_000_000, bid: [1000, 500, 990, 40, -1, -1], offer: [1010, 300] }, 'snapshot');
  expect(first).toMatchObject({ price: 10, bidPrice: [1000, 990], bidOrderQty: [500, 40], offerPrice: [1010] });
  // 1005 is new and shows all of its 70; 1000 went from 500 to 800, which is 300, now at level 1.
  // 990 is unchanged and has no entry.
  const second = read({ bid: [1005, 70, 1000, 800, 990, 40], offer: [1008, 10, 1010, 200] });
  expect(second).toMatchObject({ price: 10, TradePx: 10_000_000 });
  expect([second?.deltaBidOrderQty, second?.deltaOfferOrderQty]).toEqual([{ 0: 70, 1: 300 }, { 1: -100 }]);
  // Nothing changed at 1000 and 1010, so their changes are kept, but move from level 1 to level 0.
  const third = read({ bid: [1000, 800], offer: [1010, 200] });
  expect([third?.deltaBidOrderQty, third?.deltaOfferOrderQty]).toEqual([{ 0: 300 }, { 0: -100 }]);
  // A snapshot is whole in itself: the earlier `TradePx` isn't carried into it.
  expect(read({ bid: [1000, 800] }, 'snapshot')).not.toHaveProperty('TradePx');
  // each quantity stays with its price
  expect(read({ bid: [-1, 500, 990, 40] })).toMatchObject({ bidPrice: [990], bidOrderQty: [40] });
  expect(third?._FERecvTime?.i).toBeGreaterThan(second?._FERecvTime?.i ?? 0);
  expect([read({ SecurityID: '' }), records.handlerOnData('{', 'book')]).toEqual([undefined, undefined]);
});

it('begins each day anew: its trades are numbered from the beginning, and its limits are others', () => {
  const records = recordsOf();
  const tick = (no: number, TransactTime: string) => records.handlerOnTick(trade(no, { TransactTime }));
  const book = (LastTickTime: string, more: object) =>
    records.handlerOnData({ SecurityID: '600000', exchId: 1, LastTickTime, bid: [1000, 500], ...more }, 'book');
  tick(9000, '20270104145959000');
  tick(9001, '20270104145959900');
  book('20270104145959000', { highLimited: 1100, OpenPx: 990 });
  expect(book('20270104145959900', {})).toMatchObject({ lacksWhole: false, data: { body: { highLimited: 1100 } } });
  // 12 is lower than 9001, yet it is taken, because its day is later.
  tick(12, '20270105092500000');
  tick(13, '20270105093000000');
  // A straggler of the day before must not get in among the new day's trades.
  expect(tick(9001, '20270104145959900')).toBeUndefined();
  expect(records.ticks.get(KEY)?.data.map(({ no }) => no)).toEqual([12, 13]);
  // The book before is of another day, so neither its limit nor its opening price is taken over.
  const { lacksWhole, data } = book('20270105091500000', {})!;
  expect([lacksWhole, data?.body.highLimited, data?.body.OpenPx]).toEqual([true, undefined, undefined]);
});

it('gives each terminal of a machine a log of its own, once', () => {
  const folders: string[] = [];
  const getAmaL2Config = amaConfig({ startNumber: '7', makeFolder: (path) => folders.push(path) });
  const UMSInfo = [{ ServerIp: 'a', ServerPort: '80' }];
  const read = () => getAmaL2Config(false, { initConfig: { LogPath: 'C:\\logs\\ama.log', UMSInfo }, other: 1 });
  expect(read()).toMatchObject({
    tickSize: 20,
    initConfig: { LogPath: 'C:\\logs\\ama-7.log', UMSInfo: [{ ServerPort: 80 }] },
  });
  // Asked again without options, it gives the same path: the number isn't put in twice.
  expect(getAmaL2Config(false).initConfig.LogPath).toBe('C:\\logs\\ama-7.log');
  expect([getAmaL2Config(), folders[0]]).toEqual([expect.not.objectContaining({ other: 1 }), 'C:\\logs']);
});

// A day alone, a time whose hour lacks its leading zero, and one with milliseconds. Months count
// from 0 in `Date`.
it.each([
  ['20240105', new Date(2024, 0, 5)],
  ['2024010593000', new Date(2024, 0, 5, 9, 30)],
  ['20240105093000123', new Date(2024, 0, 5, 9, 30, 0, 123)],
])('reads %s', (text, date) => {
  expect(parseDigitDate(text)).toMatchObject({ date, str: '2024年01月05日' });
  // Empty text doesn't throw but gives an invalid date, whose time is NaN.
  expect(parseDigitDate('')).toMatchObject({ str: '', date: new Date(Number.NaN) });
});
