/*
 * Serves many panels from one feed: requests to log in, subscribe and unsubscribe come in, and
 * books, trades and status messages go out under the id of each subscription. The feed is told to
 * follow a security when the first subscription wants a kind of data, and to leave it when the
 * last one goes. What the feed reports is kept with the security and passed through each
 * subscription's own throttles. A successful login has to come first; a new login or a logout
 * drops all subscriptions, so panels have to subscribe again.
 */
import { level2Bases } from '@ob/quotes';
import type { Level2BookSnapshot, Level2Source, Level2Status, Level2SubRequest, Level2Trade } from '@ob/trade';
import { type Port, processLog, quoteSubKeys, type TradeRow, textOf, type WorkerStart } from '@ob/trade';
import { Outbox, type OutboxHost, PICTURE } from '../../quote-workers/common/outbox';
import { runOnPorts } from '../../quote-workers/common/worker-ports';
import { GOOD, statusOf } from './faults';
import { type FeedEvents, keyOf, type Level2Feed, type Security } from './feed';
import { type Kind, kindsOf, SubCounter } from './sub-counter';
import { Throttle } from './throttle';

const { Events } = quoteSubKeys.lv2;
/** The messages of a worker, both ways. What has no name in the firm's vocabulary has one here. */
export const level2Topics = { ...Events, status: 'lv2plus.status' } as const;

export interface Level2WorkerHost extends OutboxHost {
  readonly port: Port;
  readonly source: Level2Source;
  openFeed(events: FeedEvents, start: WorkerStart): Level2Feed;
}

const LEVELS = 10;
const TRADES = 20;
const INTERVAL = 100;
/**
 * The floor for both kinds: a request for every 10 is served every 50.
 */
const LEAST_INTERVAL = 50;
/** Whoever waits for the login has to hear of it. */
const BROKEN_OFF: Level2Status = { errno: -1, errmsg: '登录失败' };

/**
 * One panel's wish. Books and trades have throttles of their own, since they may be asked for at
 * different intervals.
 */
interface Subscription {
  readonly kinds: readonly Kind[];
  readonly books: Throttle<Level2BookSnapshot>;
  readonly trades: Throttle<readonly Level2Trade[]>;
  tell(type: string, fields: object): void;
}

/**
 * A security with at least one subscription. The latest status, book and trades are kept for those
 * who come later.
 */
interface Watched {
  readonly stock: Security;
  readonly subscriptions: Map<string, Subscription>;
  status: Level2Status;
  book?: Level2BookSnapshot | undefined;
  trades?: readonly Level2Trade[] | undefined;
}

/**
 * The worker of one source. However many panels show a security, it is followed once; each gets as many levels and trades,
 * as often, as it asked for. Who comes later sees at once what the others see.
 */
export function runLevel2Worker(host: Level2WorkerHost): void {
  runOnPorts(host.port, (start, ports) => {
    const desk = new Level2Desk(host, new Outbox(host, ports, PICTURE), start);
    return (request) => desk.obey(request);
  });
}

class Level2Desk {
  private readonly watched = new Map<string, Watched>();
  /**
   * From the id of a subscription to the key of its security, since a request to unsubscribe names
   * only the id. Entries come and go together with those in `watched`.
   */
  private readonly keys = new Map<string, string>();
  private readonly counter = new SubCounter();
  private readonly feed: Level2Feed;
  /**
   * True only after a login that ended with `errno` 0.
   */
  private isIn = false;

  constructor(
    private readonly host: Level2WorkerHost,
    private readonly outbox: Outbox,
    start: WorkerStart,
  ) {
    this.feed = host.openFeed(
      {
        onBook: (stock, book) => {
          const one = this.watched.get(keyOf(stock));
          // Kept before it is passed on, so that a panel which subscribes next starts with this
          // book.
          if (one) one.book = book;
          for (const { books } of subscriptionsOf(one)) books.put(book);
        },
        onTrades: (stock, trades) => {
          const one = this.watched.get(keyOf(stock));
          if (one) one.trades = trades;
          for (const subscription of subscriptionsOf(one)) {
            // Someone else may have the trades of this security followed; who asked for books
            // alone isn't sent them.
            if (subscription.kinds.includes('tick')) subscription.trades.put(trades);
          }
        },
        onStatus: (stock, status) => this.tellStatus(stock, status),
        onMissing: (stock, data) => {
          const one = this.watched.get(keyOf(stock));
          for (const { tell } of subscriptionsOf(one)) tell(Events.noExist, { type: 'noExist', data });
        },
        onLogout: (status) => this.loggedOut(status),
      },
      start,
    );
  }

  obey({ type, payload }: TradeRow): void {
    // Makes an empty object of a missing payload, so that reading its fields doesn't throw.
    const fields = Object(payload) as Record<string, unknown>;
    switch (type) {
      case Events.init:
        return void this.logIn(fields);
      case Events.loginout:
        this.feed.logout();
        return this.loggedOut(GOOD);
      case Events.subStock:
        return this.sub(textOf(fields['id']), fields['request'] as Level2SubRequest);
      case Events.unsubStock:
        return this.unsub(textOf(fields['id']));
    }
    processLog.error('[level2] unknown request', type);
  }

  /** The account is in none of these messages' logs. */
  private async logIn(account: TradeRow): Promise<void> {
    // The subscriptions belong to the login before and are given up before the new one starts.
    this.forget();
    // A login that throws ends as a status like any refusal, so an answer is posted either way.
    const status = await this.feed.login(account).catch((error: unknown) => {
      processLog.error('[level2] the login broke off', error);
      return BROKEN_OFF;
    });
    this.isIn = status.errno === 0;
    this.outbox.post(Events.login, { ...status, attempt: account['attempt'] });
  }

  private loggedOut(status: Level2Status): void {
    this.isIn = false;
    // This has to come before `forget`, which removes the very subscriptions that are told here.
    for (const { stock } of this.watched.values()) this.tellStatus(stock, statusOf('loggedOut'));
    this.forget();
    this.outbox.post(Events.loginout, status);
  }

  private sub(id: string, request: Level2SubRequest): void {
    // An id that is used again replaces its earlier subscription; for an unknown id this does
    // nothing.
    this.unsub(id);
    const { source, clock } = this.host;
    const { code, market, type, orderSize = LEVELS, tickSize = TRADES, interval = INTERVAL, tickInterval } = request;
    const stock = { code, market };
    const key = keyOf(stock);
    const tell = (topic: string, fields: object) =>
      this.outbox.post(topic, { ...fields, ...stock, l2Type: source, msgID: id });
    // Without a login only the status is answered. Nothing is stored, so the panel has to ask
    // again later.
    if (!this.isIn) return tell(level2Topics.status, statusOf('loggedOut'));
    const wait = Math.max(LEAST_INTERVAL, interval);
    const subscription: Subscription = {
      kinds: kindsOf(type),
      tell,
      books: new Throttle(clock, wait, (book) => tell(Events.order, { type: 'order', data: cut(book, orderSize) })),
      trades: new Throttle(clock, Math.max(LEAST_INTERVAL, tickInterval ?? wait), (trades) =>
        tell(Events.tick, { type: 'tick', data: trades.slice(-tickSize), ...level2Bases }),
      ),
    };
    const one: Watched = this.watched.get(key) ?? { stock, subscriptions: new Map(), status: GOOD };
    this.watched.set(key, one);
    one.subscriptions.set(id, subscription);
    this.keys.set(id, key);
    // A fault is told before the kept book, so that the newcomer knows what to think of it. A good
    // status isn't worth a message.
    if (one.status.errno) tell(level2Topics.status, one.status);
    if (one.book) subscription.books.put(one.book);
    if (one.trades && subscription.kinds.includes('tick')) subscription.trades.put(one.trades);
    // Comes last, when the subscription is in place: what the feed tells while it starts to follow
    // already finds its receiver. Only a count of 1, the first for this kind, reaches the feed.
    for (const kind of subscription.kinds)
      if (this.counter.setCodeTimes(key, true, kind) === 1) this.feed.follow(kind, stock);
  }

  private unsub(id: string): void {
    const key = this.keys.get(id) ?? '';
    const one = this.watched.get(key);
    const subscription = one?.subscriptions.get(id);
    if (!one || !subscription) return;
    this.keys.delete(id);
    one.subscriptions.delete(id);
    subscription.books.dispose();
    subscription.trades.dispose();
    for (const kind of subscription.kinds) {
      // With two panels on the same books the first to go leaves a count of 1, and the feed goes
      // on. At 0 it is told to leave.
      if (this.counter.setCodeTimes(key, false, kind)) continue;
      this.feed.leave(kind, one.stock);
      // who comes later would take them for the latest
      if (kind === 'tick') one.trades = undefined;
      else one.book = undefined;
    }
    // The status goes with the entry, so a later subscription starts from a good one.
    if (!one.subscriptions.size) this.watched.delete(key);
  }

  /** What waited to be told is old when the status says so. */
  private tellStatus(stock: Security, status: Level2Status): void {
    const one = this.watched.get(keyOf(stock));
    // Remembered for panels that subscribe while the fault lasts.
    if (one) one.status = status;
    for (const { books, tell } of subscriptionsOf(one)) {
      if (status.errno) books.clear();
      tell(level2Topics.status, status);
    }
  }

  private forget(): void {
    // Goes through `unsub` rather than emptying the maps, so that throttles are disposed of,
    // counts go down and the feed leaves each security.
    for (const id of [...this.keys.keys()]) this.unsub(id);
  }
}

/**
 * Empty for a security that nobody watches, so that late events from the feed come to nothing.
 */
function subscriptionsOf(one: Watched | undefined): readonly Subscription[] {
  return [...(one?.subscriptions.values() ?? [])];
}

/** The best levels alone. */
function cut(book: Level2BookSnapshot, size: number): Level2BookSnapshot {
  const { bidPrice = [], offerPrice = [], bidOrderQty, offerOrderQty } = book.body;
  // The longer side decides. A book that is short enough is passed on as it is, without a copy.
  if (Math.max(bidPrice.length, offerPrice.length) <= size) return book;
  const first = (list?: readonly number[]) => list?.slice(0, size);
  const levels = {
    ...{ bidPrice: first(bidPrice), bidOrderQty: first(bidOrderQty) },
    ...{ offerPrice: first(offerPrice), offerOrderQty: first(offerOrderQty) },
  };
  // A new object, because the same book is kept and shared: one panel's 5 levels must not shorten
  // it for another that asked for 10.
  return { ...book, body: { ...book.body, ...levels } };
}
