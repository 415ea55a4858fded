// Menus that the firm fills with web pages, and the home page. Each of them in the plugin bar has its own component.
import {
  host,
  leavesBelow,
  type MenuNode,
  MenuPages,
  type MenuPageTable,
  type MenuTab,
  PB_MENU,
  type PluginPage,
  pagesBelow,
} from '@ob/renderer';
import { processLog } from '@ob/trade';
import { Empty } from '@ob/ui';
import Homepage from '../home/page/home-page';
import { externalMenuLoader } from '../web/page/external-menu-loader';
import { fundInvestmentResearchInit, researchLevels } from '../web/page/fund-research';

const webTerminal = () => import('../web/page/web-iframe');

/** The screen of each menu that has no web page of its own. The day begins on the home page: it comes with the plugin. */
const menuPages: MenuPageTable = {
  [PB_MENU.HOMEPAGE]: async () => ({ default: Homepage }),
  [PB_MENU.FUND_PRODUCTS_WEB]: webTerminal,
  [PB_MENU.PREMIUM_SELECTION_WEB]: webTerminal,
  [PB_MENU.MANAGEMENT_CENTER_WEB]: webTerminal,
  [PB_MENU.WEB_HOME]: webTerminal,
  [PB_MENU.TRADE_CENTER]: webTerminal,
  [PB_MENU.ORDER_CENTER]: webTerminal,
  [PB_MENU.INQUIRY_CENTER]: webTerminal,
};

const webTabs = () => import('../web/page/web-tabs-page');
const webPage = () => import('../web/page/external-menu-view');

/** Menus of the firm that the terminal has never heard of are web pages. */
function pagesOf(top: MenuNode | undefined): MenuPageTable {
  const levels = top?.menuid === PB_MENU.FUND_RESEARCH ? researchLevels() : [];
  const withTabs = levels.filter((level) => pagesBelow(level).length);
  const leaves = leavesBelow(top).filter(({ linkplugins }) => Number(linkplugins) !== 1);
  // an address of its own goes before what the terminal knows of a menu
  const isWeb = (menu: MenuNode) => Boolean(menu['targeturl']) || !(menu.menuid in menuPages);
  return {
    ...menuPages,
    ...Object.fromEntries(leaves.filter(isWeb).map(({ menuid }) => [menuid, webPage])),
    ...Object.fromEntries(withTabs.map(({ menuid }) => [menuid, webTabs])),
  };
}

const pluginId = 'ExternalMenu';

for (const { id, title, menuId, ...entry } of host.market.getPlugins()) {
  if (entry.pluginId !== pluginId || !menuId) continue;
  const ExternalMenu: PluginPage = ({ route, isShown }) => {
    const top = host.menus.find(menuId);
    if (menuId === PB_MENU.HOMEPAGE) return <MenuPages {...{ top, route, isShown }} pages={menuPages} only={top} />;
    if (!pagesBelow(top).length) {
      processLog.warn('[ECI][menuList]获取到子菜单列表为空.', id);
      return <Empty title="没有子菜单权限" />;
    }
    return <MenuPages {...{ top, route, isShown, tab }} pages={pagesOf(top)} />;
  };
  host.pluginStore.register({ id: `${pluginId}:${id}`, title }, ExternalMenu);
}

function tab({ menuid, ...menu }: MenuNode): Partial<MenuTab> {
  const isWeb = Boolean(menu['targeturl']) && !pagesBelow({ menuid, ...menu }).length;
  return isWeb ? { reload: () => externalMenuLoader.reload(menuid) } : {};
}

host.router
  .addRoutes([
    { moduleId: 'FundStore', pluginId, menuid: PB_MENU.STORE },
    { moduleId: 'HOME', pluginId, menuid: PB_MENU.HOMEPAGE },
  ])
  .setReady(pluginId);
fundInvestmentResearchInit();
