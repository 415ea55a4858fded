import { api, CacheStore, firmToday, lookAtPrices } from '@ob/renderer';
import {
  allHoldings,
  asset_path_type,
  getPrivateContractInfo,
  type HoldingsHost,
  HoldingValues,
  type HoldingValuesHost,
  type ListAction,
  type ListDescription,
  type ListSource,
  numberOf,
  PBDicts,
  processLog,
  SYS_PARAMS,
  schemeHoldings,
  shortHoldings,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
  valuedSource,
} from '@ob/trade';
import { dayLists } from '../../data/page/day-lists';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { byDay } from '../../lists/common/by-day';
import type { SearchFilterKey } from '../../lists/common/filters';
import { cacheRecords, rowHost } from '../../lists/page/list-host';
import { heldQty } from '../../rules/common/holdings';
import { ShortPositions } from '../common/holdings/short-positions';
import { holdingActions, schemeActions, shortActions, takeIntoForm } from './holding-actions';

// Holdings with what they are worth now, as the lists of this window show them.

const { CalcStkholdChange, CalcCreditContractChange, CalcInstrChange, StockChange } = storeEvent;
/** Where values of holdings come from, for lists of some of them. */
export const valueSources: Omit<HoldingValuesHost, 'records'> = {
  ...{ clock: systemClock, cache: tradeCacheStore },
  onQuote: (listener) => tradeCacheStore.on<TradeRow>(StockChange, listener),
  look: lookAtPrices,
  query: (projects) => api.queryHoldQryQuote(projects as readonly number[]),
  loadBonds: (bonds) => CacheStore.querySimpleBondInfoBatch(bonds),
  loadFutures: () => CacheStore.queryFuturesInfoAll(false, 5000),
};

export const holdings = cacheRecords(() => tradeCacheStore.getStkhold(), CalcStkholdChange);
/** What all holdings are worth, while somebody looks. */
export const holdingWorths = new HoldingValues({ ...valueSources, records: holdings });
const values = holdingWorths;

const shorts = new ShortPositions({
  accounts: () => tradeCacheStore.getAsset().filter((account) => account.isCreditAsset() && !account.isUnavailable()),
  // some of them fall due
  contracts: byDay(
    cacheRecords(() => tradeCacheStore.getCreditContract(), CalcCreditContractChange),
    { clock: systemClock, today: firmToday },
  ),
  heldQty: (projectid, market, stkcode) => heldQty(tradeCacheStore, { projectid, market, stkcode }),
  ...{ holdings, instrs: cacheRecords(() => tradeCacheStore.getInstr(), CalcInstrChange), clock: systemClock },
  stockName: (market, stkcode) => textOf(tradeCacheStore.stock(market, stkcode)?.stkname),
  queryGaps: (asset) => getPrivateContractInfo(ask, { asset }),
  today: () => Number(firmToday()),
});
const shortValues = new HoldingValues({ ...valueSources, records: shorts });
dayLists.add(() => shorts.renew());
// bonds are valued anew each day, and lists of holdings stay open
dayLists.add(() => values.refresh());

/** All holdings with what they are worth, for lists of some of them. */
export const valuedHoldings = (actions: readonly ListAction[]): HoldingsHost =>
  holdingsHost(values, valuedSource(values, holdings), actions);
export const refreshHoldings = () => refreshed('holdings', values.refresh());

export function holdingsHost(of: HoldingValues, source: ListSource, actions: readonly ListAction[]): HoldingsHost {
  return {
    ...{ ...rowHost, source, actions, open: takeIntoForm },
    stock: (market, stkcode) => tradeCacheStore.stock(market, stkcode),
    worth: (row) => of.of(row),
    hasSeveralCards: () => tradeCacheStore.hasSeveralCards,
    netAsset: (projectid) => numberOf(tradeCacheStore.asset(projectid)?.detail?.[PBDicts.FN_NETASSET]) || 0,
  };
}

export interface HoldingList {
  readonly id: string;
  readonly label: string;
  describe(): ListDescription<SearchFilterKey>;
  /** The firm's own prices and what only counters know, once more. */
  refresh(): Promise<void>;
  /** What users have to know of their accounts. '' for nothing. */
  warning?(): string;
}

const IN_REAL_TIME = '2';
/** Of ordinary accounts, and of those for high risks. */
const atpVersions = new Set<unknown>(['40', '41']);

/** One counter tells what was sold short only where its accounts are kept in step. */
function hasUnsyncedATP(): boolean {
  const isATP = (account: TradeRow) =>
    account['pathtype'] === asset_path_type.ATP && atpVersions.has(account['version']);
  const isSynced = CacheStore.sysParamValue(SYS_PARAMS.ATP_SYNC).includes(IN_REAL_TIME);
  return !isSynced && tradeCacheStore.getAsset().some((account) => isATP(account as unknown as TradeRow));
}

export const refreshed = (what: string, work: Promise<void>) =>
  work.catch((error) => processLog.error('[HoldingLists]', what, error));

export const holdingLists: readonly HoldingList[] = [
  {
    ...{ id: 'InstrHoldQry', label: '总仓', refresh: () => refreshed('holdings', values.refresh()) },
    describe: () => allHoldings(holdingsHost(values, valuedSource(values, holdings), holdingActions)),
  },
  {
    ...{ id: 'InstrHoldQryCombine', label: '组合仓', refresh: () => refreshed('schemes', values.refresh()) },
    describe: () => schemeHoldings(holdingsHost(values, valuedSource(values, holdings), schemeActions)),
  },
  {
    ...{ id: 'InstrHoldQryShort', label: '空头仓' },
    warning: () => (hasUnsyncedATP() ? 'ATP账户需开通实时同步功能才生成对应的空头持仓信息' : ''),
    describe: () => shortHoldings(holdingsHost(shortValues, valuedSource(shortValues, shorts), shortActions)),
    refresh: () =>
      refreshed(
        'shorts',
        Promise.all([shorts.refresh(), shortValues.refresh()]).then(() => {}),
      ),
  },
];
