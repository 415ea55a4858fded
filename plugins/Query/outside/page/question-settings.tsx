import { PB_MENU, PopupSettingsPanel, popupSettingsOf, type SettingsEntry, User } from '@ob/renderer';
import { switchesOf } from '@ob/trade';
import type { IconName } from '@ob/ui';
import type { ReactNode } from 'react';
import type { OutsideCounter } from '../common/outside-counters';

// Whether users want to be asked before orders are taken back at a counter outside of the firm.

const on = (text: string) => ({ value: true, text });
const switches = switchesOf({
  outsideOrders: { mainSwitch: on('柜台委托'), ATPCancelOrder: on('ATP撤单'), HTSCancelOrder: on('HTS撤单') },
});
export const settings = popupSettingsOf({ stored: 'pbtradepopupConfig', ...switches });
export const keyOf = (counter: OutsideCounter) => `${counter}CancelOrder`;

const mayAsk = () => [PB_MENU.DATAQUERY_ATP_TRADE, PB_MENU.DATAQUERY_HTS_TRADE].some((id) => User.hasMenu(id));

/** Where the question can be had back. */
export const questionSettings: SettingsEntry<ReactNode, IconName> = {
  ...{ id: 'QuerySettingsIcon', label: '查询', icon: 'search' },
  tabs: [
    {
      id: 'popups',
      label: '撤单确认',
      isShown: mayAsk,
      content: () => <PopupSettingsPanel {...{ switches, settings }} />,
    },
  ],
};
