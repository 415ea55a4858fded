/*
 * Checks how an intraday chart places minutes on its axis, what it keeps or drops as points
 * arrive, and how far its price scale reaches. Points go in through `refresh` or `refreshOverlay`
 * and quotes through `setPclose`; the tests then read slots, labels, limits and scale ends.
 * Several tests depend on the order of these calls, since one chart carries its state from step to
 * step.
 */
import { expect, it } from 'vitest';
import { IntradayData, type IntradaySetup } from './intraday-data';
import type { TimeSeriesPoint } from './records';

/**
 * The close before is 10 throughout, so `rise` in percent is the change times 10.
 */
const point = (time: string, price: number): TimeSeriesPoint => ({
  time: `${time}00000`,
  ...{ price, pclose: 10, avg: price, volume: 100, amount: 1000, change: price - 10, rise: (price - 10) * 10 },
});
/**
 * Prices climb by 0.01 from 10 within each call, which makes a point recognisable by its price.
 */
const day = (date: string, ...times: string[]) => times.map((time, index) => point(`${date}${time}`, 10 + index / 100));

function chart(setup: IntradaySetup = {}, height = 500) {
  const data = new IntradayData(setup);
  // Leaves 340 - 50 - 50 = 240 pixels, one for each minute of a mainland day.
  data.resize({ width: 340, height, padding: [25, 50, 30, 50] });
  return data;
}

it.each<[setup: IntradaySetup, count: number, slots: readonly number[], labels: string]>([
  [{}, 240, [0, 0, 119, 119, 120, 239, 239], '-1 09:30 119 11:30 239 15:00'],
  [{ isGgt: true }, 330, [0, 0, 119, 149, 150, 269, 329], '-1 09:30 149 12:00 329 16:00'],
  [{ timestyle: 3 }, 120, [0, 119, 119], '-1 13:00 119 15:00'],
])('%j has %d minutes a day', (setup, count, slots, labels) => {
  const data = chart(setup);
  const points = day('20240109', '0930', '0931', '1130', '1200', '1301', '1500', '1600');
  data.refresh(points, 10, false);
  // A minute is named by its end, so 09:31 is slot 0 and 09:30 joins it. Noon falls into the
  // mainland break and goes to 119, the last slot of the morning. With half days the newest point,
  // 16:00, selects the afternoon, and the four morning points go.
  expect([data.slotCount, data.data.map((_, index) => data.slotOf(index))]).toEqual([count, slots]);
  expect(data.timeLabels.map(({ slot, text }) => `${slot} ${text}`).join(' ')).toBe(labels);
});

it('finds the minute that is nearest to a place, also where there are none', () => {
  const data = chart();
  expect(data.nearestTo(100)).toBe(-1);
  data.refresh(day('20240109', '0931', '0940', '1000'), 10, false);
  // Slots are 0, 9 and 29. Slot 3 is nearer to 0, slot 6 nearer to 9, and places outside the chart
  // take the first or last point.
  const places = [-50, data.xOf(0), data.xOf(3), data.xOf(6), data.xOf(9), data.xOf(29), 340];
  expect(places.map((x) => data.nearestTo(x))).toEqual([0, 0, 0, 1, 1, 2, 2]);
});

it('puts five days beside each other, and drops the first when a sixth begins', () => {
  const data = chart({ isMulti: true });
  const dates = ['02', '03', '04', '05', '08'].map((date) => `202401${date}`);
  data.refresh(
    dates.flatMap((date) => day(date, '0931', '1500')),
    10,
    false,
  );
  // The fifth day begins at slot 4 * 240 = 960, so its 15:00 is 960 + 239 = 1199.
  expect([data.slotOf(0), data.slotOf(9)]).toEqual([0, 1199]);
  // A single point is joined to the held days. The close stays 10, as it comes from the first
  // point that is seen and not from the 11 given here.
  data.refresh(day('20240109', '0931'), 11, false);
  expect([data.data.length, data.data[0]!.time.slice(0, 8), data.slotOf(8), data.pclose]).toEqual([
    9,
    '20240103',
    960,
    10,
  ]);
  const seen = () => [data.slotCount, data.data[0]!.time.slice(0, 8), data.timeLabels.length];
  // The count is kept between 2 and 5. Hidden days stay held, so 9 brings back five days without
  // another `refresh`.
  data.showDays(0);
  expect(seen()).toEqual([480, '20240108', 2]);
  data.refresh(day('20240110', '0931'), 11, false);
  expect(seen()).toEqual([480, '20240109', 2]);
  data.showDays(9);
  expect(seen()).toEqual([1200, '20240104', 5]);
});

it('begins anew with the next day, and replaces or adds single minutes of this one', () => {
  const data = chart();
  const prices = () => data.data.map(({ price }) => price);
  data.refresh(day('20240108', '0931', '0932'), 9, false);
  // 09:32 is replaced and 09:33 added, while 09:31, older than the last point, changes nothing.
  for (const [time, price] of [
    ['202401080932', 9.5],
    ['202401080933', 9.6],
    ['202401080931', 1],
  ] as const)
    data.refresh([point(time, price)], 9, false);
  expect(prices()).toEqual([10, 9.5, 9.6]);
  // One point is enough to begin a new day: the old line goes first, so this counts as a whole one
  // and its close, 9.6, is taken.
  data.refresh([point('202401090931', 9.7)], 9.6, false);
  expect([prices(), data.pclose]).toEqual([[9.7], 9.6]);
});

it('leaves nothing of yesterday in a chart that stays open overnight, though nothing may be traded today', () => {
  const data = chart({ timestyle: 2 });
  const [index, share] = ['000001', '600000'];
  for (const code of [index, share]) {
    data.addOverlay({ market: 'sh', code, name: '' });
    data.refreshOverlay('sh', code, day('20240108', '0931', '0932'), 10);
  }
  data.refresh(day('20240108', '0931', '0932'), 10, false);
  data.setPclose(10, 11, 9);
  const counts = () => [data.data, ...data.overlays.map((one) => one.data)].map(({ length }) => length);
  // The same day again must clear nothing.
  data.beginDay('20240108');
  expect(counts()).toEqual([2, 2, 2]);
  // that of the index is there before anything else
  data.refreshOverlay('sh', index, day('20240109', '0931'), 10);
  // Overlays are cleared one by one: the index already has a point of the new day and keeps it,
  // the share has only old ones.
  data.beginDay('20240109');
  expect([counts(), data.pclose, data.limits]).toEqual([[0, 1, 0], 0, undefined]);
  // After a change of day the first limits may still be the old 11 and 9, so later ones replace
  // them.
  data.setPclose(20, 11, 9);
  data.setPclose(20, 22, 18);
  expect([data.pclose, data.limits]).toEqual([20, [22, 18]]);
  data.refresh([point('202401091031', 20.1)], 20, false);
  expect([counts(), data.limits]).toEqual([
    [1, 1, 0],
    [22, 18],
  ]);
});

it('has a scale around the last close before anything was traded, then as far as prices go', () => {
  const data = chart();
  data.setPclose(10, 11, 9);
  // Without a change of day the first close and limits stay, and this call has no effect.
  data.setPclose(12, 13, 11);
  const ends = () => [data.priceScale.low, data.priceScale.high].map((price) => Number(price.toFixed(4)));
  expect([data.rows, ends(), data.limits]).toEqual([11, [9.95, 10.05], [11, 9]]);
  data.refresh([point('202401090931', 10.12)], 10, false);
  // With 11 lines each half has 5 bands, so it grows in steps of 5 * 0.01 = 0.05. A distance of
  // 0.12 needs three steps, 0.15; the 0.31 below needs seven, 0.35.
  expect(ends()).toEqual([9.85, 10.15]);
  data.setReach(10.31, 10.1, 0);
  expect(ends()).toEqual([9.65, 10.35]);
  data.addOverlay({ market: 'sh', code: '000001', name: '' });
  // A rise of 5% puts the overlay at 10 * 3150 / 3000 = 10.5 on this chart's scale.
  data.refreshOverlay('sh', '000001', [{ ...point('202401090931', 3150), pclose: 3000 }], 3000);
  expect(ends()).toEqual([9.5, 10.5]);
  const toLimits = chart({ timestyle: 2 });
  toLimits.setPclose(10, 11, 9);
  expect([toLimits.priceScale.low, toLimits.priceScale.high]).toEqual([9, 11]);
});

it('leads the keys from end to end, and off the line to the last point or the second', () => {
  const data = chart();
  data.refresh(day('20240109', '0931', '0932', '0933'), 10, false);
  // -1 stands for a place without a point and counts as the last one, so left leads to 1; from 0
  // it wraps round to 2.
  const left = [undefined, 2, 0, -1].map((from) => data.indexAfter(-1, from));
  const right = [undefined, 2, 0].map((from) => data.indexAfter(1, from));
  expect([left, right]).toEqual([
    [2, 1, 2, 1],
    [1, 0, 1],
  ]);
});
