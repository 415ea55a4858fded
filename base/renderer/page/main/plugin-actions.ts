import { processLog } from '../../../core/common/process-log';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import { withoutTab } from '../../../host/common/settings/market-store';
import type { Host } from '../../../host/page/host';

/** A plugin without a tab is loaded when something is first asked of it, as "StockQuote:OPEN_STOCK_DETAIL_LAYER". */
export function loadForActions({ pluginStore, manifest }: Pick<Host, 'pluginStore' | 'manifest'>): void {
  AppDispatcher.register((dispatched) => {
    const [plugin = '', name] = String(dispatched.action.type).split(':');
    if (!name || !Object.hasOwn(manifest, plugin) || pluginStore.loaded.has(plugin)) return;
    pluginStore.loadPlugin(plugin).then(
      () => AppDispatcher.dispatch(dispatched),
      (error: unknown) => processLog.error('[loadForActions] not done:', dispatched.action.type, error),
    );
  });
}

/** What they have in the status line comes when the user's first page is there. */
export function loadAfterFirstPage({ pluginStore, manifest }: Pick<Host, 'pluginStore' | 'manifest'>): void {
  const loading = pluginStore.onLoaded(() => {
    loading.dispose();
    requestIdleCallback(() => {
      for (const plugin of withoutTab) {
        if (!Object.hasOwn(manifest, plugin)) continue;
        pluginStore.loadPlugin(plugin).catch((error: unknown) => {
          processLog.error('[loadAfterFirstPage] not there:', plugin, error);
        });
      }
    });
  });
}
