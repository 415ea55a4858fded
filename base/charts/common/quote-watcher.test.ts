/*
 * Checks what `QuoteWatcher` sends for each kind of request and what it makes of the answers, and
 * beside it the helpers that read records and tell securities apart. `open` plays the other end of
 * the connection: it records what is sent and fires answers under the id of a subscription.
 * Updates and failure texts land in one list, so their order and their absence can be checked
 * together.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../core/common/lifecycle';
import { intradayPadding, isIndexCode, isIndexLike, klinePadding, pricePrecision } from './instruments';
import {
  capflowRequest,
  klineRequest,
  type QuoteRequest,
  QuoteWatcher,
  qpriceRequest,
  tickRequest,
  timeSeriesRequest,
} from './quote-watcher';
import { barsOf } from './records';

/** The quote worker's end of the line. */
function open<T, Args extends unknown[]>(request: QuoteRequest<T, Args>) {
  // Payloads are parsed here, so a request that is not sent as JSON text fails at once.
  const sent: [type: string, fields: Record<string, unknown>][] = [];
  const answers = new Map<string, Emitter<unknown>>();
  const watcher = new QuoteWatcher(
    {
      send: (type, payload) => sent.push([type, JSON.parse(String(payload))]),
      on(type, listener) {
        // Listeners of one type share an emitter; a new one for each would cut off those that came
        // before.
        const emitter = answers.get(type) ?? new Emitter<unknown>();
        answers.set(type, emitter);
        return emitter.event(listener);
      },
    },
    request,
  );
  const heard: unknown[] = [];
  watcher.onUpdate((update) => heard.push(update));
  watcher.onFailure((text) => heard.push(text));
  // The id is read at each call, so an answer goes to the current subscription. Passing an older
  // id imitates an answer that comes too late.
  const answer = (payload: unknown, id = watcher.sdkID) => answers.get(`${request.kind}-response-${id}`)?.fire(payload);
  return { watcher, sent, heard, answer };
}

// Only the named fields are compared. `toString` stands for an unknown period that every plain
// object nonetheless inherits as a key: it has to end up as type 7, like a day.
it.each<[request: QuoteRequest<unknown, never[]>, type: string, fields: object]>([
  [klineRequest('60min'), 'kline-request', { type: 6, direction: 0, from: 0, count: 360, subscribe: true }],
  [klineRequest('day'), 'kline-request', { type: 7 }],
  [klineRequest('toString'), 'kline-request', { type: 7 }],
  [tickRequest, 'tick-request', { from: 0, count: 100, subscribe: true }],
  [qpriceRequest, 'qprice-request', { from: 0, subscribe: true }],
  [capflowRequest, 'capflow-request', { type: 0 }],
  [timeSeriesRequest(true), 'ts-request', { scene: 1 }],
  [timeSeriesRequest(false), 'ts-request', { scene: 0 }],
])('%# asks for %s', (request, type, fields) => {
  const { watcher, sent } = open(request);
  watcher.set('sz', '000001');
  expect(sent).toMatchObject([[type, { id: watcher.sdkID, exchange: 105, market: 'sz', code: '000001', ...fields }]]);
});

// An empty code sends nothing. A change of security ends the old subscription before the new one
// starts, under a new id. Both answers come after their subscription has ended, so nothing may be
// heard.
it('watches one security at a time, and hears nothing late', () => {
  const { watcher, sent, heard, answer } = open(klineRequest('day'));
  watcher.set('sh', '');
  expect(sent).toEqual([]);
  watcher.set('sh', '600000');
  const first = watcher.sdkID;
  watcher.set('sh', '600001', 0, 20);
  answer({ data: [1] }, first);
  watcher.destroy();
  answer({ data: [2] });
  expect(sent.map(([type, { id, count }]) => [type, id === first, count])).toEqual([
    ['kline-request', true, 360],
    ['sdk-destroy', true, undefined],
    ['kline-request', false, 20],
    ['sdk-destroy', false, undefined],
  ]);
  expect(heard).toEqual([]);
});

// Lists arrive with the newest first and are turned round. A single record that is not in a list
// is wrapped into one, so listeners need to handle only one form.
it('tells the oldest first, a push as a list of one, and failures apart', () => {
  const { watcher, heard, answer } = open(klineRequest('day'));
  watcher.set('sh', '600000');
  answer({ data: ['new', 'old'], priceBase: 2 });
  answer({ data: 'pushed', priceBase: 2 });
  answer({ error: { code: -1, text: '行情中断' } });
  expect(heard).toEqual([{ items: ['old', 'new'], pricebase: 2 }, { items: ['pushed'], pricebase: 2 }, '行情中断']);
});

// The price stays an object while the tick is reduced to its number. For bars the prices become
// plain numbers, and a missing one is NaN, not 0, which could pass for a price.
it('reads trades and bars, and leaves out what has no time', () => {
  const { watcher, heard, answer } = open(tickRequest);
  watcher.set('sh', '600000');
  const price = { value: 1.5 };
  answer({ data: [{ time: '20240109093105000', price, volume: 1, tick: { value: 3 }, direction: 2 }, {}, null] });
  const time = '20240109093105000';
  expect(heard).toEqual([[{ timevalue: time, time: '09:31:05', price, volume: 1, tick: 3, direction: 2 }]]);
  expect(barsOf([null, {}, { time, close: price }])).toMatchObject([{ time, close: 1.5, open: Number.NaN }]);
});

// The same types can differ by market: 10 with 1002 has two decimals in `sz` but three in `sh`.
// Without any details it is three.
it('knows decimals, room and kind of a security', () => {
  const decimals = [
    [undefined, 'sh'],
    [{ type1: 11 }, 'sz'],
    [{ type1: 10, type2: 1001 }, 'sh'],
    [{ type1: 10, type2: 1002 }, 'sz'],
    [{ type1: 10, type2: 1002 }, 'sh'],
    [{ type1: 10, type2: 1003 }, 'ggt'],
    [{ type1: 13 }, 'sh'],
  ] as const;
  expect(decimals.map(([one, market]) => pricePrecision(one, market))).toEqual([3, 3, 2, 2, 3, 3, 2]);
  // Splits the market's letters from the digits of the code.
  const codes = ['sh000300', 'sh600000', 'sz399001', 'sz399000', 'ggt00001'].map((one) => /(\D+)(.*)/.exec(one)!);
  expect(codes.map(([, market = '', code = '']) => isIndexCode(market, code))).toEqual([
    true,
    false,
    true,
    false,
    false,
  ]);
  // Position 1 of a padding is the right side, position 3 the left.
  expect([klinePadding({ type1: 13 }, 'sh')[1], klinePadding({ type1: 12 }, 'sh')[1]]).toEqual([65, 55]);
  expect([intradayPadding({ type1: 12 }, 'sh', '1')[3], intradayPadding({ type1: 10 }, 'sh', '600000')[3]]).toEqual([
    70, 50,
  ]);
  // The code is that of an ordinary security, which `isIndexCode` rejects above, so here `type1`
  // alone makes the difference.
  expect([9, 10, 11, 12, 13].map((type1) => isIndexLike({ type1 }, 'sh', '600000'))).toEqual([
    ...[true, false, false, true, true],
  ]);
});
