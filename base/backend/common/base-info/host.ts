import type { Client } from '../../../../shared/common/procedure-client';
import type { UtilityProcedures } from '../../../../shared/common/procedures';
import type { DictRow } from '../../../../shared/common/system-dict';
import type { Clock } from '../../../core/common/clock';
import type { LoadReport } from '../../../core/common/vocabulary/base-cache';
import type { LbmResult } from '../calls';
import type { CommonParams, SessionRecord } from '../session-record';

// What the base information needs of the window that it lives in.

export interface CallLbmOptions {
  /** Milliseconds. */
  timeout?: number;
  gparams?: Partial<CommonParams>;
  /** False: the caller reads the tables of `jdata` itself. */
  formatData?: boolean;
}

/** A call of the back end. It never rejects: what went wrong is in `errcode` and `errmsg`. */
export type CallLbm = (funcid: number, params?: object, options?: CallLbmOptions) => Promise<LbmResult>;

export interface ConnectorCall {
  system_id: number;
  interface_id: number;
  method?: 'GET' | 'POST';
  params?: object;
  timeout?: number;
}

/** What came of a file of the content server. */
export interface FetchedFile {
  /** Unpacked, when it arrived and is the one that was announced. */
  text?: string;
  hasArrived: boolean;
  /** Whether its digest fits; nothing for a file that did not arrive. */
  isValid?: boolean;
  error?: string;
}

export interface BaseInfoHost {
  readonly clock: Clock;
  readonly user: SessionRecord;
  readonly isBackOffice?: boolean;
  readonly callLBM: CallLbm;
  /** A call that the back end forwards to another system: the parsed body of its answer. */
  callConnector(call: ConnectorCall): Promise<unknown>;
  fetchFile(url: string, md5: string): Promise<FetchedFile>;
  /** The login window's list of what is being loaded. */
  showLoading(report: LoadReport): void;
  /** The message manager's events. */
  emit(event: string, value?: unknown): void;
  /** Keeps copies for the other windows. */
  readonly mirror?: Pick<
    Client<UtilityProcedures>,
    'sysParam' | 'fileTrade' | 'recProcessMode' | 'stock' | 'serverDict' | 'fund' | 'asset' | 'algo'
  >;
  /** The firm's dictionaries in this page. */
  initDict(rows: DictRow[]): void;
  readPrivate(key: string): unknown;
  /** For the statistics of use. */
  report(event: string, properties: Readonly<Record<string, string>>): void;
  readonly serverTime: { query(): Promise<unknown>; now(): Date };
  /** The menus that the user may use are known now. */
  refreshMenu(): void;
  /** The login has succeeded: whether it was the first of the day is the message manager's to know. */
  markLogin(): void;
}
