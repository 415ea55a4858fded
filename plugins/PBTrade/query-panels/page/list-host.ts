import { CacheStore, isLightMode, systemDict, User } from '@ob/renderer';
import {
  type FilterCatalog,
  fileModeType,
  type ListAction,
  type ListDescription,
  ListPage,
  ListPages,
  liveSource,
  type OrderKindHost,
  type StoreEvent,
  SYS_PARAMS,
  storeEvent,
  type TradeRow,
} from '@ob/trade';
import { recordsNote } from '../../data/page/records-note';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { TodayListHost } from '../common/today-orders';

// What the lists of the trading window stand on.

/** Every list of the window, by its name. */
export const listPages = new ListPages();

/** As fast as the user wants the window to be. */
export const newList = (list: ListDescription, catalog: FilterCatalog): ListPage =>
  new ListPage(list, catalog, { isLightMode: isLightMode() });

export const rowHost: OrderKindHost = {
  account: (projectid) => tradeCacheStore.asset(projectid),
  instruction: (kid) => tradeCacheStore.getInstr(kid),
  accounts: () => tradeCacheStore.getAsset(),
  dict: (name, code) => (systemDict as unknown as Record<string, Record<string, string>>)[name]?.[code] ?? '',
  isRepoFeeExternal: () => CacheStore.isOn(SYS_PARAMS.REPURCHASE_EXT_FEE),
};

/** Records of the trade cache, as the calculation flow tells of them. */
export function cacheSource(all: () => ReadonlyMap<string, TradeRow>, event: StoreEvent) {
  let before = tradeCacheStore.recordsState;
  return liveSource({
    all: () => all().values(),
    onChange: (listener) =>
      tradeCacheStore.on<ReadonlyMap<string, TradeRow>>(event, (changed) => listener(changed.values())),
    note: recordsNote,
    onNote: (listener) =>
      tradeCacheStore.on(storeEvent.LoadingProgress, () => {
        const now = tradeCacheStore.recordsState;
        // what a lost line has kept back comes as changes
        const isSame = before === 'behind' || now === 'behind';
        before = now;
        listener(!isSame);
      }),
  });
}

export function listHost(source: TodayListHost['source'], actions: readonly ListAction[]): TodayListHost {
  const isSpeedMode = tradeCacheStore.getFileTradeMode() === fileModeType.speedMode;
  return { ...rowHost, source, actions, isSpeedMode, uid: () => User.PB_USERINFO.uid };
}
