/** How wide a bar gets at most, with the gap after it. */
const MAX_STEP = 64;

/** Why the bars get another width. */
export const WidthMode = { zoom: 0, more: 1, wider: 2, narrower: 3, taller: 4 } as const;
export type WidthMode = (typeof WidthMode)[keyof typeof WidthMode];

/** By how many bars a zoom changes the visible ones. */
const steps: readonly (readonly [from: number, step: number])[] = [
  [2000, 1000],
  [1000, 500],
  [500, 200],
  [200, 100],
  [100, 50],
  [50, 20],
  [20, 10],
];
const SMALLEST_STEP = 5;
const FEWEST = 10;

function zoomStep(shown: number, from = steps): number {
  return from.find(([least]) => shown >= least)?.[1] ?? SMALLEST_STEP;
}

/** Which bars are seen, and how wide they are. The last of them is `end`; both ends are negative before the first bars. */
export class KlineRange {
  begin = -1;
  end = -1;
  /** Of all bars. */
  count = 0;
  candle = 6;
  gap = 2;

  /** `width` is that of the price area. */
  constructor(public width = 0) {}

  get shown(): number {
    return this.end < 0 ? 0 : this.end - this.begin + 1;
  }

  /** From one bar to the next. */
  get step(): number {
    return this.candle + this.gap;
  }

  /** How many bars have room at their width. */
  get room(): number {
    return Math.max(1, Math.floor(this.width / this.step));
  }

  /** The newest bars, as many as there is room for. */
  showNewest(): void {
    this.end = this.count - 1;
    this.begin = Math.max(0, this.count - this.room);
  }

  /** One more bar at the end: who looks at the last one goes on seeing it. */
  append(): void {
    const isAtEnd = this.end === this.count - 1;
    this.count++;
    if (!isAtEnd) return;
    this.end++;
    // while there is room, the others stay
    if (this.shown > this.room) this.begin++;
  }

  /** So many older bars have come in front: the same ones are seen. */
  shift(added: number): void {
    this.count += added;
    this.begin += added;
    this.end += added;
  }

  /** Moves the view, as far as there are bars. Answers by how many. */
  scroll(by: number): number {
    const moved = Math.max(-this.begin, Math.min(by, this.count - 1 - this.end));
    this.begin += moved;
    this.end += moved;
    return moved;
  }

  /** Makes room for so many bars up to the last visible one. */
  fit(mode: WidthMode, shown = this.shown): void {
    const { count, width } = this;
    if (!count) return;
    if (this.end - shown + 1 < 0) {
      this.end = Math.min(count - 1, shown - 1);
      this.begin = 0;
    } else this.begin = this.end - shown + 1;
    let next = width / this.shown;
    if (this.shown === count) {
      if (mode === WidthMode.more) next = Math.min(Math.max(10, this.step * 0.8), next);
      if (mode === WidthMode.wider) next = Math.min(next, this.step * 1.2);
      if (mode === WidthMode.narrower) next = Math.min(next, this.step * 0.8);
    }
    next = Math.min(next, MAX_STEP);
    if (next < 3) {
      this.candle = Math.min(1, next);
      this.gap = Math.max(next - this.candle, 0);
    } else {
      this.gap = Math.floor(Math.max(next * 0.25, 2));
      this.candle = Math.floor(next - this.gap);
    }
  }

  /** Fewer, wider bars. Answers whether anything changed. */
  zoomOut(): boolean {
    const { shown } = this;
    if (shown <= FEWEST) return false;
    this.fit(WidthMode.zoom, Math.max(shown - zoomStep(shown), this.fewest));
    return true;
  }

  /** More, narrower bars. Answers how many older ones have to come first. */
  zoomIn(isComplete: boolean): number {
    const { shown, count } = this;
    if (isComplete && shown === count) return 0;
    const step = zoomStep(shown, isComplete ? steps : steps.slice(1));
    if (!isComplete && shown + step > count) return step;
    this.fit(WidthMode.more, shown + step);
    return 0;
  }

  /** A section of bars, both ends included, fills the view. Answers whether anything changed. */
  zoomTo({ begin, end }: { begin: number; end: number }): boolean {
    const { fewest } = this;
    if (this.shown <= fewest) return false;
    let [first, last] = [begin, end];
    if (last - first + 1 < fewest) {
      if (last - fewest + 1 >= 0) first = last - fewest + 1;
      else last = first + fewest - 1;
      if (last >= this.count) return false;
    }
    this.end = last;
    this.fit(WidthMode.zoom, last - first + 1);
    return true;
  }

  /** The bar at the place, among those that are seen. */
  indexAt(x: number): number {
    const index = Math.ceil(x / this.step) - 1 + this.begin;
    return Math.max(this.begin, Math.min(index, this.end));
  }

  /** The middle of the bar, from the left edge of the price area. */
  centre(index: number): number {
    return this.step * (index - this.begin + 0.5);
  }

  /** So many bars fill the width at their widest. */
  private get fewest(): number {
    return Math.floor(this.width / MAX_STEP);
  }
}
