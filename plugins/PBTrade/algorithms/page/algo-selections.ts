import { CacheStore, firmClock, host, systemDict, User } from '@ob/renderer';
import { isRecord, processLog, QXAlgoType, SYS_PARAMS, type SysParam, type TradeRow, textOf } from '@ob/trade';
import { compareStructural, observable, reaction, runInAction } from 'mobx';
import { priceTypeSettings } from '../../query-panels/page/setting-stores';
import { type AlgoChoice, isOfSettings } from '../common/algo-choices';
import { type AlgoConfig, readAlgoConfigs } from '../common/algo-config';
import { type AlgoHost, AlgoSelectionStore, type AlgoTypeStore, toldStoreOf } from '../common/algo-store';
import { AutoAddOrderParamStore } from '../common/chase-store';
import { chaseOptions } from '../common/custom-settings';
import { type AlgoShown, SHOWN, shownAlgos } from '../common/shown-algos';
import { toldParams } from '../common/told-params';
import { AlgoCustomSettings } from './algo-custom-settings';

// What the forms of this window leave their orders to: one choice for all forms of a catalog ('instr', 'fund' …).

const configs = observable.box<ReadonlyMap<string, AlgoConfig> | undefined>(undefined, { deep: false });
/** All forms share these settings: each shows what was filled in last, and the algorithms that the user wants to see. */
const settingChanges = observable.box(0);
const selections = new Map<string, AlgoSelectionStore>();
const place = () => `QXAlgo_${textOf(User.PB_USERINFO['uid'])}`;

const algorithms: AlgoHost = {
  clock: firmClock,
  configs: () => configs.get(),
  catalog: () => ({
    all: Object.values(QXAlgoType),
    granted: [...new Set(CacheStore.getAllAssetAlgoright().flatMap(({ algoright }) => algoright.split(',')))].filter(
      Boolean,
    ),
    nameOf: (id) => systemDict.QXAlgo_type[id] ?? '',
    orders: CacheStore.data.algoTypeTipsAndOrder,
  }),
  settings: {
    get(key) {
      void settingChanges.get();
      const stored = host.privateStorage.getItem(place());
      return isRecord(stored) ? stored[key] : undefined;
    },
    set(key, value) {
      host.privateStorage.setPart(place(), [key], value);
      runInAction(() => settingChanges.set(settingChanges.get() + 1));
    },
  },
};

export function algoSelection(catalog: string): AlgoSelectionStore {
  if (!selections.size) {
    readConfigs();
    CacheStore.onAlgorithms(readConfigs);
  }
  const known = selections.get(catalog);
  if (known) return known;
  const selection = new AlgoSelectionStore(catalog, algorithms, chaseOf(catalog));
  selections.set(catalog, selection);
  logOffers(selection.algorithms);
  return selection;
}

/** Where the firm lets the user chase instructions automatically. */
function chaseOf(catalog: string): AutoAddOrderParamStore | undefined {
  if (isOfSettings(catalog)) return undefined;
  const options = chaseOptions((menuid) => User.hasMenu(menuid));
  return AlgoCustomSettings.AutoOrder(options).orderForm.isOffered ? chaseParams(catalog) : undefined;
}

/** How this user chases in the forms of a catalog, or in a popup of its own name. */
export function chaseParams(catalog: string): AutoAddOrderParamStore {
  const range = (min: SysParam, max: SysParam, otherwise: readonly [number, number]) =>
    [min, max].map((id, at) => Number(CacheStore.sysParamValue(id)) || otherwise[at]!) as [number, number];
  return new AutoAddOrderParamStore({
    settings: priceTypeSettings(catalog),
    limits: () => ({
      num: range(SYS_PARAMS.AUTO_ORDER_NUM_MIN_VALUE, SYS_PARAMS.AUTO_ORDER_NUM_MAX_VALUE, [1, 99]),
      interval: range(SYS_PARAMS.AUTO_ORDER_INTERVAL_MIN_VALUE, SYS_PARAMS.AUTO_ORDER_INTERVAL_MAX_VALUE, [30, 400]),
    }),
  });
}

/** Why an algorithm is not offered is asked often. */
function logOffers(store: AlgoTypeStore): void {
  const log = (offered: readonly AlgoChoice[]) => {
    const state = store.permissionInit ? '完成' : '未完成';
    const place = `[algoAuthOptimize][算法初始化${state}][tradeType: ${store.tradeType}]`;
    processLog.info(`${place}算法类型的原始长度`, store.allAlgoType);
    processLog.info(`${place}过滤后算法类型长度`, offered);
  };
  reaction(() => store.algoTypeArr, log, { fireImmediately: true, equals: compareStructural });
}

export function algoShowSettings(ids: readonly string[]): AlgoShown[] {
  return shownAlgos(ids, algorithms.settings.get(SHOWN), algorithms.catalog().nameOf);
}

export function saveAlgoShowSettings(settings: readonly AlgoShown[]): void {
  algorithms.settings.set(SHOWN, settings);
  processLog.info('[algoAuthOptimize]保存的算法展示配置', settings);
}

/** What the algorithm of an instruction was told. */
export function algoParamsTold(instr: TradeRow) {
  if (!configs.get()) readConfigs();
  return toldParams(instr, configs.get());
}

/** The same to be changed. */
export function algoStoreOf(instr: TradeRow): AlgoTypeStore {
  if (!configs.get()) readConfigs();
  return toldStoreOf(instr, algorithms);
}

/** Once more, when the login could not load them. */
export function loadAlgorithms(): void {
  if (!configs.get()) void CacheStore.queryAlgoComponentAllFromServer();
}

function readConfigs(): void {
  const { algoComp } = CacheStore.data;
  if (algoComp.length) runInAction(() => configs.set(readAlgoConfigs(algoComp)));
}
