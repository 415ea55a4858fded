import { createSystemDict } from '../../../shared/common/system-dict';
import { BaseCache } from '../../backend/common/base-info/cache';
import { SessionRecord } from '../../backend/common/session-record';
import { systemClock } from '../../core/common/clock';
import { mergeBaseCacheInfo } from '../common/base-cache-info';
import { ViewManager } from '../common/view-manager';
import type { HostBridge } from './host';
import { ViewApi } from './view-api';
import { createWebFrames } from './web-frames';

/** What a plugin has that runs in a view of its own: what its window told it, and the line to that window. */
export interface ViewPage {
  readonly viewApi: ViewApi;
  readonly user: SessionRecord;
  readonly cache: BaseCache;
  readonly dict: ReturnType<typeof createSystemDict>;
}

/** Once, by the first script of the view's page. All of it is filled when `viewApi.ready()` resolves. */
export function openViewPage(): ViewPage {
  const { ipc, place } = (window as unknown as { OB: HostBridge }).OB;
  const own = { user: new SessionRecord(), cache: new BaseCache(), dict: createSystemDict() };
  const newId = () => crypto.randomUUID().replaceAll('-', '');
  const views = new ViewManager({
    ...{ clock: systemClock, ipc, newId, webFrames: createWebFrames() },
    ...{ windowId: place.windowId, isMainWindow: false, isView: true },
  });
  const viewApi = new ViewApi({
    ...{ ipc, place, clock: systemClock },
    merge: (info) => mergeBaseCacheInfo(info, own),
    transfer: (request) => views.transfer(request),
  });
  return { viewApi, ...own };
}
