import { host } from '@ob/renderer';
import { settingHandlerOf } from '@ob/trade';
import { createConfig } from '../common/popup-config';
import { popupSwitches } from '../common/popup-settings';

/** The confirmations of this window, by the names under which panels and settings know them. */
export const Config = createConfig(
  settingHandlerOf(
    popupSwitches,
    {
      get: (key) => host.prefs.getPref(key),
      setPart: (key, path, value) => host.prefs.savePart(key, path, value),
    },
    {
      get: (key) => host.privateStorage.getItem(key),
      setPart: (key, path, value) => host.privateStorage.setPart(key, path, value),
    },
  ),
);
