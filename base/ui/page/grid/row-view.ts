import { Reaction } from 'mobx';
import type { ReactNode } from 'react';
import type { SeenColumn } from '../../common/grid/column-view';
import type { RowRecord } from '../../common/grid/grid-config';
import { LEAD_WIDTH as LEAD } from '../../common/grid/grid-look';
import type { GridStore } from '../../common/grid/grid-store';
import type { Entry } from '../../common/grid/row-tree';
import type { GridColumn, GridRow } from '../../common/grid/types';
import { element } from './dom';
import { drawExpandCell } from './expand-cell';
import type { ReactCells } from './react-cells';

interface Cell {
  host: HTMLElement;
  text: Text;
  seen?: SeenColumn;
}

const isSame = (one: SeenColumn | undefined, other: SeenColumn) =>
  one?.left === other.left && one.width === other.width && one.isCovered === other.isCovered;

/** What is covered keeps the focus and what was typed. */
export function showColumn({ style }: HTMLElement, { left, width, isCovered }: SeenColumn): void {
  style.left = `${left}px`;
  style.width = `${width}px`;
  style.clipPath = isCovered ? 'inset(50%)' : '';
}

const placed = new WeakMap<Element, number>();
/** Nobody notices that rows have moved, and stops his finger, faster than this. */
const NOTICING = 500;

interface Press {
  readonly currentTarget: EventTarget | null;
  readonly timeStamp: number;
}

/** Double clicks, for which the first of both counts. */
const doubtful = new WeakSet<Press>();
export const doubt = (doubleClick: Press) => void doubtful.add(doubleClick);

/**
 * The row below a double click, or with this button, has come to its place a moment before the press, which may have been
 * meant for another one.
 */
export function isOnMovedRow(press: Press): boolean {
  const { currentTarget, timeStamp } = press;
  const at =
    currentTarget instanceof Element ? placed.get(currentTarget.closest('.GridRow') ?? currentTarget) : undefined;
  return doubtful.has(press) || (at !== undefined && timeStamp - at < NOTICING);
}

let ticked: { readonly row: Element; readonly at: number } | undefined;
/** A click has ticked, or unticked, a row that had just come there. */
export const noteTick = (row: Element): void => {
  ticked = { row, at: performance.now() };
};
/** That was in this part of the page, and so lately that nobody has seen yet which row it is. */
export const isTickUnseen = (part: Element | null): boolean =>
  ticked !== undefined && performance.now() - ticked.at < NOTICING && part?.contains(ticked.row) === true;

/**
 * One row on screen. Its elements are used again for other rows, and only what differs is written. What the row's
 * functions read of observable state is followed: a change draws the row again.
 */
export class RowView {
  readonly host = element('GridRow');
  entry: Entry | undefined;
  position = -1;
  /** The display values. */
  view: GridRow = {};
  private version = -1;
  private isStale = true;
  private top = -1;
  private rowClass = '';
  private marks = '';
  private cells: Cell[] = [];
  private check: HTMLElement | undefined;
  private expand: HTMLElement | undefined;
  private fault: HTMLElement | undefined;
  private readonly reaction: Reaction;

  constructor(
    private readonly store: GridStore,
    private readonly reactCells: ReactCells,
  ) {
    this.host.role = 'row';
    this.reaction = new Reaction('Grid.row', () => {
      this.refresh();
      store.draw();
    });
    this.build();
  }

  get record(): RowRecord | undefined {
    const { entry, position, view } = this;
    return entry && { id: entry.id, index: position, raw: entry.data, view };
  }

  /** Everything is to be worked out anew. */
  refresh(): void {
    this.isStale = true;
    if (this.entry) this.entry.shownRow = undefined;
  }

  /** Makes the cells of the columns that there are now. */
  build(): void {
    const { columns, props, look } = this.store;
    this.forgetReact();
    this.check = props.checkable ? element('GridCell check_box', element('label-ui')) : undefined;
    this.expand = look.hasExpandCell ? element('GridCell expandtd') : undefined;
    this.cells = columns.placed.map(() => {
      const text = document.createTextNode('');
      const host = element('GridCell', text);
      host.role = 'gridcell';
      return { host, text };
    });
    const lead = [this.check, this.expand].filter((cell) => cell !== undefined);
    this.host.replaceChildren(...lead, ...this.cells.map(({ host }) => host));
    this.marks = '';
    this.isStale = true;
    this.layout();
  }

  /** Columns have another place, or the grid was scrolled sideways. */
  layout(): void {
    const { columns, table } = this.store;
    let left = table.hscroll;
    for (const cell of [this.check, this.expand]) {
      if (!cell) continue;
      cell.style.left = `${left}px`;
      left += LEAD;
    }
    for (const [index, seen] of columns.seen.entries()) {
      const cell = this.cells[index]!;
      if (!isSame(cell.seen, seen)) showColumn(cell.host, seen);
      cell.seen = seen;
    }
  }

  show(entry: Entry, position: number, top: number, isPositional: boolean): void {
    if (top !== this.top || entry.id !== this.entry?.id) placed.set(this.host, performance.now());
    if (top !== this.top) this.host.style.transform = `translateY(${top}px)`;
    this.top = top;
    const isMoved = isPositional && position !== this.position;
    this.position = position;
    if (this.isStale || isMoved || entry !== this.entry || entry.version !== this.version) {
      this.entry = entry;
      this.isStale = false;
      this.reaction.track(() => this.draw(entry, position));
      // how the drawing went counts as a change too
      this.version = entry.version;
    }
    this.mark(entry);
  }

  hide(): void {
    this.entry = undefined;
    this.isStale = true;
    this.forgetReact();
    this.host.remove();
  }

  dispose(): void {
    this.hide();
    this.reaction.dispose();
  }

  private forgetReact(): void {
    for (const { host } of this.cells) this.reactCells.delete(host);
  }

  private draw(entry: Entry, position: number): void {
    const { store } = this;
    store.index.faults.judge(entry, '样式');
    this.view = store.viewOf(entry, position);
    this.rowClass = store.look.rowClass(entry, this.view);
    for (const [index, { column }] of store.columns.placed.entries()) {
      const { host, text } = this.cells[index]!;
      const className = `GridCell ${store.look.cellClass(column, this.view, entry)}`;
      if (host.className !== className) host.className = className;
      const value = this.view[column.title];
      const isNode = typeof value === 'object' && value !== null;
      if (isNode) this.reactCells.set(host, `${entry.id} ${column.title}`, value as ReactNode);
      else this.reactCells.delete(host);
      const isProgress = column.isProgress && typeof value === 'number';
      if (isProgress) host.style.setProperty('--part', String(value));
      const shown = isNode ? '' : isProgress ? `${value}%` : this.textOf(column, value);
      if (text.data !== shown) text.data = shown;
    }
    this.showFault(entry.fault);
  }

  private textOf(column: GridColumn, value: unknown): string {
    try {
      return this.store.textOf(column, value, this.view, this.position);
    } catch (error) {
      this.store.index.faults.judge(this.entry!, '样式', error);
      return String(value);
    }
  }

  private showFault(fault: string): void {
    if (fault) {
      this.fault ??= element('row-fault');
      this.fault.textContent = this.fault.title = fault;
      this.host.append(this.fault);
    } else this.fault?.remove();
  }

  /** What changes without the row: focus, tick, and whether its group is open. */
  private mark(entry: Entry): void {
    const { selected, checks, look } = this.store;
    const isFocused = selected.focus === entry.id;
    const isTicked = this.check !== undefined && checks.get(entry.id);
    const isPart = this.check !== undefined && checks.isPart(entry.id);
    const isDisabled = this.check !== undefined && checks.isDisabled(entry.id);
    const expand = this.expand && look.expandMark(entry);
    let names = 'GridRow';
    if (entry.isGroup) names += ' isGroup';
    if (isFocused) names += ' selected';
    else if (selected.hover === entry.id) names += ' hovered';
    if (isTicked) names += ' checked';
    if (isDisabled) names += ' disabled';
    if (entry.fault) names += ' has-error';
    if (this.rowClass) names += ` ${this.rowClass}`;
    const marks = `${names}|${isPart}|${expand}`;
    if (marks === this.marks) return;
    this.marks = marks;
    this.host.className = names;
    this.host.ariaSelected = String(isFocused);
    if (this.check) {
      this.check.firstElementChild!.className =
        `label-ui ${isPart ? 'checked-part' : isTicked ? 'checked' : 'uncheck'}`;
    }
    if (this.expand && expand) drawExpandCell(this.expand, expand);
  }
}
