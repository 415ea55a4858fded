import type { Disposable } from '../../../core/common/lifecycle';

export type GridRow = Record<string, unknown>;

/** The namespace of all grid settings. */
export const ComponentID = 'PBTable';
/** The field that holds a row's unique key. */
export const defaultPrimaryID = 'kid';
/** The field that rows are grouped by unless the grid says otherwise. */
export const defaultGroupID = 'projectid';
/** Rows that exist on the screen only, until they are saved. */
export const TEMPORARY_ROW = '__temp__';

/** What a column holds: it decides how values are written and how they compare. */
export const DataType = {
  sno: 'sno',
  number: 'number',
  time: 'time',
  price: 'price',
  money: 'money',
  string: 'string',
  customPrice: 'customPrice',
  nullableNumber: 'nullableNumber',
  date: 'date',
  qty: 'qty',
  moneyFormat: 'moneyFormat',
  customPriceForSimpleOrderPrice: 'customPriceForSimpleOrderPrice',
} as const;
export type DataType = keyof typeof DataType;

export interface ColumnStyle {
  width?: number;
  minWidth?: number;
  maxWidth?: number;
}
export type ColumnStyles = Record<string, ColumnStyle>;

export interface GridColumn extends ColumnStyle {
  /** The field that the column shows; unique within a grid. */
  title: string;
  label: string;
  dataType?: DataType;
  /** The number of decimals, or for custom prices what gives a row's. */
  dataTypeParam?: number | ((row: GridRow) => number);
  /** Of a price that may have more: 99.73 stands below 99.718 as 99.730. */
  leastDecimals?: (row: GridRow) => number | undefined;
  hide?: boolean;
  /** Whether the column belongs to the compact header. */
  brief?: boolean;
  /** False keeps the header from sorting by this column. */
  sortable?: boolean;
  /** Sorts by this field instead. */
  sortMapping?: string;
  /** The column that names the groups. */
  group?: boolean;
  /** Whether groups begin open; they do when nothing says otherwise. */
  isAllExpand?: boolean | 0 | 1;
  /** A column that only keeps room. */
  isEmptyColumn?: boolean;
  /** The number is a percentage, and drawn as a bar too where the cell's class is "process". */
  isProgress?: boolean;
  /** It has no value, only a drawing: files leave it out. */
  isDrawn?: boolean;
  tooltipProps?: { title?: string; placement?: string };
  /** Flags that a screen reads for itself. */
  [flag: string]: unknown;
}

export interface SortEntry {
  sortKey: string;
  asc: boolean;
  /** The order within groups, when it differs. */
  leafSortKey?: string;
  leaftAsc?: boolean;
  type?: DataType;
}

export interface GroupOfRow {
  id: string;
  group: boolean;
}

/** The filter bar as a grid sees it. */
export interface GridSearch {
  onFilter?: (row: GridRow) => boolean;
  /** When the chosen values last changed. */
  lastUpdateTime?: number;
  /** Tells that it filters differently now, and is told when the grid gets another set of rows. */
  event?: { on(name: 'update', listener: () => void): Disposable; emit?(name: 'update', value: undefined): void };
}

/** The page's animation frames, or a test's. */
export interface Frames {
  next(run: () => void): Disposable;
}
