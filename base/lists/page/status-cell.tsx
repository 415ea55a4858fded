/*
 * Builds the content of a status cell for a failed order that has a remark: the status text, with
 * the remark in its tooltip. Other rows give undefined.
 */
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { ex_instr_status_const } from '../../core/common/vocabulary/codes';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { ToolTip } from '../../ui/page/kit/tooltip';

/** An instruction that could not be ordered says why when it is pointed at. */
export function failedStatus(row: TradeRow): object | undefined {
  // The status code decides, while the words shown come from the separate `FN_EX_INSTRSTATUS_S`
  // field.
  if (textOf(row[F.FN_EX_INSTRSTATUS]) !== ex_instr_status_const.OrderFail || !row[F.FN_REMARK]) return undefined;
  const text = textOf(row[F.FN_EX_INSTRSTATUS_S]);
  const reason = (
    <span className="list-fault">
      <b>{text}</b>
      {textOf(row[F.FN_REMARK])}
    </span>
  );
  return (
    <ToolTip title={reason} placement="bottom-right">
      <span>{text}</span>
    </ToolTip>
  );
}
