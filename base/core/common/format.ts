import { formatDate } from './date';
import { Deci, div, mod, mul, type Numeric, round, smaller, toFixed } from './decimal';

// Money, quantities, times of day and sizes as every screen writes them. Whole times like 93015 are written by
// `formatIntToTime` of ./date. Grids call these for each visible cell, so they build one text and nothing else.

const KB = 1024;
const MB = KB * KB;
const GB = KB * MB;

/**
 * $-1,234,567.89: rounded half up, grouped in threes. What is no finite number counts as 0. The separator "none" or an
 * empty one leaves the digits together.
 */
export function formatMoney(value: unknown, decimals = 2, symbol = '$', separator = ',', point = '.'): string {
  const number = finite(value);
  const places = Number.isNaN(+decimals) ? 2 : Math.trunc(Math.abs(decimals));
  const text = toFixed(Math.abs(number), places);
  const digits = places ? text.length - places - 1 : text.length;
  const whole = `${symbol}${number < 0 ? '-' : ''}${group(text.slice(0, digits), separator === 'none' ? '' : separator)}`;
  return places ? whole + point + text.slice(digits + 1) : whole;
}

/** 1,234,567.89 */
export function formatMoneyDefault(value: unknown, decimals?: number): string {
  return formatMoney(value, decimals, '');
}

/** The number that a money text stands for. */
export function formatMoneyToNumber(text: string): number {
  return Number(text.replaceAll(',', ''));
}

/** 1,234.5: grouped, with all the decimals that the value has. What is no number stays as it is, none at all is "". */
export function formatQty(value: unknown, separator = ','): string {
  const text = plainText(value);
  const number = Number(text);
  if (text === '' || !Number.isFinite(number)) return text;
  return groupWhole(number, String(Math.abs(number)), separator);
}

/** Like `formatQty`, but keeps the decimals as they were typed: "1234.50" and "1234." stay so. */
export function formatMoneyOfInteger(value: unknown, separator = ','): string {
  const text = plainText(value);
  const number = Number(text);
  if (text === '' || !Number.isFinite(number)) return text;
  const point = text.indexOf('.');
  const whole = groupWhole(number, String(Math.trunc(Math.abs(number))), separator);
  return point < 0 ? whole : whole + text.slice(point);
}

/** 0.12345 as 12.35% */
export function formatPercent(value: unknown, decimals = 2): string {
  return `${formatMoney(mul(finite(value), 100), decimals, '', '')}%`;
}

/** 0.12 as 12% */
export function formatPercentDefault(value: unknown): string {
  return formatPercent(value, 0);
}

/** 12.35% as 0.1235 */
export function formatPercentToVal(text: string): number {
  return div(text.split('%', 1)[0], 100);
}

/** The value's text with zeros in front, up to the width. */
export function formatTimeLength(width: number, value: string | number): string {
  return String(value).padStart(width, '0');
}

/** 93015123 as 09:30:15.123. A longer text comes back as it is. */
export function formatMilliisecondToTime(value: string | number, withMilliseconds = true): string {
  const digits = formatTimeLength(9, value);
  if (digits.length > 9) return digits;
  const time = clockText(digits);
  return withMilliseconds ? `${time}.${digits.slice(6)}` : time;
}

/** 93015 as 09:30:15. A longer text comes back as it is. */
export function formatSecondToTime(value: string | number): string {
  const digits = formatTimeLength(6, value);
  return digits.length > 6 ? digits : clockText(digits);
}

/** Like `formatDate`, but S gives the milliseconds four digits, which serial numbers and stored times rely on. */
export function formatTimeToStr(pattern: string, date: Date): string {
  return formatDate(pattern.replace('S', formatTimeLength(4, date.getMilliseconds())), date);
}

/**
 * Whether a message of the time `hhmmss`, which is good for so many seconds, still is at the given moment. The time has no
 * day: one that is well ahead is yesterday's.
 */
export function isMsgTimeValid(date: unknown, hhmmss: unknown, seconds = 60): boolean {
  if (!(date instanceof Date) || hhmmss === undefined || hhmmss === null || hhmmss === '') return false;
  const time = Math.floor(Number(hhmmss));
  const told = Math.floor(time / 10000) * 3600 + (Math.floor(time / 100) % 100) * 60 + (time % 100);
  const now = date.getHours() * 3600 + date.getMinutes() * 60 + date.getSeconds();
  // clocks differ by less than an hour
  return (now - told + DAY + HOUR) % DAY <= HOUR + seconds;
}

const HOUR = 3600;
const DAY = 24 * HOUR;

/** 20240105 as 2024-01-05; "-" when there is none. */
export function formartDate(value: string | number | null | undefined, separator = '-'): string {
  if (value === '' || value === null || value === undefined) return '-';
  const digits = String(value);
  return digits.slice(0, 4) + separator + digits.slice(4, 6) + separator + digits.slice(6, 8);
}

/** 1.5KB */
export function formatFileSize(bytes: number): string {
  if (bytes < KB) return `${bytes}B`;
  if (bytes < MB) return `${round(bytes / KB, 2)}KB`;
  return bytes < GB ? `${round(bytes / MB, 2)}MB` : `${round(bytes / GB, 2)}GB`;
}

/** 1.50KB, as the resource log writes memory. */
export function formatMem(bytes: number, largest: 'G' | 'M' = 'G'): string {
  if (bytes > GB && largest === 'G') return `${toFixed(bytes / GB, 2)}G`;
  if (bytes > MB) return `${toFixed(bytes / MB, 2)}M`;
  return bytes > KB ? `${toFixed(bytes / KB, 2)}KB` : `${bytes}B`;
}

type Sizes<K extends string> = Readonly<Record<K, number>>;

export function formatMemForObject<K extends string>(sizes: Sizes<K>, factor = 1): Record<K, string> {
  return memTexts(sizes, factor, 'G');
}

export function formatMemForObjectToM<K extends string>(sizes: Sizes<K>, factor = 1): Record<K, string> {
  return memTexts(sizes, factor, 'M');
}

function memTexts<K extends string>(sizes: Sizes<K>, factor: number, largest: 'G' | 'M'): Record<K, string> {
  const texts = Object.entries<number>(sizes).map(([name, size]) => [name, formatMem(size * factor, largest)]);
  return Object.fromEntries(texts) as Record<K, string>;
}

const units: [name: string, size: number][] = [
  ['亿', 100_000_000],
  ['万', 10_000],
  ['千', 1_000],
];

/** 123456789 as 1亿2345万6789. A value below the smallest unit comes back unchanged. */
export function formatNumWithUnit<T extends Numeric>(value: T, withThousands = false): T | string {
  const used = withThousands ? units : units.slice(0, 2);
  // written this way round, what is no number comes back unchanged as well
  if (!(Number(value) >= used.at(-1)![1])) return value;
  let text = '';
  let rest: Numeric = value;
  for (const [name, size] of used) {
    if (smaller(rest, size)) continue;
    text += new Deci(rest).div(size).floor() + name;
    rest = mod(rest, size);
  }
  return rest ? text + rest : text;
}

/**
 * The number in a text that may hold other characters, 0 when there is none. Decimals are rounded up, not half up;
 * without decimals it is the nearest whole number.
 */
export function formatNumber(value: unknown, decimals = 2, point = '.', separator = ','): string {
  const number = finite(String(value ?? '').replace(/[^0-9+\-Ee.]/g, ''));
  const places = Math.trunc(Math.abs(decimals)) || 0;
  const rounded = places ? new Deci(number).ceil(places).toNumber() : Math.round(number);
  return formatMoney(rounded, places, '', separator, point);
}

/** Digits in threes from the right. */
function group(digits: string, separator: string): string {
  if (digits.length <= 3 || !separator) return digits;
  let end = digits.length % 3 || 3;
  let text = digits.slice(0, end);
  for (; end < digits.length; end += 3) text += separator + digits.slice(end, end + 3);
  return text;
}

function groupWhole(number: number, absolute: string, separator: string): string {
  const whole = /^\d*/.exec(absolute)![0];
  return (number < 0 ? '-' : '') + group(whole, separator) + absolute.slice(whole.length);
}

function clockText(digits: string): string {
  return `${digits.slice(0, 2)}:${digits.slice(2, 4)}:${digits.slice(4, 6)}`;
}

function plainText(value: unknown): string {
  return value === null || value === undefined ? '' : String(value);
}

function finite(value: unknown): number {
  const number = typeof value === 'number' ? value : Number(value ?? 0);
  return Number.isFinite(number) ? number : 0;
}
