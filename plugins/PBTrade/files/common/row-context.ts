import type { TradeRow } from '@ob/trade';

/** What the rows of order files are held against: whose they are, and what may be done by files. */
export interface RowContext {
  readonly uname: string;
  /** Accounts of the user by `projectid`, with their `combid`. */
  readonly combids: ReadonlyMap<string, string>;
  readonly isAutoScan: boolean;
  readonly autoScanProjectIds: ReadonlySet<string>;
  readonly permitCancelProjectIds: ReadonlySet<string>;
  /** Algorithms as they may be named in files. */
  readonly algoComp: unknown;
  /** The directions that the firm takes from files, by commas; all where it is missing. */
  readonly supportBsflag?: string | undefined;
  /** By the server's clock, "YYYYMMDD". */
  readonly today: string;
}

/** What is wrong with a row of the line, '' when it may be sent. `checkInstrRow` and `validateCancelRow` are two. */
export type CheckRow = (row: TradeRow, line: number, context: RowContext) => string;
