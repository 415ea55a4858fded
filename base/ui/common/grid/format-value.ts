import { formatTimeOfDay } from '../../../core/common/date';
import { toFixed } from '../../../core/common/decimal';
import { formartDate, formatMoneyDefault, formatQty } from '../../../core/common/format';
import { DataType, type GridColumn, type GridRow } from './types';

type ColumnType = Pick<GridColumn, 'dataType' | 'dataTypeParam' | 'leastDecimals'>;
type Write = (value: unknown, decimals: number | undefined, least?: number) => string;

/**
 * A value as its column shows it. What is missing stays empty and what is no number stays as it is, so that a text
 * which a row already holds as people read it comes through unharmed.
 */
export function formatWithDatatype(column: ColumnType, value: unknown, _rows?: unknown, row?: GridRow): string {
  if (value === null || value === undefined || value === '') return '';
  const write = column.dataType && writers[column.dataType];
  if (!write) return String(value);
  const { dataTypeParam: param, leastDecimals } = column;
  return write(value, typeof param === 'function' ? param(row ?? {}) : param, leastDecimals?.(row ?? {}));
}

/** Numbers stand on the right, so that their digits can be compared. */
export function isNumberType(dataType: DataType | undefined): boolean {
  return dataType !== undefined && !leftTypes.has(dataType);
}

const leftTypes: ReadonlySet<string> = new Set([DataType.string, DataType.time, DataType.date, DataType.sno]);

const fixed =
  (standard: number): Write =>
  (value, decimals = standard) =>
    isNumeric(value) ? formatMoneyDefault(value, decimals) : String(value);
/** As many decimals as the value has, unless the column says how many. */
const number: Write = (value, decimals) =>
  decimals === undefined ? formatQty(withoutNoise(value)) : fixed(0)(value, decimals);
/** Funds are priced to a tenth of a cent: without a word from the column no decimal is lost. */
const price: Write = (value, decimals, least = 2) => {
  const own = /\.(\d+?)0*$/.exec(isNumeric(value) ? toFixed(value as number, 4) : '')?.[1]?.length ?? 0;
  return fixed(2)(value, decimals ?? Math.max(2, least, own));
};

const writers: Partial<Record<DataType, Write>> = {
  number,
  nullableNumber: number,
  qty: number,
  price,
  customPrice: price,
  customPriceForSimpleOrderPrice: price,
  money: fixed(2),
  moneyFormat: fixed(2),
  time: (value) => formatTimeOfDay(String(value)) || String(value),
  /** The firm's 0 is a day that hasn't come. */
  date(value) {
    const text = String(value);
    return /^\d{8}$/.test(text) ? formartDate(text) : text === '0' ? '' : text;
  },
};

/** 0.1 + 0.2 is 0.3. */
function withoutNoise(value: unknown): unknown {
  return typeof value === 'number' && !Number.isInteger(value) ? Number(value.toPrecision(15)) : value;
}

function isNumeric(value: unknown): boolean {
  return Number.isFinite(typeof value === 'number' ? value : Number(value));
}
