import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { getPaths } from '../../base/core/node/env';
import { cleanLogs, getDirectorySize, prepareLogRoot } from '../../base/core/node/log/log-folders';
import { feed, type Router } from '../common/procedure-server';
import { basicZoomKey, layoutRatioKey, type OperatedList, type UtilityProcedures } from '../common/procedures';
import type { DictRow, SystemDict } from '../common/system-dict';
import type { ConfigStore } from './config-store';
import { list, name, positive, record, text } from './input';
import type { OperatedAgreements } from './operated-agreements';
import { callForPage } from './page-calls';

export interface UtilityServices {
  store: ConfigStore;
  dict: SystemDict;
  /** What the trading window knows of its session, by the name of the procedure that brought it. */
  session: Map<string, unknown>;
  operated: OperatedAgreements;
}

export function utilityProcedures(services: UtilityServices): Router<Omit<UtilityProcedures, 'db'>> {
  const { store, dict, session, operated } = services;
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
    operated: {
      all: { query: (input) => operated.all(operatedList(input)) },
      mark: {
        mutation(input) {
          const { projectId, contractSno } = record(input);
          operated.mark({ ...operatedList(input), projectId: text(projectId), contractSno: text(contractSno) });
        },
      },
      onMark: { subscription: (_input, emit) => operated.onMark(emit) },
    },
    sysParam: { setAllSysParam: keep('sysParam') },
    recProcessMode: { setRecProcessMode: keep('recProcessMode') },
    fileTrade: { enableFileInterfaceExport: keep('fileInterfaceExport') },
    stock: { setStockInfoType: keep('stockInfoType') },
    serverDict: { init: { mutation: (rows) => dict.init(list(rows) as DictRow[]) } },
    fund: { setAllFund: keep('fund') },
    asset: { setAllAsset: keep('asset') },
    algo: { setAlgoComp: keep('algoComp'), setSimplifyAlgoComp: keep('simplifyAlgoComp') },
    logs: {
      getSize: {
        async query() {
          const sizes = await Promise.all(logRoots().map(getDirectorySize));
          return sizes.reduce((sum, size) => sum + size, 0);
        },
      },
      clean: { mutation: (input) => cleanLogs(logRoots(), record(input)['all'] === true, new Date()) },
      prepareRoot: { mutation: (folder) => prepareLogRoot(text(folder), new Date()) },
    },
    node: {
      call: { mutation: (input) => callForPage(text(record(input)['name']), list(record(input)['args'])) },
    },
  };
}

/** The logs may be elsewhere than the records. */
function logRoots(): string[] {
  const { log, userData } = getPaths();
  const usual = join(userData, 'log');
  return usual === log || !existsSync(usual) ? [log] : [log, usual];
}

/** They name a file. */
function operatedList(input: unknown): OperatedList {
  const { day, uid, businessType } = record(input);
  return { day: name(day), uid: name(uid), businessType: name(businessType) };
}
