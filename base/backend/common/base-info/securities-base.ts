import type { Client } from '../../../../shared/common/procedure-client';
import type { UtilityProcedures } from '../../../../shared/common/procedures';
import type { Channel } from '../../../../shell/common/types';
import { Sequencer } from '../../../core/common/async';
import type { Clock } from '../../../core/common/clock';
import { processLog } from '../../../core/common/process-log';
import { isRecord, type TradeRow, textOf } from '../../../core/common/trade/row';
import { newMessageId } from '../envelope';
import { columnFor, type SearchOptions } from './search';
import { type Listed, stockKey } from './security-map';

// The securities in a local database, for programs that have no window to ask. The trading window writes them there
// after its login; a terminal that runs beside it leaves the base alone. Windows themselves read their own memory.

export type SecurityKind = 'stockInfo' | 'futuresInfo' | 'bondInfo';
export type BaseDatabase = Client<UtilityProcedures>['db']['sqliteDB'];

/** On the channel "sqliteDbWriteFinish". `datas` are the rows that were given. */
export interface WriteNotice {
  type: 'single' | 'all';
  datas: readonly TradeRow[];
  fixMessage: TradeRow;
  table: SecurityKind;
  action: 'put' | 'delete';
}

/** How long a writer that has died may keep others from writing. */
const LEASE = 120_000;
/** Rows in one message to the database's process. */
const BATCH = 200;
const SEARCHED = 1000;

export class SecuritiesBase {
  private readonly writes = new Sequencer();
  private readonly columns = new Map<SecurityKind, string[]>();
  private readonly name = newMessageId();

  constructor(
    private readonly db: BaseDatabase,
    private readonly clock: Clock,
    private readonly notices?: Pick<Channel, 'postMessage'>,
  ) {}

  /**
   * Replaces a kind's rows, unless the base holds that version of them already. False when it was left as it is. A write
   * that breaks off leaves no version, and the next one begins anew. Every row has a `stkid`. They are read a few at a
   * time, so that the window goes on.
   */
  save(kind: SecurityKind, version: string, names: Iterable<string>, rows: Iterable<TradeRow>): Promise<boolean> {
    return this.writes.queue(async () => {
      if ((await this.note(kind)) === version || !(await this.claim())) return false;
      const columns = [...new Set(['stkid', ...names])].filter((column) => /^\w+$/.test(column));
      await this.setNote(kind, '');
      await this.run(`DROP TABLE IF EXISTS ${kind}`);
      const fields = columns.map((name) => ({
        ...{ name, type: 'TEXT' as const, isIndex: ['stkcode', 'market', 'spellid'].includes(name) },
        ...(name === 'stkid' && { suffix: 'PRIMARY KEY' }),
      }));
      await this.db.createTable.mutate({ table: kind, columns: fields });
      await this.db.createIndex.mutate({ table: kind, columns: 'stkcode,market' });
      this.columns.set(kind, columns);
      await this.insert(kind, rows);
      await this.setNote(kind, version);
      await this.setNote(WRITER, '0');
      this.notices?.postMessage({
        type: 'all',
        datas: [],
        fixMessage: {},
        table: kind,
        action: 'put',
      } satisfies WriteNotice);
      return true;
    });
  }

  /** The next `save` writes the kind anew, whatever version is there. */
  forget(kind: SecurityKind): Promise<void> {
    return this.writes.queue(async () => {
      await this.note(kind);
      await this.setNote(kind, '');
    });
  }

  /** Adds rows, or changes the fields that they carry. Other windows hear of it. */
  put(kind: SecurityKind, rows: readonly TradeRow[], fixMessage: TradeRow = {}): Promise<void> {
    return this.change(kind, 'put', rows, fixMessage, async () => {
      const known = new Map((await this.getItems(kind, rows as never)).map((row) => [keyOf(row), row]));
      const merged = rows.map((row) => ({ ...known.get(keyOf(row)), ...row }));
      await this.insert(kind, merged);
    });
  }

  delete(kind: SecurityKind, rows: readonly Listed[], fixMessage: TradeRow = {}): Promise<void> {
    return this.change(kind, 'delete', rows as never, fixMessage, async () => {
      const { text, params } = among(rows);
      if (text) await this.run(`DELETE FROM ${kind} WHERE ${text}`, params);
    });
  }

  async getItems(kind: SecurityKind, wanted: readonly Listed[]): Promise<TradeRow[]> {
    const { text, params } = among(wanted);
    return text ? this.select(kind, text, params) : [];
  }

  /** Those that begin with the keyword, then others that hold it. */
  async query(kind: SecurityKind, given: string, options: SearchOptions<TradeRow> = {}): Promise<TradeRow[]> {
    const { limit = 8, filter = () => true, isAutoPinyin, isAllowEmptyKeyword } = options;
    const keyword = given.trim().toUpperCase();
    if (!keyword && !isAllowEmptyKeyword) return [];
    const columns = await this.columnsOf(kind);
    const named = options.keyField ?? columnFor(keyword, isAutoPinyin);
    const column = named === 'name' && !columns.includes('name') ? 'stkname' : named;
    if (!columns.includes(column)) return [];

    const conditions = [
      ...listConditions(options.conditions?.and, columns, 'IN'),
      ...listConditions(options.conditions?.not, columns, 'NOT IN'),
    ];
    const find = (pattern: string) => {
      const text = [`${column} LIKE ? ESCAPE '\\'`, ...conditions.map((one) => one.text)].join(' AND ');
      const params = [pattern, ...conditions.flatMap((one) => one.params)];
      return this.select(kind, `${text} ORDER BY stkcode LIMIT ${SEARCHED}`, params);
    };
    const literal = keyword.replace(/[\\%_]/g, '\\$&');
    const found = (await find(`${literal}%`)).filter(filter);
    if (limit && found.length < limit) {
      const known = new Set(found.map(keyOf));
      found.push(...(await find(`%${literal}%`)).filter((row) => !known.has(keyOf(row)) && filter(row)));
    }
    return limit ? found.slice(0, limit) : found;
  }

  async getCount(kind: SecurityKind): Promise<number> {
    if (!(await this.columnsOf(kind)).length) return 0;
    const [row] = await this.read(`SELECT COUNT(*) AS total FROM ${kind}`);
    return Number(row?.['total']);
  }

  private change(
    table: SecurityKind,
    action: WriteNotice['action'],
    datas: readonly TradeRow[],
    fixMessage: TradeRow,
    write: () => Promise<void>,
  ): Promise<void> {
    return this.writes.queue(async () => {
      if (!datas.length || !(await this.columnsOf(table)).length) return;
      await write();
      this.notices?.postMessage({ type: 'single', datas, fixMessage, table, action } satisfies WriteNotice);
    });
  }

  private async insert(table: SecurityKind, rows: Iterable<TradeRow>): Promise<void> {
    const fields = await this.columnsOf(table);
    let batch: TradeRow[] = [];
    const write = async () => {
      if (batch.length) await this.db.insertOrUpdate.mutate({ table, rows: batch, fields });
      batch = [];
    };
    for (const row of rows) if (batch.push(row) === BATCH) await write();
    await write();
  }

  private async columnsOf(table: SecurityKind): Promise<string[]> {
    const known = this.columns.get(table);
    if (known) return known;
    const columns = (await this.db.queryTableField.query({ table })).map(({ name }) => textOf(name));
    if (columns.length) this.columns.set(table, columns);
    return columns;
  }

  private async select(kind: SecurityKind, condition: string, params: readonly unknown[]): Promise<TradeRow[]> {
    if (!(await this.columnsOf(kind)).length) return [];
    return this.read(`SELECT * FROM ${kind} WHERE ${condition}`, params);
  }

  private async read(sql: string, params: readonly unknown[] = []): Promise<TradeRow[]> {
    const { error, data } = await this.db.query.query({ sql, params: [...params] });
    if (error) throw new Error(error);
    return data;
  }

  private async run(sql: string, params: readonly unknown[] = []): Promise<void> {
    const { error } = await this.db.run.mutate({ sql, params: [...params] });
    if (error) throw new Error(error);
  }

  // Notes: the version of each kind that is there whole, and who writes until when.

  private async note(name: string): Promise<string> {
    await this.run('CREATE TABLE IF NOT EXISTS baseNotes(name TEXT PRIMARY KEY, value TEXT)');
    const [row] = await this.read('SELECT value FROM baseNotes WHERE name=?', [name]);
    return textOf(row?.['value']);
  }

  private setNote(name: string, value: string): Promise<void> {
    return this.run('INSERT OR REPLACE INTO baseNotes VALUES (?,?)', [name, value]);
  }

  /** One statement, so that of two terminals only one gets it. No lease ends later than one that begins now: the clock was set back. */
  private async claim(): Promise<boolean> {
    const now = this.clock.now();
    const mine = `${now + LEASE} ${this.name}`;
    const sql = `INSERT INTO baseNotes VALUES (?,?) ON CONFLICT(name) DO UPDATE SET value=excluded.value
      WHERE CAST(value AS INTEGER) NOT BETWEEN ? AND ?`;
    await this.run(sql, [WRITER, mine, now + 1, now + LEASE]);
    const isMine = (await this.note(WRITER)) === mine;
    if (!isMine) processLog.info('[sdb] another terminal writes the securities base');
    return isMine;
  }
}

const WRITER = 'writer';

export function isWriteNotice(message: unknown): message is WriteNotice {
  return isRecord(message) && Array.isArray(message['datas']) && typeof message['table'] === 'string';
}

function keyOf(row: TradeRow): string {
  return stockKey(textOf(row['market']), textOf(row['stkcode']));
}

interface Condition {
  text: string;
  params: readonly unknown[];
}

function among(wanted: readonly Listed[]): Condition {
  return {
    text: wanted.length ? `(market, stkcode) IN (VALUES ${wanted.map(() => '(?,?)').join()})` : '',
    params: wanted.flatMap(({ market, stkcode }) => [market, stkcode]),
  };
}

function listConditions(
  given: Readonly<Record<string, unknown>> = {},
  columns: readonly string[],
  operator: 'IN' | 'NOT IN',
): Condition[] {
  return Object.entries(given).flatMap(([column, values]) => {
    if (!Array.isArray(values) || !columns.includes(column)) return [];
    return [{ text: `${column} ${operator} (${values.map(() => '?').join()})`, params: values }];
  });
}
