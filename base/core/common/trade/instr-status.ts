import { div, round, smaller } from '../decimal';
import { instr_status_const as status } from '../vocabulary/codes';
import { Constants } from '../vocabulary/constants';
import { PBDicts } from '../vocabulary/pbdicts';
import { bsFlagConst } from '../vocabulary/trade-types';
import { isMoneyMovement } from './flags';
import { isFtMarket } from './markets';
import { OriParamValue } from './ori-param-value';
import { isRecord, numberOf, type TradeRow, textOf } from './row';
import { isApproverFlow } from './workflow-users';

// How far an instruction has come. Every screen, table and file shows what these functions say. Codes are compared as
// texts, because the same field comes as a number from one source and as a text from another.

const {
  FN_BSFLAG,
  FN_COMBID,
  FN_CONFIRMSTATUS,
  FN_DIRECTION,
  FN_DISTRIBUTESTATUS,
  FN_EX_CURRENT_INSTROPERTYPE,
  FN_EX_INSTRSTATUS,
  FN_FLOWTYPE,
  FN_FUNDID,
  FN_HEDGEPARAMS,
  FN_INSTRQTY,
  FN_INSTRSTKSTATUS,
  FN_LASTORDERFLAG,
  FN_MARKET,
  FN_MATCHEXECUTESTATUS2,
  FN_MATCHQTY,
  FN_PROJECTID,
  FN_RTGS_STATUS,
  FN_SCHEMEID,
  FN_STKCODE,
  FN_TD_BUY_MATCH_QTY,
  FN_TD_SELL_MATCH_QTY,
  FN_TRANSFER_LOCATION,
} = PBDicts;
const {
  AlgoActionType,
  AlgoOperateType,
  confirm_status_const: confirmed,
  current_instr_oper_type_const: operation,
  hedgeStrategyStatus,
} = Constants;

const SETTLED = '1';
const ALL_MATCHED = '3';
const NOT_DISTRIBUTED = '2';

/** These end with traders: approval is all that comes before the last step. */
const approvalBeforeTraders = new Set(['5', '7']);

const refused = new Set<string>([
  confirmed.CancelApproveReject,
  confirmed.AddOrderApproveReject,
  confirmed.AlgoStopOrderApproveReject,
  confirmed.CommonApproveRefuse,
]);
const waiting = new Set<string>([
  confirmed.AddOrderNotApprove,
  confirmed.ApproveWait,
  confirmed.AlgoStopOrderNotApprove,
  confirmed.CommonNotApprove,
]);

/** The status of one instruction. Store it as `FN_EX_INSTRSTATUS` before asking for the flow point, which rests on it. */
export function getInstrStatus(row: TradeRow): string {
  if (textOf(row[FN_RTGS_STATUS]) === SETTLED) return status.settle;
  if (textOf(row[FN_MATCHEXECUTESTATUS2]) === ALL_MATCHED) return status.AllMatch;
  const stored = textOf(row[FN_INSTRSTKSTATUS]);
  const confirm = textOf(row[FN_CONFIRMSTATUS]);
  if (confirm === confirmed.ApproveReject) return refusedStatus(row);
  if (stored === status.valid) return statusOfValid(row, confirm);
  if (stored === status.cancelling && confirm === confirmed.ApproveWait) return waitingStatus(row);
  return stored;
}

function statusOfValid(row: TradeRow, confirm: string): string {
  if (textOf(row[FN_DISTRIBUTESTATUS]) === NOT_DISTRIBUTED) return status.NotApprove;
  if (refused.has(confirm)) return refusedStatus(row);
  if (waiting.has(confirm)) return waitingStatus(row);
  const lastOrder = textOf(row[FN_LASTORDERFLAG]).trim();
  if (lastOrder) return lastOrder === '1' || lastOrder === '2' ? status.OrderFail : status.OrderComplete;
  const passed = confirm === confirmed.ApprovePass || confirm === confirmed.CommonApproveYes;
  return passed || textOf(row[FN_FLOWTYPE]) === '0' ? status.NotOrder : waitingStatus(row);
}

function refusedStatus(row: TradeRow): string {
  return isInApproval(row) ? status.ApproveReject : status.ExecReject;
}

function waitingStatus(row: TradeRow): string {
  return isInApproval(row) ? status.NotApprove : status.NotExec;
}

function isInApproval(row: TradeRow): boolean {
  if (isApproverFlow(row)) return true;
  const location = Number(row[FN_TRANSFER_LOCATION]);
  return approvalBeforeTraders.has(textOf(row[FN_FLOWTYPE])) && !(location === -1 || location > 10000);
}

const operations = new Map<string, string>([
  [confirmed.AddOrderNotNeedApprove, operation.AddOrder],
  [confirmed.AddOrderNotApprove, operation.AddOrder],
  [confirmed.AddOrderApprovePass, operation.AddOrder],
  [confirmed.AddOrderApproveReject, operation.AddOrder],
  [confirmed.CancelNotNeedApprove, operation.Cancel],
  [confirmed.ApproveWait, operation.Cancel],
  [confirmed.CancelApprovePass, operation.Cancel],
  [confirmed.CancelApproveReject, operation.Cancel],
  [confirmed.AlgoStopOrderNotNeedApprove, operation.StopAutoAddOrder],
  [confirmed.AlgoStopOrderNotApprove, operation.StopAutoAddOrder],
  [confirmed.AlgoStopOrderApprovePass, operation.StopAutoAddOrder],
  [confirmed.AlgoStopOrderApproveReject, operation.StopAutoAddOrder],
]);

const algoOperations = new Map<number, string>([
  [AlgoOperateType.stop, operation.algoStop],
  [AlgoOperateType.restart, operation.algoReatart],
  [AlgoOperateType.modify, operation.algoModify],
]);

/** What is being done with an instruction, from its approval status and its stored parameters. */
export function getCurrentInstrOperType(confirmStatus: unknown, stockParams: unknown): string {
  const confirm = textOf(confirmStatus);
  if (confirm !== confirmed.CommonNotApprove) return operations.get(confirm) ?? operation.Order;
  const algo = OriParamValue.getVal(stockParams, OriParamValue.Module.StkAlgoParam);
  const asked = Number(algo['action']) === AlgoActionType.twoSend;
  return (asked && algoOperations.get(Number(algo['opertype']))) || operation.Order;
}

const finalOfAny = new Set<string>([status.canceled]);
const finalOfOrders = new Set<string>([
  status.canceled,
  status.confirmRejected,
  status.dispatchRejected,
  status.ExecReject,
  status.ApproveReject,
]);

/** Nothing more will happen to it. A refused cancel or added order leaves the instruction itself alive. */
export function isInstrFinalState(row: TradeRow | null | undefined): boolean {
  if (!row) return true;
  const isOrder = textOf(row[FN_EX_CURRENT_INSTROPERTYPE]) === operation.Order;
  if ((isOrder ? finalOfOrders : finalOfAny).has(textOf(row[FN_EX_INSTRSTATUS]))) return true;
  const [ordered, matched] = [numberOf(row[FN_INSTRQTY]), numberOf(row[FN_MATCHQTY])];
  // what was ordered for an amount has no quantity: it is over when the firm says so
  return matched === ordered && (ordered !== 0 || textOf(row[FN_MATCHEXECUTESTATUS2]) === ALL_MATCHED);
}

const schemeFields = [FN_FUNDID, FN_PROJECTID, FN_COMBID, FN_MARKET, FN_STKCODE, FN_SCHEMEID];

/** No instruction of the same scheme and security is still under way. Futures are told apart by side. */
export function isAllInstrFinalStateOfSchemeid(
  instrs: Iterable<TradeRow> | undefined,
  key: TradeRow | undefined,
): boolean {
  if (!instrs || !key) return true;
  const fields = isFtMarket(textOf(key[FN_MARKET])) ? [...schemeFields, FN_DIRECTION] : schemeFields;
  for (const instr of instrs) {
    if (!isInstrFinalState(instr) && fields.every((field) => textOf(instr[field]) === textOf(key[field]))) return false;
  }
  return true;
}

/** The status of the hedge that an instruction belongs to. A watched hedge whose order is out is being executed. */
export function calcInstrHedgeStatus(row: TradeRow | null | undefined): number | undefined {
  const params = hedgeParamsOf(row);
  if (!row || !params || params['status'] === undefined) return undefined;
  const hedge = Number(params['status']);
  const ordered = textOf(row[FN_EX_INSTRSTATUS]) === status.OrderComplete;
  return hedge === hedgeStrategyStatus.monitor && ordered ? hedgeStrategyStatus.executing : hedge;
}

function hedgeParamsOf(row: TradeRow | null | undefined): TradeRow | undefined {
  const params = row?.[FN_HEDGEPARAMS];
  if (isRecord(params)) return params;
  return params ? OriParamValue.getVal(params) : undefined;
}

/** The matched share of an instruction, 1 for all of it. */
export function calcRatio(row: TradeRow): number {
  const flag = row[FN_BSFLAG];
  if (isMoneyMovement(flag) && textOf(row[FN_MATCHEXECUTESTATUS2]) === ALL_MATCHED) return 1;
  const ordered = numberOf(row[FN_INSTRQTY]);
  if (!ordered) return 0;
  if (flag !== bsFlagConst.T0) return div(numberOf(row[FN_MATCHQTY]), ordered);
  const [bought, sold] = [numberOf(row[FN_TD_BUY_MATCH_QTY]), numberOf(row[FN_TD_SELL_MATCH_QTY])];
  return round(div(smaller(bought, sold) ? bought : sold, ordered), 4);
}
