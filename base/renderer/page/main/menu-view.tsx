import { useEffect, useState } from 'react';
import { processLog } from '../../../core/common/process-log';
import { LoadingPage, PageNotice } from './plugin-pages';
import { useServices } from './services';

export interface MenuViewProps {
  menuId: number;
  /** The name of a page that is built with the terminal. Without it the firm delivers one. */
  page?: string;
  isPreload?: boolean;
}

/**
 * A menu whose page runs in a view of its own. The view lies over the window below the tabs for as long as the component
 * is shown, and lives on when it is not.
 */
export function MenuView({ menuId, page, isPreload = false }: MenuViewProps) {
  const { host, entryOf } = useServices();
  const [state, setState] = useState<{ errmsg?: string; isThere?: boolean }>({});
  const { menuViews } = host;
  useEffect(() => {
    let isLeft = false;
    const open = async () => {
      const { entry, bizId = menuId, errmsg } = page ? { entry: page } : await entryOf(menuId);
      if (isLeft) return;
      if (!entry) return setState({ errmsg });
      const title = host.menus.caption(menuId);
      const { viewId } = await menuViews.createView({ url: entry, bizId, menuId, title }, true, isPreload);
      if (!viewId) throw new Error('the view was not made');
      // the user has gone on while it was made
      if (isLeft && !isPreload) await menuViews.hideView(bizId);
      else setState({ isThere: true });
    };
    const opened = open().catch((error) => {
      processLog.error('[MenuView]', menuId, error);
      setState({ errmsg: '页面加载失败，请稍后重试' });
    });
    return () => {
      isLeft = true;
      void opened.then(async () => {
        const view = menuViews.findByMenu(menuId);
        if (view && !isPreload) await host.views.hide(view.vmc.viewId);
      });
    };
  }, [host, menuViews, entryOf, menuId, page, isPreload]);
  if (state.errmsg) return <PageNotice title={state.errmsg} />;
  // seen only where the view is not, for it covers the page
  return state.isThere ? <PageNotice title="该页面已在独立窗口中打开" /> : <LoadingPage />;
}
