/*
 * Prepares a list's rows for export, either each through its view or gathered into groups first.
 * Grouping reads every part before it returns anything, since a later part may add to an earlier
 * group, so all rows are held at once.
 */
import { add } from '../../core/common/decimal';
import { numberOf, type TradeRow } from '../../core/common/trade/row';
import type { ExportFileSpec, ExportRows } from '../../exports/common/export-file';
import type { ListDescription } from './list';
import { viewOf } from './list-look';

/** Rows of a list as its files have them. */
export function fileRowsOf(
  list: ListDescription,
  shown: ListDescription['columns'],
  rows: () => ExportRows,
): Pick<ExportFileSpec, 'columns' | 'getData' | 'viewOf'> {
  const written = shown.filter(({ isDrawn }) => !isDrawn);
  const view = viewOf(list);
  // Asked for columns and for a row separately, with an empty list in place of the other.
  const more = list.exportMore;
  return {
    columns: more?.(written, [])[0] ?? written,
    ...(list.areGroupsExported
      ? { getData: () => withGroups(list, rows()) }
      : { getData: rows, viewOf: (row) => more?.([], [view(row)])[1][0] ?? view(row) }),
  };
}

/** The rows of a list as people see them, with those of their groups before them. */
export async function withGroups(list: ListDescription, rows: ExportRows): Promise<TradeRow[]> {
  const groups = new Map<string, TradeRow[]>();
  for await (const part of rows) {
    for (const row of [part].flat()) {
      const id = list.group?.(row).id ?? '';
      const members = groups.get(id);
      if (members) members.push(row);
      else groups.set(id, [row]);
    }
  }
  const measures = Object.entries(list.sums ?? {});
  const view = viewOf(list);
  // A Map keeps the order of insertion, so groups stand in the order of their first rows. Sums are
  // taken from the rows as they came, not their views, and what gives no number counts as 0.
  return [...groups.values()].flatMap((members) => {
    const sums = measures.map(([name, of]) => [name, add(0, ...members.map((row) => numberOf(of(row)) || 0))]);
    return [list.groupValues?.(members, Object.fromEntries(sums)) ?? {}, ...members.map(view)];
  });
}
