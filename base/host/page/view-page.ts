import { createSystemDict } from '../../../shared/common/system-dict';
import { ViewCache } from '../../backend/common/base-info/view-cache';
import { mayUseLevel2, openViewQuoteSub } from '../../backend/common/quote/open-quote-sub';
import type { QuoteSub } from '../../backend/common/quote/quote-sub';
import { SessionRecord } from '../../backend/common/session-record';
import { systemClock } from '../../core/common/clock';
import { SYS_PARAMS } from '../../core/common/vocabulary/sys-params';
import { mergeBaseCacheInfo } from '../common/base-cache-info';
import { PrivateStorage } from '../common/settings/private-storage';
import { SettingsStorage } from '../common/settings/storage';
import { ViewManager } from '../common/view-manager';
import { keepGridColumns } from './grid-columns';
import type { HostBridge } from './host';
import { ViewApi } from './view-api';
import { createWebFrames } from './web-frames';

/** What a plugin has that runs in a view of its own: what its window told it, and the line to that window. */
export interface ViewPage {
  readonly viewApi: ViewApi;
  readonly user: SessionRecord;
  readonly cache: ViewCache;
  readonly dict: ReturnType<typeof createSystemDict>;
  /** Live quotes, by way of the window. For a view that is ready. */
  getQuoteSub(): QuoteSub;
}

/** Once, by the first script of the view's page. All of it is filled when `viewApi.ready()` resolves. */
export function openViewPage(): ViewPage {
  const { ipc, place, config } = (window as unknown as { OB: HostBridge }).OB;
  const ask = async (topic: string, payload: unknown) => (await viewApi.request(topic, payload)).payload;
  const own = { user: new SessionRecord(), cache: new ViewCache(ask), dict: createSystemDict() };
  const privateStorage = new PrivateStorage(config, systemClock);
  keepGridColumns(new SettingsStorage(config), own.user);
  const newId = () => crypto.randomUUID().replaceAll('-', '');
  const views = new ViewManager({
    ...{ clock: systemClock, ipc, newId, webFrames: createWebFrames() },
    ...{ windowId: place.windowId, isMainWindow: false, isView: true },
  });
  const viewApi = new ViewApi({
    ...{ ipc, place, clock: systemClock },
    async merge(info) {
      mergeBaseCacheInfo(info, own);
      const { uid } = own.user.PB_USERINFO;
      own.cache.isReady = Boolean(uid);
      if (uid) await privateStorage.init(uid);
    },
    transfer: (request) => views.transfer(request),
  });
  let quotes: QuoteSub | undefined;
  return {
    viewApi,
    ...own,
    getQuoteSub() {
      const config = own.cache.sysParamValue(SYS_PARAMS.QUOTE_EXCHANGE_CONFIG);
      quotes ??= openViewQuoteSub(viewApi, config, mayUseLevel2(own.user), systemClock);
      return quotes;
    },
  };
}
