import { type ComponentType, useState } from 'react';
import type { RouteConfig } from '../../../host/common/routes';
import { Empty } from '../../../ui/page/kit/states';
import { useEvents, useServices } from './services';

/** What a plugin registers for itself, or for one of its entries in the plugin bar. */
export type PluginPage = ComponentType<{ route: RouteConfig; isShown: boolean }>;

/** Stands for parts of plugins that are not loaded yet. */
export function LoadingPage() {
  return (
    <div className="plugin-page-state">
      <span className="tm-spinner" role="status" aria-label="加载中" />
    </div>
  );
}

/** The pages of the plugins that were opened. Those that are not on show live on, as their data does. */
export function PluginPages() {
  const { router, pluginStore, loginInfo } = useServices().host;
  useEvents(router.onChange, pluginStore.onChange, loginInfo.onTradeLoginChange);
  const [opened, setOpened] = useState<ReadonlyMap<string, RouteConfig>>(new Map());
  const route = router.current;
  const { pluginId, moduleId } = route;
  const own = `${pluginId}:${moduleId}`;
  const key = pluginStore.getImpl(own) ? own : pluginId;
  if (loginInfo.getTradeLoginId() && pluginId && opened.get(key) !== route) setOpened(new Map(opened).set(key, route));
  return [...opened].map(([name, last]) => {
    const Page = pluginStore.getImpl(name) as PluginPage | undefined;
    const isShown = name === key;
    return (
      <section key={name} className="plugin-page" hidden={!isShown} data-plugin={name}>
        {Page ? (
          <Page route={last} isShown={isShown} />
        ) : (
          <div className="plugin-page-state">
            <Empty title="该页面功能开发中，敬请期待" />
          </div>
        )}
      </section>
    );
  });
}
