import { isReissued } from '../../../base/core/common/trade/instr-texts';
import { buildStkid } from '../../../base/core/common/trade/markets';
import { OriParamValue } from '../../../base/core/common/trade/ori-param-value';
import { instr_status_const } from '../../../base/core/common/vocabulary/codes';
import type { InstrLine, InstrRow } from './rows';

// What a cancelled instruction lacks is ordered once, in its own account and security.

/** Why `instr` can't be made up by a line, or ''. */
export function makeUpRefusal(instr: InstrRow | undefined, { projectid, market, stkcode }: InstrLine): string {
  if (instr?.projectid !== projectid || instr.stkid !== buildStkid(market, stkcode)) return '被补单的指令不存在';
  if (instr.matchqty === instr.instrqty) return '被补单的指令已全部成交';
  if (instr.instrstkstatus !== instr_status_const.canceled) return '被补单的指令尚未结束';
  return isReissued(instr) ? '该指令已补单' : '';
}

/** Its parameters tell the terminals. */
export function noteMakeUp(instr: InstrRow): void {
  instr.paramvaluestk = JSON.stringify({ ...OriParamValue.getVal(instr.paramvaluestk), chased: '1' });
}
