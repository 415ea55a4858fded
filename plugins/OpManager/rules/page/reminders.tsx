import { host, PopupSettingsPanel, type SettingsEntry, User } from '@ob/renderer';
import { ADMIN_MENU, pbTradeAdminPopupConfig, settingHandlerOf, switchesOf } from '@ob/trade';
import type { IconName } from '@ob/ui';
import type { ReactNode } from 'react';

// What users are reminded of in the back office.

const ownStore = {
  get: (key: string) => host.prefs.getPref(key),
  setPart: (key: string, path: readonly string[], value: unknown) => host.prefs.savePart(key, path, value),
};
const switches = switchesOf(pbTradeAdminPopupConfig);
export const reminders = settingHandlerOf({ stored: 'pbTradeAdminPopupConfig', ...switches }, ownStore, ownStore);

/** The agreement before a new rule. */
export const NEW_RULE = 'newAddRisk';

/** Where reminders can be had back. */
export const reminderSettings: SettingsEntry<ReactNode, IconName> = {
  ...{ id: 'OpManagerSettingsIcon', label: '风控', icon: 'warning' },
  tabs: [
    {
      ...{ id: 'popups', label: '弹框提醒', isShown: () => User.hasMenu(ADMIN_MENU.RISK_MANAGEMENT) },
      content: () => <PopupSettingsPanel {...{ switches, settings: reminders }} />,
    },
  ],
};
