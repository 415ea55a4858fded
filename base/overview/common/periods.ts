import { type Day, shiftDay, shiftMonth } from '../../core/common/calendar';

/** The code of a stretch of time that ends today. */
export type Period = '0' | '1' | '2' | '3';

export const ThisMonth: Period = '0';
export const periods: readonly { value: Period; label: string }[] = [
  { value: ThisMonth, label: '本月' },
  { value: '1', label: '近三月' },
  { value: '2', label: '近六月' },
  { value: '3', label: '今年' },
];

export interface DayRange {
  begin_date: number;
  end_date: number;
}

/** From its first day of trading to today. One that has none yet is today alone. */
export function rangeOf(period: string, today: Day, isTradeDay: (day: Day) => boolean): DayRange {
  const month = today.slice(0, 6);
  const first: Readonly<Record<string, Day>> = {
    0: `${month}01`,
    1: `${shiftMonth(month, -2)}01`,
    2: `${shiftMonth(month, -5)}01`,
    3: `${today.slice(0, 4)}0101`,
  };
  let begin = first[period] ?? today;
  while (begin < today && !isTradeDay(begin)) begin = shiftDay(begin, 1);
  return { begin_date: Number(begin), end_date: Number(today) };
}
