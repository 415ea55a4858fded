/*
 * Paints series onto a canvas as lines, dots, triangles, sticks, candles or volumes. The functions
 * walk the visible bars up to and including the range's end, and turn an index into x and a value
 * into y. A path is painted in one colour, so series in two colours go over the bars twice, once
 * for up and once for down. Candles and volumes share `eachSlot`, which merges bars that fall into
 * one pixel. In a column, NaN means that nothing is drawn at that bar.
 */
import type { Column } from '../common/indicator-math';
import type { Area, Scale } from '../common/kline-layout';
import type { KlineRange } from '../common/kline-range';
import type { KlineBar } from '../common/records';
import { type Ink, sharp } from './surface';

// How series look on a canvas. Where several bars share a pixel, they are drawn as one.

/** Part of a series: where its bars stand, and the first one that is to be drawn. */
export interface Slots {
  range: KlineRange;
  area: Area;
  /**
   * May lie before or after `range.begin`; the later of the two is where drawing starts.
   */
  from: number;
}

/**
 * `range.centre` counts from the left edge of the area, so `x1` has to be added to get a place on
 * the canvas.
 */
export const centreOf = ({ range, area }: Slots, index: number) => area.x1 + range.centre(index);

type Context = CanvasRenderingContext2D;

export function strokeLine(context: Context, slots: Slots, values: ArrayLike<number>, scale: Scale, color: string) {
  const { range, from } = slots;
  context.strokeStyle = color;
  context.lineWidth = 1.2;
  context.beginPath();
  let [isDrawn, next] = [false, Number.NEGATIVE_INFINITY];
  // Starts one bar early, so that a part drawn from `from` on joins the line that leads up to it.
  for (let index = Math.max(range.begin, from - 1); index <= range.end; index++) {
    const value = values[index]!;
    if (Number.isNaN(value)) {
      // A gap ends the line: the next value starts with `moveTo`, so nothing is drawn across the
      // missing bars.
      isDrawn = false;
      continue;
    }
    const x = centreOf(slots, index);
    // Points less than half a pixel after the last one used are left out. With bars 0.2 apart and
    // a point at 10, those at 10.2 and 10.4 are skipped and 10.6 is drawn. The last bar is exempt,
    // so the line reaches the end.
    if (x < next && index < range.end) continue;
    next = x + 0.5;
    if (isDrawn) context.lineTo(x, scale.toY(value));
    else context.moveTo(x, scale.toY(value));
    isDrawn = true;
  }
  context.stroke();
  // Other strokes here set no width of their own and count on 1.
  context.lineWidth = 1;
}

export function drawDots(context: Context, slots: Slots, values: Column, scale: Scale, color: string) {
  context.fillStyle = color;
  for (let index = Math.max(slots.range.begin, slots.from); index <= slots.range.end; index++) {
    const value = values[index]!;
    // Shifted by one pixel each way, so that the square of two is centred on the value.
    if (!Number.isNaN(value)) context.fillRect(centreOf(slots, index) - 1, scale.toY(value) - 1, 2, 2);
  }
}

/** Triangles that point at the bars: from below, or from above. */
export function drawMarks(
  context: Context,
  slots: Slots,
  values: Column,
  scale: Scale,
  color: string,
  isBelow: boolean,
) {
  // Canvas y grows downwards, so positive offsets lie below the value. For a value at y 100 the
  // tip is at 104 and the base at 111, or at 96 and 89 from above.
  const [tip, end] = isBelow ? [4, 11] : [-4, -11];
  context.fillStyle = color;
  context.beginPath();
  for (let index = Math.max(slots.range.begin, slots.from); index <= slots.range.end; index++) {
    const value = values[index]!;
    if (Number.isNaN(value)) continue;
    const [x, y] = [centreOf(slots, index), scale.toY(value)];
    context.moveTo(x, y + tip);
    context.lineTo(x - 4, y + end);
    context.lineTo(x + 4, y + end);
  }
  context.fill();
}

/** From the zero line up in one colour and down in the other. */
export function strokeSticks(context: Context, slots: Slots, values: Column, scale: Scale, ink: Ink) {
  const zero = scale.toY(0);
  for (const isUp of [true, false]) {
    context.strokeStyle = ink(isUp ? 'up' : 'down');
    context.beginPath();
    for (let index = Math.max(slots.range.begin, slots.from); index <= slots.range.end; index++) {
      const value = values[index]!;
      // Reads as `(value >= 0) !== isUp`. Zero belongs to the up pass, so no value is drawn twice.
      if (Number.isNaN(value) || value >= 0 !== isUp) continue;
      const x = sharp(centreOf(slots, index));
      context.moveTo(x, zero);
      context.lineTo(x, scale.toY(value));
    }
    context.stroke();
  }
}

/**
 * A bar that closes where it opened counts as rising, as it does in the colour of the volume
 * title.
 */
const isRising = ({ open, close }: KlineBar) => close >= open;

/** Calls for each pixel that has bars: with the last of them, and how far all of them reach. */
function eachSlot(
  { range, area, from }: Slots,
  bars: readonly KlineBar[],
  draw: (bar: KlineBar, x: number, high: number, low: number, volume: number) => void,
) {
  let [high, low, volume] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY, 0];
  const first = Math.max(range.begin, from);
  for (let index = first; index <= range.end; index++) {
    const bar = bars[index]!;
    const x = area.x1 + range.centre(index);
    high = Math.max(high, bar.high);
    low = Math.min(low, bar.low);
    volume = Math.max(volume, bar.volume);
    // Waits while the next bar falls into the same pixel. With a step of 0.4, bars at 10.1, 10.5
    // and 10.9 lead to one call at 10.9. The volume passed on is the largest of them, not their
    // sum. The last bar is never held back, or its group would be lost.
    if (range.step < 1 && index < range.end && Math.floor(x) === Math.floor(x + range.step)) continue;
    draw(bar, x, high, low, volume);
    [high, low, volume] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY, 0];
  }
}

/** 1: rising bars are hollow; 2: all are filled; 3: open and close are ticks at a line. */
export type KlineStyle = 1 | 2 | 3;

export function drawBars(
  context: Context,
  slots: Slots,
  bars: readonly KlineBar[],
  scale: Scale,
  ink: Ink,
  style: KlineStyle,
) {
  const width = slots.range.candle;
  for (const isUp of [true, false]) {
    const color = ink(isUp ? 'up' : 'down');
    context.strokeStyle = color;
    context.fillStyle = isUp && style === 1 ? ink('panel') : color;
    context.beginPath();
    const path = context;
    eachSlot(slots, bars, (bar, centre, highest, lowest) => {
      if (isRising(bar) !== isUp) return;
      // Gives the middle of the pixel that holds the centre: 10.3 and 10.8 both become 10.5.
      const x = sharp(centre - 0.5);
      const [high, low] = [scale.toY(highest), scale.toY(lowest)];
      if (width < 3) {
        // Too narrow for a body: only the reach from high to low is drawn, at least one pixel long
        // so that a flat bar stays visible.
        path.moveTo(x, high);
        path.lineTo(x, Math.max(low, high + 1));
        return;
      }
      // The outline adds half a pixel on either side: a width of 7 gives a half of 3, a body of 6
      // and 7 pixels in all.
      const half = Math.max(1, Math.round((width - 1) / 2));
      const [open, close] = [sharp(scale.toY(bar.open)), sharp(scale.toY(bar.close))];
      if (style === 3) {
        path.moveTo(x - half, open);
        path.lineTo(x, open);
        path.moveTo(x, high);
        path.lineTo(x, low);
        path.moveTo(x, close);
        path.lineTo(x + half, close);
        return;
      }
      const top = Math.min(open, close);
      // Equal open and close still get a body one pixel high.
      const bottom = Math.max(open, close, top + 1);
      // The wick is drawn in two pieces around the body, because a line through it would show
      // inside a hollow one.
      path.moveTo(x, high);
      path.lineTo(x, top);
      path.moveTo(x, bottom);
      path.lineTo(x, low);
      path.rect(x - half, top, 2 * half, bottom - top);
    });
    // Filled before it is stroked, so that the fill does not cover the inner half of the outline.
    // Thin bars and ticks are lines only and have nothing to fill.
    if (width >= 3 && style !== 3) context.fill();
    context.stroke();
  }
}

export function drawVolumes(context: Context, slots: Slots, bars: readonly KlineBar[], scale: Scale, ink: Ink) {
  // The same rounding as in `drawBars`, so volumes are as wide as the candles of the same range.
  const half = Math.max(1, Math.round((slots.range.candle - 1) / 2));
  const bottom = sharp(slots.area.y2);
  for (const isUp of [true, false]) {
    const color = ink(isUp ? 'up' : 'down');
    context.strokeStyle = color;
    context.fillStyle = isUp ? ink('panel') : color;
    context.beginPath();
    // The colour follows the last bar of a pixel, while the height is the largest volume among
    // them.
    eachSlot(slots, bars, (bar, centre, _high, _low, volume) => {
      if (isRising(bar) !== isUp) return;
      const [x, top] = [sharp(centre - 0.5), sharp(scale.toY(volume))];
      if (slots.range.candle < 3) {
        context.moveTo(x, bottom);
        context.lineTo(x, top);
      } else context.rect(x - half, top, 2 * half, bottom - top);
    });
    if (slots.range.candle >= 3) context.fill();
    context.stroke();
  }
}
