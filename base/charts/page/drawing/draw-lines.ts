/*
 * Paints the users' lines, already laid out in pixels, in passes over the whole list: solid
 * strokes, dashes, filled heads, labels, typed texts and last the handles of selected lines, which
 * so lie on top. Colour, dash, font and baseline are state of the one context that the passes
 * share, so the order in which they are set and put back matters.
 */
import { ptInRect } from '../../common/drawing/geometry';
import type { ShownLine } from '../../common/drawing/user-lines';
import type { Area } from '../../common/kline-layout';
import { type Ink, sharp } from '../surface';

const HANDLE = 6;
const LABEL = 10;
const DASH = [4, 5];

/** All lines of a chart. `rectOf` is the pane of a line. */
export function drawLines(
  context: CanvasRenderingContext2D,
  ink: Ink,
  lines: readonly ShownLine[],
  rectOf: (area: string) => Area,
): void {
  const color = ink('drawn');
  context.strokeStyle = color;
  context.fillStyle = color;
  // lines that cross each other are drawn faster one by one, and those that stand straight as what they are
  for (const { figure } of lines) {
    context.beginPath();
    for (const [x1, y1, x2, y2] of figure.lines) {
      // Filled rather than stroked, so that it covers whole pixels: an upright at x 100.5 fills
      // the column from 100 to 101.
      if (x1 === x2) context.fillRect(Math.round(x1 - 0.5), Math.min(y1, y2), 1, Math.abs(y2 - y1));
      else if (y1 === y2) context.fillRect(Math.min(x1, x2), Math.round(y1 - 0.5), Math.abs(x2 - x1), 1);
      else {
        context.moveTo(x1, y1);
        context.lineTo(x2, y2);
      }
    }
    context.stroke();
  }
  context.setLineDash(DASH);
  context.beginPath();
  for (const { figure } of lines) {
    for (const [x1, y1, x2, y2] of figure.dashed) {
      // A level dash gets one height for both ends, or it could tilt; a sloping one keeps its own
      // ends.
      const level = y1 === y2 ? sharp(y1 - 0.5) : undefined;
      context.moveTo(x1, level ?? y1);
      context.lineTo(x2, level ?? y2);
    }
  }
  context.stroke();
  context.setLineDash([]);
  context.beginPath();
  for (const { figure } of lines) {
    for (const head of figure.heads) {
      for (const [index, { x, y }] of head.entries()) index ? context.lineTo(x, y) : context.moveTo(x, y);
      context.closePath();
    }
  }
  context.fill();
  const { font } = context;
  const family = ink('font');
  context.textBaseline = 'middle';
  context.font = `${LABEL}px ${family}`;
  for (const { figure } of lines) for (const { x, y, text } of figure.labels) context.fillText(text, x, y);
  // Back before the typed texts: their start is the baseline of the letters, not their middle.
  context.textBaseline = 'alphabetic';
  for (const { line, start } of lines) if (line.text) drawText(context, line, start, rectOf(line.area), family);
  context.font = font;
  context.fillStyle = color;
  for (const { line, figure, isSelected } of lines) {
    if (!isSelected) continue;
    const rect = rectOf(line.area);
    for (const { x, y } of figure.handles) {
      // those at the edge of the pane aren't shown
      if (!ptInRect({ x, y }, rect, HANDLE)) continue;
      // The square is centred on its point: x 50 gives 47 to 53.
      context.fillRect(Math.round(x - HANDLE / 2), Math.round(y - HANDLE / 2), HANDLE, HANDLE);
    }
  }
}

function drawText(
  context: CanvasRenderingContext2D,
  { text = '', size = 0, color }: ShownLine['line'],
  { x, y }: ShownLine['start'],
  { x1, y1, x2, y2 }: Area,
  family: string,
): void {
  // A clip can only be taken off again by restoring, which also brings back the font and colour of
  // the others.
  context.save();
  context.beginPath();
  context.rect(x1, y1, x2 - x1, y2 - y1);
  context.clip();
  context.font = `${size}px ${family}`;
  context.fillStyle = `#${color}`;
  context.fillText(text, x, y);
  context.restore();
}
