import { errlevel, errorOf, PBDicts as F, getStkid, type LbmAnswer, type TradeRow, textOf } from '@ob/trade';
import type { FileRecord, ResultMessage, RowNo } from './file-orders';
import { kindOfName } from './order-kinds';

// What became of the rows of a file, as its result file tells it.

/** A row, by what its result names. */
export interface FileRow {
  /** `local_report_no`, of a cancel `local_cancel_no`. */
  readonly no: RowNo;
  readonly projectid: string;
  readonly local_group_no?: string;
  readonly local_group_name?: string;
  /** Where it stands in its file, the heading being line 1. */
  readonly dataLine?: number | undefined;
}

/** Of an instruction, by the columns of its file. */
export const instrRowOf = (row: TradeRow): FileRow => ({
  no: textOf(row['local_report_no']),
  projectid: textOf(row['projectid']),
  local_group_no: textOf(row['local_group_no']),
  local_group_name: textOf(row['local_group_name']),
});

export interface RowResult {
  readonly row: FileRow;
  /** "0" when it succeeded. */
  readonly result: string;
  readonly remark: string;
  /** It is done, but its user has to see to what `remark` says. */
  readonly hasLeftover?: true;
  readonly instr_no?: string;
  readonly instrstk_no?: string;
}

/** What a row without a number is called: no result but that of a whole text is nameless, and no file can write this. */
export const UNNAMED = '\t';
export const DONE = '0';
export const OTHERS = String(errlevel.others);
/** It was never sent: something is wrong with what the row says. */
export const INVALID = String(errlevel.foValid);
export const UNKNOWN_RESULT = '系统处理异常，请在Ombrel前端确认指令信息';

export const failed = (row: FileRow, remark: string, result = OTHERS): RowResult => ({ row, result, remark });
/** Nobody can tell whether it was carried out. */
export const unknown = (row: FileRow): RowResult => failed(row, UNKNOWN_RESULT);
export const isDone = ({ result }: RowResult) => result === DONE;
export const isInvalid = ({ result }: RowResult) => result === INVALID;

/** With the numbers of the instruction that the firm has made of it. */
export function succeeded(row: FileRow, instr: TradeRow = {}): RowResult {
  const instr_no = textOf(instr[F.FN_INSTRSNO] || instr['instr_no']);
  const own = textOf(instr['instrstk_no']);
  const modification = textOf(instr[F.FN_INSTRSNOMODI]) || '0';
  const instrstk_no = own || (instr_no && `${instr_no}_${modification}_${getStkid(instr)}`);
  return { row, result: DONE, remark: '', instr_no, instrstk_no };
}

/** What the firm calls the reason of a refusal, where it has a name for it. */
export type ErrorName = (errno: unknown) => string;

export function codeOf(answer: LbmAnswer, nameOf: ErrorName): string {
  return (errorOf(answer) && nameOf(answer.errno || answer.errcode)) || OTHERS;
}

export function resultMessage(
  { kid, name }: Pick<FileRecord, 'kid' | 'name'>,
  results: readonly RowResult[],
): ResultMessage {
  const { kind, rowNo, columns: keys } = kindOfName(name)!;
  const rows = results.map(({ row, ...told }) => {
    const { no, ...of } = row;
    const number = no.startsWith(UNNAMED) ? '' : no;
    const values: TradeRow = { instr_filename: name, cancel_filename: name, [rowNo]: number, ...of, ...told };
    return keys.map((key) => values[key] ?? '');
  });
  return { type: kind, kid, nos: results.map(({ row }) => row.no), resultObj: { keys, rows } };
}
