/*
 * Checks the plain functions behind the detail of a security and its neighbours: first chart and
 * next period, overlays, trade lists, saved indicators, the chart menu and the rankings. The trade
 * tests cut pages from a fixed day and ask that the held list equals a stretch of that day,
 * without a gap or a repeat. The menu tests join titles with blanks and groups with bars, so one
 * string tells both content and grouping.
 */
import { expect, it } from 'vitest';
import { shownOr } from '../../indicators/common/saved';
import { rankFigure, rankings } from '../../market/common/rankings';
import { overlaysOf, withOverlays } from '../../overlay/common/overlays';
import { quickEntries } from '../../quick-orders/common/quick-entries';
import { joinTrades, lastMoment, takeOlder, withOlder } from '../../side/common/trades';
import { firstKind, nextPeriod } from './chart-kinds';
import { chartMenu } from './chart-menu';

it('begins with what the user has chosen for the time of day', () => {
  const settings = { trade_time_index: 'mulday_kline', closed_time_index: 'week_kline' };
  expect([firstKind(settings, true), firstKind(settings, false)]).toEqual(['multi', 'week']);
  expect([firstKind({}, true), firstKind({ closed_time_index: 'gone' }, false)]).toEqual(['time', 'day']);
  // The intraday kinds are not among the eight periods: indexOf gives -1 for 'time', and -1 + 1 is
  // 0, the day. 'month' stands at 2 and leads to '1min' at 3, while '60min' at 7 wraps around to
  // 0.
  expect([nextPeriod('time'), nextPeriod('month'), nextPeriod('60min')]).toEqual(['day', '1min', 'day']);
});

it('keeps the overlays of each security, and forgets those without any', () => {
  const [bank, maker] = [
    { market: 'sh', code: '600000' },
    { market: 'sz', code: '000001' },
  ];
  const index = { market: 'sh', code: '000001', name: '上证指数' };
  // The saved table is a mere string at first, which has to count as an empty one.
  const table = withOverlays(withOverlays('broken', bank, [index]), maker, [index]);
  expect(overlaysOf(table, bank)).toEqual([index]);
  const rest = withOverlays(table, bank, []);
  expect([overlaysOf(rest, bank), overlaysOf(rest, maker), rest.length]).toEqual([[], [index], 1]);
});

it('puts new trades on top, and begins anew with an answer or another day', () => {
  const trade = (timevalue: string) => ({ timevalue });
  // Newest first. The numbers only have to fall, so it does no harm that 142999999 is no time of
  // day.
  const all = Array.from({ length: 60 }, (_, at) => trade(`20240105${143000000 - at}`));
  const listed = joinTrades([], all);
  const next = trade('20240105143001000');
  expect([listed.length, joinTrades(listed, [next]).length, joinTrades(listed, [next])[0]]).toEqual([50, 50, next]);
  expect(joinTrades(listed, [trade('20240108093001000')])).toHaveLength(1);
  // the answer had it already
  expect(joinTrades(listed, [{ ...listed[0]! }])).toBe(listed);
  expect([joinTrades(listed, all.slice(5, 7)).length, joinTrades(listed, [])]).toEqual([2, listed]);
});

it('puts an older page behind the trades that are held, wherever new ones have pushed it', () => {
  // several trades of one moment, also where pages meet
  const day = [9, 9, 8, 7, 7, 7, 6, 5, 5, 4, 3, 3, 3, 3, 2, 1].map((time, at) => ({ timevalue: `${time}`, at }));
  for (let size = 1; size < day.length; size++) {
    for (const pushed of [0, 1, 3]) {
      let held: typeof day = day.slice(0, size);
      while (held.length < day.length) {
        // The list has grown by pushed trades at its front, so an offset taken from the held
        // length lands too early. The slice is longer by the same number to make up for it: with 4
        // held, a size of 4 and 3 pushed, it ends before 11, which is 8 in day and thus four
        // trades further than what is held.
        const all = [...Array.from({ length: pushed }, () => ({ timevalue: '99', at: -1 })), ...day];
        const from = held.length - lastMoment(held);
        held = [...withOlder(held, all.slice(from, from + size + lastMoment(held) + pushed))];
      }
      expect(held).toEqual(day);
    }
  }
});

it('finds older trades also after an outage in which more came than anybody has counted', () => {
  const day = Array.from({ length: 400 }, (_, at) => ({ timevalue: String(20_000 - at) }));
  for (const missed of [0, 30, 90, 200]) {
    let known = { held: day.slice(missed, missed + 40) as readonly { timevalue: string }[], fresh: 0, isWhole: false };
    let asked = 0;
    // The limit of 20 requests lets a search that gets nowhere fail at the expectation below
    // instead of running forever.
    while (known.held.length < 120 && asked++ < 20) {
      const again = lastMoment(known.held) + 5;
      const count = 120 - known.held.length + again;
      // The missed trades are unknown to this offset. With 200 missed, the held ones are 200 to
      // 239 of the day, but the first page ends before 120 and meets none of them. The next page
      // lies elsewhere only if takeOlder has changed held or fresh.
      const from = known.held.length + known.fresh - again;
      known = takeOlder(known, day.slice(from, from + count), { count, again });
    }
    expect(known.held).toEqual(day.slice(missed, missed + 120));
  }
});

it('switches on what the user had on, as long as there is such an indicator', () => {
  const [ma, vol] = [
    { label: 'MA', type: 0 },
    { label: 'VOL', type: 1 },
  ];
  const shown = (saved: unknown) => shownOr(saved, [ma, vol], [ma]);
  expect(shown([vol, { label: 'GONE', type: 1 }, 'broken'])).toEqual([vol]);
  // An empty saved list is a choice and stays empty; only where nothing was saved do the defaults
  // come in.
  expect([shown([]), shown(undefined)]).toEqual([[], [ma]]);
});

it.each([
  [
    'a day',
    { isOwn: true, canOverlay: true, canDraw: true, price: '10.05', timestyle: 2 as const },
    '删除自选 叠加股票 画线工具|10.05|分时样式',
  ],
  ['several days', { isOwn: false, canOverlay: false, price: '10.05' }, '加入自选|10.05'],
  [
    'a price that can be ordered at',
    { isOwn: undefined, canOverlay: false, price: '10.05', orders: quickEntries.slice(1, 3) },
    '10.05 普通卖出 担保品买入',
  ],
  [
    'an index in little room, without a list',
    { isOwn: undefined, canOverlay: false, timestyle: 1 as const },
    '分时样式',
  ],
  ['an index of several days, without a list', { isOwn: undefined, canOverlay: false }, ''],
])('offers in the menu of %s only what there is', (_chart, offer, told) => {
  const groups = chartMenu(offer).map((group) => group.map(({ title }) => title).join(' '));
  expect(groups.join('|')).toBe(told);
});

it('shows what a ranking is about, and colours only what went up or down', () => {
  const value = (origin: number) => ({ display: `${origin}%`, value: origin, origin });
  const row = { risepercent: value(-1), accer: value(2), amplitude: value(3), handover: value(4), netInflow: value(5) };
  const told = rankings.map(({ type }) => rankFigure(row, type));
  expect(told.map(({ text }) => text)).toEqual(['-1%', '-1%', '2%', '3%', '4%', '5%']);
  // The first two rankings both show risepercent. The last three figures are above zero here and
  // still have no sign, as they tell no direction.
  expect(told.map(({ sign }) => sign)).toEqual([-1, -1, 1, 0, 0, 0]);
  expect(rankFigure({}, 0)).toEqual({ text: '-', sign: 0 });
});
