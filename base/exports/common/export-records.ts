import { TIMED_OUT } from '../../backend/common/calls';
import { errorOf } from '../../core/common/dataset';
import { isRecord, type TradeRow, textOf } from '../../core/common/trade/row';

// Exports that the firm makes of what is too much for a terminal to ask for, and what becomes of them.

export const exportStates = { running: '1', done: '2', failed: '3' } as const;

/** A task of today. The firm tells of it again under the same `msgid` when it has come further. */
export interface ExportRecord {
  readonly msgid: string;
  /** Without an extension. */
  readonly file_name: string;
  readonly file_suffix: string;
  /** Where the firm keeps the file, packed, once it is there. */
  readonly file_path: string;
  readonly export_status: string;
  /** HHmmss */
  readonly create_time: string;
  /** Why there is no file. */
  readonly remark: string;
}

export function exportRecordOf(row: unknown): ExportRecord | undefined {
  if (!isRecord(row) || !textOf(row['msgid']) || !textOf(row['export_status'])) return undefined;
  const of = (name: keyof ExportRecord) => textOf(row[name]);
  return {
    ...{ msgid: of('msgid'), file_name: of('file_name'), file_suffix: of('file_suffix'), file_path: of('file_path') },
    ...{ export_status: of('export_status'), create_time: of('create_time').padStart(6, '0'), remark: of('remark') },
  };
}

/** What is told last stands first. */
export function withRecord(records: readonly ExportRecord[], record: ExportRecord): readonly ExportRecord[] {
  return [record, ...records.filter(({ msgid }) => msgid !== record.msgid)];
}

/** What the firm is to export: the answer of one of its interfaces. */
export interface ExportConfig {
  readonly export_interface_id: number;
  readonly param: TradeRow;
  readonly file_name: string;
  readonly field_list?: readonly TradeRow[];
  readonly interface_resp_type?: string;
  readonly file_suffix?: string;
  readonly page_status?: string;
  readonly export_status?: string;
}

export const exportTaskOf = (config: ExportConfig, cust_path: string): TradeRow => ({
  ...{ interface_resp_type: '1', file_suffix: 'csv', page_status: '0', field_list: [], export_status: '1' },
  ...config,
  cust_path,
});

export interface ExportAnswer {
  readonly errorCode: string;
  readonly errorMsg: string;
  readonly data?: unknown;
  /** No answer came, or none that can be read: what became of it is unknown. */
  readonly isLost?: boolean;
}

/** Other systems of the firm answer records or texts of them; the way there has errors of its own. */
export function exportAnswerOf(answer: unknown): ExportAnswer {
  const given = typeof answer === 'string' ? parsed(answer) : answer;
  if (!isRecord(given)) return { errorCode: '-1', errorMsg: '没有应答', isLost: true };
  const code = textOf(given['errorCode'] ?? given['errcode'] ?? errorOf(given)?.errcode);
  const errorCode = code || '-1';
  const errorMsg = textOf(given['errorMsg'] || given['errmsg']) || (errorCode === '0' ? '' : `错误码${errorCode}`);
  const isLost = !code || Number(code) === TIMED_OUT || given['isUnreadable'] === true;
  return { errorCode, errorMsg, data: given['data'], isLost };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
