/*
 * Draws the trading plugin's tabs, one for each menu of the user that has a screen, and handles
 * the actions that concern them all. An action can jump to a menu, or reduce the window to a
 * single screen by hiding the other plugins and keeping one menu. The tabs get their extras here:
 * marks, the count of unread news, and a copy function for some. The menus' captions can be
 * replaced by names from system parameters.
 */
import {
  AppConstants,
  AppDispatcher,
  CacheStore,
  Events,
  host,
  type MenuNode,
  MenuPages,
  type MenuTab,
  PB_MENU,
  type PluginPage,
  pagesBelow,
  prefetchWebPages,
  User,
  useActions,
  webTerminal,
} from '@ob/renderer';
import { ActionTypes, processLog, SYS_PARAMS } from '@ob/trade';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { smartInfoStore } from '../../news/page/smart-info-store';
import { menuPages, menuTags } from './menu-pages';

/** One tab for each trading menu of the user. */
export const PBTradeIndex: PluginPage = observer(({ route, isShown }) => {
  /** For users who trade on one screen alone. */
  const [onlyMenu, setOnlyMenu] = useState(0);
  // Where the route's module has no system menu, the search starts from the trading menu.
  const top = host.menus.findParentMenu(host.menus.findSysMenu(undefined, route.moduleId)?.menuId ?? PB_MENU.PBTrade);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what a user sees first is a page that is there
  useEffect(() => {
    // One menu with a screen is enough. Only where there is none does the page send the user to
    // the trading menu.
    const hasPage = pagesBelow(top).some(({ menuid }) => menuPages[menuid]);
    // who has gone elsewhere meanwhile stays there
    if (!hasPage && isShown) void host.router.navigateTo(PB_MENU.PBTrade);
    prefetchWebPages(webTerminal.baseUrl());
  }, []);
  useActions((action) => {
    if (action.type === ActionTypes.INSTR_SKIP_TAB_MENUID) void host.router.navigateTo(Number(action['menuid']));
    if (action.type !== Events.hideOtherTabT0) return;
    // Unchecking takes the same path back: the other plugins return, and `onlyMenu` becomes 0,
    // which leaves `only` undefined.
    const isOnly = Boolean(action['checked']);
    showOtherPlugins(!isOnly);
    // An action that names no origin means the T0 menu.
    setOnlyMenu(isOnly ? Number(action['origin']) || PB_MENU.T0_TRADE : 0);
    void host.router.navigateTo(PB_MENU.PBTrade);
  });

  const only = onlyMenu ? host.menus.find(onlyMenu) : undefined;
  // Read while rendering, so that the observer draws the tabs again when the count changes.
  const { unread } = smartInfoStore;
  const news = { showTag: { tagName: `${unread}` } };
  // The count comes last and replaces a mark from `tabOf`: 3 unread give the tag "3". With 0
  // unread nothing is spread, and the mark stays.
  const tab = (menu: MenuNode) => ({ ...tabOf(menu), ...(menu.menuid === PB_MENU.SMARTINFO && unread && news) });
  return <MenuPages top={top} pages={menuPages} route={route} {...{ isShown, only, tab }} />;
});

/** Orders for many accounts: one page, which users like to have several times. */
const COPIED = 't0MutiTrade';
const copiedMenus: readonly number[] = [PB_MENU.MULTI_T0_TRADE, PB_MENU.MUTI_INSTR];

function tabOf({ menuid }: MenuNode): Partial<MenuTab> {
  const copy = () => {
    const view = host.views.find(undefined, COPIED);
    if (view) void host.views.copy(view.vmc.viewId);
    else processLog.warn('[view][copy]未找到要复制的view');
  };
  // Only the copied menus get a `copy` at all; for others the key is absent.
  return { showTag: menuTags[menuid], ...(copiedMenus.includes(menuid) && { copy }) };
}

function showOtherPlugins(isShown: boolean): void {
  const { ADD_PLUGIN_TASK, REMOVE_PLUGIN_TASK } = AppConstants.ActionTypes;
  const type = isShown ? ADD_PLUGIN_TASK : REMOVE_PLUGIN_TASK;
  for (const { id } of host.market.getAddPluginList()) {
    // This plugin must not remove itself along with the others.
    if (id !== 'PBTrade') AppDispatcher.handlePluginAction({ type, config: { id } });
  }
}

/** Some firms have names of their own for these. */
export function nameMenus(): void {
  const named = [
    [SYS_PARAMS.FAST_TRADE_MENU_ALIAS, PB_MENU.FAST_INST],
    [SYS_PARAMS.T0_TRADE_STANDARD_MENU_ALIAS, PB_MENU.T0_TRADE_STANDARD],
  ] as const;
  for (const [parameter, menuid] of named) {
    const [name, menu] = [CacheStore.sysParamValue(parameter), User.PB_USERMENU[menuid]];
    // Without a name from the firm, or without the menu, the caption stays as it is.
    if (!name || !menu) continue;
    processLog.info('[PBTradeIndex] menu alias:', menuid, name);
    // Changes the user's menu record in place, so whoever reads the caption afterwards gets the
    // firm's name.
    menu['menucaption'] = name;
  }
}
