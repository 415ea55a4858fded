import type { ListDescription, RowTest } from '@ob/trade';

/** The same list, of some of its rows alone. */
export const narrowed = <Key extends string>(
  list: ListDescription<Key>,
  name: string,
  isMeant: RowTest,
): ListDescription<Key> => ({ ...list, name, accepts: (row) => isMeant(row) && (list.accepts?.(row) ?? true) });
