/*
 * Turns sort settings into something a grid can order rows by: first the settings with their gaps
 * filled, then a pair of comparisons per entry, one for the groups and one for the rows within
 * them. The pairs keep the entries' order.
 */
import { compareBy } from './compare';
import type { GridProps, SharedConfig } from './grid-config';
import type { SortRule } from './row-index';
import type { SortState } from './selected';
import type { GridColumn, SortEntry } from './types';

/** The order that a grid starts with. */
export function firstSort(sort: SortEntry | readonly SortEntry[] | undefined): SortState[] {
  const entries: readonly SortEntry[] = sort === undefined ? [] : [sort].flat();
  // Entries without a key are dropped. `{ sortKey: 'qty', asc: false }` orders the leaves by qty
  // descending too.
  return entries
    .filter((entry) => entry?.sortKey)
    .map(({ sortKey, asc, leafSortKey, leaftAsc, type }) => ({
      sortKey,
      asc,
      leafSortKey: leafSortKey ?? sortKey,
      leaftAsc: leaftAsc ?? asc,
      type,
    }));
}

/** The comparisons that a sort stands for: the trade's own, else the column type's, and then the panel's say. */
export function sortRules(
  sortMap: readonly SortState[],
  columns: ReadonlyMap<string, GridColumn>,
  { sortHandler, getDataType }: SharedConfig,
  onSortClick: GridProps['onSortClick'],
): SortRule[] {
  const fieldOf = (key: string) => columns.get(key)?.sortMapping || key;
  return sortMap.map((sortProps, index) => {
    const { asc, leaftAsc } = sortProps;
    const level = fieldOf(sortProps.sortKey);
    const leaf = fieldOf(sortProps.leafSortKey);
    const own = sortHandler?.({ levelLabel: level, levelAsc: asc, leafLabel: leaf, leaftAsc });
    // Looked up by the column's key, not by its mapped field. A type in the sort entry itself
    // holds for both levels.
    const typeOf = (key: string) => sortProps.type ?? columns.get(key)?.dataType ?? getDataType?.(key);
    const rule = {
      levelSortFunc: own?.levelSortFunc ?? compareBy(level, asc, typeOf(sortProps.sortKey)),
      leafSortFunc: own?.leafSortFunc ?? compareBy(leaf, leaftAsc, typeOf(sortProps.leafSortKey)),
    };
    // A returned rule replaces the whole pair; nothing returned keeps it.
    return onSortClick?.({ ...rule, sortProps, sortMap, index }) ?? rule;
  });
}
