import { type AmaFeed, amaEvents } from '@ob/quotes';
import { ManualClock } from '@ob/trade';
import { expect, it } from 'vitest';
import { AmaSource } from './feed';

it('begins anew with a security that nobody has followed for a while', async () => {
  const clock = new ManualClock();
  let say!: Parameters<AmaFeed['start']>[1];
  const feed = {
    start(_config, events) {
      say = events;
      events.onEvent(amaEvents.indexOf('kUMSLogonSuccess') + 1, '');
    },
    ...{ stop() {}, subscribe() {}, unsubscribe() {} },
  } as AmaFeed;
  const told: unknown[] = [];
  const source = new AmaSource(
    { clock, makeFolder() {}, logPath: '', loadAddOn: async () => ({ openAmaFeed: () => feed }) },
    {
      ...{ onStatus() {}, onLogout() {} },
      onBook: (_stock, { body }) => told.push(body.TradePx),
      onTrades: (_stock, trades) => told.push(trades.map(({ no }) => no)),
      onMissing: () => told.push('missing'),
    },
  );
  await source.login({});
  const stock = { code: '600000', market: 'sh' };
  const kinds = ['order', 'tick'] as const;
  const id = { SecurityID: '600000', exchId: 1 };
  for (const kind of kinds) source.follow(kind, stock);
  say.onOrder({ ...id, TradePx: 10_000_000, bid: [1000, 500] }, 'snapshot');
  say.onTick({ ...id, ApplSeqNum: 1, TradeBSFlag: 'B' });
  clock.advance(5000);
  for (const kind of kinds) source.leave(kind, stock);
  for (const kind of kinds) source.follow(kind, stock);
  clock.advance(5000);
  // a change of the book tells no last price
  say.onOrder({ ...id, bid: [1200, 500] }, 'book');
  say.onTick({ ...id, ApplSeqNum: 900, TradeBSFlag: 'B' });
  expect(told).toEqual([10_000_000, [1], 'missing', undefined, [900]]);
});
