import type { Area } from '../kline-layout';
import { clipLine, type Point, type Segment } from './geometry';

// The tools that users draw with. Each makes a figure of the points that the user has set; whether the pointer is on a line
// is asked of its figure, so what is seen is what can be taken hold of.

/** A point that the user has set: where it is seen, in which bar, and at what price. */
export interface Placed extends Point {
  item: number;
  price: number;
}

/** The channel of closes between two bars, at its first and its last one. */
export interface Channel {
  middle: readonly [Point, Point];
  upper: readonly [Point, Point];
  lower: readonly [Point, Point];
}

export interface ToolView {
  /** Of the pane. */
  rect: Area;
  /** Bars that there are, and the middle of each. */
  count: number;
  xOf(item: number): number;
  /** Decimals of prices. */
  accuracy: number;
  /** The line is still being drawn: it has no labels, but says what it reaches over. */
  isPreview: boolean;
  /** Nothing within one bar. */
  calcLinear(from: number, to: number): Channel | undefined;
}

export interface Label extends Point {
  text: string;
}

export interface Handle extends Point {
  /** The point that is moved with it; without one, the whole line. */
  point?: number;
}

export interface Figure {
  lines: readonly Segment[];
  dashed: readonly Segment[];
  labels: readonly Label[];
  /** Filled. */
  heads: readonly (readonly Point[])[];
  handles: readonly Handle[];
}

interface Parts {
  lines?: readonly (Segment | undefined)[] | undefined;
  dashed?: readonly (Segment | undefined)[] | undefined;
  labels?: readonly Label[];
  heads?: readonly (readonly Point[])[];
  handles?: readonly Handle[];
}

type Draw = (points: readonly Placed[], view: ToolView) => Parts | undefined;

export interface DrawingTool {
  name: string;
  /** How many the user sets. */
  points: number;
  /** Only over prices. */
  isOfPrices?: boolean;
  /** What it shows the user has to type. */
  isText?: boolean;
  draw: Draw;
}

const END = Number.POSITIVE_INFINITY;

/** Levels between two prices: which part of the way from the first to the second, and whether it is dashed. */
const solid = (ratio: number) => [ratio, false] as const;
const dash = (ratio: number) => [ratio, true] as const;
const levels = {
  golden: [solid(0), dash(0.236), dash(0.382), dash(0.5), dash(0.618), dash(0.809), solid(1)],
  // how far the next wave may go
  wave: [solid(0), dash(0.382), dash(0.618), solid(1), dash(1.382), dash(1.618), dash(2), dash(2.618)],
  percent: [solid(0), ...[1 / 8, 1 / 4, 1 / 3, 3 / 8, 1 / 2, 5 / 8, 2 / 3, 3 / 4, 7 / 8].map(dash), solid(1)],
} as const;

/** Rays that rise by a part of the height, or are at it after a part of the way. */
const steepness = [2, 3, 4, 8];

const polyline: Draw = (points, { rect }) => ({
  lines: points.slice(1).map((point, at) => clipLine(points[at]!, point, rect)),
});

const levelsOf =
  (table: readonly (readonly [ratio: number, isDashed: boolean])[]): Draw =>
  ([p0, p1], { rect, accuracy, isPreview }) => {
    if (!p0 || !p1) return undefined;
    const all = table.map(([ratio, isDashed]) => {
      const y = Math.trunc(p0.y + (p1.y - p0.y) * ratio);
      const price = p0.price + (p1.price - p0.price) * ratio;
      return { y, isDashed, text: `${Number((ratio * 100).toFixed(1))}%  ${price.toFixed(accuracy)}` };
    });
    const seen = all.filter(({ y }) => y >= rect.y1 && y <= rect.y2);
    const line = ({ y }: { y: number }): Segment => [rect.x1, y, rect.x2, y];
    const labelled = isPreview ? [] : seen.filter(({ y }) => y > rect.y1 + 20);
    return {
      lines: seen.filter(({ isDashed }) => !isDashed).map(line),
      dashed: seen.filter(({ isDashed }) => isDashed).map(line),
      labels: labelled.map(({ y, text }) => ({ x: rect.x1, y: y - 7, text })),
    };
  };

const vertical = (x: number, { y1, y2 }: Area): Segment => [x, y1, x, y2];

/** Bars at growing distances, as long as there are any that are seen. */
function barsFrom(first: number, step: (at: number) => number, { count, xOf, rect }: ToolView) {
  const found: { x: number; at: number }[] = [];
  for (let [item, at] = [first, 0]; item < count; item += step(at), at++) {
    const x = xOf(item);
    if (x >= rect.x2) break;
    if (x >= rect.x1) found.push({ x, at });
  }
  return found;
}

const regression =
  (draw: (channel: Channel, view: ToolView) => Parts): Draw =>
  ([p0, p1], view) => {
    const channel = p0 && p1 && view.calcLinear(p0.item, p1.item);
    if (!channel) return undefined;
    const ends = view.isPreview ? [p0, p1].map(({ x }) => vertical(x, view.rect)) : [];
    const { lines = [], ...more } = draw(channel, view);
    const handles = channel.middle.map((end) => ({ ...end, point: end.x === p0.x ? 0 : 1 }));
    return { lines: [...lines, ...ends], handles, ...more };
  };

const channelLines = ({ middle, upper, lower }: Channel, { rect }: ToolView, to = 1) =>
  [middle, upper, lower].map(([from, end]) => clipLine(from, end, rect, 0, to));

/** Half of an ellipse, from one point to the other. */
const arc: Draw = ([p0, p1], { rect }) => {
  if (!p0 || !p1) return undefined;
  const [width, height] = [Math.abs(p0.x - p1.x), Math.abs(p0.y - p1.y)];
  if (!width || !height) return undefined;
  const [isLeft, isUp] = [p1.x < p0.x, p1.y < p0.y];
  const centre = isLeft === isUp ? { x: p1.x, y: p0.y } : { x: p0.x, y: p1.y };
  const begin = isLeft ? (isUp ? 0 : 90) : isUp ? 270 : 180;
  const step = 3;
  const on = Array.from({ length: 180 / step + 1 }, (_, at) => {
    const angle = ((begin + at * step) * Math.PI) / 180;
    return { x: centre.x + width * Math.cos(angle), y: centre.y - height * Math.sin(angle) };
  });
  return { lines: on.slice(1).map((point, at) => clipLine(on[at]!, point, rect)) };
};

const rectangle: Draw = ([p0, p1], { rect }) => {
  if (!p0 || !p1) return undefined;
  const corners = [p0, { x: p1.x, y: p0.y }, p1, { x: p0.x, y: p1.y }];
  return { lines: corners.map((corner, at) => clipLine(corner, corners[(at + 1) % 4]!, rect)) };
};

/** Its head, from behind: it points to the right. */
const arrowHead = [
  [-6, -6],
  [8, 0],
  [-6, 8],
  [0, 0],
] as const;

const arrow: Draw = ([p0, p1], { rect }) => {
  const line = p0 && p1 && clipLine(p0, p1, rect);
  if (!line) return undefined;
  const length = Math.hypot(p1.x - p0.x, p1.y - p0.y);
  const [cos, sin] = [(p1.x - p0.x) / length, (p1.y - p0.y) / length];
  const head = arrowHead.map(([x, y]) => ({ x: p1.x + x * cos - y * sin, y: p1.y + x * sin + y * cos }));
  const isWhole = line[2] === p1.x && line[3] === p1.y;
  return { lines: [line], heads: isWhole ? [head] : [] };
};

/** A line, and on both sides of it one as far away as the third point. */
const priceChannel: Draw = ([p0, p1, p2], { rect }) => {
  if (!p0 || !p1) return undefined;
  const through = (from: Point) =>
    clipLine(from, { x: from.x + p1.x - p0.x, y: from.y + p1.y - p0.y }, rect, -END, END);
  return { lines: [p0, ...(p2 ? [p2, { x: 2 * p0.x - p2.x, y: 2 * p0.y - p2.y }] : [])].map(through) };
};

const period: Draw = ([p0, p1], view) => {
  if (!p0 || !p1) return undefined;
  const { rect, isPreview } = view;
  const spacing = Math.max(p1.item - p0.item, 1);
  const lines = barsFrom(p0.item, () => spacing, view);
  return {
    lines: lines.map(({ x }) => vertical(x, rect)),
    labels: isPreview ? [] : besideLines(lines, p1, p1, rect, () => `间隔: ${spacing}`).slice(0, 1),
  };
};

const fibonacciSteps = [1, 1];
function fibonacci(at: number): number {
  while (fibonacciSteps.length <= at) fibonacciSteps.push(fibonacciSteps.at(-1)! + fibonacciSteps.at(-2)!);
  return fibonacciSteps[at]!;
}

/** The second point says where they begin, the first one how high their labels stand. */
const fibonacciLines: Draw = ([p0, p1], view) => {
  if (!p0 || !p1) return undefined;
  const { rect, isPreview } = view;
  const lines = barsFrom(p1.item, fibonacci, view);
  return {
    lines: lines.map(({ x }) => vertical(x, rect)),
    labels: isPreview ? [] : besideLines(lines, p0, p1, rect, (at) => String(fibonacci(at + 1))),
    handles: [
      { x: p1.x, y: p0.y },
      { ...p1, point: 1 },
    ],
  };
};

function besideLines(
  lines: readonly { x: number; at: number }[],
  { y }: Point,
  last: Point,
  rect: Area,
  textOf: (at: number) => string,
): Label[] {
  if (last.y < rect.y1 + 14 || last.y > rect.y2 - 14) return [];
  const seen = lines.filter(({ x }) => x > rect.x1 + 10 && x < rect.x2 - 40);
  return seen.map(({ x, at }) => ({ x: x + 1, y: y - 8, text: textOf(at) }));
}

const speedFan: Draw = ([p0, p1], { rect }) => {
  if (!p0 || !p1) return undefined;
  const ray = (part: number) => clipLine(p0, { x: p1.x, y: p0.y + (p1.y - p0.y) * part }, rect, 0, END);
  return { lines: [ray(1)], dashed: [ray(2 / 3), ray(1 / 3)] };
};

const angleFan: Draw = ([p0, p1], { rect }) => {
  if (!p0 || !p1 || p0.x >= p1.x) return undefined;
  const [dx, dy] = [p1.x - p0.x, p1.y - p0.y];
  const ray = (x: number, y: number) => clipLine(p0, { x: p0.x + x, y: p0.y + y }, rect, 0, END);
  return {
    lines: [ray(dx, dy), ray(dx, 0), dy ? ray(0, dy) : undefined],
    dashed: steepness.flatMap((part) => [ray(dx, dy / part), ray(dx / part, dy)]),
  };
};

/** An angle on both sides of the vertical line, in degrees to the horizontal one as it is seen. */
const angleRuler: Draw = ([p0, p1], { rect, isPreview }) => {
  if (!p0 || !p1) return undefined;
  const ends = [p1, { x: p0.x, y: p1.y }, { x: 2 * p0.x - p1.x, y: p1.y }];
  const angle = (Math.atan2(Math.abs(p1.y - p0.y), Math.abs(p1.x - p0.x)) * 180) / Math.PI;
  const text = `${angle.toFixed(1)}°`;
  return {
    lines: ends.map((end) => clipLine(p0, end, rect)),
    labels: isPreview ? [] : [{ x: p1.x + 8, y: p1.y, text }],
  };
};

const through =
  (from: number, to: number): Draw =>
  ([p0, p1], { rect }) =>
    p0 && p1 && { lines: [clipLine(p0, p1, rect, from, to)] };

export const drawingTools: Readonly<Record<string, DrawingTool>> = {
  '1-1': {
    ...{ name: '水平线', points: 1 },
    draw: ([p0], { rect }) => p0 && { lines: [clipLine(p0, { x: p0.x + 1, y: p0.y }, rect, -END, END)] },
  },
  '1-2': { name: '直线', points: 2, draw: through(-END, END) },
  '1-3': { name: '矩形', points: 2, draw: rectangle },
  '1-4': {
    ...{ name: '线性回归带', points: 2, isOfPrices: true },
    draw: regression((channel, view) => ({ lines: channelLines(channel, view) })),
  },
  '1-5': { name: '圆弧线', points: 2, draw: arc },
  // the chart measures it
  '1-6': { name: '文字', points: 1, isText: true, draw: () => ({ handles: [] }) },
  '2-1': { name: '射线', points: 2, draw: through(0, END) },
  '2-2': { name: '线段', points: 2, draw: through(0, 1) },
  '2-3': { name: '箭头', points: 2, draw: arrow },
  '3-1': { name: '价格通道线', points: 3, draw: priceChannel },
  '3-2': {
    ...{ name: '线性回归射线通道', points: 2, isOfPrices: true },
    draw: regression((channel, view) => ({ lines: channelLines(channel, view, END) })),
  },
  '3-3': {
    ...{ name: '线性回归线', points: 2, isOfPrices: true },
    draw: regression((channel, view) => ({ lines: channelLines(channel, view).slice(0, 1) })),
  },
  '4-1': { name: '黄金分割线', points: 2, draw: levelsOf(levels.golden) },
  '4-2': { name: '波段线', points: 2, draw: levelsOf(levels.wave) },
  '4-3': { name: '周期线', points: 2, draw: period },
  '4-4': { name: '百分比线', points: 2, draw: levelsOf(levels.percent) },
  '4-5': { name: '斐波那契时间线', points: 2, draw: fibonacciLines },
  '5-1': { name: '阻速线', points: 2, draw: speedFan },
  '5-2': { name: '角度线', points: 2, draw: angleFan },
  '5-3': { name: '角度尺', points: 2, draw: angleRuler },
  '5-4': { name: '三浪线', points: 4, draw: polyline },
  '5-5': { name: '五浪线', points: 6, draw: polyline },
  '5-6': { name: '八浪线', points: 9, draw: polyline },
  '5-7': { name: 'W底', points: 5, draw: polyline },
  '5-8': { name: '头肩形', points: 7, draw: polyline },
};

export const toolOf = (linetype: string): DrawingTool | undefined =>
  Object.hasOwn(drawingTools, linetype) ? drawingTools[linetype] : undefined;

/** Nothing where the points give nothing to see. */
export function figureOf(tool: DrawingTool, points: readonly Placed[], view: ToolView): Figure | undefined {
  const parts = tool.draw(points, view);
  if (!parts) return undefined;
  const known = (segments: Parts['lines'] = []) => segments.filter((one) => one !== undefined);
  const { labels = [], heads = [], handles = points.map(({ x, y }, point) => ({ x, y, point })) } = parts;
  return { lines: known(parts.lines), dashed: known(parts.dashed), labels, heads, handles };
}
