/*
 * Builds the window's one HedgeStrategies and one HedgeService and connects them to what they
 * need: the trade caches, the server clock, the request service, the two task workers and the
 * signed-in user. Nothing runs until startHedges is called, which hands the service to the
 * plugin's store and then starts it. Instruction changes and futures quotes reach the service as
 * events of tradeCacheStore.
 */
import { api, host, recordLoads, serverClock, startTaskWorkers, User } from '@ob/renderer';
import { storeEvent, systemClock, type TradeRow } from '@ob/trade';
import { HEDGE_INDEX } from '../../data/common/page-snap-cache';
import { publicCache } from '../../data/common/public-cache';
import { keepQuoted } from '../../data/page/follow-or-ask';
import { instrChangeCache } from '../../data/page/instr-index';
import { tellTrouble } from '../../data/page/tell-trouble';
import { accountLoads, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { onWorkerFailReload } from '../../data/page/worker-failure';
import { autoAddOrderService } from '../../services/page/auto-chase';
import { HedgeService } from '../common/hedge-service';
import { HedgeStrategies } from '../common/hedge-strategy';

/**
 * The service below and the forced start and stop both work through this one object, so they share
 * its requests and its log.
 */
export const hedgeStrategies = new HedgeStrategies({
  requests: tradeRequestService,
  writeLog: (rows) => api.writeOBLog(rows),
  serverTime: () => serverClock.now(),
});

/** The day's hedges by their ids. */
export const hedgesOfToday = () => instrChangeCache.getInstrChangeCache({ funcKey: HEDGE_INDEX }).cacheData.UUIDMap;

const workers = startTaskWorkers({
  WKBasisMonitor: { program: 'basis-monitor', description: '期现差监控线程' },
  WKHedgeManager: { program: 'hedge-manager', description: '期现对冲对冲监控线程' },
});

export const hedgeService = new HedgeService({
  ...{
    clock: systemClock,
    serverTime: () => serverClock.now(),
    cache: tradeCacheStore,
    publicCache,
    requests: tradeRequestService,
  },
  ...{ strategies: hedgeStrategies, hedges: hedgesOfToday, workers },
  // the index of hedges has them already
  onInstrChange: (listener) =>
    tradeCacheStore.on<readonly TradeRow[]>(storeEvent.PageSnapInstrChangeCache, (rows) => listener(rows)),
  onFuturesQuote: (listener) => tradeCacheStore.on<TradeRow>(storeEvent.FtStockChange, (quote) => listener(quote)),
  watch: keepQuoted,
  // Given as a function, like the two below it, so that the value is read when it is asked for and
  // not once when the service is built.
  userId: () => User.PB_GPARAMS.g_userid,
  isBarred: (projectid) => accountLoads.isBarred(projectid),
  // Without recordLoads this gives false, so unknown counts as not current.
  isCurrent: () => recordLoads?.isCurrent === true,
  warn: tellTrouble,
  chases: autoAddOrderService,
});

/** For as long as the window lives. Its workers start with the first hedge. */
export function startHedges(): void {
  const owned = host.pluginStore.ownedBy('PBTrade');
  owned.add(hedgeService);
  // Listens before start(), so that a worker failing during the start is heard of too.
  owned.add(workers.onFailed((name) => onWorkerFailReload(undefined, { name })));
  hedgeService.start();
}
