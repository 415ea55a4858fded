import {
  AppConstants,
  AppDispatcher,
  api,
  CacheStore,
  Events,
  host,
  type MenuNode,
  type MenuTab,
  MenuTabs,
  MenuView,
  Panel,
  PB_MENU,
  type PluginPage,
  pagesBelow,
  User,
  useActions,
} from '@ob/renderer';
import { ActionTypes, processLog, SYS_PARAMS } from '@ob/trade';
import { Empty, ErrorBoundary, Loader } from '@ob/ui';
import { type ComponentType, useEffect, useLayoutEffect, useState } from 'react';
import { type MenuPageProps, menuPages, menuTags } from './menu-pages';
import './root.css';

/** The menu that was last open in each module of the plugin bar, for as long as the window lives. */
const remembered = new Map<string, number>();

/** One tab for each trading menu of the user. What was opened lives on behind the tab that is seen. */
export const PBTradeIndex: PluginPage = ({ route, isShown }) => {
  /** For users who trade on one screen alone. */
  const [onlyMenu, setOnlyMenu] = useState(0);
  const [opened, setOpened] = useState<readonly MenuNode[]>([]);
  const menus = onlyMenu ? [host.menus.find(onlyMenu)].filter((menu) => menu !== undefined) : menusOf(route.moduleId);
  const asked = host.menus.findParentMenu(route.menuid, 2)?.menuid;
  const current =
    menus.find((menu) => menu.menuid === asked) ??
    menus.find((menu) => menu.menuid === remembered.get(route.moduleId)) ??
    menus[0];
  if (current && !opened.some((menu) => menu.menuid === current.menuid)) setOpened([...opened, current]);

  const menuid = current?.menuid ?? 0;
  useLayoutEffect(() => {
    if (!isShown || !menuid) return;
    remembered.set(route.moduleId, menuid);
    api.setCurrentMenuID(menuid);
  }, [isShown, menuid, route.moduleId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what a user sees first is a page that is there
  useEffect(() => {
    if (!menus.some((menu) => menuPages[menu.menuid])) void host.router.navigateTo(PB_MENU.PBTrade);
  }, []);
  useActions((action) => {
    if (action.type === ActionTypes.INSTR_SKIP_TAB_MENUID) void host.router.navigateTo(Number(action['menuid']));
    if (action.type !== Events.hideOtherTabT0) return;
    const isOnly = Boolean(action['checked']);
    showOtherPlugins(!isOnly);
    setOnlyMenu(isOnly ? Number(action['origin']) || PB_MENU.T0_TRADE : 0);
    void host.router.navigateTo(PB_MENU.PBTrade);
  });

  return (
    <div className="pbtrade">
      {!onlyMenu && (
        <MenuTabs menus={menus.map(tabOf)} current={menuid} onChange={(next) => void host.router.navigateTo(next)} />
      )}
      {opened.map((menu) => (
        <Panel key={menu.menuid} className="pbtrade-page" hidden={menu !== current} data-menu={menu.menuid}>
          <ErrorBoundary name={menu.menucaption}>
            <MenuPage menu={menu} isShown={isShown && menu === current} />
          </ErrorBoundary>
        </Panel>
      ))}
    </div>
  );
};

/** Orders for many accounts: one page, which users like to have several times. */
const COPIED = 't0MutiTrade';
const copiedMenus: readonly number[] = [PB_MENU.MULTI_T0_TRADE, PB_MENU.MUTI_INSTR];

function tabOf({ menuid, menucaption }: MenuNode): MenuTab {
  const copy = () => {
    const view = host.views.find(undefined, COPIED);
    if (view) void host.views.copy(view.vmc.viewId);
    else processLog.warn('[view][copy]未找到要复制的view');
  };
  return { menuid, menucaption, showTag: menuTags[menuid], ...(copiedMenus.includes(menuid) && { copy }) };
}

/** Not by React's `lazy`: that waits for a third of a second before it shows what has come. */
function MenuPage({ menu, isShown }: { menu: MenuNode; isShown: boolean }) {
  const load = menuPages[menu.menuid];
  const [loaded, setLoaded] = useState<{ Page?: ComponentType<MenuPageProps> }>();
  useEffect(() => {
    load?.().then(
      ({ default: Page }) => setLoaded({ Page }),
      (error: unknown) => {
        processLog.error('[PBTradeIndex] the page does not load:', menu.menuid, error);
        setLoaded({});
      },
    );
  }, [load, menu.menuid]);
  if (!load && Number(menu.linkplugins) === 1) return isShown && <MenuView menuId={menu.menuid} />;
  if (!load) return <Empty title={`「${menu.menucaption}」尚未开放`} hint="此终端还没有该功能，将在后续版本中提供。" />;
  if (!loaded) return <Loader className="pbtrade-loader" tip="加载中..." />;
  const { Page } = loaded;
  if (!Page) return <Empty title="页面加载失败" hint="请重新启动终端后再试。" />;
  return <Page menuid={menu.menuid} isShown={isShown} />;
}

/** The menus of a module of the plugin bar, in their order. Those whose page is to come stand behind the others. */
function menusOf(moduleId: string): readonly MenuNode[] {
  const top = host.menus.findSysMenu(undefined, moduleId)?.menuId ?? PB_MENU.PBTrade;
  const pages = pagesBelow(host.menus.findParentMenu(top));
  return [...pages.filter(isThere), ...pages.filter((menu) => !isThere(menu))];
}

const isThere = ({ menuid, linkplugins }: MenuNode) => menuid in menuPages || Number(linkplugins) === 1;

function showOtherPlugins(isShown: boolean): void {
  const { ADD_PLUGIN_TASK, REMOVE_PLUGIN_TASK } = AppConstants.ActionTypes;
  const type = isShown ? ADD_PLUGIN_TASK : REMOVE_PLUGIN_TASK;
  for (const { id } of host.market.getAddPluginList()) {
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
    if (!name || !menu) continue;
    processLog.info('[PBTradeIndex] menu alias:', menuid, name);
    menu['menucaption'] = name;
  }
}
