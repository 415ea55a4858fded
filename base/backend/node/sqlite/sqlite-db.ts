import { existsSync, mkdirSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { processLog } from '../../../core/common/process-log';
import { appPaths } from '../../../core/node/env';
import { type Filter, filterParams, getQuerySql, type OrderBy } from '../../common/sqlite/filter';
import type { Column } from '../../common/sqlite/trade-record-schema';
import { RowTexts } from './row-texts';

export interface SqliteOptions {
  dbName: string;
  /** The one for this run's records unless given. */
  dbDirPath?: string;
  /** Unless false, the file's name carries the serial number of this start. */
  isRandomSuffix?: boolean;
  modeType?: 'OPEN_READONLY' | 'OPEN_READWRITE';
  /** Statements that take longer, in ms, are logged. */
  slowTimeThreshold?: number;
  /** Accepted for old callers; files are stored in the clear. */
  isNeedEncrypt?: boolean;
}

/** Field names come from the program's own tables, never from input. */
export type Field = string | Column;
export type Row = Record<string, unknown>;
export type Result<T> = { error?: Error; data: T };

/** Rows for one table. Several of them are written together or not at all. */
export interface TableWrite {
  sql: string;
  fields: readonly Field[];
  rows: readonly object[];
  /** Its value follows the fields' as the last parameter. */
  key?: string;
}

export interface SubQuery {
  tableName: string;
  tableField: string;
  filterCondition?: Filter;
  orderOptList?: readonly OrderBy[];
  limitNum?: number;
  offset?: number;
}

const instances = new Map<string, SqliteDB>();
const WHOLE_ROW = 'data_value';
const texts = new RowTexts();
const companions = ['', '-wal', '-shm'];

/**
 * One local database file, opened by the first statement. A write is one transaction that runs without a break, so
 * writes never mix; a row that fails undoes the whole write and rejects. Other processes may read meanwhile.
 */
export class SqliteDB {
  dbPath = '';
  private connection: Database.Database | undefined;
  /** Of writes, which come again and again. */
  private readonly statements = new Map<string, Database.Statement>();
  private readonly slowTime: number;

  private constructor(readonly options: SqliteOptions) {
    this.slowTime = Math.max(100, options.slowTimeThreshold ?? 1000);
  }

  /** One for each `dbName`; the first caller's options hold. */
  static getInstance(options: SqliteOptions): SqliteDB {
    const instance = instances.get(options.dbName) ?? new SqliteDB(options);
    instances.set(options.dbName, instance);
    return instance;
  }

  /** Removes a database file with its companions. Answers the error, if any. */
  static async deleteDB(path: string): Promise<unknown> {
    if (!path.endsWith('.db')) return undefined;
    try {
      await Promise.all(companions.map((ending) => rm(path + ending, { force: true })));
      processLog.info('[SqliteDB][deleteDB]success', path);
    } catch (error) {
      processLog.warn('[SqliteDB][deleteDB]failed', path, error);
      return error;
    }
  }

  /** Rejects when the file cannot be opened; the next call tries again. */
  async waitReady(): Promise<void> {
    this.open();
  }

  async createTable(table: string, columns: readonly Field[] | string): Promise<void> {
    const text = typeof columns === 'string' ? columns : columns.map(definition).join(',');
    await this.execute(`CREATE TABLE IF NOT EXISTS ${table}(${text})`);
    if (typeof columns === 'string') return;
    for (const column of columns) {
      if (typeof column === 'object' && column.isIndex) await this.createIndex(table, column.name);
    }
  }

  async createIndex(table: string, columns: string): Promise<void> {
    await this.execute(`CREATE INDEX IF NOT EXISTS ${indexName(table, columns)} ON ${table}(${columns})`);
  }

  /** A row whose key is stored already changes nothing. */
  insertData(table: string, rows: readonly object[], fields: readonly Field[]): Promise<void> {
    return this.write([{ sql: `INSERT OR IGNORE INTO ${table} VALUES (${marks(fields)})`, fields, rows }]);
  }

  insertOrUpdate(table: string, rows: readonly object[], fields: readonly Field[]): Promise<void> {
    return this.write([{ sql: `INSERT OR REPLACE INTO ${table} VALUES (${marks(fields)})`, fields, rows }]);
  }

  updateData(table: string, rows: readonly object[], fields: readonly Field[], key: string): Promise<void> {
    const set = fields.map((field) => `${fieldName(field)}=${mark(field)}`).join(',');
    return this.write([{ sql: `UPDATE ${table} SET ${set} WHERE ${key}=?`, fields, rows, key }]);
  }

  /** Everything in one transaction. */
  async write(writes: readonly TableWrite[]): Promise<void> {
    const db = this.open();
    const begin = performance.now();
    try {
      db.transaction(() => {
        for (const { sql, fields, rows, key } of writes) {
          const statement = this.statement(db, sql);
          const valuesOf = readerOf(fields);
          for (const row of rows) {
            const values = valuesOf(row as Row);
            if (key) values.push(toBindable((row as Row)[key]));
            statement.run(values);
          }
        }
      })();
    } catch (error) {
      const statements = writes.map(({ sql, rows }) => `${rows.length} x ${sql.slice(0, 60)}`);
      processLog.error(`${this.tag}[write][error] nothing was written:`, statements, error);
      throw error;
    }
    this.logTime('write', begin, writes[0]?.sql ?? '');
  }

  /** Resolves with the error, if any. */
  async run(sql: string, params: readonly unknown[] = []): Promise<Error | null> {
    const { error } = this.time('run', sql, undefined, (db) => void all(db.prepare(sql), params));
    return error ?? null;
  }

  async get(sql: string, params: readonly unknown[] = []): Promise<Result<Row | undefined>> {
    return this.time('get', sql, undefined, (db) => all(db.prepare(sql), params)[0]);
  }

  async query(sql: string, params: readonly unknown[] = []): Promise<Result<Row[]>> {
    return this.time('query', sql, [], (db) => all(db.prepare(sql), params));
  }

  queryAllTableName(): Promise<Row[]> {
    return this.rows("SELECT name FROM sqlite_master WHERE TYPE='table'");
  }

  querySingleTableName(table: string): Promise<Row[]> {
    return this.rows("SELECT name FROM sqlite_master WHERE TYPE='table' AND name=?", [table]);
  }

  queryTableField(table: string): Promise<Row[]> {
    return this.rows('SELECT * FROM pragma_table_info(?)', [table]);
  }

  querySingleData(
    table: string,
    columns: readonly Field[] | string,
    filter: Filter = '',
    orders: readonly OrderBy[] = [],
    limit = 0,
  ): Promise<Row[]> {
    const names = typeof columns === 'string' ? columns : columns.map(fieldName).join(',');
    return this.rows(`SELECT ${names} FROM ${table}${getQuerySql(filter, orders, limit)}`, filterParams(filter));
  }

  querySubData(sub: SubQuery, outer: { tableName: string; tableField: string }): Promise<Row[]> {
    const keys = `SELECT ${sub.tableField} FROM ${sub.tableName}${tail(sub)}`;
    const sql = `SELECT ${outer.tableField} FROM ${outer.tableName} WHERE ${sub.tableField} IN (${keys})`;
    return this.rows(sql, filterParams(sub.filterCondition ?? ''));
  }

  queryJoinData(sub: SubQuery, outer: { tableName: string; tableField: string }): Promise<Row[]> {
    const join = `${outer.tableName} AS a JOIN ${sub.tableName} AS b USING (${sub.tableField})`;
    return this.rows(`SELECT ${outer.tableField} FROM ${join}${tail(sub)}`, filterParams(sub.filterCondition ?? ''));
  }

  queryDataCount(table: string, filter: Filter = ''): Promise<Row[]> {
    return this.rows(`SELECT COUNT(*) AS total FROM ${table}${getQuerySql(filter)}`, filterParams(filter));
  }

  /** "EXCLUSIVE": a writer would get in now. "UNLOCKED": it would not. The names are what callers compare with. */
  async checkLockStatus(): Promise<'UNKNOWN' | 'EXCLUSIVE' | 'UNLOCKED'> {
    if (!this.dbPath) return 'UNKNOWN';
    let probe: Database.Database | undefined;
    try {
      probe = new Database(this.dbPath, { fileMustExist: true, timeout: 0 });
      probe.exec('SELECT 1; BEGIN IMMEDIATE; COMMIT');
      return 'EXCLUSIVE';
    } catch {
      return 'UNLOCKED';
    } finally {
      probe?.close();
    }
  }

  /** Statements that come later fail. */
  async close(): Promise<void> {
    this.log('关闭数据库');
    this.open().close();
  }

  /** The next statement begins a new file of the same name. */
  async deleteDB(): Promise<void> {
    this.log('删除数据库', this.dbPath);
    try {
      this.connection?.close();
    } catch (error) {
      this.log('[deleteDB][close]', error);
    }
    this.connection = undefined;
    await SqliteDB.deleteDB(this.dbPath);
  }

  log(...args: unknown[]): void {
    processLog[isDebug() ? 'debug' : 'silent'](this.tag, ...args);
  }

  private get tag(): string {
    return `[SqliteDB][${this.options.dbName}]`;
  }

  private open(): Database.Database {
    if (this.connection) return this.connection;
    const { modeType } = this.options;
    const readonly = modeType === 'OPEN_READONLY';
    let connection: Database.Database | undefined;
    try {
      this.dbPath = this.getDbPath();
      connection = new Database(this.dbPath, { readonly, fileMustExist: modeType !== undefined });
      // whole records are long: a small page holds one, and is half empty
      if (!readonly) connection.pragma('page_size = 16384');
      if (!readonly) connection.pragma('journal_mode = WAL');
      // nobody reads this run's own files after it, so they need not outlast a fault of the machine
      if (!readonly && this.options.isRandomSuffix !== false) connection.pragma('synchronous = OFF');
      // 64 MB at most: whole records of a long list lie all over the file
      connection.pragma('cache_size = -64000');
    } catch (error) {
      connection?.close();
      processLog.error(`${this.tag} db create fail, reason:`, error);
      throw error;
    }
    this.connection = connection;
    this.statements.clear();
    this.log(`${this.dbPath} create success`);
    return connection;
  }

  private getDbPath(): string {
    const { dbName, isRandomSuffix } = this.options;
    const dbDirPath = this.options.dbDirPath || appPaths.records;
    if (!existsSync(dbDirPath)) mkdirSync(dbDirPath, { recursive: true });
    const stem = dbName.replace(/\.db$/, '');
    return join(dbDirPath, isRandomSuffix === false ? `${stem}.db` : `${stem}_${process.env['APP_START_SN']}.db`);
  }

  private statement(db: Database.Database, sql: string): Database.Statement {
    const statement = this.statements.get(sql) ?? db.prepare(sql);
    this.statements.set(sql, statement);
    return statement;
  }

  private async execute(sql: string): Promise<void> {
    const error = await this.run(sql);
    if (error) throw error;
  }

  private async rows(sql: string, params?: readonly unknown[]): Promise<Row[]> {
    const { error, data } = await this.query(sql, params);
    if (error) throw error;
    return data;
  }

  private time<T>(what: string, sql: string, nothing: T, work: (db: Database.Database) => T): Result<T> {
    const begin = performance.now();
    try {
      const data = work(this.open());
      this.logTime(what, begin, sql, Array.isArray(data) ? data.length : undefined);
      return { data };
    } catch (error) {
      processLog.error(`[SqliteDB][${what}][error] sql:`, sql, 'reason:', error);
      return { error: error instanceof Error ? error : new Error(String(error)), data: nothing };
    }
  }

  private logTime(what: string, begin: number, sql: string, count?: number): void {
    const timeCost = Math.round(performance.now() - begin);
    if (isDebug()) this.log(`[${what}][end]`, { count, timeCost, sql });
    else if (timeCost > this.slowTime) this.log(`[${what}][slow]`, { count, timeCost, sql });
  }
}

export function indexName(table: string, columns: string): string {
  return `${table}_${columns.replace(/[^A-Za-z0-9]/g, '_')}_index`;
}

/** The place of each column's value in a statement. */
export function marks(columns: readonly Field[]): string {
  return columns.map(mark).join(',');
}

/** Whole records come as bytes, and are text all the same. */
export function mark(column: Field): string {
  return fieldName(column) === WHOLE_ROW ? 'CAST(? AS TEXT)' : '?';
}

/** One value for each column: `data_value` gets the whole row as JSON text, a missing value `fallback`. */
export function generateRowData(columns: readonly Field[], row: Row, fallback: unknown = null): unknown[] {
  return columns.map((column) => {
    const name = fieldName(column);
    return name === WHOLE_ROW ? JSON.stringify(row) : toBindable(row[name] ?? fallback);
  });
}

const readers = new WeakMap<readonly Field[], (row: Row) => unknown[]>();

/**
 * The same for thousands of rows: a function with the names written out reads a record many times faster than a loop over
 * names. They are the program's own.
 */
function readerOf(columns: readonly Field[]): (row: Row) => unknown[] {
  const known = readers.get(columns);
  if (known) return known;
  const values = columns.map(fieldName).map((name) => (name === WHOLE_ROW ? 'null' : `row[${JSON.stringify(name)}]`));
  const read = new Function('row', `return [${values}]`) as (row: Row) => unknown[];
  const whole = columns.findIndex((column) => fieldName(column) === WHOLE_ROW);
  const reader = (row: Row) => {
    const found = read(row);
    for (let at = 0; at < found.length; at++) {
      const value = found[at];
      if (typeof value !== 'string' && typeof value !== 'number') found[at] = toBindable(value);
    }
    if (whole >= 0) found[whole] = texts.of(row);
    return found;
  };
  readers.set(columns, reader);
  return reader;
}

/** SQLite knows no flags, dates and lists. */
function toBindable(value: unknown): unknown {
  if (typeof value === 'boolean') return Number(value);
  if (value === undefined || value === null) return null;
  if (typeof value !== 'object' || value instanceof Uint8Array) return value;
  if (value instanceof Date) return value.getTime();
  return Array.isArray(value) ? value.join(',') : JSON.stringify(value);
}

function all(statement: Database.Statement, params: readonly unknown[]): Row[] {
  const values = params.map(toBindable);
  if (statement.reader) return statement.all(values) as Row[];
  statement.run(values);
  return [];
}

function tail({ filterCondition, orderOptList, limitNum, offset }: SubQuery): string {
  return getQuerySql(filterCondition, orderOptList, limitNum, offset);
}

function fieldName(field: Field): string {
  return typeof field === 'string' ? field : field.name;
}

function definition(column: Field): string {
  if (typeof column === 'string') return column;
  return [column.name, column.type, column.suffix].filter(Boolean).join(' ');
}

function isDebug(): boolean {
  return Boolean(process.env['OB_DEBUG']);
}
