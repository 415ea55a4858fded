/*
 * Keeps a K-line chart's data, layout, panes and drawing surface in step, and turns keys and
 * pointer into events. New bars, zooming and scrolling change the data and its range; `changeView`
 * then asks the surface for a new picture, while `changePanes` lays everything out again first.
 * Drawing the picture yields the price scale, and from it the cross line gets its place and the
 * titles their figures. Pixels and bar indexes therefore agree only after a picture: what depends
 * on the scale is worked out again in `drawPicture`. What the user does with sections, overlays
 * and history goes out as events, and the owner answers by calling the chart's methods.
 */
import { systemClock } from '../../core/common/clock';
import type { LineAxes } from '../common/drawing/line-axes';
import type { DrawLines } from '../common/drawing/user-lines';
import { type IndicatorConf, IndicatorType } from '../common/indicators';
import { KlineData, type OverlayStock } from '../common/kline-data';
import {
  type Area,
  type KlineLayout,
  klineLayout,
  linearScale,
  type Padding,
  type Scale,
} from '../common/kline-layout';
import { WidthMode } from '../common/kline-range';
import type { KlineBar } from '../common/records';
import { klineAxes } from './drawing/chart-axes';
import { DrawnChart } from './drawing/drawn-chart';
import { overlayInk } from './ink';
import { drawAbove, drawPicture, type KlineView } from './kline-picture';
import { type IndicatorKey, type PaneOptions, Panes } from './panes';
import { listenToPointer, type Place, type PointerUse } from './pointer';
import type { KlineStyle } from './strokes';
import { type Ink, Surface, type TitlePart } from './surface';

export interface KlineOptions extends PaneOptions {
  /** The element that the chart fills. */
  ct: HTMLElement;
  market: string;
  code: string;
  name: string;
  /** "day", "5min" … */
  type: string;
  padding: Padding;
  /** Panes to begin with, and what else is switched on. */
  index_charts_arr?: readonly { label: string; type: number }[] | undefined;
  klinestyle?: KlineStyle | undefined;
  overlayStock?: readonly OverlayStock[] | undefined;
  /** The user's lines, of all charts. */
  drawlines?: DrawLines | undefined;
}

/** Above each pane. */
const PANE_GAP = 24;
const LEVELS = 5;

/**
 * Bars of one security, its indicators, and others laid over it. It draws what it is given: who shows it feeds it
 * (`createKlineChart` does), and answers its events.
 */
export class KlineChart extends DrawnChart {
  readonly data: KlineData;
  /** Decimals of the prices. */
  accuracy = 2;
  private layout: KlineLayout;
  /**
   * The scale of the last picture. A place worked out before the next one still uses the old
   * scale, which is why `refreshCross` runs again after drawing.
   */
  private priceScale: Scale = linearScale(0, 0, { y1: 0, y2: 0 });
  private readonly surface: Surface;
  private readonly panes: Panes;
  /** Where the cross line is. */
  private cross: Place | undefined;
  /**
   * An index into `data.bars`, not into the bars that are seen. It counts only while `cross` is
   * set.
   */
  private crossIndex = -1;
  /** By the keys: it stays with its bar. */
  private isPinned = false;
  /**
   * In pixels. During a drag it is the raw rectangle; afterwards its sides lie on the centres of
   * the first and last bar.
   */
  private section: Area | undefined;

  constructor(readonly cfg: KlineOptions) {
    super();
    this.data = new KlineData(systemClock, cfg.type);
    for (const stock of cfg.overlayStock ?? []) this.data.addOverlay(stock);
    // The surface comes before the panes, which are built into its root. Its callbacks look up
    // layout and panes when they are called, so both may be assigned further down.
    this.surface = new Surface(cfg.ct, {
      resize: (width, height) => this.fitSize(width, height),
      picture: (context, ink) => this.drawPicture(context, ink),
      ...(cfg.drawlines && { lines: (context, ink) => this.drawLines(context, ink, this.axes()) }),
      above: (context, ink) => drawAbove(context, ink, this.view()),
      forget: () => this.redraw(),
    });
    this.panes = new Panes(this.surface.root, cfg, (key) => this.emit('indexset', key));
    for (const { label, type } of cfg.index_charts_arr ?? []) {
      // `toggle` would close a pane that is already open, so a label that is listed twice is
      // skipped the second time and its pane stays.
      if (type === IndicatorType.main) this.panes.set('main', label, false);
      else if (type === IndicatorType.expert) this.panes.set('expert', label, false);
      else if (!this.panes.below.some((pane) => pane.label === label)) this.panes.toggle(label);
    }
    // A first layout without size, so that the field is never undefined. It counts the panes, so
    // it must follow the loop that opens them.
    this.layout = this.layOut(0, 0);
    const { market, code, type: period } = cfg;
    // The axes are passed as a function because layout, range and scale are replaced over time;
    // one object made here would soon be out of date.
    this.openLines(cfg.drawlines, { market, code, type: 'kline', period }, () => this.axes(), this.surface);
    this.listen();
    this.data.onRequest((request) => this.emit('reqdata', request));
  }

  get market(): string {
    return this.cfg.market;
  }

  get code(): string {
    return this.cfg.code;
  }

  setAccuracy(pricebase: number): void {
    // An unchanged value must not cost a full redraw.
    if (this.accuracy === pricebase) return;
    this.accuracy = pricebase;
    this.redraw();
  }

  /** An answer, a push, or with `prepend` older history. */
  refresh(bars: readonly KlineBar[], prepend = false): void {
    const { range } = this.data;
    // Taken before the refresh, which changes the same range object; the lines below compare old
    // with new.
    const { end, count } = range;
    if (!this.data.refresh(bars, prepend)) return;
    // Older bars in front shift all indexes. If 300 bars become 500, a cross line at 40 moves to
    // 240 and is still on the same bar.
    if (this.isPinned && prepend) this.crossIndex += range.count - count;
    // A pinned cross line on the last bar seen goes along with the newest: when the end moves from
    // 99 to 100, so does the index. On an earlier bar it stays.
    if (this.isPinned && !prepend && range.end > end && this.crossIndex === end) this.crossIndex = range.end;
    this.changeView();
  }

  refreshOverlayStock(market: string, code: string, bars: readonly KlineBar[], prepend = false): void {
    if (this.data.refreshOverlay(market, code, bars, prepend)) this.changeView();
  }

  addOverlayStock(stock: OverlayStock): void {
    this.data.addOverlay(stock);
    this.changeView();
  }

  delOverlayStock({ market, code }: Pick<OverlayStock, 'market' | 'code'>): void {
    this.data.removeOverlay(market, code);
    this.changeView();
  }

  /** Of the container, or the size that it is about to get. */
  resize(width?: number, height?: number): void {
    this.surface.measure(width, height);
  }

  /** More bars, from the history if need be. */
  zoomIn(): void {
    this.data.zoomIn();
    this.changeView();
  }

  /** Fewer, wider bars. */
  zoomOut(): void {
    if (this.data.range.zoomOut()) this.changeView();
  }

  zoomOutSection({ begin_index: begin, end_index: end }: { begin_index: number; end_index: number }): void {
    // The rectangle is in pixels of the old range and would mark other bars after the zoom. The
    // indexes are those that the `section` event gave out.
    this.section = undefined;
    this.data.range.zoomTo({ begin, end });
    this.changeView();
  }

  keyDownLeft(): void {
    this.moveCross(-1);
  }

  keyDownRight(): void {
    this.moveCross(1);
  }

  /** Lines over the bars: one indicator at a time. With `remove` it goes, if it is this one. */
  setInsideIndex(name: string, remove = false): void {
    this.panes.set('main', name, remove);
    this.changePanes();
  }

  /** Marks on the bars, in the same way. */
  setExpIndex(name: string, remove = false): void {
    this.panes.set('expert', name, remove);
    this.changePanes();
  }

  /** Opens a pane, or closes the one that shows it. */
  setOutsideIndex(name: string): void {
    this.panes.toggle(name);
    this.changePanes();
  }

  /** Switches an indicator of any kind on, or off if it is on. */
  setIndexType({ label, type }: IndicatorKey): void {
    // For main and expert indicators `isOn` becomes the `remove` argument. Panes below need no
    // such flag, since they toggle by themselves.
    const isOn = this.indexes.some((one) => one.label === label && one.type === type);
    if (type === IndicatorType.main) this.setInsideIndex(label, isOn);
    else if (type === IndicatorType.expert) this.setExpIndex(label, isOn);
    else this.setOutsideIndex(label);
  }

  /** What is switched on, in its order. */
  get indexes(): readonly IndicatorKey[] {
    return this.panes.all.map(({ conf: { label, type } }) => ({ label, type }));
  }

  /** The user has changed an indicator's settings. */
  setKlineIndexConf(key: IndicatorKey, values: IndicatorConf): void {
    this.panes.configure(key, values);
    // New settings can leave range and scales as they were, and the picture would then take
    // nothing to have changed. Hence `redraw` and not `changeView`.
    this.redraw();
  }

  destroy(): void {
    this.closeLines();
    // The state of the request is read, and the owner told, before the data is disposed of.
    if (this.data.isAsking) this.emit('killreq');
    this.data.dispose();
    this.surface.dispose();
  }

  private layOut(width: number, height: number): KlineLayout {
    const { padding } = this.cfg;
    return klineLayout({ width, height, padding, gap: PANE_GAP, levels: LEVELS }, this.panes.below.length);
  }

  private fitSize(width: number, height: number): void {
    const { range } = this.data;
    const { price } = this.layout;
    // Both must be read before `changePanes`, which overwrites them.
    const [before, tall] = [range.width, price.y2];
    this.changePanes(width, height);
    const inner = range.width;
    if (!range.count) return;
    // No width before means that the chart gets its first real size, so it starts at the newest
    // bars. Later, 800 to 1000 pixels counts as wider and 800 to 600 as narrower. With the same
    // width, a change of height in either direction takes the last branch.
    if (!before) range.showNewest();
    else if (inner !== before) range.fit(inner > before ? WidthMode.wider : WidthMode.narrower);
    // it may only have been out of sight
    else if (this.layout.price.y2 !== tall) range.fit(WidthMode.taller);
  }

  /**
   * Without arguments it keeps the surface's size, for when only the number of panes has changed.
   * The range's width must follow the price area, because bar positions are reckoned from it.
   */
  private changePanes(width = this.surface.width, height = this.surface.height): void {
    this.layout = this.layOut(width, height);
    const { price } = this.layout;
    this.data.range.width = price.x2 - price.x1;
    this.panes.place(this.layout);
    this.redraw();
  }

  /** Other bars are seen, or others than before: the cross line finds its place again. */
  private changeView(): void {
    this.surface.draw('picture', 'above');
  }

  /**
   * Setting `changedFrom` to 0 makes the next picture start from the first bar seen. It is for
   * changes that the picture cannot notice by its range and scales.
   */
  private redraw(): void {
    this.data.changedFrom = 0;
    this.surface.draw('picture', 'above');
  }

  private drawPicture(context: CanvasRenderingContext2D, ink: Ink): void {
    const view = this.view();
    // The order matters: the cross line needs the new scale for its height, and the titles need
    // the index that `refreshCross` finds.
    this.priceScale = drawPicture(context, ink, view);
    this.refreshCross();
    this.showTitles(ink);
  }

  private view(): KlineView {
    const { data, layout, panes, accuracy, cfg, cross, crossIndex, section, priceScale } = this;
    const { width, height } = this.surface;
    return {
      ...{ data, layout, panes, accuracy, cross, crossIndex, section, priceScale, width, height },
      ...{ style: cfg.klinestyle ?? 1, period: cfg.type },
    };
  }

  private axes(): LineAxes {
    return klineAxes(this.view());
  }

  // The cross line.

  /** After the bars have moved below it. */
  private refreshCross(): void {
    const { range, bars } = this.data;
    if (!this.cross || !range.count) return;
    if (this.isPinned) {
      // Scrolling or zooming may have moved the pinned bar out of sight; the cross line then stops
      // at the nearest bar that is seen.
      this.crossIndex = Math.max(range.begin, Math.min(this.crossIndex, range.end));
      this.cross = this.placeOf(this.crossIndex);
    } else {
      this.crossIndex = range.indexAt(this.cross.x - this.layout.price.x1);
      // Few bars may not fill the width. With the area starting at 10, a step of 8 and 50 bars,
      // the edge is 410, and a pointer at 600 puts the line at 410.
      const edge = this.layout.price.x1 + range.step * range.shown;
      if (this.cross.x > edge) this.cross = { ...this.cross, x: edge };
    }
    const bar = bars[this.crossIndex];
    if (bar) this.tellCross(bar);
  }

  private placeOf(index: number): Place {
    return {
      x: this.layout.price.x1 + this.data.range.centre(index),
      y: this.priceScale.toY(this.data.bars[index]!.close),
    };
  }

  private moveCross(by: -1 | 1): void {
    const { data } = this;
    if (!data.bars.length) return;
    const { begin, end } = data.range;
    const isOpening = !this.cross;
    // Either key opens the cross line on the last bar seen: with an end of 120, left gives 120 and
    // right gives 121, which is cut back to 120 below.
    let index = isOpening ? end + (by < 0 ? 0 : 1) : this.crossIndex + by;
    // Stepping past an end scrolls first. From a begin of 40, left asks for 39; the limits are
    // then read anew, so if the range could not move, the index stays at 40.
    if (index < begin || (index > end && !isOpening)) data.scroll(by);
    index = Math.max(data.range.begin, Math.min(index, data.range.end));
    this.crossIndex = index;
    this.isPinned = true;
    this.cross = this.placeOf(index);
    // Sent before the view changes, so that listeners hear of the opening before the first
    // `cross_move`.
    if (isOpening) this.emit('cross_open');
    this.changeView();
  }

  private tellCross(bar: KlineBar): void {
    // `closeprice` carries the bar's `pclose`, not its close. The window coordinates come last and
    // win over fields of the same name.
    this.emit('cross_move', { ...bar, closeprice: bar.pclose, ...this.surface.toWindow(this.cross!) });
  }

  private hideCross(): void {
    // The pointer also leaves when no cross line is shown; `cross_close` must not go out then.
    if (!this.cross) return;
    this.cross = undefined;
    this.isPinned = false;
    this.emit('cross_close');
    this.showTitles(this.surface.ink);
    this.surface.draw('above');
  }

  private listen(): void {
    const use: PointerUse = {
      click: (at) => {
        // A click takes away a section first, then a cross line, and opens a new one only if there
        // is neither.
        if (this.section) {
          this.section = undefined;
          this.surface.draw('above');
        } else if (this.cross) this.hideCross();
        else if (this.data.bars.length) {
          this.emit('cross_open');
          this.follow(at);
        }
      },
      move: (at) => {
        if (this.cross) this.follow(at);
      },
      leave: () => this.hideCross(),
      menu: (event) => this.emit('contextmenu', event),
      drag: (from, to) => {
        this.section = { x1: from.x, y1: from.y, x2: to.x, y2: to.y };
        this.surface.draw('above');
      },
      drop: (button) => this.endSection(button),
    };
    listenToPointer(this.surface, use, this.lineTaker(this.cfg.isSmall));
  }

  private follow(at: Place): void {
    // The raw pointer place goes in first, since `refreshCross` finds the bar from its x.
    this.cross = at;
    this.isPinned = false;
    const before = this.crossIndex;
    this.refreshCross();
    if (before !== this.crossIndex) this.showTitles(this.surface.ink);
    this.surface.draw('above');
  }

  /** Two different bars make a section. */
  private endSection(which: number): void {
    const { range, bars } = this.data;
    // Relies on a drag having set the section before the drop.
    const { x1, x2, y1, y2 } = this.section!;
    const left = this.layout.price.x1;
    // With the area starting at 10, a step of 8 and a begin of 100, x = 50 gives 105 and x = 75
    // gives 108. The result is not limited to the range yet.
    const indexOf = (x: number) => range.begin + Math.floor((x - left) / range.step);
    const [one, other] = [indexOf(x1), indexOf(x2)];
    // Cleared before the checks, so that a drag within one bar, or one that starts right of the
    // last bar, leaves no rectangle behind.
    this.section = undefined;
    this.surface.draw('above');
    if (one === other || one > range.end || !bars.length) return;
    const begin = Math.max(range.begin, Math.min(one, other));
    const end = Math.min(range.end, Math.max(one, other));
    this.section = { x1: left + range.centre(begin), x2: left + range.centre(end), y1, y2 };
    // `slice` leaves out its end, hence the + 1: from 105 to 108 there are four bars.
    const section_data = bars.slice(begin, end + 1);
    this.emit('section', { which, section_data, begin_index: begin, end_index: end });
  }

  // Titles: the figures belong to the bar under the cross line, else to the last one that is seen.

  private showTitles(ink: Ink): void {
    const { data, cfg, accuracy, panes } = this;
    const index = this.cross ? this.crossIndex : data.range.end;
    const parts: TitlePart[] = [{ text: cfg.name, color: ink('name') }];
    if (panes.main) parts.push(...panes.main.titleParts(data, index, ink, accuracy, cfg.isSmall ? 3 : 6));
    for (const [at, stock] of data.overlays.entries()) {
      const color = overlayInk(ink, at);
      const label = `不再叠加${stock.name}`;
      parts.push({ text: `[${stock.name}]`, color });
      // Pressing it only tells the owner. The overlay stays until `delOverlayStock` is called.
      parts.push({ text: '×', color, label, onPress: () => this.emit('deloverlay', stock) });
    }
    panes.title.show(parts);
    panes.showTitles(data, index, ink);
  }
}
