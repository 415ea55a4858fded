import { callForPage } from '../../base/core/node/page-calls';
import { feed, type Router } from '../common/procedure-server';
import { basicZoomKey, layoutRatioKey, type UtilityProcedures } from '../common/procedures';
import type { DictRow, SystemDict } from '../common/system-dict';
import type { ConfigStore } from './config-store';
import { list, positive, record, text } from './input';

export interface UtilityServices {
  store: ConfigStore;
  dict: SystemDict;
  /** What the trading window knows of its session, by the name of the procedure that brought it. */
  session: Map<string, unknown>;
}

export function utilityProcedures({ store, dict, session }: UtilityServices): Router<Omit<UtilityProcedures, 'db'>> {
  const keep = (name: string) => ({ mutation: (input: unknown) => void session.set(name, input) });
  const [opened, closed] = [feed<{ id: string }>(), feed<{ id: string }>()];
  return {
    persistantStore: {
      get: { query: (key) => store.get(text(key)) },
      set: { mutation: (input) => store.set(text(record(input)['key']), record(input)['value']) },
      getForPrivate: { query: (key) => store.getForPrivate(text(key)) },
      setForPrivate: { mutation: (input) => store.setForPrivate(text(record(input)['key']), record(input)['value']) },
    },
    zoom: {
      getLayoutRatio: { query: () => Number(store.get(layoutRatioKey)) || 1 },
      setLayoutRatio: { mutation: (ratio) => store.set(layoutRatioKey, String(positive(ratio))) },
      setBasicZoom: { mutation: (zoom) => store.set(basicZoomKey, String(positive(zoom))) },
    },
    modal: {
      open: { mutation: (modal) => opened.emit({ id: text(record(modal)['id']) }) },
      close: { mutation: (modal) => closed.emit({ id: text(record(modal)['id']) }) },
      onOpen: { subscription: opened },
      onClose: { subscription: closed },
    },
    user: {
      bindUserInfo: keep('userInfo'),
      bindUserMenu: keep('userMenu'),
      bindCanTradePid: keep('canTradePid'),
      bindServerGroup: keep('serverGroup'),
      bindSysInitStatus: keep('sysInitStatus'),
      bindPidCounts: keep('pidCounts'),
      bindFixUserFilter: keep('fixUserFilter'),
    },
    sysParam: { setAllSysParam: keep('sysParam') },
    recProcessMode: { setRecProcessMode: keep('recProcessMode') },
    fileTrade: { enableFileInterfaceExport: keep('fileInterfaceExport') },
    stock: { setStockInfoType: keep('stockInfoType') },
    serverDict: { init: { mutation: (rows) => dict.init(list(rows) as DictRow[]) } },
    fund: { setAllFund: keep('fund') },
    asset: { setAllAsset: keep('asset') },
    algo: { setAlgoComp: keep('algoComp'), setSimplifyAlgoComp: keep('simplifyAlgoComp') },
    node: {
      call: { mutation: (input) => callForPage(text(record(input)['name']), list(record(input)['args'])) },
    },
  };
}
