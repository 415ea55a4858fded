import { connectGridSettings } from '../../ui/common/grid/grid-settings';
import { ComponentID } from '../../ui/common/grid/types';
import type { SettingsStorage } from '../common/settings/storage';

/** The grids of this page keep their columns among the private settings of the user. */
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
}
