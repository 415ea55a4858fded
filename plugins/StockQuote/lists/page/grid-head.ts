/*
 * Builds the head of a quote list in two tables, one for the columns that stay and one for those
 * that scroll, and hands out two empty tables with the same columns for the body. The column
 * elements of head and body are kept together by id, so one change of width reaches both. Presses
 * on the head become sorts, reloads, new widths or moves, which the owner learns through the
 * options. After a move the owner has to call tables() again, since only the order of the columns
 * has changed by then.
 */
import { LangUtil } from '@ob/trade';
import type { QuoteHead } from '../common/heads';
import type { SortKey } from '../common/sort-memory';
import { dragColumn, dragWidth } from './drag-column';

// The head of a quote list: its columns, how wide they are, and what a press on them does.

export interface GridHeadOptions {
  /**
   * Counted without the column of row numbers, which comes in addition.
   */
  readonly fixedCount: number;
  readonly showIdx: boolean;
  readonly sort: (key: SortKey) => void;
  /**
   * With true a column sorts by the key in its head; with a list only the columns named there
   * sort, and by their ids.
   */
  readonly sortable: boolean | readonly string[];
  readonly resizecolumns?: boolean | undefined;
  readonly mvcolumns?: boolean | undefined;
  readonly reloadZxg?: boolean | undefined;
  reload(): void;
  scrollBy(steps: number): void;
  resized(): void;
  moved(columns: readonly QuoteHead[]): void;
}

const INDEX = 'id';
const usual: Readonly<Record<string, number>> = {
  [INDEX]: 44,
  name: 92,
  code: 68,
  amount: 90,
  total: 90,
  share: 90,
  IpoShares: 104,
};
const USUAL = 80;

export class GridHead {
  readonly element = document.createElement('div');
  /**
   * Holds just the widths that were dragged. They go by id, so they survive a move and a new
   * drawing.
   */
  private readonly widthOf = new Map<string, number>();
  /** The drawn columns by their ids, in the head and in the body. */
  private readonly drawn = new Map<string, HTMLElement[]>();
  private drawnTables: HTMLTableElement[] = [];
  private readonly control = document.createElement('div');
  /**
   * Keeps the click that ends a drag from sorting as well.
   */
  private hasDragged = false;

  constructor(
    public columns: readonly QuoteHead[],
    private readonly options: GridHeadOptions,
  ) {
    this.element.className = 'list-head';
    this.control.className = 'list-control';
    for (const [text, steps] of [
      ['<', -3],
      ['>', 3],
    ] as const) {
      const link = this.control.appendChild(document.createElement('a'));
      link.className = steps < 0 ? 'left' : 'right';
      link.textContent = text;
      link.onclick = () => options.scrollBy(steps);
    }
  }

  /** In pixels. */
  get widths(): { fixed: number; scrolling: number } {
    const sum = (ids: readonly string[]) => ids.reduce((total, id) => total + this.width(id), 0);
    return { fixed: sum(this.ids(true)), scrolling: sum(this.ids(false)) };
  }

  /**
   * The whole columns that are seen in this room: where the first one begins, and how much room is left behind the last.
   * The part of a number is another number.
   */
  wholeAt(aside: number, room: number): { begin: number; left: number } {
    // Widths of 80, 80, 90 and 80 give the edges 0, 80, 160, 250 and 330. Scrolled by 100 in a
    // room of 200, the first whole column begins at 160, the last edge within 360 is 330, and 30
    // are left.
    const edges = [0];
    for (const id of this.ids(false)) edges.push(edges.at(-1)! + this.width(id));
    const begin = edges.find((edge) => edge >= aside) ?? 0;
    const end = edges.findLast((edge) => edge <= begin + room) ?? 0;
    // one that is wider than the room is seen in part
    return end > begin ? { begin, left: begin + room - end } : { begin: aside, left: 0 };
  }

  /** Draws the head, and gives empty tables with the same columns. */
  tables(): { fixed: HTMLTableElement; scrolling: HTMLTableElement } {
    // Forgets the elements drawn before, or each new width would still be written to tables that
    // are no longer shown.
    this.drawn.clear();
    this.drawnTables = [];
    const [brief, detail] = [this.table(true), this.table(false)];
    for (const [table, isFixed] of [
      [brief, true],
      [detail, false],
    ] as const) {
      const line = table.createTHead().insertRow();
      for (const id of this.ids(isFixed)) line.append(this.cell(id));
    }
    const outer = document.createElement('div');
    outer.className = 'detailOuter';
    outer.append(detail);
    this.element.replaceChildren(brief, outer, this.control);
    // Made by the same method as the head's tables, which enters their columns under the same ids.
    const [fixed, scrolling] = [this.table(true), this.table(false)];
    for (const table of [fixed, scrolling]) table.createTBody();
    return { fixed, scrolling };
  }

  mark(key: SortKey | undefined, isRising: boolean): void {
    for (const cell of this.element.querySelectorAll('th')) {
      // Data attributes are text, so a numeric key has to be compared as text too.
      const isIt = key !== undefined && cell.dataset['sortkey'] === String(key);
      cell.classList.toggle('asc', isIt && isRising);
      cell.classList.toggle('desc', isIt && !isRising);
      cell.ariaSort = isIt ? (isRising ? 'ascending' : 'descending') : null;
    }
  }

  /** Whether there is more on either side. */
  setEnds(hasLeft: boolean, hasRight: boolean): void {
    this.control.hidden = !hasLeft && !hasRight;
    this.control.firstElementChild?.classList.toggle('end', !hasLeft);
    this.control.lastElementChild?.classList.toggle('end', !hasRight);
  }

  private ids(isFixed: boolean): readonly string[] {
    const { fixedCount, showIdx } = this.options;
    const ids = this.columns.map(({ id }) => id);
    // With two fixed columns and row numbers shown, the fixed part is id and the first two
    // columns, and the scrolling part begins at the third.
    return isFixed ? [...(showIdx ? [INDEX] : []), ...ids.slice(0, fixedCount)] : ids.slice(fixedCount);
  }

  private width(id: string): number {
    // A dragged width comes first, 0 included; then the usual one of this id, then 80.
    return this.widthOf.get(id) ?? usual[id] ?? USUAL;
  }

  private table(isFixed: boolean): HTMLTableElement {
    const table = document.createElement('table');
    table.className = isFixed ? 'brief' : 'detail';
    const group = table.appendChild(document.createElement('colgroup'));
    for (const id of this.ids(isFixed)) {
      const column = group.appendChild(document.createElement('col'));
      this.drawn.set(id, [...(this.drawn.get(id) ?? []), column]);
    }
    this.drawnTables.push(table);
    // Sets every table drawn so far, not just this one; the sums come from the ids and don't
    // depend on how many tables there are yet.
    this.setWidths();
    return table;
  }

  private setWidths(): void {
    for (const [id, columns] of this.drawn) for (const column of columns) column.style.width = `${this.width(id)}px`;
    const { fixed, scrolling } = this.widths;
    for (const table of this.drawnTables) table.style.width = `${table.className === 'brief' ? fixed : scrolling}px`;
  }

  private sortKeyOf({ id, sort }: QuoteHead): SortKey | undefined {
    const { sortable } = this.options;
    if (Array.isArray(sortable)) return sortable.includes(id) ? id : undefined;
    return sortable ? sort : undefined;
  }

  private cell(id: string): HTMLElement {
    const cell = document.createElement('th');
    const column = this.columns.find((one) => one.id === id);
    cell.className = id;
    cell.append(column?.label ?? LangUtil.Lang('Idx'));
    // The column of row numbers has no head of its own, and so gets no sorting, moving or handle.
    if (!column) return cell;
    cell.dataset['colName'] = id;
    const key = this.sortKeyOf(column);
    // Takes the place of sorting: such a name column never gets a sort key on its cell, and a
    // click reloads.
    const isReload = id === 'name' && this.options.reloadZxg;
    if (isReload) {
      cell.classList.add('reloadzxg');
      cell.title = '恢复自选顺序';
    } else if (key !== undefined) {
      cell.classList.add('sortable');
      cell.dataset['sortkey'] = String(key);
    }
    cell.addEventListener('click', () => {
      // who moves a column doesn't sort by it
      if (this.hasDragged) return;
      if (isReload) this.options.reload();
      else if (key !== undefined) this.options.sort(key);
    });
    // The columns that stay in place can't be picked up. The index is taken when the cell is
    // built, which holds as long as a move leads to a new drawing.
    const isMovable = this.options.mvcolumns && this.columns.indexOf(column) >= this.options.fixedCount;
    cell.addEventListener('mousedown', (event) => {
      // A drag may end without a click on this cell; each new press therefore starts afresh.
      this.hasDragged = false;
      if (isMovable) this.move(event, column, cell);
    });
    if (this.options.resizecolumns) cell.append(this.handle(column));
    return cell;
  }

  private handle({ id }: QuoteHead): HTMLElement {
    const handle = document.createElement('i');
    handle.addEventListener('mousedown', (event) => {
      // Otherwise the press would reach the head cell, which would reset the flag and perhaps
      // begin to move the column.
      event.stopPropagation();
      const start = this.width(id);
      this.hasDragged = true;
      dragWidth(event, {
        move: (distance) => {
          // The distance counts from the press, so it is added to the width at that time and not
          // to the last one. Dragging far to the left stops at 0.
          this.widthOf.set(id, Math.max(0, start + distance));
          this.setWidths();
        },
        end: () => {
          this.options.resized();
          // The click comes right after the button is let go; the flag has to last until it has
          // been handled.
          setTimeout(() => (this.hasDragged = false));
        },
      });
    });
    return handle;
  }

  private move(event: MouseEvent, column: QuoteHead, cell: HTMLElement): void {
    dragColumn(event, {
      ...{ cell, list: this.element.parentElement! },
      begins: () => (this.hasDragged = true),
      ends: (target) => {
        const others = this.columns.filter((one) => one !== column);
        const to = this.columns.findIndex(({ id }) => id === target);
        // An unknown id, or the column's own place, leaves everything as it is.
        if (to < 0 || this.columns[to] === column) return;
        // The index is that of the full list. From a, b, c, d, moving b onto d gives a, c, d, b,
        // and moving d onto b gives a, d, b, c: it lands behind a target on its right and before
        // one on its left. A new array is made, so the given one stays untouched.
        this.columns = others.toSpliced(to, 0, column);
        this.options.moved(this.columns);
      },
    });
  }
}
