import { Constants, type TradeRow, textOf } from '@ob/trade';
import { cancelNumber, validateCancelRow } from './cancel-file';
import { rowText } from './day-record';
import type { FileOrderInit, FileRecord, ResultRows, RowNo, ScanStart } from './file-orders';
import { InstrFile, nameByLine, type RowFault } from './instr-file';
import { NumberedFile } from './numbered-file';
import { type CsvLine, hasTwins, parseOrderCsv } from './order-csv';
import type { OrderKind } from './order-kinds';
import type { RowContext } from './row-context';
import { instrRowOf } from './row-results';
import { checkTaskRow, taskNumbers } from './task-row';

/** A file's rows, and what is wrong with some of them. */
export interface ReadOrders {
  /** What the record of the file says of them. */
  readonly found: Pick<FileRecord, 'sum' | 'effective' | 'invalid' | 'data' | 'minModeData'>;
  readonly keys: readonly string[];
  /** Those that are to be sent, as the file has them. */
  readonly rows: readonly (readonly unknown[])[];
  readonly faults: readonly RowFault[];
}

function fileOf({ kind }: OrderKind, context: RowContext): InstrFile | NumberedFile {
  if (kind === 'instr') return new InstrFile(context);
  if (kind === 'cancel') return new NumberedFile(context, cancelNumber, validateCancelRow);
  return new NumberedFile(context, taskNumbers[kind], checkTaskRow(kind));
}

/**
 * Undefined for a text whose first line isn't that of an order file. `used`: the numbers of its rows that were read before, as its writer
 * has gone on since. The firm's records couldn't tell a second row of that number from the first.
 */
export function readOrders(
  kind: OrderKind,
  text: string,
  context: RowContext,
  used: ReadonlySet<RowNo> = new Set(),
): ReadOrders | undefined {
  const { rowNo } = kind;
  const { keys, lines, cutOff } = parseOrderCsv(text);
  if ((!keys.includes('projectid') && !keys.includes(rowNo)) || hasTwins(keys)) return undefined;
  const file = fileOf(kind, context);
  const faults = lines.flatMap(
    (one) => brokenFault(one, cutOff, rowNo) ?? usedFault(one, used, rowNo) ?? file.take(one.row, one.line),
  );
  const faulty = new Set(faults.map(({ line }) => line));
  const { effective } = file;
  const data =
    file instanceof InstrFile ? { ...file.data, refused: faults.map(({ row }) => instrRowOf(row)) } : file.data;
  return {
    found: { sum: effective + faults.length, effective, invalid: faults.length, data },
    keys,
    rows: lines.filter(({ line }) => !faulty.has(line)).map(({ row }) => valuesOf(keys, row)),
    faults,
  };
}

/**
 * A text that the firm reads and checks. Its rows are known all the same, or nobody could say what became of them; and what
 * went out today (`sent`, as the record has it) doesn't go out again.
 */
export function readRawOrders(
  { rowNo }: OrderKind,
  text: string,
  sent: ReadonlyMap<RowNo, string> = new Map(),
): ReadOrders | undefined {
  const { keys, lines, cutOff } = parseOrderCsv(text);
  if (!keys.includes(rowNo) || hasTwins(keys)) return undefined;
  const known = new Map<RowNo, number>();
  const faults: RowFault[] = [];
  const fresh = lines.filter((one) => {
    const broken = brokenFault(one, cutOff, rowNo);
    if (broken) {
      faults.push(broken);
      return false;
    }
    const { line, row } = one;
    const no = textOf(row[rowNo]);
    const before = sent.get(no);
    // the same line again: the file is read anew
    if (no && before !== undefined && before === rowText(valuesOf(keys, row))) return false;
    const first = known.get(no);
    if (!no || (before === undefined && !first)) return known.set(no, line);
    const why = first ? `与第${first}行重复` : '今日已使用';
    faults.push({ line, row, no: nameByLine(no, line), message: `第${line}行：本地编号“${no}”${why}，本行未发送` });
    return false;
  });
  const [heading = ''] = text.split(/\r?\n/, 1);
  const isWhole = fresh.length === lines.length;
  const left = isWhole ? text : [heading, ...fresh.map((line) => line.text), ''].join('\n');
  const [effective, invalid] = [fresh.length, faults.length];
  return {
    found: { sum: effective + invalid, effective, invalid, minModeData: effective ? [left] : [] },
    keys,
    rows: fresh.map(({ row }) => valuesOf(keys, row)),
    faults,
  };
}

/** Of a line that doesn't say what it is meant to: nobody knows which value is whose. */
function brokenFault(one: CsvLine, cutOff: CsvLine | undefined, rowNo: string): RowFault | undefined {
  const { line, row, hasMore } = one;
  const reason = one === cutOff ? '内容不完整' : hasMore && '内容多于列名，请检查是否多了逗号';
  if (!reason) return undefined;
  return { line, row, no: nameByLine(textOf(row[rowNo]), line), message: `第${line}行：${reason}，本行未发送` };
}

function usedFault({ line, row }: CsvLine, used: ReadonlySet<RowNo>, rowNo: string): RowFault | undefined {
  const no = textOf(row[rowNo]);
  if (!no || !used.has(no)) return undefined;
  return {
    line,
    row,
    no: nameByLine(no, line),
    message: `第${line}行：本地编号“${no}”与该文件先写入的行重复，本行未发送`,
  };
}

const valuesOf = (keys: readonly string[], row: TradeRow) => keys.map((key) => row[key]);

/** What the result file says of rows that are wrong. */
export function faultResults({ kind, columns }: OrderKind, name: string, faults: readonly RowFault[]): ResultRows {
  const own: TradeRow = { [`${kind}_filename`]: name, result: Constants.errlevel.foValid };
  const rows = faults.map(({ row, message }) => {
    const told: TradeRow = { ...own, remark: message };
    return columns.map((column) => told[column] ?? textOf(row[column]));
  });
  return { keys: columns, rows };
}

export function rowContextOf(init: FileOrderInit, { autoScanProjectIds }: ScanStart, today: string): RowContext {
  const { asset, PB_USERINFO, permitCancelProjectIds, algoComp, supportBsflag } = init;
  return {
    uname: PB_USERINFO.uname,
    combids: new Map(asset.map(({ projectid, combid }) => [textOf(projectid), textOf(combid)])),
    isAutoScan: autoScanProjectIds !== undefined,
    autoScanProjectIds: new Set(autoScanProjectIds?.map(textOf)),
    permitCancelProjectIds: new Set(permitCancelProjectIds.map(textOf)),
    ...{ algoComp, supportBsflag, today },
  };
}
