/*
 * Checks the kline chart's parts against worked numbers: the visible range, the layout, the held
 * bars, the matching of overlays and the time labels. Bars are numbered, and each number is at
 * once the end of the time and the default for every price, so an expected list of closes tells
 * which bars are held. `rangeOf` builds a bare range for the tests of widths and zooming, while
 * `chart` joins `KlineData` to a hand-driven clock and collects its history requests. Those
 * requests are looked at only after the clock has advanced by 50, because they do not go out at
 * once.
 */
import { expect, it } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import { type HistoryRequest, KlineData, matched, timeLabels } from './kline-data';
import { klineLayout } from './kline-layout';
import { KlineRange, WidthMode } from './kline-range';
import type { KlineBar } from './records';

/** Numbered like minutes. */
const bar = (at: number, close = at): KlineBar => ({
  time: String(20240109_000000000n + BigInt(at)),
  ...{ pclose: at, open: at, close, high: at, low: at, avg: at, volume: at, amount: at },
});
const bars = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => bar(from + index));

/**
 * The newest `shown` of `count` bars. The last `fit` keeps both ends and works out the width; its
 * mode `zoom` matters, as other modes hold back the width when all bars are seen.
 */
function rangeOf(count: number, shown: number, width = 1000): KlineRange {
  const range = new KlineRange(width);
  range.count = count;
  range.end = count - 1;
  range.begin = count - shown;
  range.fit(WidthMode.zoom);
  return range;
}

// The step depends on what is seen before the change: 60 bars fall under "from 50" and move by 20,
// to 40 or 80. Ten bars are the fewest for zooming out, so that row stays at 10.
it.each([
  // shown, and after fewer and after more of them were asked for
  [10, 10, 15],
  [25, 15, 35],
  [60, 40, 80],
  [150, 100, 200],
  [1500, 1000, 2000],
  [2500, 1500, 3500],
])('%d bars become %d or %d', (shown, fewer, more) => {
  const [one, other] = [rangeOf(6000, shown), rangeOf(6000, shown)];
  one.zoomOut();
  other.zoomIn(true);
  expect([one.shown, other.shown]).toEqual([fewer, more]);
  expect([one.end, other.end]).toEqual([5999, 5999]);
});

// With older bars still possible the table of steps starts at its second row, so 2500 grow by 500
// and not by 1000. With only 2600 held, 3000 cannot be shown: the answer is the 500 to ask for,
// and the view stays.
it('shows half a thousand more at a time while there may be older ones, which it asks for where they are missing', () => {
  const range = rangeOf(6000, 2500);
  expect([range.zoomIn(false), range.shown]).toEqual([0, 3000]);
  expect([rangeOf(2600, 2500).zoomIn(false), rangeOf(2600, 2600).zoomIn(true)]).toEqual([500, 0]);
});

// The 40 bars begin with a step of 400 / 40 = 10. At width 800 each mode limits the 20 pixels in
// its own way: `more` keeps 10, `wider` allows 10 * 1.2, `narrower` 10 * 0.8. The expected list
// follows the order of the keys in `WidthMode`.
it('makes bars wider only slowly while all of them are seen', () => {
  const widths = Object.values(WidthMode).map((mode) => {
    const range = rangeOf(40, 40, 400);
    range.width = 800;
    range.fit(mode);
    return range.step;
  });
  // 20 pixels would have room; there were 10 before
  expect(widths).toEqual([20, 10, 12, 8, 20]);
});

// At 1000 pixels at least floor(1000 / 64) = 15 bars are seen. Four bars ending at 103 therefore
// reach back to 89. The second section is refused because the view already holds just those 15.
it('draws bars thinner than a pixel without gaps, and widens a short section to what fills the view', () => {
  const range = rangeOf(5000, 5000);
  expect([range.candle, range.gap]).toEqual([0.2, 0]);
  expect(range.zoomTo({ begin: 100, end: 103 })).toBe(true);
  expect([range.begin, range.end]).toEqual([89, 103]);
  expect(range.zoomTo({ begin: 3, end: 5 })).toBe(false);
});

// Padding leaves 455 - 25 - 30 = 400 pixels. Two panes take 40 for their gaps, and the other 360
// are split 3:1:1 into 216, 72 and 72. From three panes on the price weighs only 2, so 340 are
// split 2:1:1:1.
it('gives the bars most of the height, the less the more panes there are', () => {
  const size = { width: 575, height: 455, padding: [25, 55, 30, 20], gap: 20, levels: 5 } as const;
  const heights = [0, 1, 2, 3].map((count) => {
    const { price, panes } = klineLayout(size, count);
    return [price.y2 - price.y1, ...panes.map(({ y1, y2 }) => y2 - y1)].map(Math.round);
  });
  expect(heights).toEqual([[400], [285, 95], [216, 72, 72], [136, 68, 68, 68]]);
  expect(klineLayout(size, 2).panes.at(-1)).toMatchObject({ x1: 20, x2: 520, y2: 425 });
});

/**
 * A width of 80 has room for ten bars at the initial step of 8, which the tests of the view count
 * on. The listener is added before the first bars arrive, so that no request is missed.
 */
function chart(held: readonly KlineBar[], width = 80) {
  const clock = new ManualClock();
  const data = new KlineData(clock);
  const asked: HistoryRequest[] = [];
  data.onRequest((request) => asked.push(request));
  data.range.width = width;
  data.refresh(held);
  return { data, asked, clock };
}

// Bars 3 to 5 are held, and nothing was said about a lost line. A short list counts only if it
// goes on from the last bar: 5 and 6 are taken in, 4 and 5 are not, although both are held.
it.each<[what: string, heard: readonly KlineBar[], closes: readonly number[]]>([
  ['the last bar again', [bar(5, 50)], [3, 4, 50]],
  ['a later bar', [bar(6)], [3, 4, 5, 6]],
  ['an older bar', [bar(4, 40)], [3, 4, 5]],
  ['fewer bars than are held', [bar(4, 40), bar(5, 50)], [3, 4, 5]],
  ['what a lost line kept back', [bar(5, 50), bar(6)], [3, 4, 50, 6]],
  ['bars that do not meet the old ones', [bar(8), bar(9)], [8, 9]],
  ['at least as many bars', [bar(1), bar(2), bar(3)], [1, 2, 3]],
  ['nothing', [], [3, 4, 5]],
])('takes in %s', (_, heard, closes) => {
  const { data } = chart(bars(3, 5));
  data.refresh(heard);
  expect(data.bars.map(({ close }) => close)).toEqual(closes);
});

// After `fallBehind` a list shorter than the held one may correct older bars too, as 5 and 6 do
// here. A push may come before the full answer: 9 arrives alone, then 6 to 9 close the hole. Bars
// 18 to 20 do not reach back to 9, so they replace all, and the range starts over with them.
it('takes in all that a lost line kept back: how the last bar went on, and what was missing before the first push', () => {
  const { data } = chart(bars(1, 6));
  const closes = () => data.bars.map(({ close }) => close);
  data.fallBehind();
  data.refresh([bar(5, 50), bar(6, 60)]);
  expect(closes()).toEqual([1, 2, 3, 4, 50, 60]);
  data.fallBehind();
  data.refresh([bar(9)]);
  data.refresh(bars(6, 9));
  expect(closes()).toEqual([1, 2, 3, 4, 50, 6, 7, 8, 9]);
  data.fallBehind();
  data.refresh([bar(20)]);
  data.refresh(bars(18, 20));
  expect([closes(), data.range.count, data.range.end]).toEqual([[18, 19, 20], 3, 2]);
  // an answer that nobody has waited for tells nothing
  data.refresh([bar(19, 1), bar(20, 1)]);
  expect(closes()).toEqual([18, 19, 20]);
});

// A later day of the same week or month takes the place of the last bar, time included. Friday 5
// January stays, while the 8th, 9th and 12th become one bar that carries the 12th.
it.each([
  ['week', ['20240105', '20240108', '20240109', '20240112', '20240115'], ['20240105', '20240112', '20240115']],
  ['month', ['20231229', '20240102', '20240131', '20240201'], ['20231229', '20240131', '20240201']],
  ['day', ['20240105', '20240108'], ['20240105', '20240108']],
])('goes on with the bar of a %s for as long as that lasts', (period, heard, held) => {
  const data = new KlineData(new ManualClock(), period);
  for (const day of heard) data.refresh([at(`${day}1500`)]);
  expect(data.bars.map(({ time }) => time.slice(0, 8))).toEqual(held);
  expect(data.range.count).toBe(held.length);
});

// Nine bars leave room for a tenth, so `begin` stays 0; the eleventh pushes the first one out.
// After scrolling back by one the last bar is out of sight, and the twelfth no longer moves the
// view.
it('follows the newest bar only where that was seen, and never hides a bar that has room', () => {
  const { data } = chart(bars(1, 9));
  const { range } = data;
  const seen = () => [range.begin, range.end];
  data.refresh([bar(10)]);
  expect(seen()).toEqual([0, 9]);
  data.refresh([bar(11)]);
  expect(seen()).toEqual([1, 10]);
  data.scroll(-1);
  data.refresh([bar(12)]);
  expect(seen()).toEqual([0, 9]);
});

// Two zooms within the delay make one request. Of the five bars that come, 101 is held already, so
// four are added. Shifting alone would leave 4 to 13 in view; `begin` 0 shows that the zoom is
// carried out as well. An answer with nothing but the oldest held bar marks the history as
// complete.
it('asks once for older bars, puts them in front without the one that it has, and knows when there are no more', () => {
  const { data, asked, clock } = chart(bars(101, 110));
  data.zoomIn();
  data.zoomIn();
  expect(asked).toEqual([]);
  clock.advance(50);
  expect(asked).toEqual([{ id: 0, count: 5, time: bar(101).time }]);
  data.refresh(bars(97, 101), true);
  expect([data.bars.length, data.range.begin, data.range.end, data.isComplete]).toEqual([14, 0, 13, false]);
  data.zoomIn();
  clock.advance(50);
  data.refresh([bar(97)], true);
  expect([asked.length, data.bars.length, data.isComplete]).toEqual([2, 14, true]);
  data.zoomIn();
  clock.advance(50);
  expect(asked).toHaveLength(2);
});

// `endRequest` frees the way for the second request; without it the first would still be open. The
// 500 bars then add 499, since 1001 is held, and the same ten bars move from 0 to 9 to 499 to 508.
it('keeps the view while keys lead into the older history, and may ask again after a failure', () => {
  const { data, asked, clock } = chart(bars(1001, 1010));
  for (const _ of [1, 2]) {
    expect(data.scroll(-1)).toBe(false);
    clock.advance(50);
    if (asked.length < 2) data.endRequest(0);
  }
  expect(asked).toHaveLength(2);
  data.refresh(bars(502, 1001), true);
  expect([data.range.begin, data.range.end, data.scroll(-1)]).toEqual([499, 508, true]);
});

// The overlay's 500 bars begin at 2999, and its request carries that time and the id 1, where the
// chart's own bars use 0. Only 2999, at index 1999, is in both lists: 3000 is missing from the
// overlay, and the later ones from the chart.
it('matches what is laid over by time, and asks on until that reaches as far back', () => {
  const { data, asked, clock } = chart(bars(1000, 3000));
  data.addOverlay({ market: 'sh', code: '000001', name: '' });
  data.refreshOverlay('sh', '000001', [bar(2999), bar(3001), ...bars(3002, 3499)]);
  clock.advance(50);
  expect(asked).toEqual([{ id: 1, count: 500, time: bar(2999).time }]);
  const found = matched(data.bars, data.overlays[0]!.bars).flatMap((one, index) => (one ? [index] : []));
  expect(found).toEqual([1999]);
});

/**
 * Takes a time down to the minute and fills up seconds and milliseconds. The test of periods above
 * can use it because test bodies run after the whole module has been evaluated.
 */
const at = (time: string): KlineBar => ({ ...bar(0), time: `${time}00000` });

// Places are indexes into the overlay, -1 where nothing fits. By day, week or month the exact time
// does not count: a week ending on Thursday the 11th fits the one ending on Friday the 12th.
// Minutes have to be equal.
it.each([
  ['day', ['202401081500', '202401091500'], ['202401081600', '202401101600'], [0, -1]],
  ['week', ['202401051500', '202401121500', '202401191500'], ['202401111600', '202401191600'], [-1, 0, 1]],
  ['month', ['202312291500', '202401311500'], ['202312281500', '202401301500'], [0, 1]],
  ['5min', ['202401080935', '202401080940'], ['202401080940'], [-1, 0]],
])('finds what is laid over by its %s, whenever that ended', (period, own, others, places) => {
  const overlay = others.map(at);
  const found = matched(own.map(at), overlay, period);
  expect(found.map((one) => (one ? overlay.indexOf(one) : -1))).toEqual(places);
});

// February begins at index 5, too close to the label at 0, and gets none. March at 20 has room,
// and needs no year as that has not changed.
it('labels months that are not too close, and the times of a day', () => {
  const days = Array.from({ length: 30 }, (_, day) =>
    at(`2024${day < 5 ? '01' : day < 20 ? '02' : '03'}${String(10 + (day % 10))}1500`),
  );
  expect(timeLabels(days, 'day')).toEqual([
    { index: 0, text: '2024/01' },
    { index: 20, text: '03' },
  ]);
  const times = ['0930', '0935', '0940', '1025', '1125', '1355'].map((time) => at(`20240109${time}`));
  expect(timeLabels(times, '5min').map(({ text }) => text)).toEqual(['01/09', '01/09', '10:25', '11:25', '13:55']);
  expect(timeLabels(times, '60min')).toEqual([]);
});
