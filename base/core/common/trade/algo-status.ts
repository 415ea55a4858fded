import { Constants } from '../vocabulary/constants';
import { PBDicts } from '../vocabulary/pbdicts';
import { isAlgoInstr } from './instr-source';
import { OriParamValue } from './ori-param-value';
import { detailsOf, isRecord, type TradeRow, textOf } from './row';

// The one status that an algorithmic instruction, or a group of them, shows.

const { FN_ALGOSTATUS, FN_ALGO_STATUS, FN_PARAMVALUESTK } = PBDicts;
const state = Constants.instr_QXAlgo_status_enum;

const final = new Set<string>([state.refuse, state.hadUndo, state.overdue, state.deal, state.mixinfinally]);
/** An operation is on its way or failed: the status before it is not known any more, so none is shown. */
const unsettled = new Set<string>([
  state.starting,
  state.startfail,
  state.stoping,
  state.stopfail,
  state.sending,
  state.sendfail,
  state.undosending,
  state.undosendfail,
  state.noapprove,
  state.operfail,
  state.replacefail,
]);

/** "" when there is none to show, false for an instruction without an algorithm. */
export function getAlgoStatus(row: TradeRow): string | false {
  if (!isAlgoInstr(row)) return false;
  const own = textOf(row[FN_ALGO_STATUS]);
  if (unsettled.has(own)) return '';
  const states = new Set(detailsOf(row).map((detail) => textOf(detail[FN_ALGO_STATUS])));
  if (states.size < 2) return own;
  const open = [...states].filter((detail) => detail !== '' && !final.has(detail));
  if (open.length === 0) return state.mixinfinally;
  if (open.every((detail) => detail === state.hadstop)) return state.hadstop;
  return states.has(state.executing) ? state.executing : own;
}

/** The status of an automatic chase. Its parameters know better than the row, and hold it as a character's number. */
export function storedAlgoStatus(row: TradeRow): string {
  const params = textOf(row[FN_PARAMVALUESTK]);
  const chase = params.includes('StkAutoAfterSingle') ? OriParamValue.getVal(params)['StkAutoAfterSingle'] : undefined;
  const code = isRecord(chase) ? Number(chase['algostatus']) : 0;
  return code > 0 ? String.fromCharCode(code) : textOf(row[FN_ALGOSTATUS]);
}
