// Days ("20240105") and months ("202401") as forms hold them. They are texts in the order of time, so that they compare
// like any others. No clock and no time zone comes into it.

export type Day = string;
export type Month = string;

export function dayOf(date: Date): Day {
  return written(date.getFullYear(), date.getMonth() + 1, date.getDate());
}

export function isDay(text: string): boolean {
  return /^\d{8}$/.test(text) && shiftDay(text, 0) === text;
}

/** So many days later. */
export function shiftDay(day: Day, days: number): Day {
  const date = new Date(timeOf(day, days));
  return written(date.getUTCFullYear(), date.getUTCMonth() + 1, date.getUTCDate());
}

/** How many days later the second one is. */
export function daysBetween(from: Day, to: Day): number {
  return (timeOf(to) - timeOf(from)) / 86_400_000;
}

/** So many months later: a month by itself, or the same day of it, at most its last. */
export function shiftMonth(from: Day | Month, months: number): string {
  const count = +from.slice(0, 4) * 12 + +from.slice(4, 6) - 1 + months;
  const [year, month] = [Math.floor(count / 12), (count % 12) + 1];
  if (from.length === 6) return written(year, month);
  const last = new Date(Date.UTC(year, month, 0)).getUTCDate();
  return written(year, month, Math.min(+from.slice(6), last));
}

/** Where days lie that another one may divide. Without one all lie after it. */
export function sideOf({ begin, end }: { begin: Day; end: Day }, split: Day): 'before' | 'after' | 'across' {
  if (!split || begin >= split) return 'after';
  return end < split ? 'before' : 'across';
}

export function isWeekend(day: Day): boolean {
  return [0, 6].includes(weekdayOf(day));
}

/** The six weeks around a month, each from Monday on. */
export function weeksOf(month: Day | Month): Day[][] {
  const first = `${month.slice(0, 6)}01`;
  const start = shiftDay(first, -((weekdayOf(first) + 6) % 7));
  return Array.from({ length: 6 }, (_, week) => Array.from({ length: 7 }, (_, day) => shiftDay(start, week * 7 + day)));
}

/** What somebody typed as a day: 20240105, 2024-1-5, 1-5 or 0105 of this year. */
export function readDay(text: string, today: Day): Day | undefined {
  const typed = text.normalize('NFKC').trim();
  const [, year = today.slice(0, 4), month = '', date = ''] =
    /^(\d{4})?(\d{2})(\d{2})$/.exec(typed) ?? /^(?:(\d{4})[-/.年])?(\d{1,2})[-/.月](\d{1,2})日?$/.exec(typed) ?? [];
  const day = written(+year, +month, +date);
  return isDay(day) ? day : undefined;
}

/** 202401, 2024-1, 2024年1月 */
export function readMonth(text: string): Month | undefined {
  const [, year, month] = /^(\d{4})[-/.年]?(\d{1,2})月?$/.exec(text.normalize('NFKC').trim()) ?? [];
  return year && +month! >= 1 && +month! <= 12 ? written(+year, +month!) : undefined;
}

/** By a pattern of YYYY, MM and DD. */
export function writeDay(day: Day | Month, pattern = 'YYYY-MM-DD'): string {
  return pattern.replace('YYYY', day.slice(0, 4)).replace('MM', day.slice(4, 6)).replace('DD', day.slice(6));
}

/** From Sunday, 0, on. */
function weekdayOf(day: Day): number {
  return new Date(timeOf(day)).getUTCDay();
}

function timeOf(day: Day, daysLater = 0): number {
  return Date.UTC(+day.slice(0, 4), +day.slice(4, 6) - 1, +day.slice(6) + daysLater);
}

function written(year: number, ...parts: number[]): string {
  return String(year).padStart(4, '0') + parts.map((part) => String(part).padStart(2, '0')).join('');
}
