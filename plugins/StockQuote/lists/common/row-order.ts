import { GridConstants } from './heads';
import { numberIn, type QuoteRow } from './quote-rows';
import type { SortKey } from './sort-memory';

export type Figure = number | string | undefined;

const heads = GridConstants.QUOTE_HEADS;
export const fieldOf = (sortKey: SortKey) => heads.find(({ sort }) => sort === sortKey)?.id ?? String(sortKey);

/** What a row is sorted by; nothing where that isn't known. */
export function figureOf(row: QuoteRow, sortKey: SortKey | undefined): Figure {
  if (sortKey === undefined) return undefined;
  const field = fieldOf(sortKey);
  if (field === 'code') return row.code;
  // what isn't traded has the figures of the day before alone
  const isKnown = row[field] !== undefined && (row['stop'] !== 1 || field === 'closeprice');
  return isKnown ? numberIn(row[field]) : undefined;
}

/** What has no figure comes last in either direction. */
export function compareFigures(some: Figure, other: Figure, isRising: boolean): number {
  if (some === undefined || other === undefined) return Number(some === undefined) - Number(other === undefined);
  if (some === other) return 0;
  return some < other === isRising ? -1 : 1;
}
