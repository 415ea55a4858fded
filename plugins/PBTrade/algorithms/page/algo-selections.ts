import { CacheStore, host, systemDict, User } from '@ob/renderer';
import { isRecord, processLog, QXAlgoType, systemClock, textOf } from '@ob/trade';
import { compareStructural, observable, reaction, runInAction } from 'mobx';
import type { AlgoChoice } from '../common/algo-choices';
import { type AlgoConfig, readAlgoConfigs } from '../common/algo-config';
import { type AlgoHost, AlgoSelectionStore, type AlgoTypeStore } from '../common/algo-store';

// What the forms of this window leave their orders to: one choice for all forms of a catalog ('instr', 'fund' …).

const configs = observable.box<ReadonlyMap<string, AlgoConfig> | undefined>(undefined, { deep: false });
const selections = new Map<string, AlgoSelectionStore>();
const place = () => `QXAlgo_${textOf(User.PB_USERINFO['uid'])}`;

const algorithms: AlgoHost = {
  clock: systemClock,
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
      const stored = host.privateStorage.getItem(place());
      return isRecord(stored) ? stored[key] : undefined;
    },
    set: (key, value) => host.privateStorage.setPart(place(), [key], value),
  },
};

export function algoSelection(catalog: string): AlgoSelectionStore {
  if (!selections.size) {
    readConfigs();
    CacheStore.onAlgorithms(readConfigs);
  }
  const known = selections.get(catalog);
  if (known) return known;
  const selection = new AlgoSelectionStore(catalog, algorithms);
  selections.set(catalog, selection);
  logOffers(selection.algorithms);
  return selection;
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

/** Once more, when the login could not load them. */
export function loadAlgorithms(): void {
  if (!configs.get()) void CacheStore.queryAlgoComponentAllFromServer();
}

function readConfigs(): void {
  const { algoComp } = CacheStore.data;
  if (algoComp.length) runInAction(() => configs.set(readAlgoConfigs(algoComp)));
}
