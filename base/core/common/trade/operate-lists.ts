import { PBDicts } from '../vocabulary/pbdicts';
import { isRecord, recordsIn, type TradeRow } from './row';

/** Who still has to act on an instruction, and who did what: one entry per user, each with at least a `userid`. */
export interface OperateLists {
  awaitList: TradeRow[];
  doneList: TradeRow[];
  endList: TradeRow[];
  transferList: TradeRow[];
  refuseList: TradeRow[];
}

/** The lists that an instruction carries as JSON text. Those that are missing or can't be read are empty. */
export function operateListsOf(instr: TradeRow | null | undefined): OperateLists {
  const lists = parse(instr?.[PBDicts.FN_INSTR_OPERATE_LIST]);
  const list = (name: keyof OperateLists) => {
    const entries = lists[name];
    return recordsIn(entries);
  };
  return {
    awaitList: list('awaitList'),
    doneList: list('doneList'),
    endList: list('endList'),
    transferList: list('transferList'),
    refuseList: list('refuseList'),
  };
}

function parse(text: unknown): TradeRow {
  if (typeof text !== 'string' || text === '') return {};
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : {};
  } catch {
    // other programs write this field too, and an instruction without lists is an ordinary one
    return {};
  }
}
