import { ConditionFoType, FoConditionResFields, FoResFields, FoType, formatDate } from '@ob/trade';
import type { FileType } from './file-orders';

// Which files are read, in what order, and what they are called on their way: dropped as "instr_12.csv", taken as
// "processing_20240305093000123_7_3f9a01bc_instr_12.csv", put away as "done/20240305/instr_12.csv". Those of tasks are
// dropped as "task_new.20240305093000.csv".

export interface OrderKind {
  /** What names begin with. */
  readonly kind: 'instr' | 'cancel' | 'task_new' | 'task_cancel' | 'task_modify';
  /** Among the kinds of one folder. */
  readonly type: FileType;
  readonly caption: string;
  /** What the log calls the sending of its rows. */
  readonly step: string;
  /** The column that names a row. */
  readonly rowNo: string;
  readonly columns: readonly string[];
}

/** In the order in which they are handed over. */
export const orderKinds: readonly OrderKind[] = [
  {
    kind: 'instr',
    type: FoType.instr,
    ...{ caption: '报单', step: '[doExec-fileDoOrder] [报单文件]' },
    rowNo: 'local_report_no',
    columns: FoResFields.instr,
  },
  {
    kind: 'cancel',
    type: FoType.cancel,
    ...{ caption: '撤单', step: '[doExec-fileDoCancel] [撤单文件]' },
    rowNo: 'local_cancel_no',
    columns: FoResFields.cancel,
  },
];

/** In the order in which they are read. */
export const taskKinds: readonly OrderKind[] = [
  {
    kind: 'task_new',
    type: ConditionFoType.task_new,
    caption: '任务创建',
    step: '[doExec-conditionDoOrder] [任务创建]',
    rowNo: 'local_task_no',
    columns: FoConditionResFields.task_new,
  },
  {
    kind: 'task_cancel',
    type: ConditionFoType.task_cancel,
    caption: '任务停止',
    step: '[doExec-conditionDoOrder] [任务停止]',
    rowNo: 'local_cancel_no',
    columns: FoConditionResFields.task_cancel,
  },
  {
    kind: 'task_modify',
    type: ConditionFoType.task_modify,
    caption: '任务修改',
    step: '[doExec-conditionDoOrder] [任务修改]',
    rowNo: 'local_modify_no',
    columns: FoConditionResFields.task_modify,
  },
];

const allKinds = [...orderKinds, ...taskKinds];

export function kindOf(kind: OrderKind['kind']): OrderKind {
  return allKinds.find((one) => one.kind === kind)!;
}

export const kindOfName = (name: string): OrderKind | undefined => findOrderFiles([name], allKinds)[0]?.kind;

export interface FoundFile {
  readonly name: string;
  readonly kind: OrderKind;
}

const ORDER_FILE = /^([^_]+)_(\d+).*\.csv$/i;
const TASK_FILE = /^(task_[^.]+)(?:\.(.+))?\.csv$/i;

/**
 * The order files among the names of a folder: kind after kind, of each the greatest number first. Changes of tasks go in their order:
 * of two that wait for the terminal the later one has to hold.
 */
export function findOrderFiles(names: readonly string[], kinds = orderKinds): FoundFile[] {
  const found = names.flatMap((name) => {
    const task = TASK_FILE.exec(name);
    const [, begin, stamp = ''] = task ?? ORDER_FILE.exec(name) ?? [];
    const at = kinds.findIndex(({ kind }) => kind === begin);
    const kind = kinds[at];
    // those of tasks are times, and compared as they stand
    return kind ? [{ name, kind, at, number: task ? stamp : BigInt(stamp) }] : [];
  });
  const turn = ({ kind }: FoundFile) => (kind.kind === 'task_modify' ? -1 : 1);
  found.sort((a, b) => a.at - b.at || turn(a) * compare(b.number, a.number) || compare(a.name, b.name));
  return found.map(({ name, kind }) => ({ name, kind }));
}

function compare<T extends bigint | string>(a: T, b: T): number {
  return a < b ? -1 : a > b ? 1 : 0;
}

/** No program that drops orders names its files so. */
const PREFIX = 'processing_';
const TAKEN = new RegExp(`^${PREFIX}(\\d{17})_(\\d+)_([0-9a-f]{8})_(.+)$`);

export interface TakenFile {
  /** Its own name. */
  readonly name: string;
  /** When it was taken, as "YYYYMMDDHHmmssSSS", and its running number. */
  readonly moment: string;
  readonly order: number;
  /** Whose record has it. Another user, or another machine, may have used the folder before. */
  readonly owner: string;
  /** Of what its writer has added later: the moment of the first part. */
  readonly began?: string;
}

export function takenName({ name, moment, order, owner }: TakenFile): string {
  return `${PREFIX}${moment}_${order}_${owner}_${name}`;
}

/** Undefined for a name that nobody gave to a file by taking it. */
export function takenFileOf(name: string): TakenFile | undefined {
  const [, moment = '', order, owner = '', own] = TAKEN.exec(name) ?? [];
  return own ? { name: own, moment, order: Number(order), owner } : undefined;
}

/** Where a file is put that has the name of an earlier one. */
export function nameWithMoment(name: string, moment: string): string {
  return `${name.replace(/\.csv$/i, '')}.${moment}.csv`;
}

export const momentOf = (time: Date) => formatDate('yyyyMMddhhmmssS', time);
export const dayOf = (time: Date) => formatDate('yyyyMMdd', time);
