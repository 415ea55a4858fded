/*
 * Drives `UserLines` as a user would, with presses, moves and keys on a fake chart, and checks
 * which lines are kept, where they are seen and what the chart is told. `open` joins one chart to
 * its own `LineStore`; charts opened on the same settings share what is stored and hear each
 * other's changes through its events. The `draw` and `pull` helpers end with `layOut`, because a
 * press finds lines by the figures that were laid out last. Expected numbers follow from the fake
 * axes, where a bar is ten pixels wide and, in the upper pane, one pixel is one unit of price.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../../core/common/lifecycle';
import { type Area, linearScale } from '../kline-layout';
import { drawingTools } from './drawing-tools';
import type { LineAxes } from './line-axes';
import { LineStore } from './line-store';
import type { LineKey } from './user-line';
import { UserLines } from './user-lines';

/**
 * Stays a real date for `at` from 0 to 30 only, as everything is in January: `day(3)` begins with
 * 20240104.
 */
const day = (at: number) => `202401${String(at + 1).padStart(2, '0')}150000000`;
const rects: Record<string, Area> = {
  kline: { x1: 0, y1: 0, x2: 300, y2: 200 },
  VOL: { x1: 0, y1: 220, x2: 300, y2: 300 },
};

/** Thirty days, ten pixels each; prices from 0 at the bottom to 200 on top. */
class Chart implements LineAxes {
  begin = 0;
  bars = Array.from({ length: 30 }, (_, at) => ({ time: day(at), close: 50 + at, high: 55 + at, low: 48 + at }));
  areas = ['kline', 'VOL'];
  accuracy = 2;
  step = 10;
  get count() {
    return this.bars.length;
  }
  /**
   * Held within the bars, so x 300 gives bar 29 and not 30.
   */
  getItemNoFromX = (x: number) => Math.max(0, Math.min(this.begin + Math.floor(x / this.step), this.bars.length - 1));
  /**
   * The middle of a bar: bar 3 is at 35. Clicks at such places come back unchanged when the line
   * is laid out.
   */
  getItemPosX = (item: number) => (item - this.begin + 0.5) * this.step;
  timeOf = (item: number) => this.bars[item]!.time;
  reachOf = (item: number) => this.bars[item]!;
  getLineRect = (area: string) => rects[area]!;
  scaleOf = (area: string) => linearScale(0, area === 'kline' ? 200 : 80, rects[area]!);
}

/** Settings as the terminal keeps them: parts of records, each written alone. */
function newSettings() {
  const all = new Map<string, Record<string, unknown>>();
  const changed = new Emitter<string>();
  const left = new Emitter<void>();
  return {
    all,
    onUserChange: left.event,
    /** Somebody else, who has drawn nothing. */
    changeUser() {
      all.clear();
      left.fire();
    },
    // A copy, so that whoever reads a record can't change the stored one by writing to it.
    getItem: (key: string) => structuredClone(all.get(key)),
    keys: () => [...all.keys()],
    onChange: changed.event,
    removeItem(key: string) {
      all.delete(key);
      changed.fire(key);
    },
    // With an `id` one line is replaced and its neighbours stay; without one, `value` becomes all
    // the lines of that chart. The way through JSON drops what is undefined, so an undefined
    // `value` takes the entry away.
    setPart(key: string, [chart = '', id]: readonly string[], value: unknown) {
      const record = { ...all.get(key) };
      const lines = id === undefined ? value : { ...(record[chart] as object), [id]: value };
      all.set(key, JSON.parse(JSON.stringify({ ...record, [chart]: lines })));
      changed.fire(key);
    },
  };
}

const key: LineKey = { market: 'sh', code: '600000', type: 'kline', period: 'day' };

/** Goes on with each line: two that are drawn in one millisecond may get the same number. */
let now = 0;

function open(settings = newSettings(), axes = new Chart(), of: Partial<LineKey> = {}) {
  const told: string[] = [];
  const store = new LineStore(settings, () => ++now);
  const lines = new UserLines({
    ...{ key: { ...key, ...of }, axes: () => axes, drawlines: store, redraw: () => {}, takeKeys: () => {} },
    emit: (name, ..._value) => void told.push(name),
  });
  // Choosing the tool first throws away a drawing left unfinished by an earlier call.
  const draw = (linetype: string, ...points: readonly (readonly [x: number, y: number])[]) => {
    lines.choseDrawlineTool(linetype);
    for (const [x, y] of points) lines.press({ x, y });
    lines.release();
    lines.layOut();
  };
  const pull = (from: readonly [x: number, y: number], to: readonly [x: number, y: number]) => {
    lines.press({ x: from[0], y: from[1] });
    lines.move({ x: to[0], y: to[1] });
    lines.release();
    return lines.layOut();
  };
  // Turns times back into numbers of days: "04" in the time becomes 3, whatever index that bar has
  // in `bars` now.
  const points = () =>
    lines.layOut().map(({ line }) => line.pointarr.map(({ time, price }) => [Number(time.slice(6, 8)) - 1, price]));
  return { axes, store, settings, lines, told, draw, pull, points };
}

const clicks = [
  [35, 60],
  [95, 120],
  [125, 80],
  [155, 130],
  [175, 90],
  [195, 140],
  [215, 70],
  [235, 150],
  [255, 100],
] as const;

it.each(Object.entries(drawingTools).filter(([, { isText }]) => !isText))(
  'draws a line with the tool %s, keeps it, moves it and deletes it',
  (id, { points }) => {
    const { lines, store, settings, draw } = open();
    // One click too few: nothing may be stored yet. The next `draw` starts again from its first
    // point.
    draw(id, ...clicks.slice(0, points - 1));
    expect(store.count).toBe(0);
    draw(id, ...clicks.slice(0, points));
    expect([store.count, lines.linetype]).toEqual([1, '']);

    // another terminal, on the next day
    const next = open(settings);
    const [shown] = next.lines.layOut();
    expect(shown?.line).toMatchObject({ linetype: id, area: 'kline', pointarr: { length: points } });
    const segments = [...shown!.figure.lines, ...shown!.figure.dashed];
    const segment = segments[Math.floor(segments.length * 0.75)];
    // The middle of a segment, so that all of the line is taken hold of; at a handle just one
    // point would move.
    const at = [(segment![0] + segment![2]) / 2, (segment![1] + segment![3]) / 2] as const;
    const [moved] = next.pull(at, [at[0] + 10, at[1] + 7]);
    const change = (from = shown!.line.pointarr, to = moved!.line.pointarr) =>
      to.map(({ time, price }, index) => [
        Number(time.slice(6, 8)) - Number(from[index]!.time.slice(6, 8)),
        Math.round(price - from[index]!.price),
      ]);
    // Ten pixels to the right are one bar, and seven pixels down are a price lower by 7, the same
    // for each point.
    expect(change()).toEqual(Array(points).fill([1, -7]));
    expect(store.linesOf(key)[0]?.pointarr).toEqual(moved!.line.pointarr);
    // No new press is needed: the line stays selected after the pull, and `release` has let go of
    // it, without which the key would do nothing.
    next.lines.keyDownDel();
    expect([store.count, lines.layOut()]).toEqual([0, []]);
  },
);

it('stays with its bars and prices while the chart moves, and hides while a bar or a pane is not there', () => {
  const { axes, lines, draw, points } = open();
  draw('2-2', [35, 60], [95, 120]);
  const [before] = lines.layOut();
  expect(before?.figure.lines).toEqual([[35, 60, 95, 120]]);
  axes.step = 5;
  axes.begin = 2;
  // Bar 3 is now at (3 - 2 + 0.5) * 5 = 7.5 and bar 9 at 37.5; the heights depend on prices alone
  // and stay.
  expect(lines.layOut()[0]?.figure.lines).toEqual([[7.5, 60, 37.5, 120]]);
  const all = axes.bars;
  // Bars 0 to 4 go, and with them the one of the first point. The line is hidden but not deleted,
  // so it returns with the bars.
  axes.bars = all.slice(5);
  expect(lines.layOut()).toEqual([]);
  axes.bars = all;
  expect(points()).toEqual([
    [
      [3, 140],
      [9, 80],
    ],
  ]);
  draw('1-1', [35, 250]);
  axes.areas = ['kline'];
  expect(lines.layOut()).toHaveLength(1);
  axes.areas = ['kline', 'VOL'];
  expect(lines.layOut()).toHaveLength(2);
});

it('stays with the bar of a week that gets another time with each day', () => {
  const { axes, draw, lines } = open();
  draw('1-1', [295, 100]);
  // The line still holds the time of `day(29)`, which no bar has any more. It must be found all
  // the same, as a point without a bar hides its line.
  axes.bars = [...axes.bars.slice(0, -1), { ...axes.bars.at(-1)!, time: day(30) }];
  expect(lines.layOut()).toHaveLength(1);
});

it('keeps its form when it is dragged beyond the last bar or the first one', () => {
  const { draw, pull, points } = open();
  draw('2-2', [205, 100], [265, 40]);
  // Asks for six bars to the right, but the last point is on bar 26 and may go three at most: 20
  // and 26 become 23 and 29.
  pull([235, 70], [299, 70]);
  expect(points()[0]?.map(([item]) => item)).toEqual([23, 29]);
  // Asks for 26 bars to the left and gets 23, where the first point reaches bar 0.
  pull([265, 70], [0, 70]);
  expect(points()[0]?.map(([item]) => item)).toEqual([0, 6]);
  // a point alone
  pull([65, 40], [400, 40]);
  expect(points()).toEqual([
    [
      [0, 100],
      [29, 160],
    ],
  ]);
});

it('is moved with the pointer alone while older bars come before the others', () => {
  const { axes, lines, draw, points } = open();
  axes.bars = axes.bars.slice(5);
  draw('2-2', [35, 60], [95, 120]);
  lines.press({ x: 65, y: 90 });
  const older = new Chart().bars;
  // what is seen stays where it is
  [axes.bars, axes.begin] = [older, 5];
  lines.layOut();
  // The press was on index 6, which is `day(11)`; that day now has index 11. As the hold remembers
  // the time, the pointer has moved by no bar, only by ten in price. A remembered index would make
  // the line jump five bars.
  lines.move({ x: 65, y: 80 });
  lines.release();
  expect(points()[0]?.map(([item]) => item)).toEqual([8, 14]);
});

it('leaves the lines of other charts that are open alone', () => {
  const settings = newSettings();
  const [one, other] = [open(settings), open(settings)];
  const week = open(settings, new Chart(), { period: 'week' });
  one.draw('1-1', [35, 60]);
  other.draw('1-1', [35, 100]);
  week.draw('1-1', [35, 140]);
  expect([one, other, week].map(({ points }) => points().length)).toEqual([2, 2, 1]);
  // it is deleted here while it is moved there
  other.lines.press({ x: 100, y: 60 });
  other.lines.move({ x: 100, y: 80 });
  one.lines.press({ x: 100, y: 60 });
  one.lines.release();
  one.lines.keyDownDel();
  // The held line is no longer among the chart's lines, so `release` must not keep it, or it would
  // come back from the dead.
  other.lines.release();
  expect([one, other].map(({ points }) => points().length)).toEqual([1, 1]);
  one.lines.clearCurLines();
  // Only lines with the same period are cleared: the weekly one of the same security is left.
  expect([other.points().length, week.points().length, one.store.count]).toEqual([0, 1, 1]);
  one.lines.clearLines();
  expect(week.points()).toEqual([]);
});

it.each([
  [
    'a regression below the prices',
    '1-4',
    [
      [35, 250],
      [95, 260],
    ],
    'resetline',
  ],
  [
    'a click between two panes',
    '2-2',
    [
      [35, 100],
      [95, 210],
    ],
    'resetline',
  ],
] as const)('gives up after %s', (_what, tool, points, last) => {
  const { store, told, lines, draw } = open();
  // Height 250 is in the second pane, which a tool that needs prices refuses at its first click.
  // Height 210 is in no pane, and there the first point is given up too.
  draw(tool, ...points);
  expect([store.count, told.at(-1), lines.linetype]).toEqual([0, last, '']);
});

it('waits for another click where two on one bar give nothing to see', () => {
  const { store, draw, lines } = open();
  // Both clicks fall on bar 3. The second is not taken, while the first point and the tool stay,
  // so the press below completes the line.
  draw('1-4', [35, 100], [36, 90]);
  expect([store.count, lines.linetype]).toEqual([0, '1-4']);
  lines.press({ x: 95, y: 100 });
  expect(store.count).toBe(1);
});

it('refuses the line after the ten thousandth', () => {
  const { store, settings, told, draw } = open();
  const shape = { area: 'kline', linetype: '1-1', pointarr: [{ time: day(3), price: 9 }] };
  const many = (count: number) => Object.fromEntries(Array.from({ length: count }, (_, id) => [id, shape]));
  // These belong to another security, since the limit counts all lines of the user together.
  settings.setPart('charts:lines:sz:000001', ['day'], many(9999));
  draw('1-1', [35, 60]);
  expect([store.count, told.includes('maxline_over')]).toEqual([10_000, false]);
  draw('1-1', [35, 80]);
  // Looked for anywhere in the list, because "resetline" follows it.
  expect([store.count, told.includes('maxline_over')]).toEqual([10_000, true]);
});

it('asks for the text of a text, and keeps none without one', () => {
  const { store, told, lines, draw } = open();
  for (const text of ['', '支撑']) {
    draw('1-6', [35, 60]);
    expect(told.at(-1)).toBe('gettext');
    lines.setText(text ? { text, size: 12, color: 'ee2200' } : undefined);
  }
  expect(store.linesOf(key)).toMatchObject([{ text: '支撑', size: 12, color: 'ee2200' }]);
  lines.layOut();
  // The text starts at 35, 60. Two Chinese letters of size 12 are 24 wide, so with the margin of 2
  // it reaches from 33 to 61: 50 is inside, 80 is not.
  expect([lines.press({ x: 50, y: 55 }), lines.press({ x: 80, y: 55 })]).toEqual([true, false]);
});

it('measures what its tools say', () => {
  const { lines, draw } = open();
  const labels = (at: number) => lines.layOut()[at]!.figure.labels.map(({ text }) => text);
  const bars = (at: number) => lines.layOut()[at]!.figure.lines.map(([x]) => Math.floor(x / 10));
  draw('4-5', [35, 100], [15, 100]);
  expect([bars(0), labels(0)]).toEqual([
    [1, 2, 3, 5, 8, 13, 21],
    ['1', '2', '3', '5', '8', '13', '21'],
  ]);
  draw('4-3', [35, 100], [85, 100]);
  // The clicks are five bars apart, and so are the lines; the next after 28 would be 33, beyond
  // the thirty bars.
  expect([bars(1), labels(1)]).toEqual([[3, 8, 13, 18, 23, 28], ['间隔: 5']]);
  // closes rise by one a day, with 5 above and 2 below
  draw('1-4', [5, 100], [95, 100]);
  // The close of 50 on bar 0 lies at 200 - 50 = 150, that of 59 on bar 9 at 141. The other two
  // lines run parallel, through the highs and the lows.
  expect(lines.layOut()[2]!.figure.lines).toEqual([
    [5, 150, 95, 141],
    [5, 145, 95, 136],
    [5, 152, 95, 143],
  ]);
  draw('4-1', [5, 150], [95, 50]);
  // From price 50 to 150: 50 + 0.382 * 100 = 88.20.
  expect(labels(3)).toContain('38.2%  88.20');
});

it('shows nothing of another user who was there before', () => {
  const { lines, store, settings, draw } = open();
  draw('2-2', [35, 60], [95, 120]);
  expect([store.count, lines.layOut()]).toMatchObject([1, { length: 1 }]);
  // Fires `onUserChange` alone; no `onChange` names the records that went.
  settings.changeUser();
  expect([store.count, lines.layOut()]).toEqual([0, []]);
});
