import { PB_LBM } from './function-ids';
import { names } from './names';

// Small code tables of the trade. Names and codes keep their spelling, mistakes included: records, files and the back
// end hold them.

/** The main settings store of the terminal. */
export const MAIN_CONFIG_NAME = 'main.config-5.0';

export const CenterName = names('northCentre', 'southCentre');
export type CenterName = keyof typeof CenterName;

export const AdminAccount = { id: '8888' } as const;

// Exchanges

/** Reads both ways. */
export enum Exchange {
  SSE = 101,
  SZSE = 105,
  NEEQ = 111,
  HKEX = 161,
  SHEMTC = 159,
  QLETC = 160,
  SGX = 201,
  NASDAQ = 302,
  NYSE = 303,
  QXSECT = 700,
  GIDS = 809,
  SHGT = 901,
  SZGT = 902,
  SECT = 903,
  HKSECT = 905,
  USSECT = 907,
  SSEOPT = 908,
  SZEOPT = 909,
  // biome-ignore lint/suspicious/noDuplicateEnumValues: the later name is the one that 111 reads back as
  NEEQSECT = 111,
  SZB2H = 920,
}

/** The quote client's own numbers: NEEQ sectors are 910 here. Not to be mixed with `Exchange`. */
export enum QuoteExchange {
  SSE = 101,
  SZSE = 105,
  NEEQ = 111,
  SHEMTC = 159,
  QLETC = 160,
  HKEX = 161,
  SGX = 201,
  NASDAQ = 302,
  NYSE = 303,
  QXSECT = 700,
  GIDS = 809,
  SHGT = 901,
  SZGT = 902,
  SECT = 903,
  HKSECT = 905,
  USSECT = 907,
  SSEOPT = 908,
  SZSEOPT = 909,
  NEEQSECT = 910,
  SZB2H = 920,
}

export const boardCode = {
  ...names(
    'sz1',
    'sz3',
    'sz4',
    'sz5',
    'sz6',
    'sz8',
    'sz9',
    'sz10',
    'sz11',
    'sz12',
    'sz13',
    'sz14',
    'sz15',
    'sz16',
    'sz17',
    'sz18',
    'sz19',
    'sz20',
    'sz21',
    'sz22',
    'sz23',
    'sz24',
    'sz25',
    'sz26',
    'sz28',
    'sz29',
    'sz30',
    'sz33',
    'sz34',
    'sz35',
    'sz36',
    'sz37',
    'sz38',
    'sz39',
    'sz40',
    'gz1',
    'bz1',
    'sh0',
    'sh1',
    'sh2',
    'sh3',
    'sh4',
    'sh5',
    'sh6',
    'sh8',
    'sh9',
    'sh10',
    'sh11',
    'sh12',
    'sh16',
  ),
  szgsz7sz: 'sz7',
} as const;

export const PlatForm = {
  zhjrff: '综合金融服务平台',
  jzjj: '集中竞价平台',
  shgdsy: '上海固定收益平台',
  szgu: '深圳固收收益平台',
} as const;

// Accounts and counters

/** The function that gives an account's largest possible order, by the letter of its counter. */
export const amountQueryByPlatform = {
  m: PB_LBM.QUERY_AMOUNT_FROM_UF20,
  r: PB_LBM.QUERY_AMOUNT_FROM_UFT,
  s: PB_LBM.QUERY_AMOUNT_FROM_UF20JG,
  a: PB_LBM.QUERY_AMOUNT_FROM_UF20,
  o: PB_LBM.QUERY_AMOUNT_FROM_UF20,
} as const;

/** The same by way of the open platform, which has no variant for "a". */
export const amountQueryByPlatformObop = {
  m: PB_LBM.QUERY_AMOUNT_FROM_UF20_OBOP,
  r: PB_LBM.QUERY_AMOUNT_FROM_UFT_OBOP,
  s: PB_LBM.QUERY_AMOUNT_FROM_UF20JG_OBOP,
  a: PB_LBM.QUERY_AMOUNT_FROM_UF20,
  o: PB_LBM.QUERY_AMOUNT_FROM_UF20_OBOP,
} as const;

export const StkHolderMainFlag = {
  main: '0',
  other: '1',
} as const;

export const AgreementID = {
  ZZYJXY: '1076',
} as const;

export const KCBGrowthLabel = {
  growth1: '1',
  growth: '2',
} as const;

// Instructions, orders and prices

export const InstrCompleteStatus = {
  UnfinishedAndPendingOrder: '0',
  UnfinishedNoPendingOrder: '1',
  FinishedAndMatched: '2',
  FinishedAndRevoked: '3',
} as const;

export const InstrCancelSource = {
  termianl: '1',
  inside: '2',
  autoTask: '3',
} as const;

export const orderActionKind = {
  cancel: 'cancel',
} as const;

export const changeDirection = {
  no: '0',
  up: '1',
  down: '2',
} as const;

export const lastPriceKey = {
  last: 'LAST',
} as const;

export const limitUpSide = {
  buy: 'TPAMT',
  sell: 'TPDOWN',
} as const;

/** Reads both ways. */
export enum LimitUpFormulaType {
  TPAMT = 20052,
  TPQTY = 20054,
  TPPRC = 20055,
}

export const ConditionOffsetType = {
  num: '2',
  rate: '1',
} as const;

export const AlgoStrategyType = {
  passive: 'A',
  active: 'B',
  T0: 'C',
  customize: 'D',
} as const;

export const AlgoFeeFlag = {
  fee: '1',
  free: '0',
} as const;

export const RepurchaseContractType = {
  new_contract: '0',
  survival: '1',
} as const;

/** What the two columns of order times mean. */
export const OrderTimeExplain = {
  OBL: '终端收到用户发起委托，系统后台委托处理完成的时间',
  GT: '柜台接收终端的委托请求，委托处理完成的时间',
} as const;

// Funds

/** Business flags, several of them with commas between. "**" is every flag. */
export const fundBusinessFlags = {
  RG: '05,07,08',
  SG: '03',
  SH: '04',
  ZH: '0k',
  FH: '20',
  QT: '**',
} as const;

export const fundAssetKind = {
  HB: 'A',
  ZQ: 'B',
  GP: 'C',
  HH: 'D',
  QT: 'G',
} as const;

/** Reinvest, or take the cash. */
export const dividendChoice = {
  HLZT: '0',
  XJFH: '1',
} as const;

export const otcMarker = {
  OTC: 'OTC',
} as const;

export const ETFSpecial = {
  REDEMPTION_CASH: '159900',
} as const;

// Records, screens and views

/** The kinds of record in the trade cache. */
export const tradeRecord = names('instr', 'order', 'match', 'stkhold', 'multit0stkhold', 'algotask');

export const tradeCategory = names(
  'stock',
  'futures',
  'blockAndFixed',
  'block',
  'fixed',
  'repurchase',
  'stockReport',
  'transferBank',
  'fund',
  'option',
);

export const stockAndOption = names('stock', 'option');
export const stockFuturesFundOption = names('stock', 'futures', 'fund', 'option');

export const flowQueryKind = names(
  'stock_bond',
  'stock_fund',
  'new_stock_bond',
  'funds_flow',
  'delivery_flow',
  'out_delivery_flow',
);

export const contractBusiness = names(
  'instr_contract',
  'special_contract',
  'plege_buy_back',
  'sh_repurchase',
  'sz_repurchase',
);

/** The tabs of the ETF arbitrage screen. */
export const ETF_ARBITRAGE = {
  ETFLIST: 'etflist',
  ...names('InstrQry', 'OrderQry', 'MatchQry', 'HoldQry', 'MsgQry'),
} as const;

export const fileModeType = names('normalMode', 'miniMode', 'speedMode', 'speedModeTwo', 'singleFileMode');

/** The names of custom analytics events. */
export const SensorsCustomEvent = names(
  'LOGINTAKETIME',
  'LOGINLOADDATA',
  'SECURITYlENDING_BATCH_EXTEND',
  'LOGINSTREAMTAKETIME',
  'SECURITYlENDING_BATCH_APPLY',
  'FASTTRADE_SHORTCUT_E',
  'T0TRADE_SHORTCUT_E',
  'GRIDTRAING_ORDER',
  'T0MULTI_TRADE_ORDER',
  'T0STRATEGY_TRADE_ORDER',
  'T0STRATEGY_ALGO_ORDER',
  'FILE_EXPORT_DATA_ABNORMAL_REPORT',
  'TRADE_RECORD_MERGE',
  'FILE_ORDER_START_SCAN_REPORT',
  'LOGINHELPER_GETENC_ERROR',
  'BROWSER_VIEW',
  'SQLITE',
  'LOAD_BASE_INFO',
  'MONITOR_STOCK_RISK',
  'WEB_IFRAME_CONTAINER',
  'RESOURCE_MONITOR',
  'LOAD_BASE_INFO_FILE_VALID',
  'LOAD_BASE_INFO_FILE_STATUS',
);

// Names under which other parts of the terminal know the same tables

export {
  AlgoFeeFlag as FeeFlag,
  amountQueryByPlatform as FUNCID,
  boardCode as BoardCode,
  changeDirection as PriceTrendFlag,
  dividendChoice as DividendModeCode,
  ETFSpecial as RedemptionCashCode,
  fundAssetKind as FundKindCode,
  fundBusinessFlags as FundBusinessCode,
  KCBGrowthLabel as GrowthBoard,
  LimitUpFormulaType as ConditionFieldId,
  lastPriceKey as RiseFallType,
  limitUpSide as TPAMTType,
  OrderTimeExplain as DelayMeasureCaption,
  orderActionKind as CancelAction,
  otcMarker as OTCPluginCode,
  RepurchaseContractType as ContractLife,
  StkHolderMainFlag as MainFlag,
  tradeRecord as TradeDataKind,
};
