/*
 * Keeps one shared cache of instruction changes and feeds it from the trade records. Rows that
 * arrive with `CalcInstrChange` are put into the cache first and then passed on as
 * `PageSnapInstrChangeCache`, so a listener of that event finds the cache already up to date. The
 * cache is given a function that asks the log for a hedge's start time. `followInstructions` has
 * to run once for any of this to flow, and `ClearPBCache` empties the cache.
 */
import { AppDispatcher, DB, Events, host } from '@ob/renderer';
import { isRecord, PB_LBM, storeEvent, type TradeRow, textOf } from '@ob/trade';
import type { HedgeNode } from '../common/hedge-index';
import { InstrChangeCache } from '../common/page-snap-cache';
import { ask, tradeCacheStore } from './trade-data';

const STARTED = "(diy3 = 'add_executing' or diy3 = 'stock_order_1' or diy3 = 'futures_order_1')";

/** The first order of a hedge, by the firm's log. Its numbers hold the time. */
async function findStart(node: HedgeNode): Promise<string> {
  const { monitor } = node.hedgeParams;
  const stock = isRecord(monitor) && isRecord(monitor['stock']) ? monitor['stock'] : undefined;
  if (!stock) return '';
  const about = { type: DB.HEDGE_ORDER_TRACE, id: node.uuid, projectid: stock['projectid'] };
  const { data } = await ask(PB_LBM.OB_LOGDETAIL_QUERY, { ...about, querynum: 1, querystring: STARTED });
  // Characters 8 to 13 are the time: a number that begins with 20250102093015 gives 093015.
  const time = textOf(data[0]?.['sno']).slice(8, 14);
  if (time) tradeCacheStore.emit(storeEvent.HedgeStartTime, node);
  return time;
}

/** Futures, hedges and file orders of the day, for the pages that watch them. */
export const instrChangeCache = new InstrChangeCache(findStart);

export function followInstructions(): void {
  const take = (rows: readonly TradeRow[]) => {
    instrChangeCache.instrFilterData(rows);
    tradeCacheStore.emit(storeEvent.PageSnapInstrChangeCache, rows);
  };
  const changes = tradeCacheStore.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) =>
    take([...changed.values()]),
  );
  const owned = host.pluginStore.ownedBy('PBTrade');
  owned.add(changes);
  owned.add(AppDispatcher.register(({ action }) => action.type === Events.ClearPBCache && instrChangeCache.clear()));
}
