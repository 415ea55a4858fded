/*
 * Draws the panels of a BookWall side by side, or the reason why there are none while the login is
 * missing. Books draws again on login changes and on the action of its wall. Its effects log in
 * once the login is initialised, show the wall while the page is visible and logged in, and pause
 * it afterwards. Tools puts the panel count and a settings button into the menu bar, and
 * useColumns turns the measured width into a number of columns.
 */
import { host, useActions } from '@ob/renderer';
import { isRecord, systemClock } from '@ob/trade';
import { Button, classes, Empty, Icon } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type CSSProperties, type RefObject, useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useUser } from '../../data/page/user';
import { useCodeField } from '../../order-entry/page/code-field';
import { columnsFor } from '../common/panel-settings';
import { BookPanel } from './book-panel';
import type { BookWall } from './book-walls';
import './books.css';

const TRIES = 3;

/** The books of many securities side by side. */
export function BooksPage({ wallOf, isShown }: { wallOf(): BookWall; isShown: boolean }) {
  const user = useUser();
  // Another key makes React drop the old component, whose cleanup pauses the former wall if it was
  // shown.
  return <Books key={String(user)} wall={wallOf()} isShown={isShown} />;
}

const Books = observer(function Books({ wall, isShown }: { wall: BookWall; isShown: boolean }) {
  const { login, screen, settings } = wall;
  const root = useRef<HTMLDivElement>(null);
  const columns = useColumns(root, settings.num, login.hasLogin);
  // The count means nothing by itself; raising it draws the component again.
  const [, look] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const listening = login.onChange(look);
    return () => listening.dispose();
  }, [login]);
  useActions(({ type, data }) => {
    if (type !== wall.action) return;
    // The wall reads its settings from the preferences and takes just isNeedResub from the data,
    // so an empty record will do: it means no new subscription.
    wall.change(isRecord(data) ? data : {});
    look();
  });
  const { isInit, hasLogin } = login;
  useEffect(() => {
    if (isInit) void login.login(TRIES);
  }, [isInit, login]);
  // who has logged out stays so until he wants in again
  useEffect(() => {
    if (isShown && isInit) void login.login();
  }, [isShown, isInit, login]);
  // nothing comes for panels that nobody sees
  useEffect(() => {
    if (!isShown || !hasLogin) return;
    wall.show();
    const retrying = systemClock.every(1000, () => {
      for (const store of wall.panels) store.followAuction();
    });
    return () => {
      retrying.dispose();
      wall.pause();
    };
  }, [isShown, hasLogin, wall]);

  useCodeField(() => root.current?.querySelector<HTMLInputElement>('header input'), isShown && hasLogin);

  // The hooks stand above this return because React needs them in the same order on each render.
  if (!hasLogin) {
    const reason = login.isLoading ? '行情登录中' : login.errmsg || `未登录 请先登录${screen.name}行情`;
    return (
      <div className="books-missing" data-label="无菜单权限">
        <Empty title={`[${screen.name}] ${reason}`}>
          {!login.isLoading && <Button onClick={() => openSettings(wall)}>行情设置</Button>}
        </Empty>
      </div>
    );
  }
  return (
    <div
      ref={root}
      className={classes('books', settings.num > columns && 'scrolled')}
      style={{ '--columns': columns } as CSSProperties}
    >
      {isShown && <Tools wall={wall} page={root} />}
      {wall.panels.map((store) => (
        <BookPanel key={store.panelId} store={store} wall={wall} />
      ))}
    </div>
  );
});

/**
 * The sub menu ids have to match the ids of the tabs in level2Tabs.
 */
const openSettings = ({ screen }: BookWall) =>
  host.settingsMenu.open({ menuId: 'StockQuoteSettingsIcon', subMenuId: screen.isPlus ? 'level2plus' : 'level2' });

/** In the bar with the menus, where each page has its own. */
function Tools({ wall, page }: { wall: BookWall; page: RefObject<HTMLElement | null> }) {
  // Undefined until the effect has run, as page.current is set only once the page is mounted.
  // Without a bar nothing is drawn.
  const [bar, setBar] = useState<Element | null>();
  useEffect(() => setBar(page.current?.closest('.menu-pages')?.querySelector('.menu-tabs')), [page]);
  // they have taken a part of the bar
  useEffect(() => {
    bar?.querySelector('[aria-selected=true]')?.scrollIntoView({ inline: 'nearest' });
  }, [bar]);
  if (!bar) return null;
  return createPortal(
    <span className="books-tools">
      {wall.settings.num} 个面板
      <button type="button" aria-label="行情设置" title="行情设置" onClick={() => openSettings(wall)}>
        <Icon name="settings" size={14} />
      </button>
    </span>,
    bar,
  );
}

function useColumns(root: RefObject<HTMLElement | null>, panels: number, isThere: boolean): number {
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const element = root.current;
    // The element exists only while logged in. Without isThere among the dependencies, a login
    // after the first render would leave it unmeasured.
    if (!element || !isThere) return;
    // A width of 0, as a hidden page has, is skipped, so the last columns stay until it is seen
    // again.
    const sizes = new ResizeObserver(() => element.clientWidth && setWidth(element.clientWidth));
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [root, isThere]);
  return columnsFor(width, panels);
}
