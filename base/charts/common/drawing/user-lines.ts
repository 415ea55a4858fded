import { type Disposable, DisposableStore } from '../../../core/common/lifecycle';
import type { Area } from '../kline-layout';
import { type DrawingTool, type Figure, figureOf, type Placed, toolOf } from './drawing-tools';
import { type Point, pointToLine, ptInRect } from './geometry';
import { calcLinear, getItemFromTime, type LineAxes } from './line-axes';
import type { LineKey, LinePoint, LineText, UserLine } from './user-line';

/** All lines of the user, wherever they are drawn. What one chart changes, the others hear. */
export interface DrawLines {
  readonly count: number;
  linesOf(key: LineKey): readonly UserLine[];
  /** A line that is new or has changed. Answers with its number. */
  keep(line: UserLine): number;
  remove(line: UserLine): void;
  /** Those of one chart. */
  clear(key: LineKey): void;
  clearAll(): void;
  /** Of one security, or of all when nothing is named. */
  onChange(listener: (key: Pick<LineKey, 'market' | 'code'> | undefined) => void): Disposable;
}

/** What a chart hears of its lines. */
export interface LineEvents {
  /** No tool is chosen any more. */
  resetline: undefined;
  adddrawline: UserLine;
  deldrawline: UserLine;
  refreshdrawline: UserLine;
  clearcurlines: undefined;
  /** This line shows what the user types: `setText` is waited for. */
  gettext: UserLine;
  maxline_over: undefined;
}

export interface LineChart {
  key: LineKey;
  /** As it is seen now. */
  axes(): LineAxes;
  drawlines: DrawLines;
  /** Its lines have to be drawn again. */
  redraw(): void;
  /** The user has done something here: of all charts the keys are for this one. */
  takeKeys(): void;
  emit<Name extends keyof LineEvents>(
    name: Name,
    ...value: LineEvents[Name] extends undefined ? [] : [LineEvents[Name]]
  ): void;
}

export interface ShownLine {
  line: UserLine;
  figure: Figure;
  /** Where a text begins. */
  start: Point;
  isSelected: boolean;
}

export const MOST_LINES = 10_000;
/** So near a line is taken hold of. */
const NEAR = 5;

/** What is held: one point of a line, or all of it. */
interface Hold {
  line: UserLine;
  point: number | undefined;
  /** Where the pointer was last: by its time, for older bars may come before the others meanwhile. */
  from: LinePoint;
  isMoved: boolean;
}

/**
 * The lines of one chart, as the user draws, chooses, moves and deletes them. A point belongs to a bar and a price; where
 * it is seen follows from that each time, so nothing has to be kept in step with the chart.
 */
export class UserLines implements Disposable {
  /** The tool in the user's hand. */
  linetype = '';
  private lines: readonly UserLine[];
  private shown: readonly ShownLine[] = [];
  private newline: UserLine | undefined;
  /** Where the next point of a new line would be. */
  private next: LinePoint | undefined;
  private selected: number | undefined;
  private hold: Hold | undefined;
  private readonly owned = new DisposableStore();

  constructor(private readonly chart: LineChart) {
    const { key, drawlines } = chart;
    this.lines = drawlines.linesOf(key);
    this.owned.add(
      drawlines.onChange((changed) => {
        if (changed && (changed.market !== key.market || changed.code !== key.code)) return;
        this.lines = drawlines.linesOf(key);
        if (!this.chosen) this.selected = undefined;
        chart.redraw();
      }),
    );
  }

  dispose(): void {
    this.owned.dispose();
  }

  /** Takes a tool into the hand. "6-1" deletes the line that is selected. */
  choseDrawlineTool(id: string): void {
    if (id === '6-1') return this.keyDownDel();
    this.resetLine();
    this.selected = undefined;
    if (toolOf(id)) this.linetype = id;
    this.chart.takeKeys();
    this.chart.redraw();
  }

  /** Ends any drawing. */
  resetLine(): void {
    this.linetype = '';
    this.newline = undefined;
    this.next = undefined;
    this.hold = undefined;
    this.chart.emit('resetline');
    this.chart.redraw();
  }

  hasChooseLine(): boolean {
    return this.chosen !== undefined;
  }

  /** The user has a tool in his hand, or has chosen a line: his keys are for that. */
  get hasKeys(): boolean {
    return this.linetype !== '' || this.hasChooseLine();
  }

  keyDownDel(): void {
    const line = this.chosen;
    if (!line || this.hold) return;
    this.selected = undefined;
    this.chart.drawlines.remove(line);
    this.chart.emit('deldrawline', line);
  }

  keyDownEsc(): void {
    if (this.linetype) return this.resetLine();
    this.hold = undefined;
    this.selected = undefined;
    this.chart.redraw();
  }

  clearCurLines(): void {
    this.chart.drawlines.clear(this.chart.key);
    this.chart.emit('clearcurlines');
  }

  /** Of all securities. */
  clearLines(): void {
    this.chart.drawlines.clearAll();
  }

  /** What "gettext" asked for; nothing when the user typed nothing. */
  setText(text: LineText | undefined): void {
    const { newline } = this;
    if (newline && text?.text) this.add({ ...newline, ...text });
    else this.resetLine();
  }

  /** The left button goes down. Answers whether it is for the lines until it is let go. */
  press(at: Point): boolean {
    if (this.linetype) {
      this.place(at);
      this.chart.takeKeys();
      return true;
    }
    const found = this.find(at);
    const before = this.selected;
    this.selected = found?.line.id;
    if (found) {
      const { line, point } = found;
      this.hold = { line, point, from: this.transLine(at, line.area), isMoved: false };
    }
    this.chart.takeKeys();
    if (before !== this.selected) this.chart.redraw();
    return found !== undefined;
  }

  move(at: Point): void {
    if (this.hold) this.moveLine(this.hold, at);
    else if (this.newline && !this.tool?.isText) {
      this.next = this.transLine(at, this.newline.area);
      this.chart.redraw();
    }
  }

  get isDrawing(): boolean {
    return this.linetype !== '' || this.hold !== undefined;
  }

  release(): void {
    const { hold } = this;
    this.hold = undefined;
    // somebody may have deleted it meanwhile
    if (!hold?.isMoved || !this.chosen) return;
    this.chart.drawlines.keep(hold.line);
    this.chart.emit('refreshdrawline', hold.line);
  }

  /** What the pointer can do here. */
  cursorAt(at: Point): string {
    if (this.linetype) return 'crosshair';
    const found = this.find(at);
    return found ? (found.point === undefined ? 'move' : 'se-resize') : '';
  }

  /** All that is to be seen: a line hides while one of its bars isn't held, or its pane isn't shown. */
  layOut(): readonly ShownLine[] {
    const axes = this.chart.axes();
    const held = this.hold?.line;
    const lines = this.lines.map((line) => (line.id === held?.id ? held : line));
    const { newline, next } = this;
    if (newline) lines.push(next ? { ...newline, pointarr: [...newline.pointarr, next] } : newline);
    this.shown = lines.flatMap((line) => {
      const start = this.figure(line, axes);
      const isSelected = line.id === this.selected || line.id < 0;
      return start ? [{ line, ...start, isSelected }] : [];
    });
    return this.shown;
  }

  private get chosen(): UserLine | undefined {
    return this.lines.find(({ id }) => id === this.selected);
  }

  private get tool(): DrawingTool | undefined {
    return toolOf(this.linetype);
  }

  private place(at: Point): void {
    const { tool, chart } = this;
    const axes = chart.axes();
    const area = axes.areas.find((one) => ptInRect(at, axes.getLineRect(one)));
    if (!tool || !area || !axes.count) return this.resetLine();
    if (!this.newline) {
      if (chart.drawlines.count >= MOST_LINES) {
        chart.emit('maxline_over');
        return this.resetLine();
      }
      if (tool.isOfPrices && area !== axes.areas[0]) return this.resetLine();
      this.newline = { ...chart.key, id: -1, area, linetype: this.linetype, pointarr: [] };
    }
    const { newline } = this;
    const line = { ...newline, pointarr: [...newline.pointarr, this.transLine(at, newline.area)] };
    if (tool.isText) {
      this.newline = line;
      return chart.emit('gettext', line);
    }
    const isWhole = line.pointarr.length === tool.points;
    // two points in one place may give nothing: then the last one is still to come
    if (isWhole && !this.isVisible(line, axes)) return;
    this.next = undefined;
    this.newline = line;
    if (isWhole) this.add(line);
    else chart.redraw();
  }

  private add(line: UserLine): void {
    const id = this.chart.drawlines.keep(line);
    this.resetLine();
    this.chart.emit('adddrawline', { ...line, id });
  }

  /** The bar and the price at a place. Beside the bars it is the first or the last one: nothing leaves its pane. */
  private transLine(at: Point, area: string): LinePoint {
    const axes = this.chart.axes();
    const { x, y } = within(at, axes.getLineRect(area));
    return { time: axes.timeOf(axes.getItemNoFromX(x)), price: axes.scaleOf(area).toValue(y) };
  }

  private moveLine(hold: Hold, at: Point): void {
    const axes = this.chart.axes();
    const { line, point, from } = hold;
    const to = this.transLine(at, line.area);
    let pointarr: readonly LinePoint[];
    if (point === undefined) {
      const items = line.pointarr.map(({ time }) => getItemFromTime(axes, time));
      const begin = getItemFromTime(axes, from.time);
      const asked = getItemFromTime(axes, to.time) - begin;
      // it keeps its form: where its first or last point has no bar to go to, all of it stops
      const by = Math.max(-Math.min(...items), Math.min(asked, axes.count - 1 - Math.max(...items)));
      const rise = to.price - from.price;
      if (!by && !rise) return;
      pointarr = line.pointarr.map(({ price }, index) => {
        return { time: axes.timeOf(items[index]! + by), price: price + rise };
      });
      hold.from = { time: axes.timeOf(begin + by), price: to.price };
    } else pointarr = line.pointarr.with(point, to);
    const moved = { ...line, pointarr };
    if (point !== undefined && !this.isVisible(moved, axes)) return;
    hold.line = moved;
    hold.isMoved = true;
    this.chart.redraw();
  }

  private isVisible(line: UserLine, axes: LineAxes): boolean {
    const { lines = [], dashed = [] } = this.figure(line, axes)?.figure ?? {};
    return lines.length + dashed.length > 0 || line.text !== undefined;
  }

  private figure(line: UserLine, axes: LineAxes): Pick<ShownLine, 'figure' | 'start'> | undefined {
    const tool = toolOf(line.linetype);
    if (!tool || !axes.areas.includes(line.area)) return undefined;
    const scale = axes.scaleOf(line.area);
    const points: Placed[] = [];
    for (const { time, price } of line.pointarr) {
      const item = getItemFromTime(axes, time);
      if (item < 0) return undefined;
      points.push({ item, price, x: axes.getItemPosX(item), y: scale.toY(price) });
    }
    const figure = figureOf(tool, points, {
      rect: axes.getLineRect(line.area),
      count: axes.count,
      accuracy: axes.accuracy,
      isPreview: line.id < 0,
      xOf: axes.getItemPosX,
      calcLinear: (from, to) => calcLinear(axes, from, to),
    });
    const [start] = points;
    return figure && start && { figure, start };
  }

  /** The line at a place, as it was drawn last: its point, or all of it. */
  private find(at: Point): { line: UserLine; point: number | undefined } | undefined {
    const axes = this.chart.axes();
    const isNear = ({ x, y }: Point) => Math.abs(x - at.x) < NEAR && Math.abs(y - at.y) < NEAR;
    // the newest lie above the others, and the one that is selected above all
    const ordered = this.shown.toReversed().sort((one, other) => Number(other.isSelected) - Number(one.isSelected));
    for (const { line, figure, start } of ordered) {
      if (!ptInRect(at, axes.getLineRect(line.area))) continue;
      const handle = figure.handles.find(isNear);
      if (handle) return { line, point: handle.point };
      const isOn = [...figure.lines, ...figure.dashed].some((segment) => pointToLine(at, segment) < NEAR);
      if (isOn || isInText(line, start, at)) return { line, point: undefined };
    }
    return undefined;
  }
}

const within = ({ x, y }: Point, { x1, y1, x2, y2 }: Area): Point => {
  return { x: Math.max(x1, Math.min(x, x2)), y: Math.max(y1, Math.min(y, y2)) };
};

/** Chinese letters are as wide as they are high, others half of that. */
function isInText({ text = '', size = 0 }: UserLine, { x, y }: Point, at: Point): boolean {
  const width = [...text].reduce((sum, letter) => sum + (letter > '\u2e80' ? size : size * 0.55), 0);
  return ptInRect(at, { x1: x - 2, x2: x + width + 2, y1: y - size, y2: y + size * 0.25 });
}
