import { isNumberType } from './format-value';
import type { GridStore } from './grid-store';
import type { Entry } from './row-tree';
import { DataType, type GridColumn, type GridRow } from './types';

/** What the first cell of a row says about its group. */
export type ExpandMark = 'collapsed' | 'expanded' | 'middle' | 'last' | 'flat';

/** Of each cell before the columns. */
export const LEAD_WIDTH = 30;

/** How rows look, apart from their values. */
export class GridLook {
  /** Columns whose cells stand on the right, as far as a row has shown it. */
  private readonly right = new Map<GridColumn, boolean>();

  constructor(private readonly grid: GridStore) {}

  /** A first cell for the marks of groups. */
  get hasExpandCell(): boolean {
    return this.grid.index.groups.size > 0 || (this.grid.props.isShowExpandTd ?? false);
  }

  /** The room of the cells before the columns. */
  get leadWidth(): number {
    return (this.grid.props.checkable ? LEAD_WIDTH : 0) + (this.hasExpandCell ? LEAD_WIDTH : 0);
  }

  /** A row looks different in another place. */
  get isPositional(): boolean {
    const { config, headers } = this.grid;
    return (
      (config.dataForRow?.length ?? 0) > 1 ||
      headers.some((column) => this.grid.columns.typeOf(column) === DataType.sno)
    );
  }

  rowClass(entry: Entry, view: GridRow): string {
    const { config, index } = this.grid;
    try {
      return config.cssClassForRow?.({ row: view }, this.grid) ?? '';
    } catch (error) {
      index.faults.judge(entry, '样式', error);
      return '';
    }
  }

  /** The class words of a cell. */
  cellClass(column: GridColumn, view: GridRow, entry: Entry): string {
    const { config, index } = this.grid;
    const value = view[column.title];
    if (column.isProgress && typeof value === 'number') return `${this.fieldClass(column)} ${barClass(value)}`;
    const cell = { label: column.title, row: view, cell: { currentRaw: entry.data[column.title] } };
    let words: string | undefined;
    try {
      words = config.cssClassForCell?.(cell, this.grid);
    } catch (error) {
      index.faults.judge(entry, '样式', error);
    }
    words ??= this.standardClass(column);
    if (!this.right.has(column)) {
      const isRight = /\b(data|text-right)\b/.test(words) && !column.isProgress;
      this.right.set(column, isRight);
    }
    return `${this.fieldClass(column)} ${words}`;
  }

  /** Lets styles address a column. */
  fieldClass({ title }: GridColumn): string {
    return this.grid.config.keyDict?.[title] ?? title;
  }

  /** A header stands where its cells stand. */
  isRight(column: GridColumn): boolean {
    return this.right.get(column) ?? (!column.isProgress && isNumberType(this.grid.columns.typeOf(column)));
  }

  expandMark(entry: Entry): ExpandMark {
    if (entry.isGroup) return this.grid.isCollapse(entry.id) ? 'collapsed' : 'expanded';
    if (!entry.parent) return 'flat';
    return entry.parent.members!.slots.at(-1) === entry.slot ? 'last' : 'middle';
  }

  private standardClass(column: GridColumn): string {
    return isNumberType(this.grid.columns.typeOf(column)) ? 'data' : 'text-left';
  }
}

/** A bar, which is green when it is full. */
const barClass = (percent: number) => `process${percent >= 100 ? ' done' : ''} data`;
