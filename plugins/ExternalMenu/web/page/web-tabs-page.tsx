/*
 * Shows the pages below a menu as tabs, followed by those that they have opened. The level in
 * `webTabs` holds the selection and the opened tabs; the router, the tab bar and messages from the
 * pages change it, and the observer draws it again. Pages that aren't current are hidden rather
 * than removed.
 */
import {
  api,
  host,
  type MenuPageProps,
  type MenuTab,
  MenuTabs,
  Panel,
  pagesBelow,
  type RouteConfig,
} from '@ob/renderer';
import { textOf } from '@ob/trade';
import { Empty } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent } from 'react';
import { externalMenuLoader, webTabs } from './external-menu-loader';
import { hearNavigation } from './fund-research';
import { WebPage } from './web-page';

/** The web pages below a menu, and those that they have opened. */
export default observer(function WebTabsPage({ menuid, isShown }: MenuPageProps) {
  const level = webTabs.of(menuid);
  const own = pagesBelow(host.menus.find(menuid)).map((menu) => ({ ...menu, targeturl: textOf(menu['targeturl']) }));
  const pages = [...own, ...level.childList];
  const ids = pages.map((page) => page.menuid);
  // The selection may be 0 at first or name a page that is gone; then the first page is shown.
  const current = ids.includes(level.current) ? level.current : (ids[0] ?? 0);
  const isOwn = (id: number) => own.some((menu) => menu.menuid === id);

  const follow = useEffectEvent(({ paths }: Pick<RouteConfig, 'paths'>) => {
    const asked = Number(paths.at(-1));
    // Opening a tab navigates to the parent menu, which isn't one of its own pages, so the new tab
    // stays selected.
    if (isOwn(asked)) level.select(asked);
  });
  useEffect(() => {
    follow(host.router.current);
    const moving = host.router.onChange(({ config }) => follow(config));
    return () => moving.dispose();
  }, []);
  useEffect(() => {
    if (isShown && current) api.setCurrentMenuID(current);
  }, [isShown, current]);

  if (!pages.length) return <Empty title="没有子菜单权限" />;
  const tabs = pages.map(({ menuid: id, menucaption, targeturl }): MenuTab => {
    // `ids` still holds the closing tab, since its neighbour is found by its position there.
    const close = () => level.close(id, ids);
    const reload = () => externalMenuLoader.reload(id);
    return { menuid: id, menucaption, ...(targeturl && { reload }), ...(!isOwn(id) && { close }) };
  });
  const choose = (id: number) => {
    level.select(id);
    // Opened tabs have made-up numbers that are no menus, so only own pages are navigated to.
    if (isOwn(id)) void host.router.navigateTo(id);
  };
  return (
    <div className="menu-pages">
      <MenuTabs menus={tabs} current={current} onChange={choose} />
      {pages.map((page) => (
        <Panel key={page.menuid} className="menu-page" hidden={page.menuid !== current}>
          <WebPage
            menuid={page.menuid}
            url={page.targeturl}
            isShown={isShown && page.menuid === current}
            onMessage={(message) => hearNavigation(message, menuid)}
          />
        </Panel>
      ))}
    </div>
  );
});
