import { systemClock } from '../../core/common/clock';
import { findConf, type IndicatorConf, IndicatorType } from '../common/indicators';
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
import { ChartEvents } from './chart-events';
import { overlayInk } from './ink';
import { drawAbove, drawPicture, type KlineView } from './kline-picture';
import { Pane } from './pane';
import { listenToPointer, type Place } from './pointer';
import type { KlineStyle } from './strokes';
import { type Ink, Surface, TitleLine, type TitlePart } from './surface';

export interface KlineOptions {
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
  /** The user's own settings of indicators. */
  indexConf?: readonly IndicatorConf[] | undefined;
  /** Little room: one pane, and no buttons. */
  isSmall?: boolean | undefined;
  /** No buttons for the settings of indicators. */
  hideIndex?: boolean | undefined;
  klinestyle?: KlineStyle | undefined;
  overlayStock?: readonly OverlayStock[] | undefined;
}

/** Above each pane. */
const PANE_GAP = 24;
const LEVELS = 5;
const MOST_PANES = 4;
const TITLE = 21;

/**
 * Bars of one security, its indicators, and others laid over it. It draws what it is given: who shows it feeds it
 * (`createKlineChart` does), and answers its events.
 */
export class KlineChart extends ChartEvents {
  readonly data = new KlineData(systemClock);
  /** Decimals of the prices. */
  accuracy = 2;
  private layout: KlineLayout;
  private main: Pane | undefined;
  private expert: Pane | undefined;
  private panes: Pane[] = [];
  private priceScale: Scale = linearScale(0, 0, { y1: 0, y2: 0 });
  private readonly confs: IndicatorConf[];
  private readonly surface: Surface;
  private readonly title: TitleLine;
  /** Where the cross line is. */
  private cross: Place | undefined;
  private crossIndex = -1;
  /** By the keys: it stays with its bar. */
  private isPinned = false;
  private section: Area | undefined;

  constructor(readonly cfg: KlineOptions) {
    super();
    this.confs = [...(cfg.indexConf ?? [])];
    for (const stock of cfg.overlayStock ?? []) this.data.addOverlay(stock);
    this.layout = this.layOut(0, 0);
    this.surface = new Surface(cfg.ct, {
      resize: (width, height) => this.fitSize(width, height),
      picture: (context, ink) => this.drawPicture(context, ink),
      above: (context, ink) => drawAbove(context, ink, this.view()),
      forget: () => this.redraw(),
    });
    this.title = new TitleLine(this.surface.root);
    for (const { label, type } of cfg.index_charts_arr ?? []) {
      if (type === IndicatorType.main) this.setInsideIndex(label);
      else if (type === IndicatorType.expert) this.setExpIndex(label);
      else if (type === IndicatorType.sub && !this.findPane(label)) this.setOutsideIndex(label);
    }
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
    if (this.accuracy === pricebase) return;
    this.accuracy = pricebase;
    this.redraw();
  }

  /** An answer, a push, or with `prepend` older history. */
  refresh(bars: readonly KlineBar[], prepend = false): void {
    const { range } = this.data;
    const { end, count } = range;
    if (!this.data.refresh(bars, prepend)) return;
    if (this.isPinned && prepend) this.crossIndex += range.count - count;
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
    const isCurrent = this.main?.label === name;
    if (remove !== isCurrent) return;
    this.main?.dispose();
    this.main = remove ? undefined : this.createPane(IndicatorType.main, name);
    this.placeParts();
    this.redraw();
  }

  /** Marks on the bars, in the same way. */
  setExpIndex(name: string, remove = false): void {
    const isCurrent = this.expert?.label === name;
    if (remove !== isCurrent) return;
    this.expert?.dispose();
    this.expert = remove ? undefined : this.createPane(IndicatorType.expert, name);
    this.placeParts();
    this.redraw();
  }

  /** Opens a pane, or closes the one that shows it. */
  setOutsideIndex(name: string): void {
    const shown = this.findPane(name);
    const most = this.cfg.isSmall ? 1 : MOST_PANES;
    const next = shown
      ? this.panes.filter((pane) => pane !== shown)
      : [...this.panes, this.createPane(IndicatorType.sub, name)].slice(-most);
    for (const pane of this.panes) if (!next.includes(pane)) pane.dispose();
    this.panes = next;
    this.fitSize(this.surface.width, this.surface.height, false);
    this.redraw();
  }

  /** What is switched on, in its order. */
  get indexes(): readonly { label: string; type: number }[] {
    const of = ({ conf: { label, type } }: Pane) => ({ label, type });
    return [this.main, this.expert, ...this.panes].flatMap((pane) => (pane ? of(pane) : []));
  }

  /** The user has changed an indicator's settings. */
  setKlineIndexConf({ type, label }: { type: number; label: string }, values: IndicatorConf): void {
    const at = this.confs.findIndex((one) => one.type === type && one.label === label);
    this.confs.splice(at < 0 ? this.confs.length : at, at < 0 ? 0 : 1, values);
    const panes = [this.main, this.expert, ...this.panes];
    const pane = panes.find((one) => one?.conf.type === type && one.label === label);
    if (pane) pane.conf = values;
    this.redraw();
  }

  destroy(): void {
    if (this.data.isAsking) this.emit('killreq');
    this.data.dispose();
    this.surface.dispose();
  }

  // For lines that are anchored to bars and prices.

  getItemNoFromX(x: number): number {
    const { range } = this.data;
    const left = this.layout.price.x1;
    if (!range.count || x < left) return 0;
    const index = range.begin + Math.floor((x - left) / range.step);
    return index > range.end ? range.count - 1 : index;
  }

  /** "kline" or a pane's label. */
  getLineRect(area: string): Area {
    const index = this.panes.findIndex(({ label }) => label === area);
    const rect = area === 'kline' ? this.layout.price : this.layout.panes[index];
    if (!rect) return { x1: 0, y1: 0, x2: 0, y2: 0 };
    return { x1: rect.x1 + 2, y1: rect.y1 + 2, x2: rect.x2 - 2, y2: rect.y2 - 2 };
  }

  private createPane(type: number, label: string): Pane {
    const { isSmall, hideIndex } = this.cfg;
    const conf = findConf(this.confs, type, label) ?? { type, label, param: [], line: [] };
    const title = type === IndicatorType.sub ? new TitleLine(this.surface.root) : undefined;
    return new Pane(conf, title, isSmall || hideIndex ? undefined : this.addGear({ label, type }));
  }

  private findPane(name: string): Pane | undefined {
    return this.panes.find(({ label }) => label === name);
  }

  private layOut(width: number, height: number): KlineLayout {
    const { padding } = this.cfg;
    return klineLayout({ width, height, padding, gap: PANE_GAP, levels: LEVELS }, this.panes.length);
  }

  private fitSize(width: number, height: number, isResized = true): void {
    const { range } = this.data;
    this.layout = this.layOut(width, height);
    const { price } = this.layout;
    const inner = price.x2 - price.x1;
    const before = range.width;
    range.width = inner;
    if (isResized && range.count && inner) {
      if (!before) range.showNewest();
      else range.fit(inner > before ? WidthMode.wider : inner < before ? WidthMode.narrower : WidthMode.taller);
    }
    this.placeParts();
    this.data.changedFrom = 0;
  }

  /** Other bars are seen, or others than before: the cross line finds its place again. */
  private changeView(): void {
    this.surface.draw('picture', 'above');
  }

  private redraw(): void {
    this.data.changedFrom = 0;
    this.surface.draw('picture', 'above');
  }

  private drawPicture(context: CanvasRenderingContext2D, ink: Ink): void {
    const view = this.view();
    this.priceScale = drawPicture(context, ink, view);
    this.refreshCross();
    this.showTitles(ink);
  }

  private view(): KlineView {
    const { data, layout, main, expert, panes, accuracy, cfg, cross, crossIndex, section, priceScale } = this;
    const { width, height } = this.surface;
    return {
      ...{ data, layout, main, expert, panes, accuracy, cross, crossIndex, section, priceScale, width, height },
      ...{ style: cfg.klinestyle ?? 1, period: cfg.type },
    };
  }

  // The cross line.

  /** After the bars have moved below it. */
  private refreshCross(): void {
    const { range, bars } = this.data;
    if (!this.cross || !range.count) return;
    if (this.isPinned) {
      this.crossIndex = Math.max(range.begin, Math.min(this.crossIndex, range.end));
      this.cross = this.placeOf(this.crossIndex);
    } else {
      this.crossIndex = range.indexAt(this.cross.x - this.layout.price.x1);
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
    let index = isOpening ? end + (by < 0 ? 0 : 1) : this.crossIndex + by;
    if (index < begin || (index > end && !isOpening)) data.scroll(by);
    index = Math.max(data.range.begin, Math.min(index, data.range.end));
    this.crossIndex = index;
    this.isPinned = true;
    this.cross = this.placeOf(index);
    if (isOpening) this.emit('cross_open');
    this.changeView();
  }

  private tellCross(bar: KlineBar): void {
    this.emit('cross_move', { ...bar, closeprice: bar.pclose, ...this.surface.toWindow(this.cross!) });
  }

  private hideCross(): void {
    if (!this.cross) return;
    this.cross = undefined;
    this.isPinned = false;
    this.emit('cross_close');
    this.showTitles(this.surface.ink);
    this.surface.draw('above');
  }

  private listen(): void {
    listenToPointer(this.surface, {
      click: (at) => {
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
    });
  }

  private follow(at: Place): void {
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
    const { x1, x2, y1, y2 } = this.section!;
    const left = this.layout.price.x1;
    const indexOf = (x: number) => range.begin + Math.floor((x - left) / range.step);
    const [one, other] = [indexOf(x1), indexOf(x2)];
    this.section = undefined;
    this.surface.draw('above');
    if (one === other || one > range.end || !bars.length) return;
    const begin = Math.max(range.begin, Math.min(one, other));
    const end = Math.min(range.end, Math.max(one, other));
    this.section = { x1: left + range.centre(begin), x2: left + range.centre(end), y1, y2 };
    const section_data = bars.slice(begin, end + 1);
    this.emit('section', { which, section_data, begin_index: begin, end_index: end });
  }

  // Titles: the figures belong to the bar under the cross line, else to the last one that is seen.

  private showTitles(ink: Ink): void {
    const { data, cfg, accuracy } = this;
    const index = this.cross ? this.crossIndex : data.range.end;
    const parts: TitlePart[] = [{ text: cfg.name, color: ink('name') }];
    if (this.main) parts.push(...this.main.titleParts(data, index, ink, accuracy, cfg.isSmall ? 3 : 6));
    for (const [at, stock] of data.overlays.entries()) {
      const color = overlayInk(ink, at);
      const label = `不再叠加${stock.name}`;
      parts.push({ text: `[${stock.name}]`, color });
      parts.push({ text: '×', color, label, onPress: () => this.emit('deloverlay', stock) });
    }
    this.title.show(parts);
    for (const pane of this.panes) pane.title?.show(pane.titleParts(data, index, ink));
  }

  private placeParts(): void {
    const { price, panes } = this.layout;
    const width = price.x2 - price.x1;
    this.title.place(price.x1, price.y1 - TITLE, width - 100);
    this.main?.place({ x: price.x2 - 90, y: 6 });
    this.expert?.place({ x: price.x2 - 148, y: 6 });
    for (const [index, pane] of this.panes.entries()) {
      const { x1, x2, y1 } = panes[index]!;
      pane.title?.place(x1, y1 - TITLE, width - 20);
      pane.place({ x: x2 - 16, y: y1 - 18 });
    }
  }

  private addGear(index: { label: string; type: number }): HTMLElement {
    const gear = document.createElement('button');
    gear.className = 'chart-gear';
    gear.title = index.type === IndicatorType.expert ? `${index.label}设置` : '设置';
    gear.tabIndex = -1;
    gear.innerHTML = gearIcon;
    gear.addEventListener('pointerdown', (event) => {
      event.stopPropagation();
      this.emit('indexset', index);
    });
    this.surface.root.append(gear);
    return gear;
  }
}

const gearIcon =
  '<svg viewBox="0 0 14 14"><circle cx="7" cy="7" r="4"/><circle cx="7" cy="7" r="1.3"/><path d="M7 1v2M7 11v2M1 7h2M11 7h2M2.8 2.8l1.4 1.4M9.8 9.8l1.4 1.4M2.8 11.2l1.4-1.4M9.8 4.2l1.4-1.4"/></svg>';
