import type { ConditionFoType, FoProgressStatus, FoType, TradeRow } from '@ob/trade';
import type { OrderKind } from './order-kinds';
import type { FileRow } from './row-results';

// What the window and the thread that reads and writes order files tell each other.
//
// The thread takes a file by renaming it, records it on disk, and only then hands it over. The window sends nothing before
// the thread has recorded that it begins to. Each row gets its line in the day's result file once. So whatever ends when,
// the next start knows which rows have no result yet, and whether they may have reached the firm.
//
// Files of tasks go the same way, with a thread of their own: `file-desks.ts` tells the two apart.

type Values<T> = T[keyof T];
export type FileType = Values<typeof FoType> | Values<typeof ConditionFoType>;
export type FileProgress = Values<typeof FoProgressStatus>;

/**
 * A row's name within its file: `local_report_no`, of cancels `local_cancel_no`. A file that uses one twice is wrong there.
 */
export type RowNo = string;

/** What stands where in `toInstrRowArray`, as requests call it. The firm isn't told what has no name. */
export const instrCells = [
  ...['projectid', 'combid', 'pricemode', 'realpricetype', 'price', 'instrqty', '', 'market', 'stkcode', 'hedgeflag'],
  ...['bsflag', '', '', '', '', 'ori_paramvalue', 'local_report_no', 'strategy_id', 'paramvalue', 'credit_flag'],
] as const;

/** An instruction as it is sent, in the order of `instrCells`, and the line of the file that it stands on. */
export interface InstrRow {
  readonly data: readonly unknown[];
  readonly dataLine: number;
}

export interface InstrData {
  readonly instr: InstrRow[];
  readonly ft: InstrRow[];
  /** Rows that are one instruction for each account, by `local_group_no`. */
  readonly combine: Record<
    string,
    {
      /** `local_group_name` */
      name?: string;
      projectids: Record<string, (readonly unknown[])[]>;
      dataLines: Record<string, number[]>;
    }
  >;
  /** What isn't sent. A cancel may mean it all the same. */
  readonly refused?: readonly FileRow[];
}

/** A file that was taken. Numbers of rows count its data rows. */
export interface FileRecord {
  /** "process_", the name without ".csv", "_st" and `start_format`. */
  readonly kid: string;
  readonly order: number;
  /** When it was read, by the server's clock: "YYYY-MM-DD HH:mm:ss.SSS", and the same as "YYYYMMDDHHmmssSSS". */
  readonly start: string;
  readonly start_format: string;
  /** Of what its writer has added later: when the first part was read. A group may have rows in both. */
  readonly began?: string;
  readonly name: string;
  readonly type: FileType;
  progressStatus: FileProgress;
  sum: number;
  effective: number;
  invalid: number;
  successNum: number;
  failNum: number;
  end?: string;
  perform?: string;
  remark: string;
  instr_checked?: boolean;
  /** Its valid rows: `InstrData`, or the rows of a file with cancels as they were read. */
  data?: InstrData | TradeRow[];
  /** In its place, where the firm reads the file: texts, each with the heading, each sent as one request. */
  minModeData?: string[];
  vaildAuthErrorMsg?: string[];
}

/** What tells a file from an earlier one of its name. */
export const readingOf = ({ began, start_format }: Pick<FileRecord, 'began' | 'start_format'>): string =>
  began ?? start_format;

/** Files by their kinds. */
export type FileBatch = Readonly<Partial<Record<OrderKind['kind'], FileRecord[]>>>;

/** Lines for the day's result file: `rows` have a value for each of `keys`. */
export interface ResultRows {
  readonly keys: readonly string[];
  readonly rows: readonly (readonly unknown[])[];
}

/**
 * `WriteResult`, asked: it is kept and tried again until it is on disk, and answered with true only then. The
 * window gives a thread that took the place of another what was not answered, and says at the end what was not written.
 */
export interface ResultMessage {
  readonly type: OrderKind['kind'];
  /** Of the file that the rows belong to. */
  readonly kid: string;
  /**
   * The rows by name, in the order of `resultObj.rows`; a second result of one row is dropped. "" stands for a whole text
   * that the firm refused.
   */
  readonly nos: readonly RowNo[];
  readonly resultObj: ResultRows;
}

/** `sendMonitorMsg`, asked: what has become of files. What begins to be sent has to be recorded first. */
export interface MonitorMessage {
  /** As the list shows them, without their rows. */
  readonly datas: readonly FileRecord[];
}

/** Its answer. With a text nothing was recorded, and nothing may be sent. */
export interface MonitorAnswer {
  readonly errmsg: string;
}

/** What an earlier run has left of a file, given in answer to `InitData`. */
export interface LeftFile {
  /** `successNum` and `failNum` count the results that are on disk. */
  readonly record: FileRecord;
  /**
   * Rows without a result, as the file had them. Nothing of them was sent where `record.progressStatus` is "1"; else the
   * firm has to be asked.
   */
  readonly rows: readonly TradeRow[];
}

export interface InitAnswer {
  /** All files of today, the ones that are done included; without `data`. */
  readonly files: readonly LeftFile[];
  /** Why the record of today could not be read. Nothing is scanned then. */
  readonly errmsg: string;
}

/** `InitData` */
export interface FileOrderInit {
  /** Accounts of the user: `projectid` and `combid`. */
  readonly asset: readonly { readonly projectid: string; readonly combid: string }[];
  readonly PB_USERINFO: { readonly uname: string };
  /** Accounts that may cancel by files. */
  readonly permitCancelProjectIds: readonly string[];
  /** How many files are handed over at once, and after how many milliseconds the next ones. */
  readonly bfCacheDequeueNum: number;
  readonly bfCacheDequeueTime: number;
  /** The user's folder of today's logs. */
  readonly userDirPath: string;
  /** Algorithms as they may be named in files. */
  readonly algoComp: unknown;
  /** `FILE_ORDER_SUPPORT_BSFLAG`: the directions that the firm takes from files, by commas; all where it is missing. */
  readonly supportBsflag?: string;
  /** For results of an earlier run, which are written before a scan begins. */
  readonly fileConfig?: Partial<FileConfig>;
}

export interface FileConfig {
  readonly importFileCode: string;
  readonly exportFileCode: string;
  readonly exportFileMode: string;
}

/** `ReadFilesStart` and `ManualStart` */
export interface ScanStart {
  readonly filePath: string;
  readonly scanInterval: number;
  readonly fileConfig: FileConfig;
  /** The firm reads the files, not the terminal. */
  readonly isSpeedMode: boolean;
  /** One growing file for instructions and one for cancels, in place of many. */
  readonly isSingleFileMode: boolean;
  readonly isTradeDate: boolean;
  /** Accounts that may order by themselves; with automatic scans only. */
  readonly autoScanProjectIds?: readonly string[];
  /** Bytes for one request of a growing file. */
  readonly maxReadSize?: number;
}

/** `AutoScanConfrim`: it has begun, or ended. */
export interface ScanState {
  readonly status: 'start' | 'cease';
}

/** `FileScanError`: what the user has to see to; "" when it is over. */
export interface ScanError {
  readonly FoScanError: string;
}

/**
 * Asked when the terminal ends: results that wait are written, for 2.5 seconds at most. What the
 * answer tells goes to the user; "" when everything is in its file.
 */
export interface FinishAnswer {
  readonly errmsg: string;
}

/** `WriteLog`: a line for the logs that users read, by a file's `kid` or "scan". */
export interface LogMessage {
  readonly tag: string;
  readonly text: string;
  readonly isError?: boolean;
}
