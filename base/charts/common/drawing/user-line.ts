import { isRecord, textOf } from '../../../core/common/trade/row';
import { toolOf } from './drawing-tools';

/** Where a point of a line is: in the bar of this time, at this price. Times are texts of 17 digits. */
export interface LinePoint {
  time: string;
  price: number;
}

/** The chart that a line was drawn on: bars of a period, or the minutes of days. */
export interface LineKey {
  market: string;
  code: string;
  type: 'kline' | 'timeseries';
  /** "day", "5min" …; "" for minutes. */
  period: string;
}

/** How a text that the user has put on a chart looks. The color has six digits and no "#". */
export interface LineText {
  text: string;
  size: number;
  color: string;
}

/** What is kept of a line: the rest says where it is kept. */
export interface LineShape extends Partial<LineText> {
  /** The pane: "kline", "timeseries", "volume", or the label of an indicator's. */
  area: string;
  /** The tool that it was drawn with, "1-1" to "5-8". */
  linetype: string;
  pointarr: readonly LinePoint[];
}

export interface UserLine extends LineKey, LineShape {
  /** -1 while it is being drawn. */
  id: number;
}

/** Nothing for what can't be drawn. */
export function lineShapeOf(value: unknown): LineShape | undefined {
  if (!isRecord(value)) return undefined;
  const { area, linetype, pointarr, text, size, color } = value;
  const tool = toolOf(textOf(linetype));
  const points = (Array.isArray(pointarr) ? pointarr : []).flatMap((point): LinePoint[] => {
    const [time, price] = isRecord(point) ? [textOf(point['time']), point['price']] : [];
    return time && typeof price === 'number' && Number.isFinite(price) ? [{ time, price }] : [];
  });
  if (!tool || points.length !== tool.points) return undefined;
  return {
    ...{ area: textOf(area), linetype: textOf(linetype), pointarr: points },
    ...(tool.isText && { text: textOf(text), size: Number(size) || 12, color: textOf(color) }),
  };
}
