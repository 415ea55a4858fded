/*
 * Derives a set of button flags from the status codes of a row. A row with details is judged by
 * those details in stateOfGroup, any other by its own status in stateOf, and both give the same
 * flags. getAlgoBtnStatus then turns the flags into buttons in steps whose order matters, as later
 * steps overwrite earlier ones.
 */
import { instr_status_const as instrStatus, QXAlgoType } from '../vocabulary/codes';
import { Constants } from '../vocabulary/constants';
import { PBDicts } from '../vocabulary/pbdicts';
import { getAlgoStatus } from './algo-status';
import { detailsOf, type TradeRow, textOf } from './row';

// Which buttons an algorithmic instruction, or a group of them, has for the one who placed it.

const { FN_ALGO_FAIL_STATUS, FN_ALGO_STATUS, FN_DIRECTOPERID, FN_EX_INSTRSTATUS, FN_STRATEGY_ID } = PBDicts;
const state = Constants.instr_QXAlgo_status_enum;

/** Sets of statuses, as screens name them. */
export const algoStatusSets = {
  finished: [state.refuse, state.hadUndo, state.overdue, state.deal, state.mixinfinally],
  replaceFailed: [state.replacefail, state.operfail],
  waiting: [instrStatus.NotExec, instrStatus.NotApprove],
  operateFailed: [state.startfail, state.stopfail, state.suspendfail, state.restartfail],
} as const satisfies Record<string, readonly string[]>;

/** Algorithms that can be neither stopped nor started again from here. */
export const disableStopAlgoList: readonly string[] = [
  ...[QXAlgoType.QX_TWAP_DIY, QXAlgoType.QX_TWAP_PLUS, QXAlgoType.HX_VWAP, QXAlgoType.HX_TWAP],
];

/**
 * For the user who placed the row, edit and exactly one of restart and stop are shown. A disable
 * flag may be set for a button that is hidden, so read it together with its button.
 */
export interface AlgoButtons {
  restart: boolean;
  disabledRestart: boolean;
  stop: boolean;
  disableStop: boolean;
  edit: boolean;
  disableEdit: boolean;
  isReStart: boolean;
  isStop: boolean;
  isFinally: boolean;
  isWaitForConfirm: boolean;
  isReplace: boolean;
}

const none: AlgoButtons = {
  ...{ restart: false, disabledRestart: false, stop: false, disableStop: false, edit: false, disableEdit: false },
  ...{ isReStart: false, isStop: false, isFinally: false, isWaitForConfirm: false, isReplace: false },
};

const among = (codes: readonly string[], code: unknown) => codes.includes(textOf(code));
const isWaiting = (row: TradeRow) => among(algoStatusSets.waiting, row[FN_EX_INSTRSTATUS]);
const isFinished = (status: unknown) => among(algoStatusSets.finished, status);
const hasFailed = (row: TradeRow) => among(algoStatusSets.replaceFailed, row[FN_ALGO_FAIL_STATUS]);
/**
 * Looks at the raw status, because getAlgoStatus also gives "" for operations under way.
 */
const isBlank = (row: TradeRow) => textOf(row[FN_ALGO_STATUS]) === '' && !isWaiting(row);

export function getAlgoBtnStatus(row: TradeRow, userId: unknown): AlgoButtons {
  // An id that is no number parses to NaN, which equals nothing, so nobody gets buttons. The
  // shared none object itself is returned here and must not be changed by callers.
  if (Number.parseInt(textOf(row[FN_DIRECTOPERID]), 10) !== Number(userId)) return none;
  const group = detailsOf(row);
  const found = group.length ? stateOfGroup(group) : stateOf(row);
  const { isBlank: isUnknown, ...flags } = found;
  const buttons = { ...none, ...flags, edit: true };
  // Has to come before isReStart, which stateOf also sets for a blank status; otherwise such a row
  // would show restart(off) instead of stop.
  if (isUnknown) Object.assign(buttons, { stop: true, disableEdit: true });
  else if (flags.isReStart) Object.assign(buttons, { restart: true, disabledRestart: true, disableEdit: true });
  else if (flags.isStop) buttons.restart = true;
  else buttons.stop = true;
  // A finished row has passed through the last branch above and has stop set, so this must run
  // afterwards to swap it for restart(off).
  if (flags.isFinally) {
    Object.assign(buttons, { restart: true, disabledRestart: true, disableEdit: false, stop: false });
  }
  // Comes last so that it holds whichever button was chosen. For a group the algorithm is read
  // from the group row, not from its details.
  if ((flags.isReplace && flags.isWaitForConfirm) || among(disableStopAlgoList, row[FN_STRATEGY_ID])) {
    Object.assign(buttons, { disabledRestart: true, disableStop: true });
  }
  return buttons;
}

function stateOf(row: TradeRow) {
  const status = getAlgoStatus(row);
  // An operation such as stoping arrives here as "", so it counts as isReStart and the button
  // waits, disabled.
  return {
    isReStart: status === state.starting || status === '',
    isStop: status === state.hadstop || status === state.restartfail,
    isFinally: isFinished(status),
    isReplace: hasFailed(row),
    isWaitForConfirm: isWaiting(row),
    isBlank: isBlank(row),
  };
}

function stateOfGroup(details: readonly TradeRow[]) {
  const open = details.filter(({ [FN_ALGO_STATUS]: status }) => textOf(status) !== '' && !isFinished(status));
  // The length check matters because every() is true for an empty list: a group with nothing open
  // would otherwise count as starting and stopped at once.
  const areAll = (status: string) => open.length > 0 && open.every((row) => textOf(row[FN_ALGO_STATUS]) === status);
  return {
    isReStart: areAll(state.starting),
    isStop: areAll(state.hadstop),
    isFinally: details.every((row) => isFinished(row[FN_ALGO_STATUS])),
    isReplace: open.some(hasFailed),
    isWaitForConfirm: details.some(isWaiting),
    isBlank: details.some(isBlank),
  };
}
