import { PopupSettingsPanel, popupSettingsOf, type SettingsEntry, User } from '@ob/renderer';
import { ADMIN_MENU, pbTradeAdminPopupConfig, switchesOf } from '@ob/trade';
import type { IconName } from '@ob/ui';
import type { ReactNode } from 'react';

// What users are reminded of in the back office.

const switches = switchesOf(pbTradeAdminPopupConfig);
export const reminders = popupSettingsOf({ stored: 'pbTradeAdminPopupConfig', ...switches });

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
