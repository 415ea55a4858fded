import {
  type Clock,
  type Disposable,
  DisposableStore,
  formatQty,
  getBsflagName,
  storeEvent,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { RecentRequests } from './recent-requests';
import { requestIdOf } from './trace-marks';
import type { TradeCacheStore } from './trade-cache-store';
import { isOfHedge, type UnknownOrder } from './untold-instrs';

/** What outlives a page, for its user and this day. */
export interface DayStore {
  keys(): readonly string[];
  keep(key: string, what: object): void;
  /** Nothing of another day. */
  kept(key: string): TradeRow | undefined;
  remove(key: string): void;
}

export interface KeptOrdersHost {
  readonly clock: Pick<Clock, 'passed' | 'every' | 'after'>;
  readonly cache: TradeCacheStore;
  readonly store: DayStore;
  readonly recent: Pick<RecentRequests, 'sending'>;
  tellTrouble(text: string): void;
}

/** Each order has an entry of its own, by its id: baskets have thousands of rows, which are written once. */
const KEY = 'Trade::UnknownOrder::';
/** Those of the last moment, in one entry: most are answered before each has its own. */
const JUST_SENT = 'Trade::JustSentOrders';
const CALLED_OFF = 'Trade::CalledOffOrders';
/** Most are answered sooner. A terminal may be killed, too. In ms. */
const KEPT_EVERY = 2000;
/** So many rows at a time hold up no key. The others have the next turn. */
const ROWS_KEPT = 300;
/** Named of a basket. */
const MOST_NAMED = 3;
/** What leaves so soon after something else is kept together with the next. In ms. */
const TOGETHER = 200;

/**
 * Calls `keep` as soon as what has just left has left: the page may break at that very press, and whoever comes back would hear of
 * nothing. Those of a burst are kept together.
 */
export function keepingSoon(clock: KeptOrdersHost['clock'], keep: () => void): () => void {
  let planned: Disposable | undefined;
  let last = Number.NEGATIVE_INFINITY;
  const run = () => {
    planned = undefined;
    last = clock.passed();
    keep();
  };
  return () => {
    planned ??= clock.after(Math.max(0, last + TOGETHER - clock.passed()), run);
  };
}

/** Orders without an answer, from one page to the next: which goes on with them, and with what their user has said of them. */
export class KeptOrders {
  /** Those that the next page would find, and those that their user has called off. */
  private readonly kept = new Set<string>();
  private readonly calledOff = new Set<string>();
  /** Those that had no answer at the last turn. */
  private waiting: ReadonlySet<string> = new Set();
  /** The ids in `JUST_SENT`. */
  private justSent = '';

  constructor(private readonly host: KeptOrdersHost) {}

  start(): Disposable {
    const { clock, cache } = this.host;
    const owned = new DisposableStore();
    owned.add(cache.untold.onSending(keepingSoon(clock, () => this.keepJustSent())));
    owned.add(clock.every(KEPT_EVERY, () => this.keep()));
    owned.add(cache.on<readonly TradeRow[]>(storeEvent.InstrChange, (rows) => this.tellOfComers(rows)));
    return owned;
  }

  /** Also after the session has ended: what was on its way then is what the next page has to know. */
  keep(isLeaving = false): void {
    const { clock, cache, store } = this.host;
    const orders = cache.untold.unanswered(clock.passed());
    const before = this.waiting;
    this.waiting = new Set(orders.map(({ id }) => id));
    for (const id of this.kept) {
      if (this.waiting.has(id)) continue;
      this.kept.delete(id);
      store.remove(KEY + id);
    }
    let left = ROWS_KEPT;
    for (const { id, kind, rows } of orders) {
      if (this.kept.has(id) || !(isLeaving || (before.has(id) && left > 0))) continue;
      left -= rows.length;
      this.kept.add(id);
      store.keep(KEY + id, { kind, rows });
    }
    this.keepJustSent();
  }

  private keepJustSent(): void {
    const { clock, cache, store } = this.host;
    let left = ROWS_KEPT;
    const orders = cache.untold.unanswered(clock.passed()).filter(({ id, rows }) => {
      if (this.kept.has(id) || left <= 0) return false;
      left -= rows.length;
      return true;
    });
    const ids = orders.map(({ id }) => id).join();
    if (ids === this.justSent) return;
    this.justSent = ids;
    if (ids) store.keep(JUST_SENT, { orders });
    else store.remove(JUST_SENT);
  }

  /** What a page before this one has left. */
  takeOver(): void {
    const { clock, cache, store, recent } = this.host;
    const { untold } = cache;
    for (const id of (store.kept(CALLED_OFF)?.['ids'] ?? []) as string[]) this.calledOff.add(id);
    const known = new Set(untold.unanswered(clock.passed()).map(({ id }) => id));
    for (const key of store.keys().filter((key) => key.startsWith(KEY))) {
      const id = key.slice(KEY.length);
      const order = store.kept(key);
      // from now on it goes with its order; one of an earlier day goes at once
      this.kept.add(id);
      if (!order || this.calledOff.has(id)) continue;
      untold.restore([{ ...(order as unknown as UnknownOrder), id }], clock.passed());
    }
    const last = (store.kept(JUST_SENT)?.['orders'] ?? []) as UnknownOrder[];
    this.justSent ||= last.map(({ id }) => id).join();
    const unsure = last.filter(({ id }) => !this.calledOff.has(id));
    untold.restore(unsure, clock.passed());
    // their records may have come before
    for (const row of cache.getInstr().values()) untold.arrived(row);
    // a cancel of all is for those that are still to come, too; of a hedge it would leave the futures
    for (const order of untold.unanswered(clock.passed())) {
      if (!known.has(order.id)) recent.sending(order.id, isOfHedge(order) ? [] : order.rows);
    }
    this.tellOfComers([...cache.getInstr().values()]);
  }

  /** Their user has asked the firm: they never got there. */
  callOff(orders: readonly UnknownOrder[]): void {
    const ids = orders.map(({ id }) => id);
    for (const id of ids) this.calledOff.add(id);
    this.keepCalledOff();
    this.host.cache.untold.release(...ids);
  }

  isCalledOff(id: string): boolean {
    return this.calledOff.has(id);
  }

  /** As users know them. */
  linesOf(rows: readonly TradeRow[]): string {
    const { cache } = this.host;
    const lines = rows.slice(0, MOST_NAMED).map((row) => {
      const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
      const name = cache.stock(market, stkcode)?.name ?? '';
      return [getBsflagName(row, 'instr'), name, stkcode, formatQty(row['instrqty'])].filter(Boolean).join(' ');
    });
    return lines.join('、') + (rows.length > MOST_NAMED ? `等 ${rows.length} 只` : '');
  }

  /** Whoever has ordered it again meanwhile has to know. */
  private tellOfComers(rows: readonly TradeRow[]): void {
    const { calledOff } = this;
    const come = calledOff.size ? rows.filter((row) => calledOff.has(requestIdOf(row))) : [];
    if (!come.length) return;
    for (const row of come) calledOff.delete(requestIdOf(row));
    this.keepCalledOff();
    this.host.tellTrouble(`已确认未到达的指令现已到达，请核对是否重复：${this.linesOf(come)}`);
  }

  /** He may have logged in anew by then. */
  private keepCalledOff(): void {
    this.host.store.keep(CALLED_OFF, { ids: [...this.calledOff] });
  }
}
