import type { CachedQuote, QuoteWatch } from '@ob/trade';
import { type Clock, type Disposable, DisposableStore, Emitter, numberOf, textOf } from '@ob/trade';

export interface BasisPoint {
  /** In milliseconds since 1970. */
  readonly time: number;
  /** Nothing where none was told: the line is broken there. */
  readonly basis: number | undefined;
}

/** A point a second, for a whole day of trading. */
const STEP = 1000;
const MOST = 4 * 3600 + 600;

/** How the basis of a contract has gone since somebody first looked at it. The firm tells what is, not what was. */
export class BasisSeries implements Disposable {
  readonly points: BasisPoint[] = [];
  fault = '';
  private readonly changes = new Emitter<void>();
  readonly onChange = this.changes.event;
  private readonly owned = new DisposableStore();

  constructor(
    readonly contract: { readonly market: string; readonly stkcode: string },
    watch: Pick<QuoteWatch, 'follow'>,
    private readonly clock: Pick<Clock, 'now'>,
  ) {
    const onFault = (fault: string) => {
      this.fault = fault;
      if (fault && this.points.at(-1)?.basis !== undefined) this.add(undefined);
      this.changes.fire();
    };
    this.owned.add(watch.follow(contract, (quote) => this.take(quote), onFault));
  }

  get last(): number | undefined {
    return this.points.at(-1)?.basis;
  }

  get range(): { low: number; high: number } | undefined {
    let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
    for (const { basis } of this.points) {
      if (basis === undefined) continue;
      low = Math.min(low, basis);
      high = Math.max(high, basis);
    }
    return low <= high ? { low, high } : undefined;
  }

  dispose(): void {
    this.owned.dispose();
  }

  private take(quote: CachedQuote): void {
    const isKnown = textOf(quote['isvalidbasis']) === '1';
    // the last one holds no more
    if (!isKnown && this.last === undefined) return;
    this.add(isKnown ? numberOf(quote['basis']) : undefined);
    this.changes.fire();
  }

  /** Within a second the last one counts. What lies after it was written by a clock that has been set since. */
  private add(basis: number | undefined): void {
    const time = Math.floor(this.clock.now() / STEP) * STEP;
    while (this.points.length && this.points.at(-1)!.time >= time) this.points.pop();
    // highest and lowest are the day's
    if (this.points.length && !isSameDay(this.points[0]!.time, time)) this.points.length = 0;
    this.points.push({ time, basis });
    if (this.points.length > MOST) this.points.shift();
  }
}

const isSameDay = (one: number, other: number) => new Date(one).toDateString() === new Date(other).toDateString();

export interface BasisPicture {
  /** Of the line, as SVG writes it. */
  readonly path: string;
  readonly last: { readonly x: number; readonly y: number } | undefined;
  readonly levels: readonly { readonly y: number; readonly value: number }[];
  readonly times: readonly { readonly x: number; readonly time: number }[];
  /** Where the thresholds are that are near enough. */
  readonly limits: readonly number[];
}

const LEVELS = 4;
const LEAST_REACH = 20;

/** Where everything stands in a field of this size. Thresholds that hedges wait for are in sight. */
export function pictureOf(
  { points, range }: Pick<BasisSeries, 'points' | 'range'>,
  { width, height }: { width: number; height: number },
  limits: readonly number[] = [],
): BasisPicture | undefined {
  const [first, end] = [points[0], points.at(-1)];
  if (!range || !first || !end || width <= 0 || height <= 0) return undefined;
  // one far away would press the line flat
  const reach = Math.max(range.high - range.low, LEAST_REACH);
  const near = limits.filter((limit) => limit >= range.low - reach && limit <= range.high + reach);
  const low = Math.min(range.low, ...near);
  const high = Math.max(range.high, ...near);
  const room = Math.max((high - low) * 0.08, 0.5);
  const [bottom, top] = [low - room, high + room];
  const span = Math.max(end.time - first.time, 60_000);
  const x = (time: number) => ((time - first.time) / span) * width;
  const y = (basis: number) => height - ((basis - bottom) / (top - bottom)) * height;
  let [path, isDrawing, column] = ['', false, -1];
  for (const { time, basis } of points) {
    if (basis === undefined) {
      isDrawing = false;
      continue;
    }
    const at = Math.round(x(time) * 2);
    // more than two points a pixel can't be seen
    if (isDrawing && at === column) continue;
    path += `${isDrawing ? 'L' : 'M'}${(at / 2).toFixed(1)} ${y(basis).toFixed(1)}`;
    [isDrawing, column] = [true, at];
  }
  const steps = Array.from({ length: LEVELS + 1 }, (_, index) => index / LEVELS);
  return {
    ...{ path, limits: near.map(y), last: end.basis === undefined ? undefined : { x: x(end.time), y: y(end.basis) } },
    levels: steps.map((part) => ({ y: height * (1 - part), value: bottom + (top - bottom) * part })),
    times: steps.map((part) => ({ x: width * part, time: first.time + span * part })),
  };
}
