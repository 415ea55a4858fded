/*
 * Runs the level 2 worker with both of its sources against the practice servers, in one process
 * and on a manual clock. `openWorker` plays the page: it sends requests through a port of its own
 * and gathers the answers in `heard`, which the tests empty as they read. `pass` moves the time on
 * and lets messages travel, and `truth` reckons what a book has to show at a moment. The clock,
 * the practice servers and their faults are shared, so a test begins at the time where the one
 * before it ended.
 */
import type { Level2BookSnapshot } from '@ob/trade';
import { type Clock, ManualClock, type OpenSocket, type Port, type TradeRow } from '@ob/trade';
import { level2Codec, openSocket, pack, signLogin } from '@ob/workers';
import { expect, it } from 'vitest';
import type { Fault } from '../../../../practice/common/faults';
import { level2Account } from '../../../../practice/common/level2-accounts';
import { Prices } from '../../../../practice/common/prices';
import { DeepBooks } from '../../../../practice/common/quotes/deep-books';
import { Listing } from '../../../../practice/common/quotes/listing';
import { MarketData } from '../../../../practice/common/quotes/market-data';
import { Securities } from '../../../../practice/common/securities';
import { openAmaFeed } from '../../../../practice/node/ama-feed.entry';
import { practice, startPracticeFirst } from '../../../../practice/node/practice.testing';
import { clientSeqs } from '../../quote-workers/common/topics';
import { AmaSource } from '../common/ama/feed';
import type { FeedEvents } from '../common/feed';
import { type Level2WorkerHost, runLevel2Worker, level2Topics as T } from '../common/level2-worker';
import { PlusFeed } from '../common/plus/feed';

const begin = new Date(2027, 0, 4, 10).getTime();
const time = new ManualClock(begin);

startPracticeFirst({ clock: time, projects: 12 });

/** Of a computer whose time is so far ahead. */
const clockWith = (ahead: () => number): Clock => ({
  // Only the time of day is shifted; timers and durations stay those of the shared clock. `ahead`
  // is a function, so that a test can set the clock while a worker runs.
  now: () => time.now() + ahead(),
  passed: () => time.passed(),
  counted: () => time.counted(),
  after: (...args) => time.after(...args),
  every: (...args) => time.every(...args),
});

/** Lets time pass for both sides alike, with room for what travels between them. */
async function pass(ms: number, each = () => {}): Promise<void> {
  // Goes in steps of 50 ms, rounded up: 120 makes three steps, thus 150. In one big step all
  // timers would fire before any answer could arrive. The sockets need real turns of the event
  // loop, hence the waits that the manual clock has no part in.
  for (let left = ms; left > 0; left -= 50) {
    time.advance(50);
    for (let turns = 0; turns < 4; turns++) await new Promise((resolve) => setImmediate(resolve));
    await new Promise((resolve) => setTimeout(resolve, 1));
    each();
  }
}

function openWorker(source: Pick<Level2WorkerHost, 'source' | 'openFeed'>, clock: Clock = time) {
  const heard: { type: string; payload: TradeRow }[] = [];
  let hear = (_message: unknown, _ports: Port[]) => {};
  const port = {
    // One post can carry several messages, so they are spread into the list one by one.
    postMessage: (data: { toJSON(): typeof heard }) => heard.push(...data.toJSON()),
    onMessage: (listener: typeof hear) => {
      hear = listener;
    },
  } as unknown as Port;
  runLevel2Worker({ ...source, clock, pack, port });
  // Has to come after `runLevel2Worker`, which puts its listener into `hear`; before that `hear`
  // does nothing and the message would be lost.
  hear({ type: 'READY', payload: {} }, []);
  const ask = (type: string, payload?: object) => hear({ type: 'REQUEST', payload: { type, payload } }, []);
  return { heard, ask };
}

const sent: string[] = [];
/**
 * Notes the bytes that a feed sends. The real socket is the prototype, so everything but `send` is
 * still its own. Latin-1 makes one character of each byte, so plain text inside a binary message
 * can be searched for.
 */
const openHeardSocket: OpenSocket = (url) => {
  const socket = openSocket(url);
  return Object.create(socket, {
    send: {
      value(data: Uint8Array) {
        sent.push(Buffer.from(data).toString('latin1'));
        return socket.send(data);
      },
    },
  });
};

const sources = {
  plus: (clock: Clock = time) =>
    openWorker(
      {
        source: 'plus',
        openFeed(events) {
          const line = { clock, openSocket: openHeardSocket, codec: level2Codec };
          return new PlusFeed({ ...line, sign: signLogin, nextSeq: clientSeqs() }, events);
        },
      },
      clock,
    ),
  ama: (clock: Clock = time) =>
    openWorker(
      {
        source: 'ama',
        openFeed(events) {
          // The add-on's side runs on the shared clock, also when the worker was given one that is
          // wrong. So the two can disagree about the time, as a server and a computer do.
          const addOn = { openAmaFeed: () => openAmaFeed(time) };
          return new AmaSource({ clock, makeFolder() {}, logPath: '', loadAddOn: async () => addOn }, events);
        },
      },
      clock,
    ),
};
const accountAt = (source: 'plus' | 'ama') => ({
  ...level2Account(100_001, source),
  ...{ sites: practice.level2Sites, servers: practice.amaServers },
});

/** The levels of a security at any moment, as the exchange has them. */
function truth() {
  const listing = new Listing(new Securities(begin));
  // All but the listing is made anew for a clock that stands still at `time`. A book can thus be
  // checked against the moment it is stamped with, however late it came.
  return (code: string, time: number) => {
    const then = { now: () => time };
    const prices = new Prices(then);
    const { askOrders, bidOrders } = new DeepBooks(then, new MarketData(then, prices, listing), prices).look(
      listing.get(105, code)!,
    ).data;
    return [askOrders, bidOrders].map((side) => side.map(({ price, volume }) => [price, volume]));
  };
}

/**
 * Turns the parallel lists of prices and quantities into pairs, asks before bids, which is the
 * shape that `truth` gives.
 */
const levelsOf = ({ body }: Level2BookSnapshot) => [
  (body.offerPrice ?? []).map((price, at) => [price, body.offerOrderQty?.[at]]),
  (body.bidPrice ?? []).map((price, at) => [price, body.bidOrderQty?.[at]]),
];

/**
 * They are tried one after another, in this order. None has an `ms` above the 7000 that the test
 * leaves it in place, and after it is lifted another 7000 have to be enough to recover.
 */
const faults: Record<'plus' | 'ama', Fault[]> = {
  plus: [
    { kind: 'losePush', topic: 'book.000001' },
    { kind: 'losePush', topic: 'book.000001', times: 1000 },
    { kind: 'twice', topic: 'book.000001', times: 10 },
    { kind: 'late', topic: 'book.000001', ms: 700, times: 3 },
    { kind: 'late', topic: 'book.000001', ms: 4000, times: 40 },
    { kind: 'silent', ms: 6000 },
    { kind: 'drop', ms: 3000 },
    { kind: 'drop', site: '仿真云行情1', ms: 7000 },
  ],
  ama: [
    { kind: 'losePush', topic: 'ama.order' },
    { kind: 'losePush', topic: 'ama.order', times: 1000 },
    { kind: 'twice', topic: 'ama.order', times: 10 },
    { kind: 'late', topic: 'ama.order', ms: 4000, times: 100 },
    { kind: 'silent', ms: 6000 },
    { kind: 'drop', ms: 3000 },
  ],
};

it.each(['plus', 'ama'] as const)(
  '%s: no book is wrong, and none old without saying so, whatever happens',
  async (source) => {
    const { heard, ask } = sources[source]();
    const codes = ['000001', '000002', '000003'];
    ask(T.init, { ...accountAt(source), attempt: 1 });
    await pass(500);
    expect(heard.splice(0)).toMatchObject([{ type: T.login, payload: { errno: 0, attempt: 1 } }]);
    for (const code of codes)
      ask(T.subStock, { id: code, request: { code, market: 'sz', type: 'order', interval: 50 } });

    const levelsAt = truth();
    // By panel: the last book, the last status, and since when the book has differed from the
    // truth without a status that says so.
    const shown = new Map<string, { book?: Level2BookSnapshot; errno: number; wrongSince?: number | undefined }>();
    let books = 0;
    const check = () => {
      // Emptying the list here means that each message is judged once, at most one step of `pass`
      // after it came.
      for (const { type, payload } of heard.splice(0)) {
        const one = shown.get(String(payload['msgID'])) ?? { errno: 0 };
        shown.set(String(payload['msgID']), one);
        if (type === T.status) one.errno = Number(payload['errno']);
        if (type !== T.order) continue;
        one.book = payload['data'] as Level2BookSnapshot;
        one.wrongSince = undefined;
        books++;
        // While a fault is told a book may come late. Its levels still have to be right for its
        // own stamp, which the next line checks in either case.
        if (!one.errno) expect(time.now() - one.book.body._FETimestamp!, 'a book that comes late').toBeLessThan(3200);
        expect(levelsOf(one.book)).toEqual(levelsAt(String(payload['code']), one.book.body._FETimestamp!));
      }
      for (const [code, one] of shown) {
        const isRight =
          one.errno !== 0 || JSON.stringify(levelsOf(one.book!)) === JSON.stringify(levelsAt(code, time.now()));
        // Keeps the moment when it was first seen wrong, so that the age grows from check to
        // check. First wrong at 1000, it fails at 6500, unless a book has come, a fault was told
        // or the levels match again before that.
        one.wrongSince = isRight ? undefined : (one.wrongSince ?? time.now());
        if (!isRight) expect(time.now() - one.wrongSince!, `${code} is old`).toBeLessThan(5500);
      }
    };
    await pass(2000, check);
    expect([...shown.keys()].sort()).toEqual(codes);

    for (const fault of faults[source]) {
      const lasting = practice.faults.add(fault);
      await pass(7000, check);
      lasting.dispose();
      await pass(7000, check);
      // Every panel has to be told that its fault is over; one that stays at an error fails here,
      // with the fault named in the message.
      expect(
        [...shown.values()].map(({ errno }) => errno),
        JSON.stringify(fault),
      ).toEqual([0, 0, 0]);
    }
    // The checks above would also pass if hardly any book came, so there has to be a good number
    // of them.
    expect(books).toBeGreaterThan(500);
  },
  120_000,
);

/** What a worker said, of a type, since the last time. */
const take = ({ heard }: ReturnType<typeof openWorker>, type: string) =>
  heard.splice(0).flatMap((message) => (message.type === type ? message.payload : []));

it('logs in with a clock that is wrong, and again elsewhere; says why it was refused; never sends the password', async () => {
  // Both use the same account. The first one's computer is an hour behind, the second one's is
  // right.
  const [first, second] = [sources.plus(clockWith(() => -3_600_000)), sources.plus()];
  sent.length = 0;
  const { account, pwd } = accountAt('plus');
  first.ask(T.init, accountAt('plus'));
  await pass(500);
  expect(take(first, T.login)).toMatchObject([{ errno: 0 }]);
  first.ask(T.subStock, { id: 'a', request: { code: '600000', market: 'sh' } });
  await pass(1000);
  const told = first.heard.splice(0);
  // by the server's clock its books aren't late
  expect(new Set(told.map(({ type }) => type))).toEqual(new Set([T.order, T.tick]));

  second.ask(T.init, accountAt('plus'));
  await pass(500);
  // The second login succeeds and is told of the first. That doesn't end the first, which is
  // expected to get books again below.
  expect(take(second, T.login)).toMatchObject([{ errno: 0, errmsg: '账号已在别处登录' }]);
  second.ask(T.init, { ...accountAt('plus'), pwd: 'wrong' });
  await pass(500);
  expect(take(second, T.login)).toMatchObject([{ errno: 401, errmsg: '账号或密码错误' }]);
  // the one that worked is made again by itself, the refused one isn't
  sent.length = 0;
  // Cuts the connections without naming a site, so it would show if the refused login were tried
  // again as well.
  practice.faults.add({ kind: 'drop', ms: 100 });
  await pass(8000);
  expect(take(first, T.order).length).toBeGreaterThan(0);
  expect(second.heard).toEqual([]);
  // The list was emptied before the drop, so this account is from the login that was made again.
  // Finding it also shows that text in these bytes can be found, without which the empty result
  // below would mean little.
  expect(sent.some((text) => text.includes(account))).toBe(true);
  expect(sent.filter((text) => text.includes(pwd) || text.includes('wrong'))).toEqual([]);
});

it.each(['plus', 'ama'] as const)(
  '%s: serves each panel as it asked, and follows a security until the last has left',
  async (source) => {
    const worker = sources[source]();
    const { ask } = worker;
    const sub = (id: string, request: object) =>
      ask(T.subStock, { id, request: { code: '000002', market: 'sz', ...request } });
    // Refused for want of a login, and not remembered for later: once 'flat' has left, 'deep'
    // alone is heard, though 'early' was never taken back.
    sub('early', {});
    await pass(100);
    expect(take(worker, T.status)).toMatchObject([{ msgID: 'early', errmsg: '未登录' }]);
    ask(T.init, accountAt(source));
    await pass(500);
    sub('deep', { type: 'snapshot', interval: 50 });
    sub('flat', { type: 'all', orderSize: 5, tickSize: 3, interval: 1000 });
    await pass(5000);
    const heard = worker.heard.splice(0);
    const of = (id: string, type: string) =>
      heard.filter((one) => one.type === type && one.payload['msgID'] === id).map(({ payload }) => payload);
    const depth = (id: string) => {
      const { data } = of(id, T.order).at(-1) as unknown as { data: Level2BookSnapshot };
      return data.body.bidPrice?.length;
    };
    // 'deep' names no `orderSize` and gets ten levels.
    expect([depth('deep'), depth('flat')]).toEqual([10, 5]);
    expect(of('deep', T.tick)).toEqual([]);
    expect(of('flat', T.tick).at(-1)?.['data']).toHaveLength(3);
    expect(of('deep', T.order).length).toBeGreaterThan(10);
    // In 5000 ms an interval of 1000 leaves room for about five books, while one of 50 has to give
    // more than ten. Both panels follow the same security, so the pace is kept for each panel and
    // not for the security.
    expect(of('flat', T.order).length).toBeLessThan(7);

    ask(T.unsubStock, { id: 'flat' });
    // Leaving twice must not count as two panels leaving, or 'deep' would lose the security that
    // it shares with 'flat'.
    ask(T.unsubStock, { id: 'flat' });
    await pass(1000);
    expect(new Set(worker.heard.splice(0).map(({ payload }) => payload['msgID']))).toEqual(new Set(['deep']));
    ask(T.unsubStock, { id: 'deep' });
    await pass(1000);
    expect(worker.heard.splice(0)).toEqual([]);

    sub('again', { type: 'order' });
    await pass(500);
    expect(take(worker, T.order).length).toBeGreaterThan(0);
    // 'again' is still subscribed, so it is told that there is no login any more before the logout
    // itself is answered.
    ask(T.loginout);
    await pass(500);
    expect(worker.heard.splice(0)).toMatchObject([
      { type: T.status, payload: { errmsg: '未登录' } },
      { type: T.loginout },
    ]);
  },
);

it.each(['plus', 'ama'] as const)(
  '%s: knows what is late also when this computer has another time, or gets one',
  async (source) => {
    let ahead = 3_600_000;
    const worker = sources[source](clockWith(() => ahead));
    // `timeDiff` fits the clock as it is at login; the later changes of `ahead` have to be noticed
    // without another login.
    worker.ask(T.init, { ...accountAt(source), timeDiff: -ahead });
    await pass(500);
    worker.ask(T.subStock, { id: 'a', request: { code: '000002', market: 'sz' } });
    // The list is made before the first round, while `ahead` is still an hour. So the clock is an
    // hour ahead, then right, then an hour behind.
    for (const next of [ahead, 0, -ahead]) {
      ahead = next;
      await pass(2000);
      const told = worker.heard.splice(0).map(({ type }) => type);
      // Books have to keep coming, with no status at all: a jump of the clock must neither make
      // them seem late nor hide them.
      expect([told.includes(T.order), told.includes(T.status)]).toEqual([true, false]);
    }
  },
);

it('takes the site that is marked, and the other one when that fails', async () => {
  const worker = sources.plus();
  const [first, second] = practice.level2Sites;
  const marked = { name: second!.NAME, url: `${second!.HOST}:${second!.PORT}`, isCompass: true };
  // The first entry has no address and must not keep the others from being used. The marked one
  // stands last, so taking it shows that the mark counts more than the order.
  worker.ask(T.init, { ...accountAt('plus'), sites: [{ NAME: 'nowhere' }, first, marked] });
  await pass(500);
  worker.ask(T.subStock, { id: 'a', request: { code: '600000', market: 'sh', type: 'order' } });
  await pass(500);
  // Nothing may be told of this drop, which shows that the worker isn't connected to the first
  // site.
  practice.faults.add({ kind: 'drop', site: first!.NAME, ms: 100 });
  await pass(1000);
  expect(take(worker, T.status)).toEqual([]);
  practice.faults.add({ kind: 'drop', site: second!.NAME, ms: 60_000 });
  await pass(5000);
  const told = worker.heard.splice(0);
  // The fault is told once and then taken back, as the books go on from the first site while the
  // second is still cut off.
  expect(told.filter(({ type }) => type === T.status).map(({ payload }) => payload['errno'])).toEqual([-1001, 0]);
  expect(told.at(-1)?.type).toBe(T.order);

  // it takes lines and says nothing, and is no more asked than once
  practice.faults.clear();
  const silent = practice.faults.add({ kind: 'silent', site: first!.NAME });
  // By now the worker is on the first site. For a book to be the last thing heard, it has to give
  // up the silent line and return to the second site, which `clear` has made reachable again.
  await pass(6000);
  expect(worker.heard.splice(0).at(-1)?.type).toBe(T.order);
  silent.dispose();
});

it.each(['plus', 'ama'] as const)('%s: says that a security does not exist', async (source) => {
  const worker = sources[source]();
  worker.ask(T.init, accountAt(source));
  await pass(500);
  worker.ask(T.subStock, { id: 'none', request: { code: '999999', market: 'sz' } });
  await pass(5500);
  // The whole list is compared, so it has to be told exactly once.
  expect(take(worker, T.noExist)).toMatchObject([{ type: 'noExist', msgID: 'none', code: '999999' }]);
});

it('tells nobody trades from before a time in which only books were followed', async () => {
  let events: FeedEvents | undefined;
  const { heard, ask } = openWorker({
    source: 'ama',
    openFeed(given) {
      // Kept so that the test can play the feed itself and decide when trades come.
      events = given;
      return { login: async () => ({ errno: 0, errmsg: '' }), logout() {}, follow() {}, leave() {} };
    },
  });
  const stock = { code: '000001', market: 'sz' };
  const sub = (id: string, type: string) => ask(T.subStock, { id, request: { ...stock, type } });
  const tradesOf = (id: string) => heard.filter(({ type, payload }) => type === T.tick && payload['msgID'] === id);
  ask(T.init, {});
  await pass(50);
  sub('form', 'order');
  sub('panel', 'all');
  events?.onTrades(stock, [{ no: 1, TradePrice: 10, TradeQty: 100, TradeBSFlag: 'B', TransactTimeShort: '10:00:00' }]);
  await pass(200);
  sub('same time', 'all');
  await pass(200);
  // 'form' stays, so the security is still followed, but for its book alone. 'same time' was given
  // the kept trade because 'panel' was following trades then. 'later' gets none, even though it
  // asks at once, as trades may have gone by unseen since the others left.
  for (const id of ['panel', 'same time']) ask(T.unsubStock, { id });
  sub('later', 'all');
  await pass(200);
  expect(['panel', 'same time', 'later'].map((id) => tradesOf(id).length)).toEqual([1, 1, 0]);
});
