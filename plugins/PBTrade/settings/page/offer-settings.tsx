/*
 * Puts together the entries of the settings dialog that belong to trading, and registers them
 * together with what has to listen in the background. The entries are plain data whose tabs make
 * their content through functions, so a page is made when its content is called for. offerSettings
 * hands the menu and both listeners to what PBTrade owns, then applies the stored choice about
 * watching quotes.
 */
import {
  AppDispatcher,
  Events,
  host,
  isWatchingQuotes,
  MsgManager,
  PB_MENU,
  PopupSettingsPanel,
  type SettingsEntry,
  User,
  WorkflowSettingPanel,
  workflowScreens,
} from '@ob/renderer';
import type { IconName } from '@ob/ui';
import type { ReactNode } from 'react';
import { ReverseRepoPage } from '../../bonds/page/reverse-repo-page';
import { offeredGroups, switchPlaces } from '../../confirm-popups/common/popup-settings';
import { Config } from '../../confirm-popups/page/config';
import { RiskSetting } from '../../confirm-popups/page/risk-setting';
import { fundRights } from '../../data/page/trade-data';
import { ExportSettings } from '../../exports/page/file-order-export-settings';
import { level2Tabs } from '../../level2/page/settings-tabs';
import { ReminderSettings } from '../../messages/page/reminder-settings';
import { FundSettingsMenu } from '../../money/page/fund-settings-menu';
import { AlgoDefaults } from './algo-defaults';
import { AvailableCheckSettings } from './available-check-settings';
import { ListSettings } from './list-settings';
import { OrderSplitSettings } from './order-split-settings';
import { QuoteDefaults, QuoteShortcuts } from './quote-settings';
import { ShortcutSettings } from './shortcut-settings';
import './settings.css';

type Entry = SettingsEntry<ReactNode, IconName>;

/**
 * The tabs for the level 2 quotes come ready-made from their own folder and follow the two from
 * here.
 */
const quotes: Entry = {
  ...{ id: 'StockQuoteSettingsIcon', label: '行情', icon: 'quote' },
  tabs: [
    { id: 'default', label: '默认设置', content: () => <QuoteDefaults /> },
    { id: 'shortcuts', label: '快捷键', content: () => <QuoteShortcuts /> },
    ...level2Tabs,
  ],
};

/**
 * Used as the id of the tab and again to open it from outside, so the two can't drift apart.
 */
const CONFIRMATIONS = 'popups';
/**
 * A function, so that the preference is read when a tab is asked about and not when this module
 * loads. A missing flag counts as no. The tabs for confirmations, algorithms, risk and reverse
 * repos depend on it.
 */
const mayTurnOff = () => Boolean(host.prefs.getPref('pbtradesettingctrl')['can_setting_pbtrade_popup']);

/**
 * What the renderer's panel needs to know of this plugin: where the switches belong, how they are
 * grouped, and the handler that reads and saves them.
 */
const confirmations = {
  switches: { places: switchPlaces, groups: offeredGroups },
  // all entries have the same
  settings: Config.pageConf.stockDoOrder.settingHandler,
};

const trade: Entry = {
  ...{ id: 'PBTradeSettingsIcon', label: '交易', icon: 'trade' },
  tabs: [
    {
      ...{ id: 'reverseRepo', label: '债券逆回购' },
      // Needs both the right to change such settings and the menu of the reverse repos: a user
      // without that menu gets no settings for it.
      isShown: () => mayTurnOff() && User.hasMenu(PB_MENU.REVERSERREPO),
      content: () => <ReverseRepoPage />,
    },
    {
      id: CONFIRMATIONS,
      label: '交易确认',
      isShown: mayTurnOff,
      content: () => <PopupSettingsPanel {...confirmations} />,
    },
    { id: 'shortcuts', label: '快捷键', content: () => <ShortcutSettings /> },
    { id: 'reminders', label: '消息提醒', content: () => <ReminderSettings /> },
    { id: 'lists', label: '列表设置', content: () => <ListSettings /> },
    { id: 'algorithms', label: '参数设置', isShown: mayTurnOff, content: () => <AlgoDefaults /> },
    { id: 'risk', label: '风控设置', isShown: mayTurnOff, content: () => <RiskSetting /> },
    { id: 'available', label: '账户可用校验设置', content: () => <AvailableCheckSettings /> },
    {
      ...{ id: 'workflow', label: '分发设置' },
      content: () => <WorkflowSettingPanel getAssets={workflowScreens.assets} assetEmptyTips="没有需要分发的产品" />,
    },
    { id: 'split', label: '拆单参数', content: () => <OrderSplitSettings /> },
  ],
};

const exports: Entry = {
  ...{ id: 'ExportSettingsIcon', label: '导出', icon: 'export' },
  tabs: [
    {
      ...{ id: 'files', label: '导出参数设置' },
      // Asked through a function, as the rights are not looked at while this module loads. This is
      // the sole tab of its entry.
      isShown: () => fundRights.canAutoExport(),
      content: () => <ExportSettings />,
    },
  ],
};

/** What users can set for the trading plugin, in the settings dialog of the window. */
export function offerSettings(): void {
  const owned = host.pluginStore.ownedBy('PBTrade');
  owned.add(host.settingsMenu.addFirst(FundSettingsMenu, exports, quotes, trade));
  owned.add(
    AppDispatcher.register(({ action: { type } }) => {
      // Other screens lead here by sending the action; it opens the trading entry at the tab of
      // the confirmations.
      if (type === Events.PopupSetting) host.settingsMenu.open({ menuId: trade.id, subMenuId: CONFIRMATIONS });
    }),
  );
  // Just the switched-off state is sent. Where quotes are watched, no action goes out.
  const obey = () => {
    if (!isWatchingQuotes()) AppDispatcher.handleViewAction({ type: Events.SetWatchQuote, isWatchQuote: false });
  };
  // whose settings count is known with the login
  owned.add(MsgManager.on(MsgManager.event.loginFinish, obey));
  // Someone may be logged in before this runs, and waiting for the end of the login would then be
  // in vain.
  if (host.loginInfo.getTradeLoginId()) obey();
}
