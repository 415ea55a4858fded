import { PBDicts } from '../vocabulary/pbdicts';
import { awaitListOf } from './flow-point';
import { operateListsOf } from './operate-lists';
import { type TradeRow, textOf } from './row';

// What a user has to do with an instruction. An id is the same user whether it comes as a number or as a text.

const { FN_FLOWTYPE, FN_TRANSFER_LOCATION } = PBDicts;

type Row = TradeRow | null | undefined;

const traderFlows = new Set(['2', '4', '5', '7']);
const approverFlows = new Set(['1', '3', '6', '8']);

export function isTraderFlow(row: Row): boolean {
  return traderFlows.has(textOf(row?.[FN_FLOWTYPE]));
}

export function isApproverFlow(row: Row): boolean {
  return approverFlows.has(textOf(row?.[FN_FLOWTYPE]));
}

export function isLastFlow(row: Row): boolean {
  const location = row?.[FN_TRANSFER_LOCATION];
  return location === -1 || Number(location) > 10000;
}

export function filterAwaitList(row: Row, uid: unknown): boolean {
  return !!row && holds(awaitListOf(row), uid);
}

export function isAwaitApprover(row: Row, uid: unknown): boolean {
  return filterAwaitList(row, uid) && (!isLastFlow(row) || isApproverFlow(row));
}

export function isDoneApprover(row: Row, uid: unknown): boolean {
  const { transferList, endList } = operateListsOf(row);
  return holds(transferList, uid) || (isApproverFlow(row) && holds(endList, uid));
}

export function isRefuseApprover(row: Row, uid: unknown): boolean {
  return holds(operateListsOf(row).refuseList, uid);
}

export function filterApproveOper(row: Row, uid: unknown): boolean {
  return isAwaitApprover(row, uid) || isDoneApprover(row, uid);
}

export function isAwaitTrader(row: Row, uid: unknown): boolean {
  return isTraderFlow(row) && isLastFlow(row) && filterAwaitList(row, uid);
}

export function isDoneTrader(row: Row, uid: unknown): boolean {
  return isTraderFlow(row) && holds(operateListsOf(row).endList, uid);
}

export function filterCurrentOper(row: Row, uid: unknown): boolean {
  return isAwaitTrader(row, uid) || isDoneTrader(row, uid);
}

/** The user takes part in the instruction: acted on it, refused it, or has to act. */
export function filterOper(row: Row, uid: unknown): boolean {
  if (filterAwaitList(row, uid)) return true;
  const { doneList, refuseList } = operateListsOf(row);
  return holds(doneList, uid) || holds(refuseList, uid);
}

function holds(users: readonly TradeRow[], uid: unknown): boolean {
  const id = textOf(uid);
  return id !== '' && users.some((user) => textOf(user['userid']) === id);
}
