import { daysBetween } from '../../core/common/calendar';
import { isRecord, textOf } from '../../core/common/trade/row';

// What charts draw. Times have 17 digits, yyyyMMddHHmmssSSS: more than a number keeps, but as texts they stand in order.

/** One bar of a K-line chart. What the answer lacks is NaN. */
export interface KlineBar {
  time: string;
  pclose: number;
  open: number;
  close: number;
  high: number;
  low: number;
  avg: number;
  volume: number;
  amount: number;
}

/** One minute of an intraday chart. */
export interface TimeSeriesPoint {
  time: string;
  price: number;
  pclose: number;
  avg: number;
  volume: number;
  amount: number;
  change: number;
  /** In per cent. */
  rise: number;
}

/** Numbers of the quote service come as { display, value, origin }. */
const numberIn = (item: Readonly<Record<string, unknown>>, name: string): number => {
  const field = item[name];
  const value = isRecord(field) ? field['value'] : undefined;
  return typeof value === 'number' ? value : Number.NaN;
};

const fromItems =
  <T>(make: (time: string, value: (name: string) => number) => T) =>
  (items: readonly unknown[]): T[] =>
    items.flatMap((item) => {
      const time = isRecord(item) ? textOf(item['time']) : '';
      return time && isRecord(item) ? [make(time, (name) => numberIn(item, name))] : [];
    });

export const barsOf = fromItems<KlineBar>((time, value) => ({
  time,
  pclose: value('pclose'),
  open: value('open'),
  close: value('close'),
  high: value('high'),
  low: value('low'),
  avg: value('avg'),
  volume: value('volume'),
  amount: value('amount'),
}));

export const pointsOf = fromItems<TimeSeriesPoint>((time, value) => ({
  time,
  price: value('price'),
  pclose: value('pclose'),
  avg: value('avg'),
  volume: value('volume'),
  amount: value('amount'),
  change: value('change'),
  rise: value('roc'),
}));

type Timed = { readonly time: string };

export interface Joined<T> {
  items: readonly T[];
  /** What became of the held ones: nothing, another last one, one or more after them, or others in their place. */
  change: 'none' | 'last' | 'added' | 'all';
}

/** What of a time two have in common when they are the same one. */
type SpanOf = (time: string) => string | number;
const moment: SpanOf = (time) => time;
/** From which weeks are counted. */
const MONDAY = '20240101';
/** The bar of a week or month that isn't over has the time of its latest day. */
const spans: Readonly<Record<string, SpanOf>> = {
  day: (time) => time.slice(0, 8),
  week: (time) => Math.floor(daysBetween(MONDAY, time.slice(0, 8)) / 7),
  month: (time) => time.slice(0, 6),
};
export const spanOf = (period = ''): SpanOf => spans[period] ?? moment;

/** One that is pushed: of the last one's time it replaces that one, a later one follows, an older one is ignored. */
export function joinOne<T extends Timed>(held: readonly T[], item: T, span = moment): Joined<T> {
  const last = held.at(-1);
  if (!last) return { items: [item], change: 'all' };
  if (item.time < last.time) return { items: held, change: 'none' };
  if (span(item.time) !== span(last.time)) return { items: [...held, item], change: 'added' };
  return { items: [...held.slice(0, -1), item], change: 'last' };
}

/**
 * Bars that came, be it an answer or a push. Answers with at least as many bars as are held take their place. A shorter one
 * has nothing new, unless the line was lost (`isBehind`): then it brings what was missed, be it only how the last bar went
 * on, and the older history stays.
 */
export function joinBars<T extends Timed>(
  held: readonly T[],
  heard: readonly T[],
  { span = moment, isBehind = false } = {},
): Joined<T> {
  const [first, last, newest] = [heard[0], held.at(-1), heard.at(-1)];
  if (!first || !newest) return { items: held, change: 'none' };
  if (!last) return { items: heard, change: 'all' };
  if (heard.length === 1) return joinOne(held, first, span);
  if (heard.length >= held.length || first.time > last.time) return { items: heard, change: 'all' };
  if (isBehind) {
    // a push may have come before the answer, with a gap before it
    const isMet = held.some(({ time }) => span(time) === span(first.time));
    if (!isMet) return { items: heard, change: 'all' };
  } else if (newest.time <= last.time) return { items: held, change: 'none' };
  return { items: [...held.filter(({ time }) => time < first.time), ...heard], change: 'added' };
}

/** Older history: the page ends with the bar that is held first. */
export function joinOlder<T extends Timed>(held: readonly T[], page: readonly T[]): readonly T[] {
  const first = held[0]?.time ?? '';
  const older = first ? page.filter(({ time }) => time < first) : page;
  return older.length ? [...older, ...held] : held;
}

/** "2024/01/09", "01/09", "09:35" … of a time: each letter stands for the digit in its place. */
export function timePart(time: string, form: 'yyyy/MM/dd' | 'yyyy/MM' | 'MM/dd' | 'MM' | 'HH:mm' | 'HH:mm:ss'): string {
  return form.replace(/y+|M+|d+|H+|m+|s+/g, (part) => {
    const at = places[part[0] as keyof typeof places];
    return time.slice(at, at + part.length);
  });
}
const places = { y: 0, M: 4, d: 6, H: 8, m: 10, s: 12 };

/** What the cross line says of a bar's time. */
export function barTime(time: string, period: string): string {
  return period.endsWith('min')
    ? `${timePart(time, 'MM/dd')} ${timePart(time, 'HH:mm')}`
    : timePart(time, 'yyyy/MM/dd');
}

/** Large numbers as traders read them. */
export function inUnits(value: number): string {
  const size = Math.abs(value);
  if (size >= 1e8) return `${(value / 1e8).toFixed(2)}亿`;
  return size >= 1e4 ? `${(value / 1e4).toFixed(size >= 1e7 ? 0 : 1)}万` : value.toFixed(0);
}
