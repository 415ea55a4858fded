import {
  type Column,
  isRecordKind,
  type RecordKind,
  recordTables,
  sortedBy,
} from '../../common/sqlite/trade-record-schema';
import { indexName, mark, marks, SqliteDB, type TableWrite } from './sqlite-db';

export const tradeRecordDb = 'tradeRecord';

/**
 * Stores the trade records that the firm pushes. Rows wait for the tables of their kind. The searchable columns and the
 * whole records are written in one transaction, so that a reader never finds one without the other.
 *
 * Keeping indexes doubles the work of a write. So a table is without them until its first many records are there; what is
 * read meanwhile is as right, and comes later.
 */
export class DbWriteTradeRecord {
  private readonly db: SqliteDB;
  private readonly tables = new Map<string, Promise<void>>();

  constructor(folder = '', isNeedEncrypt = false) {
    this.db = SqliteDB.getInstance({ dbName: tradeRecordDb, dbDirPath: folder, isNeedEncrypt });
  }

  /** A kind without columns has no table. */
  createTable(kind: string): Promise<void> {
    if (!isRecordKind(kind)) return Promise.resolve();
    const created = this.create(kind);
    // whoever writes rows of the kind hears of the failure; the caller here need not wait
    created.catch(() => undefined);
    this.tables.set(kind, created);
    return created;
  }

  /** A record that is stored already stays as it is. */
  writeToDb(kind: string, rows: readonly object[]): Promise<void> {
    return this.write(kind, rows, (table, columns) => `INSERT OR IGNORE INTO ${table} VALUES (${marks(columns)})`);
  }

  /** Changes stored records, found by `kid`; a field that a row lacks becomes null. */
  updateData(kind: string, rows: readonly object[]): Promise<void> {
    const sql = (table: string, columns: readonly Column[]) =>
      `UPDATE ${table} SET ${columns.map((column) => `${column.name}=${mark(column)}`).join(',')} WHERE kid=?`;
    return this.write(kind, rows, sql, 'kid');
  }

  /** New records are added, stored ones replaced. Of two rows with one `kid` the later counts. */
  upsert(kind: string, rows: readonly object[]): Promise<void> {
    return this.write(kind, rows, (table, columns) => {
      const set = columns.slice(1).map(({ name }) => `${name}=excluded.${name}`);
      return `INSERT INTO ${table} VALUES (${marks(columns)}) ON CONFLICT(kid) DO UPDATE SET ${set.join(',')}`;
    });
  }

  /** Makes the indexes that the table lacks. */
  async index(kind: string): Promise<void> {
    const created = this.tables.get(kind);
    if (!created || !isRecordKind(kind)) return;
    await created;
    const { name } = recordTables[kind];
    for (const column of indexedColumns(kind)) await this.db.createIndex(name, column);
  }

  /** Removes all records of the kind, and the indexes. */
  async clear(kind: string): Promise<void> {
    const created = this.tables.get(kind);
    if (!created || !isRecordKind(kind)) return;
    await created;
    const { name, twin } = recordTables[kind];
    const removals = [
      ...indexedColumns(kind).map((column) => `DROP INDEX IF EXISTS ${indexName(name, column)}`),
      ...[name, ...(twin ? [twin.name] : [])].map((table) => `DELETE FROM ${table}`),
    ];
    await this.db.write(removals.map((sql) => ({ sql, fields: [], rows: [{}] })));
  }

  log(text: string): void {
    this.db.log(text);
  }

  private async create(kind: RecordKind): Promise<void> {
    const { name, columns, twin } = recordTables[kind];
    await this.db.createTable(
      name,
      columns.map((column) => ({ ...column, isIndex: false })),
    );
    if (twin) await this.db.createTable(twin.name, twin.columns);
  }

  private async write(
    kind: string,
    rows: readonly object[],
    sql: (table: string, columns: readonly Column[]) => string,
    key?: string,
  ): Promise<void> {
    const created = this.tables.get(kind);
    if (!created || !isRecordKind(kind)) throw new Error(`No table was made for "${kind}"`);
    await created;
    const { name, columns, twin } = recordTables[kind];
    const writes: TableWrite[] = [{ sql: sql(name, columns), fields: columns, rows, key }];
    if (twin) writes.push({ sql: sql(twin.name, twin.columns), fields: twin.columns, rows, key });
    await this.db.write(writes);
  }
}

function indexedColumns(kind: RecordKind): string[] {
  return recordTables[kind].columns.filter(({ isIndex }) => isIndex).map(({ name }) => sortedBy(kind, name).join());
}
