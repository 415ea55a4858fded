import { type ComponentType, useState } from 'react';
import { Panel } from '../../../core/page/panel';
import type { RouteConfig } from '../../../host/common/routes';
import { ErrorBoundary } from '../../../ui/page/kit/error-boundary';
import { Icon } from '../../../ui/page/kit/icons';
import { Empty } from '../../../ui/page/kit/states';
import { useEvents, useServices } from './services';
import { isHidden } from './use-plugin-bar';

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

export function PageNotice({ title, hint }: { title: string; hint?: string }) {
  return (
    <div className="plugin-page-state">
      <div>
        <Icon name="box" size={40} />
        <Empty title={title} hint={hint} />
      </div>
    </div>
  );
}

/** The pages of the plugins that were opened. Those that are not on show live on, as their data does. */
export function PluginPages() {
  const { router, pluginStore, loginInfo, market } = useServices().host;
  useEvents(router.onChange, pluginStore.onChange, loginInfo.onTradeLoginChange);
  const [opened, setOpened] = useState<ReadonlyMap<string, RouteConfig>>(new Map());
  const route = router.current;
  const { pluginId, moduleId } = route;
  const own = `${pluginId}:${moduleId}`;
  const key = pluginStore.getImpl(own) ? own : pluginId;
  if (!loginInfo.getTradeLoginId()) return <PageNotice title="尚未登录" hint="请在登录窗口中登录" />;
  const hasPlugins = market.getAddPluginList().some((entry) => !isHidden(entry));
  if (pluginId && opened.get(key) !== route) setOpened(new Map(opened).set(key, route));
  const pages = [...opened].map(([name, last]) => {
    const Page = pluginStore.getImpl(name) as PluginPage | undefined;
    return (
      <Panel key={name} className="plugin-page" hidden={name !== key} data-plugin={name}>
        {Page ? (
          <ErrorBoundary name={name}>
            <Page route={last} isShown={name === key} />
          </ErrorBoundary>
        ) : hasPlugins ? (
          <PageNotice title="该页面功能开发中，敬请期待" />
        ) : (
          <NothingToOpen />
        )}
      </Panel>
    );
  });
  return (
    <>
      {pages}
      {!pluginId && (hasPlugins ? <LoadingPage /> : <NothingToOpen />)}
    </>
  );
}

/** Says what would be there: the entries whose menus the user has, but whose plugins the terminal lacks. */
function NothingToOpen() {
  const { host, user } = useServices();
  const missing = host.market
    .getPlugins()
    .filter((entry) => !isHidden(entry) && entry.menuId !== undefined && user.hasMenu(entry.menuId));
  if (!missing.length) return <PageNotice title="您的账户没有可用的菜单" hint="请联系您的客户经理开通" />;
  const titles = missing.map(({ title }) => title).join('、');
  return <PageNotice title="此终端尚未安装功能模块" hint={`您有权使用的模块：${titles}。安装后即可从左侧栏打开。`} />;
}
