import type { OverlayStock } from './kline-data';
import { type Area, linearScale, type Padding, type Scale } from './kline-layout';
import { joinOne, type TimeSeriesPoint } from './records';

/** Minutes of the day between which is traded. */
type Sessions = readonly (readonly [from: number, to: number])[];
const mainland: Sessions = [
  [570, 690],
  [780, 900],
];
const hongKong: Sessions = [
  [570, 720],
  [780, 960],
];
const minutesOf = (sessions: Sessions) => sessions.reduce((sum, [from, to]) => sum + to - from, 0);

/** 1: the scale fits the day's prices; 2: it reaches to the day's limits; 3: half a day fills the width. */
export type TimeStyle = 1 | 2 | 3;

export interface IntradayOverlay extends OverlayStock {
  pclose: number;
  data: readonly TimeSeriesPoint[];
}

export interface IntradaySetup {
  /** Five days. */
  isMulti?: boolean | undefined;
  /** Hong Kong has longer days. */
  isGgt?: boolean | undefined;
  timestyle?: TimeStyle | undefined;
}

export interface IntradaySize {
  width: number;
  height: number;
  padding: Padding;
}

const GAP = 10;
const PRICE_SHARE = 0.72;
/** Bands between the lines of the price scale. */
const BANDS = 10;
const FEW_BANDS = 4;
const HIGH_ENOUGH = 240;
const DAYS = 5;
const FEWEST_DAYS = 2;
const nowhere: Area = { x1: 0, y1: 0, x2: 0, y2: 0 };

const dayOf = ({ time }: TimeSeriesPoint) => time.slice(0, 8);
const isKnown = (value: number) => Number.isFinite(value) && value > 0;

/** The minutes of one day or several, and where they stand. Prices are centred on the close before. */
export class IntradayData {
  data: readonly TimeSeriesPoint[] = [];
  /** Of several days: those that aren't seen too. */
  private held: readonly TimeSeriesPoint[] = [];
  days = DAYS;
  overlays: readonly IntradayOverlay[] = [];
  pclose = 0;
  accuracy = 2;
  areas: { readonly price: Area; readonly volume: Area } = { price: nowhere, volume: nowhere };
  /** Of the day, once they are known. */
  limits: readonly [up: number, down: number] | undefined;
  /** The slots of the points, in their order. */
  private slots: readonly number[] = [];
  private reach: readonly number[] = [];
  private isIndexLike = false;
  /** The chart is from an earlier day, and so may be what quotes say of this one's limits at first. */
  private isOvernight = false;
  private readonly sessions: Sessions;

  constructor(private readonly setup: IntradaySetup) {
    this.sessions = setup.isGgt ? hongKong : mainland;
  }

  refresh(points: readonly TimeSeriesPoint[], pclose: number, isIndexLike: boolean): void {
    const [first] = points;
    const { isMulti } = this.setup;
    const held = isMulti ? this.held : this.data;
    const last = held.at(-1);
    if (!first) return;
    this.isIndexLike = isIndexLike;
    this.beginDay(dayOf(first));
    const isWhole = points.length > 1 || !last || !(isMulti || this.data.length);
    if (isWhole) this.pclose = pclose;
    const all = isWhole ? points : joinOne(held, first).items;
    if (isMulti) {
      this.held = lastDays(all, DAYS);
      return this.showDays(this.days);
    }
    this.data = all;
    // at noon the morning goes
    if (this.isHalf) this.data = this.data.filter((point) => this.minuteOf(point) >= this.half[0]);
    this.slots = this.placed(this.data);
  }

  /** The line of an earlier day isn't this one's, whether or not anything is traded on it. Several days stay. */
  beginDay(day: string): void {
    const last = this.data.at(-1);
    if (this.setup.isMulti || !last || dayOf(last) >= day) return;
    this.data = this.slots = this.reach = [];
    this.pclose = 0;
    this.limits = undefined;
    this.isOvernight = true;
    for (const overlay of this.overlays) if (overlay.data.some((one) => dayOf(one) < day)) overlay.data = [];
  }

  /** How many of the several days are seen: the last two, or more. */
  showDays(count: number): void {
    if (!this.setup.isMulti) return;
    this.days = Math.max(FEWEST_DAYS, Math.min(count, DAYS));
    this.data = lastDays(this.held, this.days);
    this.pclose = this.data[0]?.pclose || this.pclose;
    this.slots = this.placed(this.data);
  }

  refreshOverlay(market: string, code: string, points: readonly TimeSeriesPoint[], pclose: number): boolean {
    const overlay = this.overlays.find((one) => one.market === market && one.code === code);
    const [first] = points;
    if (!overlay || !first) return false;
    overlay.pclose = pclose;
    const isWhole = points.length > 1 || dayOf(first) > dayOf(overlay.data.at(-1) ?? first);
    overlay.data = isWhole ? points : joinOne(overlay.data, first).items;
    return true;
  }

  addOverlay(stock: OverlayStock): void {
    if (this.overlays.some(({ market, code }) => market === stock.market && code === stock.code)) return;
    this.overlays = [...this.overlays, { ...stock, pclose: 0, data: [] }];
  }

  removeOverlay({ market, code }: Pick<OverlayStock, 'market' | 'code'>): void {
    this.overlays = this.overlays.filter((one) => one.market !== market || one.code !== code);
  }

  /** What the live quote knows before any minute is over. Limits are taken once, and a known close stays. */
  setPclose(pclose: number, up: number, down: number): void {
    if ((!this.limits || this.isOvernight) && isKnown(up) && isKnown(down)) this.limits = [up, down];
    if (!this.pclose && pclose) this.pclose = pclose;
  }

  /** The day's highest and lowest price and its first: they are in the scale though no minute ended with them. */
  setReach(...prices: readonly number[]): void {
    this.reach = prices.filter(isKnown);
  }

  resize({ width, height, padding }: IntradaySize): void {
    const [top, right, bottom, left] = padding;
    const [x1, x2] = [left, Math.max(left, width - right)];
    const end = top + Math.max(0, Math.round((height - top - bottom - GAP) * PRICE_SHARE));
    this.areas = {
      price: { x1, x2, y1: top, y2: end },
      volume: { x1, x2, y1: end + GAP, y2: Math.max(end + GAP, height - bottom) },
    };
  }

  /** Lines of the price scale, both ends included. */
  get rows(): number {
    const { y1, y2 } = this.areas.price;
    return (y2 - y1 >= HIGH_ENOUGH ? BANDS : FEW_BANDS) + 1;
  }

  /** Both halves of the scale have whole steps between their lines. */
  get priceScale(): Scale {
    const { pclose, accuracy, limits, isIndexLike } = this;
    const bands = (this.rows - 1) / 2;
    const step = bands * 10 ** -accuracy;
    const isToLimits = this.setup.timestyle === 2 && limits && !isIndexLike;
    let furthest = 0;
    const reachTo = (price: number) => {
      if (isKnown(price)) furthest = Math.max(furthest, Math.abs(price - pclose));
    };
    for (const price of [...this.reach, ...(isToLimits ? limits : [])]) reachTo(price);
    for (const { price, avg } of this.data) {
      reachTo(price);
      // that of an index is no price that anybody paid
      if (!isIndexLike) reachTo(avg);
    }
    for (const overlay of this.overlays) for (const { price } of overlay.data) reachTo(this.overlaid(overlay, price));
    const half = Math.max(1, Math.ceil(furthest / step - 1e-9)) * step;
    return linearScale(pclose - half, pclose + half, this.areas.price);
  }

  get volumeScale(): Scale {
    const most = this.data.reduce((found, { volume }) => Math.max(found, volume || 0), 0);
    return linearScale(0, most, this.areas.volume);
  }

  /** An overlay stands where the chart's own price would be after the same change. */
  overlaid({ pclose }: IntradayOverlay, price: number): number {
    return pclose ? (this.pclose * price) / pclose : Number.NaN;
  }

  /** The width of one minute. */
  get deltaX(): number {
    const { x1, x2 } = this.areas.price;
    return (x2 - x1) / this.slotCount;
  }

  get slotCount(): number {
    const day = minutesOf(this.sessions);
    if (this.setup.isMulti) return this.days * day;
    return this.isHalf ? this.half[1] - this.half[0] : day;
  }

  xOf(slot: number): number {
    return this.areas.price.x1 + this.deltaX * (slot + 1);
  }

  slotOf(index: number): number {
    return this.slots[index]!;
  }

  /** The points of an overlay by their slots. */
  slotsOf(points: readonly TimeSeriesPoint[]): readonly number[] {
    return this.placed(points);
  }

  slotAt(x: number): number {
    const slot = Math.round((x - this.areas.price.x1) / this.deltaX);
    return Math.max(this.slots[0] ?? 0, Math.min(slot, this.slots.at(-1) ?? 0));
  }

  /** The place of the point whose minute is the nearest one. */
  nearestTo(x: number): number {
    const slot = (x - this.areas.price.x1) / this.deltaX - 1;
    const after = this.slots.findIndex((one) => one >= slot);
    if (after < 1) return after < 0 ? this.slots.length - 1 : 0;
    return slot - this.slots[after - 1]! < this.slots[after]! - slot ? after - 1 : after;
  }

  /** The place of the point in a slot; -1 for an empty one. */
  indexAt(slot: number): number {
    return this.slots.lastIndexOf(slot);
  }

  /** Where the keys lead from a point, or from none: to the last one, or by one to the right of the first. */
  indexAfter(by: -1 | 1, from: number | undefined): number {
    const count = this.data.length;
    const at = from === undefined ? (by < 0 ? count : 0) : from < 0 ? count - 1 : from;
    if (count === 1) return 0;
    return (at + by + count) % count;
  }

  /** What stands below the chart, by slot: -1 is the left edge. */
  get timeLabels(): readonly { slot: number; text: string }[] {
    const day = minutesOf(this.sessions);
    if (this.setup.isMulti) {
      const days = [...new Set(this.data.map(dayOf))];
      return days.map((date, at) => ({ slot: at * day - 1, text: `${date.slice(4, 6)}/${date.slice(6)}` }));
    }
    const text = (minute: number) =>
      `${String(Math.floor(minute / 60)).padStart(2, '0')}:${String(minute % 60).padStart(2, '0')}`;
    if (this.isHalf) {
      const [begin, end] = this.sessions[this.half[0] ? 1 : 0]!;
      return [
        { slot: -1, text: text(begin) },
        { slot: end - begin - 1, text: text(end) },
      ];
    }
    let passed = 0;
    return this.sessions.flatMap(([begin, end], at) => {
      passed += end - begin;
      return [...(at ? [] : [{ slot: -1, text: text(begin) }]), { slot: passed - 1, text: text(end) }];
    });
  }

  private get isHalf(): boolean {
    return this.setup.timestyle === 3 && !this.setup.isMulti;
  }

  /** The minutes of the half day in which the newest point is. */
  private get half(): readonly [from: number, to: number] {
    const [[begin, end] = [0, 0]] = this.sessions;
    const last = this.data.at(-1);
    const morning = end - begin;
    return last && this.minuteOf(last) >= morning ? [morning, minutesOf(this.sessions)] : [0, morning];
  }

  private placed(points: readonly TimeSeriesPoint[]): readonly number[] {
    if (this.isHalf) return points.map((point) => this.minuteOf(point) - this.half[0]);
    if (!this.setup.isMulti) return points.map((point) => this.minuteOf(point));
    const days = [...new Set(this.data.map(dayOf))];
    const day = minutesOf(this.sessions);
    return points.map((point) => days.indexOf(dayOf(point)) * day + this.minuteOf(point));
  }

  /** Of the trading day, from 0. What comes outside of it belongs to the minute next to it. */
  private minuteOf({ time }: TimeSeriesPoint): number {
    const minute = Number(time.slice(8, 10)) * 60 + Number(time.slice(10, 12));
    let passed = 0;
    for (const [from, to] of this.sessions) {
      if (minute <= to) return Math.max(passed ? passed - 1 : 0, passed + minute - from - 1);
      passed += to - from;
    }
    return passed - 1;
  }
}

function lastDays(points: readonly TimeSeriesPoint[], count: number): readonly TimeSeriesPoint[] {
  const days = [...new Set(points.map(dayOf))].slice(-count);
  return points.length && !days.includes(dayOf(points[0]!))
    ? points.filter((one) => days.includes(dayOf(one)))
    : points;
}
