import { api, CacheStore, systemDict } from '@ob/renderer';
import { type ListDescription, type ListPage, type SharedFilterKey, SYS_PARAMS, systemClock, toldOf } from '@ob/trade';
import { pageOf } from '@ob/ui';
import type { FundDeliveryHost } from '../flows/common/fund-deliveries';

// What the lists of this plugin stand on.

const MOST_ACCOUNTS = 100;

const queryHost: FundDeliveryHost = {
  clock: systemClock,
  ask: async (funcid, params) =>
    toldOf(await api.callLBMAsync(funcid, params, { isQuery: true, keepDatasetWithEmpty: true })),
  account: (projectid) => CacheStore.asset(projectid),
  accounts: () => CacheStore.getAllAsset(),
  dict: (name, code) => systemDict.nameOf(name, code),
  accountIds: () => CacheStore.getAllAsset().map(({ projectid }) => String(projectid)),
  mostAccounts: () => Number(CacheStore.sysParamValue(SYS_PARAMS.QUERY_ALLOWED_ACCOUNTS_NUM)) || MOST_ACCOUNTS,
};

/** The one list of a name: what it was asked and what it found stay while other menus are looked at. */
export function queryPage(
  id: string,
  describe: (host: FundDeliveryHost) => ListDescription<SharedFilterKey>,
): ListPage {
  return pageOf(id, () => describe(queryHost));
}
