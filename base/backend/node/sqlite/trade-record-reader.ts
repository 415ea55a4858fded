import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { formatDate } from '../../../core/common/date';
import { processLog } from '../../../core/common/process-log';
import { isFolderHeld } from '../../../core/node/file-lock';
import { type Filter, filterParams, filterText, getQuerySql, type OrderBy } from '../../common/sqlite/filter';
import { isRecordKind, type RecordKind, recordTables, sortedBy } from '../../common/sqlite/trade-record-schema';
import { type Row, SqliteDB } from './sqlite-db';
import { tradeRecordDb } from './trade-record-writer';

export interface RecordList {
  data: Row[];
  total: number;
}

/** In a filter: nothing can match, so nothing is asked. */
const emptyMark = '__EMPTY_DATA__';
const pageSize = 5000;
const dayMs = 86_400_000;

/** Reads the trade records of this run, whole and in the order asked for. Never writes. */
export class DbReadTradeRecord {
  private static instance: DbReadTradeRecord | undefined;

  /** One a process; the first folder holds. */
  static getInstance(folder = '', isNeedEncrypt = false): DbReadTradeRecord {
    DbReadTradeRecord.instance ??= new DbReadTradeRecord(folder, isNeedEncrypt);
    return DbReadTradeRecord.instance;
  }

  private readonly db: SqliteDB;

  private constructor(dbDirPath: string, isNeedEncrypt: boolean) {
    this.db = SqliteDB.getInstance({
      dbName: tradeRecordDb,
      dbDirPath,
      isNeedEncrypt,
      modeType: 'OPEN_READONLY',
    });
  }

  async getTradeRecord(
    kind: RecordKind,
    filter: Filter = '',
    orders: readonly OrderBy[] = [],
    limit = 0,
    offset = 0,
  ): Promise<Row[]> {
    if (filterText(filter).includes(emptyMark)) return [];
    const { name, twin } = recordTables[kind];
    // Sorting keys alone and then fetching the records of one page is many times faster than sorting the records.
    // The limit, -1 for none, makes SQLite keep the order of the inner part.
    const keys = `SELECT kid FROM ${name} AS b${getQuerySql(filter, withDay(kind, orders), limit || -1, offset)}`;
    const sql = `SELECT data_value FROM (${keys}) CROSS JOIN ${twin?.name ?? name} USING (kid)`;
    const { error, data } = await this.db.query(sql, filterParams(filter));
    if (error) throw error;
    return data.map((row) => JSON.parse(String(row['data_value'])) as Row);
  }

  /** The keys of all records in the order asked for: who reads by them misses none that others push on meanwhile. */
  async getKeys(kind: RecordKind, filter: Filter = '', orders: readonly OrderBy[] = []): Promise<unknown[]> {
    if (filterText(filter).includes(emptyMark)) return [];
    const sql = `SELECT kid FROM ${recordTables[kind].name}${getQuerySql(filter, withDay(kind, orders))}`;
    const { error, data } = await this.db.query(sql, filterParams(filter));
    if (error) throw error;
    return data.map(({ kid }) => kid);
  }

  async getDataCount(kind: RecordKind, filter: Filter = ''): Promise<{ total: number }[]> {
    if (filterText(filter).includes(emptyMark)) return [{ total: 0 }];
    return (await this.db.queryDataCount(recordTables[kind].name, filter)) as { total: number }[];
  }

  /** Page by page, so that others get their turn. Rejects when a page can't be read: a part would look like all. */
  async loadAllDataWithPages(
    kind: RecordKind,
    filter: Filter = '',
    orders: readonly OrderBy[] = [],
  ): Promise<RecordList> {
    const [count] = await this.getDataCount(kind, filter);
    const total = count?.total ?? 0;
    const data: Row[] = [];
    for (let offset = 0; offset < total; offset += pageSize) {
      const page = await this.getTradeRecord(kind, filter, orders, pageSize, offset);
      for (const row of page) data.push(row);
      await new Promise((resolve) => setImmediate(resolve));
    }
    return { data, total };
  }

  /** All records by their keys, some at a time: what others push on meanwhile moves none to a page that was read. */
  async *eachPage(kind: string): AsyncGenerator<Row[]> {
    if (!isRecordKind(kind)) throw new Error(`There is no table for "${kind}"`);
    const byKey = [{ columnName: 'kid', order: 'ASC' }] as const;
    let filter: Filter = '';
    for (;;) {
      const page = await this.getTradeRecord(kind, filter, byKey, pageSize);
      yield page;
      if (page.length < pageSize) return;
      filter = { text: 'kid > ?', params: [page.at(-1)?.['kid']] };
      await new Promise((resolve) => setImmediate(resolve));
    }
  }

  async loadAllData(kind: RecordKind, filter: Filter = '', orders: readonly OrderBy[] = []): Promise<RecordList> {
    const data = await this.getTradeRecord(kind, filter, orders);
    return { data, total: data.length };
  }

  getAsset(projectid: unknown): Promise<Row> {
    return this.getOne('asset', 'projectid', projectid);
  }

  getAllAsset(): Promise<Row[]> {
    return this.getTradeRecord('asset');
  }

  getInstr(instrsno: unknown): Promise<Row> {
    return this.getOne('instr', 'instrsno', instrsno);
  }

  /** Empty when there is none, and also when there are several. */
  private async getOne(kind: RecordKind, column: string, value: unknown): Promise<Row> {
    const found = await this.getTradeRecord(kind, { text: `${column} = ?`, params: [value] }, [], 2);
    return found.length === 1 ? (found[0] ?? {}) : {};
  }
}

function withDay(kind: RecordKind, orders: readonly OrderBy[]): OrderBy[] {
  return orders.flatMap((one) => sortedBy(kind, one.columnName).map((columnName) => ({ ...one, columnName })));
}

/**
 * Every run has its databases in the folder of the day on which it began. Those of the 2nd to 7th day back are removed,
 * unless a terminal that was left on still reads and writes them.
 */
export async function deleteSqliteDB(logRoot: string, now: number): Promise<void> {
  for (let back = 2; back <= 7; back++) {
    const folder = join(logRoot, formatDate('yyyyMMdd', new Date(now - back * dayMs)), 'sys', 'sqlite');
    try {
      if (existsSync(folder) && !isFolderHeld(folder)) await rm(folder, { recursive: true, force: true });
    } catch (error) {
      processLog.warn('数据库删除失败', folder, error);
    }
  }
}
