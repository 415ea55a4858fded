import { host, type SettingsTab, User } from '@ob/renderer';
import type { Level2Login } from '@ob/trade';
import { textOf } from '@ob/trade';
import type { ReactNode } from 'react';
import { type BookScreen, bookScreens } from '../common/panel-settings';
import { level2AmaLogin, level2Login } from './level2';
import { Level2Settings } from './level2-settings';

function tabOf(id: string, name: string, screen: BookScreen, login: Level2Login): SettingsTab<ReactNode> {
  return {
    id,
    // the firm may call its menus otherwise
    get label() {
      return textOf(User.PB_USERMENU[screen.menu]?.['menucaption']) || name;
    },
    isShown: () => (User.isT0User() || User.hasMenu(screen.menu)) && Boolean(host.loginInfo.getTradeLoginId()),
    content: () => <Level2Settings screen={screen} login={login} />,
  };
}

/** Of the quote settings, for who may have books of the second level. */
export const level2Tabs = [
  tabOf('level2', '极速行情', bookScreens.ama, level2AmaLogin),
  tabOf('level2plus', '极速行情Plus', bookScreens.plus, level2Login),
];
