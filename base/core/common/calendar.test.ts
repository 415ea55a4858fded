/*
 * Checks how days and months held as digits are read, shifted and written, with today passed in so
 * that the outcome does not hang on the clock.
 */
import { expect, it } from 'vitest';
import { isDay, readDay, readMonth, shiftDay, shiftMonth, weeksOf, writeDay } from './calendar';

it('reads a day as people type it, and none that does not exist', () => {
  const cases: [string, string | undefined][] = [
    ['20240229', '20240229'],
    ['2024-1-5', '20240105'],
    ['2024年12月31日', '20241231'],
    ['1/5', '20260105'],
    ['0105', '20260105'],
    ['20230229', undefined],
    ['2024-13-01', undefined],
    ['2024', undefined],
    ['1234567', undefined],
    ['', undefined],
  ];
  // Text without a year takes 2026 from the day passed; 20230229 fails because it would roll over
  // to 1 March.
  for (const [text, day] of cases) expect([text, readDay(text, '20260301')]).toEqual([text, day]);
  expect([readMonth('2024-3'), readMonth('202412'), readMonth('202413'), readMonth('24')]).toEqual([
    ...['202403', '202412'],
    ...[undefined, undefined],
  ]);
  expect([isDay('00000000'), writeDay('20240105'), writeDay('202401', 'YYYY/MM')]).toEqual([
    false,
    '2024-01-05',
    '2024/01',
  ]);
});

it('goes over the ends of months and years', () => {
  expect([shiftDay('20231231', 1), shiftDay('20240301', -1)]).toEqual(['20240101', '20240229']);
  // 31 January is capped at the last day of February, 29 in a leap year.
  expect([
    shiftMonth('20240131', 1),
    shiftMonth('20240115', -1),
    shiftMonth('202412', 1),
    shiftMonth('202401', -13),
  ]).toEqual(['20240229', '20231215', '202501', '202212']);
});

it('weeks begin on Monday and hold the whole month', () => {
  // 1 September 2024 is a Sunday, so the first row reaches back six days.
  const weeks = weeksOf('202409');
  expect([weeks[0]![0], weeks[0]![6], weeks[5]![6]]).toEqual(['20240826', '20240901', '20241006']);
  expect(weeksOf('202404')[0]![0]).toBe('20240401');
});
