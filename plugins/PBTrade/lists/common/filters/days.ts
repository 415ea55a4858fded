import { yyyyMMddFormat } from '@ob/trade';

// Days as numbers: 20240105.

export interface Shift {
  days?: number;
  months?: number;
}

export function compactOf(day: Date): number {
  return day.getFullYear() * 10_000 + (day.getMonth() + 1) * 100 + day.getDate();
}

/** A month after the 31st of January is the last day of February. */
export function moved(day: Date, { days = 0, months = 0 }: Shift): Date {
  const [year, month] = [day.getFullYear(), day.getMonth() + months];
  const last = new Date(year, month + 1, 0).getDate();
  return new Date(year, month, Math.min(day.getDate(), last) + days);
}

/** Calendar days, whatever the hour and the season. */
export function daysUntil(day: string, today: Date): number {
  const { year, month, day: date } = yyyyMMddFormat(day);
  const from = Date.UTC(today.getFullYear(), today.getMonth(), today.getDate());
  return Math.round((Date.UTC(Number(year), Number(month) - 1, Number(date)) - from) / 86_400_000);
}
