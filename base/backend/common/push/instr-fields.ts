import { filterInstrSource } from '../../../core/common/trade/instr-source';
import { getCurrentInstrOperType, getInstrStatus } from '../../../core/common/trade/instr-status';
import { OriParamValue } from '../../../core/common/trade/ori-param-value';
import type { TradeRow } from '../../../core/common/trade/row';
import { PBDicts } from '../../../core/common/vocabulary/pbdicts';
import type { Securities } from './securities';

const {
  FN_CONFIRMSTATUS,
  FN_EX_CURRENT_INSTROPERTYPE,
  FN_EX_INSTRSTATUS,
  FN_EX_SOURCE,
  FN_ORI_PARAM_VALUE_INSTR,
  FN_ORI_PARAM_VALUE_INSTR_STK,
} = PBDicts;

/** New rows as windows, tables and other programs expect them. */
export function completeRows(topic: string, rows: TradeRow[], securities: Securities): TradeRow[] {
  for (const row of rows) {
    if (topic === 'instr') completeInstr(row);
    if (row['stkcode'] && !row['stkname']) row['stkname'] = securities.nameOf(row);
  }
  return rows;
}

/** What every reader of an instruction expects to find there, worked out once where it comes in. */
function completeInstr(row: TradeRow): void {
  fillFileTrade(row);
  row['cancelqty'] = 0;
  row[FN_EX_CURRENT_INSTROPERTYPE] = getCurrentInstrOperType(row[FN_CONFIRMSTATUS], row[FN_ORI_PARAM_VALUE_INSTR_STK]);
  row[FN_EX_INSTRSTATUS] = getInstrStatus(row);
  row[FN_EX_SOURCE] = filterInstrSource(row);
}

/** Instructions that came from a file carry its names and numbers among their parameters. */
function fillFileTrade(row: TradeRow): void {
  const instr = fileTradeOf(row[FN_ORI_PARAM_VALUE_INSTR]);
  if (!instr) return;
  row['instr_filename'] = instr['instr_filename'] || instr['cancel_filename'] || '';
  const stock = fileTradeOf(row[FN_ORI_PARAM_VALUE_INSTR_STK]);
  if (!stock) return;
  row['local_group_no'] = instr['local_group_no'] || stock['local_group_no'] || '';
  if (instr['local_group_name'] !== undefined) row['local_group_name'] = instr['local_group_name'];
  row['local_report_no'] = stock['local_report_no'] ?? '';
  row['local_cancel_no'] = stock['local_cancel_no'] ?? '';
}

function fileTradeOf(params: unknown): TradeRow | undefined {
  // most instructions have none, and reading their parameters costs more than everything else here
  if (typeof params !== 'string' || !params.includes(OriParamValue.Module.FileTrade)) return undefined;
  const group = OriParamValue.getVal(params, OriParamValue.Module.FileTrade);
  return Object.keys(group).length ? group : undefined;
}
