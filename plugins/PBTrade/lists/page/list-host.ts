/*
 * Builds the hosts through which today's lists of orders and matches reach the trade cache, so
 * that the list code itself needs no global store. Lookups of accounts, instructions and rates are
 * shared by spreading one row host into the others. Records pass through the cache's own-records
 * filter, both when read as a whole and when they change, and notes about the state of the records
 * travel beside them. A list page combines its description with the filter catalog of its place.
 */
import { CacheStore, systemDict, User } from '@ob/renderer';
import {
  DisposableStore,
  fileModeType,
  isHKMarket,
  type ListAction,
  type ListDescription,
  type ListPage,
  type LiveRecords,
  liveSource,
  type OrderKindHost,
  PBDicts,
  type StoreEvent,
  SYS_PARAMS,
  storeEvent,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { pageOf } from '@ob/ui';
import { recordsNote } from '../../data/page/records-note';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { SearchFilterKey } from '../common/filters';
import { takesPart } from '../common/own-records';
import type { TodayMatchesHost } from '../common/today-matches';
import type { TodayListHost } from '../common/today-orders';
import { createCatalog } from './filter-host';

// What the lists of the trading window stand on.

/** Leads to the rows, as their caption says. */
export const LISTS_KEY = 'Alt+3';

export const rowHost: OrderKindHost = {
  account: (projectid) => tradeCacheStore.asset(projectid),
  instruction: (kid) => tradeCacheStore.getInstr(kid),
  accounts: () => tradeCacheStore.getAsset(),
  isMainCard: (market, secuid) => tradeCacheStore.isMainCard(market, secuid),
  // Factor that turns an amount of the market into yuan; outside Hong Kong markets it is 1. The
  // rates are crossed on purpose: a sale brings in Hong Kong dollars, which are bought from the
  // user at the buy rate, while a purchase needs dollars sold to him at the sale rate.
  yuanFor(market, isSale) {
    if (!isHKMarket(market)) return 1;
    const { buy, sale } = tradeCacheStore.getHKExchangeRate(market);
    return isSale ? buy : sale;
  },
  dict: (name, code) => systemDict.nameOf(name, code),
  isRepoFeeExternal: () => CacheStore.isOn(SYS_PARAMS.REPURCHASE_EXT_FEE),
};

export function cacheSource(all: () => ReadonlyMap<string, TradeRow>, event: StoreEvent) {
  return liveSource(cacheRecords(all, event));
}

/** Records of the trade cache, as the calculation flow tells of them. */
export function cacheRecords(all: () => ReadonlyMap<string, TradeRow>, event: StoreEvent): LiveRecords {
  return {
    all: () => tradeCacheStore.ownRecords(all().values()),
    onChange: (listener) =>
      tradeCacheStore.on<Pick<readonly TradeRow[], 'values'>>(event, (changed) =>
        listener(tradeCacheStore.ownRecords(changed.values())),
      ),
    note: recordsNote,
    onNote(listener) {
      const own = new DisposableStore();
      // The listener is told whether the rows must be taken anew. Going from 'behind' to
      // 'complete' gives false, since the changes themselves follow; a step between two other
      // states gives true.
      let before = tradeCacheStore.recordsState;
      const follow = () => {
        const now = tradeCacheStore.recordsState;
        // what a lost line has kept back comes as changes, and after the session's end nothing does
        const isSame = before === 'behind' || now === 'behind' || now === 'ended';
        // Set before the listener runs, so that a state change it causes is compared with this
        // state and not with an older one.
        before = now;
        listener(!isSame);
      };
      own.add(tradeCacheStore.on(storeEvent.LoadingProgress, follow));
      own.add(tradeCacheStore.onOwnRecords(() => listener(true)));
      // sums keep what each row came to
      own.add(CacheStore.onHongKongRate(() => listener(true)));
      return own;
    },
  };
}

const isInSpeedMode = () => tradeCacheStore.getFileTradeMode() === fileModeType.speedMode;

export function listHost(source: TodayListHost['source'], actions: readonly ListAction[]): TodayListHost {
  // The mode is read once, when the host is built, whereas uid stays a function and follows the
  // user.
  return { ...rowHost, source, actions, isSpeedMode: isInSpeedMode(), uid: () => User.PB_USERINFO.uid };
}

export function matchesHost(source: TodayListHost['source']): TodayMatchesHost {
  const uid = User.PB_USERINFO.uid;
  const takes = takesPart(uid);
  const isOwnBy = (row: TradeRow, field: string) => textOf(row[field]) === textOf(uid);
  return {
    ...{ ...rowHost, source, isSpeedMode: isInSpeedMode(), order: (kid) => tradeCacheStore.getOrder(kid) },
    trader: (projectid) => tradeCacheStore.asset(projectid)?.getTraderInfo() ?? {},
    // The match's own operator fields are asked first, as they need no lookup. Otherwise its order
    // or its instruction decides, and one that the cache doesn't hold counts as not his.
    isOwn(match) {
      if (isOwnBy(match, PBDicts.FN_DIRECTOPERID) || isOwnBy(match, PBDicts.FN_ORDEROPERID)) return true;
      const order = tradeCacheStore.getOrder(match[PBDicts.FN_ORDERKID]);
      const instr = tradeCacheStore.getInstr(match[PBDicts.FN_INSTRKID]);
      return [order, instr].some((record) => record && takes(record));
    },
  };
}

/** A list of the window with the filters of the trade. */
export const tradePage = (id: string, describe: () => ListDescription<SearchFilterKey>): ListPage =>
  pageOf(id, describe, createCatalog);
