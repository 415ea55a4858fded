// The live grid. A page also loads grid.css.
import { numberCompare } from '../../common/grid/compare';
import { GridEdit } from '../../common/grid/edit';
import { formatWithDatatype } from '../../common/grid/format-value';
import { GridData } from '../../common/grid/row-store';
import { GridSelected } from '../../common/grid/selected';
import { GridTable } from '../../common/grid/table';
import { DataType } from '../../common/grid/types';

export { ColumnSettings } from '../../common/grid/column-settings';
export { compareBy, compareByNumber, type RowCompare } from '../../common/grid/compare';
export { NamedEvents } from '../../common/grid/events';
export type { GridDescriptor, GridProps, GroupData, RowRecord, SharedConfig } from '../../common/grid/grid-config';
export type { GridStore } from '../../common/grid/grid-store';
export type { SortRule } from '../../common/grid/row-index';
export type { Measures, Sums } from '../../common/grid/row-tally';
export type { SortState } from '../../common/grid/selected';
export {
  ComponentID,
  defaultGroupID,
  defaultPrimaryID,
  type GridColumn,
  type GridRow,
  type GridSearch,
  type SortEntry,
} from '../../common/grid/types';
export { ColumnDialog, type ColumnDialogProps } from './column-dialog';
export { GridEditCell, GridEditDownSelect, GridEditTextInput } from './edit-cells';
export { renderAsyncState, TableEmptyState } from './empty-state';
export { extendConfig, type GridClass } from './extend-config';
export { FastTable as fastTable, type FastTableConfig, type FastTableProps, type FastTableStore } from './fast-table';
export { focusRows, openSetting, type Panel, store } from './panel-grids';
export { isOnMovedRow, isTickUnseen } from './row-view';
export { Scrollbar } from './scrollbar';
export { TreeGrid, type TreeGridProps } from './tree-grid';
export { type LayerPress, useKeyboardLayer } from './use-keyboard-layer';
export { useScrollbars } from './use-scrollbars';
/**
 * These are imported above and exported here, instead of being passed on with "export from",
 * because Types and utils below need them as values and that form brings no name into this
 * module's scope.
 */
export { DataType, formatWithDatatype, GridData, GridEdit, GridSelected, numberCompare };

/**
 * The same classes once more under a nested path, not copies: Types.Grid.Data is GridData itself,
 * so instanceof agrees whichever name a page uses. GridTable has no export of its own here and is
 * reached only as Types.Grid.Table. The const assertion makes the members readonly to the compiler
 * but freezes nothing at run time.
 */
export const Types = {
  Grid: { Data: GridData, DataType, Edit: GridEdit, Selected: GridSelected, Table: GridTable },
} as const;

/**
 * Holds the same two functions that are exported by name, so both ways of calling them run the
 * same code.
 */
export const utils = { formatWithDatatype, numberCompare } as const;
