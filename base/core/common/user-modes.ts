import { PB_MENU, PRELOAD_MENU_SET } from './vocabulary/menus';

// How a user works: what the private settings and menu rights say about file orders and views made ahead of use.

/** Reads a private setting of the user, whose settings are loaded by then. */
export type ReadPrivate = (key: string) => unknown;

/** Whether the terminal is the firm's back office: it was started so. */
export const isBackOffice = (env: Readonly<Record<string, string | undefined>>): boolean =>
  env['NOVRA_BACK_OFFICE'] === '1';

/** 1 when the user may trade files in speed mode and chose to. */
export function getMiniMode(uid: string | number, isSpeedModeAuth: boolean, read: ReadPrivate): 0 | 1 {
  if (!uid || !isSpeedModeAuth) return 0;
  return read(`Settings:PBTrade:modeFileIdKey:FoMonitor_${uid}`) === 'speedMode' ? 1 : 0;
}

/** Whether the user's orders are written to interface files. */
export function getInterfaceOrder(uid: string | number, read: ReadPrivate): unknown {
  return uid ? read(`Settings:PBTrade:isInterfaceExportIdKey:ExportSetting_${uid}`) : 0;
}

/** Whoever trades by these has no time for views that nobody asked for. */
const busyMenus = [PB_MENU.FILEORDER_INST, PB_MENU.FAST_INST, PB_MENU.SIMPLE_TRADE, PB_MENU.T0_TRADE];

/** Whether views are created before they are opened; `config` is the system parameter `PRELOAD_CONFIG`. */
export function needPreload(config: unknown, hasMenu: (menuId: number) => boolean): boolean {
  const entries = Object.values(PRELOAD_MENU_SET).map((set) => set.entryMenuId);
  return String(config) === '1' && !busyMenus.some(hasMenu) && entries.some(hasMenu);
}
