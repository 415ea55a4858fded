import { processLog } from '../../../core/common/process-log';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import { MENU_PLUGINS_ID } from '../../../core/common/vocabulary/menus';
import { filesOf, type PluginManifest } from '../../../host/common/manifest';
import { withoutTab } from '../../../host/common/settings/market-store';
import type { Host } from '../../../host/page/host';
import { addStyle } from '../../../host/page/plugin-scripts';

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

/** The day may begin on the home page: what it is made of comes while its user types his password, and runs later. */
export function fetchHomePage(manifest: PluginManifest): void {
  requestIdleCallback(() => {
    import('../../../overview/page/overview-package').catch((error: unknown) => {
      processLog.warn('[fetchHomePage] not there ahead of its use', error);
    });
    for (const href of filesOf(manifest, MENU_PLUGINS_ID.ExternalMenu)?.chunkFiles ?? []) {
      if (href.endsWith('.css')) addStyle(href);
      else document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', href }));
    }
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
