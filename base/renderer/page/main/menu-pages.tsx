import { type ComponentType, memo, type ReactNode, useEffect, useLayoutEffect, useState } from 'react';
import { sensorsStat } from '../../../../shared/page/usage-stats';
import { api } from '../../../backend/page/backend';
import { processLog } from '../../../core/common/process-log';
import { Panel } from '../../../core/page/panel';
import type { RouteConfig } from '../../../host/common/routes';
import { type MenuNode, pagesBelow } from '../../../host/common/sys-menu';
import { host } from '../../../host/page/host';
import { ErrorBoundary } from '../../../ui/page/kit/error-boundary';
import { Empty } from '../../../ui/page/kit/states';
import { Loader } from '../../../ui/page/kit/veil';
import { type MenuTab, MenuTabs } from './menu-tabs';
import { MenuView } from './menu-view';
import './menu-pages.css';

export interface MenuPageProps {
  menuid: number;
  /** The user sees it. Else it lives on and keeps what was typed. */
  isShown: boolean;
}

/**
 * The screen of each menu of a plugin. Its script is fetched when its tab is first opened. Menus that are missing say that
 * their page is to come, unless others stand below them: these become tabs of their own.
 */
export type MenuPageTable = Readonly<Partial<Record<number, () => Promise<{ default: ComponentType<MenuPageProps> }>>>>;

export interface MenuPagesProps {
  /** The menu whose pages these are. */
  top: MenuNode | null | undefined;
  pages: MenuPageTable;
  /** Where somebody wants to be. */
  route: Pick<RouteConfig, 'menuid' | 'paths'>;
  isShown: boolean;
  /** What else a tab has: a mark, a way to open it once more. */
  tab?(menu: MenuNode): Partial<MenuTab>;
  /** This one alone, without tabs. */
  only?: MenuNode | undefined;
  /** Whoever has the menu above them has these, too. */
  free?: readonly number[];
  /** At the right end of the tabs. */
  tools?: ReactNode;
}

/** Which menu was last open below each, for as long as the window lives. */
const remembered = new Map<number, number>();

/** One tab for each menu of the user. What was opened lives on behind the tab that is seen. */
export function MenuPages({ top, pages, route, isShown, tab, only, free = [], tools }: MenuPagesProps) {
  const [opened, setOpened] = useState<readonly MenuNode[]>([]);
  const menus = only ? [only] : menusBelow(top, pages, free);
  const level = (top?.menupos.length ?? 1) + 1;
  // the route's own menu is one of the second level: those below it stand in its path
  const asked = route.paths.findLast((part) => host.menus.find(part)) ?? route.menuid;
  const wanted = host.menus.findParentMenu(asked, level)?.menuid;
  const last = remembered.get(top?.menuid ?? 0);
  const find = (menuid: number | undefined) => menus.find((menu) => menu.menuid === menuid);
  const current = find(wanted) ?? find(last) ?? menus[0];
  if (current && !opened.some((menu) => menu.menuid === current.menuid)) setOpened([...opened, current]);

  const menuid = current?.menuid ?? 0;
  const isEnd = current !== undefined && !isFork(current, pages, free);
  useLayoutEffect(() => {
    if (!isShown || !menuid) return;
    if (top) remembered.set(top.menuid, menuid);
    // of menus below one another the last is where the user is
    if (isEnd) api.setCurrentMenuID(menuid);
  }, [isShown, menuid, top, isEnd]);

  return (
    <div className="menu-pages">
      {!only && (
        <MenuTabs
          menus={menus.map((menu) => ({ menuid: menu.menuid, menucaption: menu.menucaption, ...tab?.(menu) }))}
          current={menuid}
          onChange={(next) => {
            void change(next, top, next !== menuid);
          }}
        >
          {tools}
        </MenuTabs>
      )}
      {/* the page of another plugin's menu is still being fetched */}
      {!current && <Loader className="menu-page-loader" tip="加载中..." />}
      {opened.map((menu) => (
        <Panel key={menu.menuid} className="menu-page" hidden={menu.menuid !== menuid} data-menu={menu.menuid}>
          <ErrorBoundary name={menu.menucaption}>
            {isFork(menu, pages, free) ? (
              <MenuPages top={menu} {...{ pages, route, tab, free }} isShown={isShown && menu.menuid === menuid} />
            ) : (
              <MenuPage menu={menu} load={pages[menu.menuid]} isShown={isShown && menu.menuid === menuid} />
            )}
          </ErrorBoundary>
        </Panel>
      ))}
    </div>
  );
}

/** Whether a menu, or one below it, has a page. */
export const isThere = (menu: MenuNode, pages: MenuPageTable): boolean =>
  menu.menuid in pages || isView(menu) || pagesBelow(menu).some((below) => isThere(below, pages));

const isView = ({ linkplugins }: MenuNode) => Number(linkplugins) === 1;

const isFork = (menu: MenuNode, pages: MenuPageTable, free: readonly number[]) =>
  !(menu.menuid in pages) && !isView(menu) && tabsBelow(menu, free).some((below) => isThere(below, pages));

/** Those of the user, and those that are free. */
function tabsBelow(top: MenuPagesProps['top'], free: readonly number[]): readonly MenuNode[] {
  const own = pagesBelow(top);
  const others = free.flatMap((menuid) => {
    const menu = host.menus.find(menuid);
    return menu && menu.pid === top?.menuid && !own.some((one) => one.menuid === menuid) ? [menu] : [];
  });
  return others.length ? [...own, ...others].sort((a, b) => (a.menupos < b.menupos ? -1 : 1)) : own;
}

/** In their order. Those whose page is to come stand behind the others. */
function menusBelow(top: MenuPagesProps['top'], pages: MenuPageTable, free: readonly number[]): readonly MenuNode[] {
  const all = tabsBelow(top, free);
  return [...all.filter((menu) => isThere(menu, pages)), ...all.filter((menu) => !isThere(menu, pages))];
}

async function change(menuid: number, top: MenuPagesProps['top'], isOther: boolean): Promise<void> {
  if (isOther && !(await host.menuChange.isAllowed())) return;
  sensorsStat.trackMenuClick(menuid);
  await open(menuid, top);
}

/** The firm says nothing of menus that are free: the one above them leads there. */
function open(menuid: number, top: MenuPagesProps['top']): Promise<unknown> {
  if (!top || host.menus.hasAuth(null, menuid)) return host.router.navigateTo(menuid);
  return host.router.navigate({ menuid: top.menuid, pathname: String(menuid), forceNavigate: true });
}

interface MenuPageOwnProps {
  menu: MenuNode;
  load: MenuPageTable[number];
  isShown: boolean;
}

/**
 * Whoever goes somewhere draws all pages that he has opened: those that nobody sees, and that may have thousands of rows, stay as they
 * are. Not by React's `lazy`: that waits for a third of a second before it shows what has come.
 */
const MenuPage = memo(function MenuPage({ menu, load, isShown }: MenuPageOwnProps) {
  const [loaded, setLoaded] = useState<{ Page?: ComponentType<MenuPageProps> }>();
  useEffect(() => {
    load?.().then(
      ({ default: Page }) => setLoaded({ Page }),
      (error: unknown) => {
        processLog.error('[MenuPages] the page does not load:', menu.menuid, error);
        setLoaded({});
      },
    );
  }, [load, menu.menuid]);
  if (!load && isView(menu)) return isShown && <MenuView menuId={menu.menuid} />;
  if (!load) return <Empty title={`「${menu.menucaption}」尚未开放`} hint="此终端还没有该功能，将在后续版本中提供。" />;
  if (!loaded) return <Loader className="menu-page-loader" tip="加载中..." />;
  const { Page } = loaded;
  if (!Page) return <Empty title="页面加载失败" hint="请重新启动终端后再试。" />;
  return <Page menuid={menu.menuid} isShown={isShown} />;
}, isUnseen);

function isUnseen(before: MenuPageOwnProps, now: MenuPageOwnProps): boolean {
  return !before.isShown && !now.isShown;
}
