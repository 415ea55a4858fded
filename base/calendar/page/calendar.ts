import { toldOf } from '../../backend/common/ask';
import { api, User } from '../../backend/page/backend';
import { textOf } from '../../core/common/trade/row';
import { PB_MENU } from '../../core/common/vocabulary/menus';
import { SYS_PARAMS } from '../../core/common/vocabulary/sys-params';
import { host } from '../../host/page/host';
import { CacheStore } from '../../renderer/page/market';
import { firmToday } from '../../renderer/page/server-clock';
import { InvestmentCalendarStore } from '../common/store';

export const CALENDAR_TIME_OUT = 20_000;

/** The user's own. */
export const settings = {
  getItem: (key: string) => host.privateStorage.getItem(key),
  setItem: (key: string, value: unknown) => host.privateStorage.setItem(key, value),
};

export const investmentCalendar = new InvestmentCalendarStore({
  settings,
  ask: async (funcid, params) =>
    toldOf(await api.callLBMAsync(funcid, params, { isQuery: true, timeout: CALENDAR_TIME_OUT })),
  today: firmToday,
  eventTypes: () => CacheStore.data.eventTypeDict,
  loadEventTypes: () => CacheStore.queryCalendarSubeventType(),
  products: () =>
    CacheStore.getAllAsset()
      .filter(({ operflag }) => operflag)
      .map((asset) => {
        const parts = [asset['exfundacct'], asset['fundname'], asset['projectname']];
        return { value: textOf(asset.projectid), label: parts.map(textOf).filter(Boolean).join('/') };
      }),
});

/** The firm may close it for everybody. */
export const isCalendarEnabled = () =>
  User.hasMenu(PB_MENU.INVESTMENT_CALENDAR) &&
  CacheStore.sysParamValue(SYS_PARAMS.INVESTMENTCALENDAR_IS_ENABLED) !== '0';

export const openCalendar = (pathname?: 'Event' | 'Msg') =>
  void host.router.navigateTo(PB_MENU.INVESTMENT_CALENDAR, pathname ? { pathname } : {});
