import { host } from '@ob/renderer';
import { createConfig } from '../common/popup-config';
import { settingHandlerOf } from '../common/popup-settings';

/** The confirmations of this window, by the names under which panels and settings know them. */
export const Config = createConfig(
  settingHandlerOf(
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
