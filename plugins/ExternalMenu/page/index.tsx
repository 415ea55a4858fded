// Menus that the firm fills with web pages, and the home page. Each of them in the plugin bar has its own component.
import { host, MenuPages, type MenuPageTable, PB_MENU, type PluginPage, pagesBelow } from '@ob/renderer';

/** The screen of each menu that isn't a web page. */
const menuPages: MenuPageTable = {
  [PB_MENU.HOMEPAGE]: () => import('../home/page/home-page'),
};

const pluginId = 'ExternalMenu';

for (const entry of host.market.getPlugins()) {
  if (entry.pluginId !== pluginId || !entry.menuId) continue;
  const { id, title, menuId } = entry;
  const ExternalMenu: PluginPage = ({ route, isShown }) => {
    const top = host.menus.find(menuId);
    // without menus below it, it is a page itself
    const only = pagesBelow(top).length ? undefined : top;
    return <MenuPages top={top} pages={menuPages} route={route} isShown={isShown} only={only} />;
  };
  host.pluginStore.register({ id: `${pluginId}:${id}`, title }, ExternalMenu);
}
host.router
  .addRoutes([
    { moduleId: 'FundStore', pluginId, menuid: PB_MENU.STORE },
    { moduleId: 'HOME', pluginId, menuid: PB_MENU.HOMEPAGE },
  ])
  .setReady(pluginId);
