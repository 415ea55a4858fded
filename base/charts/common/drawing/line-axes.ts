import type { Area, Scale } from '../kline-layout';
import type { Channel } from './drawing-tools';

/** What a bar or a minute is worth to a regression. */
export interface Reach {
  close: number;
  high: number;
  low: number;
}

/** What lines need of a chart: where its bars and prices are, and which are at a place. */
export interface LineAxes {
  readonly count: number;
  readonly accuracy: number;
  /** The panes that are shown. Prices stand in the first one. */
  readonly areas: readonly string[];
  /** The bar at a place; the first or last one beside them. */
  getItemNoFromX(x: number): number;
  getItemPosX(item: number): number;
  timeOf(item: number): string;
  reachOf(item: number): Reach;
  getLineRect(area: string): Area;
  scaleOf(area: string): Scale;
}

/**
 * The bar that a time falls into, or -1 while that isn't held. The bar of a week that isn't over has another time each
 * day, so it needn't be the same one.
 */
export function getItemFromTime({ count, timeOf }: Pick<LineAxes, 'count' | 'timeOf'>, time: string): number {
  if (!count || time < timeOf(0) || time > timeOf(count - 1)) return -1;
  let [low, high] = [0, count - 1];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (timeOf(middle) < time) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** The line of least squares through the closes of some bars, and how far prices went from it on both sides. */
export function calcLinear(axes: LineAxes, one: number, other: number): Channel | undefined {
  const [from, to] = [Math.min(one, other), Math.max(one, other)];
  if (from === to) return undefined;
  const count = to - from + 1;
  const middle = (from + to) / 2;
  let [sum, slope, spread] = [0, 0, 0];
  for (let item = from; item <= to; item++) sum += axes.reachOf(item).close;
  for (let item = from; item <= to; item++) {
    slope += (item - middle) * axes.reachOf(item).close;
    spread += (item - middle) ** 2;
  }
  const valueAt = (item: number) => sum / count + (slope / spread) * (item - middle);
  let [up, down] = [0, 0];
  for (let item = from; item <= to; item++) {
    const { high, low } = axes.reachOf(item);
    up = Math.max(up, high - valueAt(item));
    down = Math.max(down, valueAt(item) - low);
  }
  const scale = axes.scaleOf(axes.areas[0]!);
  const end = (item: number, by: number) => ({ x: axes.getItemPosX(item), y: scale.toY(valueAt(item) + by) });
  return {
    middle: [end(from, 0), end(to, 0)],
    upper: [end(from, up), end(to, up)],
    lower: [end(from, -down), end(to, -down)],
  };
}
