/*
 * Runs the repo calculator on a fixed two-week calendar and a cache of small stubs, so that each
 * amount and day can be worked out by hand. The amounts come first, then the days. The business
 * date is a shared variable that the last assertion moves.
 */
import { expect, test } from 'vitest';
import { createRepoCalc } from './repo-calc';
import { calcIncludeTradeDate } from './trade-days';

// 5 January 2026 is a Monday, and the 12th a holiday
const calendar = { min: 20260105, max: 20260116, ...days(5, 6, 7, 8, 9, 13, 14, 15, 16) };
/**
 * The calculator asks for the date through a closure on each call, so assigning here later changes
 * its answers without building it anew.
 */
let today = '20260105';
const repoCalc = createRepoCalc({
  cache: {
    // Only account 1 exists. This separates an unknown account, whose available quantity is
    // undefined, from a known one without the bond, which has 0.
    asset: (projectid) =>
      projectid === 1 ? { isCreditAsset: () => false, getTraderInfo: () => ({ trader_id: 'T1' }) } : undefined,
    bond: () => ({ leftterm: 300 }),
    holding: (_projectid, _market, code) => (code === '019001' ? { t0stkavl: '500' } : undefined),
    stock: (_market, code) => (code === '019001' ? ({ ticketprice: 100 } as never) : undefined),
  },
  calendar: () => calendar,
  today: () => today,
});
const c = repoCalc;
const bond = { market: '1', code: '019001' };

test('tells no value where a number is missing, and never 0 in its place', () => {
  // Interest is 1,000,000 × 2% × 7 / 365 = 383.56, and the SZ cases go back from the settled sum
  // to the same figures. A ratio of 1 to 10,000,000 is below 1e-6 and becomes 0, while a
  // denomination of 0 gives undefined.
  const cases: [unknown, unknown][] = [
    [c.getDenomination({ ...bond, qty: '1000' }), 100_000],
    [c.getDenomination({ ...bond, code: '019002', qty: 1000 }), undefined],
    [c.getMatchamt({ denomination: 100_000, ratio: '98' }), 98_000],
    [c.getMatchamt({ denomination: '', ratio: 98 }), undefined],
    [c.getMatchamtSZ({ settleAmt: 1_000_383.56, rate: 2, days: 7 }), 1_000_000],
    [c.getRatio({ matchamt: 0, denomination: 100 }), 0],
    [c.getRatio({ matchamt: 1, denomination: 10_000_000 }), 0],
    [c.getRatio({ matchamt: 980_000, denomination: 1_000_000 }), 98],
    [c.getRatio({ matchamt: 1, denomination: 0 }), undefined],
    [c.getInterest({ amount: 1_000_000, days: '7', rate: 2 }), 383.56],
    [c.getInterest({ amount: 1_000_000, days: 0, rate: 2 }), undefined],
    [c.getInterest({ amount: 1_000_000, days: 7, rate: 'abc' }), undefined],
    [c.getInterest({ amount: 36.5, days: 73, rate: -0.0685 }), -0.01],
    [c.getInterestSZ({ settleAmt: 1_000_383.56, matchamt: 1_000_000 }), 383.56],
    [c.getPrice({ amount: 1_000_000, interest: 383.56, days: 7 }), 2],
    [c.getPrice({ amount: 0, interest: 1, days: 7 }), 0],
    [c.getSettleAmt({ matchamt: 1_000_000, interest: 383.56 }), 1_000_383.56],
    [c.getSettleAmt({ matchamt: 1_000_000, interest: undefined }), undefined],
    [c.getAvalNum({ projectid: 1, ...bond }), 500],
    [c.getAvalNum({ projectid: 1, market: '1', code: '1' }), 0],
    [c.getAvalNum({ projectid: 2, ...bond }), undefined],
    [c.getTraderId(1), 'T1'],
  ];
  expect(cases.map(([value]) => value)).toEqual(cases.map(([, expected]) => expected));
});

test('settles on trading days and counts the days of use by the calendar', () => {
  // The 10th is a Saturday and the 12th is absent from the calendar, so settlement moves to the
  // 13th. The 17th lies past max, where only weekends count as closed, hence Monday the 19th. No
  // listed day names market Z, so its search also runs on to the 19th.
  const cases: [unknown, unknown][] = [
    [c.getBuybackMatchdate({ from: '20240131', days: 30 }), '20240301'],
    [c.getBuybackMatchdate({ from: '20240131', days: '' }), ''],
    [c.getBuybackDays({ from: '20240131', to: '20240301' }), '30'],
    [c.getSettleDate('20260110'), '20260113'],
    [c.getSettleDate('20260117'), '20260119'],
    [c.getSettleDate(''), ''],
    [c.getSettleDate('2026011'), ''],
    [c.getTakeUpDay({ firstSettleDate: '20260109', settleDate: '20260112' }), 3],
    [c.getTakeUpDay({ firstSettleDate: '', settleDate: '20260112' }), undefined],
    [c.getMatchDate({ days: 7 }), '20260105'],
    [c.getMatchDate({ days: '', date: '' }), ''],
    [calcIncludeTradeDate(calendar, 2, '20260109', ['0']), '20260114'],
    [calcIncludeTradeDate(calendar, 1, '20260109', ['Z']), '20260119'],
  ];
  expect(cases.map(([value]) => value)).toEqual(cases.map(([, expected]) => expected));
  // Must follow the cases above, which expect the 5th. The term's own date, the 20th, only shows
  // that a term is filled in: the first settlement starts from today.
  today = '20260110';
  expect(c.getFirstSettleDate({ date: '20260120' })).toBe('20260113');
});

/**
 * A declaration, because the calendar calls it further up while the module loads. Day 5 becomes
 * the key 20260105, open in markets 0 and 1.
 */
function days(...open: number[]): Record<string, string> {
  return Object.fromEntries(open.map((day) => [`202601${String(day).padStart(2, '0')}`, '0,1']));
}
