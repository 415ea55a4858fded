/*
 * Feeds the two lists of the day's hedges, the basis monitor and the hedge manager, and gives them
 * their buttons to force a start or a stop. Both read the same live source: it builds rows from
 * hedgesOfToday and tells listeners about a hedge when its instructions, its start time or the
 * quote of its contract change. Quotes have to be asked for separately, which watchBasis does
 * until it is disposed. The buttons filter the ticked rows and pass them to forceStartStop.
 */
import { CacheStore, serverClock, User } from '@ob/renderer';
import {
  accountNameOf,
  Constants,
  DisposableStore,
  PBDicts as F,
  formatDate,
  type ListAction,
  type ListPage,
  type LiveRecords,
  liveSource,
  numberOf,
  storeEvent,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { ShowMessageBox, toast } from '@ob/ui';
import { recordsNote } from '../../data/page/records-note';
import { quoteWatch, tradeCacheStore } from '../../data/page/trade-data';
import { rowHost, tradePage } from '../../lists/page/list-host';
import { basisMonitorList, type HedgeRowHost, hedgeManagerList, hedgeRow } from '../common/hedge-rows';
import type { ForcedStatus } from '../common/hedge-start-stop';
import { openHedgeDetail } from './hedge-detail';
import { hedgesOfToday } from './hedge-service';
import { forceStartStop } from './hedge-start-stop';

const { hedgeStrategyStatus: status } = Constants;

const host: HedgeRowHost = {
  accountName(projectid) {
    const account = rowHost.account(projectid);
    return account ? accountNameOf(account) : '';
  },
  quote: (market, stkcode) => tradeCacheStore.quote(market, stkcode) as TradeRow | undefined,
};

/**
 * An empty array stands for a hedge that isn't among today's, so flatMap drops it without a check.
 */
const rowOf = (uuid: string) => {
  const node = hedgesOfToday()[uuid];
  return node ? [hedgeRow(host, node)] : [];
};

/** The day's hedges. They change with their instructions, and with the basis of their contracts. */
const hedges: LiveRecords = {
  all: () => Object.keys(hedgesOfToday()).flatMap(rowOf),
  onChange(listener) {
    const owned = new DisposableStore();
    // Rows are built afresh from the ids at each event. The listener isn't called when none of the
    // ids belongs to a hedge of today.
    const tell = (uuids: Iterable<string>) => {
      const rows = [...uuids].flatMap(rowOf);
      if (rows.length) listener(rows);
    };
    // Several changed instructions can belong to one hedge. The set leaves one row for it, and
    // instructions without a hedge id fall out.
    owned.add(
      tradeCacheStore.on<readonly TradeRow[]>(storeEvent.PageSnapInstrChangeCache, (changed) =>
        tell(new Set(changed.map((instr) => textOf(instr[F.FN_HEDGEUUID])).filter(Boolean))),
      ),
    );
    owned.add(tradeCacheStore.on<{ uuid: string }>(storeEvent.HedgeStartTime, ({ uuid }) => tell([uuid])));
    // One quote can move several hedges, as they may share a contract. The contracts are worked
    // out again for each quote, so a hedge that has ended is no longer told.
    owned.add(
      tradeCacheStore.on<TradeRow>(storeEvent.FtStockChange, (quote) =>
        tell(contracts().flatMap((one) => (one.isOf(quote) ? [one.uuid] : []))),
      ),
    );
    return owned;
  },
  note: recordsNote,
  // The progress event carries nothing that is used here; it just says that the note may read
  // differently now.
  onNote: (listener) => tradeCacheStore.on(storeEvent.LoadingProgress, () => listener(true)),
};

/** The first row of a list that nobody has sorted. */
export function latestHedge(): TradeRow | undefined {
  // A missing row or time counts as empty text, which is less than any real time.
  const timeOf = (row: TradeRow | undefined) => textOf(row?.[F.FN_SCHEME_OPENTIME]);
  // Of two equal times the earlier row in the list stays. Without hedges, or when none has a time,
  // the result is undefined.
  return [...hedges.all()].reduce<TradeRow | undefined>(
    (last, row) => (timeOf(row) > timeOf(last) ? row : last),
    undefined,
  );
}

/** The futures of hedges that have not ended. */
function contracts() {
  return Object.values(hedgesOfToday()).flatMap(({ uuid, told, match }) => {
    // The first contract found in the futures legs stands for the whole hedge.
    const [contract] = Object.values(match).flatMap((leg) => (leg.isFtMarket ? Object.values(leg.data) : []));
    if (!contract || told === status.end) return [];
    const [market, stkcode] = [textOf(contract[F.FN_MARKET]), textOf(contract[F.FN_STKCODE])];
    const isOf = (quote: TradeRow) => quote['market'] === market && quote['stkcode'] === stkcode;
    return [{ uuid, market, stkcode, isOf }];
  });
}

/** Has the basis of all of them told, until that is disposed. */
export function watchBasis(): DisposableStore {
  const owned = new DisposableStore();
  const watched = new Set<string>();
  // Safe to repeat: a contract already in the set is skipped, so two hedges on one contract add
  // one watch and later remove one. A contract whose hedge ends meanwhile stays watched until the
  // whole is disposed.
  const watch = () => {
    for (const { market, stkcode } of contracts()) {
      const key = `${market}:${stkcode}`;
      if (watched.has(key)) continue;
      watched.add(key);
      quoteWatch.add(market, stkcode);
      owned.add({ dispose: () => quoteWatch.remove(market, stkcode) });
    }
  };
  owned.add(tradeCacheStore.on(storeEvent.PageSnapInstrChangeCache, watch));
  // Covers the hedges known by now; the subscription above picks up those that come later.
  watch();
  return owned;
}

/**
 * Passed on as a function, so the user's posts are read when it is called and not when this module
 * loads.
 */
const mayForce = () => User.posts().isFirstPoint;

/**
 * Builds one button. `wanted` is the status to force, `accepts` picks the ticked rows it may apply
 * to, and `place` goes into the log texts.
 */
function forceAction(
  { id, caption, place }: { id: string; caption: string; place: string },
  wanted: ForcedStatus,
  accepts: (row: TradeRow) => boolean,
): ListAction {
  return {
    ...{ id, action: id, caption, isShown: mayForce, isCounted: true },
    log: [
      `[${place}.forceStartStop]`,
      `[期现对冲指令-${place === 'HedgeManager' ? '对冲监控' : '期现差监控'}-${caption}]`,
    ],
    async run(ticked) {
      // Rows that don't fit are left out silently as long as one fits. With three ticked and one
      // of them running, the manager stops that one; the message comes up when none is left.
      const rows = ticked.filter(accepts);
      if (!rows.length) {
        const verb = wanted === status.end ? '终止' : '启动';
        // those that wait are in the other list
        const where = ticked.length ? '所选期现单已结束或尚未启动，尚未启动的请在基差监控中终止。' : '';
        ShowMessageBox('提示', `请勾选需强制${verb}的期现对冲指令!${where}`);
        return undefined;
      }
      return forceStartStop(rows, wanted);
    },
  };
}

/**
 * Started or executing: the two states in which the manager may stop a hedge.
 */
const isRunning = ({ [F.FN_ALGOSTATUS]: now }: TradeRow) => now === status.start || now === status.executing;
const basisMonitor = { id: 'forceStart', caption: '启动', place: 'HedgeBasisMonitor' };

const start = forceAction(basisMonitor, status.start, () => true);
const monitorActions: readonly ListAction[] = [
  {
    ...start,
    // Replaces the run of the spread action with one that looks at the clock first, then hands
    // over to the original for the checks and the request. Stopping has no such limit.
    async run(rows) {
      if (!isBeforeOpenTime()) return start.run(rows);
      toast({ type: 'warning', content: '当前为非交易时间', duration: 3000 });
      return undefined;
    },
  },
  forceAction({ ...basisMonitor, id: 'forceStop', caption: '终止' }, status.end, () => true),
];
const managerActions = [
  forceAction({ id: 'forceStop', caption: '终止', place: 'HedgeManager' }, status.end, isRunning),
];

/** The day's first continuous trading is still to come. Its times come with the login. */
function isBeforeOpenTime(): boolean {
  const begins = CacheStore.data.continuousAuctionTime.map((row) => numberOf(row['begintime']));
  // Both sides are compared as numbers: 09:15:00 gives 91500, which is before a begin of 93000.
  // Without any begin times Math.min would give Infinity and every hour would count as too early,
  // hence the check of the length.
  return begins.length > 0 && Number(formatDate('hhmmss', serverClock.now())) < Math.min(...begins);
}

export const basisMonitorPage = (): ListPage =>
  tradePage('HedgeBasisMonitor', () =>
    basisMonitorList({ source: liveSource(hedges), actions: monitorActions, open: openHedgeDetail }),
  );

export const hedgeManagerPage = (): ListPage =>
  tradePage('HedgeManager', () =>
    hedgeManagerList({ source: liveSource(hedges), actions: managerActions, open: openHedgeDetail }),
  );
