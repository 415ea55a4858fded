import { isRecord } from '../../../core/common/trade/row';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';
import type { Table } from './table';

// Large sets of base information lie on the content server as gzip files, each announced with its digest. The terminal
// learns of them by function 2803008 of system 2803, whose answer is a JSON body like that of the online registration.

export interface BaseInfoFile {
  /** Ends in "/", the function's number and ".gz". */
  url: string;
  /** Of the file as it lies there. */
  md5: string;
  funcId: number;
}

/** By function number; funds over the counter have a file of securities of their own, "44050_W". */
export type BaseInfoFiles = Readonly<Record<string, BaseInfoFile>>;

export interface BaseInfoFilesAnswer {
  /** "0" is success. */
  errorCode: string;
  errorMsg: string;
  /** `enabled`: whether terminals shall use the files. */
  data?: { enabled: boolean; files: BaseInfoFiles };
}

export const OTC_FUNDS_FILE = `${PB_LBM.QUERY_STOCK_INFO}_W`;

/** What is packed in a file. Only the first table counts. */
export interface BaseInfoFileContent {
  data: Table[];
}

export function readBaseInfoFiles(answer: unknown): { enabled: boolean; files: BaseInfoFiles } | undefined {
  const data = isRecord(answer) && String(answer['errorCode']) === '0' ? answer['data'] : undefined;
  if (!isRecord(data) || !isRecord(data['files'])) return undefined;
  const files = Object.entries(data['files']).flatMap(([key, file]) => {
    if (!isRecord(file) || typeof file['url'] !== 'string' || typeof file['md5'] !== 'string') return [];
    return [[key, { url: file['url'], md5: file['md5'], funcId: Number(file['funcId']) }] as const];
  });
  return { enabled: data['enabled'] === true, files: Object.fromEntries(files) };
}

/** The table in an unpacked file's text, or nothing. Throws what the parser throws. */
export function readFileTable(text: string): Table | undefined {
  const content: unknown = JSON.parse(text);
  const [table] = isRecord(content) && Array.isArray(content['data']) ? (content['data'] as unknown[]) : [];
  if (!isRecord(table) || !Array.isArray(table['columns']) || !Array.isArray(table['rows'])) return undefined;
  return { columns: table['columns'].map(String), rows: table['rows'].filter(Array.isArray) };
}
