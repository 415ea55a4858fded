/*
 * Holds the code tables for markets, exchanges, trading hours and kinds of security. Plain `as
 * const` objects lead from a name to a code and keep each value as a literal type, while the
 * tables given to `byCode` are keyed by the code itself. One market has different codes in
 * different tables: `sz` is '0' in `marketType` but '2' in `marketTypeForHS`. A code therefore has
 * to be read with the table it was written by.
 */
import { byCode } from '../by-code';
import { list } from './list';

// Markets, exchanges and the kinds of security.

export const marketType = {
  sz: '0',
  sh: '1',
  ggt: '8',
  szgt: 'G',
  DCE: 'D',
  CFFX: 'F',
  SHFE: 'H',
  ZCE: 'Z',
  INE: 'I',
  NT: '9',
  /** Funds over the counter. */
  CW: 'W',
  LJS: 'K',
  GFEX: 'Y',
} as const;

/** The exchange type by which the counters know the same markets. */
export const marketTypeForHS = {
  sz: '2',
  sh: '1',
  ggt: 'G',
  szgt: 'S',
  DCE: 'D',
  CFFX: 'F',
  SHFE: 'H',
  ZCE: 'Z',
  INE: 'I',
  NT: '9',
  CW: 'W',
  LJS: 'K',
  GFEX: 'Y',
} as const satisfies Record<keyof typeof marketType, string>;

/**
 * The key is `cw` here but `CW` in `marketType`, so a key of one table can't be used blindly on
 * the other.
 */
export const marketToOutMarket = { sz: '0', sh: '1', ggt: '8', szgt: 'G', NT: '9', cw: 'W' } as const;
/**
 * Reverses `marketToOutMarket` entry for entry, so a market added to one belongs in the other too.
 */
export const outMarketToMarket = byCode({ 0: 'sz', 1: 'sh', 8: 'ggt', G: 'szgt', 9: 'NT', W: 'cw' });
/**
 * Several exchanges share a market, so this can't be reversed: 105 and 909 both give '0', 101 and
 * 908 both give '1'.
 */
export const ExchangeToMarket = byCode({ 105: '0', 909: '0', 101: '1', 908: '1', 901: '8', 902: 'G', 111: '9' });
/**
 * Narrower than `marketType`: 'W', 'I', 'K' and 'Y' are not in it.
 */
export const market = list('0', '1', '8', '9', 'G', 'F', 'H', 'Z', 'D');
/**
 * Shanghai's '1' reads `SS` here, not the `sh` of `marketType`.
 */
export const marketCode = byCode({ 0: 'SZ', 1: 'SS', 8: 'GG', G: 'SG', 9: 'NT', W: 'CW' });

/** The reverse, in which `GG` is a number. */
export const marketCodeCn = { SZ: '0', SS: '1', GG: 8, SG: 'G', NT: '9', CW: 'W' } as const;

/**
 * The morning hour has no leading zero, so these can't be compared as text: '9:30:00' sorts after
 * '13:00:00'.
 */
export const market_opening_time = {
  am: { open: '9:30:00', close: '11:30:00' },
  pm: { open: '13:00:00', close: '15:00:00' },
} as const;

/** Kinds of security. Bonds are the letters of "1278ABChijkepqr", ETFs those of "EFI", LOFs those of "45L". */
export const stkType_const = {
  gp: '0',
  jj: '3',
  lof: '4',
  etf: 'E',
  zqetf: 'F',
  hjetf: 'I',
  reits: 'R',
  cwlc: 'W',
  cdr: 'D',
  zyhg: 'G',
  zhzq: 'Z',
  zqzg: 'g',
  gkyxg: 'Y',
  fgkyxg: 'y',
  xtjh: 'X',
  ggrgoqq: 'c',
  ggrguqq: 'u',
} as const;

export const subStkType_const = { DXKZZ: 'TCB' } as const;
/**
 * Numbered apart from `stkType_const`: `lof` is '2' here and '4' there.
 */
export const stkTypeCn = { gpA: '0', hk: '1', lof: '2', ft: '3' } as const;
export const HK_STKTYPE = { EQTY: '01', TRST: '05' } as const;
export const StockBlock = { STI: '1' } as const;
export const StockStatus = { firstDay: '1' } as const;
/**
 * The flag tells whether trading is stopped, so 'F' is the normal state and 'T' the stopped one.
 */
export const stock_info_stopFlag = { normal: 'F', stop: 'T', recoverable: 'M', unrecoverable: 'N' } as const;
export const limitPriceFlag = { WXZ: '0', ZDFD: '1', DWFD: '2', ADDRBB: '3', QZXJ: '4' } as const;
export const ETF_TYPE = { BSC: '1', KJ: '2', KSC: '3', HBETF: '4', HJETF: '5', SWZQETF: '6', XJZQETF: '7' } as const;
export const StockTradeType = { ZCJY: '0', JK: '1', ETFSS: 'C' } as const;
export const StockOptionDirection = { call: 'C', put: 'P' } as const;
export const StockOptionHoldDirection = { right: '0', duty: '1', cover: '2' } as const;

export const STOCK_PROPERTY_LIST = [
  { label: '无限售流通股', value: '00' },
  { label: '首发后限售股', value: '01' },
] as const;

/**
 * The keys are quoted to keep their leading zero. They are the codes of `STOCK_PROPERTY_LIST`
 * under other words.
 */
export const SharesClass = byCode({ '00': '非受限股份', '01': '受限股份' });
export const quoteSource = { normal: '1', lv2: '2', lv2Plus: '3' } as const;
