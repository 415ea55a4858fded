/*
 * Gathers exported rows into the groups of a list and puts a summary row before the members of
 * each. Nothing is returned until all rows are read, since members of a group may arrive in
 * different parts.
 */
import { add } from '../../core/common/decimal';
import { numberOf, type TradeRow } from '../../core/common/trade/row';
import type { ExportRows } from '../../exports/common/export-file';
import type { ListDescription } from './list';
import { viewOf } from './list-look';

/** The rows of a list as people see them, with those of their groups before them. */
export async function withGroups(list: ListDescription, rows: ExportRows): Promise<TradeRow[]> {
  // Groups come in the order of their first rows; a list without grouping puts everything under
  // ''.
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
  return [...groups.values()].flatMap((members) => {
    const sums = measures.map(([name, of]) => [name, add(0, ...members.map((row) => numberOf(of(row)) || 0))]);
    return [list.groupValues?.(members, Object.fromEntries(sums)) ?? {}, ...members.map(view)];
  });
}
