import {
  PBDicts as F,
  FoType,
  fileModeOriValue,
  type fileModeType,
  GSDT_DIRECTIONCTRL,
  instr_sub_type_const,
  instrSource,
  isFtMarket,
  numberOf,
  OriParamValue,
  PB_GSDT_BUSIN_CLASS,
  PB_GSDT_InstrType,
  type TradeRow,
  textOf,
  toDataset,
} from '@ob/trade';
import { type FileIndex, fileOf } from '../../data/common/instr-index';
import { requestTables, tableOf } from '../../data/common/request-tables';
import { inForce } from '../../rules/common/instr-actions';
import { defaultInstrParams } from '../../rules/common/instr-requests';
import { type FileRecord, type InstrData, instrCells, readingOf } from './file-orders';
import type { FileRow } from './row-results';

// What the firm is asked to do with the rows of a file. Each request names the file and when it was read, and the firm keeps
// that with what it makes of it.

export type FileMode = keyof typeof fileModeType;

/** One request, and the rows that it carries. */
export interface FileRequest {
  readonly rows: readonly FileRow[];
  params(): TradeRow;
}

const { FileTrade } = OriParamValue.Module;
const at = (name: (typeof instrCells)[number]) => instrCells.indexOf(name);
const [PROJECT, MARKET, NUMBER, ALGORITHM] = [at('projectid'), at('market'), at('local_report_no'), at('strategy_id')];
const columns = instrCells.flatMap((name, index) => (name ? [{ name, index }] : []));

/** An instruction for each row, and for a group one an account: the firm files an instruction under one. */
export function instrRequests(
  file: Pick<FileRecord, 'name' | 'start_format' | 'began'>,
  { instr, ft, combine }: InstrData,
  mode: FileMode,
  nextKey: () => number,
): FileRequest[] {
  const ask = (cells: readonly (readonly unknown[])[], lines: readonly (number | undefined)[], group?: Group) => ({
    rows: cells.map((row, index) => rowOf(row, lines[index], group)),
    params: () => instrParams(file, cells, mode, nextKey(), group),
  });
  const single = [...instr, ...ft].map(({ data, dataLine }) => ask([data], [dataLine]));
  const groups = Object.entries(combine).flatMap(([no, { name = '', projectids, dataLines }]) =>
    Object.entries(projectids).flatMap(([projectid, cells]) =>
      // shares and futures, and what an algorithm carries out, are instructions of their own
      [...new Set(cells.map(kindOf))].map((kind) => {
        const chosen = cells.flatMap((row, index) => (kindOf(row) === kind ? [index] : []));
        const lines = chosen.map((index) => dataLines[projectid]?.[index]);
        return ask(
          chosen.map((index) => cells[index]!),
          lines,
          { no, name },
        );
      }),
    ),
  );
  return [...single, ...groups];
}

/** All rows of a file, as cancels name them. */
export function rowsIn({ instr, ft, combine, refused = [] }: InstrData): FileRow[] {
  const groups = Object.entries(combine).flatMap(([no, { projectids }]) =>
    Object.values(projectids).flatMap((rows) => rows.map((cells) => rowOf(cells, undefined, { no, name: '' }))),
  );
  return [...[...instr, ...ft].map(({ data }) => rowOf(data, undefined)), ...groups, ...refused];
}

interface Group {
  readonly no: string;
  readonly name: string;
}

const isFutures = (cells: readonly unknown[]) => isFtMarket(textOf(cells[MARKET]));
const isAlgorithmic = (cells: readonly unknown[]) => Boolean(cells[ALGORITHM]);
const kindOf = (cells: readonly unknown[]) => `${isFutures(cells)}${isAlgorithmic(cells)}`;

function rowOf(cells: readonly unknown[], dataLine: number | undefined, group?: Group): FileRow {
  const [no, projectid] = [textOf(cells[NUMBER]), textOf(cells[PROJECT])];
  return { no, projectid, dataLine, ...(group && { local_group_no: group.no, local_group_name: group.name }) };
}

function instrParams(
  file: Pick<FileRecord, 'name' | 'start_format' | 'began'>,
  cells: readonly (readonly unknown[])[],
  mode: FileMode,
  fileOrderKey: number,
  group?: Group,
): TradeRow {
  const [first = []] = cells;
  const startTime = readingOf(file);
  const told = columns.filter(({ index }) =>
    cells.some((row) => ![undefined, null, ''].includes(row[index] as string)),
  );
  const sentAs = (value: unknown) => (typeof value === 'object' && value ? JSON.stringify(value) : (value ?? ''));
  const local = { local_group_no: group?.no ?? '', local_group_name: group?.name ?? '' };
  return {
    ...defaultInstrParams({
      instrtype: group ? PB_GSDT_InstrType.Combine : PB_GSDT_InstrType.Single,
      instrsource: instrSource.fileOrder,
      ...(isAlgorithmic(first) && { instrsubtype: instr_sub_type_const.algo }),
      ...(isFutures(first) && {
        businclass: PB_GSDT_BUSIN_CLASS.FUTURE,
        bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY,
      }),
    }),
    local_group_no: local.local_group_no,
    ori_paramvalue: OriParamValue.setVal('{}', FileTrade, {
      ...{ instr_filename: { name: file.name, startTime, fileOrderKey }, ...local, fileMode: fileModeOriValue[mode] },
    }),
    instrstk: toDataset(
      told.map((column) => column.name),
      cells.map((row) => told.map(({ index }) => sentAs(row[index]))),
    ),
  };
}

/** A row of a file with cancels. */
export interface CancelRow extends FileRow {
  /** `local_no` is the number of a group, not of one instruction. */
  readonly isGroup: boolean;
  readonly local_no: string;
}

export function cancelRowOf(row: TradeRow): CancelRow {
  const [no, projectid, local_no] = ['local_cancel_no', 'projectid', 'local_no'].map((name) => textOf(row[name]));
  return { no: no!, projectid: projectid!, local_no: local_no!, isGroup: textOf(row['group_flag']) === '1' };
}

type Index = Pick<FileIndex, 'proIdMap'>;

const instrsOf = ({ proIdMap }: Index, { projectid, isGroup, local_no }: CancelRow) =>
  Object.values(proIdMap[projectid]?.[isGroup ? 'local_group_no' : 'local_report_no'][local_no] ?? {});

/** What a cancel means: of a number that several files have used, what the last one of them has brought. */
export function instrsMeant(index: Index, row: CancelRow): TradeRow[] {
  const known = instrsOf(index, row);
  const last = known.map(startOf).sort().at(-1);
  return known.filter((instr) => startOf(instr) === last);
}

export function instrsToCancel(meant: readonly TradeRow[]): readonly TradeRow[] {
  const open = meant.filter(isOpen);
  // the firm says why the others can't be taken back
  return open.length ? open : meant;
}

const isOpen = (instr: TradeRow) =>
  inForce.has(textOf(instr[F.FN_INSTRSTKSTATUS])) && numberOf(instr[F.FN_MATCHQTY]) !== numberOf(instr[F.FN_INSTRQTY]);
const startOf = (instr: TradeRow) => fileOf(instr).startTime;

/** The instruction keeps the name of its own file; beside it stands the one that has taken it back. */
export function cancelParams(
  file: Pick<FileRecord, 'name' | 'start_format'>,
  { no, isGroup }: CancelRow,
  instrs: readonly TradeRow[],
  mode: FileMode,
): TradeRow {
  const [first = {}] = instrs;
  const own = fileOf(first);
  const { name, startTime } = own.name ? own : { name: file.name, startTime: file.start_format };
  const stored = OriParamValue.getVal(first[F.FN_ORI_PARAM_VALUE_INSTR], FileTrade);
  const marked = instrs.map((instr) => {
    const params = textOf(instr[F.FN_ORI_PARAM_VALUE_INSTR_STK]) || '{}';
    const known = OriParamValue.getVal(params, FileTrade);
    return {
      ...instr,
      [F.FN_ORI_PARAM_VALUE_INSTR_STK]: OriParamValue.setVal(params, FileTrade, { ...known, local_cancel_no: no }),
    };
  });
  return {
    ...{ approveflag: '0', cancelreason: '', autoflag: '0' },
    local_group_no: isGroup ? textOf(first[F.FN_LOCAL_GROUP_NO]) : '',
    ori_paramvalue: OriParamValue.setVal('{}', FileTrade, {
      cancel_filename: { name, startTime, cancel_filename: file.name, cancelStartTime: file.start_format },
      ...{ local_group_no: stored['local_group_no'] ?? '', local_group_name: stored['local_group_name'] ?? '' },
      fileMode: fileModeOriValue[mode],
    }),
    instrstk: tableOf(requestTables.cancelInstr, marked),
  };
}

// What the firm's records show of a row. The same file name may come again: when it was read tells its readings apart.

export interface SentRecords {
  readonly index: Index;
  /** Instructions by the number that a file gave them. */
  getFastFileOrder(local_report_no: string): Iterable<TradeRow>;
}

type Reading = Pick<FileRecord, 'name' | 'type' | 'start_format' | 'began'>;

export function shownOf(records: SentRecords, file: Reading, row: FileRow): TradeRow | undefined {
  if (file.type === FoType.instr) {
    return [...records.getFastFileOrder(row.no)].find((instr) => {
      const { name, startTime } = fileOf(instr);
      const isOfAccount = numberOf(instr[F.FN_PROJECTID]) === numberOf(row.projectid);
      return isOfAccount && name === file.name && startTime === readingOf(file);
    });
  }
  const isTaken = (instr: TradeRow) => {
    const { cancel_filename = file.name, cancelStartTime = file.start_format } = fileOf(instr);
    // texts are read by the firm, which doesn't note where a cancel came from
    const isSame = cancel_filename === file.name && cancelStartTime === file.start_format;
    return isSame && textOf(instr[F.FN_LOCAL_CANCEL_NO]) === row.no;
  };
  const known = instrsOf(records.index, row as CancelRow);
  const taken = known.find(isTaken);
  // of a group some may have been left
  const isLeft = (instr: TradeRow) => startOf(instr) === startOf(taken!) && isOpen(instr) && !isTaken(instr);
  return taken && !known.some(isLeft) ? taken : undefined;
}
