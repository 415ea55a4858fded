import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import type { GridColumn } from '../../ui/common/grid/types';

export const [brief, sortable, hide, group, isAllExpand] = [true, true, true, true, true] as const;

export const terminalTimeTip = '终端收到用户发起委托，系统后台委托处理完成的时间';
export const counterTimeTip = '柜台接收终端的委托请求，委托处理完成的时间';

type Columns = readonly Readonly<GridColumn>[];

/** A grid numbers the rows where a `sno` is missing. A record that has no number must not get its row's. */
const withoutPlaces = ({ dataType, ...column }: GridColumn): GridColumn =>
  dataType === undefined || dataType === 'sno' ? column : { ...column, dataType };

/** Columns that many pages share. Nobody changes them: a page takes what it needs with `columnsOf`. */
export function columnTable(columns: Columns): Columns {
  return Object.freeze(
    columns.map((column) => Object.freeze({ ...withoutPlaces(column), sortable: column.sortable ?? false })),
  );
}

/** The named fields of shared tables in the order of the names, as columns of the caller's own. */
export function columnsOf(
  tables: readonly Columns[],
  fields: readonly (string | (Partial<GridColumn> & { title: string }))[],
): GridColumn[] {
  return fields.map((wanted) => {
    const own = typeof wanted === 'string' ? { title: wanted } : wanted;
    const shared = tables.flat().find(({ title }) => title === own.title);
    return withoutPlaces({ label: own.title, ...shared, ...own });
  });
}

/** Told by many fields of a row together: nothing that is stored has their order. */
const unordered = new Set<string>([
  ...[F.FN_EX_PRICETYPE_S, F.FN_EX_ALGOSTATUS_S, F.FN_EX_FLOWPOINT_S, F.FN_EX_CURRENT_PROCESSOR],
]);

/** The same for lists that sort by every column which has an order, and group as they themselves say. */
export function sortableColumnsOf(...wanted: Parameters<typeof columnsOf>): GridColumn[] {
  return columnsOf(...wanted).map(({ group: _ofQueries, isAllExpand: __, ...column }) => ({
    ...column,
    sortable: !column.isDrawn && !unordered.has(column.title),
  }));
}

/** Columns that a page shows only now and then. */
export type PageColumn = GridColumn & { isHide?(): boolean };

/** With the counterparties' numbers switched off, so many columns go, from the first hidden one on. */
const COUNTERPARTY_COLUMNS = 3;

/**
 * The columns of a page as they are now. Pages of repos have some that a switch of the firm shows or takes away: without
 * `hasCounterparties` the page has none of them.
 */
export function pageColumns(columns: readonly PageColumn[], hasCounterparties?: boolean): GridColumn[] {
  const shown = columns.filter(({ isHide }) => !isHide?.());
  if (hasCounterparties) return shown.map(({ hide: _, ...column }) => column);
  const first = hasCounterparties === undefined ? -1 : shown.findIndex(({ hide }) => hide);
  return first < 0 ? shown : shown.toSpliced(first, COUNTERPARTY_COLUMNS);
}
