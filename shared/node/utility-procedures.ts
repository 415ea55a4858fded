import type { Filter, OrderBy } from '../../base/backend/common/sqlite/filter';
import { isRecordKind, type RecordKind } from '../../base/backend/common/sqlite/trade-record-schema';
import { type Row, SqliteDB, type SqliteOptions } from '../../base/backend/node/sqlite/sqlite-db';
import { DbReadTradeRecord } from '../../base/backend/node/sqlite/trade-record-reader';
import { callForPage } from '../../base/core/node/page-calls';
import { BadInput, feed, type Router } from '../common/procedure-server';
import { basicZoomKey, type DatabaseName, layoutRatioKey, type UtilityProcedures } from '../common/procedures';
import type { DictRow, SystemDict } from '../common/system-dict';
import type { ConfigStore } from './config-store';

export interface UtilityServices {
  store: ConfigStore;
  dict: SystemDict;
  /** What the trading window knows of its session, by the name of the procedure that brought it. */
  session: Map<string, unknown>;
  databases: Record<DatabaseName, SqliteOptions>;
  tradeRecordFolder: string;
}

export function utilityProcedures(services: UtilityServices): Router<UtilityProcedures> {
  const { store, dict, session } = services;
  const keep = (name: string) => ({ mutation: (input: unknown) => void session.set(name, input) });
  const [opened, closed] = [feed<{ id: string }>(), feed<{ id: string }>()];
  return {
    persistantStore: {
      get: { query: (key) => store.get(text(key)) },
      set: { mutation: (input) => store.set(text(record(input)['key']), record(input)['value']) },
      getForPrivate: { query: (key) => store.getForPrivate(text(key)) },
      setForPrivate: { mutation: (input) => store.setForPrivate(text(record(input)['key']), record(input)['value']) },
    },
    zoom: {
      getLayoutRatio: { query: () => Number(store.get(layoutRatioKey)) || 1 },
      setLayoutRatio: { mutation: (ratio) => store.set(layoutRatioKey, String(positive(ratio))) },
      setBasicZoom: { mutation: (zoom) => store.set(basicZoomKey, String(positive(zoom))) },
    },
    modal: {
      open: { mutation: (modal) => opened.emit({ id: text(record(modal)['id']) }) },
      close: { mutation: (modal) => closed.emit({ id: text(record(modal)['id']) }) },
      onOpen: { subscription: opened },
      onClose: { subscription: closed },
    },
    user: {
      bindUserInfo: keep('userInfo'),
      bindUserMenu: keep('userMenu'),
      bindCanTradePid: keep('canTradePid'),
      bindServerGroup: keep('serverGroup'),
      bindSysInitStatus: keep('sysInitStatus'),
      bindPidCounts: keep('pidCounts'),
      bindFixUserFilter: keep('fixUserFilter'),
    },
    sysParam: { setAllSysParam: keep('sysParam') },
    recProcessMode: { setRecProcessMode: keep('recProcessMode') },
    fileTrade: { enableFileInterfaceExport: keep('fileInterfaceExport') },
    stock: { setStockInfoType: keep('stockInfoType') },
    serverDict: { init: { mutation: (rows) => dict.init(list(rows) as DictRow[]) } },
    fund: { setAllFund: keep('fund') },
    asset: { setAllAsset: keep('asset') },
    algo: { setAlgoComp: keep('algoComp'), setSimplifyAlgoComp: keep('simplifyAlgoComp') },
    node: {
      call: { mutation: (input) => callForPage(text(record(input)['name']), list(record(input)['args'])) },
    },
    db: { sqliteDB: databaseProcedures(services), tradeRecord: tradeRecordProcedures(services) },
  };
}

/** Running what the program's own pages ask for is the job here; values come as parameters. */
function databaseProcedures({ databases }: UtilityServices): Router<UtilityProcedures['db']['sqliteDB']> {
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
    queryTableField: { query: (input) => database(input).queryTableField(text(record(input)['table'])) },
  };
}

function tradeRecordProcedures({ tradeRecordFolder }: UtilityServices): Router<UtilityProcedures['db']['tradeRecord']> {
  const reader = () => DbReadTradeRecord.getInstance(tradeRecordFolder);
  return {
    getTradeRecord: {
      query(input) {
        const { limit = 0, offset = 0 } = record(input);
        return reader().getTradeRecord(...recordQuery(input), whole(limit), whole(offset));
      },
    },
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

function text(value: unknown): string {
  if (typeof value !== 'string') throw new BadInput('A text was expected');
  return value;
}

function record(value: unknown): Row {
  if (typeof value !== 'object' || value === null) throw new BadInput('A record was expected');
  return value as Row;
}

function list(value: unknown): unknown[] {
  if (!Array.isArray(value)) throw new BadInput('A list was expected');
  return value;
}

function positive(value: unknown): number {
  const number = Number(value);
  if (!(number > 0 && number < Number.POSITIVE_INFINITY)) throw new BadInput('A number above 0 was expected');
  return number;
}

function whole(value: unknown): number {
  if (!Number.isSafeInteger(value)) throw new BadInput('A whole number was expected');
  return value as number;
}
