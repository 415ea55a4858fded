/*
 * Reads the rows that a scheme holds out of its details, leaving out those marked as deleted.
 */
import { PBDicts as F, type TradeRow, textOf } from '@ob/trade';

// Parts of what accounts hold.

export interface SchemeCache {
  getSchemeGroup(): ReadonlyMap<string, TradeRow>;
  asset(projectid: unknown): ({ readonly busiflag?: string; readonly projectname?: unknown } & object) | undefined;
}

export const NO_SCHEME = '0';
const DELETED = '9';

/** What a scheme holds. */
export function heldIn(scheme: TradeRow | undefined): TradeRow[] {
  const details = scheme?.['schemeDetail'];
  // Anything but a Map, a missing scheme included, counts as holding nothing.
  const rows: Iterable<TradeRow> = details instanceof Map ? details.values() : [];
  return [...rows].filter((row) => textOf(row[F.FN_SCHEMESTATUS]) !== DELETED);
}
