/*
 * Turns the add-on's events, trades and books into the calls of FeedEvents. A login loads the
 * add-on, starts a feed and stays pending until an event, the timeout or a logout settles it
 * through endLogin. From then on records pass through AmaRecords, and what comes out is told for
 * the securities that are followed. The counter, the followed securities and the records belong to
 * one login: logging out empties them, and login begins with a logout, so following has to come
 * after it.
 */
import { type AmaAddOn, type AmaEvent, type AmaFeed, type AmaServer, type AmaStream, amaEvents } from '@ob/quotes';
import { type Clock, type Level2Status, processLog, quoteSubKeys, recordsIn, textOf } from '@ob/trade';
import { type Fault, GOOD, LATE, statusOf } from '../faults';
import { type FeedEvents, keyOf, type Level2Feed, type Security } from '../feed';
import { serverTime } from '../server-time';
import { type Kind, SubCounter } from '../sub-counter';
import { type AmaConfigHost, amaConfig } from './config';
import { AmaRecords, type Handled } from './records';

export interface AmaHost extends AmaConfigHost {
  readonly clock: Clock;
  /** Loads the add-on. Fails when there is none. */
  loadAddOn(): Promise<AmaAddOn>;
  /** Where it may write its log. */
  readonly logPath: string;
}

const LOGIN_TIMEOUT = 15_000;
/** Refusals are above 0: trying again is of no use. */
const NO_ADD_ON: Level2Status = { errno: 1101, errmsg: '没有安装极速行情组件' };
const REFUSED = 1102;
const UNREACHABLE = -1102;
/** A book that is followed comes whole at once. */
const FIRST_BOOK = 5000;
const NO_ANSWER: Level2Status = { errno: -1103, errmsg: '登录超时' };

/** What an event says of the login, or of all that the add-on tells from then on. */
const meanings: Partial<Record<AmaEvent, 'in' | 'refused' | Fault>> = {
  kUMSLogonSuccess: 'in',
  ...{ kUMSConnectFailed: 'refused', kUMSLogonFailed: 'refused' },
  ...{ kChannelTCPConnectFailed: 'offline', kChannelTCPLogonFailed: 'offline', kChannelTCPSessionClosed: 'offline' },
  ...{ kChannelTCPHeartbeatTimeout: 'silent', kOrderBookRejonConnectFailed: 'offline' },
  ...{
    kIncompleteData: 'incomplete',
    kSzseOrderBookRejoinFailed: 'incomplete',
    kSseOrderBookRejoinFailed: 'incomplete',
  },
};

/**
 * State of one security, shared by its trades and its book; it lasts until neither kind has a
 * follower.
 */
interface Followed {
  stock: Security;
  /** Until its book comes whole again. */
  fault?: Fault | undefined;
  isLate?: boolean;
  /**
   * What onStatus was last told, so that the same status isn't told twice.
   */
  told?: Fault | undefined;
}

/** The exchanges' market-data feed as a source, by way of an add-on. */
export class AmaSource implements Level2Feed {
  private feed: AmaFeed | undefined;
  private readonly counter = new SubCounter();
  private readonly records: AmaRecords;
  private readonly getAmaL2Config: ReturnType<typeof amaConfig>;
  private readonly followed = new Map<string, Followed>();
  /**
   * The local clock serves until a login brings the server's time difference.
   */
  private serverNow = () => this.host.clock.now();
  private endLogin: ((status: Level2Status) => void) | undefined;
  /** Servers that the add-on still has to try before the login has failed. */
  private left = 0;

  constructor(
    private readonly host: AmaHost,
    private readonly events: FeedEvents,
  ) {
    this.getAmaL2Config = amaConfig(host);
    // The prefix is read through a function, because a later login may change the configuration.
    this.records = new AmaRecords(host.clock, this.counter, () => this.getAmaL2Config().logPrefix);
  }

  async login({ account, pwd, servers, timeDiff }: Readonly<Record<string, unknown>>): Promise<Level2Status> {
    this.logout();
    this.serverNow = serverTime(this.host.clock, Number(timeDiff) || 0);
    let addOn: AmaAddOn;
    try {
      addOn = await this.host.loadAddOn();
    } catch (error) {
      processLog.error('[ama] the add-on could not be loaded', error);
      return NO_ADD_ON;
    }
    const UMSInfo = recordsIn(servers) as unknown as AmaServer[];
    // `false` has the overrides merged into the kept configuration; later calls without arguments
    // get that result. The servers come back with their ports as numbers.
    const { initConfig } = this.getAmaL2Config(false, { initConfig: { UMSInfo, LogPath: this.host.logPath } });
    const feed = addOn.openAmaFeed();
    this.feed = feed;
    this.left = UMSInfo.length;
    return new Promise((resolve) => {
      // Has an effect only if nothing has settled the login within 15 seconds, since endLogin
      // disposes of the timer.
      const timer = this.host.clock.after(LOGIN_TIMEOUT, () => this.endLogin?.(NO_ANSWER));
      this.endLogin = (status) => {
        timer.dispose();
        // Cleared before the logout below, which itself calls endLogin: otherwise the two would
        // call each other without end.
        this.endLogin = undefined;
        if (status.errno) this.logout();
        resolve(status);
      };
      // A feed that was stopped or replaced may still speak; its events must not touch the state
      // of the present one.
      const isMine = () => this.feed === feed;
      // the account goes to the add-on, and into no configuration that is kept
      const signed = initConfig.UMSInfo.map((one) => ({ ...one, UserName: textOf(account), Password: textOf(pwd) }));
      feed.start(
        { ...initConfig, UMSInfo: signed },
        {
          onEvent: (code, text) => isMine() && this.hear(code, text),
          onTick: (record) => isMine() && this.takeTick(record),
          onOrder: (record, stream) => isMine() && this.takeOrder(record, stream),
        },
      );
    });
  }

  logout(): void {
    const { feed } = this;
    // Let go before it is stopped, so that whatever it says while stopping is no longer heard.
    this.feed = undefined;
    feed?.stop();
    // A login that is still pending gets its answer here, or its caller would wait for ever.
    this.endLogin?.(statusOf('loggedOut'));
    this.counter.clear();
    this.followed.clear();
    this.records.clear();
  }

  follow(kind: Kind, stock: Security): void {
    this.count(kind, stock, true);
    // Entered before the add-on is asked, as takeOrder throws away books of securities that aren't
    // here. An entry that exists keeps its fault and what was told.
    if (!this.followed.has(keyOf(stock))) this.followed.set(keyOf(stock), { stock });
    this.feed?.subscribe(kind, exchangeOf(stock), stock.code);
    if (kind === 'order') this.host.clock.after(FIRST_BOOK, () => this.findMissing(stock));
  }

  leave(kind: Kind, stock: Security): void {
    const key = keyOf(stock);
    this.count(kind, stock, false);
    // Records go with the last follower of their kind, the entry with the last of both. If the one
    // follower of trades leaves while a book is still followed, the trades are forgotten and the
    // entry stays.
    if (!this.counter.hasSub(key, kind)) this.records.forget(kind, key);
    if (!this.counter.hasSub(key)) this.followed.delete(key);
    this.feed?.unsubscribe(kind, exchangeOf(stock), stock.code);
  }

  /** The feed says nothing of what it doesn't know. */
  private findMissing(stock: Security): void {
    // Looked up anew, because the security may have been left or the feed logged out during the
    // wait. One with a fault is passed over: its status has already been told.
    const one = this.followed.get(keyOf(stock));
    const isMissing =
      one && !one.fault && this.counter.hasSub(keyOf(stock), 'order') && !this.records.books.has(keyOf(stock));
    if (isMissing) this.events.onMissing(stock, { desc: '没有行情' });
  }

  private count(kind: Kind, stock: Security, add: boolean): void {
    this.counter.setCodeTimes(keyOf(stock), add, kind);
  }

  private hear(code: number, text = ''): void {
    const event = amaEvents[code - 1];
    processLog.info('[ama] event', code, event, text);
    const meaning = event && meanings[event];
    if (meaning === 'in') this.endLogin?.(GOOD);
    else if (meaning === 'refused') {
      const errno = event === 'kUMSLogonFailed' ? REFUSED : UNREACHABLE;
      // While a login is pending, each failed connection uses up one server: with two, the first
      // lowers `left` to 1 and is passed over, the second reaches 0 and refuses. A failed logon
      // doesn't wait for other servers.
      if (errno === UNREACHABLE && this.endLogin && --this.left > 0) return;
      this.refuse({ errno, errmsg: text || '极速行情登录失败' });
    } else if (meaning) {
      // These events name no security, so the fault goes to all that are followed, and stays on
      // each until a snapshot arrives for it.
      for (const one of this.followed.values()) {
        one.fault = meaning;
        this.tellStatus(one);
      }
    }
  }

  private refuse(status: Level2Status): void {
    // A pending login answers through its own promise, which also logs out; onLogout is kept for
    // the loss of a login that had succeeded.
    if (this.endLogin) return this.endLogin(status);
    // it had worked before
    this.logout();
    // Told after the logout, so that a listener who logs in again at once doesn't lose the new
    // login to it.
    this.events.onLogout(status);
  }

  private takeTick(record: unknown): void {
    const handled = this.records.handlerOnTick(record, this.getAmaL2Config().tickSize);
    // The handler files the trade and names its key; what is passed on is the whole batch kept
    // under that key, not the single trade.
    const batch = handled && this.records.ticks.get(handled.key);
    if (handled?.action === 'unsub') this.drop('tick', handled);
    else if (batch) this.events.onTrades(batch, batch.data);
  }

  private takeOrder(record: unknown, stream: AmaStream): void {
    const handled = this.records.handlerOnData(record, stream);
    if (handled?.action === 'unsub') return this.drop('order', handled);
    const one = handled && this.followed.get(handled.key);
    if (!one || !handled.data) return;
    // the day's limits and the last close come with whole books alone
    if (handled.lacksWhole) this.feed?.subscribe('order', exchangeOf(one.stock), one.stock.code);
    // Comes before tellStatus, so that the snapshot which repairs a book also tells that the fault
    // is over.
    if (stream === 'snapshot') one.fault = undefined;
    // a whole book may have been so for long
    const { _FETimestamp: time } = handled.data.body;
    // Reckoned in the server's time and judged anew with each book, so one timely change ends the
    // lateness. A record without a time is never late.
    one.isLate = stream === 'book' && time !== undefined && this.serverNow() - time > LATE;
    this.tellStatus(one);
    this.events.onBook(one.stock, handled.data);
  }

  private tellStatus(one: Followed): void {
    // A fault of the feed outranks lateness. When both have gone, `undefined` differs from what
    // was told, and the recovery is announced too; a first book without fault announces nothing.
    const fault = one.fault ?? (one.isLate ? 'late' : undefined);
    if (fault === one.told) return;
    one.told = fault;
    this.events.onStatus(one.stock, statusOf(fault));
  }

  /** It tells of one that nobody has asked for. */
  private drop(kind: Kind, { code, market = '' }: Handled): void {
    // Neither the counter nor the followed securities change, since nobody here had asked for it.
    this.feed?.unsubscribe(kind, exchangeOf({ code, market }), code);
  }
}

/**
 * Any market other than 'sh' is taken for 'sz', also the empty one that `drop` fills in.
 */
function exchangeOf({ market }: Security): number {
  return quoteSubKeys.ExcdIdToMarket[market === 'sh' ? 'sh' : 'sz'];
}
