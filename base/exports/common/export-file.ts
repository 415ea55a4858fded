import type { TradeRow } from '../../core/common/trade/row';
import type { GridColumn } from '../../ui/common/grid/types';

/** What a cell of a file holds. Numbers can be added up there; texts are never taken for formulas. */
export type Cell = string | number;

/** Rows at once, or piece by piece where there are too many. */
export type ExportRows = Iterable<TradeRow> | AsyncIterable<readonly TradeRow[]>;

/** A file of an export, or a sheet of one. */
export interface ExportFileSpec {
  fileName?: string;
  getFileName?(): string;
  /** Those with the same one are the sheets of one workbook, which has this name. */
  groupName?: string;
  sheetName?: string;
  columns: readonly GridColumn[];
  /** Rows hold values: what only a drawing shows isn't in the file. */
  data?: ExportRows;
  /** Asked when the export begins. */
  getData?(): ExportRows | undefined | Promise<ExportRows | undefined>;
  /** The values of a row that its columns show, worked out when it is written. */
  viewOf?(row: TradeRow): TradeRow;
  sheetMethod?(sheet: { columns: readonly GridColumn[]; data: readonly TradeRow[] }): SheetCustomization;
}

/** Places are counted from 0, as in `merges` and `defaultStyleRows`, but for `cellFontStyleInfo`. */
export interface SheetCustomization {
  /** The whole sheet, instead of a header with a line for each row. */
  sheetData?: readonly (readonly unknown[])[];
  /** Lines behind the rows. */
  footer?: readonly (readonly Cell[])[];
  /** The lines that look like headers: the first one unless given. */
  defaultStyleRows?: readonly number[];
  /** Counted from 1. */
  cellFontStyleInfo?: readonly { position: { row: number; col: number }; argbColor: string }[];
  /** Widths in pixels or characters. */
  cols?: readonly { wpx?: number; wch?: number }[];
  /** Heights in pixels or points. */
  rows?: readonly ({ hpx?: number; hpt?: number } | undefined)[];
  merges?: readonly { s: { r: number; c: number }; e: { r: number; c: number } }[];
  /** How many rows are reported. */
  totalData?: number;
}

export interface SettledFile {
  fullPath: string;
  totalData: number;
  /** Why it wasn't written, for the user. */
  errmsg?: string | undefined;
}

export interface ExportResult {
  settledFiles: SettledFile[];
  totalFile: number;
  totalData: number;
  /** The first one of a file, or why nothing was written. */
  errmsg?: string | undefined;
}

/** Of an export that still runs, or has ended. */
export interface ExportReport extends Partial<ExportResult> {
  isIdle: boolean;
  /** Rows that were handed over for writing. */
  written?: number;
  /** From 0 to 1, where it is known how many rows there are. */
  part?: number;
}

export type ExportType = 'xlsx' | 'csv';

// What a page tells the thread that writes. A file is followed by its sheets and these by their rows.

export interface ExportOrder {
  folder: string;
  fileType: ExportType;
  /** All files go into one archive of this name. */
  zipName?: string | undefined;
}

export interface SheetLooks {
  name: string;
  /** In characters. */
  widths?: readonly (number | undefined)[] | undefined;
  /** In points. */
  heights?: readonly (number | undefined)[] | undefined;
  headerLines: readonly number[];
  fonts?: SheetCustomization['cellFontStyleInfo'];
  merges?: SheetCustomization['merges'];
}

export type ToWriter =
  | { k: 'file'; name: string }
  | { k: 'sheet'; looks: SheetLooks }
  | { k: 'rows'; rows: readonly (readonly Cell[])[] }
  /** Of the sheet. How many rows it reports. */
  | { k: 'sheetEnd'; totalData: number }
  | { k: 'fileEnd' }
  | { k: 'end' };

export type FromWriter = { k: 'taken' } | { k: 'settled'; file: SettledFile } | { k: 'end' };
