/*
 * Lets any page open the settings dialog by sending the wanted place to the main window, which
 * listens for it and opens the dialog there.
 */
import { IPC_EVENTS } from '../../core/common/ipc-events';
import type { Disposable } from '../../core/common/lifecycle';
import { isRecord, textOf } from '../../core/common/trade/row';
import { type SettingsPlace, settingsPlaceOf } from '../../host/common/settings-menu';
import { pageContext } from './page-context';

/** The settings dialog, for all pages. It is the main window that has it. */
export const SysSettingsModal = {
  async open({ menuId }: { menuId: unknown }): Promise<void> {
    const { ipc } = pageContext();
    const window = await ipc.invoke(IPC_EVENTS.invoke.getTradeWinId);
    ipc.sendTo(Number(window), IPC_EVENTS.request.modalSysSettings, settingsPlaceOf(menuId));
  },

  /** For the main window. */
  onSysSettings(open: (place: SettingsPlace) => void): Disposable {
    return pageContext().ipc.on(IPC_EVENTS.request.modalSysSettings, (_event, place) => {
      // A message that is no record is dropped, so the dialog stays closed.
      if (!isRecord(place)) return;
      const subMenuId = textOf(place['subMenuId']);
      // An empty `subMenuId` is left out altogether instead of being passed on as "".
      open({ menuId: textOf(place['menuId']), ...(subMenuId && { subMenuId }) });
    });
  },
};
