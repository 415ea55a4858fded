/*
 * Answers what an order waiting for cancels asks about the others: how they ended, what they gave
 * back, which cancels still concern it, and whether a dealer may hold a like instruction. It keeps
 * nothing between calls and reads the cache, the ends and the late lines afresh each time.
 */
import { add, businessProps, PBDicts as F, instructedAt, numberOf, type TradeRow, textOf } from '@ob/trade';
import type { RecentRequests } from '../../data/common/recent-requests';
import type { TradeCacheStore } from '../../data/common/trade-cache-store';
import type { AskedCancels } from '../../workflow/common/asked-cancels';
import { restOf } from './cancel-reorder';
import type { FastOrder } from './fast-order';
import type { FastTradeHost } from './fast-trade';
import type { OrderEnds } from './order-ends';

export interface DeskOrdersHost {
  readonly cache: Pick<TradeCacheStore, 'getInstr' | 'getOrder' | 'ordersOf'>;
  readonly recent: Pick<RecentRequests, 'rowOf'>;
  readonly ends: OrderEnds;
  readonly asked: Pick<AskedCancels, 'open'>;
  /** Lines whose orders are taken back when they come. */
  readonly late: ReadonlySet<string>;
  canCancel(instr: TradeRow): boolean;
}

/** Orders of the form's account in its security, on its side. */
export function isOrderLike({ account, stock, at }: FastOrder) {
  // Read once, so the returned test keeps the account, security and side of this moment even if
  // the form changes later.
  const [projectid, market, stkcode] = [account?.projectid, stock?.market, stock?.stkcode].map(textOf);
  return (row: TradeRow): boolean =>
    textOf(row[F.FN_PROJECTID]) === projectid &&
    textOf(row[F.FN_MARKET]) === market &&
    textOf(row[F.FN_STKCODE]) === stkcode &&
    businessProps[textOf(row[F.FN_BSFLAG])]?.opType === at;
}

/** What an order that waits for a cancel has to know of the others. */
export function deskOrders({
  cache,
  recent,
  ends,
  asked,
  late,
  canCancel,
}: DeskOrdersHost): Pick<FastTradeHost, 'endOf' | 'cancelledOf' | 'restOf' | 'leaving' | 'isWithDealer'> {
  const kidOf = (row: TradeRow) => textOf(row[F.FN_KID]);
  const endOf = (kid: string) => ends.endOf(kid);
  /** The instructions of these orders, each once. */
  const instrsOf = (kids: readonly string[]): readonly TradeRow[] => {
    const orders = kids.flatMap((kid) => ends.ordersFor(kid));
    // Two orders of one instruction give one key, so its rest isn't counted twice.
    const keys = new Set(orders.map((order) => textOf(order[F.FN_INSTRKID])));
    return [...keys].map((key) => cache.getInstr(key)).filter((instr) => instr !== undefined);
  };
  return {
    endOf,
    cancelledOf(kid, order) {
      const rows = ends.ordersFor(kid);
      const cancelled = add(0, ...rows.map((row) => numberOf(row[F.FN_CANCELQTY]) || 0));
      const isSame = rows.some(isOrderLike(order));
      // The lowest price of the orders, as 10.01 from 10.02 and 10.01. Without any rows isSame is
      // false, which also keeps Math.min from giving Infinity.
      const price = isSame ? Math.min(...rows.map((row) => numberOf(row[F.FN_ORDERPRICE]) || 0)) : 0;
      return { cancelled, price, isSame };
    },
    restOf: (kids) => restOf(instrsOf(kids), (instr) => cache.ordersOf(instr[F.FN_KID])),
    leaving(order) {
      // The key may be an instruction's or an order's, so both are looked up; an order that isn't
      // found adds nothing.
      const ordersOf = (key: string) => [...cache.ordersOf(key), cache.getOrder(key) ?? []].flat();
      const own = asked.open(ordersOf, (row) => endOf(kidOf(row)) === 'open');
      const isLike = isOrderLike(order);
      const keysOf = (rows: readonly TradeRow[]) => rows.filter(isLike).map(kidOf);
      // These are lines of requests rather than keys of orders, so the side is judged by the
      // request's own row.
      const awaited = [...late].filter((line) => endOf(line) === 'open' && isLike(recent.rowOf(line) ?? {}));
      return { kids: [...keysOf(own.asked), ...awaited], refused: keysOf(own.refused) };
    },
    isWithDealer(order, kids) {
      // For instructions of times 100 and 160 this is 160, and a like one from 160 on without
      // orders counts. With no instructions it is -Infinity, and time rules out none.
      const last = Math.max(...instrsOf(kids).map(instructedAt));
      return [...cache.getInstr().values()]
        .filter(isOrderLike(order))
        .some((instr) => instructedAt(instr) >= last && canCancel(instr) && !cache.ordersOf(instr[F.FN_KID]).length);
    },
  };
}
