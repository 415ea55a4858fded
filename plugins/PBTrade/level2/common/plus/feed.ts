/*
 * Keeps a map of followed securities and turns what the cloud pushes for them into book and trade
 * events. The map outlives a lost line: order machines are paused, and once the manager has logged
 * in again each entry is asked for anew. Incoming messages are matched to an entry by the security
 * they name; order data goes through that entry's machine, trades are converted directly. A timer
 * started at login drives the machines and probes a line that has gone quiet. Login and logout
 * both empty the map, so following has to come after login is called.
 */
import {
  CSCmd,
  type InstrumentId,
  level2Bases,
  NO_SUCH_SECURITY,
  type OrderData,
  type OrderPush,
  SceneType,
  SubType,
  TickDirection,
  type TickPush,
} from '@ob/quotes';
import type { Level2BookSnapshot, Level2Trade } from '@ob/trade';
import { DisposableStore, formatDate, quoteSubKeys, recordsIn, textOf } from '@ob/trade';
import { levelChanges } from '../book-changes';
import { statusOf } from '../faults';
import { type FeedEvents, keyOf, type Level2Feed, nextReceipt, type Security } from '../feed';
import type { Kind } from '../sub-counter';
import type { Heard, Level2Site } from './connection';
import { Level2PlusConnectionManager, type ManagerHost } from './connection-manager';
import { Level2PlusOrderMachine } from './order-machine';

const LOOK = 250;
/** A line on which nothing came for so long may be dead. */
const QUIET_LINE = 1500;
/**
 * Any other direction becomes 'N' in takeTrades.
 */
const sides: Readonly<Record<number, Level2Trade['TradeBSFlag']>> = {
  [TickDirection.TD_BID]: 'B',
  [TickDirection.TD_ASK]: 'S',
};

/**
 * One entry serves both kinds; it stays in the map as long as it has an order machine or a
 * lastTrade that isn't undefined.
 */
interface Followed {
  stock: Security;
  id: InstrumentId;
  order?: Level2PlusOrderMachine;
  /**
   * The book sent last, against which the next one's level changes are worked out.
   */
  book?: Level2BookSnapshot;
  /** Trades are followed; the number of the last one. */
  lastTrade?: number | undefined;
}

/** The firm's cloud as a source of books and trades. */
export class PlusFeed implements Level2Feed {
  private readonly followed = new Map<string, Followed>();
  private readonly manager: Level2PlusConnectionManager;
  private readonly looking = new DisposableStore();

  constructor(
    private readonly host: ManagerHost,
    private readonly events: FeedEvents,
  ) {
    this.manager = new Level2PlusConnectionManager(host);
    this.manager.onReady(() => {
      for (const one of this.followed.values()) this.begin(one);
    });
    this.manager.onLost(() => {
      for (const { order } of this.followed.values()) order?.pause();
    });
    this.manager.onRefused(({ code, desc }) => {
      // Emptied before the event, so a listener that follows something anew doesn't lose it.
      this.followed.clear();
      events.onLogout({ errno: code, errmsg: desc });
    });
    this.manager.onMessage((heard) => this.receive(heard));
  }

  async login({ account, pwd, sites }: Readonly<Record<string, unknown>>) {
    this.logout();
    this.looking.add(this.host.clock.every(LOOK, () => this.look()));
    const credentials = { account: textOf(account), pwd: textOf(pwd) };
    // Success gives errno 0, otherwise the login's own code: a first login that gets no answer
    // gives -101 with 'authed timeout'.
    const { isIn, code, desc } = await this.manager.login(sitesIn(sites), credentials);
    return { errno: isIn ? 0 : code, errmsg: desc };
  }

  logout(): void {
    this.looking.clear();
    this.followed.clear();
    this.manager.logout();
  }

  follow(kind: Kind, stock: Security): void {
    const key = keyOf(stock);
    const one = this.followed.get(key) ?? { stock, id: idOf(stock) };
    this.followed.set(key, one);
    if (kind === 'order') {
      one.order = this.machineOf(one);
      // Before the login has worked the machine just waits in the map; the manager's onReady
      // begins it.
      if (this.manager.isReady) one.order.begin();
    } else {
      // Zero means followed with no trade seen yet, undefined means not followed. The request
      // below goes nowhere while the line isn't ready, and begin then sends it later.
      one.lastTrade = 0;
      this.sendTrades(CSCmd.SUBSCRIBE, one);
    }
  }

  leave(kind: Kind, stock: Security): void {
    const one = this.followed.get(keyOf(stock));
    if (!one) return;
    if (kind === 'order') {
      one.order?.end();
      // The book goes too, so that following again starts without old levels to compare with.
      one.order = one.book = undefined;
    } else {
      this.sendTrades(CSCmd.UNSUBSCRIBE, one);
      one.lastTrade = undefined;
    }
    if (!one.order && one.lastTrade === undefined) this.followed.delete(keyOf(stock));
  }

  private look(): void {
    const machines = [...this.followed.values()].flatMap(({ order }) => order ?? []);
    // All securities share one line, so one probe is enough to test it. With 9000 on the stopwatch
    // and 7400 last heard, 1600 have passed and the first machine probes; with trades alone
    // followed there is no machine to do it.
    if (this.host.clock.passed() - this.manager.lastHeard >= QUIET_LINE) machines[0]?.probe();
    for (const machine of machines) machine.look();
  }

  private begin(one: Followed): void {
    one.order?.begin();
    if (one.lastTrade !== undefined) this.sendTrades(CSCmd.SUBSCRIBE, one);
  }

  private sendTrades(cmd: number, { id }: Followed): void {
    this.manager.send(cmd, { id, st: SubType.ST_TICK, scenc: SceneType.Simple });
  }

  private machineOf(one: Followed): Level2PlusOrderMachine {
    const { host, manager, events } = this;
    const { stock } = one;
    const line = {
      clock: host.clock,
      // These call through the manager each time instead of keeping what it has now: serverNow is
      // replaced after each successful login and lastHeard belongs to the current line, while the
      // machine outlives both.
      send: (cmd: number, message: object) => manager.send(cmd, message),
      serverNow: () => manager.serverNow(),
      lastHeard: () => manager.lastHeard,
      reconnect: (why: string) => manager.reconnect(why),
    };
    return new Level2PlusOrderMachine(one.id, line, {
      onBook: (data, no) => {
        // The old book is read as an argument before the new one takes its place; swapping these
        // would compare the book with itself.
        one.book = bookOf(data, no, stock, one.book);
        events.onBook(stock, one.book);
      },
      onFault: (fault) => events.onStatus(stock, statusOf(fault)),
      onRefused: ({ code, desc }) => {
        if (code === NO_SUCH_SECURITY) events.onMissing(stock, { code, desc });
        else events.onStatus(stock, { errno: code, errmsg: desc });
      },
    });
  }

  private receive({ head, answer }: Heard): void {
    const { id } = answer as { id?: InstrumentId };
    // Messages without an id, or for a security that has been left in the meantime, end here.
    const one = id && this.followed.get(keyOf({ code: id.code, market: marketOf(id.exchange) }));
    if (!one) return;
    if (head.cmd === CSCmd.TICK_PUDH) this.takeTrades(one, answer as unknown as TickPush);
    else if (head.cmd === CSCmd.ORDER_REQ || head.cmd === CSCmd.ORDER_PUDH) {
      one.order?.receive(answer as unknown as OrderPush, head.seq);
    }
  }

  private takeTrades(one: Followed, { ticks }: TickPush): void {
    const newest = ticks.at(-1)?.no;
    // An empty push is ignored, and so is one that ends with the trade already seen, as may come
    // after subscribing again. With lastTrade 120, a push ending in 120 is dropped; one ending in
    // 123 is reported whole and 123 is kept.
    if (one.lastTrade === undefined || newest === undefined || newest === one.lastTrade) return;
    one.lastTrade = newest;
    // Taken once, so all trades of one push carry the same receipt.
    const _FERecvTime = nextReceipt();
    const trades = ticks.map(({ no, time, price, volume, direction }) => ({
      ...{ no, TradePrice: price, TradeQty: volume, TradeBSFlag: sides[direction] ?? 'N', _FERecvTime },
      TransactTimeShort: formatDate('hh:mm:ss', new Date(time)),
      TransactTime: formatDate('yyyyMMddhhmmss', new Date(time)),
    }));
    this.events.onTrades(one.stock, trades);
  }
}

function bookOf(data: OrderData, no: number, { market }: Security, before?: Level2BookSnapshot): Level2BookSnapshot {
  const { askOrders, bidOrders, last, high, low, open, close, upperLimit, lowerLimit, volume, amount, time } = data;
  const levels = {
    offerPrice: askOrders.map(({ price }) => price),
    offerOrderQty: askOrders.map(({ volume }) => volume),
    bidPrice: bidOrders.map(({ price }) => price),
    bidOrderQty: bidOrders.map(({ volume }) => volume),
  };
  // on this wire 0 is a price that there isn't
  const prices = Object.entries({ TradePx: last, HighPx: high, LowPx: low, OpenPx: open, PrevClosePx: close });
  // Prices stay in the wire's units, with level2Bases sent beside them; only price is divided, so
  // a last of 1234 would give 12.34 if the base were 100. When last is 0, spreading it adds no
  // price at all. Without an earlier book levelChanges gets undefined.
  const body = {
    ...{ no, market, ...Object.fromEntries(prices.filter(([, price]) => price)), ...levels },
    ...{ TotalVolumeTrade: volume, TotalValueTrade: amount },
    ...{ highLimited: upperLimit, lowLimited: lowerLimit, ...levelChanges(levels, before?.body) },
    ...(last && { price: last / level2Bases.priceBase }),
    ...{ _FERecvTime: nextReceipt(), _FETimestamp: time },
  };
  return { ...level2Bases, body, _from: 'plus' };
}

const { ExchangeType } = quoteSubKeys;

/**
 * Has to agree with marketOf, since follow stores under the security's own market and receive
 * looks up by the one made from the exchange. Both treat whatever isn't Shanghai as 'sz'.
 */
function idOf({ code, market }: Security): InstrumentId {
  return { exchange: market === 'sh' ? ExchangeType.sh : ExchangeType.sz, code };
}

function marketOf(exchange: number): string {
  return exchange === ExchangeType.sh ? 'sh' : 'sz';
}

/** The firm names a site's address, or its host and port. */
function sitesIn(value: unknown): Level2Site[] {
  return recordsIn(value).flatMap((site) => {
    // Field names may be in lower or upper case, the lower one winning.
    const [host, port, name] = ['host', 'port', 'name'].map((field) =>
      textOf(site[field] ?? site[field.toUpperCase()]),
    );
    // A url goes before host and port. Host h with port 80 gives h:80, which is also the name if
    // there is none; a site with neither url nor host is left out.
    const url = textOf(site['url']) || (host && `${host}:${port}`);
    return url ? [{ url, name: name || url, isCompass: Boolean(site['isCompass']) }] : [];
  });
}
