import type { TradeRow } from '../../core/common/trade/row';

// What the window of ETF arbitrage and the trading window tell each other. The first never sends an order: it says what its user
// wants, and the trading window confirms and sends it.

/** What the arbitrage window asks for, by topic. */
export const etfRequests = {
  pbCacheStore: 'callPBCacheEvent',
  doTrade: 'doTrade',
  saleStkhold: 'saleStkhold',
  makeUpToTargetqty: 'makeUpToTargetqty',
  queryBasketInfo: 'queryBasketInfo',
  onWorkflowChange: 'workflowChange',
  operateInstr: 'operateInstr',
  subscribeStock: 'subscribeStock',
  ubSubscribeStock: 'unSubscribeStock',
  subscribeMenu: 'subscribeMenu',
  unsubscribeMenu: 'unsubscribeMenu',
  getPaginationConfig: 'getPaginationConfig',
  getPrefStore: 'getPrefStore',
  savePrefStore: 'savePrefStore',
  tradeQueryOrSaveClientSetting: 'queryOrSaveClientSetting',
} as const;

/** What the trading window tells by itself. */
export const etfEvents = [
  'ETFDoOrderError',
  'ETFDoOrderCallBack',
  'CacheStockChange',
  'NoticeChange',
  'WorkflowChange',
  'PaginationConfig',
  'CacheAssetInfoChange',
  'ETFIOPVChange',
  'RECONNECTED',
  // whether what the firm pushes comes: one of `RecordsState`
  'RecordsStateChange',
  // worked out by the firm for its whole organisation
  'ETFArbitrageProfitChange',
  'TradeMessageClick',
  // the user wants no such question any more, or wants it again: `SilencedQuestion`
  'ETFArbitrage_onNoLongerRemindChange',
] as const;
export type EtfEvent = (typeof etfEvents)[number];

export interface SilencedQuestion {
  /** `opTypeConst` of the orders that it asked about. */
  readonly opType: string;
  readonly noLongerRemind: boolean;
}

interface Pressed {
  /** When, by this machine's clock: what waits for the trading window for long isn't meant any more. */
  readonly pressedAt?: number;
}

/** One security for one account, as `doTrade` has it. */
export interface EtfOrder extends TradeRow, Pressed {
  readonly projectid: string | number;
  readonly market: string;
  readonly stkcode: string;
  readonly bsflag: string;
  /** Texts, as they were typed. */
  readonly price: string;
  readonly num: string;
  /** The ETF whose panel was in front, and the number of the profit that was shown for it. */
  readonly etfcode: string;
  readonly profit_sno: string;
}

/** A constituent of a basket that is bought or sold, priced as it was shown. */
export interface EtfBasketRow extends TradeRow {
  readonly market: string;
  readonly stkcode: string;
  readonly qty: number;
  readonly price: number;
}

/** All constituents of so many creation units (`makeUpToTargetqty` buys them, `saleStkhold` sells them), or the ETF itself. */
export interface EtfBasketOrder extends TradeRow, Pressed {
  readonly projectid: string | number;
  readonly side: 'buy' | 'sell';
  /** "etf" creates or redeems the ETF. */
  readonly kind: 'basket' | 'etf';
  readonly market: string;
  readonly ofcode: string;
  readonly etfcode: string;
  readonly profit_sno: string;
  /** In creation units. */
  readonly count: string;
  /** `rows` go by what the account has: only what it lacks is bought, only what is free is sold. */
  readonly isByHoldings?: boolean;
  readonly rows: readonly EtfBasketRow[];
}

/** What can be done with instructions that are there, as users call it. */
export const instrOperations = { cancelInstr: '撤单', addInstr: '追单', issueOrders: '补单' } as const;

export interface InstrOperation extends TradeRow, Pressed {
  readonly operation: keyof typeof instrOperations;
  readonly dataList: readonly TradeRow[];
  readonly noLongerRemind?: unknown;
}
