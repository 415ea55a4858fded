import type { ColumnSettings } from './column-settings';
import type { RowCompare } from './compare';
import type { GridEdit } from './edit';
import type { GridStore } from './grid-store';
import type { SortRule } from './row-index';
import type { GridData } from './row-store';
import type { Measures, Sums } from './row-tally';
import type { GridSelected, SortState } from './selected';
import type { ColumnStyles, DataType, GridColumn, GridRow, GridSearch, GroupOfRow, SortEntry } from './types';

/** How the grids of one kind look: every member is optional. The grid comes last, for what its owner `reflect`s. */
export interface GridDescriptor {
  /** The display values of a row, as a new object. A value may be a text, a number or something that React draws. */
  dataForRow?(row: GridRow, index: number, grid: GridStore): GridRow;
  dataForGroup?(group: GroupData, key: string, grid: GridStore): GridRow;
  /** Class words of a cell, for its colour and alignment. */
  cssClassForCell?(cell: { label: string; row: GridRow; cell: { currentRaw: unknown } }, grid: GridStore): string;
  /**
   * What is added up, by name: the number that a row brings in. The grid keeps the sums of its groups (`group.sums`) and
   * of all its rows (`store.sums`) by what changed; adding up `childs` takes as long as there are rows.
   */
  sums?: Measures;
  cssClassForRow?(row: { row: GridRow }, grid: GridStore): string;
  initColsStyles?(grid: GridStore): ColumnStyles;
  /** For columns that don't name their type. */
  getDataType?(field: string): DataType | undefined;
  /** Rows whose box can't be ticked. */
  isDisabledCheck?(row: GridRow, key: string): boolean;
  /** Shows stored values as they are. */
  useRaw?: boolean;
}

/** What all grids of a plugin have in common. */
export interface SharedConfig extends GridDescriptor {
  /** From a field to the class word of its cells. */
  keyDict?: Readonly<Record<string, string>>;
  /** Orders that the column types don't know. What it leaves out is sorted by type. */
  sortHandler?(fields: {
    levelLabel: string;
    levelAsc: boolean;
    leafLabel: string;
    leaftAsc: boolean;
  }): { levelSortFunc?: RowCompare; leafSortFunc?: RowCompare } | undefined;
}

/** What a group's row is made from. */
export interface GroupData extends GridRow {
  /** All members that the filter lets through are ticked. */
  readonly selected: boolean;
  readonly level: 0;
  /** The members' rows in order, under both names. */
  readonly childs: GridRow[];
  readonly children: GridRow[];
  /** Of all members, by the names that the grid's `sums` have. */
  readonly sums: Sums;
}

export interface RowRecord {
  id: string;
  index: number;
  /** The stored row; a group's has `children`. */
  raw: GridRow;
  /** The display values. */
  view: GridRow;
}

/** The part of a mouse event that a grid itself looks at. */
export interface Press {
  readonly defaultPrevented: boolean;
  preventDefault(): void;
}

export interface GridProps {
  /** The grid's identity: its settings, selection, sort and scroll position are kept under this name. */
  name?: string;
  headers: readonly GridColumn[];
  data?: GridData | readonly GridRow[] | Readonly<Record<string, GridRow>>;
  /** No groups. */
  flatten?: boolean;
  /** Plain rows replace the earlier ones, unless the mode is "increment". */
  mode?: 'full' | 'increment';
  group?(row: GridRow): GroupOfRow;
  /** Groups begin closed. */
  autoCollapse?: boolean;
  sort?: SortEntry | readonly SortEntry[];
  isUseKidSort?: boolean;
  search?: GridSearch;
  edit?: GridEdit;
  map?: { group?: Map<string, boolean>; selected?: GridSelected };
  autoChecked?: boolean;
  checkable?: boolean;
  /** Keeps the cell for the marks of groups while there are none. */
  isShowExpandTd?: boolean;
  isShowScrollHorizontal?: boolean;
  /** A click selects the cell's text, and may copy it. */
  autoSelectTdText?: boolean;
  autoSelectToClipboard?: boolean;
  /** One row always has the focus: the first, and when it goes the one that takes its place. */
  hasCurrent?: boolean;
  /** Changes nothing: every row can have the focus. */
  selectable?: boolean;
  sortable?: boolean;
  /** Moves the focus to this row when it changes. */
  selectKid?: string;
  /** Values and callbacks that cells reach by name. */
  reflection?: object;
  exportGroup?: boolean;
  settingsStore?: ColumnSettings;
  /** Milliseconds between a change of an observable list and its reload. */
  debounce?: number;
  enableDbclickOnParent?: boolean;
  enableClickOnParentToggleExpand?: boolean;

  onClick?(view: GridRow, raw: GridRow, event: Press, row: RowRecord): void;
  onDblClick?(view: GridRow, raw: GridRow, event: Press, row: RowRecord): void;
  onContextMenu?(view: GridRow, raw: GridRow, event: Press, row: RowRecord): void;
  onHover?(view: GridRow, raw: GridRow, event: Press, row: RowRecord): void;
  onSelect?(position: number, row: GridRow): void;
  onKeyDelete?(row: RowRecord): void;
  /**
   * Enter or Escape ended the editing of a row. What was typed is in `edit.value` when it is kept; it is the owner's to
   * store.
   */
  onEditEnd?(row: RowRecord, isKept: boolean): void;
  onToggleCheck?(row: RowRecord, state: boolean): void;
  onToggleCheckAll?(state: boolean): void;
  /** May replace the comparisons of a sort entry. */
  onSortClick?(sort: SortRule & { sortProps: SortState; sortMap: readonly SortState[]; index: number }): SortRule;
  /** The user sorted by a header. */
  onTableSort?(sortMap: readonly SortState[]): void;
  onScrollTo?(bar: 'vert-scroll' | 'hori-scroll'): void;
  /** The user is at the end of the rows, or wants to go on from there, by wheel or by keys. */
  onScrollToBottom?(): void;
  getAfterFilterIndex?(keys: readonly string[]): void;
}
