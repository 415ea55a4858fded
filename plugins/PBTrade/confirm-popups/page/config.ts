import { popupSettingsOf } from '@ob/renderer';
import { createConfig } from '../common/popup-config';
import { popupSwitches } from '../common/popup-settings';

/** The confirmations of this window, by the names under which panels and settings know them. */
export const Config = createConfig(popupSettingsOf(popupSwitches));
