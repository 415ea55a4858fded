/*
 * Checks how subscriptions share one watch for each security, using fake watches in place of real
 * quote feeds. A test fires quotes and failures through a fake's emitters and compares what the
 * subscribers heard and what the watch was told to do. One test follows a security through its
 * whole life, the other how markets and codes are passed on.
 */
import { Emitter, type QuoteFailure, type QuoteRecord } from '@ob/trade';
import { expect, it } from 'vitest';
import { Level1SubscriptionManager } from './level1-subscription-manager';

function engine() {
  const watches: { about: unknown[]; say: Emitter<QuoteRecord>; fail: Emitter<QuoteFailure['error'] | undefined> }[] =
    [];
  const quotes = new Level1SubscriptionManager(() => {
    const watch = {
      about: [] as unknown[],
      say: new Emitter<QuoteRecord>(),
      fail: new Emitter<QuoteFailure['error'] | undefined>(),
    };
    watches.push(watch);
    // Arguments are added flat to one list that `dispose` also writes to, so `about` shows the
    // order of calls.
    const set = (...about: unknown[]) => void watch.about.push(...about);
    return {
      set,
      onUpdate: watch.say.event,
      onFailure: watch.fail.event,
      dispose: () => void watch.about.push('ended'),
    };
  });
  return { quotes, watches };
}

it('watches a security once for all who subscribe to it, and tells each of them when its price is old', async () => {
  const { quotes, watches } = engine();
  const heard: unknown[] = [];
  // Quotes and statuses go into the same list under the subscriber's name, so their order is
  // checked too.
  const listen = (name: string) =>
    [(quote: object) => heard.push([name, quote]), (status: object) => heard.push([name, status])] as const;
  const stock = { market: '1', code: '600000' };
  const [onData, onStatus] = listen('one');
  const { subId } = quotes.sub(stock, onData, onStatus);
  expect(subId).toMatch(/^600000:1_level1_/);
  watches[0]!.say.fire({ now: 1 } as never);
  watches[0]!.fail.fire({ code: 3, text: '网络错误' });
  const quote = { type: 'order', data: { now: 1 }, code: '600000', market: '1' };
  expect(heard.splice(0)).toEqual([
    ['one', quote],
    ['one', { errno: 3, errmsg: '网络错误' }],
  ]);

  // The latecomer is told the last quote and failure in a microtask, after `sub` has returned;
  // awaiting a resolved promise lets that run first.
  quotes.sub(stock, ...listen('other'));
  await Promise.resolve();
  expect(heard.splice(0)).toEqual([
    ['other', quote],
    ['other', { errno: 3, errmsg: '网络错误' }],
  ]);
  expect([quotes.getLastStock('1', '600000'), quotes.getLastStock('0', '600000')]).toEqual([{ now: 1 }, undefined]);

  // An id ends only once, and an unknown callback ends nothing. The other subscriber remains, so
  // the watch must go on without 'ended'.
  expect([quotes.unsub(subId!), quotes.unsub(subId!), quotes.unsub(() => {})]).toEqual([true, false, false]);
  watches[0]!.fail.fire(undefined);
  expect([heard, watches.map(({ about }) => about)]).toEqual([
    [['other', { errno: 0, errmsg: '' }]],
    [['sh', '600000', false]],
  ]);
  quotes.unSubAll();
  expect(watches[0]!.about.at(-1)).toBe('ended');
});

// Eight digits mark an option, which makes the third argument true. A market that isn't served
// gives no id and creates no watch.
it.each([
  ['0', '90003001', ['sz', '90003001', true]],
  ['G', '00700', ['szgt', '00700', false]],
  ['F', 'IF2401', undefined],
])('market %s, code %s', (market, code, about) => {
  const { quotes, watches } = engine();
  const { subId } = quotes.sub({ market, code }, () => {});
  expect([Boolean(subId), watches[0]?.about]).toEqual([Boolean(about), about]);
});
