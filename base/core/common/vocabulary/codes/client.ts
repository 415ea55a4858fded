/*
 * Holds the fixed texts and numbers by which parts of the terminal find and address each other:
 * plugin and store names, cache keys, login events and subscription topics. Sender and receiver
 * have to use the same value, so changing one here affects both sides of an exchange as well as
 * anything already stored under it. The rest are codes for subscriptions, signing agreements,
 * security policies and log records. Subscription filters are bits that combine into one number,
 * whereas the other codes stand alone.
 */
import { byCode } from '../by-code';
import { names } from '../names';

// The terminal itself: its plugins and stores, what it subscribes to, signs and logs.

export const PluginId = 'PBTrade';
export const TradeIntention = 'TradeIntention';
export const StrategyPluginId = 'Strategy';
export const AlgoStrategyPluginId = 'AlgoStrategy';
export const SmartPluginId = 'SmartInfo';
export const QXQUANTId = 'QXQUANT';
export const QXRESEARCHId = 'QXRESEARCH';
export const DataQueryId = 'DataQuery';
export const VeltaPluginId = 'Velta';
export const OTCPluginId = 'OTC';
export const T0Trade = 'T0Trade';
/**
 * The value differs from the name, so a search for the plugin by its text has to look for LEVEL2.
 */
export const QUOTEId = 'LEVEL2';
export const TradingBoxPluginId = 'TRADINGBOX';
export const Operation = 'Operation';
/**
 * Differs from the value of TradingBoxPluginId in case alone; as keys, "TradingBox" and
 * "TRADINGBOX" are two separate things.
 */
export const TradingBox = 'TradingBox';
export const News = 'News';
export const ExportsConfigSettingId = 'ExportsConfigSetting';
export const PopupPanelId = 'PopupPanel';
export const LayoutSettingId = 'LayoutSetting';
export const SkinSettingId = 'SkinSetting';
export const PBCacheStore = 'PBCacheStore';
export const checkFundAutoExportParam = 'checkFundAutoExportParam';
export const checkFundacctActiveParam = 'checkFundacctActiveParam';
export const Params = 'Params';
export const ParamsStore = 'ParamsStore';
export const ParamsGetPermission = 'ParamsGetPermission';
export const StockCodeInput = 'StockCodeInput';
export const ClientVersion = 'ClientVersion';
export const STORE = 'STORE';

export const UnityLoginBroadcastChannelName = 'unityLoginChannel';

/**
 * The event names that travel on a broadcast channel. Windows on such a channel run separately, so
 * a name that one of them does not know is simply not handled there, without an error at the
 * sender.
 */
export const UnityLoginBroadcastEvent = names(
  'LoginReady',
  'DoLogin',
  'LoginProgress',
  'LoginError',
  'CheckUpdateTips',
  'LoadingFinished',
  'SetUpdateInfo',
  'RestartApp',
  'Quit',
  'MultiLogin',
  'LoginInfoMsg',
  'PreLoginCheck',
  'ChangePasswd',
  'DoChangePwd',
  'ChangePwdFail',
  'ChangePwdSuccess',
  'SetRegistering',
  'StationConnectionCheck',
);

/**
 * Most keys carry the prefix publicCacheName_, but InstrChangeCache does not. Take a key from this
 * table instead of building it from the member's name, or that one entry will be missed.
 */
export const publicCacheName = {
  autoAddOrder: 'publicCacheName_autoAddOrder',
  autoAddOrderHis: 'publicCacheName_autoAddOrderHis',
  stopAutoAddOrder: 'publicCacheName_stopAutoAddOrder',
  cancelAutoAddOrder: 'publicCacheName_cancelAutoAddOrder',
  mInstrMonitor: 'publicCacheName_mInstrMonitor',
  hedgeAddOrder: 'publicCacheName_hedgeAddOrder',
  hedgeAddOrderInvalid: 'publicCacheName_hedgeAddOrderInvalid',
  hedgeSplitOrder: 'publicCacheName_hedgeSplitOrder',
  hedgeAbnormalEnd: 'publicCacheName_hedgeAbnormalEnd',
  hedgeAutoExec: 'publicCacheName_hedgeAutoExec',
  autoAddOrderMapMain: 'publicCacheName_autoAddOrderMapMain',
  InstrChangeCache: 'InstrChangeCache',
} as const;

/**
 * The mini topics are separate texts with a prefix, not options of the full ones: "mini.order"
 * does not equal "order", so a handler for one does not get the other by an exact match.
 */
export const DataType = {
  match: 'match',
  order: 'order',
  instr: 'instr',
  stkhold: 'stkhold',
  asset: 'asset',
  miniMatch: 'mini.match',
  miniOrder: 'mini.order',
  miniAlgo: 'mini.algo',
  miniStkhold: 'mini.stkhold',
  miniAsset: 'mini.asset',
  miniCreditContract: 'mini.credit.contract',
} as const;

export const PublicCreditCash = 'info.credit.cash.public';
export const ETFIopv = 'quote.etf.iopv';
export const SmartInfo = 'smartinfo';
/**
 * Also the beginning of StrategyInfoDIVNotice, "strategy.info.div.notice", so a comparison by
 * prefix would take both topics; compare the whole text.
 */
export const StrategyInfo = 'strategy.info';
export const CheckConnectorSub = 'connector.sub.status';
export const StrategyInfoDIVNotice = 'strategy.info.div.notice';
export const StrategyTimerInfo = 'timer_strategy.info.order.notice';
export const RiskInfoNotice = 'risk.info.notice';
export const Advice = 'advice';

/** Bits of a subscription, to be added. */
export const PushFilterBit = {
  FILTER_ORDER: 1,
  FILTER_MATCH: 2,
  FILTER_STOCKHOLD: 4,
  FILTER_XYHG_BB_CONTRACT: 64,
  FILTER_QQ_LIMITHOLD: 128,
  FILTER_CREDIT_CONTRACT_AND_CASH_PRIVATE: 67108864,
  FILTER_BB_CONTRACT: 1073741824,
  FILTER_ORDER_AND_MATCH: 3,
  FILTER_ORDER_AND_MATCH_AND_CONTRACT: 1073741827,
} as const;
/**
 * The same object as PushFilterBit. Each single bit may be added once: order 1 and match 2 make 3,
 * and the contract bit 1073741824 brings that to 1073741827. Adding order again to 3 gives 4,
 * which is FILTER_STOCKHOLD, so join filters that may overlap with a bitwise OR. The largest bit
 * still fits the signed 32 bits that JavaScript uses for that.
 */
export const SYNC_ACCT_DATAFILTER = PushFilterBit;

/**
 * The numbers have gaps and do not follow the order of the lines, as autoLogin "1009" stands after
 * the fund agreements. A position in the table therefore says nothing about the code.
 */
export const signAgreement = {
  autoOrder: '1001',
  conditionOrder: '1002',
  qxAlgo: '1003',
  reverseRepo: '1004',
  fundOpenAccount: '1005',
  fundEsSign: '1006',
  strategyTrade: '1007',
  newAddRisk: '1008',
  bTradeBuyLimit: '1011',
  bTradeBuyUnLimit: '1012',
  bTradeBidBuyUnLimit: '1013',
  bTradeSaleLimit: '1014',
  bTradeSaleUnLimit: '1015',
  bTradeBidSaleUnLimit: '1016',
  lofPurchase: '1021',
  lofRedemption: '1022',
  specificBondBuy: '1031',
  specificBondSale: '1032',
  fundManageTrade: '1040',
  fundManageReserveTrade: '1041',
  fundManagePrivate: '1042',
  fundManageOTC: '1043',
  autoLogin: '1009',
  reitsRisk: '1033',
  accountAssetStament: '1087',
} as const;

/** Who signs. Reads both ways. */
export enum sign_main_type {
  /**
   * The number is what a request holds, and the enum also gives the name back: sign_main_type[50]
   * is "custid". The numbering does not start at zero, so an index counted from zero finds
   * nothing.
   */
  userid = 48,
  projectid = 49,
  custid = 50,
  fundacct = 51,
  any = 52,
}

/** What a signing request does. Reads both ways. */
export enum oper_type {
  /**
   * No operation is zero, so an empty value that became 0 matches none of them.
   */
  queryStatus = 1,
  queryText = 2,
  sign = 3,
  openAcounnt = 4,
  eSign = 5,
}

/**
 * Three states, all truthy texts. Testing for "not nosign" would let expired through as if it were
 * signed, so compare with sign itself.
 */
export const agree_stat = { sign: '1', nosign: '2', expired: '3' } as const;

/**
 * Querying and managing are separate numbers, and monitors have two ways of managing, by 4 and by
 * 5. Adding one to a query number is therefore no general rule for finding its counterpart.
 */
export enum securityManagerBusitype {
  queryPolicy = 1,
  managePolicy = 2,
  queryMonitor = 3,
  manageMonitorByMac = 4,
  manageMonitorByType = 5,
  queryBlacklist = 6,
  manageBlacklist = 7,
  reportWarnMsg = 8,
  reportSessionInfo = 9,
}

export const ActionType = { Query: 'Q', Add: 'A', Update: 'U', Delete: 'D' } as const;
/**
 * Shares the letters of ActionType, where the "U" of modify is called Update. There is no letter
 * for a query here.
 */
export const func_opType = { add: 'A', modify: 'U', delete: 'D' } as const;
export const msg_tab_type = { tab_ctrl: '0', tab_qry: '1' } as const;
/**
 * A number, not a text code, and a different scale from the levels in ERROR_LEVELS, which holds
 * 120 and 220.
 */
export const errlevel = { foValid: 200, others: 999 } as const;

/** What went wrong with a local listening socket, by the error's name and by its number. */
export const WsErrMsg = byCode({
  EADDRNOTAVAIL: '地址不可用，请检查配置',
  '-4090': '地址不可用，请检查配置',
  EADDRINUSE: '端口号被占用，请检查配置',
  '-4091': '端口号被占用，请检查配置',
});

/** The trace types of log records that go to the database. Two of them share "9". */
export const obLogType = {
  HEDGE_ORDER_TRACE: '0',
  SYSTEM_ERROR_TRACE: '1',
  FO_ORDER_TRACE: '3',
  LEVEL2_TRADER_TRACE: '9',
  AUTO_EXEC_PROCESS: '4',
  CLIENT_UPDARE_ERROR: '5',
  MSG_FILL_UP: '6',
  RELOAD_MSG: '7',
  START_AUTOFO_WKEXPORT: '8',
  SECURITIESLENDING: '9',
  FAST_TRADE_DELAY_CALC: '10',
  WEB_STATION_CHECK: '12',
  FAST_TRADE_DELAY_TIMEOUT_CALC: '110',
  FAST_TRADE_ORDER_DELAY_CALC: '120',
  FAST_TRADE_ALL_ORDER_DELAY_CALC: '121',
  FAST_TRADE_ALL_CANCEL_ORDER_DELAY_CALC: '122',
  FAST_TRADE_ORDER_DELAY_TIMEOUT_CALC: '130',
  FAST_TRADE_ALL_ORDER_DELAY_TIMEOUT_CALC: '131',
  FAST_TRADE__ALL_CANCEL_ORDER_DELAY_TIMEOUT_CALC: '132',
  SYS_INFO: '100',
  MARGIN_CONTRACT_EXTEND: '101',
  CONDITION_IMPORT_TRACE: '140',
  AUTO_APPROVE: '150',
  AUTO_EXECUTE: '160',
  STATION_CONNECTION_CHECK: '170',
  FILE_ORDER_TRADE_MODE: '180',
  API_CALL_TIMEOUT: '190',
} as const;

export const MAX_QUERY_OB_LOG_NUM = 500;
export const MAX_ERROR_INFO_LENGTH = 4000;
export const InstallFlag = { free: '0', install: '1' } as const;
export const UpdateKind = names('content', 'app');
