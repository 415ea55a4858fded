/*
 * Shows a security's minutes as price and average curves with volume bars below, and lets a cross
 * line read single minutes. Quotes come in through the refreshing and setting methods, go into the
 * model, and a redraw then reads scales, slots and areas back from it; drawing keeps no figures of
 * its own. The pointer and the keys move the cross, which is held here and told to the host by
 * events. A cross is announced with "cross_open" before its first "cross_move", and "cross_close"
 * tells that it has gone.
 */
import type { DrawLines } from '../common/drawing/user-lines';
import { IntradayData, type TimeStyle } from '../common/intraday-data';
import type { OverlayStock } from '../common/kline-data';
import type { Padding } from '../common/kline-layout';
import { inUnits, type TimeSeriesPoint, timePart } from '../common/records';
import { intradayAxes } from './drawing/chart-axes';
import { DrawnChart } from './drawing/drawn-chart';
import { overlayInk } from './ink';
import { drawTag } from './kline-picture';
import { listenToPointer, type PointerUse } from './pointer';
import { type Ink, Surface, sharp, TitleLine, type TitlePart } from './surface';

export interface IntradayOptions {
  /** The element that the chart fills. */
  ct: HTMLElement;
  market: string;
  code: string;
  name: string;
  /**
   * Ordered as in CSS: the first is the room above, the last that on the left.
   */
  padding: Padding;
  /** Five days. */
  is_multi?: boolean | undefined;
  is_ggt?: boolean | undefined;
  /** Little room: no title. */
  isSmall?: boolean | undefined;
  timestyle?: TimeStyle | undefined;
  overlayStock?: readonly OverlayStock[] | undefined;
  /** The user's lines, of all charts. */
  drawlines?: DrawLines | undefined;
}

/** Above the chart, for its title. */
const TITLE = 21;

/** The minutes of one security's day, or of five days, with others laid over it. */
export class IntradayChart extends DrawnChart {
  readonly model: IntradayData;
  private readonly surface: Surface;
  private readonly title: TitleLine | undefined;
  /**
   * In pixels of the chart, with the slot on the time axis. The minute is looked up from the slot
   * each time, so fresh data needs no new cross.
   */
  private cross: { x: number; y: number; slot: number } | undefined;
  /** The pointer's height, for the price under it. */
  private pointer: number | undefined;

  constructor(readonly cfg: IntradayOptions) {
    super();
    // Before the surface, whose callbacks all work on the model.
    this.model = new IntradayData({ isMulti: cfg.is_multi, isGgt: cfg.is_ggt, timestyle: cfg.timestyle });
    for (const stock of cfg.overlayStock ?? []) this.model.addOverlay(stock);
    this.surface = new Surface(cfg.ct, {
      resize: (width, height) => this.fitSize(width, height),
      picture: (context, ink) => this.drawPicture(context, ink),
      ...(cfg.drawlines && { lines: (context, ink) => this.drawLines(context, ink, intradayAxes(this.model)) }),
      above: (context, ink) => this.drawCross(context, ink),
      forget: () => {},
    });
    if (!cfg.isSmall) this.title = new TitleLine(this.surface.root);
    const { market, code, drawlines } = cfg;
    // The same for one day and five: `is_multi` has no part in the key.
    const key = { market, code, type: 'timeseries', period: '' } as const;
    // The axes are made anew at each call, since they take the model's data, areas and scales as
    // they are at that moment.
    this.openLines(drawlines, key, () => intradayAxes(this.model), this.surface);
    // Last, because the pointer is offered to the lines that `openLines` has just made.
    this.listen();
  }

  setAccuracy(pricebase: number): void {
    // Draws nothing by itself; the new decimals are seen with the next picture, so set them before
    // `refresh`.
    this.model.accuracy = pricebase;
  }

  refresh(points: readonly TimeSeriesPoint[], pclose: number, isIndexLike: boolean): void {
    this.model.refresh(points, pclose, isIndexLike);
    // Whoever shows the figures of the cross hears of the new ones even if the pointer rests.
    this.refreshCross();
    this.draw();
  }

  /** The live quote is of this day (yyyyMMdd): the line of an earlier one goes. */
  beginDay(day: string): void {
    const { model } = this;
    const before = model.data;
    model.beginDay(day);
    // Compared by identity: the same array means that the day hasn't changed, and a tool in the
    // user's hand is left alone.
    if (model.data === before) return;
    // the minutes have gone from below what is being drawn
    this.resetLine();
    this.refreshCross();
    this.draw();
  }

  refreshOverlayStock(market: string, code: string, points: readonly TimeSeriesPoint[], pclose: number): void {
    // No redraw where the model has not taken the points.
    if (this.model.refreshOverlay(market, code, points, pclose)) this.draw();
  }

  addOverlayStock(stock: OverlayStock): void {
    this.model.addOverlay(stock);
    this.draw();
  }

  delOverlayStock(stock: Pick<OverlayStock, 'market' | 'code'>): void {
    this.model.removeOverlay(stock);
    this.draw();
  }

  /** From the live quote: the scale is there before the first minute is over. */
  setpclose(pclose: number, raisingLimit: number, downLimit: number): void {
    this.model.setPclose(pclose, Number(raisingLimit), Number(downLimit));
    this.draw();
  }

  setHighLowPrice(high: number, low: number, open: number): void {
    this.model.setReach(high, low, open);
    this.draw();
  }

  /** The price under the pointer, else the last one. */
  getcurprice(): { price: number; text: string } {
    const { model, pointer } = this;
    // Over the volumes, or without a previous close, the height stands for no price. With the
    // volumes beginning at 200, a pointer at 80 reads the scale and one at 250 gives the last
    // price.
    const isOver = pointer !== undefined && pointer < model.areas.volume.y1 && model.pclose;
    const price = isOver ? model.priceScale.toValue(pointer) : (model.data.at(-1)?.price ?? model.pclose);
    const text = price.toFixed(model.accuracy);
    // The number is rounded like its text: 10.126 with two decimals gives 10.13 in both.
    return { price: Number(text), text };
  }

  crossMoveLeft(): void {
    this.moveCross(-1);
  }

  crossMoveRight(): void {
    this.moveCross(1);
  }

  /** Fewer of several days. */
  onKeyDownUp(): void {
    this.showDays(this.model.days - 1);
  }

  /** More of them. */
  onKeyDownDown(): void {
    this.showDays(this.model.days + 1);
  }

  resize(width?: number, height?: number): void {
    this.surface.measure(width, height);
  }

  /** The page has another skin. It is noticed by itself. */
  setskin(): void {
    this.surface.changeSkin();
  }

  destroy(): void {
    this.closeLines();
    this.surface.dispose();
  }

  private showDays(count: number): void {
    // The place of the cross was worked out for the old number of days.
    this.hideCross();
    this.model.showDays(count);
    this.draw();
  }

  private draw(): void {
    // The cross too, as its tags are read from scales that may have changed.
    this.surface.draw('picture', 'above');
  }

  private fitSize(width: number, height: number): void {
    const { padding } = this.cfg;
    this.model.resize({ width, height, padding });
    // With 30 above, 60 on the left and a width of 600, the title stands at 60, 9 and is 530 wide.
    this.title?.place(padding[3], padding[0] - TITLE, width - padding[3] - 10);
  }

  private drawPicture(context: CanvasRenderingContext2D, ink: Ink): void {
    const { model, surface } = this;
    const { price, volume } = model.areas;
    const { pclose, data, accuracy, rows } = model;
    context.clearRect(0, 0, surface.width, surface.height);
    this.showTitle(ink);
    context.strokeStyle = ink('line');
    // One path gathers all lines of the grid until the stroke below; the texts written in between
    // don't touch it.
    context.beginPath();
    for (const y of [volume.y1, volume.y2]) line(context, price.x1, sharp(y), price.x2, sharp(y));
    for (const { slot, text } of model.timeLabels) {
      const x = model.xOf(slot);
      line(context, sharp(x), price.y1, sharp(x), price.y2);
      line(context, sharp(x), volume.y1, sharp(x), volume.y2);
      context.fillStyle = ink('text-weak');
      context.textAlign = slot < 0 && !this.cfg.isSmall ? 'left' : 'center';
      context.fillText(text, x, volume.y2 + 16);
    }
    const scale = model.priceScale;
    for (let row = 0; row < rows; row++) {
      // The first and last rows are the edges of the pane. Five rows from 20 to 220 lie at 20, 70,
      // 120, 170 and 220; the two above the middle are coloured as risen, the two below as fallen.
      const y = price.y1 + ((price.y2 - price.y1) / (rows - 1)) * row;
      line(context, price.x1, sharp(y), price.x2, sharp(y));
      // Before the previous close is known there is a grid without figures, as the share below
      // divides by it.
      if (!pclose) continue;
      const value = scale.toValue(y);
      const middle = (rows - 1) / 2;
      context.fillStyle = ink(row < middle ? 'up' : row > middle ? 'down' : 'text-weak');
      context.textAlign = 'right';
      context.fillText(value.toFixed(accuracy), price.x1 - 5, y + 4);
      context.textAlign = 'left';
      // Without a sign, the colour on the left tells the direction: for a close of 10, both 10.50
      // and 9.50 give 5.00%.
      context.fillText(`${((Math.abs(value - pclose) / pclose) * 100).toFixed(2)}%`, price.x2 + 5, y + 4);
    }
    context.stroke();
    context.textAlign = 'left';
    if (!data.length) return;
    context.save();
    context.beginPath();
    // One clip for both panes, a pixel wider on the right so that the curves aren't cut at the
    // edge. What is drawn later lies on top: volumes, overlays, average, price.
    context.rect(price.x1, price.y1, price.x2 - price.x1 + 1, volume.y2 - price.y1);
    context.clip();
    this.drawVolumes(context, ink);
    const toX = (index: number) => model.xOf(model.slotOf(index));
    for (const [at, overlay] of model.overlays.entries()) {
      const slots = model.slotsOf(overlay.data);
      // An overlay has its own price level; the model turns it into one that this chart's scale
      // can place.
      const y = (index: number) => scale.toY(model.overlaid(overlay, overlay.data[index]!.price));
      curve(context, overlay.data.length, (index) => model.xOf(slots[index]!), y, overlayInk(ink, at));
    }
    curve(context, data.length, toX, (index) => scale.toY(data[index]!.avg), ink('yellow01'));
    curve(context, data.length, toX, (index) => scale.toY(data[index]!.price), ink('gray17'));
    context.restore();
  }

  /** Red where the price has risen since the minute before. */
  private drawVolumes(context: CanvasRenderingContext2D, ink: Ink): void {
    const { model } = this;
    const { data, pclose, volumeScale: scale } = model;
    const bottom = model.areas.volume.y2;
    // Between 1 and 4 pixels: a `deltaX` of 3 gives 1.8, one of 10 stops at 4.
    const width = Math.max(1, Math.min(4, model.deltaX * 0.6));
    for (const isUp of [true, false]) {
      context.fillStyle = ink(isUp ? 'up' : 'down');
      for (const [index, { price, volume }] of data.entries()) {
        // The comparison of prices comes first, then that with `isUp`. An unchanged price counts
        // as risen, and the very first minute is measured against the previous close.
        if (price >= (data[index - 1]?.price ?? pclose) !== isUp || !volume) continue;
        const top = scale.toY(volume);
        context.fillRect(Math.round(model.xOf(model.slotOf(index)) - width / 2), top, width, bottom - top);
      }
    }
  }

  private showTitle(ink: Ink): void {
    const { model, cfg } = this;
    const { data, accuracy } = model;
    const last = data.at(-1);
    const parts: TitlePart[] = [{ text: cfg.name, color: ink('name') }];
    if (last) {
      parts.push({ text: `最新 ${last.price.toFixed(accuracy)}`, color: ink('gray17') });
      parts.push({ text: `均价 ${last.avg.toFixed(accuracy)}`, color: ink('yellow01') });
    }
    for (const [at, overlay] of model.overlays.entries()) {
      const newest = overlay.data.at(-1);
      const figures = newest ? ` ${newest.price.toFixed(accuracy)} ${newest.rise.toFixed(accuracy)}%` : '';
      // Only asks: the overlay stays until the host calls `delOverlayStock`.
      const onPress = () => this.emit('deloverlay', overlay);
      parts.push({ text: `[${overlay.name}${figures}]`, color: overlayInk(ink, at) });
      parts.push({ text: '×', color: overlayInk(ink, 0), label: `不再叠加${overlay.name}`, onPress });
    }
    this.title?.show(parts);
  }

  private drawCross(context: CanvasRenderingContext2D, ink: Ink): void {
    const { cross, model, surface } = this;
    if (!cross) return;
    const { price, volume } = model.areas;
    const index = model.indexAt(cross.slot);
    const point = model.data[index];
    context.strokeStyle = ink('gray15');
    context.setLineDash([3, 3]);
    context.beginPath();
    line(context, sharp(cross.x), price.y1, sharp(cross.x), volume.y2);
    line(context, price.x1, sharp(cross.y), price.x2, sharp(cross.y));
    context.stroke();
    context.setLineDash([]);
    // All that is below the price pane, the gap included, is read as volume.
    const isPrice = cross.y <= price.y2;
    const value = (isPrice ? model.priceScale : model.volumeScale).toValue(cross.y);
    // Against the previous close: 10.50 over 10 is 5.00%.
    const change = `${((value / model.pclose - 1) * 100).toFixed(2)}%`;
    const [left, right] = isPrice ? [value.toFixed(model.accuracy), change] : [inUnits(value), inUnits(value)];
    drawTag(context, ink, left, 0, cross.y - 9, price.x1 - 2);
    drawTag(context, ink, right, price.x2 + 2, cross.y - 9, surface.width - price.x2 - 2);
    if (!point) return;
    context.fillStyle = ink('accent');
    context.beginPath();
    // On the price of the minute, even where the level line follows the pointer elsewhere.
    context.arc(cross.x, model.priceScale.toY(point.price), 3, 0, 2 * Math.PI);
    context.fill();
    drawTag(context, ink, timePart(point.time, 'HH:mm'), cross.x - 21, volume.y2 + 4, 42);
  }

  private moveCross(by: -1 | 1): void {
    const { model, cross } = this;
    if (!model.data.length) return;
    // Without a cross there is no index to go on from, and the model chooses where to begin.
    const index = model.indexAfter(by, cross && model.indexAt(cross.slot));
    const slot = model.slotOf(index);
    const point = model.data[index]!;
    // Moved by key, the cross sits on the price itself; moved by pointer, it keeps the pointer's
    // height.
    this.cross = { slot, x: model.xOf(slot), y: model.priceScale.toY(point.price) };
    if (!cross) this.emit('cross_open');
    this.tellCross(point);
    this.surface.draw('above');
  }

  private tellCross(point: TimeSeriesPoint): void {
    // Needs `this.cross` to be set already. The host gets the place in coordinates of the window,
    // not of the chart.
    this.emit('cross_move', { ...point, closeprice: point.pclose, ...this.surface.toWindow(this.cross!) });
  }

  private follow(x: number, y: number): void {
    const { model } = this;
    const slot = model.slotAt(x);
    const point = model.data[model.indexAt(slot)];
    if (!point) return this.emit('cross_close');
    this.cross = { slot, x: model.xOf(slot), y };
    this.tellCross(point);
    this.surface.draw('above');
  }

  /** The minute under it goes on, or has gone. */
  private refreshCross(): void {
    const { cross, model } = this;
    // Doesn't draw where the minute is still there: the callers do that right after.
    if (!cross) return;
    const point = model.data[model.indexAt(cross.slot)];
    if (point) this.tellCross(point);
    else this.hideCross();
  }

  private hideCross(): void {
    // The pointer leaves often without a cross, and then nobody should hear of a closing.
    if (!this.cross) return;
    this.cross = undefined;
    this.emit('cross_close');
    this.surface.draw('above');
  }

  private listen(): void {
    const use: PointerUse = {
      click: ({ x, y }) => {
        // A second click puts the cross away.
        if (this.cross) return this.hideCross();
        if (!this.model.data.length) return;
        this.emit('cross_open');
        this.follow(x, y);
      },
      move: ({ x, y }) => {
        // Kept without a cross as well, since `getcurprice` asks for it.
        this.pointer = y;
        if (this.cross) this.follow(x, y);
      },
      leave: () => {
        this.pointer = undefined;
        this.hideCross();
      },
      menu: (event) => {
        // a price is asked for with the menu: the one that was clicked
        this.pointer = this.surface.fromWindow({ x: event.clientX, y: event.clientY }).y;
        this.emit('contextmenu', event);
      },
    };
    listenToPointer(this.surface, use, this.lineTaker(this.cfg.isSmall));
  }
}

function line(context: CanvasRenderingContext2D, x1: number, y1: number, x2: number, y2: number): void {
  // Only adds to the path that is open; the caller begins and strokes it.
  context.moveTo(x1, y1);
  context.lineTo(x2, y2);
}

function curve(
  context: CanvasRenderingContext2D,
  count: number,
  toX: (index: number) => number,
  toY: (index: number) => number,
  color: string,
): void {
  context.strokeStyle = color;
  context.lineWidth = 1.2;
  context.beginPath();
  // On an empty path the first `lineTo` acts as a move, so no start is needed, and a count of zero
  // draws nothing.
  for (let index = 0; index < count; index++) context.lineTo(toX(index), toY(index));
  context.stroke();
  // The grid and the cross count on a width of 1.
  context.lineWidth = 1;
}
