import type { Clock } from '../../core/common/clock';
import { type Disposable, Emitter } from '../../core/common/lifecycle';
import { KlineRange, WidthMode } from './kline-range';
import { joinBars, joinOlder, type KlineBar, spanOf, timePart } from './records';

/** A security that is laid over the chart's own. */
export interface OverlayStock {
  market: string;
  code: string;
  name: string;
}

interface Series {
  bars: readonly KlineBar[];
  /** The line was lost, and no answer has come since. */
  isBehind?: boolean;
}
export type Overlay = OverlayStock & Series;

/** So many bars up to `time`, the oldest that is held. `id` is 0 for the chart's own security, else the overlay's place + 1. */
export interface HistoryRequest {
  id: number;
  count: number;
  time: string;
}

/** Quick zooms ask once. */
const WAIT = 50;
export const OVERLAY_PAGE = 500;

/** The bars of a K-line chart and of what lies over it, what is seen of them, and what is asked for when they don't reach. */
export class KlineData implements Disposable {
  readonly range = new KlineRange();
  bars: readonly KlineBar[] = [];
  overlays: readonly Overlay[] = [];
  /** There is no older history. */
  isComplete = false;
  /** Grows with each change of the bars, so that what was worked out from them is known to be old. */
  version = 0;
  /** Grows when anything but the last bar's values has changed. */
  shape = 0;
  /** The first bar that changed since somebody set this to `Infinity`. */
  changedFrom = 0;
  private readonly main: Series = { bars: [] };
  /** What is asked for older bars, and by how many. */
  private readonly asked = new Map<Series, { count: number; timer: Disposable; isForKeys: boolean }>();
  private readonly requests = new Emitter<HistoryRequest>();
  readonly onRequest = this.requests.event;

  constructor(
    private readonly clock: Pick<Clock, 'after'>,
    /** "day", "5min" … */
    readonly period = '',
  ) {}

  /** Answers whether anything changed. */
  refresh(heard: readonly KlineBar[], prepend = false): boolean {
    if (prepend) return this.prepend(heard);
    const { range, bars } = this;
    const { items, change } = this.join(this.main, bars, heard);
    if (change === 'none') return false;
    this.setBars(items, change === 'last' ? items.length - 1 : 0);
    const added = items.length - bars.length;
    if (added < 0 || (change === 'all' && (added || range.end < 0))) {
      this.isComplete = false;
      range.count = items.length;
      range.showNewest();
    } else for (let more = 0; more < added; more++) range.append();
    return true;
  }

  refreshOverlay(market: string, code: string, heard: readonly KlineBar[], prepend = false): boolean {
    const overlay = this.find(market, code);
    if (!overlay || !this.bars.length) return false;
    this.forget(overlay);
    if (!heard.length) return false;
    overlay.bars = prepend ? joinOlder(overlay.bars, heard) : this.join(overlay, overlay.bars, heard).items;
    this.change();
    const [first, ours] = [overlay.bars[0], this.bars[0]];
    if (heard.length === OVERLAY_PAGE && first!.time > ours!.time) this.ask(overlay, OVERLAY_PAGE);
    return true;
  }

  addOverlay(stock: OverlayStock): void {
    if (!this.find(stock.market, stock.code)) this.overlays = [...this.overlays, { ...stock, bars: [] }];
  }

  removeOverlay(market: string, code: string): void {
    const overlay = this.find(market, code);
    if (!overlay) return;
    this.forget(overlay);
    this.overlays = this.overlays.filter((one) => one !== overlay);
    this.change();
  }

  /** More bars. Where they are not held, they are asked for and seen as soon as they come. */
  zoomIn(): void {
    if (this.asked.has(this.main)) return;
    const missing = this.range.zoomIn(this.isComplete);
    if (missing) this.askAll(missing);
  }

  /** Moves the view by one bar. At the end of what is held, older bars are asked for and the view stays where it is. */
  scroll(by: -1 | 1): boolean {
    if (this.range.scroll(by)) return true;
    if (by < 0 && !this.isComplete && !this.asked.has(this.main)) this.askAll(OVERLAY_PAGE, true);
    return false;
  }

  /** Pushes are lost from now on, of the chart's own security or of one that lies over it. */
  fallBehind(stock?: Pick<OverlayStock, 'market' | 'code'>): void {
    const series = stock ? this.find(stock.market, stock.code) : this.main;
    if (series) series.isBehind = true;
  }

  /** No answer will come: the user may ask again. */
  endRequest(id: number): void {
    const series = id ? this.overlays[id - 1] : this.main;
    if (series) this.forget(series);
  }

  get isAsking(): boolean {
    return this.asked.size > 0;
  }

  dispose(): void {
    for (const { timer } of this.asked.values()) timer.dispose();
    this.asked.clear();
    this.requests.dispose();
  }

  private prepend(page: readonly KlineBar[]): boolean {
    const { range, bars } = this;
    const request = this.asked.get(this.main);
    this.forget(this.main);
    if (page.length < (request?.count ?? 0)) this.isComplete = true;
    this.setBars(joinOlder(bars, page));
    const added = this.bars.length - bars.length;
    if (request?.isForKeys) range.shift(added);
    else {
      range.count = this.bars.length;
      range.fit(WidthMode.more, range.count);
    }
    return true;
  }

  private join(series: Series, held: readonly KlineBar[], heard: readonly KlineBar[]) {
    const { isBehind = false } = series;
    if (heard.length > 1) series.isBehind = false;
    return joinBars(held, heard, { span: spanOf(this.period), isBehind });
  }

  private setBars(bars: readonly KlineBar[], changedFrom = 0): void {
    this.bars = bars;
    this.change(changedFrom);
  }

  private change(from = 0): void {
    this.version++;
    if (!from) this.shape++;
    this.changedFrom = Math.min(this.changedFrom, from);
  }

  private find(market: string, code: string): Overlay | undefined {
    return this.overlays.find((one) => one.market === market && one.code === code);
  }

  private askAll(count: number, isForKeys = false): void {
    this.ask(this.main, count, isForKeys);
    for (const overlay of this.overlays) if (!this.asked.has(overlay)) this.ask(overlay, OVERLAY_PAGE);
  }

  private ask(series: Series, count: number, isForKeys = false): void {
    this.forget(series);
    const timer = this.clock.after(WAIT, () => {
      const id = series === this.main ? 0 : this.overlays.indexOf(series as Overlay) + 1;
      const [first] = id ? series.bars : this.bars;
      if (first) this.requests.fire({ id, count, time: first.time });
      else this.forget(series);
    });
    this.asked.set(series, { count, timer, isForKeys });
  }

  private forget(series: Series): void {
    this.asked.get(series)?.timer.dispose();
    this.asked.delete(series);
  }
}

/** Between the labels of months. */
const LEAST_BARS = 8;
/** In which bars of a day a label stands: the first one tells the date, the others the time. */
const dayLabels: Readonly<Record<string, readonly string[]>> = {
  '1min': ['09:35', '10:25', '11:25', '13:55'],
  '5min': ['09:35', '10:25', '11:25', '13:55'],
  '15min': ['09:45'],
  '30min': ['10:00'],
  '60min': ['10:30'],
};

export interface TimeLabel {
  index: number;
  text: string;
}

/** What stands below the bars. */
export function timeLabels(bars: readonly KlineBar[], period: string): TimeLabel[] {
  const [first] = bars;
  const marks = dayLabels[period];
  if (!first) return [];
  const labels: TimeLabel[] = [];
  if (!marks) {
    labels.push({ index: 0, text: timePart(first.time, 'yyyy/MM') });
    let month = first.time.slice(0, 6);
    for (const [index, { time }] of bars.entries()) {
      if (time.startsWith(month)) continue;
      month = time.slice(0, 6);
      if (index - labels.at(-1)!.index > LEAST_BARS) labels.push({ index, text: timePart(time, 'MM') });
    }
    return labels;
  }
  if (period === '1min' || period === '5min') labels.push({ index: 0, text: timePart(first.time, 'MM/dd') });
  const digits = marks.map((mark) => mark.replace(':', ''));
  for (const [index, { time }] of bars.entries()) {
    const at = digits.indexOf(time.slice(8, 12));
    if (at < 0 || labels.at(-1)?.index === index) continue;
    labels.push({ index, text: at ? marks[at]! : timePart(time, 'MM/dd') });
  }
  return labels;
}

/**
 * For each bar that of the overlay at the same time, found in one walk. Days end later in Hong Kong, and a week ends with the
 * last day on which a security was traded.
 */
export function matched(
  bars: readonly KlineBar[],
  overlay: readonly KlineBar[],
  period?: string,
): (KlineBar | undefined)[] {
  const span = spanOf(period);
  const spans = overlay.map(({ time }) => span(time));
  let at = 0;
  return bars.map(({ time }) => {
    const own = span(time);
    while (at < spans.length && spans[at]! < own) at++;
    return spans[at] === own ? overlay[at] : undefined;
  });
}
