/*
 * Renders a hidden MenuView for each entry of PRELOAD_MENU_SET whose menu the user has, once the
 * system parameters are there and ask for it. The end of the login is kept as a flag of its own
 * and reaches the views as mayBegin, so the two events may come in either order.
 */
import { useEffect, useState } from 'react';
import { processLog } from '../../../core/common/process-log';
import { isRecord } from '../../../core/common/trade/row';
import { PRELOAD_MENU_SET } from '../../../core/common/vocabulary/menus';
import { MenuView } from './menu-view';
import { useServices } from './services';

/** Loads the views out of sight that the user will want first, so that they open at once. */
export function PreloadViews() {
  const { messages, user, needPreload } = useServices();
  const [isNeeded, setNeeded] = useState(false);
  const [isLoggedIn, setLoggedIn] = useState(false);
  useEffect(() => {
    const params = messages.on(messages.event.sysParamsLoaded, (event) => {
      // The first event decides; later ones change nothing. An event without sysParam counts as a
      // no, and needPreload isn't asked then.
      params.dispose();
      processLog.info('[PreloadViews] sysParamsLoaded');
      const needed = isRecord(event) && Boolean(event['sysParam']) && needPreload();
      processLog.info('[PreloadViews] needPreload', needed);
      setNeeded(needed);
    });
    const login = messages.on(messages.event.loginFinish, () => {
      processLog.info('[PreloadViews] loginFinish');
      setLoggedIn(true);
    });
    return () => {
      params.dispose();
      login.dispose();
    };
  }, [messages, needPreload]);
  if (!isNeeded) return null;
  const entries = Object.values(PRELOAD_MENU_SET).filter(({ entryMenuId }) => user.hasMenu(entryMenuId));
  return (
    <div hidden className="preload-views">
      {entries.map(({ entryMenuId }) => (
        <MenuView key={entryMenuId} menuId={entryMenuId} isPreload mayBegin={isLoggedIn} />
      ))}
    </div>
  );
}
