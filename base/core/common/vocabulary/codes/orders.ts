/*
 * Holds the vocabulary of orders: kinds of operation, states, price modes, quantity limits, flags
 * and the parts of baskets. Kinds made with `names` are their own codes, `as const` objects lead
 * from a name to a code, and numeric enums can be read in both directions. `OpType` is derived
 * from the first table and ties the style table to it. Codes are unique only within their own
 * table, so '1' means something else in nearly each one, and comparing across tables goes wrong
 * unnoticed.
 */
import { byCode } from '../by-code';
import { names } from '../names';
import { list } from './list';

// Orders, their prices, and what baskets are made of.

export const opTypeConst = names(
  'Buy',
  'Sale',
  'Transfer',
  'MarginBuy',
  'MarginSale',
  'SpecialMarginSale',
  'MarginTransfer',
  'ContractBuy',
  'ContractSale',
  'FundOrAssetManagementPurchase',
  'FundOrAssetManagementRedeem',
  'FundOrAssetManagementCall',
  'MultiFundOrAssetManagementPurchase',
  'MultiFundOrAssetManagementRedeem',
  'MultiFundOrAssetManagementCall',
  'RedemptionMerge',
  'RedemptionSplit',
  'BondPledgeIn',
  'BondPledgeOut',
  'BondSellRepo',
  'BondAntiRepo',
);
/**
 * Derived from the table, so a new name there joins the union by itself. `opTypeConstCls` then
 * fails to compile until the new kind has a style.
 */
export type OpType = keyof typeof opTypeConst;

/** The style of an order form's side. */
export const opTypeConstCls: Readonly<Record<OpType, 'buy' | 'sale' | 'transfer'>> = {
  Buy: 'buy',
  Sale: 'sale',
  Transfer: 'transfer',
  MarginBuy: 'buy',
  MarginSale: 'sale',
  SpecialMarginSale: 'sale',
  MarginTransfer: 'transfer',
  ContractBuy: 'buy',
  ContractSale: 'sale',
  FundOrAssetManagementPurchase: 'buy',
  FundOrAssetManagementRedeem: 'sale',
  FundOrAssetManagementCall: 'buy',
  MultiFundOrAssetManagementPurchase: 'buy',
  MultiFundOrAssetManagementRedeem: 'sale',
  MultiFundOrAssetManagementCall: 'buy',
  RedemptionMerge: 'buy',
  RedemptionSplit: 'sale',
  BondPledgeIn: 'sale',
  BondPledgeOut: 'buy',
  BondSellRepo: 'buy',
  BondAntiRepo: 'sale',
};

/**
 * The number sent for an operation, given for six of the `OpType` kinds only. Reading back is not
 * exact: `Transfer` and `MarginTransfer` are both 1, and since the later member overwrites the
 * earlier, `opTypeToopType[1]` is 'MarginTransfer'.
 */
export enum opTypeToopType {
  Buy = 2,
  Sale = 3,
  Transfer = 1,
  MarginBuy = 7,
  MarginSale = 8,
  // biome-ignore lint/suspicious/noDuplicateEnumValues: both kinds are sent as the same number
  MarginTransfer = 1,
}

/**
 * Codes are text of one or two characters, with letters beside digits, so they can't be handled as
 * numbers. Being reported has two codes, '1' and 'B', and a test for it has to take both.
 */
export const order_status_const = {
  notReported: '0',
  reporting: '1',
  completeReported: '2',
  completeReportedWaitForRevoke: '3',
  partsCompleteReportedWaitForRevoke: '4',
  parisRevoke: '5',
  completeRevoke: '6',
  partsComplete: '7',
  complete: '8',
  wasteOrder: '9',
  hasSettled: 'G',
  waitForReported: 'A',
  reporting2: 'B',
  orderReceived: 's1',
  orderExecution: 's2',
  orderCompleteExecution: 's3',
} as const;

/**
 * Matches, cancellations and waste orders share this one table, so a record's type has to be
 * checked before it is counted as a trade. `wasteOrder` is '2' here but '9' in
 * `order_status_const`.
 */
export const match_type_const = {
  match: '0',
  cancelMatch: '1',
  wasteOrder: '2',
  insideCancelOrder: '3',
  cancelWasteOrder: '4',
  confirmMatch: 'P',
  bulkWasteOrder: 'S',
  cancelWasteOrder2: 'R',
  match2: 'M',
  match3: 'U',
  checkOrderMath: 'G',
  tradeWillCancel: 'H',
  tradeCancelConfirm: 'I',
  tradeCancelDone: 'J',
} as const;

/**
 * The same object under a second name, not a copy.
 */
export const MatchStatus = match_type_const;

export const PriceMode = { MARKET_PRICE: '1', LIMIT_PRICE: '2', FOLLOW_PRICE: '3', ANY_PRICE: '4' } as const;

/** Which price a mode takes. Upper case follows the order book, lower case is an exchange's kind of market order. */
export const PriceType = {
  LAST_PRICE: 'M',
  AVG_PRICE: 'N',
  RAISE_LIMIT_PRICE: 'K',
  DOWN_LIMIT_PRICE: 'L',
  RAISE_LIMIT_PRICE_NOT_HIGH: 'Q',
  DOWN_LIMIT_PRICE_NOT_LOW: 'R',
  MATCH_PRICE_ONE: 'A',
  MATCH_PRICE_TWO: 'B',
  MATCH_PRICE_THREE: 'C',
  MATCH_PRICE_FOUR: 'D',
  MATCH_PRICE_FIVE: 'E',
  OWN_PRICE_ONE: 'F',
  OWN_PRICE_TWO: 'G',
  OWN_PRICE_THREE: 'H',
  OWN_PRICE_FOUR: 'I',
  OWN_PRICE_FIVE: 'J',
  OPEN_PRICE: 'O',
  PRE_CLOSE_PRICE: 'P',
  SPECIFY_PRICE: 'Z',
  SUBPIRCETYPE: '9',
  SZA: 'a',
  SZB: 'b',
  SZC: 'c',
  SZD: 'd',
  SZE: 'e',
  SHF: 'f',
  SHG: 'g',
  SHI: 'i',
  SHJ: 'j',
  NT_P: 'p',
  NT_Q: 'q',
  NT_R: 'r',
  NT_S: 's',
  FtPriceTypeCFFX1: 'h',
  PriceTypeDCE: 'k',
  PriceTypeZCE: 'jj',
  PriceTypeBUY1: 'l',
  PriceTypeSALE1: 'sale1',
  PriceTypeOther: 'n',
  GGQQ_LIMITPRICE_FOK: 'k',
  GGQQ_SHA: 'm',
  GGQQ_SHB: 'n',
  GGQQ_SHC: 'o',
} as const;

/**
 * Reverses `PriceMode`: 2 gives 'LIMIT_PRICE', which is again a key of `PriceMode`.
 */
export const price_mode_const = byCode({ 1: 'MARKET_PRICE', 2: 'LIMIT_PRICE', 3: 'FOLLOW_PRICE', 4: 'ANY_PRICE' });
/**
 * The same four codes as `price_mode_const` under other names: 2 is 'SpecifiedPrice' here and
 * 'LIMIT_PRICE' there.
 */
export const price_type_name2 = byCode({
  1: 'MarketPrice',
  2: 'SpecifiedPrice',
  3: 'WithThePlatePrice',
  4: 'AnyPrice',
});
/**
 * Not interchangeable with `offsetType`, though both tell a price from a ratio: a price is '0'
 * here and '2' there, while '1' is the ratio in both.
 */
export const price_diff_type = { Price: '0', Ratio: '1' } as const;
/**
 * The values are those of `PriceType`: 'M' is its `LAST_PRICE`, 'F' its `OWN_PRICE_ONE` and 'A'
 * its `MATCH_PRICE_ONE`.
 */
export const price_hk_type_val = { LastPrice: 'M', Party1Price: 'F', Other1Price: 'A' } as const;
export const price_amend_val = { RATE_CTRL: '1', ABS_PRICE_CTRL: '2' } as const;

/** What an offset to a followed price is. */
export const offsetType = { rate: '1', price: '2' } as const;

/**
 * Counts from 1, so each member is truthy and a plain truth test can tell an error from none.
 */
export enum priceErrorType {
  isZero = 1,
  overRiseAndDown = 2,
  notMinimumTickSize = 3,
}

export const stockAdditionOrderPriceTypes = list('HKpriceMode', 'bondPriceMode', 'priceMode');

/** The largest quantities of one order. */
export const tradeNum = {
  limitPriceMax: 100000,
  marketPriceMax: 50000,
  min: 0,
  normalMax: 1000000,
  fixedMax: 1000000,
  hkMax: 99999999,
  reitsSHMax: 100000000,
  reitsSZMax: 1000000000,
} as const;

/** Reads both ways. */
export enum STIB_TRADE_TYPE {
  /**
   * Zero is falsy, so test for this member by comparison, not by truth.
   */
  bidding = 0,
  fixedPrice = 1,
}

export const STIB_MARKET_PRICE = { MIN: 0, MAX: 10000 } as const;
/**
 * Shares the object of `STIB_MARKET_PRICE`, so a new limit there holds here too.
 */
export const ZCZ_MARKET_PRICE = STIB_MARKET_PRICE;

export enum PLACE_TRADE_TYPE {
  placing = 0,
}

/**
 * `trade_declare` is 0 and falsy, so an unset type and this one look alike in a truth test.
 */
export enum blockTradeEntrustType {
  trade_declare = 0,
  intention_declare = 1,
  pricing_declare = 2,
}

export const BlockTradeCreditFundAuth = '93';
export const entrustBs = { reverseRepo: '0', SellRepo: '1' } as const;

/**
 * The flag says what is left unchecked: '0' checks everything and '3' nothing. As text, '0' is
 * truthy, so compare it with the codes.
 */
export const avlcheckflag = {
  checkAllEnable: '0',
  noCheckEnable: '1',
  noCheckHoldEnable: '2',
  noCheckAllEnable: '3',
} as const;

export const AvailCheckKind = names(
  'checkAsset',
  'checkHold',
  'checkCrdtAsset',
  'checkCrdtHold',
  'checkAssureAsset',
  'checkAssureHold',
);

/**
 * The same 'M' as `PriceType.LAST_PRICE`.
 */
export const LatestPriceCode = { M: 'M' } as const;

/**
 * Case counts in these flags: '0B' is in capitals, '0n' and '0p' are not. Changing the case of a
 * record's flag before looking it up would lose matches.
 */
export const bsflagSt = list('01', '02', '0B', '0S', '0D', '0n', '0p', '0Q', '0R', '31', '32', '33', '34', '3B', '3S');
export const bsflagFt = list('1U', '1V', '1W', '1X');
export const bsflagOp = list('7A', '7B', '7C', '7D');
export const bsFlagHKSell = list('0a');
export const bsFlagMargin = list('4B', '4S', '4Z', '5B', '5S', '5Z', '6B', '6S', '6Z');
export const bsFlagT0 = list('T0');

/** Stands for a column whose rows differ. */
export const common_val = '9999';

export const common_buy = '4444';
export const common_sale = '5555';

export const right_type_val = { QUANTITY_MODE: '1', RIGHT_MODE: '2', AMT_MODE: '3' } as const;

export const BasketTypeOptions = [
  { label: '数量篮子', value: '1' },
  { label: '权重篮子', value: '2' },
  { label: '金额篮子', value: '3' },
] as const;

/** What a basket order is made from. */
export const indexType = { index: '0', basket: '1', etf: '2', position: '' } as const;

/**
 * From '3' on the codes come in pairs, retrieve and then must: '3' and '4', '5' and '6', '7' and
 * '8'. Cash being compulsory is thus spread over '2', '4', '6' and '8', and a test for '2' alone
 * misses the rest.
 */
export const replaceflagConst = {
  BanCashRepl: '0',
  AllowCashRepl: '1',
  MustCashRepl: '2',
  SZRetrieveCashRepl: '3',
  SZMustCashRepl: '4',
  USZSHRetrieveCashRepl: '5',
  USZSHMustCashRepl: '6',
  HKMRetrieveCashRepl: '7',
  HKMMustCashRepl: '8',
} as const;

export const ChannelTypeCn = byCode({ 1: '现金', 2: '实物' });
