import { isDay, shiftDay, shiftMonth } from '@ob/trade';

// What a statement is about: a day of trading or a month.

export interface StatementPeriod {
  readonly pickerMode: 'date' | 'month';
  /** YYYYMMDD. */
  readonly pickerDate: string;
  /** YYYYMM. */
  readonly pickerMonth: string;
}

export interface PeriodHost {
  isTradeDay(day: string): boolean;
  /** YYYYMMDD. */
  businessDate(): string;
}

/** Days. */
const OLDEST = 366;
const MONTHS = 11;

/** Days that are over, of the last year. */
export const isDayOffered = (day: string, host: PeriodHost): boolean =>
  day > shiftDay(host.businessDate(), -OLDEST) && day < host.businessDate() && host.isTradeDay(day);

/** The eleven months before this one. */
export function isMonthOffered(month: string, host: PeriodHost): boolean {
  const current = host.businessDate().slice(0, 6);
  return month >= shiftMonth(current, -MONTHS) && month < current;
}

/** What speaks against asking for it. */
export function validateStatementPeriod(values: StatementPeriod, host: PeriodHost): { pickerInput?: string } {
  const fault = values.pickerMode === 'month' ? monthFault(values.pickerMonth, host) : dayFault(values, host);
  return fault ? { pickerInput: fault } : {};
}

function dayFault({ pickerDate: day }: StatementPeriod, host: PeriodHost): string {
  const today = host.businessDate();
  if (!day) return '请输入查询日期';
  if (!isDay(day)) return '请输入正确格式日期YYYYMMDD';
  if (!host.isTradeDay(day)) return '请输入交易日日期';
  if (day < shiftDay(today, -OLDEST)) return `查询日期超过 ${OLDEST} 天`;
  return day >= today ? '请输入小于当前交易日的日期' : '';
}

function monthFault(month: string, host: PeriodHost): string {
  const current = host.businessDate().slice(0, 6);
  if (!month) return '请选择月份';
  if (month < shiftMonth(current, -12)) return '查询日期超过12个月';
  return month > current ? '请输入当前或之前的月份' : '';
}

/** The first and the last day of trading in it: what the firm knows its statements by. */
export function assetDateOf({ pickerMode, pickerDate, pickerMonth }: StatementPeriod, host: PeriodHost): string {
  if (pickerMode === 'date') return `${pickerDate}-${pickerDate}`;
  const first = `${pickerMonth}01`;
  const last = shiftDay(shiftMonth(first, 1), -1);
  return `${tradeDayFrom(first, 1, host)}-${tradeDayFrom(last, -1, host)}`;
}

export const lastDayOf = (assetDate: string): string => assetDate.slice(-8);

function tradeDayFrom(day: string, step: 1 | -1, { isTradeDay }: PeriodHost): string {
  let found = day;
  // no exchange closes for a month
  for (let days = 0; days < 31 && !isTradeDay(found); days++) found = shiftDay(found, step);
  return found;
}
