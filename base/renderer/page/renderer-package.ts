// The package `@ob/renderer`, as plugins import it: the page's one session, its host and what they offer. What it exports
// is an interface: nothing may be taken away.

export { sensorsStat } from '../../../shared/page/usage-stats';
export { type SignAnswer, signingFault } from '../../agreements/common/signing-fault';
export { AgreementFrame, type AgreementQuestion, askToSign } from '../../agreements/page/agreement';
export { eSignClient, requestSign } from '../../agreements/page/e-sign';
export { TempStore } from '../../backend/common/temp-store';
export { api, MsgManager, tradeCentre, User } from '../../backend/page/backend';
export { investmentCalendar } from '../../calendar/page/calendar';
export { showCalendarEventDialog } from '../../calendar/page/event-dialog';
export { HighlightText } from '../../calendar/page/highlight-text';
export { openMessage } from '../../calendar/page/start';
export { DB } from '../../core/common/log/levels';
export {
  getBsflagColor,
  getBsflagDirection,
  getBsflagName,
  getStkName,
  type RecordKind,
} from '../../core/common/trade/record-display';
export type { TradeRow } from '../../core/common/trade/row';
export { AppConstants, Events } from '../../core/common/vocabulary/app-constants';
export { captionOf, Dict } from '../../core/common/vocabulary/captions';
export { Constants } from '../../core/common/vocabulary/constants';
export { AppDispatcher } from '../../core/common/vocabulary/dispatcher';
export { MenuConfig, PB_MENU } from '../../core/common/vocabulary/menus';
export { PBDicts } from '../../core/common/vocabulary/pbdicts';
export { snapshotKey } from '../../core/common/vocabulary/snapshot-key';
export { CrashReporter, captureException, captureMessage } from '../../core/page/crash-reporter';
export { focusToEnd } from '../../core/page/form-focus';
export { getLogger } from '../../core/page/logger';
export { Panel } from '../../core/page/panel';
export { BASE_LAYER, isTextField, shortcutUtil, WINDOW_LAYER } from '../../core/page/shortcuts';
export { useActions } from '../../core/page/use-actions';
export { useShortcuts } from '../../core/page/use-shortcuts';
export { useTypedInto } from '../../core/page/use-typed-into';
export {
  type ExportOptions,
  exportFolder,
  exportMethod,
  transformExportFileName,
} from '../../exports/page/export-method';
export { lookAtPrices } from '../../holdings/page/live-prices';
export { isLight } from '../../host/common/colors';
export { EventBus, globalEventBus } from '../../host/common/event-bus';
export type { Params } from '../../host/common/history';
export type { Route, RouteConfig, RouteRequest } from '../../host/common/routes';
export type { SettingsEntry, SettingsPlace, SettingsTab } from '../../host/common/settings-menu';
export { leavesBelow, type MenuNode, pagesBelow } from '../../host/common/sys-menu';
export { ViewGroup } from '../../host/common/view-group';
export type { ViewOptions } from '../../host/common/view-manager';
export { baseTopics, logTopicFilterSet, type ViewMessage } from '../../host/common/view-messages';
export { WatcherBase } from '../../host/common/watcher';
export { ExternalPage, type ExternalPageProps, isWebAddress } from '../../host/page/external-page';
export { type Host, host } from '../../host/page/host';
export { messageHub, type PageChannel } from '../../host/page/message-hub';
export { addModuleResolver } from '../../host/page/page-modules';
export { getColors, getMSkinName, loadPluginSkin, realBackgroundColor, setSkin } from '../../host/page/skin';
export { useRouterChange } from '../../host/page/use-router-change';
export { localRecords } from '../../lists/page/local-records';
export { type BookLinks, openLinkSettings, stockLinks } from '../../order-book/page/link-settings';
export { type BookSource, leaveCode, OrderBook, type OrderBookProps } from '../../order-book/page/order-book';
export * from '../../workflow/page';
export { type CacheEntry, CacheUpdate, type SystemCaches } from '../common/base-info/cache-update';
export { storeData } from '../common/base-info/login-flags';
export { atQuit } from './at-quit';
export { agCacheStore, SystemCacheTools, updateCaches, viewCaches } from './base-info/cache-manager';
export { checkBondInfo, checkCWStockInfo, checkFutureInfo, checkStockOption, securityLoads } from './base-info/retry';
export { chaseQueue } from './chase-queue';
export { isLightMode } from './light-mode';
export { ExtraLayers, removeExtraLayer } from './main/extra-layers';
export { type MenuPageProps, MenuPages, type MenuPageTable } from './main/menu-pages';
export { type MenuTab, MenuTabs } from './main/menu-tabs';
export { MenuView } from './main/menu-view';
export type { PluginPage } from './main/plugin-pages';
export { type ReminderCard, reminderStrip } from './main/reminder-strip';
export { useEvents } from './main/services';
export { ThirdMenuTabs } from './main/third-menu-tabs';
export {
  agentChannel,
  CacheStore,
  CodeList,
  level2Channels,
  localGateway,
  QuoteSub,
  quoteLine,
  recordLoads,
  StockRealtime,
  sendMsgToNotice,
  systemDict,
  XCServerManager,
} from './market';
export { MsgRemindService } from './msg-remind';
export { pageContext } from './page-context';
export { PluginPart, type PluginPartProps } from './plugin-part';
export { PopupSettingsPanel, type PopupSettingsProps, popupSettingsOf } from './popup-settings';
export { type QueryField, type QueryFormOptions, useQueryForm } from './query-form';
export { mainRestart } from './restart';
export { protectSecrets, SafeInput } from './safe-input';
export { additionsOfForm, additionsOfFormTo, sendChange, sendChangeTo, sendOnce } from './send-change';
export { firmClock, firmToday, serverClock } from './server-clock';
export { SysSettingsModal } from './settings-window';
export { playSound } from './sounds';
export { startTaskWorkers } from './task-workers';
export { userLogs } from './user-logs';
export { openViewPage, type ViewPage } from './view-page';
export { isWatchingQuotes } from './watching-quotes';
export { prefetchWebPages, webTerminal } from './web-terminal';
