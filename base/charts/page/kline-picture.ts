/*
 * Draws a K-line chart in two parts: the picture with grid, bars, indicators and panes, and above
 * it what changes more often, such as the cross line and the newest price. `drawPicture` first
 * finds how far the prices reach, makes a scale of it and returns that scale; the caller hands it
 * back in the next view, so that `drawAbove` reads prices off the same scale. Between pictures,
 * weak maps remember for each `KlineData` what was drawn last, its time labels and its matched
 * overlays. Together with `changedFrom`, the index of the first changed bar, this lets a picture
 * be skipped or drawn only in its right-hand part.
 */
import { type KlineData, matched, type TimeLabel, timeLabels } from '../common/kline-data';
import { type Area, type KlineLayout, linearScale, type Scale } from '../common/kline-layout';
import { barTime, inUnits, type KlineBar } from '../common/records';
import { overlayInk } from './ink';
import type { Panes } from './panes';
import { centreOf, drawBars, type KlineStyle, type Slots, strokeLine } from './strokes';
import { type Ink, sharp } from './surface';

/** All that a K-line chart's picture is made of. */
export interface KlineView {
  data: KlineData;
  layout: KlineLayout;
  panes: Panes;
  accuracy: number;
  style: KlineStyle;
  period: string;
  width: number;
  height: number;
  /**
   * The scale of the previous picture. `drawPicture` does not draw with it, but returns it
   * unchanged when there are no bars.
   */
  priceScale: Scale;
  cross: { x: number; y: number } | undefined;
  /**
   * An index into `data.bars`. Where it meets no bar, as with -1, `drawAbove` leaves out the cross
   * line.
   */
  crossIndex: number;
  section: Area | undefined;
}

type Context = CanvasRenderingContext2D;

/** Room above the highest and below the lowest price. */
const MARGIN = 0.06;
/** Lines over the bars widen the range of prices by so much at most. */
const WIDEST = 0.25;

/**
 * `low` and `high` are prices with the margin included; `lowest` and `highest` are indexes of
 * bars.
 */
interface Reach {
  low: number;
  high: number;
  lowest: number;
  highest: number;
}

/** Drawn before with the same range and scales: then only what changed is drawn again. */
const drawn = new WeakMap<KlineData, string>();
/**
 * Labels and matched overlays cover all bars, not just those seen, so scrolling reuses them. The
 * weak keys let an entry go together with its data.
 */
const labelled = new WeakMap<KlineData, { shape: number; labels: readonly TimeLabel[] }>();
const overlaid = new WeakMap<KlineData, { version: number; lines: readonly (readonly (KlineBar | undefined)[])[] }>();

export function drawPicture(context: Context, ink: Ink, view: KlineView): Scale {
  const { data, layout, panes, width, height } = view;
  const { range, bars } = data;
  const { price } = layout;
  if (!bars.length || range.end < 0) {
    context.clearRect(0, 0, width, height);
    drawGrid(context, ink, view, []);
    // Forgetting the key makes the next picture with bars a complete one.
    drawn.delete(data);
    data.changedFrom = Number.POSITIVE_INFINITY;
    return view.priceScale;
  }
  const overlays = overlayLines(data);
  const reach = priceReach(view, overlays);
  const scale = linearScale(reach.low, reach.high, price);
  // The panes must be fitted before the key is built, because their scales are part of it. The
  // layout needs an area for each pane, in the same order.
  for (const [index, pane] of panes.below.entries()) pane.fit(data, layout.panes[index]!);

  const scales = [scale, ...panes.below.map((pane) => pane.scale)].flatMap(({ low, high }) => [low, high]);
  const key = [width, height, range.begin, range.end, range.step, view.accuracy, ...scales].join();
  // Any difference in size, range, decimals or scale moves what is already drawn, so everything is
  // drawn again. With an equal key only the bars from `changedFrom` on can differ.
  const changed = drawn.get(data) === key ? data.changedFrom : 0;
  drawn.set(data, key);
  data.changedFrom = Number.POSITIVE_INFINITY;
  // The change lies to the right of what is seen, or there was none since the last picture and the
  // value is still infinite.
  if (changed > range.end) return scale;

  context.save();
  const slots: Slots = { range, area: price, from: range.begin };
  // Lines and wide strokes join neighbouring bars, so drawing starts a little earlier than the
  // change. For a change at 200, a step of 8 starts at 198, and a step of 0.5 at 193.
  if (changed > range.begin) {
    // what reaches into the part that is drawn again is drawn with it
    slots.from = Math.max(range.begin, changed - Math.ceil(3 / range.step) - 1);
    // With the changed bar's centre at 500 and a step of 8, the clip starts at 491. The bar before
    // has its centre at 492, so the line that joins the two is drawn anew in full.
    const x = Math.floor(centreOf(slots, changed) - Math.max(range.step, 1) - 1);
    context.beginPath();
    context.rect(x, 0, price.x2 - x + 1, (layout.panes.at(-1) ?? price).y2 + 1);
    context.clip();
  }
  // During a partial redraw the clip limits this as well, so the older bars and the figures right
  // of the area stay. Those figures are still right, as the scales are in the key.
  context.clearRect(0, 0, width, height);
  drawGrid(context, ink, view, timeLabelsOf(data, view.period), scale);

  context.save();
  context.beginPath();
  // Indicator lines may run beyond the scale, because `priceReach` limits how far they widen it.
  // This second clip keeps them out of the panes and margins.
  context.rect(price.x1, price.y1, price.x2 - price.x1 + 1, price.y2 - price.y1 + 1);
  context.clip();
  drawBars(context, slots, bars, scale, ink, view.style);
  panes.main?.draw(context, ink, data, slots, scale);
  for (const [index, line] of overlays.entries()) {
    const factor = overlayFactor(data, line);
    // NaN stands where the overlay has no bar for that time, so that the indexes still match those
    // of the chart's own bars.
    const closes = line.map((bar) => (bar ? bar.close * factor : Number.NaN));
    strokeLine(context, slots, closes, scale, overlayInk(ink, index));
  }
  // Lifts the clip of the price area but keeps that of the partial redraw. Expert marks and the
  // labels of the extremes may thus reach past the price area.
  context.restore();
  panes.expert?.draw(context, ink, data, slots, scale);
  drawExtremes(context, ink, view, slots, scale, reach);
  for (const [index, pane] of panes.below.entries())
    pane.draw(context, ink, data, { ...slots, area: layout.panes[index]! });
  context.restore();
  return scale;
}

/** How far prices and the lines over them reach, and which bars are the highest and the lowest. */
function priceReach({ data, panes }: KlineView, overlays: readonly (readonly (KlineBar | undefined)[])[]): Reach {
  const { bars, range } = data;
  let [lowest, highest] = [range.begin, range.begin];
  for (let index = range.begin; index <= range.end; index++) {
    // The comparison is strict, so among equal lows or highs the earliest bar gets the label. At
    // least one bar must be in the range.
    if (bars[index]!.low < bars[lowest]!.low) lowest = index;
    if (bars[index]!.high > bars[highest]!.high) highest = index;
  }
  let [low, high] = [bars[lowest]!.low, bars[highest]!.high];
  for (const line of overlays) {
    const factor = overlayFactor(data, line);
    for (let index = range.begin; index <= range.end; index++) {
      // Comparisons with NaN are false, so a missing overlay bar changes nothing.
      const close = (line[index]?.close ?? Number.NaN) * factor;
      if (close < low) low = close;
      if (close > high) high = close;
    }
  }
  const room = (high - low) * WIDEST;
  let [bottom, top] = [low, high];
  for (const values of panes.main?.values(data) ?? []) {
    for (let index = range.begin; index <= range.end; index++) {
      if (values[index]! < bottom) bottom = values[index]!;
      if (values[index]! > top) top = values[index]!;
    }
  }
  // Bars from 100 to 120 give a room of 5. With a line from 90 to 122, the low becomes 95, cut off
  // by the room, and the high 122. The margin is 6% of 27, or 1.62, and the scale runs from 93.38
  // to 123.62.
  low = Math.max(bottom, low - room);
  high = Math.min(top, high + room);
  // When all prices are equal the difference is 0, and 1% of the price serves instead: 0.5 at a
  // price of 50. At a price of 0 it is 1, so the scale still has a height.
  const margin = (high - low) * MARGIN || Math.abs(high) * 0.01 || 1;
  return { low: low - margin, high: high + margin, lowest, highest };
}

/** Overlays begin where the chart's own price is at the first bar that both have: from there on they show their changes. */
function overlayFactor({ bars, range }: KlineData, line: readonly (KlineBar | undefined)[]): number {
  for (let index = range.begin; index <= range.end; index++) {
    const close = line[index]?.close;
    // Own close 20 and overlay close 50 give 0.4; a later 55 is then drawn at 22, also 10% higher.
    // The search starts at the first bar seen, so the factor can change with scrolling. A close of
    // 0 is passed over, which avoids dividing by it.
    if (close) return bars[index]!.close / close;
  }
  return 1;
}

function overlayLines(data: KlineData) {
  const known = overlaid.get(data);
  // Holds only as long as `version` changes with the bars and with the list of overlays.
  if (known?.version === data.version) return known.lines;
  const lines = data.overlays.map((overlay) => matched(data.bars, overlay.bars, data.period));
  overlaid.set(data, { version: data.version, lines });
  return lines;
}

function timeLabelsOf(data: KlineData, period: string): readonly TimeLabel[] {
  const known = labelled.get(data);
  if (known?.shape === data.shape) return known.labels;
  const labels = timeLabels(data.bars, period);
  labelled.set(data, { shape: data.shape, labels });
  return labels;
}

const LABEL_GAP = 8;

function drawGrid(context: Context, ink: Ink, view: KlineView, labels: readonly TimeLabel[], scale?: Scale): void {
  const { layout, panes, data, height } = view;
  const { price, levels } = layout;
  const { range } = data;
  context.strokeStyle = ink('line');
  context.fillStyle = ink('text-weak');
  context.beginPath();
  for (const y of levels) {
    context.moveTo(price.x1, sharp(y));
    context.lineTo(price.x2, sharp(y));
  }
  for (const { y1, y2 } of layout.panes) {
    for (const y of [y1, y2]) {
      context.moveTo(price.x1, sharp(y));
      context.lineTo(price.x2, sharp(y));
    }
  }
  // The first x that is still free; labels must come from left to right. One 40 wide at 100 starts
  // at 80 and frees 128; the next at 140 would start at 120 and is left out, along with its
  // vertical line.
  let free = price.x1;
  for (const { index, text } of labels) {
    if (index < range.begin || index > range.end) continue;
    const x = price.x1 + range.centre(index);
    const width = context.measureText(text).width;
    const left = Math.max(price.x1, x - width / 2);
    if (left < free) continue;
    free = left + width + LABEL_GAP;
    context.moveTo(sharp(x), price.y1);
    context.lineTo(sharp(x), price.y2);
    context.fillText(text, left, height - 11);
  }
  context.stroke();
  // The empty chart passes no scale, and its panes have not been fitted to any data.
  if (!scale) return;
  const right = price.x2 + 7;
  for (const [index, { scale: own, label }] of panes.below.entries()) {
    const { y1, y2 } = layout.panes[index]!;
    context.fillText(figure(own.high, label), right, y1 + 9);
    context.fillText(figure(own.low, label), right, y2);
  }
}

export const figure = (value: number, label: string) => (label === 'VOL' ? inUnits(value) : value.toFixed(2));

function drawExtremes(context: Context, ink: Ink, view: KlineView, slots: Slots, scale: Scale, reach: Reach): void {
  const { bars } = view.data;
  const { x1, x2 } = slots.area;
  context.fillStyle = ink('text-weak');
  for (const [index, name, dy] of [
    [reach.highest, 'high', -4],
    [reach.lowest, 'low', 11],
  ] as const) {
    const [x, price] = [centreOf(slots, index), bars[index]![name]];
    // The text runs towards the middle of the chart, so that an extreme near an edge keeps its
    // label inside.
    const isLeft = x < (x1 + x2) / 2;
    const text = price.toFixed(view.accuracy);
    context.textAlign = isLeft ? 'left' : 'right';
    context.fillText(isLeft ? `← ${text}` : `${text} →`, isLeft ? x + 5 : x - 5, scale.toY(price) + dy);
  }
  // Other texts here are placed by their left end and rely on this being put back.
  context.textAlign = 'left';
}

/** So far apart labels of the scale can be read. */
const TAG = 13;

/** The scale of prices with the newest one, the cross line with its labels, and the section that is drawn. */
export function drawAbove(context: Context, ink: Ink, view: KlineView): void {
  const { data, layout, priceScale, cross, section, accuracy, height } = view;
  const { price } = layout;
  const last = data.bars.at(-1);
  if (!last) return;
  const bottom = (layout.panes.at(-1) ?? price).y2;
  const y = sharp(priceScale.toY(last.close));
  context.fillStyle = ink('text-weak');
  for (const level of layout.levels) {
    // A level gives way to the newest price and to the cross line's tag when it is too close: at
    // 100 it is dropped if the price stands at 110.
    const isFree = Math.abs(level - y) > TAG && !(cross && Math.abs(level - cross.y) < TAG);
    if (isFree) context.fillText(priceScale.toValue(level).toFixed(accuracy), price.x2 + 7, level + 4);
  }
  // This is the newest bar of all, even when older ones are seen, so its price may lie outside the
  // scale; then no line is drawn.
  if (y > price.y1 && y < price.y2) {
    context.strokeStyle = ink(last.close >= last.pclose ? 'up' : 'down');
    context.setLineDash([1, 3]);
    strokePath(context, price.x1, y, price.x2, y);
    context.setLineDash([]);
    context.fillStyle = ink('panel');
    context.fillRect(price.x2 + 2.5, y - 8, view.width - price.x2 - 5, 16);
    context.strokeRect(price.x2 + 2.5, y - 8, view.width - price.x2 - 5, 16);
    context.fillStyle = context.strokeStyle;
    context.fillText(last.close.toFixed(accuracy), price.x2 + 7, y + 4);
  }
  if (section) {
    context.fillStyle = ink('selected');
    context.strokeStyle = ink('accent');
    context.globalAlpha = 0.35;
    context.fillRect(section.x1, section.y1, section.x2 - section.x1, section.y2 - section.y1);
    // Put back before the border, which is drawn at full strength, as are the cross line and tags
    // after it.
    context.globalAlpha = 1;
    context.strokeRect(section.x1, section.y1, section.x2 - section.x1, section.y2 - section.y1);
  }
  const bar = data.bars[view.crossIndex];
  if (!cross || !bar) return;
  context.strokeStyle = ink('gray15');
  context.setLineDash([3, 3]);
  // The vertical line stands on the bar's centre, while the horizontal one follows the exact
  // height of `cross`.
  const x = sharp(price.x1 + data.range.centre(view.crossIndex));
  strokePath(context, x, price.y1, x, bottom);
  // Empty between two panes, where no scale applies: the horizontal line and its tag are left out,
  // but the time is still shown.
  const text = valueAt(view, cross.y);
  if (text) strokePath(context, price.x1, sharp(cross.y), price.x2, sharp(cross.y));
  context.setLineDash([]);
  if (text) drawTag(context, ink, text, price.x2 + 2, cross.y - 9, view.width - price.x2 - 4);
  const time = barTime(bar.time, view.period);
  const width = context.measureText(time).width + 12;
  // Keeps the tag inside the chart. In a view 600 wide, a tag of 80 at x = 590 would start at 550
  // and is moved to 520.
  const left = Math.max(0, Math.min(x - width / 2, view.width - width));
  drawTag(context, ink, time, left, height - 24, width);
}

/** What stands at this height: a price, or a value of the pane there. */
function valueAt({ layout, panes, priceScale, accuracy }: KlineView, y: number): string {
  if (y >= layout.price.y1 && y <= layout.price.y2) return priceScale.toValue(y).toFixed(accuracy);
  // Outside the panes this is -1, which finds no pane and ends in the empty text.
  const index = layout.panes.findIndex(({ y1, y2 }) => y >= y1 && y <= y2);
  const pane = panes.below[index];
  return pane ? figure(pane.scale.toValue(y), pane.label) : '';
}

function strokePath(context: Context, x1: number, y1: number, x2: number, y2: number): void {
  context.beginPath();
  context.moveTo(x1, y1);
  context.lineTo(x2, y2);
  context.stroke();
}

/**
 * `y` is the top of a box 18 high, so a caller that wants it centred on a line subtracts 9.
 */
export function drawTag(context: Context, ink: Ink, text: string, x: number, y: number, width: number): void {
  context.fillStyle = ink('gray06');
  context.fillRect(x, y, width, 18);
  context.fillStyle = ink('text-strong');
  context.fillText(text, x + 6, y + 13);
}
