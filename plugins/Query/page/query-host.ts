import { api, CacheStore, isLightMode, systemDict, User } from '@ob/renderer';
import { FilterCatalog, type ListDescription, ListPage, ListPages, SYS_PARAMS, systemClock, toldOf } from '@ob/trade';
import type { FundDeliveryHost } from '../flows/common/fund-deliveries';

// What the lists of this plugin stand on.

const MOST_ACCOUNTS = 100;

const queryHost: FundDeliveryHost = {
  clock: systemClock,
  ask: async (funcid, params) =>
    toldOf(await api.callLBMAsync(funcid, params, { isQuery: true, keepDatasetWithEmpty: true })),
  account: (projectid) => CacheStore.asset(projectid),
  accounts: () => CacheStore.getAllAsset(),
  dict: (name, code) => (systemDict as unknown as Record<string, Record<string, string>>)[name]?.[code] ?? '',
  accountIds: () => CacheStore.getAllAsset().map(({ projectid }) => String(projectid)),
  mostAccounts: () => Number(CacheStore.sysParamValue(SYS_PARAMS.QUERY_ALLOWED_ACCOUNTS_NUM)) || MOST_ACCOUNTS,
};

const pages = new ListPages(() => User.PB_USERINFO.uid);

/** The one list of a kind: what it was asked and what it found stay while other menus are looked at. */
export function queryPage(describe: (host: FundDeliveryHost) => ListDescription): ListPage {
  return pages.get(
    describe.name,
    () => new ListPage(describe(queryHost), new FilterCatalog({}), { isLightMode: isLightMode() }),
  );
}
