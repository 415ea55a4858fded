import { isNumberType } from './format-value';
import { type ColumnStyles, DataType, type GridColumn } from './types';

export interface PlacedColumn {
  column: GridColumn;
  left: number;
  width: number;
}

const standardWidths: Partial<Record<DataType, number>> = {
  [DataType.sno]: 52,
  [DataType.time]: 76,
  [DataType.date]: 92,
};
const PADDING = 16;
const SORT_MARK = 14;

/**
 * Columns side by side over the given width. What is left over goes to the columns in proportion to their widths, up to
 * the most that each may have; when there is too little room they shrink to their least widths, and the grid scrolls.
 */
export function placeColumns(columns: readonly GridColumn[], styles: ColumnStyles, room: number): PlacedColumn[] {
  const sizes = columns.map((column) => sizeOf(column, styles));
  const wanted = sum(sizes.map(({ width }) => width));
  const widths = wanted > room ? shrink(sizes, wanted - room) : grow(sizes, room - wanted);
  let left = 0;
  return columns.map((column, index) => {
    const placed = { column, left, width: widths[index]! };
    left += placed.width;
    return placed;
  });
}

export function totalWidth(placed: readonly PlacedColumn[]): number {
  const last = placed.at(-1);
  return last ? last.left + last.width : 0;
}

interface Size {
  width: number;
  least: number;
  most: number;
}

function sizeOf(column: GridColumn, styles: ColumnStyles): Size {
  const style = { ...column, ...styles[column.title] };
  const most = style.maxWidth || Number.POSITIVE_INFINITY;
  const width = Math.min(style.width || Math.max(style.minWidth ?? 0, standardWidth(column)), most);
  return { width, least: Math.min(style.minWidth || width, width), most };
}

/** Wide enough for the caption, and for what such a column usually holds. */
function standardWidth(column: GridColumn): number {
  const caption = [...column.label].reduce(
    (width, letter) => width + (letter > '\u2e7f' ? 12 : 7),
    PADDING + SORT_MARK,
  );
  const content = standardWidths[column.dataType ?? DataType.string] ?? (isNumberType(column.dataType) ? 96 : 84);
  return Math.max(caption, content);
}

function grow(sizes: readonly Size[], room: number): number[] {
  const widths = sizes.map(({ width }) => width);
  let open = sizes.map((_, index) => index).filter((index) => widths[index]! < sizes[index]!.most);
  let left = room;
  while (left >= 1 && open.length) {
    const share = left / sum(open.map((index) => sizes[index]!.width));
    for (const index of open) {
      const size = sizes[index]!;
      const more = Math.min(Math.floor(size.width * share), size.most - widths[index]!);
      widths[index]! += more;
      left -= more;
    }
    const stillOpen = open.filter((index) => widths[index]! < sizes[index]!.most);
    // less than a pixel for each: the last takes the rest
    if (stillOpen.length === open.length) {
      widths[open.at(-1)!]! += Math.floor(left);
      break;
    }
    open = stillOpen;
  }
  return widths;
}

function shrink(sizes: readonly Size[], excess: number): number[] {
  const spare = sum(sizes.map(({ width, least }) => width - least));
  const part = spare ? Math.min(1, excess / spare) : 0;
  return sizes.map(({ width, least }) => Math.floor(width - (width - least) * part));
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}
