/*
 * Checks that the different accounts of the same simulated trade agree: quotes, bars, points and
 * ticks of one share, pages of a ranking, and counts of risers and fallers. A manual clock fixed
 * on one day stands in for time, so what is said depends on the hour chosen. `clock`, `prices`,
 * `listing` and `market` are shared by the tests, and one of them moves the clock on by three
 * seconds, which those after it then see. Tests that need another hour make a clock and a
 * `MarketData` of their own.
 */
import { beforeAll, expect, it } from 'vitest';
import { ManualClock } from '../../../base/core/common/clock';
import { KLineType, NewRecordType, RankSortType, SectorCode } from '../../../base/schema/common/quote/enums';
import type { RankRow } from '../../../base/schema/common/quote/records';
import { Prices } from '../prices';
import { Securities } from '../securities';
import { type Listed, Listing } from './listing';
import { MarketData } from './market-data';
import { Rankings } from './rankings';
import { dayOf, sum } from './raw-values';
import { WholeMarket } from './whole-market';

/**
 * Months count from zero, so this is 9 January 2024, a Tuesday, at 12:30 local time.
 */
const noon = new Date(2024, 0, 9, 12, 30).getTime();
const clock = new ManualClock(noon);
const prices = new Prices(clock);
let listing: Listing;
let market: MarketData;
let share: Listed;

beforeAll(() => {
  const securities = new Securities(noon);
  listing = new Listing(securities);
  market = new MarketData(clock, prices, listing);
  share = listing.get(101, '600000')!;
});

// The hours are fractions: 9.6 is 9:36 and 12.5 is 12:30. The first and the last lie outside
// trading, where the accounts must still agree.
it.each([9, 9.6, 12.5, 14, 22])('at %d o’clock all that is said of a day fits together', (hour) => {
  const at = new ManualClock(new Date(2024, 0, 9).getTime() + hour * 3_600_000);
  const now = new Prices(at);
  const said = new MarketData(at, now, listing);
  const { data } = said.quote(share, false);
  const [today, yesterday] = said.bars(share, KLineType.KT_DAY, 0, 2);
  // The newest 240 minutes can reach back into the day before, whose highs and volumes would spoil
  // the sums below.
  const minutes = said.bars(share, KLineType.KT_MIN1, 0, 240).filter(({ time }) => time.startsWith('20240109'));
  const points = said.points(share);
  const last = Math.round(now.quote(share.security as never).last * 100);
  expect([data!.now, today!.close, minutes[0]!.close, points.at(-1)!.price]).toEqual([last, last, last, last]);
  // Bars come newest first, so the last minute in the list is the day's first, and its open is the
  // day's.
  expect([today!.open, today!.pclose]).toEqual([minutes.at(-1)!.open, yesterday!.close]);
  expect([data!.high, data!.low]).toEqual([
    Math.max(...minutes.map(({ high }) => high)),
    Math.min(...minutes.map(({ low }) => low)),
  ]);
  expect(minutes.reduce((sum, { volume }) => sum + volume, 0)).toBe(data!.volume);
  expect(points).toHaveLength(minutes.length);
});

it('tells the same of the past whenever it is asked, and never takes back a high or a volume', () => {
  const before = market.quote(share, false).data!;
  // Bar 0 is still growing, so the comparison starts at bar 1.
  const [bars, ticks] = [market.bars(share, KLineType.KT_MIN5, 1, 100), market.ticks(share, 0, 20)];
  clock.advance(3000);
  const after = market.quote(share, false).data!;
  // Three seconds are one tick: what was tick 0 is now tick 1, and the twenty seen before must
  // follow unchanged.
  expect([market.bars(share, KLineType.KT_MIN5, 1, 100), market.ticks(share, 1, 20)]).toEqual([bars, ticks]);
  expect(after.volume).toBeGreaterThan(before.volume);
  expect([after.high >= before.high, after.low <= before.low]).toEqual([true, true]);
  expect(ticks.every(({ volume, price }) => volume > 0 && price <= after.high && price >= after.low)).toBe(true);
});

it.each([
  [RankSortType.RST_CHANGE_PCT, (row: RankRow) => row.quote!.roc],
  [RankSortType.RST_VOLUME, (row: RankRow) => row.quote!.volume],
  [RankSortType.RST_NET_INFLOW, (row: RankRow) => row.netInflow],
])('ranks a sector by %d as it is quoted, page by page', async (sort, told) => {
  // Two hundred are few enough for `Rankings` to use exact totals, not rough ones.
  const members = listing.sector(SectorCode.SC_A)!.slice(0, 200);
  const rankings = new Rankings(clock, prices, market);
  const rank = (from: number, count: number) => rankings.rank(members, { sort, isRising: false, from, count });
  const { data, total } = await rank(0, 20);
  const values = data.map(told);
  expect([total, values]).toEqual([200, [...values].sort((a, b) => b - a)]);
  // Entries 10 to 14 of the first page must come back as a page of their own.
  expect((await rank(10, 5)).data.map(({ id }) => id)).toEqual(data.slice(10, 15).map(({ id }) => id));
});

it('counts the same members in an index, in bands of change and through the day', () => {
  const whole = new WholeMarket(clock, prices, listing, market);
  const index = listing.get(101, '000300')!;
  const { rise, draw, fall } = market.quote(index, false).data!.index!;
  const members = listing.sector(SectorCode.SC_A)!;
  const request = { type: SectorCode.SC_A, scene: 0, newHigh: NewRecordType.NEW_HIGH5, newLow: NewRecordType.NEW_LOW5 };
  const chart = whole.changes(request)!;
  expect([chart.rise, chart.draw, chart.fall]).toEqual([rise, draw, fall]);
  expect([rise + draw + fall, sum(chart.data.map(({ count }) => count))]).toEqual([members.length, members.length]);
  // Bands that start below zero must hold the fallers and nobody else.
  expect(sum(chart.data.filter(({ from }) => from < 0).map(({ count }) => count))).toBe(fall);
  const longer = whole.changes({ ...request, newHigh: NewRecordType.NEW_HIGH60 })!;
  // A high of 60 days is also one of 5 days, so the longer span can't count more.
  expect(chart.newHigh).toBeGreaterThan(longer.newHigh);

  const { data } = whole.volatility('')!;
  const noonClock = new ManualClock(dayOf('20240109') + 11 * 3_600_000);
  const atEleven = new MarketData(noonClock, prices, listing).quote(index, false).data!.index!;
  expect([data.length, data.at(-1)!.time]).toEqual([5, '20240109113000000']);
  expect(data[3]).toMatchObject({ time: '20240109110000000', rise: atEleven.rise, fall: atEleven.fall });
  // 7 January was a Sunday, which has no points; the 10th is still to come, which has no answer at
  // all.
  expect([whole.volatility('20240107')!.data, whole.volatility('20240110')]).toEqual([[], undefined]);
});

it('says which Hong Kong prices are held between two others', () => {
  // Each hour gets its own `MarketData`, so nothing counted at one hour is reused at another.
  const heldAt = (hours: number) => {
    const at = new ManualClock(dayOf('20240109') + hours * 3_600_000);
    const said = new MarketData(at, prices, listing);
    const shares = listing.sector(SectorCode.SC_GGT_SH)!.slice(0, 150);
    return shares.map((one) => said.quote(one, false).data!.hkStock!);
  };
  // 16:06, 14:00 and 14:30.
  const [closing, held, free] = [heldAt(16.1), heldAt(14), heldAt(14.5)];
  expect(closing.every(({ cas, vcm }) => cas!.lowerPrice < cas!.upperPrice && !vcm)).toBe(true);
  // Shares without a `vcm` drop out here, so the first one left can be looked at directly.
  const controlled = held.flatMap(({ vcm }) => vcm ?? []);
  expect(controlled.length).toBeGreaterThan(5);
  expect(controlled[0]).toMatchObject({ start: '20240109140000000', end: '20240109140500000' });
  expect(free.some(({ cas, vcm }) => cas ?? vcm)).toBe(false);
});
