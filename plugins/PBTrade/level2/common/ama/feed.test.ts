/*
 * Checks AmaSource against a feed made by hand: the test keeps the handlers that `start` receives
 * and speaks through them as the add-on would. A manual clock lets the waiting time for a first
 * book pass without real waiting. One test follows logins and their loss, the other what is left
 * of a security after everybody has gone.
 */
import { type AmaFeed, amaEvents } from '@ob/quotes';
import { ManualClock } from '@ob/trade';
import { expect, it } from 'vitest';
import { AmaSource } from './feed';

it('fails to log in when none of its servers can be reached, and once it has been in when they are lost', async () => {
  const clock = new ManualClock();
  let say!: Parameters<AmaFeed['start']>[1];
  const feed = {
    start(_config, events) {
      say = events;
    },
    stop() {},
  } as AmaFeed;
  const left: number[] = [];
  const source = new AmaSource(
    { clock, makeFolder() {}, logPath: '', loadAddOn: async () => ({ openAmaFeed: () => feed }) },
    { onStatus() {}, onBook() {}, onTrades() {}, onMissing() {}, onLogout: ({ errno }) => left.push(errno) },
  );
  const logIn = async (...events: (typeof amaEvents)[number][]) => {
    const login = source.login({ servers: [{ ServerIp: 'a' }, { ServerIp: 'b' }] });
    // The login awaits the add-on before it starts the feed; without these turns `say` would still
    // be unset or belong to the login before.
    await Promise.resolve();
    await Promise.resolve();
    // Codes begin at 1, while positions in amaEvents begin at 0.
    for (const event of events) say.onEvent(amaEvents.indexOf(event) + 1);
    return (await login).errno;
  };
  // Two servers are configured, so the first failure is waited out and the second ends the login.
  expect(await logIn('kUMSConnectFailed', 'kUMSConnectFailed')).toBe(-1102);
  expect(await logIn('kUMSConnectFailed', 'kUMSConnectSuccess', 'kUMSLogonSuccess')).toBe(0);
  // The failed login was answered by its promise and must not be told as a logout too.
  expect(left).toEqual([]);
  // Once logged in, a single failure is enough, as no servers are left to be tried.
  say.onEvent(amaEvents.indexOf('kUMSConnectFailed') + 1);
  expect(left).toEqual([-1102]);
});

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
  // With the last follower of both kinds gone, book and trades are forgotten, although the feed
  // itself stays logged in.
  for (const kind of kinds) source.leave(kind, stock);
  for (const kind of kinds) source.follow(kind, stock);
  clock.advance(5000);
  // a change of the book tells no last price
  say.onOrder({ ...id, bid: [1200, 500] }, 'book');
  say.onTick({ ...id, ApplSeqNum: 900, TradeBSFlag: 'B' });
  // 'missing' shows that the old book no longer counts, `undefined` that its price isn't carried
  // into the new one, and [900] that trade 1 has gone from the batch.
  expect(told).toEqual([10_000_000, [1], 'missing', undefined, [900]]);
});
