import { yyyyMMddFormat } from '../../core/common/date';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import type { FieldFilter } from './list-filter';

// Lists by their days, which are numbers or digits: 20240105.

interface DaySpec {
  /** Where the choice is kept. */
  field: string;
  name: string;
  isShown?: boolean;
  /** The choice ends with the run. */
  isForgotten?: boolean;
  /** A time behind it doesn't matter. */
  day(row: TradeRow): unknown;
}

/** The rows of one day. */
export function dayFilter({ day, ...spec }: DaySpec): FieldFilter {
  return {
    kind: 'date',
    ...spec,
    test({ [spec.field]: chosen }) {
      return chosen ? (row) => textOf(day(row)).split(' ')[0] === textOf(chosen) : undefined;
    },
  };
}

export interface DayShift {
  days?: number;
  months?: number;
}

export function dayNumber(day: Date): number {
  return day.getFullYear() * 10_000 + (day.getMonth() + 1) * 100 + day.getDate();
}

/** A month after the 31st of January is the last day of February. */
export function movedDay(day: Date, { days = 0, months = 0 }: DayShift): Date {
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
