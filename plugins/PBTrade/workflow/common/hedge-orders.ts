import {
  PBDicts as F,
  isFtMarket,
  isHedge,
  processLog,
  type RowOutcome,
  sendEach,
  type TradeRow,
  textOf,
  type UserPosts,
} from '@ob/trade';
import type { PublicCache } from '../../data/common/public-cache';
import type { TradeRequestService } from '../../data/common/request-service';
import { sentHedges } from '../../hedges/common/hedge-types';
import { functionTypeOf } from '../../rules/common/function-types';
import type { OrderAdapter } from '../../rules/common/order-adapter';

// Hedges of others: instructions whose two legs are approved together.

export interface HedgeHost {
  readonly publicCache: Pick<PublicCache, 'getCache' | 'setCache'>;
  readonly requests: Pick<TradeRequestService, 'batchInstrApprove'>;
  readonly adapter: Pick<OrderAdapter, 'orderAdapter'>;
  posts(): UserPosts;
}

/**
 * Says yes to hedges of others. What is only left to be ordered isn't ordered now: this window carries the hedge out by its
 * terms. Whatever else waits, a step on the way or a cancel, goes the way of all instructions.
 */
export async function HedgeInstrApproveExec(host: HedgeHost, instrs: readonly TradeRow[]): Promise<RowOutcome[]> {
  const isLeftToOrder = (instr: TradeRow) => functionTypeOf(instr, host.posts()) === 'order';
  const hedges = new Map<string, TradeRow[]>();
  for (const instr of instrs.filter(isLeftToOrder)) {
    const uuid = textOf(instr[F.FN_HEDGEUUID]);
    hedges.set(uuid, [...(hedges.get(uuid) ?? []), instr]);
  }
  const others = instrs.filter((instr) => !isLeftToOrder(instr));
  const outcomes = [...hedges].map(([uuid, legs]) => approve(host, uuid, legs));
  return (await Promise.all([...outcomes, host.adapter.orderAdapter(others)])).flat();
}

/** A hedge is answered as a whole: alone neither leg is ever ordered. Futures come first, or shares would hide them. */
export function withBothLegs(chosen: readonly TradeRow[], all: Iterable<TradeRow>): readonly TradeRow[] {
  const uuids = new Set(chosen.filter(isHedge).map((row) => row[F.FN_HEDGEUUID]));
  if (!uuids.size) return chosen;
  const legs = [...all].filter((row) => isHedge(row) && uuids.has(row[F.FN_HEDGEUUID]));
  const isFutures = (row: TradeRow) => isFtMarket(textOf(row[F.FN_MARKET]));
  const others = [...legs.filter((row) => !isFutures(row)), ...chosen.filter((row) => !isHedge(row))];
  return [...legs.filter(isFutures), ...others];
}

/** While it is under way the hedge is known as one whose orders are to come. */
async function approve(
  { publicCache, requests }: HedgeHost,
  hedgeuuid: string,
  legs: readonly TradeRow[],
): Promise<RowOutcome[]> {
  const { invalid, toOrder } = sentHedges(publicCache);
  // what was said before still holds when the same is refused now
  const isKnown = hedgeuuid in toOrder;
  // whoever has sent it may be gone, and can't declare it effective
  invalid[hedgeuuid] ??= { hedgeuuid };
  toOrder[hedgeuuid] = { hedgeuuid };
  const outcomes = await sendEach(legs, (rows, callback) => requests.batchInstrApprove(rows, callback));
  // one leg may have passed, or one share been taken back meanwhile: the firm's records say what becomes of it
  if (!isKnown && outcomes.every(({ state }) => state === 'refused')) {
    processLog.error('[OrderUtil] [HedgeInstrApproveExec] found err: ', hedgeuuid, outcomes);
    delete invalid[hedgeuuid];
    delete toOrder[hedgeuuid];
  }
  return outcomes;
}
