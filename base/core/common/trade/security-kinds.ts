import { stkType_const as kind, marketType } from '../vocabulary/codes';
import { Constants } from '../vocabulary/constants';
import { PBDicts } from '../vocabulary/pbdicts';
import type { TradeCache } from './cache';
import { isFtMarket } from './markets';
import { type TradeRow, textOf } from './row';

// Kinds of security by their one-letter type.

const bonds = new Set('1278ABChijkepqr');
/** Standard bonds of pledged repos have no market: each is worth its face value. */
export const standardBonds: ReadonlySet<string> = new Set(['888880', '131990']);
const etfs = new Set<string>([kind.etf, kind.zqetf, kind.hjetf]);
const lofs = new Set('45L');
/** 国债. */
const rateBonds = new Set<string>(['1']);
const convertibles = new Set<string>(['C', kind.zhzq]);
const options = new Set<string>([kind.ggrgoqq, kind.ggrguqq]);
const shareMarkets = new Set<string>([marketType.sz, marketType.sh, marketType.NT]);

export function isGpStkType(stktype: string): boolean {
  return stktype === kind.gp;
}

export function isAGpStkType(stktype: string, market: string): boolean {
  return isGpStkType(stktype) && shareMarkets.has(market);
}

export function isBondStkType(stktype: string, stkcode = ''): boolean {
  return bonds.has(stktype) || standardBonds.has(stkcode);
}

/** Bonds whose price moves with the interest rates alone, by the counter's type of a security. */
export function isRateBondType(counterStockType: string): boolean {
  return rateBonds.has(counterStockType);
}

export function isConvertibleBond(stktype: string): boolean {
  return convertibles.has(stktype);
}

/** Repos pledged for standard bonds. */
export function isBuyBackStkType(stktype: string): boolean {
  return stktype === kind.zyhg;
}

export function isETFStkType(stktype: string): boolean {
  return etfs.has(stktype);
}

export function isLofStkType(stktype: string): boolean {
  return lofs.has(stktype);
}

export function isReitsStkType(stktype: string): boolean {
  return stktype === kind.reits;
}

export function isFundStkType(stktype: string): boolean {
  return isETFStkType(stktype) || isLofStkType(stktype) || isReitsStkType(stktype);
}

export function isStockOptionStkType(stktype: string): boolean {
  return options.has(stktype);
}

/**
 * Shanghai's market orders in shares and funds carry a price beyond which they must not go, since the registration system
 * came. Before, only those of the STAR market did.
 */
export function isZCZShMarkPriceStkType(
  cache: Pick<TradeCache, 'isRegistration'>,
  market: string,
  stktype: string,
): boolean {
  const isKind = isGpStkType(stktype) || stktype === kind.cdr || isFundStkType(stktype);
  return market === marketType.sh && isKind && cache.isRegistration();
}

export function isHKMarket(market: string): boolean {
  return market === marketType.ggt || market === marketType.szgt;
}

export type SecurityKind = 'A股' | '港股' | '基金' | '期货' | '债券' | '期权' | '其他';

export function getFundStkTypeStr(stktype: string, market: string, stkcode = ''): SecurityKind {
  if (isAGpStkType(stktype, market)) return 'A股';
  if (isHKMarket(market)) return '港股';
  if (isFundStkType(stktype)) return '基金';
  if (isFtMarket(market)) return '期货';
  if (isBondStkType(stktype, stkcode)) return '债券';
  return isStockOptionStkType(stktype) ? '期权' : '其他';
}

const { duty, cover } = Constants.StockOptionHoldDirection;

/** The sign with which a holding counts: what is owed lowers the sum. */
export function getStockDirection(holding: TradeRow): 1 | -1 {
  const market = textOf(holding[PBDicts.FN_MARKET]);
  const kindName = getFundStkTypeStr(textOf(holding[PBDicts.FN_STKTYPE]), market, textOf(holding[PBDicts.FN_STKCODE]));
  if (kindName === '期货') return holding[PBDicts.FN_DIRECTION] === Constants.ftPositionType.Long ? 1 : -1;
  const side = textOf(holding[PBDicts.FN_QQ_HOLD_DIRECTION]);
  return kindName === '期权' && (side === duty || side === cover) ? -1 : 1;
}

/** What quantities of a kind are counted in. */
export function unitNameOf(stktype: string): '份' | '张' | '股' {
  if (isFundStkType(stktype)) return '份';
  return [isBondStkType, isConvertibleBond, isBuyBackStkType, isStockOptionStkType].some((isKind) => isKind(stktype))
    ? '张'
    : '股';
}
