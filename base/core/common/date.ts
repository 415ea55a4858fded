// Dates and times as the firm's systems write them: compact digit texts (yyyyMMdd, yyyyMMddHHmmss, yyyyMMddHHmmssSSS)
// in the machine's local time, and the patterns that logs, file names and grids are written with.

export type DateValue = Date | string | number | null | undefined;

const HOUR = 3_600_000;
const DAY_SECONDS = 86_400;

/**
 * Writes a date by a pattern of y, M, d, h (0 to 23), m, s, q (quarter) and S (milliseconds, three digits). Of each
 * letter only the first run counts. A value that is no date comes back as text, none at all as "". Without a pattern
 * the answer is the milliseconds since the epoch.
 */
export function formatDate(pattern: string, value: DateValue = new Date()): string {
  const date = parseDate(value);
  if (!date) return value ? String(value) : '';
  if (!pattern) return String(date.getTime());
  const fields: [RegExp, (run: string) => string][] = [
    [/y+/, (run) => pad(date.getFullYear(), 4).slice(-run.length)],
    [/M+/, short(date.getMonth() + 1)],
    [/d+/, short(date.getDate())],
    [/h+/, short(date.getHours())],
    [/m+/, short(date.getMinutes())],
    [/s+/, short(date.getSeconds())],
    [/q+/, short(Math.floor(date.getMonth() / 3) + 1)],
    [/S/, () => pad(date.getMilliseconds(), 3)],
  ];
  return fields.reduce((text, [letters, write]) => text.replace(letters, write), pattern);
}

/** When something was told: the time of day, after its day unless that is today. */
export function toldAt(at: number, now: number): string {
  const isToday = new Date(at).toDateString() === new Date(now).toDateString();
  return formatDate(isToday ? 'hh:mm:ss' : 'MM-dd hh:mm:ss', new Date(at));
}

/** `formatDate` under the name that plugins know. */
export const dateFormat = formatDate;

/** What any of the terminal's ways to write a date means, or undefined when it means none. */
export function parseDate(value: DateValue): Date | undefined {
  if (!value) return undefined;
  const date = value instanceof Date ? value : parseText(String(value).trim());
  return Number.isNaN(date.getTime()) ? undefined : date;
}

export interface CompactDate {
  year: string;
  month: string;
  day: string;
  hour: string;
  minute: string;
  second: string;
  millisecond: string;
  /** 2024年01月05日 */
  text: string;
  date: Date;
}

/** Takes "yyyyMMdd[HHmmss[SSS]]" apart. A time that lost its leading zero (93005) is read as 09:30:05. */
export function yyyyMMddFormat(value: string | number): CompactDate {
  const digits = String(value);
  const [year, month, day] = [digits.slice(0, 4), digits.slice(4, 6), digits.slice(6, 8)];
  const time = digits.slice(8).padStart(6, '0');
  const [hour, minute, second] = [time.slice(0, 2), time.slice(2, 4), time.slice(4, 6)];
  const millisecond = time.slice(6).padEnd(3, '0');
  const date = new Date(+year, +month - 1, +day, +hour, +minute, +second, +millisecond);
  return { year, month, day, hour, minute, second, millisecond, text: `${year}年${month}月${day}日`, date };
}

/** A span of time: [days, hours, minutes, seconds, "1day 02:03:04"], the days written only when there are any. */
export function arriveTimerFormat(seconds: number, dayWord = 'day '): [number, number, number, number, string] {
  const whole = Math.max(0, Math.floor(seconds));
  const days = Math.floor(whole / DAY_SECONDS);
  const clock: [number, number, number] = [Math.floor(whole / 3600) % 24, Math.floor(whole / 60) % 60, whole % 60];
  const text = clock.map((part) => pad(part, 2)).join(':');
  return [days, ...clock, days > 0 ? `${days}${dayWord}${text}` : text];
}

const intTimes: Record<number, { parts: RegExp; text: string; withoutMs?: string }> = {
  6: { parts: /^(..)(..)(..)$/, text: '$1:$2:$3' },
  9: { parts: /^(..)(..)(..)(...)$/, text: '$1:$2:$3.$4', withoutMs: '$1:$2:$3' },
  14: { parts: /^(....)(..)(..)(..)(..)(..)$/, text: '$1-$2-$3 $4:$5:$6' },
  17: {
    parts: /^(....)(..)(..)(..)(..)(..)(...)$/,
    text: '$1-$2-$3 $4:$5:$6.$7',
    withoutMs: '$1-$2-$3 $4:$5:$6',
  },
};

/** A time that the back end sends as a whole number (93005, 93005123, 20240105093005) as people read it. */
export function formatIntToTime(value: DateValue, withMs = true): string {
  if (value instanceof Date) return formatDate('hh:mm:ss', value);
  const sent = String(value ?? '');
  // a number loses the zero of the hours before ten
  const digits = [5, 8, 13].includes(sent.length) ? `0${sent}` : sent;
  const form = /^\d+$/.test(digits) ? intTimes[digits.length] : undefined;
  if (!form) return '';
  return digits.replace(form.parts, withMs ? form.text : (form.withoutMs ?? form.text));
}

/** A time of day from the firm's records. In the first hour of the day more than one zero is lost: 829 is 00:08:29. */
export function formatTimeOfDay(value: DateValue, withMs = true): string {
  const digits = String(value ?? '');
  const width = /^[1-9]\d{0,3}$/.test(digits) ? 6 : digits.length === 7 ? 9 : 0;
  return formatIntToTime(digits.padStart(width, '0'), withMs);
}

/** The local time in the form of an ISO text. The "Z" is part of the form and does not mean UTC here. */
export function toLocalISOString(date: Date): string {
  return `${formatDate('yyyy-MM-dd', date)}T${formatDate('hh:mm:ss.S', date)}Z`;
}

/** A date whose local fields show what a clock `hours` east of Greenwich shows at that moment. */
export function getDateTimeByTimeZone(hours = 0, date: Date = new Date()): Date {
  return new Date(date.getTime() + date.getTimezoneOffset() * 60_000 + hours * HOUR);
}

/** The same for a compact text or a date; China's clock unless told otherwise. */
export function toLocalTime(value: DateValue, hours = 8): Date {
  return getDateTimeByTimeZone(hours, compactOrDate(value));
}

/** Milliseconds from one compact date and time to another; NaN when one is no date. */
export function getCostTime(from: DateValue, to: DateValue): number {
  return compactOrDate(to).getTime() - compactOrDate(from).getTime();
}

/** Here digits are always a date, also when a time before ten o'clock has lost its zero (2024010593005). */
function compactOrDate(value: DateValue): Date {
  return value instanceof Date ? value : parseCompact(String(value ?? ''));
}

function parseText(text: string): Date {
  if (/^\d+$/.test(text)) return [8, 14, 17].includes(text.length) ? parseCompact(text) : new Date(Number(text));
  // engines skip unknown words before a number and would read "order 12" as a day of 2001
  if (!/^([+-]?\d|(sun|mon|tue|wed|thu|fri|sat|jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec))/i.test(text)) {
    return new Date(Number.NaN);
  }
  const dashed = text.replaceAll('/', '-');
  return new Date(/^\d{4}-\d{2}-\d{2}$/.test(dashed) ? `${dashed}T00:00:00` : dashed);
}

/** "00000000" and "20240230" name no day: the next real one would be a wrong date on somebody's order. */
function parseCompact(digits: string): Date {
  const { date, year, month, day } = yyyyMMddFormat(digits);
  const named = new Date(+year, +month - 1, +day);
  const real = named.getFullYear() === +year && named.getMonth() === +month - 1 && named.getDate() === +day;
  return real ? date : new Date(Number.NaN);
}

function short(value: number): (run: string) => string {
  return (run) => (run.length === 1 ? String(value) : pad(value, 2));
}

function pad(value: number, width: number): string {
  return String(value).padStart(width, '0');
}
