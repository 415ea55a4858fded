import { api, CacheStore, systemDict } from '@ob/renderer';
import {
  type ListDescription,
  type ListPage,
  PB_LBM,
  type SharedFilterKey,
  SYS_PARAMS,
  safeJSONParse,
  systemClock,
  textOf,
  toldOf,
} from '@ob/trade';
import { pageOf } from '@ob/ui';
import type { FundFlowHost } from '../flows/common/fund-flows';

// What the lists of this plugin stand on.

const MOST_ACCOUNTS = 100;

const queryHost: FundFlowHost = {
  clock: systemClock,
  ask: async (funcid, params) =>
    toldOf(await api.callLBMAsync(funcid, params, { isQuery: true, keepDatasetWithEmpty: true })),
  account: (projectid) => CacheStore.asset(projectid),
  accounts: () => CacheStore.getAllAsset(),
  dict: (name, code) => systemDict.nameOf(name, code),
  accountIds: () => CacheStore.getAllAsset().map(({ projectid }) => String(projectid)),
  splitDate: () => textOf(CacheStore.sysParamValue(SYS_PARAMS.SPLIT_DATE)),
  async askHistory(interface_id, params) {
    const answer = await api.callConnectorAsync({ system_id: PB_LBM.VELTA_QRY, interface_id, method: 'POST', params });
    return typeof answer === 'string' ? safeJSONParse(answer) : answer;
  },
  mostAccounts: () => Number(CacheStore.sysParamValue(SYS_PARAMS.QUERY_ALLOWED_ACCOUNTS_NUM)) || MOST_ACCOUNTS,
};

/** The one list of a name: what it was asked and what it found stay while other menus are looked at. */
export function queryPage(id: string, describe: (host: FundFlowHost) => ListDescription<SharedFilterKey>): ListPage {
  return pageOf(id, () => describe(queryHost));
}
