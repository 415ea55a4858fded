import { join } from 'node:path';
import type { Filter, OrderBy } from '../../base/backend/common/sqlite/filter';
import { isRecordKind, type RecordKind } from '../../base/backend/common/sqlite/trade-record-schema';
import { type Row, SqliteDB, type SqliteOptions } from '../../base/backend/node/sqlite/sqlite-db';
import { DbReadTradeRecord, deleteSqliteDB } from '../../base/backend/node/sqlite/trade-record-reader';
import type { Clock } from '../../base/core/common/clock';
import type { AppPaths } from '../../base/core/node/env';
import type { ProcessHost } from '../../shell/node/process';
import { BadInput, PortSocketServer, type Router } from '../common/procedure-server';
import type { DatabaseName, UtilityProcedures } from '../common/procedures';
import { list, record, text, whole } from './input';

interface TableServices {
  databases: Record<DatabaseName, SqliteOptions>;
  tradeRecordFolder: string;
}

/** The process that reads and writes the local tables for every page. A statement keeps it as long as it takes. */
export function startTables(
  host: Pick<ProcessHost, 'onPort'>,
  { userData, log, records }: Pick<AppPaths, 'userData' | 'log' | 'records'>,
  clock: Clock,
): void {
  const services: TableServices = {
    databases: { sdb: { dbName: 'sdb', dbDirPath: join(userData, 'sqlite'), isRandomSuffix: false } },
    tradeRecordFolder: records,
  };
  const db = { sqliteDB: databaseProcedures(services), tradeRecord: tradeRecordProcedures(services) };
  const server = new PortSocketServer({ db });
  host.onPort((port) => server.addPort(port));
  // earlier versions kept the records with the logs, wherever those were
  for (const root of new Set([join(userData, 'log'), log])) void deleteSqliteDB(root, clock.now());
}

/** Running what the program's own pages ask for is the job here; values come as parameters. */
function databaseProcedures({ databases }: TableServices): Router<UtilityProcedures['db']['sqliteDB']> {
  const database = (input: unknown) => {
    const { db = 'sdb' } = record(input);
    if (!Object.hasOwn(databases, text(db))) throw new BadInput(`No database "${db}"`);
    return SqliteDB.getInstance(databases[db as DatabaseName]);
  };
  const statement = (input: unknown) => {
    const { sql, params = [] } = record(input);
    return [text(sql), list(params)] as const;
  };
  const rows = (input: unknown) => {
    const { table, rows, fields } = record(input);
    return [text(table), list(rows) as Row[], list(fields) as string[]] as const;
  };
  const columns = (input: unknown) => {
    const { columns } = record(input);
    return typeof columns === 'string' ? columns : (list(columns) as string[]);
  };
  const answer = <T>({ error, data }: { error?: Error | null; data: T }) => ({ error: error?.message, data });
  return {
    query: { query: async (input) => answer(await database(input).query(...statement(input))) },
    get: { query: async (input) => answer(await database(input).get(...statement(input))) },
    run: {
      mutation: async (input) => answer({ error: await database(input).run(...statement(input)), data: undefined }),
    },
    insertData: { mutation: (input) => database(input).insertData(...rows(input)) },
    insertOrUpdate: { mutation: (input) => database(input).insertOrUpdate(...rows(input)) },
    createTable: { mutation: (input) => database(input).createTable(text(record(input)['table']), columns(input)) },
    createIndex: {
      mutation: (input) => database(input).createIndex(text(record(input)['table']), text(record(input)['columns'])),
    },
    queryAllTableName: { query: (input) => database(input).queryAllTableName() },
    checkLockStatus: { query: (input) => database(input).checkLockStatus() },
    queryTableField: { query: (input) => database(input).queryTableField(text(record(input)['table'])) },
  };
}

function tradeRecordProcedures({ tradeRecordFolder }: TableServices): Router<UtilityProcedures['db']['tradeRecord']> {
  const reader = () => DbReadTradeRecord.getInstance(tradeRecordFolder);
  return {
    getTradeRecord: {
      query(input) {
        const { limit = 0, offset = 0 } = record(input);
        return reader().getTradeRecord(...recordQuery(input), whole(limit), whole(offset));
      },
    },
    getKeys: { query: (input) => reader().getKeys(...recordQuery(input)) },
    getDataCount: {
      query(input) {
        const [kind, filter] = recordQuery(input);
        return reader().getDataCount(kind, filter);
      },
    },
    loadAllData: { query: (input) => reader().loadAllData(...recordQuery(input)) },
    loadAllDataWithPages: { query: (input) => reader().loadAllDataWithPages(...recordQuery(input)) },
    getAsset: { query: (projectid) => reader().getAsset(projectid) },
    getAllAsset: { query: () => reader().getAllAsset() },
    getInstr: { query: (instrsno) => reader().getInstr(instrsno) },
  };
}

function recordQuery(input: unknown): [RecordKind, Filter, OrderBy[]] {
  const { kind, filter = '', orders = [] } = record(input);
  if (!isRecordKind(kind)) throw new BadInput(`No trade records of kind "${kind}"`);
  const condition =
    typeof filter === 'string'
      ? filter
      : { text: text(record(filter)['text']), params: list(record(filter)['params']) };
  const sorted = list(orders).map((one) => {
    const { columnName, order } = record(one);
    // the heading of a grid names the column
    if (!/^\w+$/.test(text(columnName))) throw new BadInput(`No column "${columnName}"`);
    return { columnName: text(columnName), order: order === 'DESC' ? 'DESC' : 'ASC' } as const;
  });
  return [kind, condition, sorted];
}
