/*
 * Compares the formatters' results with fixed texts. In the first two tables the calls run while
 * the table is built, so a row's title shows the result and not the input, and a formatter that
 * throws stops the file before its tests run. `toBe` also tells a number from its text: 9999 has
 * to come back as a number.
 */
import { describe, expect, test } from 'vitest';
import * as format from './format';

const { formatMoney, formatQty, formatNumWithUnit } = format;

// Rows sit on the edges: 1.005 has to give 1.01 although its binary value lies just below, and
// 1234567.891 ends in .90 because `formatNumber` rounds up. With thousands, 12345 leaves 2345
// after 万 and 345 after 千.
test.each([
  [formatMoney(-1234567.891), '$-1,234,567.89'],
  [formatMoney('abc'), '$0.00'],
  [formatMoney(999.995, 2, ''), '1,000.00'],
  [formatMoney(1.005, 2, ''), '1.01'],
  [formatMoney(1234567, 0, '¥', 'none'), '¥1234567'],
  [formatMoney('1234.5', 3, '', '.', ','), '1.234,500'],
  [formatMoney(Infinity), '$0.00'],
  [format.formatMoneyDefault(0.5, 0), '1'],
  [format.formatMoneyDefault(null), '0.00'],
  [format.formatMoneyToNumber('1,234,567.89'), 1234567.89],
  [formatQty(''), ''],
  [formatQty(undefined), ''],
  [formatQty('--'), '--'],
  [formatQty(-1234567), '-1,234,567'],
  [formatQty('1234.5'), '1,234.5'],
  [format.formatMoneyOfInteger('1234.50'), '1,234.50'],
  [format.formatMoneyOfInteger('-1234.'), '-1,234.'],
  [format.formatPercent(0.12345), '12.35%'],
  [format.formatPercent(Infinity), '0.00%'],
  [format.formatPercent(12.3456), '1234.56%'],
  [format.formatPercentDefault('0.5'), '50%'],
  [format.formatPercentToVal('12.35%'), 0.1235],
  [format.formatFileSize(1536), '1.5KB'],
  [format.formatFileSize(1048576), '1MB'],
  [format.formatMem(1536), '1.50KB'],
  [format.formatMem(3 * 1024 ** 3), '3.00G'],
  [format.formatMem(3 * 1024 ** 3, 'M'), '3072.00M'],
  [formatNumWithUnit(123456789), '1亿2345万6789'],
  [formatNumWithUnit(100000000), '1亿'],
  [formatNumWithUnit(12345, true), '1万2千345'],
  [formatNumWithUnit(12345.67), '1万2345.67'],
  [formatNumWithUnit(9999), 9999],
  [format.formatNumber('约 1234567.891 元'), '1,234,567.90'],
  [format.formatNumber(1234.5, 0), '1,235'],
  [format.formatNumber('无'), '0.00'],
])('%s is %s', (text, expected) => expect(text).toBe(expected));

describe('times', () => {
  // Built from local parts, as the formatters read local hours, so the time zone doesn't matter.
  // Month 0 is January.
  const moment = new Date(2024, 0, 5, 9, 3, 7, 45);

  test.each([
    [format.formatMilliisecondToTime(5), '00:00:00.005'],
    [format.formatMilliisecondToTime(93015123, false), '09:30:15'],
    [format.formatMilliisecondToTime('20240105093015'), '20240105093015'],
    [format.formatSecondToTime(93015), '09:30:15'],
    [format.formatTimeToStr('yyyyMMddhhmmss', moment), '20240105090307'],
    [format.formatTimeToStr('yyyy-MM-dd hh:mm:ss.S', moment), '2024-01-05 09:03:07.0045'],
    [format.formartDate(20240105), '2024-01-05'],
    [format.formartDate('20240105', ''), '20240105'],
    [format.formartDate(''), '-'],
  ])('%s is %s', (text, expected) => expect(text).toBe(expected));

  // 09:03:07 is second 32587. 90207 is 60 seconds old and just good, 90206 is 61 and too old.
  // 90500 lies 113 seconds ahead, within the hour allowed for differing clocks; 150000 is too far
  // ahead for that.
  test.each([
    [90207, true],
    [90206, false],
    ['90307', true],
    ['soon', false],
    [undefined, false],
    [90500, true],
    // yesterday's
    [150_000, false],
  ])('a message of %s is still good at 09:03:07: %s', (time, valid) => {
    expect(format.isMsgTimeValid(moment, time)).toBe(valid);
  });
});
