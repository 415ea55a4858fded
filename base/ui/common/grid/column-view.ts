import type { PlacedColumn } from './column-layout';

/** Where a cell is drawn. */
export interface SeenColumn {
  readonly left: number;
  readonly width: number;
  /** Nothing of it may be seen. */
  readonly isCovered: boolean;
}

/** What a grid shows of its columns, in pixels. */
export interface SidewaysView {
  /** How far it is scrolled. */
  readonly hscroll: number;
  /** The cells before the columns, which stay where they are. */
  readonly lead: number;
  /** Without the cells before the columns. */
  readonly room: number;
}

/** The part of the room that columns may keep from being scrolled. */
const KEPT = 0.4;
/** Less than that of a value says nothing. */
const LEAST = 40;

/**
 * How many columns stay at the left while the others are scrolled: those that say which row it is. They come first, and
 * the last of them is marked `brief`; where none is, the first ones that there is room for.
 */
export function stillColumns(placed: readonly PlacedColumn[], room: number): number {
  const last = placed.findLastIndex(({ column }) => column.brief);
  const most = room * KEPT;
  const beyond = placed.findIndex(({ left, width }, index) => left + width > most || (last >= 0 && index > last));
  return Math.max(0, beyond);
}

/**
 * Columns in the moved pane. A cell that an edge would cut gets the room that is left of it: its value moves there, or ends
 * in "…". A number without its last digits would be read as a smaller one.
 */
export function seenColumns(placed: readonly PlacedColumn[], still: number, view: SidewaysView): SeenColumn[] {
  const { hscroll, lead, room } = view;
  const kept = placed[still]?.left ?? 0;
  const [from, to] = [hscroll + kept, hscroll + room];
  return placed.map(({ left, width }, index) => {
    if (index < still) return { left: lead + left + hscroll, width, isCovered: false };
    const right = left + width;
    // beyond the right edge nobody sees it
    if (left >= to || (left >= from && right <= to)) return { left: lead + left, width, isCovered: false };
    const [start, end] = [Math.max(left, from), Math.min(right, to)];
    if (end - start < LEAST) return { left: lead + left, width, isCovered: true };
    return { left: lead + start, width: end - start, isCovered: false };
  });
}
