import { businessProps } from '../vocabulary/business-props';
import {
  instrSource,
  MatchExcuteStatus,
  opTypeConst,
  StockTradeType,
  instr_status_const as status,
} from '../vocabulary/codes';
import { PBDicts } from '../vocabulary/pbdicts';
import { bsFlagConst } from '../vocabulary/trade-types';
import type { Security, TradeCache } from './cache';
import { bondPledge, collaTransfer, isOptionTrade } from './flags';
import { isAlgoInstr } from './instr-source';
import { calcRatio, isAllInstrFinalStateOfSchemeid, isInstrFinalState } from './instr-status';
import { isAuctionTrade, isReissued } from './instr-texts';
import { calcMinUtil, getOddShare } from './quantities';
import { numberOf, type TradeRow, textOf } from './row';
import { standardBonds } from './security-kinds';

// What may be done with an instruction, a scheme or a holding.

const {
  FN_BSFLAG,
  FN_DIRECTOPERID,
  FN_EX_INSTRSTATUS,
  FN_EX_LEVEL,
  FN_INSTRQTY,
  FN_INSTRSOURCE,
  FN_INSTRSTATUS,
  FN_INSTRSTKSTATUS,
  FN_MARKET,
  FN_MATCHEXECUTESTATUS2,
  FN_MATCHQTY,
  FN_ORDER_COUNTS,
  FN_PROJECTID,
  FN_REMARK,
  FN_SCHEMEID,
  FN_SCHEME_EXIST_NO_FINAL,
  FN_STKCODE,
  FN_STKHOLDQTY,
  FN_T0STKAVL,
  FN_TARGETQTY,
} = PBDicts;

const inForce = new Set<string>([status.valid, status.modifyied]);
/** No order can be out yet. */
const beforeOrders = new Set<string>([status.NotApprove, status.NotExec, status.NotOrder]);

/** Its orders are out exactly when its status says so: in between, a cancel would miss them. */
function isConsistent(instr: TradeRow): boolean {
  return numberOf(instr[FN_ORDER_COUNTS]) > 0 !== beforeOrders.has(textOf(instr[FN_EX_INSTRSTATUS]));
}

/** The instruction can be cancelled. */
export function filterCancel(instr: TradeRow): boolean {
  const whole = textOf(instr[FN_INSTRSTATUS]);
  return (
    inForce.has(textOf(instr[FN_INSTRSTKSTATUS])) &&
    (whole === '' || inForce.has(whole)) &&
    numberOf(instr[FN_INSTRQTY]) > numberOf(instr[FN_MATCHQTY]) &&
    isConsistent(instr)
  );
}

const reservations = new Set<string>([bsFlagConst.YYQRSG, bsFlagConst.YYQRRG, bsFlagConst.YYQRQX]);

/** The user can cancel it: it is the user's own, and an algorithm, an amount or a cancel under way counts too. */
export function filterCancelData(instr: TradeRow, uid: unknown): boolean {
  if (textOf(instr[FN_DIRECTOPERID]) !== textOf(uid)) return false;
  const isOrdered = textOf(instr[FN_EX_INSTRSTATUS]) === status.OrderComplete;
  if (isOrdered && reservations.has(textOf(instr[FN_BSFLAG]))) return false;
  if (isAlgoInstr(instr) && !isInstrFinalState(instr)) return true;
  const state = textOf(instr[FN_INSTRSTKSTATUS]);
  const [ordered, matched] = [numberOf(instr[FN_INSTRQTY]), numberOf(instr[FN_MATCHQTY])];
  const isByAmount = ordered === 0 && matched === 0;
  const isOpen =
    ordered > matched || (isByAmount && textOf(instr[FN_MATCHEXECUTESTATUS2]) !== MatchExcuteStatus.complete);
  return (inForce.has(state) || state === status.cancelling) && isOpen && isConsistent(instr);
}

/** A quantity to be added reaches the smallest that the security trades in. An unknown security takes none. */
export function filterAddOrderTargetNum(cache: Pick<TradeCache, 'stock'>, instr: TradeRow, qty: number): boolean {
  const flag = textOf(instr[FN_BSFLAG]);
  // options aren't among the securities
  if (isOptionTrade(flag)) return qty >= 1;
  const stock = cache.stock(textOf(instr[FN_MARKET]), textOf(instr[FN_STKCODE]));
  return !!stock && qty >= smallestQuantity(stock, flag);
}

function smallestQuantity(stock: Security, flag: string): number {
  const side = businessProps[flag]?.opType ?? opTypeConst.Buy;
  if (side === '') return Number.MAX_VALUE;
  return Math.max(side === opTypeConst.Sale ? stock.saleunit : stock.buyunit, stock.minbuyqty);
}

const UNDER_WAY = '该组合存在正在进行中的指令，不允许进行删除';

/** Marks the schemes whose instructions are still under way: these must not be deleted. One record a scheme comes back. */
export function filterNoFinalStatusScheme(schemes: unknown, instrs: Iterable<TradeRow> = []): TradeRow[] {
  if (!Array.isArray(schemes)) return [];
  const kept = new Map<string, TradeRow>();
  for (const scheme of schemes as TradeRow[]) {
    const key = schemeKeyOf(scheme);
    if (!key) continue;
    scheme[FN_SCHEME_EXIST_NO_FINAL] = false;
    kept.set(key, scheme);
  }
  for (const instr of kept.size ? instrs : []) {
    const scheme = kept.get(schemeKeyOf(instr));
    if (!scheme || scheme[FN_SCHEME_EXIST_NO_FINAL] || isInstrFinalState(instr)) continue;
    scheme[FN_SCHEME_EXIST_NO_FINAL] = true;
    scheme[FN_REMARK] = UNDER_WAY;
  }
  return [...kept.values()];
}

function schemeKeyOf(row: TradeRow): string {
  return row[FN_PROJECTID] && numberOf(row[FN_SCHEMEID]) ? `${row[FN_PROJECTID]}_${row[FN_SCHEMEID]}` : '';
}

const { ETFSG, ETFSH, WSXJRG, PGJK, ZQSD, ZQJS } = bsFlagConst;
/** Issuers and registrars do it on their own terms, such as the basket that was chosen for an ETF. */
const onOthersTerms = new Set<string>([...bondPledge, ...collaTransfer, ZQSD, ZQJS, ETFSG, ETFSH, WSXJRG, PGJK]);

/**
 * Forms that the firm describes may call a motion a price and the vote on it a quantity, and requests for passwords do. Nobody
 * but the form that they come from can say it otherwise, or in parts.
 */
export const isSaidInFigures = (instr: TradeRow): boolean =>
  textOf(instr[FN_INSTRSOURCE]) === instrSource.universal || textOf(instr[FN_BSFLAG]) === bsFlagConst.MMFWJH;

/** What is left of it can be ordered anew at another price. */
export const isMarketTrade = (instr: TradeRow): boolean =>
  isAuctionTrade(instr) && !isSaidInFigures(instr) && !onOthersTerms.has(textOf(instr[FN_BSFLAG]));

/** What a cancelled instruction left unmatched can be placed again, once, by the one who placed it. */
export function isCanIssueOrder(cache: Pick<TradeCache, 'stock'>, instr: TradeRow, operId: number): boolean {
  const stock = cache.stock(textOf(instr[FN_MARKET]), textOf(instr[FN_STKCODE]));
  return (
    calcRatio(instr) < 1 &&
    textOf(instr[FN_INSTRSTKSTATUS]) === status.canceled &&
    !isReissued(instr) &&
    stock?.trdid === StockTradeType.ZCJY &&
    isMarketTrade(instr) &&
    operId === Number.parseInt(textOf(instr[FN_DIRECTOPERID]), 10)
  );
}

/** Rows that sum up holdings stand at level 0. Screens without such rows give no level at all. */
export function isGroupRow(holding: TradeRow): boolean {
  return textOf(holding[FN_EX_LEVEL]) === '0';
}

/** Of the day's start, and what came and went since. */
const quantities = [PBDicts.FN_BASEQTY, PBDicts.FN_BUYQTY, PBDicts.FN_SALEQTY];

/**
 * Held, bought or sold today, or wanted by a scheme: the rest is of days before. Standard bonds are neither bought nor sold, they
 * come with what is in pledge.
 */
export function isHeldToday(holding: TradeRow, isOfScheme = false): boolean {
  // asked for some ten thousand holdings at a time: it makes nothing
  if (quantities.some((field) => numberOf(holding[field]))) return true;
  if (isOfScheme && numberOf(holding[FN_TARGETQTY])) return true;
  return standardBonds.has(textOf(holding[FN_STKCODE])) && numberOf(holding[FN_STKHOLDQTY]) > 0;
}

/** A holding can be brought to its target: nothing is under way for it, and the difference can be traded. */
export function filterMakeToTarget(
  cache: Pick<TradeCache, 'stock'>,
  holding: TradeRow,
  instrs: Iterable<TradeRow>,
): boolean {
  const stock = cache.stock(textOf(holding[FN_MARKET]), textOf(holding[FN_STKCODE]));
  const [target, held] = [numberOf(holding[FN_TARGETQTY]), numberOf(holding[FN_STKHOLDQTY])];
  if (!stock || isGroupRow(holding) || !numberOf(holding[FN_SCHEMEID])) return false;
  if (target < 0 || held === target || !isAllInstrFinalStateOfSchemeid(instrs, holding)) return false;
  if (held < target) return calcMinUtil(target - held, stock.buyunit, stock.minbuyqty) > 0;
  if (stock.isSTI() || stock.isCDR()) return held - target >= stock.minbuyqty;
  return getOddShare(held - target, numberOf(holding[FN_T0STKAVL]), stock.buyunit) !== 0;
}
