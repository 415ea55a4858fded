import { processLog } from '../../../core/common/process-log';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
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
