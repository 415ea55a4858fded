/*
 * Checks the calendar functions on fixed values, then runs the menu actions against a simulated
 * firm. That last test ties both sides together: the state read from the firm's record picks the
 * action, and the firm's next record must show the other state.
 */
import { expect, test } from 'vitest';
import { MarketDays } from '../../../../practice/common/back-office/market-days';
import { dayStates, isMonthOffered, rangeOf, readCalendar, stateOf, yearsAfter } from './market-calendar';

// Each row gives a record, then its state for the markets 0,1 and for 8,G. One open market of a
// group is enough for 'open'.
test.each([
  [undefined, 'unset', 'unset'],
  [{ markets: '1,9' }, 'open', 'closed'],
  [{ markets: 'G' }, 'closed', 'open'],
  [{ markets: '' }, 'closed', 'closed'],
  // a code isn't a part of another one
  [{ markets: '10,80' }, 'closed', 'closed'],
])('the state of a day with the record %o', (record, home, abroad) => {
  expect([stateOf(record, '0,1'), stateOf(record, '8,G')]).toEqual([home, abroad]);
});

test('twelve months from March end with February', () => {
  // Months are counted from year 0: 2027 * 12 + 2 = 24326, and 11 more give 24337, which is
  // February 2028, a leap year with 29 days.
  const { months, begindate, enddate } = rangeOf('202703');
  expect([months.length, months.at(-1), begindate, enddate]).toEqual([12, '202802', '20270301', '20280229']);
  expect(['202612', '202701', '204612', '204701'].map((month) => isMonthOffered(month, 2027))).toEqual([
    ...[false, true, true, false],
  ]);
  const years = yearsAfter('20301231');
  expect([years[0]!.value, years.at(-1)!.value]).toEqual(['2031', '2050']);
});

test('what comes alone is the last day, and no day of the calendar', () => {
  // A single set with a single row that has maxphydate is read as the last day; otherwise that day
  // is taken from the second set.
  expect(readCalendar([[{ maxphydate: '20301231' }]])).toEqual({ days: [], max: '20301231' });
  expect(readCalendar([[{ phydate: '20270104' }], [{ maxphydate: 20301231 }]]).max).toBe('20301231');
});

test('what the menu of a day does leads to its other state at the firm', () => {
  const firm = new MarketDays(Date.UTC(2027, 0, 4, 4));
  const stateAt = (day: string) => stateOf(firm.rows(Number(day), Number(day))[0], '0,1');
  const set = (phydate: string) => firm.change({ action: dayStates[stateAt(phydate)].action, markets: '0,1', phydate });
  for (const [day, ...states] of [
    ['20270104', 'open', 'closed', 'open'],
    ['20270103', 'closed', 'open', 'closed'],
    ['20290104', 'unset', 'open', 'closed'],
  ] as const) {
    // The first state is only read; each later one follows a change. A refusal is a text that
    // isn't empty, so it would appear in place of the state and fail the comparison.
    const seen = states.map((_, at) => (at ? set(day) || stateAt(day) : stateAt(day)));
    expect(seen).toEqual(states);
  }
  expect(firm.extend({ endyear: '2028', markets: '0,1' })).toContain('endyear');
  expect(firm.extend({ endyear: '2030', markets: '0,1' })).toBe('');
  expect([stateAt('20301229'), stateAt('20301231'), firm.last]).toEqual(['closed', 'open', 20301231]);
});
