import { useEffect, useState } from 'react';
import { processLog } from '../../../core/common/process-log';
import { LoadingPage, PageNotice } from './plugin-pages';
import { useServices } from './services';

export interface MenuViewProps {
  menuId: number;
  /** The name of a page that is built with the terminal. Without it the firm delivers one. */
  page?: string;
  /** Loaded out of sight, ahead of use. It lies over nothing until the user opens it. */
  isPreload?: boolean;
  /** One that was loaded ahead may go on: its user is logged in. */
  mayBegin?: boolean;
}

/** The page that the view of each menu lies over now. One that was left finds out late that its view is there. */
const places = new Map<number, object>();

/**
 * A menu whose page runs in a view of its own. The view lies over the window below the tabs for as long as the component
 * is shown, and lives on when it is not.
 */
export function MenuView({ menuId, page, isPreload = false, mayBegin = false }: MenuViewProps) {
  const { host, entryOf } = useServices();
  const [state, setState] = useState<{ errmsg?: string; isThere?: boolean }>({});
  const { menuViews } = host;
  useEffect(() => {
    let isLeft = false;
    const place = {};
    if (!isPreload) places.set(menuId, place);
    // who has come back meanwhile is looking at it
    const isOver = () => places.get(menuId) === place;
    const open = async () => {
      const { entry, bizId = menuId, errmsg } = page ? { entry: page } : await entryOf(menuId);
      if (isLeft) return;
      if (!entry) return setState({ errmsg });
      const title = host.menus.caption(menuId);
      const { viewId } = await menuViews.createView({ url: entry, bizId, menuId, title }, true, isPreload);
      if (!viewId) throw new Error('the view was not made');
      // the user has gone on while it was made
      if (isLeft && isOver()) await menuViews.hideView(bizId);
      else if (!isLeft) setState({ isThere: true });
    };
    const opened = open().catch((error) => {
      processLog.error('[MenuView]', menuId, error);
      setState({ errmsg: '页面加载失败，请稍后重试' });
    });
    return () => {
      isLeft = true;
      void opened.then(async () => {
        const view = menuViews.findByMenu(menuId);
        if (view && isOver()) await host.views.hide(view.vmc.viewId);
      });
    };
  }, [host, menuViews, entryOf, menuId, page, isPreload]);
  useEffect(() => {
    const view = isPreload && mayBegin && state.isThere ? menuViews.findByMenu(menuId) : undefined;
    if (view?.isPreload) void host.views.ready(view.vmc.viewId);
  }, [host, menuViews, menuId, isPreload, mayBegin, state.isThere]);
  if (state.errmsg) return <PageNotice title={state.errmsg} />;
  // seen only where the view is not, for it covers the page
  return state.isThere ? <PageNotice title="该页面已在独立窗口中打开" /> : <LoadingPage />;
}
