import type { Client } from '../../../shared/common/procedure-client';
import type { UtilityProcedures } from '../../../shared/common/procedures';
import { type Filter, filterParams, filterText, type OrderBy } from '../../backend/common/sqlite/filter';
import { type RecordKind, recordTables } from '../../backend/common/sqlite/trade-record-schema';
import type { TradeRow } from '../../core/common/trade/row';
import type { Condition } from './list-filter';
import { joined } from './search-conditions';

// The day's records in the local tables, as lists read them.

/** The tables as pages reach them. */
export type RecordTables = Pick<
  Client<UtilityProcedures>['db']['tradeRecord'],
  'getTradeRecord' | 'getDataCount' | 'getKeys'
>;

export interface RecordPage {
  data: TradeRow[];
  total: number;
}

/** Records that travel at once: more would hold up the page that reads them. */
const AT_ONCE = 500;

/** Records by their keys, in the order of these. One that is gone is left out. */
export async function* recordsOf(
  tables: RecordTables,
  kind: RecordKind,
  keys: readonly unknown[],
): AsyncGenerator<TradeRow[]> {
  for (let at = 0; at < keys.length; at += AT_ONCE) {
    const params = keys.slice(at, at + AT_ONCE);
    const filter = { text: `kid in (${params.map(() => '?').join()})`, params };
    const found = new Map(
      (await tables.getTradeRecord.query({ kind, filter })).map((row) => [String(row['kid']), row]),
    );
    yield params.flatMap((key) => {
      const row = found.get(String(key));
      return row ? [row] : [];
    });
  }
}

export interface LoaderOptions {
  orderBy: OrderBy;
  /** Takes several orders, with some that always follow. */
  isList?: boolean;
  /** A page size of 0 means all. */
  mayBeUnlimited?: boolean;
}

const PAGE = 5000;

/** A page of one kind of record, with the condition and the order that its owner has set. */
export class RecordLoader {
  defaultCondition: Filter = '';
  condition: Filter = '';
  orderBy: readonly OrderBy[];
  defaultOrderBy: readonly OrderBy[] = [];
  pageSize = PAGE;
  offset = 0;
  private latest = 0;

  constructor(
    private readonly tables: () => RecordTables,
    readonly kind: RecordKind,
    private readonly options: LoaderOptions,
  ) {
    this.orderBy = [options.orderBy];
  }

  /** Of the page that the records are for: it holds whatever the user asks. */
  setDefalutCondition(condition: Filter): void {
    this.defaultCondition = condition;
  }
  setCondition(condition: Filter): void {
    this.condition = condition;
  }
  setOrderBy(orders: OrderBy | readonly OrderBy[]): void {
    const own = 'columnName' in orders ? [orders] : orders;
    this.orderBy = this.options.isList ? withDefaults(own, this.defaultOrderBy) : own.slice(0, 1);
  }
  setDefaultOrderBy(orders: readonly OrderBy[]): void {
    this.defaultOrderBy = orders;
  }
  /** Pages are counted from 1. */
  setPagination(page: number, size?: number): void {
    this.pageSize = (this.options.mayBeUnlimited ? size : size || undefined) ?? PAGE;
    this.offset = this.pageSize * (page - 1);
  }

  getTradeRecord(condition: Filter, orders: readonly OrderBy[] = [], limit = 0, offset = 0): Promise<TradeRow[]> {
    const filter = this.asked(condition);
    return this.tables().getTradeRecord.query({ kind: this.kind, filter, orders: [...orders], limit, offset });
  }
  getDataCount(condition: Filter): Promise<{ total: number }[]> {
    return this.tables().getDataCount.query({ kind: this.kind, filter: this.asked(condition) });
  }

  /**
   * The page, and how many records there are under the same condition. Rejects when they can't be read: no records would
   * be another answer. Of several questions the latest counts; the others get nothing.
   */
  async loadData(): Promise<RecordPage | undefined> {
    const question = ++this.latest;
    const { condition, orderBy, pageSize, offset } = this;
    try {
      const [data, [count]] = await Promise.all([
        this.getTradeRecord(condition, orderBy, pageSize, offset),
        this.getDataCount(condition),
      ]);
      return question === this.latest ? { data, total: count?.total ?? 0 } : undefined;
    } catch (error) {
      if (question === this.latest) throw error;
      return undefined;
    }
  }

  /** All records under this condition alone. */
  async loadAllData(condition: Filter, orders: readonly OrderBy[] = []): Promise<RecordPage> {
    const tables = this.tables();
    const keys = await tables.getKeys.query({ kind: this.kind, filter: condition, orders: [...orders] });
    const data: TradeRow[] = [];
    for await (const part of recordsOf(tables, this.kind, keys)) for (const row of part) data.push(row);
    return { data, total: data.length };
  }

  /** All records of the page's condition and the user's. */
  loadFullData(): Promise<RecordPage> {
    return this.loadAllData(this.asked(this.condition), this.orderBy);
  }

  private asked(condition: Filter): Condition {
    return joined([conditionOf(this.defaultCondition), conditionOf(condition)], ' AND ');
  }
}

function conditionOf(filter: Filter): Condition {
  return { text: filterText(filter), params: filterParams(filter) };
}

/** The orders given, then those that always follow where none of them sorts by the same column. */
export function withDefaults(orders: readonly OrderBy[], defaults: readonly OrderBy[]): OrderBy[] {
  const taken = new Set(orders.map(({ columnName }) => columnName));
  return [...orders, ...defaults.filter(({ columnName }) => !taken.has(columnName))];
}

export function hasColumn(kind: RecordKind, column: string): boolean {
  return recordTables[kind].columns.some(({ name }) => name === column);
}

const descending = (columnName: string): OrderBy => ({ columnName, order: 'DESC' });

/** The one loader of each kind, for those that share it. */
export function recordLoaders(tables: () => RecordTables) {
  const one = (kind: RecordKind, column: string, options: Partial<LoaderOptions> = {}) => {
    const loader = new RecordLoader(tables, kind, { orderBy: descending(column), ...options });
    return { getInstance: () => loader };
  };
  return {
    OrderRecord: one('order', 'ordertime', { isList: true }),
    InstrRecord: one('instr', 'directtime'),
    StockHoldRecord: one('stkhold', 'projectid', { isList: true, mayBeUnlimited: true }),
    MatchRecord: one('match', 'matchtime', { isList: true }),
    Multit0stkholdRecord: one('multit0stkhold', 'projectid'),
    AlgoTaskRecord: one('algotask', 'algotaskid', { mayBeUnlimited: true }),
  };
}
