/*
 * Builds the stores that the overview's components share and joins them to the back end, the
 * caches and the settings. `overviewHost` is the one way by which they reach these, and
 * `assetDirection` is also given `fundOverviewInfo`. When another user logs in, both stores are
 * emptied.
 */
import { toldOf } from '../../backend/common/ask';
import { api, User } from '../../backend/page/backend';
import { systemClock } from '../../core/common/clock';
import { textOf } from '../../core/common/trade/row';
import { isTradeDay } from '../../core/common/trade/trade-days';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { SYS_PARAMS } from '../../core/common/vocabulary/sys-params';
import { host } from '../../host/page/host';
import { CacheStore } from '../../renderer/page/market';
import { firmToday } from '../../renderer/page/server-clock';
import { AccountRefresh } from '../common/account-refresh';
import { AssetDirectionStore } from '../common/asset-direction';
import { FundOverviewInfo, type OverviewHost } from '../common/fund-info';
import { FundOverviewApi } from '../common/overview-api';

// The window's one set of figures, whoever draws them.

const REFRESH = 60;

export const fundOverviewApi = new FundOverviewApi(async (funcid, params) =>
  toldOf(await api.callLBMAsync(funcid, params, { isQuery: true, keepDatasetWithEmpty: true })),
);

/**
 * Nearly all members are functions, so user, rights, accounts and calendar are read at each call.
 * Plain values would stay those of the moment when the module was loaded.
 */
const overviewHost: OverviewHost = {
  ...{ clock: systemClock, api: fundOverviewApi },
  sync: async (request) => toldOf(await api.callLBMAsync(PB_LBM.DATA_SYNC, request, { isQuery: true })),
  today: firmToday,
  isTradeDay: (day) => isTradeDay(CacheStore.data.tradeCalendar, day),
  accounts: () => CacheStore.getAllAsset(),
  // Ids are compared as text; without a matching group the result is undefined.
  serverGroupOf: (projectid) =>
    User.VELTA_SERVER_GROUP.find((group) => textOf(group.projectid) === textOf(projectid))?.servergroup,
  user: () => ({ uid: User.PB_USERINFO.uid, rights: User.PB_USERRIGHT, orgs: User.PB_USERORG }),
  // A parameter that is missing, not a number or 0 falls back to 60, as NaN and 0 are both falsy.
  refreshInterval: () => Number(CacheStore.sysParamValue(SYS_PARAMS.ACCOUNT_BTN_REFRESH_COUNTDOWN)) || REFRESH,
  settings: {
    // `ownSettings` is a constant declared further down, so it may be called only from within
    // these functions, not while this object is being built.
    get: (key) => ownSettings().get(key),
    set: (key, value, isSaved) => ownSettings().set(key, value, isSaved),
  },
};
// the query plugin's figures are the same ones
const ownSettings = () => host.configs.getInstance('FundOverview_FundInfo', true, 'Query');

export const fundOverviewInfo = new FundOverviewInfo(overviewHost);
export const accountRefresh = new AccountRefresh(overviewHost);
/**
 * The key of `choices` holds the uid and is put together at each call, so after a change of user
 * the choices are those of the new one.
 */
export const assetDirection = new AssetDirectionStore(
  { ...overviewHost, choices: () => host.configs.getInstance(`AssertDirection_${User.PB_USERINFO.uid}`) },
  fundOverviewInfo,
);

/**
 * Kept to tell a change of user from a repeated login of the same one, which leaves the figures
 * alone.
 */
let owner = User.PB_USERINFO.uid;
host.loginInfo.onTradeLoginChange(() => {
  const { uid } = User.PB_USERINFO;
  if (uid === owner) return;
  owner = uid;
  fundOverviewInfo.clearAllData();
  assetDirection.clearAllData();
});
