import {
  algoStatusSets,
  Constants,
  PBDicts as F,
  filterAddOrderTargetNum,
  filterAwaitList,
  filterCancelData,
  getAlgoStatus,
  instr_status_const,
  instr_sub_type_const,
  isAlgoInstr,
  isGroupRow,
  isInstrFinalState,
  isMarketTrade,
  numberOf,
  storedAlgoStatus,
  type TradeRow,
  textOf,
  type UserPosts,
} from '@ob/trade';
import { chaseQuantity } from './add-orders';
import { functionTypeOf } from './function-types';
import type { RulesCache } from './order-form';

// Which of the selected instructions an action is for.

const { instr_algo_status } = Constants;
/** What has been changed since it was placed is in force, too. */
export const inForce = new Set<string>([instr_status_const.valid, instr_status_const.modifyied]);

/** Copies of the rows that pass, without those that sum up others. */
export function select(rows: readonly TradeRow[] | undefined, test: (row: TradeRow) => boolean): TradeRow[] {
  return (rows ?? []).filter((row) => !isGroupRow(row) && test(row)).map((row) => ({ ...row }));
}

export const canCancel = (uid: unknown) => (instr: TradeRow) => filterCancelData(instr, uid);

/** Some of it was ordered and not matched, in whole units, and no program works on it. */
export function canChase(cache: Pick<RulesCache, 'stock'>, uid: unknown) {
  return (instr: TradeRow): boolean =>
    textOf(instr[F.FN_DIRECTOPERID]) === textOf(uid) &&
    inForce.has(textOf(instr[F.FN_INSTRSTKSTATUS])) &&
    numberOf(instr[F.FN_ORDER_COUNTS]) > 0 &&
    isMarketTrade(instr) &&
    !isAlgoInstr(instr) &&
    !canStopChase(instr) &&
    filterAddOrderTargetNum(cache, instr, chaseQuantity(cache, instr));
}

/** An automatic chase that goes on. */
export function canStopChase(instr: TradeRow): boolean {
  const isAutomatic = textOf(instr[F.FN_INSTRSUBTYPE]) === instr_sub_type_const.autoAddOrder;
  return isAutomatic && storedAlgoStatus(instr) === instr_algo_status.executing && !isInstrFinalState(instr);
}

const { finished } = algoStatusSets;
const { hadstop, restartfail } = Constants.instr_QXAlgo_status_enum;
const notAtWork = new Set<unknown>([...finished, hadstop, restartfail]);

/** It orders again by itself, also while none of its orders is open: a chase, or an algorithm that nobody has paused. */
export function ordersByItself(instr: TradeRow): boolean {
  return (
    canStopChase(instr) || (isAlgoInstr(instr) && !isInstrFinalState(instr) && !notAtWork.has(getAlgoStatus(instr)))
  );
}

/** It waits for the user, who can answer it. */
export const canApprove = (uid: unknown, posts: UserPosts) => (instr: TradeRow) =>
  filterAwaitList(instr, uid) && !isInstrFinalState(instr) && functionTypeOf(instr, posts) !== undefined;
