/*
 * Pins down which days and months a statement may be asked for, what the user is told otherwise,
 * and which range of trading days a period becomes. The host's business date is fixed at 20260610,
 * so every limit below can be worked out by hand.
 */
import { isTradeDay, shiftDay } from '@ob/trade';
import { expect, test } from 'vitest';
import { assetDateOf, isDayOffered, isMonthOffered, validateStatementPeriod } from './statement-period';

const host = { businessDate: () => '20260610', isTradeDay: (day: string) => isTradeDay({ min: 0, max: 0 }, day) };
const ofDay = (pickerDate: string) => ({ pickerMode: 'date', pickerDate, pickerMonth: '' }) as const;
/**
 * The day given here would pass by itself, so a month's fault can only come from checking the
 * month.
 */
const ofMonth = (pickerMonth: string) => ({ pickerMode: 'month', pickerDate: '20260609', pickerMonth }) as const;

// The first check that fails gives the text. 20250606 is a Friday, so it gets past the check for
// trading days and reaches the limit of 366 days.
test.each([
  [ofDay(''), '请输入查询日期'],
  [ofDay('2026060'), '请输入正确格式日期YYYYMMDD'],
  [ofDay('20260607'), '请输入交易日日期'],
  [ofDay('20250606'), '查询日期超过 366 天'],
  [ofDay('20260610'), '请输入小于当前交易日的日期'],
  [ofDay('20260609'), undefined],
  [ofMonth('202505'), '查询日期超过12个月'],
  [ofMonth('202607'), '请输入当前或之前的月份'],
  [ofMonth('202606'), undefined],
])('of %o it says %s', (period, fault) => {
  expect(validateStatementPeriod(period, host)).toEqual(fault ? { pickerInput: fault } : {});
});

test('offers days and months that are over, of a year', () => {
  const isOffered = (day: string) => isDayOffered(day, host);
  // 366 days before 20260610 is 20250609, and that bound itself is left out; 20250610 is the
  // oldest day offered. 20260606 is a Saturday.
  expect(['20260610', '20260609', '20260606', '20250610', shiftDay('20260610', -366)].map(isOffered)).toEqual([
    ...[false, true, false, true, false],
  ]);
  // Eleven months back from 202606 is 202507, which still counts. The current month isn't offered,
  // though validation lets it pass.
  const months = ['202606', '202605', '202507', '202506'];
  expect(months.map((month) => isMonthOffered(month, host))).toEqual([false, true, true, false]);
});

test('a period goes from its first day of trading to its last', () => {
  expect(assetDateOf(ofDay('20260609'), host)).toBe('20260609-20260609');
  // begins on a Sunday; ends on a Saturday
  expect(assetDateOf(ofMonth('202602'), host)).toBe('20260202-20260227');
});
