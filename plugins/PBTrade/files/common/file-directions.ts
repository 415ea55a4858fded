import {
  bsFlagConst,
  bsFlagHKSell,
  bsFlagMargin,
  bsFlagT0,
  bsflagFt,
  bsflagOp,
  bsflagSt,
  businessProps,
  Dict,
  ftPriceTypeOfFollowed,
  getPbPriceType,
  isFtMarket,
  isHKMarket,
  marketsFt,
  marketType,
  PriceMode,
} from '@ob/trade';
import { marketPriceTypesOf } from '../../rules/common/price-types';

// What can be ordered by files: in which direction, on which market, at which prices.

const { sz, sh, NT, ggt, szgt, SHFE, INE } = marketType;
const { RQMC, ZXRQMC, ETFSG, ETFSH, ZQRZ, ZQCZ, XJHK, XQHQ, ZXXQHQ } = bsFlagConst;

interface FileBusiness {
  readonly flags: readonly string[];
  readonly markets: readonly string[];
  /** Where others have directions with the same captions. */
  readonly name?: string;
}

const businesses: readonly FileBusiness[] = [
  { flags: bsflagSt, markets: [sz, sh, NT, ggt, szgt] },
  { flags: bsflagFt, markets: marketsFt, name: '期货' },
  { flags: bsflagOp, markets: [sz, sh], name: '期权' },
  { flags: bsFlagHKSell, markets: [ggt, szgt] },
  { flags: bsFlagMargin, markets: [sz, sh, NT] },
  { flags: bsFlagT0, markets: [sz, sh] },
];
const marketsOf = new Map(businesses.flatMap(({ flags, markets }) => flags.map((flag) => [flag, markets] as const)));

export type CodeText = readonly [code: string, text: string];

/** All of them. The firm may take fewer. */
export const directionsOfFiles: readonly CodeText[] = businesses.flatMap(({ flags, name = '' }) =>
  flags.map((flag): CodeText => [flag, name + (businessProps[flag]?.text ?? flag)]),
);

const marketOrders = (exchange: string, market: string) =>
  marketPriceTypesOf(market, true).map(({ value, label }): CodeText => [value, exchange + label]);

/** What a price can follow, and the market orders of each exchange. */
export const priceTypesOfFiles: readonly CodeText[] = [
  ...Object.entries(Dict.instr_price_type_select),
  ...[...marketOrders('沪市', sh), ...marketOrders('深市', sz), ...marketOrders('北交所', NT)],
  ...Object.entries(Dict.stockoption_price_type_sh).map(([type, text]): CodeText => [type, `沪市期权${text}`]),
];

export const isTradedAt = (bsflag: string, market: string): boolean => marketsOf.get(bsflag)?.includes(market) === true;

const options = new Set<string>(bsflagOp);
const shortSales = new Set<string>([RQMC, ZXRQMC]);
/** Nobody names a price for them. */
const unpriced = new Set<string>([ETFSG, ETFSH, '31', '32', '33', '34', ZQRZ, ZQCZ, XJHK, XQHQ, ZXXQHQ]);

export interface FilePrice {
  readonly market: string;
  readonly bsflag: string;
  readonly price_mode: string;
  readonly price_type: string;
}

export const needsPrice = ({ bsflag, price_mode }: FilePrice): boolean =>
  price_mode === PriceMode.LIMIT_PRICE && !unpriced.has(bsflag);

/** Why a market doesn't take a price mode, or ''. */
export function modeFault({ market, bsflag, price_mode }: FilePrice): string {
  if (price_mode !== PriceMode.MARKET_PRICE) return '';
  if (isHKMarket(market)) return '港股通不支持市价';
  if (market === SHFE || market === INE) return '上期所不支持市价委托';
  return shortSales.has(bsflag) ? '融券卖出不支持市价' : '';
}

/** The price types that fit, or nothing where none is needed. */
export function priceTypesOf({ market, bsflag, price_mode }: FilePrice): readonly string[] | undefined {
  if (unpriced.has(bsflag)) return undefined;
  if (price_mode === PriceMode.FOLLOW_PRICE) {
    if (isFtMarket(market)) return Object.values(ftPriceTypeOfFollowed);
    if (isHKMarket(market)) return Object.keys(Dict.HKStockPriceType);
    return Object.keys(options.has(bsflag) ? Dict.stockoption_follow_price_type : Dict.instr_price_type_select);
  }
  if (price_mode !== PriceMode.MARKET_PRICE || isFtMarket(market)) return undefined;
  if (options.has(bsflag)) {
    return Object.keys(market === sh ? Dict.stockoption_price_type_sh : Dict.stockoption_price_type_sz);
  }
  return marketPriceTypesOf(market, true).map(({ value }) => value);
}

/** Futures exchanges have one kind of market order each. */
export const sentPriceType = ({ market, price_mode, price_type }: FilePrice): string =>
  isFtMarket(market) ? getPbPriceType(price_mode, price_type, market) : price_type;
