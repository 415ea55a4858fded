import { Constants } from '../vocabulary/constants';
import { Exchange } from '../vocabulary/enums';

// Numbers and names by which the quote services know exchanges, requests, periods, boards and sort fields. A list is
// read by its positions.

export const HQ_FUN_TYPE_MAP = { KX: 1, FS: 2, BK: 4, FB: 5, DM: 6, SS: 8, ZX: 9, ST: 10, ZJ: 11 } as const;
export const FLAG = { req: 0, res: 1, pub: 2 } as const;
export const TSScene = { ONE_DAY: 0, FIVE_DAY: 1 } as const;

export const KLINE_PERIOD_TYPE = [
  'unknown',
  'min1',
  'min5',
  'min10',
  'min15',
  'min30',
  'min60',
  'daily',
  'weekly',
  'monthly',
  'quarterly',
  'semesterly',
  'yearly',
] as const;

export const KLineType = {
  KX_UNKNOWN: 0,
  KT_MIN1: 1,
  KT_MIN5: 2,
  KT_MIN10: 3,
  KT_MIN15: 4,
  KT_MIN30: 5,
  KT_MIN60: 6,
  KT_DAY: 7,
  KT_WEEK: 8,
  KT_MONTH: 9,
  KT_MNT3: 10,
  KT_MNT6: 11,
  KT_MNT12: 12,
} as const;

export const BOARD_TYPE = [
  'BK_UNKNOWN',
  'BK_A',
  'BK_B',
  'BK_SZ_A',
  'BK_SH_A',
  'BK_SZ_B',
  'BK_SH_B',
  'BK_FUND',
  'BK_WARRANT',
  'BK_INDEX',
  'BK_BOND',
  'BK_GROWTH',
  'BK_SMALL',
  'BK_THIRD',
  'BK_GGT',
  'BK_SECTOR',
  'BK_REGION',
  'BK_CONCEPT',
  'BK_SZGT',
] as const;

export const SORT_TYPE = [
  'PX_NONE',
  'PX_CHANGE_PCT',
  'PX_NOW',
  'PX_PCLOSE',
  'PX_VOLUME',
  'PX_AMOUNT',
  'PX_OPEN',
  'PX_HIGH',
  'PX_LOW',
  'PX_CODE',
  'PX_TURNOVER',
  'PX_PE',
  'PX_CHANGE',
] as const;

/** Futures exchanges whose quotes can be subscribed to as a whole. */
export const FuturesMarket = ['F', 'D', 'H', 'Z'] as const;
export const FuturesQuoteSubTopic = Constants.FuturesQuoteSubTopic;
export const FuturesBasisSubTopic = {
  F: 'quote.basis.mkt.F',
  D: 'quote.basis.mkt.D',
  H: 'quote.basis.mkt.H',
  Z: 'quote.basis.mkt.Z',
} as const;

const exchanges: Readonly<Record<string, number>> = {
  sz: Exchange.SZSE,
  ggt: Exchange.SHGT,
  szgt: Exchange.SZGT,
  sect: Exchange.SECT,
  hkex: Exchange.HKEX,
  NT: Exchange.NEEQ,
};

export function transMarket(code: string, otherwise: number = Exchange.SSE): number {
  return exchanges[code] ?? otherwise;
}

const markets: Readonly<Record<number, string>> = {
  [Exchange.SSE]: 'sh',
  [Exchange.SZSE]: 'sz',
  [Exchange.SZEOPT]: 'sz',
  [Exchange.SHGT]: 'ggt',
  [Exchange.SSEOPT]: 'ggt',
  [Exchange.SZGT]: 'szgt',
  [Exchange.SECT]: 'sect',
};

/** Shanghai's options are kept under "ggt" by the quote services. */
export function transExchange(exchange: number, otherwise = 'sh'): string {
  return markets[exchange] ?? otherwise;
}

/**
 * The name by which a security of an exchange is asked for (`transMarket`), or '' where there is none. `transExchange` takes
 * all that it doesn't know for Shanghai, Beijing too, and gives options the names of markets that don't have them.
 */
export function quotedMarketOf(exchange: number): string {
  const named = Object.entries(exchanges).find(([, one]) => one === exchange);
  return named?.[0] ?? (exchange === Exchange.SSE ? 'sh' : '');
}
