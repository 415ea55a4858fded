/*
 * Checks the reading and writing of dates in their compact, dashed and numeric forms, and the
 * times that lost leading zeros when they were sent as numbers. Expected texts are in local time,
 * so the sample dates are built from local fields; only the time zone test starts from a UTC
 * moment.
 */
import { describe, expect, it } from 'vitest';
import {
  arriveTimerFormat,
  formatDate,
  formatIntToTime,
  formatTimeOfDay,
  getCostTime,
  getDateTimeByTimeZone,
  toLocalISOString,
  toLocalTime,
  yyyyMMddFormat,
} from './date';

/**
 * Months count from 0, so this is 5 January. The 7 ms show that milliseconds are padded to 007.
 */
const morning = new Date(2024, 0, 5, 9, 30, 5, 7);

describe('formatDate', () => {
  // The number 20240105 has eight digits and is read as a day, while the 13 digits of `getTime()`
  // are read as milliseconds since the epoch. In "dd dd" only the first run is replaced.
  it.each([
    ['yyyy-MM-dd', '20240105', '2024-01-05'],
    ['hh:mm:ss', '20240105093005', '09:30:05'],
    ['yyyyMMddhhmmssS', '20240105093005123', '20240105093005123'],
    ['yyyyMMddhhmmssS', morning, '20240105093005007'],
    ['yy/M/d h:m:s', morning, '24/1/5 9:30:5'],
    ['yyyy q', new Date(2024, 11, 31), '2024 4'],
    ['yyyy-MM-dd hh', '2024/01/05', '2024-01-05 00'],
    ['yyyy-MM-dd hh:mm', ' 2024-01-05 13:45 ', '2024-01-05 13:45'],
    ['yyyyMMdd', morning.getTime(), '20240105'],
    ['yyyyMMdd', 20240105, '20240105'],
    ['', morning, String(morning.getTime())],
    ['dd dd', morning, '05 dd'],
  ])('writes %j of %j as %j', (pattern, value, text) => {
    expect(formatDate(pattern, value)).toBe(text);
  });

  // 30 February would roll over to 1 March; the reader compares the fields, finds them changed and
  // refuses the day.
  it.each(['', '--', 'order 12', '20240230', '00000000'])('gives %j back, which is no date', (text) => {
    expect(formatDate('yyyy-MM-dd', text)).toBe(text);
  });
});

// Five digits get one zero in front, so 93005 becomes 093005. Four digits fit no form and give "".
it.each([
  [93005, true, '09:30:05'],
  ['93005123', true, '09:30:05.123'],
  ['093005123', false, '09:30:05'],
  ['20240105093005', true, '2024-01-05 09:30:05'],
  ['20240105093005123', true, '2024-01-05 09:30:05.123'],
  ['20240105093005123', false, '2024-01-05 09:30:05'],
  [morning, true, '09:30:05'],
  ['1234', true, ''],
  ['closed', true, ''],
  [null, true, ''],
])('reads the sent time %j (milliseconds: %j) as %j', (value, withMs, text) => {
  expect(formatIntToTime(value, withMs)).toBe(text);
});

// Up to four digits are filled to six, and seven to nine: 3000123 becomes 003000123. A lone 0 is
// not filled and gives "".
it.each([
  [829, '00:08:29'],
  [7, '00:00:07'],
  [93005, '09:30:05'],
  [3000123, '00:30:00.123'],
  ['20240105093005', '2024-01-05 09:30:05'],
  [0, ''],
  ['closed', ''],
])('reads the time of day %j as %j', (value, text) => {
  expect(formatTimeOfDay(value)).toBe(text);
});

it('counts down in days and clock time', () => {
  expect(arriveTimerFormat(3723)).toEqual([0, 1, 2, 3, '01:02:03']);
  expect(arriveTimerFormat(90_061, '天')).toEqual([1, 1, 1, 1, '1天01:01:01']);
});

it('takes a compact date apart, also when the time lost its zero', () => {
  expect(yyyyMMddFormat('2024010593005')).toEqual({
    ...{ year: '2024', month: '01', day: '05', hour: '09', minute: '30', second: '05', millisecond: '000' },
    text: '2024年01月05日',
    date: new Date(2024, 0, 5, 9, 30, 5),
  });
});

it('measures between compact times and shifts clocks', () => {
  // From 09:30:05 to 10:00:00 it is 29 minutes 55 seconds, or 1795 seconds.
  expect(getCostTime('2024010593005', '20240105100000')).toBe(1_795_000);
  expect(getCostTime('', '20240105100000')).toBeNaN();
  const noonInLondon = new Date(Date.UTC(2024, 0, 5, 12));
  expect(formatDate('hh:mm', getDateTimeByTimeZone(0, noonInLondon))).toBe('12:00');
  expect(formatDate('hh:mm', toLocalTime(noonInLondon))).toBe('20:00');
  expect(toLocalISOString(morning)).toBe('2024-01-05T09:30:05.007Z');
});
