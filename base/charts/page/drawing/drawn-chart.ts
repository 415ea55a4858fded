import type { LineAxes } from '../../common/drawing/line-axes';
import type { LineKey, LineText } from '../../common/drawing/user-line';
import { type DrawLines, UserLines } from '../../common/drawing/user-lines';
import { ChartEvents } from '../chart-events';
import type { PointerTaker } from '../pointer';
import type { Ink, Surface } from '../surface';
import { drawLines } from './draw-lines';
import { LineKeys } from './line-keys';

/** A chart on which users draw. Without `drawlines` it has no lines, and nothing of this does anything. */
export abstract class DrawnChart extends ChartEvents {
  private lines: UserLines | undefined;
  private lineKeys: LineKeys | undefined;

  /** Takes a tool of the palette into the hand, "1-1" to "5-8"; "6-1" deletes the line that is selected. */
  choseDrawlineTool(id: string): void {
    this.lines?.choseDrawlineTool(id);
  }

  resetLine(): void {
    this.lines?.resetLine();
  }

  /** What the user typed for the text that "gettext" asks for. */
  setText(text: LineText | undefined): void {
    this.lines?.setText(text);
  }

  /** The lines of this security on this kind of chart. */
  clearCurLines(): void {
    this.lines?.clearCurLines();
  }

  /** The lines of all securities. */
  clearLines(): void {
    this.lines?.clearLines();
  }

  hasChooseLine(): boolean {
    return this.lines?.hasChooseLine() ?? false;
  }

  keyDownDel(): void {
    this.lines?.keyDownDel();
  }

  keyDownEsc(): void {
    this.lines?.keyDownEsc();
  }

  protected openLines(drawlines: DrawLines | undefined, key: LineKey, axes: () => LineAxes, surface: Surface): void {
    if (!drawlines) return;
    const redraw = () => surface.draw('lines');
    const takeKeys = () => this.lineKeys?.take();
    this.lines = new UserLines({ drawlines, key, axes, redraw, takeKeys, emit: this.emit.bind(this) });
    this.lineKeys = new LineKeys(this.lines, surface.root);
  }

  protected closeLines(): void {
    this.lineKeys?.dispose();
    this.lines?.dispose();
  }

  protected drawLines(context: CanvasRenderingContext2D, ink: Ink, axes: LineAxes): void {
    if (this.lines) drawLines(context, ink, this.lines.layOut(), axes.getLineRect);
  }

  /** Where there is little room, lines are only seen. */
  protected lineTaker(isSmall = false): PointerTaker | undefined {
    return isSmall ? undefined : this.lines;
  }
}
