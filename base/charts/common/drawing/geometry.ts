import type { Area } from '../kline-layout';

export interface Point {
  x: number;
  y: number;
}

export type Segment = readonly [x1: number, y1: number, x2: number, y2: number];

/**
 * What of the line through two points is in the rectangle. It goes from the first point (0) to the second (1), or from
 * and to wherever else on the line; `Infinity` is as far as the rectangle reaches.
 */
export function clipLine(p: Point, q: Point, rect: Area, from = 0, to = 1): Segment | undefined {
  const [dx, dy] = [q.x - p.x, q.y - p.y];
  if (!dx && !dy) return undefined;
  let [first, last] = [from, to];
  for (const [way, room] of [
    [-dx, p.x - rect.x1],
    [dx, rect.x2 - p.x],
    [-dy, p.y - rect.y1],
    [dy, rect.y2 - p.y],
  ] as const) {
    if (!way && room < 0) return undefined;
    if (way < 0) first = Math.max(first, room / way);
    else if (way > 0) last = Math.min(last, room / way);
  }
  return first > last ? undefined : [p.x + dx * first, p.y + dy * first, p.x + dx * last, p.y + dy * last];
}

export const ptInRect = ({ x, y }: Point, { x1, y1, x2, y2 }: Area, margin = 0): boolean =>
  x >= x1 + margin && x <= x2 - margin && y >= y1 + margin && y <= y2 - margin;

/** How far a point is from what is drawn of a line. */
export function pointToLine({ x, y }: Point, [x1, y1, x2, y2]: Segment): number {
  const [dx, dy] = [x2 - x1, y2 - y1];
  const length = dx * dx + dy * dy;
  const at = length ? Math.max(0, Math.min(1, ((x - x1) * dx + (y - y1) * dy) / length)) : 0;
  return Math.hypot(x - x1 - at * dx, y - y1 - at * dy);
}
