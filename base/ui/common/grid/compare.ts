import { DataType, type GridRow } from './types';

/** Compares two rows. One that compares a number of each row says which, so that the grid can keep these numbers. */
export interface RowCompare {
  (a: GridRow, b: GridRow): number;
  readonly number?: { of(row: GridRow): number; asc: boolean };
}

const texts: ReadonlySet<string | undefined> = new Set([DataType.string]);
const mixed: ReadonlySet<string | undefined> = new Set([undefined, DataType.date, DataType.time]);
const collator = new Intl.Collator('zh-CN');

/** -1, 0 or 1. What is no number stands before all numbers. */
export function numberCompare(a: unknown, b: unknown): number {
  const left = toNumber(a);
  const right = toNumber(b);
  return left < right ? -1 : left > right ? 1 : 0;
}

export function textCompare(a: unknown, b: unknown): number {
  if (a === b) return 0;
  return collator.compare(toText(a), toText(b));
}

/** The order that a column of this type is sorted in. */
export function compareBy(field: string, asc: boolean, dataType?: DataType): RowCompare {
  return compareValues((row) => row[field], asc, dataType);
}

export function compareValues(of: (row: GridRow) => unknown, asc: boolean, dataType?: DataType): RowCompare {
  if (texts.has(dataType)) return directed((a, b) => textCompare(of(a), of(b)), asc);
  if (mixed.has(dataType)) return directed((a, b) => mixedCompare(of(a), of(b)), asc);
  return compareByNumber((row) => toNumber(of(row)), asc);
}

/** For orders of one's own: much faster than a comparison when there are many rows. */
export function compareByNumber(of: (row: GridRow) => number, asc: boolean): RowCompare {
  const compare = directed((a, b) => numberCompare(of(a), of(b)), asc);
  return Object.assign(compare, { number: { of, asc } });
}

/** Keys in the order that people count: kid-2 before kid-10. */
export function compareKeys(a: string, b: string): number {
  if (a === b) return 0;
  let at = 0;
  while (at < a.length && at < b.length && a.charCodeAt(at) === b.charCodeAt(at)) at++;
  return digitsFrom(a, at) - digitsFrom(b, at) || (a < b ? -1 : 1);
}

function digitsFrom(text: string, start: number): number {
  let end = start;
  while (isDigit(text.charCodeAt(end))) end++;
  return end - start;
}

function isDigit(code: number): boolean {
  return code >= 48 && code <= 57;
}

/** Numbers and numeric texts by value, then the other texts. */
function mixedCompare(a: unknown, b: unknown): number {
  if (a === b) return 0;
  const left = toNumber(a);
  const right = toNumber(b);
  const isLeft = left !== Number.NEGATIVE_INFINITY;
  const isRight = right !== Number.NEGATIVE_INFINITY;
  if (isLeft && isRight) return left < right ? -1 : left > right ? 1 : compareLong(a, b, left);
  return isLeft === isRight ? textCompare(a, b) : isLeft ? -1 : 1;
}

const whole = /^-?\d+$/;

/** Numbers of 64 bits come as texts: those that differ in their last digits alone are the same to JavaScript. */
function compareLong(a: unknown, b: unknown, rounded: number): number {
  if (Math.abs(rounded) <= Number.MAX_SAFE_INTEGER || !whole.test(toText(a)) || !whole.test(toText(b))) return 0;
  const difference = BigInt(toText(a)) - BigInt(toText(b));
  return difference < 0n ? -1 : difference > 0n ? 1 : 0;
}

function directed(compare: (a: GridRow, b: GridRow) => number, asc: boolean): (a: GridRow, b: GridRow) => number {
  return asc ? compare : (a, b) => -compare(a, b);
}

function toNumber(value: unknown): number {
  if (typeof value === 'number') return Number.isNaN(value) ? Number.NEGATIVE_INFINITY : value;
  if (value === null || value === undefined || value === '') return Number.NEGATIVE_INFINITY;
  const number = Number(value);
  return Number.isNaN(number) ? Number.NEGATIVE_INFINITY : number;
}

function toText(value: unknown): string {
  return value === null || value === undefined ? '' : String(value);
}
