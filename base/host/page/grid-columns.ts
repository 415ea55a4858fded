import { connectGridSettings } from '../../ui/common/grid/grid-settings';
import { ComponentID } from '../../ui/common/grid/types';
import { connectSavedLooks } from '../../ui/common/layout/saved-looks';
import type { SettingsStorage } from '../common/settings/storage';

/** The grids and panes of this page keep how they are arranged among the private settings of the user. */
export function keepGridColumns(
  storage: SettingsStorage,
  user: { readonly PB_USERINFO: { readonly uid?: unknown } },
): void {
  connectGridSettings(
    {
      get: (key) => storage.getItemPrivate(ComponentID, key),
      set: (key, value) => storage.setItemPrivate(ComponentID, key, value),
    },
    () => String(user.PB_USERINFO.uid),
  );
  connectSavedLooks({
    get: (key) => storage.getItemPrivate('PBLayout', key),
    set: (key, value) => storage.setItemPrivate('PBLayout', key, value),
  });
}
