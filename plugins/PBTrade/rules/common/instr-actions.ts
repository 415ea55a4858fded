import {
  Constants,
  PBDicts as F,
  filterAddOrderTargetNum,
  filterAwaitList,
  filterCancelData,
  getFlowPoint,
  instr_status_const,
  instr_sub_type_const,
  isAlgoInstr,
  isAuctionTrade,
  isGroupRow,
  isInstrFinalState,
  numberOf,
  storedAlgoStatus,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { RulesCache } from './order-form';

// Which of the selected instructions an action is for.

const { current_instr_oper_type_const: operation, instr_algo_status } = Constants;
const inForce = new Set<string>([instr_status_const.valid, instr_status_const.modifyied]);

/** Copies of the rows that pass, without those that sum up others. */
export function select(rows: readonly TradeRow[] | undefined, test: (row: TradeRow) => boolean): TradeRow[] {
  return (rows ?? []).filter((row) => !isGroupRow(row) && test(row)).map((row) => ({ ...row }));
}

export const canCancel = (uid: unknown) => (instr: TradeRow) => filterCancelData(instr, uid);

/** Some of it was ordered and not matched, in whole units, and no program works on it. */
export function canChase(cache: Pick<RulesCache, 'stock'>, uid: unknown) {
  return (instr: TradeRow): boolean => {
    const open = sub(numberOf(instr[F.FN_INSTRQTY]), numberOf(instr[F.FN_MATCHQTY]));
    return (
      textOf(instr[F.FN_DIRECTOPERID]) === textOf(uid) &&
      inForce.has(textOf(instr[F.FN_INSTRSTKSTATUS])) &&
      numberOf(instr[F.FN_ORDER_COUNTS]) > 0 &&
      isAuctionTrade(instr) &&
      !isAlgoInstr(instr) &&
      !canStopChase(instr) &&
      filterAddOrderTargetNum(cache, instr, open)
    );
  };
}

/** An automatic chase that goes on. */
export function canStopChase(instr: TradeRow): boolean {
  const isAutomatic = textOf(instr[F.FN_INSTRSUBTYPE]) === instr_sub_type_const.autoAddOrder;
  return isAutomatic && storedAlgoStatus(instr) === instr_algo_status.executing && !isInstrFinalState(instr);
}

/** How what waits for the user is answered. What algorithms ask for is answered where they are. */
export type ApprovalStep = 'dispatch' | 'order' | 'chase' | 'cancel' | 'stopChase';

const steps: Readonly<Record<string, ApprovalStep>> = {
  [operation.AddOrder]: 'chase',
  [operation.Cancel]: 'cancel',
  [operation.StopAutoAddOrder]: 'stopChase',
};

export function approvalStepOf(instr: TradeRow): ApprovalStep | undefined {
  const asked = textOf(instr[F.FN_EX_CURRENT_INSTROPERTYPE]) || operation.Order;
  if (asked !== operation.Order) return steps[asked];
  return getFlowPoint(instr) === 'instrDispatch' ? 'dispatch' : 'order';
}

export const canApprove = (uid: unknown) => (instr: TradeRow) =>
  filterAwaitList(instr, uid) && !isInstrFinalState(instr) && approvalStepOf(instr) !== undefined;
