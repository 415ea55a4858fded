import type { SysMenuEntry } from '../../../host/common/sys-menu';

// How the items of the plugin bar stand below each other, scroll and are dragged to another place. All in pixels.

export const itemHeight = 53;
/** Of a title that needs more lines, until it is measured. */
const longItemHeight = 86;
const longTitle = 4;
export const arrowHeight = 52;
const clickTolerance = 5;
/** Home and the default page close the list; nothing is dropped behind them. */
export const lastTabs = ['HOME', 'DEFAULT'] as const;

/** A mark on an item, for as long as it is new. */
export interface BarTag {
  tagName?: string;
  endDate?: string | number;
}
export interface BarItem
  extends Pick<SysMenuEntry, 'id' | 'title'>,
    Partial<Pick<SysMenuEntry, 'pluginId' | 'menuId'>> {
  url?: string;
  /** "open": the web page is for the system's browser. */
  external?: string;
  showTag?: BarTag;
}

export function orderTabs(ids: readonly string[]): string[] {
  const last: readonly string[] = lastTabs;
  return [...ids.filter((id) => !last.includes(id)), ...last.filter((id) => ids.includes(id))];
}

export interface BarLayout {
  tops: number[];
  /** Of the whole list. */
  height: number;
}

export interface Dragged {
  id: string;
  pos: number;
}

/** The others make room where the dragged item is. */
export function layoutBar(
  items: readonly BarItem[],
  measured: ReadonlyMap<string, number>,
  dragged?: Dragged,
): BarLayout {
  let y = 0;
  const tops = items.map((item, index) => {
    if (item.id === dragged?.id) return dragged.pos;
    const height = heightOf(item, measured);
    if (dragged) {
      const { pos } = dragged;
      const isHere = y > pos - height / 2 && y <= pos + height / 2;
      if (isHere || (pos < 0 && index === 0)) y += height;
    }
    const top = y;
    y += height;
    return top;
  });
  return { tops, height: y };
}

function heightOf({ id, title }: BarItem, measured: ReadonlyMap<string, number>): number {
  return measured.get(id) ?? (title.length > longTitle ? longItemHeight : itemHeight);
}

/** What was measured of the bar as it is drawn. */
export interface BarSizes {
  /** From the first to the last place where items may be, with the arrows. */
  bar: number;
  /** What is seen of the list. */
  visible: number;
  /** The items together. */
  list: number;
}

/** Where the list has scrolled to, and which arrows lead further. */
export function scrollState(scrollTop: number, layoutHeight: number, { bar, visible, list }: BarSizes) {
  const end = layoutHeight - visible;
  const overflows = layoutHeight > bar;
  return {
    offset: overflows ? Math.min(scrollTop, Math.max(0, end)) : 0,
    arrows: overflows ? arrowHeight : 0,
    up: list > bar && scrollTop > 0 && scrollTop <= end,
    down: list > bar && scrollTop < end,
  };
}

export function scrollBy(scrollTop: number, delta: number, layoutHeight: number, visible: number): number {
  return delta < 0 ? Math.max(0, scrollTop + delta) : Math.min(Math.max(0, layoutHeight - visible), scrollTop + delta);
}

export interface Point {
  x: number;
  y: number;
}

/** One press on an item: it becomes a drag with the first move, and remains a click while it hardly moves. */
export class BarDrag {
  dragged: Dragged | undefined;
  /** The click that ends a drag opens nothing. */
  preventSwitchTab = false;
  private start: (Point & { id: string; index: number; top: number }) | undefined;

  press(id: string, index: number, top: number, at: Point): void {
    this.start = { id, index, top, ...at };
    this.preventSwitchTab = false;
  }

  /** True when the drag has just begun. */
  move(at: Point): boolean {
    const { start } = this;
    if (!start) return false;
    const begins = !this.dragged;
    if (begins && at.x === start.x && at.y === start.y) return false;
    this.dragged = { id: start.id, pos: start.top + at.y - start.y };
    this.suppressClick(at);
    return begins;
  }

  /** Where the item goes in a list of so many, unless it was never moved. */
  release(at: Point, count: number): { from: number; to: number } | undefined {
    const { start, dragged } = this;
    if (dragged) this.suppressClick(at);
    this.start = undefined;
    this.dragged = undefined;
    if (!start || !dragged) return undefined;
    const place = Math.floor((dragged.pos + itemHeight / 2) / itemHeight);
    return { from: start.index, to: Math.max(0, Math.min(place, count - lastTabs.length - 1)) };
  }

  cancel(): void {
    this.start = undefined;
    this.dragged = undefined;
  }

  private suppressClick({ y }: Point): void {
    if (this.start && Math.abs(y - this.start.y) > clickTolerance) this.preventSwitchTab = true;
  }
}

/** The tag's text while it is valid, up to and with the second of its end. */
export function tagOf({ showTag }: Pick<BarItem, 'showTag'>, now: number): string {
  const { tagName = '', endDate } = showTag ?? {};
  const end = endDate ? new Date(typeof endDate === 'string' ? endDate.replaceAll('-', '/') : endDate) : undefined;
  return !end || Math.floor(now / 1000) < Math.floor(end.getTime() / 1000) ? tagName : '';
}
