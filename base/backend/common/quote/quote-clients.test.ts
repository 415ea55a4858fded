/*
 * Checks the quote clients of one window against two fake workers, one for level-1 quotes and one
 * for futures. What a client posts lands in `sent`, and `say` plays the worker's part, so a test
 * is a sequence of requests and answers. `quotes` opens the line and hands out watches that share
 * it, which lets a test show that one watch doesn't disturb another. Many checks compare the whole
 * list of posted types, so an additional message breaks them as much as a missing one.
 */
import { expect, it } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { Emitter } from '../../../core/common/lifecycle';
import { SessionRecord } from '../session-record';
import { CodeList } from './code-list';
import { FuturesQuoteConnectionProxy } from './futures-quote-proxy';
import { QuoteLine } from './quote-line';
import type { QuoteRecord } from './quote-record';
import { StockRealtime } from './stock-realtime';

type Sent = { type: string; payload: unknown };

function worker() {
  const answers = new Emitter<unknown>();
  const sent: Sent[] = [];
  const channel = { postMessage: (message: unknown) => void sent.push(message as Sent), onMessage: answers.event };
  const say = (type: string, payload: unknown) => answers.fire({ type, payload });
  // Only for requests whose payload is JSON text: `site-authggt` carries a record, which String
  // makes "[object Object]", and parsing that throws.
  const last = () => JSON.parse(String(sent.at(-1)!.payload));
  return { channel, sent, say, last };
}

/**
 * With a uid of 0 the line posts requests without `site-authggt` before them. Each call of `watch`
 * makes another StockRealtime on the same line and proxy.
 */
function quotes(uid = 7) {
  const [quote, futures] = [worker(), worker()];
  const user = new SessionRecord();
  user.PB_USERINFO.uid = uid;
  const line = new QuoteLine(quote.channel, user);
  line.open();
  const proxy = new FuturesQuoteConnectionProxy(futures.channel);
  return { quote, futures, user, line, proxy, watch: () => new StockRealtime(line, proxy) };
}

it('watches one security at a time, and hears no other watch', () => {
  const { quote, watch } = quotes();
  const [one, other] = [watch(), watch()];
  const heard: unknown[] = [];
  one.onUpdate((update) => {
    const { name, now } = update as QuoteRecord;
    heard.push(`${name} ${now.display}`);
  });
  other.set('sz', '000001');
  one.set('sh', '600000');
  one.set('sh', '600000', true);
  // After the right to Hong Kong quotes come the request of `other` and the first of `one`. Its
  // change to `pb` then ends the old request before it makes the new one.
  expect(quote.sent.map(({ type }) => type)).toEqual([
    'site-authggt',
    'rt-request',
    'rt-request',
    'sdk-destroy',
    'rt-request',
  ]);
  expect(quote.last()).toEqual({ id: one.sdkID, exchange: 101, market: 'sh', code: '600000', pb: true });
  // With a priceBase of 2, 1000 is shown as 10.00. A later price may come without a name, and the
  // record keeps the one it had.
  const price = (now: number, name?: string) => ({ data: { now }, priceBase: 2, ...(name && { info: { name } }) });
  quote.say(`rt-response-${other.sdkID}`, price(500, '别家'));
  quote.say(`rt-response-${one.sdkID}`, price(1000, '银行'));
  quote.say(`rt-response-${one.sdkID}`, price(1001));
  one.set('sh', '');
  expect([one.isRunning, quote.sent.at(-1)?.type]).toEqual([false, 'sdk-destroy']);
  one.dispose();
  quote.say(`rt-response-${one.sdkID}`, price(1002));
  expect(heard).toEqual(['银行 10.00', '银行 10.01']);
});

it('asks for the right to Hong Kong quotes once somebody is logged in', () => {
  const { quote, user, watch } = quotes(0);
  watch().set('sh', '600000');
  // The line reads the uid at each post, so changing the same record is enough: the next request
  // is preceded by `site-authggt`, the one after it is not.
  user.PB_USERINFO.uid = 7;
  watch().set('ggt', '00700');
  watch().set('ggt', '00005');
  expect(quote.sent.map(({ type }) => type)).toEqual(['rt-request', 'site-authggt', 'rt-request', 'rt-request']);
});

it('waits until the worker can be told of its servers, and goes on in another one when it fails', () => {
  const { quote, line, watch } = quotes();
  const types = () => quote.sent.splice(0).map(({ type, payload }) => [type, JSON.parse(String(payload)).code]);
  const [one, other] = [watch(), watch()];
  const failures: unknown[] = [];
  one.onFailure((failure) => failures.push(failure?.text));
  line.close();
  one.set('sh', '600000');
  other.set('sh', '600001');
  // Lasting requests are kept by id, so of the two codes of `other` only 600002 is left to ask for
  // when the line opens.
  other.set('sh', '600002');
  line.send('codesearch-request', '{"id":"s","code":"6"}');
  expect(quote.sent).toEqual([]);
  line.open();
  // Taken out first, because `types` parses payloads as text and this one is a record.
  const [authorised] = quote.sent.splice(0, 1);
  expect([authorised?.type, types()]).toEqual([
    'site-authggt',
    [
      ['rt-request', '600000'],
      ['rt-request', '600002'],
      ['codesearch-request', '6'],
    ],
  ]);
  quote.say(`rt-response-${one.sdkID}`, { now: 1 });
  // The code search was posted and not answered, so closing drops it for good. The request of
  // `one` stays and is made again, while `other` leaves before the line reopens and is not.
  line.close();
  other.dispose();
  line.open();
  quote.sent.shift();
  expect(types()).toEqual([['rt-request', '600000']]);
  quote.say(`rt-response-${one.sdkID}`, { now: 2 });
  expect(failures).toEqual(['行情服务已中断', undefined]);
});

it('never makes a request twice that is answered once, and says when its answer was lost', () => {
  const { quote, line } = quotes();
  const heard: unknown[] = [];
  const ask = (kind: string, id: string, more = {}) => {
    line.on(`${kind}-response-${id}`, (answer) => heard.push([id, answer]));
    line.send(`${kind}-request`, JSON.stringify({ id, ...more }));
  };
  ask('sync', 'answered');
  quote.say('sync-response-answered', 1);
  ask('sync', 'lost');
  // `rank-request` is not among the types that are answered once: `subscribe: false` alone makes
  // the line treat it so.
  ask('rank', 'once', { subscribe: false });
  line.close();
  const failure = { error: { code: -1, text: '行情服务已中断' } };
  expect(heard).toEqual([
    ['answered', 1],
    ['lost', failure],
    ['once', failure],
  ]);
  // Asked while the line is closed, so it was never posted and can't be lost: it goes out on
  // opening, unlike `lost` and `once`.
  ask('sync', 'late');
  quote.sent.length = 0;
  line.open();
  expect(quote.sent.map(({ type }) => type)).toEqual(['site-authggt', 'sync-request']);
});

it('keeps a futures market until its last panel leaves, also on another site', () => {
  const { futures, proxy, watch } = quotes();
  const topics = () =>
    futures.sent
      .splice(0)
      .map(({ data }: { data?: { topic: string; data: { topic: string } } } & Partial<Sent>) => [
        data?.topic,
        data?.data.topic,
      ]);
  const [one, other] = [watch(), watch()];
  one.subFuturesQuote('sh');
  one.subFuturesQuote('F');
  other.subFuturesQuote('F');
  // The same panel asks twice but counts once: a single unsub at the end gives up both topics.
  other.subFuturesQuote('F');
  const subscribed = [
    ['qxpb.sub', 'quote.realtime.mkt.F'],
    ['qxpb.sub', 'quote.basis.mkt.F'],
  ];
  expect(topics()).toEqual(subscribed);
  one.dispose();
  expect(topics()).toEqual([]);

  let reconnects = 0;
  proxy.onReconnected(() => reconnects++);
  // These four reports make two reconnections, and each of them subscribes to both topics again.
  for (const active_index of [2, 2, -1, 2]) futures.say('stateChange', { active_index });
  expect([reconnects, proxy.state]).toEqual([2, { active_index: 2 }]);
  expect(topics()).toEqual([...subscribed, ...subscribed]);
  other.unsubFuturesQuote('F');
  expect(topics().map(([action]) => action)).toEqual(['qxpb.unsub', 'qxpb.unsub']);
});

it('finds securities at the quote service, and gives up when it is silent', async () => {
  const { quote, line } = quotes();
  const clock = new ManualClock();
  const list = new CodeList(line, clock);
  expect(await list.find('')).toEqual([]);
  expect(quote.sent).toEqual([]);
  const answer = (results: unknown) => quote.say(`codesearch-response-${quote.last().id}`, { results });

  const found = list.findForTrade({ keyword: '000001', exchange: [105] });
  const sector = { industrySectorId: { exchange: 903, code: 'B1' }, industrySectorInfo: { name: '银行' } };
  answer([
    { id: { exchange: 105, code: '000001' }, info: { name: '平安银行', type1: 1, stock: { credit: 1, ...sector } } },
    { id: { exchange: 101, code: '000001' }, info: { name: '上证指数', type1: '13' } },
  ]);
  // Exchange 101 was not asked for, so its row is missing here, but the list has kept it for
  // `get`.
  expect(await found).toMatchObject([{ market: 'sz', name: '平安银行', credit: 1, industry_market: 'sect' }]);
  expect(list.get('sh', '000001')?.type1).toBe('13');

  // whoever opens or watches one of these asks for it by its market
  const abroad = list.find('指数');
  answer(
    [111, 161, 809, 908].map((exchange) => ({ id: { exchange, code: '899050' }, info: { name: '', type1: '13' } })),
  );
  expect((await abroad).map(({ market }) => market)).toEqual(['NT', 'hkex', '', '']);

  const silent = list.getFromSearch('elsewhere', '1');
  expect(quote.last()).toMatchObject({ keyword: '1', exchange: [101] });
  // Time moves only by hand, so awaiting `silent` before this would never end. Silence gives null,
  // not a rejection.
  await clock.advanceAsync(30_000);
  expect(await silent).toBeNull();
});
