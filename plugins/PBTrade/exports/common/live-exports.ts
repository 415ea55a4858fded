import type { ApiQueryExportName, ExportCVSStatus, ExportSource, TradeRow } from '@ob/trade';

// What the window and the thread that keeps the export files say to each other.
//
// The window hands over settings, and gets one answer to each: what runs now, or what became of a full export once it is
// written. Records come to the thread from the push side and the local tables, never by way of the window.

/** The thread that keeps the files up to date. Another one of the same program writes what has become of tasks. */
export const LIVE_EXPORTS = 'WKExportCVS';
export const TASK_EXPORTS = 'WKConditionExport';

/** A login with all of a long day's records takes less. */
export const LOADED_WITHIN = 60_000;
export const NOT_LOADED = '交易记录尚未加载完整，暂不能导出';
export const THREAD_ENDED = '导出线程意外中断';

type Values<T> = T[keyof T];
export type ExportState = Values<typeof ExportCVSStatus>;
export type Source = Values<typeof ExportSource>;
/** Files whose rows the window asks the firm for. */
export type QueriedFile = Values<typeof ApiQueryExportName> | 'task_detail';

export type ExportFlag =
  | 'assetFlag'
  | 'holdFlag'
  | 'orderFlag'
  | 'matchFlag'
  | 'newstkFlag'
  | 'credit.contractFlag'
  | 'algoFlag'
  | 'special.contractFlag'
  | 'collateralFlag';

export interface CloseMarketTime {
  readonly hh: string;
  readonly mm: string;
}

/** As the user has saved it. */
export interface ExportConfig {
  /** The folder; "" while none is chosen. */
  readonly filePath: string;
  /** How often, in milliseconds, money and holdings are written while `hasExportTime` is on; five minutes where it is empty. */
  readonly exportInterval: number | string;
  readonly hasExportTime?: boolean;
  readonly closeMarketTime?: readonly CloseMarketTime[];
  /** Files end with a line end. */
  readonly endLineBreak?: boolean;
  /** For one hand-over: everything is to be written once, now. */
  readonly isFullExport?: boolean;
  /** What the user chose last; "" before he ever did. */
  readonly handle: ExportState | '';
}

/** What users choose; `page/live-exports.ts` adds the rest of `LiveExportInit`. */
export interface ExportSettings {
  readonly exportStore: {
    readonly exportTime: {
      readonly realTime: { readonly isCheck: boolean };
      /** `time`: how often it is looked whether a closing time has come, in milliseconds. */
      readonly after: { readonly isCheck: boolean; readonly time: number };
    };
  };
  readonly exportConfig: ExportConfig;
  /** By product. */
  readonly exportUserConfig: Readonly<Record<string, Partial<Record<ExportFlag, boolean>>>>;
}

/** `WKExportCVS.Init`, asked. It takes the place of everything that was handed over before. */
export interface LiveExportInit extends ExportSettings {
  readonly pbtradesettingctrl: { readonly can_setting_export_realtime?: boolean };
  /** "mini": the firm sends rows as files have them. "records": they are made of the records that windows show. */
  readonly rows: 'mini' | 'records';
  /** Accounts: `fundid`, `projectid`, `busiflag`, `creditflag`. */
  readonly asset: readonly TradeRow[];
  readonly fileConfig: { readonly exportFileMode: string; readonly exportFileCode: string };
  /** Today's new issues, once the firm has told them; `isStar` marks those of the STAR market, which has quotas of its own. */
  readonly ipoInfo?: readonly TradeRow[] | undefined;
  /** Quotas for them: `projectid`, `market`, `limitqty`, `isStar`. */
  readonly secuidDatasAll: readonly TradeRow[];
  readonly projectMarketMap: Readonly<Record<string, readonly string[]>>;
  /** Order files have no quotes behind backslashes. */
  readonly isReplaceOrderSpecialSymbol?: boolean;
  /** The log has each order row as it was before that. */
  readonly isWriteOrderLog?: boolean;
}

/** The answer. A full export is answered when its files are written, or weren't. */
export interface LiveExportAnswer {
  readonly status: ExportState;
  /** What wasn't done, and why, for the user; "" when all was. */
  readonly errmsg: string;
  /** Of files that are only written when they change: what was written now, for their log. */
  readonly written?: readonly string[];
}

/** `Export.ApiQuery`, asked: rows that the window got from the firm, by names of fields. The answer comes when they are written. */
export interface QueriedData {
  readonly exportSource: Source;
  readonly exportFileName: QueriedFile;
  readonly data: readonly TradeRow[];
  /** Its closing time was over when exports began: a file that is there stays as it is. */
  readonly isLate?: boolean;
  /** A file that has these rows already stays as it is. */
  readonly isKept?: boolean;
}

/** `WKExportCVS.ErrorMsg`, pushed: what the user has to see to while files wait for it; "" when it is over. */
export interface ExportTrouble {
  readonly errmsg: string;
}
