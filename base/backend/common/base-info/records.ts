import { precisionOf } from '../../../core/common/trade/futures';
import { buildStkid } from '../../../core/common/trade/markets';
import type { TradeRow } from '../../../core/common/trade/row';
import { isAGpStkType, isBondStkType } from '../../../core/common/trade/security-kinds';
import {
  limitPriceFlag,
  marketType,
  StockBlock,
  StockStatus,
  stkType_const,
} from '../../../core/common/vocabulary/codes';
import type { Table } from './table';

/**
 * A row of a large table as a record. The values stay in the list in which they arrived, and each column is a getter of
 * a class that all rows of the table share: tens of thousands of plain objects would take ten times as long to make and
 * several times the memory. So a record's fields are read like any other's, but not listed: spread `toJSON()` instead.
 */
export abstract class RowRecord {
  constructor(protected readonly values: unknown[]) {}

  toJSON(): TradeRow {
    const columns = columnsOf(this);
    return Object.fromEntries(columns.map((column, index) => [column, this.values[index]]));
  }
}

type RecordType<T extends RowRecord> = abstract new (values: unknown[]) => T;
type RecordClass<T extends RowRecord> = new (values: unknown[]) => T;

const layouts = new WeakMap<object, Map<string, RecordClass<RowRecord>>>();
const columnLists = new WeakMap<object, readonly string[]>();

function columnsOf(record: RowRecord): readonly string[] {
  return columnLists.get(Object.getPrototypeOf(record)) ?? [];
}

/** The rows as records of a type. The type's own members are not hidden by columns of the same name. */
export function recordsOf<T extends RowRecord>(type: RecordType<T>, { columns, rows }: Table): T[] {
  const Row = layoutOf(type, columns);
  return rows.map((values) => new Row(values));
}

export function recordOf<T extends RowRecord>(type: RecordType<T>, row: TradeRow): T {
  const Row = layoutOf(type, Object.keys(row));
  return new Row(Object.values(row));
}

/** The record with some fields changed. */
export function changed<T extends RowRecord>(type: RecordType<T>, record: T, fields: TradeRow): T {
  return recordOf(type, { ...record.toJSON(), ...fields });
}

function layoutOf<T extends RowRecord>(type: RecordType<T>, columns: readonly string[]): RecordClass<T> {
  const known = layouts.get(type) ?? new Map<string, RecordClass<RowRecord>>();
  layouts.set(type, known);
  const name = columns.join();
  const layout = known.get(name) ?? createLayout(type, columns);
  known.set(name, layout);
  return layout as RecordClass<T>;
}

function createLayout<T extends RowRecord>(type: RecordType<T>, columns: readonly string[]): RecordClass<T> {
  const Base = type as unknown as new (values: unknown[]) => RowRecord;
  class Layout extends Base {}
  for (const [index, column] of columns.entries()) {
    if (Object.getOwnPropertyDescriptor(type.prototype, column)?.value instanceof Function) continue;
    Object.defineProperty(Layout.prototype, column, {
      get(this: { values: unknown[] }) {
        return this.values[index];
      },
    });
  }
  columnLists.set(Layout.prototype, columns);
  return Layout as unknown as RecordClass<T>;
}

/** A security of any market but those of futures, and futures too as far as they are securities. */
export class Stock extends RowRecord {
  declare readonly market: string;
  declare readonly stkcode: string;
  declare readonly stkname: string;
  declare readonly stktype: string;
  declare readonly stkblock: string;
  /** How it may be traded today; "0" is normal. */
  declare readonly trdid: string;
  /** Initials of the name. */
  declare readonly spellid: string;
  declare readonly stopflag: string;
  declare readonly buyunit: number;
  declare readonly saleunit: number;
  declare readonly minbuyqty: number;
  declare readonly mktpricemaxqty: number;
  declare readonly limitpriceflag: string;
  declare readonly stkstatus: string;
  declare readonly priceunit: number;
  /** Face value of one unit. */
  declare readonly ticketprice: number;
  readonly [column: string]: unknown;

  get name(): string {
    return this.stkname;
  }

  get stkid(): string {
    return buildStkid(this.market, this.stkcode);
  }

  /** How many decimals its price has. */
  get precision(): number {
    return precisionOf(this.priceunit);
  }

  isSTI(): boolean {
    return this.market === marketType.sh && this.stkblock === StockBlock.STI;
  }

  isCDR(): boolean {
    return this.stktype === stkType_const.cdr;
  }

  isChiNext(): boolean {
    return this.market === marketType.sz && this.stktype === stkType_const.gp && /^30[0-3]/.test(this.stkcode);
  }

  isInIPOFirstFiveDay(): boolean {
    const isShare = this.isCDR() || isAGpStkType(this.stktype, this.market);
    const { stkstatus, limitpriceflag } = this;
    return isShare && (stkstatus === StockStatus.firstDay || limitpriceflag === limitPriceFlag.WXZ);
  }

  isBond(): boolean {
    return isBondStkType(this.stktype, this.stkcode);
  }
}

// for what the firm leaves out
Object.assign(Stock.prototype, { stkname: '', stktype: '', stkblock: '', trdid: '', spellid: '', stopflag: '' });
Object.assign(Stock.prototype, { buyunit: 0, saleunit: 0, minbuyqty: 0, priceunit: 0 });

export class BondInfo extends RowRecord {
  declare readonly market: string;
  declare readonly stkcode: string;
  declare readonly stkid: string;
  declare readonly name: string;
  declare readonly settletype: string;
  declare readonly nextbondintr: number | string;
  declare readonly operationprice: number;
  readonly [column: string]: unknown;
}

export class StockOption extends RowRecord {
  declare readonly market: string;
  declare readonly stkcode: string;
  declare readonly name: string;
  declare readonly spellid: string;
  declare readonly stktype: string;
  declare readonly callorput: string;
  declare readonly exerciseprice: number;
  declare readonly multiplierunit: number;
  readonly [column: string]: unknown;
}
