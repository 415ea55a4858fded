import { Events } from '../../../core/common/vocabulary/app-constants';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import type { windowRequests } from '../../../core/common/window-requests';
import type { SettingsStorage } from '../../../host/common/settings/storage';

const pause = 300;

/** Tells the window's parts of a new size, and keeps it for the next start once somebody has said that it is final. */
export function rememberSize(storage: SettingsStorage, own: ReturnType<typeof windowRequests>): void {
  let isKept = false;
  let isPlanned = false;
  let wasMax = false;
  AppDispatcher.register(({ action }) => {
    if (action.type === Events.IsStoreWindowSize) isKept = true;
  });
  const settle = async () => {
    isPlanned = false;
    AppDispatcher.handleViewAction({ type: Events.WindowResize });
    // the next start sets it with whatever frame Chromium draws
    const size = { width: outerWidth, height: outerHeight };
    // that passes; the window comes back as it was
    if (await own.isFullScreen()) return;
    const isMax = Boolean(await own.getWindowIsMaximized());
    const stored = storage.getItem(null, 'restoreParam');
    // a size that nobody called final is not kept, but a window that was made small does not come back maximised
    if (isMax || (wasMax && !isKept)) storage.setItem(null, 'restoreParam', { ...(stored as object | null), isMax });
    else if (isKept) storage.setItem(null, 'restoreParam', { ...size, isMax });
    wasMax = isMax;
  };
  addEventListener('resize', () => {
    if (!isPlanned) setTimeout(settle, pause);
    isPlanned = true;
  });
}
