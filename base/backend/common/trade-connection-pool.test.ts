/*
 * Checks how a pool of trade connections picks a site, gives it up and moves to another, with the
 * clock, the sockets and the receivers of its messages all played by the test. `town` starts a
 * pool over made-up sites and hands back what it did. A test then opens sockets, lets them speak
 * or drop, and advances the clock, since neither pauses nor picks come about without that. The
 * outcome is read from `activeIndex`, `getServer`, and the messages to the push sides and the
 * login.
 */
import { describe, expect, it } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import { Emitter } from '../../core/common/lifecycle';
import { installProcessLog } from '../../core/common/process-log';
import type { Socket } from '../../core/common/socket';
import type { TradeSite } from '../../core/common/vocabulary/trade-sites';
import type { ToPushSide } from './envelope';
import { PushSides } from './push-sides';
import { chooseSite, type SiteState } from './site-choice';
import { TradeConnectionPool } from './trade-connection-pool';

const quiet = () => {};
// Dropped connections are the normal case here, and their log lines would bury the test results.
installProcessLog({ error: quiet, warn: quiet, silent: quiet, info: quiet, log: quiet, debug: quiet });

/** Trade sites that do what the test says. */
function town(sites: (Partial<TradeSite> & { NAME: string })[], { byOrder = false, period = 0 } = {}) {
  const clock = new ManualClock(1_000_000);
  const sockets: FakeSocket[] = [];
  const told: [string, ToPushSide][] = [];
  const login: unknown[][] = [];
  const pushSides = new PushSides({ clock, post: (side, message) => told.push([side, message]) });
  const pool = new TradeConnectionPool({
    clock,
    pushSides,
    env: {},
    openSocket(url) {
      // Stands in for a malformed address: the platform's `WebSocket` constructor throws a
      // SyntaxError for one too.
      if (url.includes('bad')) throw new SyntaxError(url);
      const socket = new FakeSocket(url);
      sockets.push(socket);
      return socket;
    },
    sites: {
      // `site` is spread last, so a test can replace the made-up HOST, as the one with the address
      // 'bad' does.
      getTradeSites: () => sites.map((site) => ({ HOST: `ws://${site.NAME}`, PORT: 1, ...site })),
      getCurrentCentre: () => 'northCentre',
      isAutoPreferredSelect: () => !byOrder,
    },
    sysParam: () => period,
    tellLogin: (...message) => login.push(message),
    forward: () => {},
  });
  // Each reconnection adds another socket for the same address, and the newest is the one that
  // counts. The colon keeps a site named 'a' from matching one whose name merely begins with 'a'.
  // Fetch it anew after a reconnection, as an earlier result is then the old socket.
  const last = (name: string) => sockets.findLast(({ url }) => url.startsWith(`ws://${name}:`))!;
  pool.initConnection('1', null);
  clock.advance(10);
  // Forgets what the push sides were told during the start. Emptying the array in place matters,
  // because the callback above keeps pushing to this same one.
  told.length = 0;
  return { clock, pool, pushSides, sockets, told, login, last };
}

/**
 * A socket that does nothing by itself: the test opens it, speaks for the site and breaks it,
 * while `sent` and `isClosed` record what the pool did.
 */
class FakeSocket implements Socket {
  isOpen = false;
  sent: { topic: string }[] = [];
  isClosed = false;
  private readonly opened = new Emitter<void>();
  private readonly messages = new Emitter<string | Uint8Array>();
  private readonly closed = new Emitter<{ code: number; reason: string }>();
  readonly onOpen = this.opened.event;
  readonly onMessage = this.messages.event;
  readonly onClose = this.closed.event;

  constructor(readonly url: string) {}

  /**
   * As long as the socket is not open, a message is neither recorded nor sent, and the result is
   * false.
   */
  send(data: string | Uint8Array): boolean {
    if (this.isOpen) this.sent.push(JSON.parse(String(data)));
    return this.isOpen;
  }

  /**
   * Just notes that the pool let go. No close event follows and `isOpen` stays as it was; a test
   * that wants the event calls `drop`.
   */
  close(): void {
    this.isClosed = true;
  }

  cut(): void {
    this.isClosed = true;
  }

  open(): this {
    this.isOpen = true;
    this.opened.fire();
    return this;
  }

  say(topic: string, data: object = { method: 'pong' }): void {
    this.messages.fire(JSON.stringify({ topic, data }));
  }

  /**
   * 1006 is the WebSocket code for a connection that ended without a closing handshake.
   */
  drop(): void {
    this.isOpen = false;
    this.closed.fire({ code: 1006, reason: '' });
  }
}

const server = (name: string) => ({
  type: 'SET_CONNECTION',
  payload: expect.objectContaining({ server: `ws://${name}:1/msg` }),
});

describe('the site in use', () => {
  it('is the one whose servers answer fastest, and both push sides connect to it', () => {
    const { clock, pool, told, last, login } = town([{ NAME: 'slow' }, { NAME: 'fast' }, { NAME: 'mute' }]);
    // All three are reachable, yet after a second none is in use: `sys.hb` does not count as an
    // answer from the servers, `server.heartbeat` does.
    for (const name of ['slow', 'fast', 'mute']) last(name).open().say('sys.hb');
    clock.advance(1000);
    expect(pool.activeIndex).toBe(-1);
    last('fast').say('server.heartbeat');
    clock.advance(20);
    last('slow').say('server.heartbeat');
    clock.advance(50);
    expect(pool.getServer()?.name).toBe('fast');
    // A push side is told once, and of the chosen site alone; nothing was sent to it while the
    // pool was undecided.
    expect(told).toEqual([
      ['process', server('fast')],
      ['thread', server('fast')],
    ]);
    expect(login).toEqual([['PreLoginCheck', {}]]);
  });

  it('is given up when it is lost, and another takes its place', () => {
    const { clock, pool, told, last } = town([{ NAME: 'a' }, { NAME: 'b' }]);
    last('a').open().say('server.heartbeat');
    clock.advance(50);
    last('b').open().say('server.heartbeat');
    // From here on `told` shows only what the loss of 'a' causes.
    told.length = 0;
    last('a').drop();
    // Both sides are told to close at once, before a successor is chosen. That choice takes until
    // the clock moves on, although 'b' had answered already.
    expect(told.map(([side, { type }]) => `${side} ${type}`)).toEqual([
      'process CLOSE_CONNECTION',
      'thread CLOSE_CONNECTION',
    ]);
    clock.advance(50);
    expect(pool.getServer()?.name).toBe('b');
  });

  it('is left when the push connection to it breaks', () => {
    const { clock, pool, pushSides, last } = town([{ NAME: 'a' }]);
    last('a').open().say('server.heartbeat');
    clock.advance(50);
    const report = (url: string) => ({ type: 'CLOSED', payload: { url, conectTime: 1, missedHeartbeats: 0 } }) as const;
    // A report about another address must leave the site in use alone; only the one that names its
    // own address ends it.
    pushSides.receive('thread', report('ws://earlier:1/msg'));
    expect(pool.activeIndex).toBe(0);
    pushSides.receive('thread', report('ws://a:1/msg'));
    expect(pool.activeIndex).toBe(-1);
    expect(last('a').isClosed).toBe(true);
  });

  it.each(['heartbeats', 'orders'])('is another one for a while when the picked one leaves %s unanswered', (what) => {
    const { clock, pool, pushSides, last } = town([{ NAME: 'mute', isManulSelect: true }, { NAME: 'healthy' }]);
    last('mute').open();
    last('healthy').open().say('server.heartbeat');
    clock.advance(50);
    // The user's pick wins by being open, though it never sent `server.heartbeat` and 'healthy'
    // did.
    expect(pool.getServer()?.name).toBe('mute');
    if (what === 'orders') {
      // The push connection reports heartbeats that were missed, which marks the site as silent
      // even though the pool's own socket to it did not break.
      const payload = { url: 'ws://mute:1/msg', conectTime: 1, missedHeartbeats: 4 };
      pushSides.receive('thread', { type: 'CLOSED', payload });
    } else {
      // 'mute' has now been silent for 50 seconds, past the limit of 45, while 'healthy' spoke 10
      // seconds ago and is kept.
      clock.advance(40_000);
      last('healthy').say('sys.hb');
      clock.advance(10_000);
    }
    // Leaves time for a new socket to 'mute', which `last` then finds. Its answer does not win the
    // place back.
    clock.advance(1000);
    last('mute').open().say('server.heartbeat');
    clock.advance(50);
    expect(pool.getServer()?.name).toBe('healthy');
    // Ten rounds of 30 seconds, five minutes in all. Both sites speak in each round, as a longer
    // gap than 45 seconds would cost them their connections.
    for (let minute = 0; minute < 10; minute++) {
      clock.advance(30_000);
      for (const name of ['mute', 'healthy']) last(name).say('sys.hb');
    }
    last('healthy').drop();
    clock.advance(50);
    expect(pool.getServer()?.name).toBe('mute');
  });

  it("follows the sites' order where the firm wants it so, one a second", () => {
    const { clock, pool, last } = town([{ NAME: 'down' }, { NAME: 'second' }, { NAME: 'third' }], { byOrder: true });
    for (const name of ['third', 'second']) last(name).open().say('server.heartbeat');
    // 'down' comes first in the order and never opens, so its second passes without a pick.
    // Shortly afterwards 'second' is taken, although 'third' had answered before it.
    clock.advance(1000);
    expect(pool.activeIndex).toBe(-1);
    clock.advance(100);
    expect(pool.getServer()?.name).toBe('second');
  });

  // A site in good order, so that each case below names only what differs. A `serverDelay` of -1
  // means that the servers have not answered.
  const site = (state: Partial<SiteState>): SiteState => ({
    ...{ name: '', isOpen: true, serverDelay: 5, attempts: 1, firstAttempt: 0, isManulSelect: false, wasSilent: false },
    ...state,
  });
  // The user's own pick, not reached yet.
  const asked = { isManulSelect: true, isOpen: false, serverDelay: -1 };
  // Each row holds a title, the sites, the present time and the expected index, where undefined
  // means that no site is chosen yet. As `firstAttempt` is 0, the time equals the wait so far: at
  // 3000 the user's pick is still waited for, at 3001 the other site is taken.
  it.each<[string, SiteState[], number, number | undefined]>([
    ['equal ones: the first', [site({}), site({})], 0, 0],
    ['nobody answered', [site({ serverDelay: -1 }), site({ isOpen: false })], 0, undefined],
    ["the user's own, answering or not", [site({}), site({ ...asked, isOpen: true })], 0, 1],
    ["the user's own is waited for", [site({}), site(asked)], 3000, undefined],
    ['but not for ever', [site({}), site(asked)], 3001, 0],
    ['nor after three attempts', [site({}), site({ ...asked, attempts: 3 })], 0, 0],
    ['nor when it was silent', [site({}), site({ ...asked, isOpen: true, wasSilent: true })], 0, 0],
    ['one that was silent, when no other answers', [site({ isOpen: false }), site({ wasSilent: true })], 0, 1],
  ])('%s', (_name, sites, now, index) => {
    expect(chooseSite(sites, now)).toBe(index);
  });
});

describe('a connection', () => {
  it('that says nothing for 45 seconds is given up, and anything it says keeps it', () => {
    const { clock, last, sockets } = town([{ NAME: 'a' }]);
    const first = last('a').open();
    clock.advance(44_000);
    first.say('anything');
    // 88 seconds have passed, but never 45 without a word. Two more make 46 since the last one,
    // and the connection is given up.
    clock.advance(44_000);
    expect(first.isClosed).toBe(false);
    clock.advance(2_000);
    expect(first.isClosed).toBe(true);
    expect(sockets).toHaveLength(1);
    // The first pause before a new attempt is 200 ms, so the second socket exists by now but did
    // not when the first was given up.
    clock.advance(210);
    expect(sockets).toHaveLength(2);
  });

  it('that was replaced can do nothing to its successor', () => {
    const { clock, pool, last } = town([{ NAME: 'a' }]);
    const old = last('a').open();
    pool.reset();
    clock.advance(1000);
    const next = last('a').open();
    expect(next).not.toBe(old);
    next.say('server.heartbeat');
    clock.advance(50);
    // The old socket still has its listeners, so its words and its end do reach the pool, which
    // must not apply them to the new connection.
    old.say('sys.hb');
    old.drop();
    clock.advance(50);
    expect(pool.activeIndex).toBe(0);
    expect(next.isClosed).toBe(false);
  });

  it('is tried again after a pause that grows to eight seconds', () => {
    const { clock, last, sockets } = town([{ NAME: 'a' }]);
    const pauses: number[] = [];
    for (let attempt = 1; attempt <= 42; attempt++) {
      const before = clock.now();
      last('a').drop();
      while (sockets.length === attempt) clock.advance(10);
      // The loop sees the new socket one step of 10 ms after the pause is over, so 210 ms on the
      // clock count as a pause of 200.
      pauses.push(clock.now() - before - 10);
    }
    // The pause grows by 200 ms with each attempt: the 39th waits 39 × 200 = 7800. The 42nd would
    // wait 8400 but is held at 8000.
    expect([pauses[0], pauses[1], pauses[38], pauses[41]]).toEqual([200, 400, 7800, 8000]);
  });

  it('asks the servers behind the site as often as the parameter says', () => {
    const { clock, last } = town([{ NAME: 'a' }], { period: 5 });
    const { sent } = last('a').open();
    clock.advance(10_000);
    // One request on opening and one after each 5 seconds make three in 10 seconds. `sent` is the
    // socket's own array, so it went on filling after it was taken.
    expect(sent.filter(({ topic }) => topic === 'qxpb.heartbeat.req')).toHaveLength(3);
  });
});

describe('the login', () => {
  it('goes on at a site that said nothing when it was reached first', () => {
    const { login, last, clock } = town([{ NAME: 'a' }]);
    last('a').open();
    clock.advance(15_000);
    // An open connection alone does not let the login go on, even after 15 seconds; the late
    // `server.heartbeat` does.
    expect(login).toEqual([]);
    const { sent } = last('a');
    last('a').say('server.heartbeat');
    clock.advance(100);
    expect(sent.filter(({ topic }) => topic === 'qxpb.heartbeat.req')).toHaveLength(2);
    expect(login).toEqual([['PreLoginCheck', {}]]);
  });

  it('goes on once every site was tried: its calls wait', () => {
    const { login, last, clock } = town([{ NAME: 'a' }, { NAME: 'b' }]);
    last('a').drop();
    // 'b' has not been tried to its end yet, so one failed site is not enough.
    expect(login).toEqual([]);
    last('b').drop();
    clock.advance(60_000);
    // One message, although the pool keeps trying to connect throughout that minute.
    expect(login).toEqual([['PreLoginCheck', {}]]);
  });

  it('is told of an address that is none', () => {
    // The error is met while `town` starts the pool, so the login has its message without any
    // further step. It names the site as the user knows it, not its address.
    expect(town([{ NAME: '站点', HOST: 'bad' }]).login).toEqual([
      ['LoginError', '交易站点{站点}连接失败，请重新进行站点设置。'],
    ]);
  });
});
