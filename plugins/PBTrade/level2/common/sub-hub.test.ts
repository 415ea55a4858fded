/*
 * Plays the workers of two sources by hand and checks what the hub, the logins and the quote
 * engine make of their messages. A test lets the hub or a login post a request, answers it through
 * `say` or `answerLogin`, and then compares what was posted to the worker with what the subscriber
 * heard. Time moves only through the ManualClock, while promises need an `await` before their
 * effects can be seen.
 */
import type { Level2Source } from '@ob/trade';
import { Emitter, ManualClock } from '@ob/trade';
import { expect, it } from 'vitest';
import { statusOf } from './faults';
import { level2Topics as T } from './level2-worker';
import { ScreenLogin, SourceLogin } from './login';
import { Level2MsgCenter } from './msg-center';
import { quoteEngineOf } from './quote-engine';
import { chooseSource, L2QuoteSub } from './sub-hub';

// In the fourth case Shanghai has an empty setting and falls back to "ama" although "plus" was
// asked for. In the last one nothing was asked for, and Shanghai gets "ama" even with "plus" in
// its setting.
it.each([
  ['plus', '0', 'plus', 'ama', 'plus'],
  ['plus', 'sh', 'plus', 'ama', 'ama'],
  ['plus', 'sh', 'plus', 'plus', 'plus'],
  ['plus', 'sh', 'plus', '', 'ama'],
  ['ama', 'sz', 'plus', 'ama', 'ama'],
  ['', 'sz', 'plus', 'ama', 'plus'],
  ['', '0', 'ama', 'ama', 'ama'],
  ['', '1', 'plus', 'plus', 'ama'],
])('asked for "%s" in %s, where the settings say %s and %s, it takes %s', (sourceType, market, sz, sh, source) => {
  expect(chooseSource({ code: '1', market, sourceType }, { szL2Source: sz, shL2Source: sh })).toBe(source);
});

/** A source whose worker is played by the test. */
function source(name: Level2Source, clock: ManualClock) {
  const [messages, lost] = [new Emitter<unknown>(), new Emitter<void>()];
  const posted: { type: string; payload: Record<string, unknown> }[] = [];
  let attempt: unknown;
  const channel = {
    postMessage(message: unknown) {
      const one = message as (typeof posted)[number];
      // Remembers the newest login attempt, because `answerLogin` sends it back with the result.
      // An answer can therefore be given only after an init was posted, and it belongs to the
      // latest one.
      if (one.type === T.init) attempt = one.payload['attempt'];
      posted.push(one);
    },
    onMessage: messages.event,
    onLost: lost.event,
  };
  const center = new Level2MsgCenter(name, channel);
  const account = { pwd: 'secret' };
  const login = new SourceLogin({ clock, center, account: () => account });
  const say = (type: string, payload: object) => messages.fire([{ type, payload }]);
  const answerLogin = (errno: number, errmsg = '') => say(T.login, { errno, errmsg, attempt });
  // Empties the whole list and not just the messages of this type: whatever else was posted before
  // is gone afterwards. Two kinds posted together can't be taken one after the other.
  const take = (type: string) => {
    const taken = posted.splice(0).filter((one) => one.type === type);
    return taken.map(({ payload }) => payload);
  };
  return { center, login, say, answerLogin, take, lost };
}

/**
 * Both sources share one clock and one hub. The hub takes the source that the request names, so
 * the rules of `chooseSource` play no part in these tests.
 */
function open() {
  const clock = new ManualClock();
  const [plus, ama] = [source('plus', clock), source('ama', clock)];
  const errors: string[] = [];
  const hub = new L2QuoteSub({
    groups: { plus: plus.center, ama: ama.center },
    choose: ({ sourceType = 'ama' }) => sourceType,
    login: (name) => (name === 'plus' ? plus : ama).login.login(),
    showError: (text) => errors.push(text),
  });
  return { clock, plus, ama, hub, errors };
}

/**
 * Lets pending promise callbacks run by waiting for a real timer. The ManualClock doesn't move
 * meanwhile.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
const stock = { code: '000001', market: '0', sourceType: 'plus' };

it('waits for one login, forgets who has left meanwhile, and brings all others back with the next login, once', async () => {
  const { plus, ama, hub } = open();
  const left = () => {};
  const [first, second, third] = [
    hub.sub({ ...stock }, () => {}),
    hub.sub({ ...stock }, left),
    hub.sub({ ...stock }, () => {}),
  ];
  // There is no subscription id before the login has ended, so whoever leaves early is known by
  // the callback alone. That is why the second request has a function of its own.
  expect(hub.unsub(left)).toBe(true);
  expect(plus.take(T.init)).toHaveLength(1);
  plus.answerLogin(0);
  // The answer has come, but the waiting `sub` calls go on only after an `await`. Nothing can have
  // been posted yet.
  expect(plus.take(T.subStock)).toEqual([]);
  expect((await second).subId).toBe('');
  const ids = [(await first).subId, (await third).subId];
  expect(plus.take(T.subStock)).toMatchObject(ids.map((id) => ({ id, request: { market: 'sz', type: 'all' } })));

  plus.say(T.loginout, { errno: 0, errmsg: '' });
  const login = plus.login.login(1);
  plus.answerLogin(0);
  await login;
  // The ids stay the same over the new login, so those that the callers hold remain valid. Each is
  // posted once.
  expect(plus.take(T.subStock).map(({ id }) => id)).toEqual(ids);
  expect([hub.unsub(ids[0]!), hub.unsub(ids[0]!), plus.take(T.unsubStock)]).toEqual([true, false, [{ id: ids[0] }]]);
  // Neither call may touch the subscription that is left: "quote" is no source of this hub, and
  // "ama" has no subscriptions.
  hub.unSubAll('quote');
  hub.unSubAll('ama');
  expect(plus.take(T.unsubStock)).toEqual([]);
  hub.unSubAll();
  expect([plus.take(T.unsubStock), ama.take(T.subStock)]).toEqual([[{ id: ids[1] }], []]);
});

it('tries a login again that had no answer, but none that was refused or ended, unless somebody asks for it', async () => {
  const { clock, plus, ama } = open();
  const screen = new ScreenLogin([plus.login], { isInit: () => true, usesMds: () => false });
  const heard: string[] = [];
  screen.onChange(() => heard.push(`${screen.isLoading} ${screen.errmsg}`));
  const asked = screen.login(3);
  // With -100 the attempt is made again once 2000 ms have passed. The 401 that answers the second
  // one ends it, hence two inits and a result of false.
  plus.answerLogin(-100, '行情站点连接失败');
  await settled();
  clock.advance(2000);
  await settled();
  plus.answerLogin(401, '账号或密码错误');
  expect([await asked, plus.take(T.init).length, screen.errmsg]).toEqual([false, 2, '云行情：账号或密码错误']);
  // After a refusal a plain `login()` posts nothing and gives false, while `login(1)` below does
  // try again.
  expect([await screen.login(), plus.take(T.init)]).toEqual([false, []]);
  const again = screen.login(1);
  plus.answerLogin(0);
  expect([await again, screen.hasLogin, heard.at(-1)]).toEqual([true, true, 'false ']);
  plus.take(T.init);
  expect(JSON.stringify(screen.loginInfo)).not.toContain('secret');

  // a worker that fails is replaced, and its user logged in again
  plus.lost.fire();
  expect([screen.hasLogin, plus.take(T.init).length, ama.take(T.init).length]).toEqual([false, 1, 0]);
  plus.answerLogin(0);
  await settled();
  // and so is who has lost its servers
  plus.say(T.loginout, { errno: -1102, errmsg: '连接不上' });
  expect(plus.take(T.init)).toHaveLength(1);
  plus.answerLogin(0);
  await settled();
  await screen.logout();
  // With errno 0 the end was wanted, so no new login follows; the -1102 above brought one at once.
  plus.say(T.loginout, { errno: 0, errmsg: '' });
  expect([await screen.login(), screen.errmsg]).toEqual([false, '']);
});

it('looks for a source again that could not be reached, and brings back what was subscribed to meanwhile', async () => {
  const { clock, plus, hub } = open();
  const statuses: number[] = [];
  const subscribing = hub.sub(
    { ...stock },
    () => {},
    ({ errno }) => statuses.push(errno),
  );
  plus.answerLogin(-100, '行情站点连接失败');
  // The hub doesn't look at how the login ended: it subscribes all the same and hands out an id.
  // That id is what the later login can bring back.
  const { subId } = await subscribing;
  plus.say(T.status, { msgID: subId, ...statusOf('loggedOut') });
  // Throws away what was posted so far, so that the inits counted below are new ones.
  plus.take('');
  // nobody has logged out
  plus.lost.fire();
  clock.advance(30_000);
  expect(plus.take(T.init)).toHaveLength(1);
  plus.answerLogin(0);
  expect([plus.take(T.subStock).map(({ id }) => id), statuses]).toEqual([
    [subId],
    [statusOf('loggedOut').errno, statusOf('offline').errno],
  ]);
  // Once the login has succeeded the search is over, and even 100 seconds later no further init is
  // posted.
  clock.advance(100_000);
  expect(plus.take(T.init)).toEqual([]);
});

it('says that books are good again when the source begins anew, or knows a security after all', async () => {
  const { plus, hub } = open();
  const heard: unknown[] = [];
  const subscribing = hub.sub(
    { ...stock },
    ({ type, data }) => heard.push(type === 'order' ? data : type),
    ({ errno }) => heard.push(errno),
  );
  plus.answerLogin(0);
  const { subId: msgID } = await subscribing;
  const say = (data: string, type = 'order') => plus.say(T.order, { type, msgID, data });
  const status = (fault?: Parameters<typeof statusOf>[0]) => plus.say(T.status, { msgID, ...statusOf(fault) });
  const [offline, late, loggedOut] = (['offline', 'late', 'loggedOut'] as const).map((one) => statusOf(one).errno);
  say('first');
  plus.lost.fire();
  plus.answerLogin(0);
  await settled();
  // The first book after the new login is preceded by status 0, which takes back the offline
  // status. The next book brings no second 0.
  say('anew');
  say('next');
  expect(heard.splice(0)).toEqual(['first', offline, 0, 'anew', 'next']);

  status('loggedOut');
  plus.say(T.loginout, { errno: 0, errmsg: '' });
  const login = plus.login.login(1);
  plus.answerLogin(0);
  await login;
  status('late');
  // The hub itself passes on a late book, after its status. Holding such books back is left to the
  // quote engine, as the next test shows.
  say('old');
  status();
  say('new');
  expect(heard.splice(0)).toEqual([loggedOut, late, 'old', 0, 'new']);

  say('', 'noExist');
  say('listed');
  expect(heard).toEqual(['noExist', 0, 'listed']);
});

it('shows refusals, and leaves it to an old book to say that it is; an order form gets no old one', async () => {
  const { clock, plus, hub, errors } = open();
  // The auction is on all the time here, yet books still come through: the engine heeds it only
  // for the source "ama", and this one is "plus".
  const engine = quoteEngineOf(hub, { clock, isOpeningAuction: () => true });
  const heard: unknown[] = [];
  const subscribing = engine.sub(
    { ...stock, type: 'order' },
    ({ data }) => heard.push(data),
    ({ errno }) => heard.push(errno),
  );
  plus.answerLogin(0);
  const { subId: msgID = '' } = await subscribing;
  const book = (data: string) => plus.say(T.order, { type: 'order', msgID, data });
  book('good');
  plus.say(T.status, { msgID, ...statusOf('late') });
  // Doesn't reach the order form, because the status told last is not 0. Books flow again after
  // the status without a fault.
  book('old');
  plus.say(T.status, { msgID, ...statusOf(undefined) });
  book('new');
  plus.say(T.status, { msgID, errno: 403, errmsg: '没有权限' });
  expect(heard).toEqual(['good', statusOf('late').errno, 0, 'new', 403]);
  // Only the 403 is shown to the user; "late" stays with the subscriber. The market "0" of the
  // request appears as "sz".
  expect(errors).toEqual(['[plus][000001.sz][403]没有权限']);
  expect([engine.unsub(msgID), engine.unsub(msgID)]).toEqual([true, false]);
});

it('leaves the opening auction to ordinary quotes where books say nothing of it, also when none comes', async () => {
  const { clock, ama, hub } = open();
  let isAuction = false;
  const engine = quoteEngineOf(hub, { clock, isOpeningAuction: () => isAuction });
  const heard: unknown[] = [];
  const subscribing = engine.sub(
    { ...stock, sourceType: 'ama', type: 'order' },
    ({ data }) => heard.push(data),
    ({ errno }) => heard.push(errno),
  );
  ama.answerLogin(0);
  const { subId: msgID = '' } = await subscribing;
  const book = (data: string) => ama.say(T.order, { type: 'order', msgID, data });
  book('before');
  isAuction = true;
  // The engine looks once every 1000 ms, so this step alone tells the auction status, without any
  // book having come.
  clock.advance(1000);
  book('empty');
  isAuction = false;
  // The book makes the engine look again before it decides, so status 0 comes first and the same
  // book is already passed on.
  book('opened');
  expect(heard.splice(0)).toEqual(['before', statusOf('auction').errno, 0, 'opened']);
  // Leaving also ends the look every second. Otherwise the auction that begins next would still be
  // told to somebody who has gone.
  engine.unsub(msgID);
  isAuction = true;
  clock.advance(5000);
  expect(heard).toEqual([]);
});
