import { isRecord, isSameStock, type QuotedStock } from '@ob/trade';

// Which securities lie over the chart of which. The table is kept for the user.

type Key = Pick<QuotedStock, 'market' | 'code'>;
type Entry = Key & { overlaystock: readonly QuotedStock[] };

export const MOST_OVERLAYS = 3;

const entriesOf = (table: unknown) =>
  (Array.isArray(table) ? table : []).filter(
    (one): one is Entry => isRecord(one) && Array.isArray(one['overlaystock']),
  );

export function overlaysOf(table: unknown, stock: Key): readonly QuotedStock[] {
  return entriesOf(table).find((one) => isSameStock(one, stock))?.overlaystock ?? [];
}

/** The table with other overlays of one security. */
export function withOverlays(table: unknown, { market, code }: Key, overlaystock: readonly QuotedStock[]): Entry[] {
  const entries = entriesOf(table);
  const at = entries.findIndex((one) => isSameStock(one, { market, code }));
  const changed = overlaystock.length ? [{ market, code, overlaystock }] : [];
  return at < 0 ? [...entries, ...changed] : entries.toSpliced(at, 1, ...changed);
}
