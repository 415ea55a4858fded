import {
  getCurrentInstrOperType,
  getInstrStatus,
  isInstrFinalState,
} from '../../../base/core/common/trade/instr-status';
import { buildStkid } from '../../../base/core/common/trade/markets';
import { PBDicts as F } from '../../../base/core/common/vocabulary/pbdicts';
import type { InstrLine, InstrRow } from './rows';

/** What an instruction lacks when it has ended is ordered once, in its own account and security. */
export class MakeUps {
  private readonly done = new Set<string>();

  /** Why `instr` can't be made up by a line, or ''. */
  refusal(instr: InstrRow | undefined, { projectid, market, stkcode }: InstrLine): string {
    const isSame = instr?.projectid === projectid && instr.stkid === buildStkid(market, stkcode);
    if (!isSame) return '被补单的指令不存在';
    if (instr.matchqty === instr.instrqty) return '被补单的指令已全部成交';
    const told = {
      ...instr,
      [F.FN_EX_INSTRSTATUS]: getInstrStatus(instr),
      [F.FN_EX_CURRENT_INSTROPERTYPE]: getCurrentInstrOperType(instr.confirmstatus, instr.ori_param_value_instr_stk),
    };
    if (!isInstrFinalState(told)) return '被补单的指令尚未结束';
    return this.done.has(instr.kid) ? '该指令已补单' : '';
  }

  note(instr: InstrRow): void {
    this.done.add(instr.kid);
  }
}
