/*
 * Runs the lending helpers on fixed data, without any service: splitting demands, recognising
 * repeats, reading terms, merging sources, showing quotes and moving a range of days. The builders
 * applied and known describe the same application from both sides, the form's and the lender's, so
 * a case states just what differs from a match.
 */
import { confirmedText, fractionOf, percentOf } from '@ob/trade';
import { expect, it } from 'vitest';
import { followDay } from './applications';
import { type Applied, demandsOf, importedDemand, isRepeated, isRepeatedTerm, mergedDemand } from './demands';
import { genDurationOptions } from './durations';
import { mergeSupply, pricedRow } from './supply';

/**
 * Handed to the functions as an argument, so the results don't depend on the day of the run.
 */
const TODAY = '20240105';
/**
 * By default it begins today, has no later day and holds two terms, which is the case that
 * demandsOf splits.
 */
const applied = (more: Partial<Applied> = {}): Applied => ({
  ...{ id: '', clientId: '1', stkcode: '600020', demandNum: '3000', leastNum: '', beginDate: TODAY, lastBeginDate: '' },
  durations: genDurationOptions('7,14', '8.5,9'),
  ...more,
});

// Each number is the count of terms in one demand: [1, 1] means two demands with one term each,
// [2] a single demand with both.
it.each<[string, Partial<Applied>, number[]]>([
  ['today: a demand for each term', {}, [1, 1]],
  ['today and not later: the same', { lastBeginDate: TODAY }, [1, 1]],
  ['today or later: one in all', { lastBeginDate: '20240108' }, [2]],
  ['on another day: one in all', { beginDate: '20240108' }, [2]],
  ['as a change: one in all', { id: '17' }, [2]],
])('%s', (_name, more, terms) => {
  const demands = demandsOf(applied(more), TODAY);
  expect(demands.map(({ demandDurationList }) => demandDurationList.length)).toEqual(terms);
  // The last digit is left open because one case begins on the 8th instead of the 5th.
  expect(demands[0]).toMatchObject({
    id: more.id ?? '',
    beginDate: expect.stringMatching(/^2024-01-0\d$/),
    leastNum: '',
  });
});

it('leaves empty or out what each way of applying does', () => {
  const row = { clientId: '1', demandCode: '600020', demandNum: '100', duration: '30', rate: '8.5', beginDate: TODAY };
  // A matcher for null doesn't accept '', so these two lines pin down which way of applying sends
  // which. The 8.5 per cent goes out as 0.085.
  expect(importedDemand(row)).toMatchObject({ lastBeginDate: null, expiredDate: null, leastNum: '', rate: 0.085 });
  expect(mergedDemand(row)).toMatchObject({ lastBeginDate: '', expiredDate: '', rate: '', durationNum: '' });
});

it.each([
  ['8.5', 0.085],
  ['7.255', 0.07255],
  ['0.1', 0.001],
  ['', ''],
])('%s%% is %s, there and back', (percent, fraction) => {
  expect(percentOf(fraction)).toBe(percent);
  // The empty text is checked in one direction alone. The comparison is exact, so a remainder from
  // floating point would fail it.
  if (percent) expect(fractionOf(percent)).toBe(fraction);
});

/**
 * Quantities are numbers here and rates are fractions in a list with blanks, while the form has
 * texts, so a match also proves that the forms are reconciled.
 */
const known = (more: object) => ({
  ...{ id: 5, clientId: '1', demandCode: '600020', demandNum: 3000, orderStatus: 'WAITING', durations: '7, 14' },
  ...{ rates: '0.085, 0.09', ...more },
});

it.each<[string, object, boolean]>([
  ['the same', {}, true],
  ['answered', { orderStatus: 'SUCCESS' }, false],
  ['of another client', { clientId: '2' }, false],
  ['at another rate', { rates: '0.085, 0.0901' }, false],
  ['for one of the terms alone', { durations: '7', rates: '0.085' }, false],
])('an application that is %s is a repeat: %o', (_name, more, isSame) => {
  // A later last day keeps both terms in one demand, which is why a row with the 7 days alone is
  // no repeat.
  const later = { lastBeginDate: '20240108' };
  expect(isRepeated(known(more), applied(later), TODAY)).toBe(isSame);
  // With its own id the application is being changed, and it doesn't repeat itself.
  expect(isRepeated(known(more), applied({ ...later, id: '5' }), TODAY)).toBe(false);
});

it('knows each term again that was asked for by itself', () => {
  // For today alone the terms go out singly, so 14 days at 0.09 match the second one; 0.085
  // belongs to the 7 days.
  expect(isRepeated(known({ durations: '14', rates: '0.09' }), applied(), TODAY)).toBe(true);
  expect(isRepeated(known({ durations: '14', rates: '0.085' }), applied(), TODAY)).toBe(false);
});

it('finds a row of a sheet again where its rate and its days stand at the same place', () => {
  const row = { clientId: '1', demandCode: '600020', demandNum: '3000', duration: '14', rate: '8.5', beginDate: TODAY };
  // The 14 days stand second, so 0.085 has to stand second among the rates; in the next line it
  // belongs to the 7 days.
  expect(isRepeatedTerm(known({ rates: '0.08, 0.085' }), row)).toBe(true);
  expect(isRepeatedTerm(known({ rates: '0.085, 0.08' }), row)).toBe(false);
});

it('ticks the terms of a source, and types those that are none of the usual ones', () => {
  const options = genDurationOptions('7, 30', '8.5%, 9%');
  const ticked = options.filter(({ checked }) => checked);
  // The 30 days match no usual term, so they appear under OTHERS with their own number and rate.
  expect(ticked.map(({ value, duration, rate }) => [value, duration, rate])).toEqual([
    ['7', '7', '8.5'],
    ['OTHERS', '30', '9'],
  ]);
  expect(options[0]).toMatchObject({ checked: false, rate: '0.0' });
  // a term without a rate doesn't get that of the next one
  expect(genDurationOptions('7, 14', ', 9')[1]).toMatchObject({ duration: '7', rate: '' });
});

it('leaves out sources of whose security nothing is said', () => {
  const summary = ['600010', '600020', '600040'].map((stockCode) => ({ exchangeType: '1', stockCode, stockNum: 9 }));
  // Two sources share 600010 and both remain, told apart by the end of their kid; 600060 has no
  // entry in the summary and drops out.
  const codes = ['600010', '600010', '600020', '600040', '600060'];
  const rows = mergeSupply(
    summary,
    codes.map((stockCode, id) => ({ exchangeType: '1', stockCode, id })),
    '',
  );
  expect(rows.map(({ kid }) => kid)).toEqual(['1:600010:0', '1:600010:1', '1:600020:2', '1:600040:3']);
});

// The change is measured against the close: 10.5 against 10 is +5.00%. Where last and opening
// price are 0 the close stands in, and a close of 0 leaves no percentage.
it.each([
  [{ lastprice: '10.5', closeprice: '10' }, 10.5, '+5.00%'],
  [{ lastprice: '9.5', closeprice: '10' }, 9.5, '-5.00%'],
  [{ lastprice: '0', openprice: '0', closeprice: '10' }, 10, '0.00%'],
  [{ lastprice: '9.5', closeprice: '0' }, 9.5, '--'],
  [undefined, '--', '--'],
])('of the quote %o the price is %s, changed by %s', (quote, lastprice, quotechange) => {
  expect(pricedRow({}, quote)).toEqual({ lastprice, quotechange });
});

it('tells each part that the lender has confirmed', () => {
  // The three lists are read by position: 2000 belongs to 7 days at 0.085, 1000 to 14 days at
  // 0.09. The same lists give nothing while the order is WAITING.
  const parts = { confirmDemandNum: '2000,1000', confirmDurationNum: '7,14', confirmRate: '0.085,0.09' };
  expect(confirmedText({ orderStatus: 'PROCESSING', ...parts })).toBe('2,000/7天 8.5%; 1,000/14天 9%');
  expect(confirmedText({ orderStatus: 'WAITING', ...parts })).toBe('');
});

// Just an end of the range that equals the old day moves on to the 8th; another day stays as
// chosen.
it.each([
  [TODAY, TODAY, '20240108', '20240108'],
  ['20240102', TODAY, '20240102', '20240108'],
  ['20240102', '20240103', '20240102', '20240103'],
])('applications from %s to %s are those from %s to %s when the next day has begun', (begin, end, from, to) => {
  expect(followDay({ begin, end }, TODAY, '20240108')).toEqual({ begin: from, end: to });
});
