import { UnityLoginBroadcastChannelName, UnityLoginBroadcastEvent } from './codes';
import { names } from './names';
import { PreferenceSetting } from './preference-setting';

// What every window knows of the application itself, under one name.

/** What windows and their parts tell each other. Sender and receiver match these texts exactly, mistakes included. */
export const Events = {
  WindowResize: 'WINDOW.RESIZE',
  KeyDown: 'WINDOW.KEYDOWN',
  KeyPress: 'WINDOW.KEYPRESS',
  KeyUp: 'WINDOW.KEYUP',
  ShowTab: 'WINDOW.SHOWTAB',
  MoveTab: 'WINDOW.MOVETAB',
  ShowSettings: 'WINDOW.SHOWSETTINGS',
  ShowSetSkin: 'WINDOW.SHOWSETSKIN',
  ShowSystemSettings: 'WINDOW.SHOWSYSTEMSETTINGS',
  GetSystemTips: 'WINDOW.GETSYSTEMTIPS',
  SetOrder: 'WINDOW.SETORDER',
  ToggleTab: 'WINDOW.TOGGLETAB',
  SHOWHOMEPAGE: 'WINDOW.SHOWHOMEPAGE',
  TogglePluginEdit: 'WINDOW.TOGGLEPLUGINEDIT',
  ShowDownloadCenter: 'WINDOW.SHOWDOWNLOADCENTER',
  SetSkin: 'CONFIG.SETSKIN',
  SetZoom: 'CONFIG.SETZOOM',
  SetLang: 'CONFIG.SETlANG',
  SetWatchQuote: 'CONFIG.SETWATCHQUOTE',
  SetExport: 'CONFIG.SETEXPROT',
  SetPBTradeShortcuts: 'CONFIG.SETPBTRADESHORTCUTS',
  SetPBTradeCheckAssetHold: 'CONFIG.SetPBTradeCheckAssetHold',
  Marquee: 'CONFIG.SETMARQUEE',
  ServerTime: 'CONFIG.SERVERTIME',
  MarketStatus: 'CONFIG.MARKETSTATUS',
  OpenLogin: 'LOGIN.OPENLOGIN',
  Logout: 'LOGIN.LOGOUT',
  OpenTradeLogin: 'LOGIN.OPENTRADELOGIN',
  CloseTradeLogin: 'LOGIN.CLOSETRADELOGIN',
  TradeLogout: 'LOGIN.TRADELOGOUT',
  ChangePass: 'LOGIN.CHANGEPASS',
  InitStat: 'APP.INITSTAT',
  ShowExtraLayer: 'APP.SHOWEXTRALAYER',
  RemoveExtraLayer: 'APP.REMOVEEXTRALAYER',
  NotifyAddMyStock: 'APP.NOTIFYADDMYSTOCK',
  moveInputInTop: 'PBTrade:moveInputInTop',
  skipToSmartTab: 'PBTrade:skipToSmartTab',
  hideOtherTabT0: 'PBTrade:hideOtherTabT0',
  LockTrade: 'LOGIN.LOCKTRADE',
  LockTradeSuccess: 'LOGIN.LOCKTRADE.SUCCESS',
  LockTradeError: 'LOGIN.LOCKTRADE.ERROR',
  LoadInfo: 'LOGIN.LOADINFO',
  ReloadInfo: 'LOGIN.RELOADINFO',
  ShowSystemTips: 'LOGIN.SHOWSYSTEMTIPS',
  showCalendarNotifier: 'LOGIN.SHOWCALENDARNOTIFIER',
  closeCalendarNotifier: 'LOGIN.CLOSECALENDARNOTIFIER',
  PopupSetting: 'LOGIN.POPUPSETTING',
  REQUEST: 'API.REQUEST',
  RenderPluginList: 'RENDER.PLUGIN.LIST',
  RenderTitleBar: 'RENDER.TITLE.BAR',
  ClearPBCache: 'PBTrade.clearPBCache',
  StopWKReadFileOrder: 'PBTrade.StopWKReadFileOrder',
  QueryThirdMenu: 'QUERY.THIRDMENU',
  QuerySecondMenu: 'QUERY.SECONDMENU',
  CustomerCalendarMsg: 'customer.calendar.msg',
  CalendarMsg: 'calendar.msg',
  CalendarMsgComm: 'calendar.msg.comm',
  CalendarEvent: 'calendar.event',
  CalendarEventComm: 'calendar.event.comm',
  LoadingFinished: 'loading.finished',
  CalendarSettingChange: 'calendar.setting.change',
  CalendarMsgSettingChange: 'calendar.msg.setting.change',
  SetBeforeMenuChangeHooks: 'menu.change.hooks',
  ShowBondTipsInfo: 'ShowBondTipsInfo',
  ShowFlowTypeLog: 'ShowFlowTypeLog',
  ShowSummaryInfo: 'ShowSummaryInfo',
  IsStoreWindowSize: 'IsStoreWindowSize',
} as const;
export type AppEvent = (typeof Events)[keyof typeof Events];

const DATA_WRITTEN = 'SqliteDataWriteFinish';

export const AppConstants = {
  APP_CATEGORY: { NORMAL: 'N', BANK: 'B' },
  APP_TYPE: { INVEST: 'I', MANAGER: 'M' },
  /** In pixels. */
  TABBAR_HEIGHT: 80,
  ActionTypes: names('ADD_PLUGIN_TASK', 'REMOVE_PLUGIN_TASK', 'RELOAD_PLUGIN_TASK'),
  ActionSources: names('SERVER_ACTION', 'VIEW_ACTION', 'PLUGIN_ACTION'),
  LoginMode: { NORMAL: 0, CREDIT: 1, NORMAL_AND_CREDIT: 2 },
  /** Credit is 7 here, and 1 in `LoginMode`. */
  AccountTypes: { NORMAL: 0, CREDIT: 7 },
  lightMode: { full: 0, light: 1 },
  stationMode: { manual: '1', auto: '0' },
  MaxNotificationLength: 50,
  /** The storage key of the accounts that the login remembers. */
  REMEMBER_ACCOUNT: 'RidevLogin-RememberAccount',

  Events,
  PreferenceSetting,

  /** Between the login window and the main window. */
  UnityLoginBroadcastChannelName,
  UnityLoginBroadcastEvent,
  SqliteDataWriteFinish: DATA_WRITTEN,
  /** Tells the windows that pushed records of a topic are in the trade-record database. */
  tradeRecordDB: {
    channelName: DATA_WRITTEN,
    type: names('dbUpdate', 'dbRefused'),
    updateTopic: names('order', 'match', 'asset', 'stkhold', 'instr'),
  },
  sqliteDb: { channelName: 'sqliteDbWriteFinish', type: names('single', 'all') },
  /** On it, request connections hand binary frames to the push side. */
  PBResponseSendToPushProccess: 'PBResponseSendToPushProccess',
  ViewNewBondNewRule: 'ViewNewBondNewRule',
  UpdateRepurchaseContractMark: 'UpdateRepurchaseContractMark',
  asyncLatestMsgRemind: 'async.latest.msg.remind',
  mainWinMaskManager: 'mainWin.mask.manager.event',
} as const;
