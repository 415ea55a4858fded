import {
  type Clock,
  Dict,
  type Disposable,
  DisposableStore,
  PBDicts as F,
  order_status_const,
  PB_MSG,
  storeEvent,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { TradeCacheStore } from '../../data/common/trade-cache-store';

const { NOTICE_ORDER_FAILED: REFUSED } = PB_MSG.NOTICE_SUB_TYPE;
/** The firm's own message comes with the order, or not at all. In ms. */
const PATIENCE = 3000;
/** Our own messages, by the order's key. */
const OWN = 'refused-';

export interface RefusalHost {
  readonly clock: Clock;
  readonly cache: Pick<TradeCacheStore, 'on' | 'notices' | 'recordsState' | 'getOrder'>;
  sendNotice(topic: string, subType: string, rows: readonly TradeRow[]): void;
}

/**
 * Of orders that the exchange refuses the firm sends a message once, and never again: who had no line just then would only
 * find them in the list. The orders themselves are sent again, so that he can still be told.
 */
export class UntoldRefusals implements Disposable {
  private readonly owned = new DisposableStore();
  /** Orders that were refused, and messages that told of one. None before the day's records are there. */
  private known: Set<string> | undefined;
  private waiting: TradeRow[] = [];
  private looking: Disposable | undefined;

  constructor(private readonly host: RefusalHost) {
    const { cache } = host;
    this.owned.add(cache.on(storeEvent.LoadingProgress, () => this.begin()));
    this.owned.add(cache.on<readonly TradeRow[]>(storeEvent.OrderChange, (rows) => this.receive(rows)));
    this.begin();
  }

  dispose(): void {
    this.owned.dispose();
    this.looking?.dispose();
  }

  /** What was refused before he came stands in the list. */
  private begin(): void {
    const { cache } = this.host;
    if (this.known || cache.recordsState !== 'complete') return;
    const orders = [...cache.getOrder().values()].filter(isRefused);
    this.known = new Set([...orders, ...this.messages()].map(keyOf));
  }

  private receive(rows: readonly TradeRow[]): void {
    const { known, host } = this;
    if (!known) return;
    const fresh = rows.filter((row) => isRefused(row) && !known.has(keyOf(row)));
    if (!fresh.length) return;
    for (const row of fresh) known.add(keyOf(row));
    this.waiting.push(...fresh);
    this.looking ??= host.clock.after(PATIENCE, () => this.tell());
  }

  private tell(): void {
    const { known = new Set(), host } = this;
    const messages = this.messages().filter((row) => !known.has(keyOf(row)));
    const untold = this.waiting.filter((order) => {
      // it names the instruction, which may have several orders: each message tells of one
      const isMeant = (row: TradeRow) =>
        sameTrade.every((name) => !row[name] || textOf(row[name]) === textOf(order[name]));
      const at = messages.findIndex(isMeant);
      for (const message of at < 0 ? [] : messages.splice(at, 1)) known.add(keyOf(message));
      return at < 0;
    });
    this.waiting = [];
    this.looking = undefined;
    if (untold.length) host.sendNotice('instr', REFUSED, untold.map(messageOf));
  }

  private messages(): TradeRow[] {
    const all = [...this.host.cache.notices.rows.values()];
    return all.filter((row) => row[F.FN_NOTICE_SUB_TYPE] === REFUSED && !keyOf(row).startsWith(OWN));
  }
}

const sameTrade = [F.FN_INSTRSNO, F.FN_PROJECTID, F.FN_STKCODE];
const keyOf = (row: TradeRow) => textOf(row[F.FN_KID]);
/** Not a cancellation that was refused, which has a row of its own: its order still stands. */
const isRefused = (order: TradeRow) =>
  textOf(order[F.FN_ORDERSTATUS]) === order_status_const.wasteOrder && textOf(order[F.FN_CACELFLAG]) !== 'T';

function messageOf(order: TradeRow): TradeRow {
  const names = [F.FN_FUNDID, F.FN_PROJECTID, F.FN_COMBID, F.FN_MARKET, F.FN_STKCODE, F.FN_STKNAME, F.FN_BSFLAG];
  return {
    ...Object.fromEntries([...names, F.FN_INSTRSNO, F.FN_REMARK].map((name) => [name, order[name]])),
    [F.FN_KID]: `${OWN}${keyOf(order)}`,
    [F.FN_TITLE]: Dict.notice_sub_type[REFUSED],
    [F.FN_INSTRQTY]: order[F.FN_ORDERQTY],
    [F.FN_INSTRPRICE]: order[F.FN_ORDERPRICE],
  };
}
