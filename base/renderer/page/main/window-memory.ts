import { Events } from '../../../core/common/vocabulary/app-constants';
import { AppDispatcher } from '../../../core/common/vocabulary/dispatcher';
import type { windowRequests } from '../../../core/common/window-requests';
import type { SettingsStorage } from '../../../host/common/settings/storage';

const pause = 300;

/** Tells the window's parts of a new size, and keeps it for the next start once somebody has said that it is final. */
export function rememberSize(storage: SettingsStorage, own: ReturnType<typeof windowRequests>): void {
  let isKept = false;
  let isPlanned = false;
  AppDispatcher.register(({ action }) => {
    if (action.type === Events.IsStoreWindowSize) isKept = true;
  });
  const settle = async () => {
    isPlanned = false;
    AppDispatcher.handleViewAction({ type: Events.WindowResize });
    const size = { width: innerWidth, height: innerHeight };
    const isMax = Boolean(await own.getWindowIsMaximized());
    const stored = storage.getItem(null, 'restoreParam');
    if (isMax) storage.setItem(null, 'restoreParam', { ...(stored as object | null), isMax });
    else if (isKept) storage.setItem(null, 'restoreParam', { ...size, isMax });
  };
  addEventListener('resize', () => {
    if (!isPlanned) setTimeout(settle, pause);
    isPlanned = true;
  });
}
