import { PBDicts as F, orderedAt, type TradeRow, textOf } from '@ob/trade';

// Which orders a cancel key is for. What the trader has locked stays.

export interface OpenOrders {
  /** In the order in which they are shown. */
  readonly rows: readonly TradeRow[];
  /** The one with the focus. */
  readonly selected: string | null;
  isLocked(kid: string): boolean;
}

/** As the list on the screen has them; those that it doesn't show, the latest first. */
export function inOrder(rows: readonly TradeRow[], shown: readonly string[]): readonly TradeRow[] {
  const places = new Map(shown.map((kid, place) => [kid, place]));
  const placeOf = (row: TradeRow) => places.get(textOf(row[F.FN_KID])) ?? -1;
  return rows.toSorted((one, other) => placeOf(one) - placeOf(other) || orderedAt(other) - orderedAt(one));
}

const instrOf = (row: TradeRow) => textOf(row[F.FN_INSTRKID]) || textOf(row[F.FN_KID]);

/** One: the selected order, or else the first. With `byBatch` all others that went out with it come along. */
export function chooseCancels(
  { rows, selected, isLocked }: OpenOrders,
  mode: 'one' | 'all',
  byBatch: boolean,
): readonly TradeRow[] {
  // the firm takes back whole instructions, with all that is still open of them
  const kept = new Set(rows.filter((row) => isLocked(textOf(row[F.FN_KID]))).map(instrOf));
  const free = rows.filter((row) => !kept.has(instrOf(row)));
  if (mode === 'all') return free;
  const chosen = rows.find((one) => textOf(one[F.FN_KID]) === selected);
  const row = chosen ?? free[0];
  if (!row || !free.includes(row)) return [];
  const batch = byBatch && textOf(row[F.T0_BATCH_SNO]);
  return batch ? free.filter((one) => textOf(one[F.T0_BATCH_SNO]) === batch) : [row];
}
