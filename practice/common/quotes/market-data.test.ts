import { beforeAll, expect, it } from 'vitest';
import { ManualClock } from '../../../base/core/common/clock';
import { KLineType, SectorCode } from '../../../base/schema/common/quote/enums';
import { Prices } from '../prices';
import { Securities } from '../securities';
import { type Listed, Listing } from './listing';
import { MarketData } from './market-data';

const noon = new Date(2024, 0, 9, 12, 30).getTime();
const clock = new ManualClock(noon);
const prices = new Prices(clock);
let listing: Listing;
let market: MarketData;
let share: Listed;

beforeAll(() => {
  const securities = new Securities(noon);
  listing = new Listing(securities);
  market = new MarketData(clock, prices);
  share = listing.get(101, '600000')!;
});

it.each([9, 9.6, 12.5, 14, 22])('at %d o’clock all that is said of a day fits together', (hour) => {
  const at = new ManualClock(new Date(2024, 0, 9).getTime() + hour * 3_600_000);
  const now = new Prices(at);
  const said = new MarketData(at, now);
  const { data } = said.quote(share, false);
  const [today, yesterday] = said.bars(share, KLineType.KT_DAY, 0, 2);
  const minutes = said.bars(share, KLineType.KT_MIN1, 0, 240).filter(({ time }) => time.startsWith('20240109'));
  const points = said.points(share);
  const last = Math.round(now.quote(share.security as never).last * 100);
  expect([data!.now, today!.close, minutes[0]!.close, points.at(-1)!.price]).toEqual([last, last, last, last]);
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
  const [bars, ticks] = [market.bars(share, KLineType.KT_MIN5, 1, 100), market.ticks(share, 0, 20)];
  clock.advance(3000);
  const after = market.quote(share, false).data!;
  expect([market.bars(share, KLineType.KT_MIN5, 1, 100), market.ticks(share, 1, 20)]).toEqual([bars, ticks]);
  expect(after.volume).toBeGreaterThan(before.volume);
  expect([after.high >= before.high, after.low <= before.low]).toEqual([true, true]);
  expect(ticks.every(({ volume, price }) => volume > 0 && price <= after.high && price >= after.low)).toBe(true);
});

it('ranks a sector by its change, page by page', () => {
  const members = listing.sector(SectorCode.SC_A)!;
  const rank = (from: number, count: number) => market.rank(members, { sort: 1, isRising: false, from, count });
  const changes = rank(0, 20).data.map(({ quote }) => quote!.roc);
  expect(changes).toEqual([...changes].sort((a, b) => b - a));
  expect(rank(10, 5).data.map(({ id }) => id)).toEqual(
    rank(0, 20)
      .data.slice(10, 15)
      .map(({ id }) => id),
  );
});
