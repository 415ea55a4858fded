import { Decimal as Base } from 'decimal.js';

// Exact decimal arithmetic for prices, quantities and amounts: 0.1 + 0.2 is 0.3, halves round away from zero. A value
// is a number, a numeric text (of any length) or a `Deci`. Missing and empty ones count as 0; what is no number gives
// NaN, and every comparison with it is false.
//
// Nearly all values of the trade have at most 15 digits. These are computed as whole numbers, which is exact and some
// ten times faster than the library; the others take the library's way and give the same result.

export type Numeric = number | string | Deci | null | undefined;

/** The library, for what this module has no operation for. A result that doesn't end is carried to 20 digits. */
export const Decimal = Base.clone({ precision: 20, rounding: Base.ROUND_HALF_UP });
export type Decimal = Base;

/** A number here stands for the decimal that it is written as. */
type Value = number | Base;
type Rounding = 'halfUp' | 'down' | 'floor' | 'ceil';

/** An exact decimal value that calculations chain on: `new Deci(price).mul(qty).div(rate).toFixed(2)`. */
export class Deci {
  readonly value: number | Base;

  constructor(value: Numeric | Base) {
    this.value = value instanceof Base ? value : read(value);
  }

  add(other: Numeric): Deci {
    return wrap(sum(this.value, read(other)));
  }

  sub(other: Numeric): Deci {
    return wrap(difference(this.value, read(other)));
  }

  mul(other: Numeric): Deci {
    return wrap(product(this.value, read(other)));
  }

  div(other: Numeric): Deci {
    return wrap(quotient(this.value, read(other)));
  }

  /** The remainder, with the sign of this value. */
  mod(other: Numeric): Deci {
    return wrap(remainder(this.value, read(other)));
  }

  abs(): Deci {
    return smaller(this, 0) ? wrap(difference(0, this.value)) : this;
  }

  /** To so many places, halves away from zero. */
  round(places = 0): Deci {
    return wrap(rounded(this.value, places, 'halfUp'));
  }

  /** Cuts off what stands behind so many places. */
  trunc(places = 0): Deci {
    return wrap(rounded(this.value, places, 'down'));
  }

  floor(places = 0): Deci {
    return wrap(rounded(this.value, places, 'floor'));
  }

  ceil(places = 0): Deci {
    return wrap(rounded(this.value, places, 'ceil'));
  }

  eq(other: Numeric): boolean {
    return compare(this.value, read(other)) === 0;
  }

  gt(other: Numeric): boolean {
    return compare(this.value, read(other)) > 0;
  }

  gte(other: Numeric): boolean {
    return compare(this.value, read(other)) >= 0;
  }

  lt(other: Numeric): boolean {
    return compare(this.value, read(other)) < 0;
  }

  lte(other: Numeric): boolean {
    return compare(this.value, read(other)) <= 0;
  }

  isFinite(): boolean {
    return Number.isFinite(numberOf(this.value));
  }

  toNumber(): number {
    return numberOf(this.value);
  }

  toFixed(places = 0): string {
    return fixed(this.value, places);
  }

  /** All digits, never with an exponent. */
  toString(): string {
    return big(this.value).toFixed();
  }
}

/** The sum of all operands. */
export function add(first: Numeric, ...others: Numeric[]): number {
  let result = read(first);
  for (const other of others) result = sum(result, read(other));
  return numberOf(result);
}

/** The first operand less all others. */
export function sub(first: Numeric, ...others: Numeric[]): number {
  let result = read(first);
  for (const other of others) result = difference(result, read(other));
  return numberOf(result);
}

export function mul(first: Numeric, ...others: Numeric[]): number {
  let result = read(first);
  for (const other of others) result = product(result, read(other));
  return numberOf(result);
}

/** The first operand divided by each of the others. Like the language's own, it gives Infinity or NaN for 0. */
export function div(first: Numeric, ...others: Numeric[]): number {
  let result = read(first);
  for (let i = 0; i < others.length; i++) {
    const by = read(others[i]);
    result = (i === others.length - 1 ? nearestQuotient(result, by) : undefined) ?? quotient(result, by);
  }
  return numberOf(result);
}

/** The remainder, with the sign of the first operand. */
export function mod(value: Numeric, by: Numeric): number {
  return numberOf(remainder(read(value), read(by)));
}

export function larger(a: Numeric, b: Numeric): boolean {
  return compare(read(a), read(b)) > 0;
}

export function largerEq(a: Numeric, b: Numeric): boolean {
  return compare(read(a), read(b)) >= 0;
}

export function smaller(a: Numeric, b: Numeric): boolean {
  return compare(read(a), read(b)) < 0;
}

export function smallerEq(a: Numeric, b: Numeric): boolean {
  return compare(read(a), read(b)) <= 0;
}

/** To so many places, halves away from zero: 1.005 to two places is 1.01. */
export function round(value: Numeric, places = 0): number {
  return numberOf(rounded(read(value), places, 'halfUp'));
}

/** The value with exactly so many places, rounded like `round`. Nothing is written as "-0.00". */
export function toFixed(value: Numeric, places = 0): string {
  return fixed(read(value), places);
}

/** Rounds what a program computed itself, so that sums and products are never cut. */
const Exact = Base.clone({ precision: 1000, rounding: Base.ROUND_HALF_UP });

/** Any decimal of at most 15 digits is told apart from all others by its number. */
const LIMIT = 1e15;
const MAX_SCALE = 12;
const powers = Array.from({ length: 2 * MAX_SCALE + 1 }, (_, exponent) => Number(`1e${exponent}`));
/** Beyond this a power of ten is no exact number any more. */
const MAX_POWER = 22;

const modes = { halfUp: Base.ROUND_HALF_UP, down: Base.ROUND_DOWN, floor: Base.ROUND_FLOOR, ceil: Base.ROUND_CEIL };

function wrap(value: Value): Deci {
  return new Deci(value);
}

function read(value: Numeric): Value {
  if (typeof value === 'number') return value;
  if (value === null || value === undefined) return 0;
  if (value instanceof Deci) return value.value;
  const text = value.trim();
  const number = Number(text);
  return text.length <= 15 || Number.isNaN(number) ? number : new Exact(text);
}

/** Zero has no sign here: adding 0 takes it away. */
function numberOf(value: Value): number {
  return (typeof value === 'number' ? value : value.toNumber()) + 0;
}

function big(value: Value): Base {
  return new Exact(value);
}

/** How many places the number is written with, or -1 when it has more than 12 places or 15 digits. */
function scaleOf(value: number): number {
  if (Number.isInteger(value)) return Math.abs(value) < LIMIT ? 0 : -1;
  for (let scale = 1; scale <= MAX_SCALE; scale++) {
    const power = powers[scale]!;
    const whole = Math.round(value * power);
    if (!(Math.abs(whole) < LIMIT)) return -1;
    if (whole / power === value) return scale;
  }
  return -1;
}

function sum(a: Value, b: Value): Value {
  if (typeof a === 'number' && typeof b === 'number') {
    const power = commonPower(a, b);
    const whole = Math.round(a * power) + Math.round(b * power);
    if (Math.abs(whole) < LIMIT) return whole / power;
  }
  return big(a).plus(big(b));
}

function difference(a: Value, b: Value): Value {
  return sum(a, typeof b === 'number' ? -b : b.negated());
}

function product(a: Value, b: Value): Value {
  if (typeof a === 'number' && typeof b === 'number') {
    const scaleA = scaleOf(a);
    const scaleB = scaleOf(b);
    if (scaleA >= 0 && scaleB >= 0 && scaleA + scaleB <= MAX_POWER) {
      const whole = Math.round(a * powers[scaleA]!) * Math.round(b * powers[scaleB]!);
      if (Math.abs(whole) < LIMIT) return whole / powers[scaleA + scaleB]!;
    }
  }
  return big(a).times(big(b));
}

function quotient(a: Value, b: Value): Value {
  const nearest = nearestQuotient(a, b);
  // the quotient ends within 15 digits when it gives back exactly what was divided
  if (nearest !== undefined && product(nearest, b) === a) return nearest;
  return new Decimal(a).dividedBy(b);
}

/** The number next to the true quotient, which is all that a number can hold of it. */
function nearestQuotient(a: Value, b: Value): number | undefined {
  if (typeof a !== 'number' || typeof b !== 'number') return undefined;
  const power = commonPower(a, b);
  return Number.isNaN(power) ? undefined : Math.round(a * power) / Math.round(b * power);
}

function remainder(a: Value, b: Value): Value {
  if (typeof a === 'number' && typeof b === 'number') {
    const power = commonPower(a, b);
    if (!Number.isNaN(power)) return (Math.round(a * power) % Math.round(b * power)) / power;
  }
  return big(a).modulo(big(b));
}

/** The power of ten that makes both whole, or NaN when they don't fit. */
function commonPower(a: number, b: number): number {
  const scaleA = scaleOf(a);
  const scaleB = scaleOf(b);
  const power = powers[Math.max(scaleA, scaleB)]!;
  return scaleA >= 0 && scaleB >= 0 && Math.abs(a * power) < LIMIT && Math.abs(b * power) < LIMIT ? power : Number.NaN;
}

/** Two numbers stand in the same order as the decimals that they are written as. */
function compare(a: Value, b: Value): number {
  if (typeof a === 'number' && typeof b === 'number') return a === b ? 0 : a - b;
  return big(a).comparedTo(big(b));
}

function rounded(value: Value, places: number, mode: Rounding): Value {
  const scale = typeof value === 'number' ? scaleOf(value) : -1;
  if (typeof value !== 'number' || scale < 0) return big(value).toDecimalPlaces(places, modes[mode]);
  if (scale <= places) return value;
  const whole = Math.round(value * powers[scale]!);
  const unit = powers[scale - places]!;
  const units = Math.trunc(whole / unit);
  const rest = whole - units * unit;
  return (units + carry(rest, unit, mode)) / powers[places]!;
}

function carry(rest: number, unit: number, mode: Rounding): number {
  if (mode === 'halfUp') return 2 * Math.abs(rest) >= unit ? Math.sign(rest) : 0;
  if (mode === 'floor') return rest < 0 ? -1 : 0;
  if (mode === 'ceil') return rest > 0 ? 1 : 0;
  return 0;
}

function fixed(value: Value, places: number): string {
  const result = rounded(value, places, 'halfUp');
  // the language writes a number's true binary value, which shows from the 16th digit on
  if (typeof result === 'number' && Math.abs(result) * (powers[places] ?? LIMIT) < LIMIT) return result.toFixed(places);
  return big(result).toFixed(places);
}
