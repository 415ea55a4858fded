/** A record as the back end or a local table gives it: values by field name (see `PBDicts`), numbers or texts alike. */
export type TradeRow = { [field: string]: unknown };

/** A value as text. A number reads like its text, a missing value like an empty one. */
export function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  return value === null || value === undefined ? '' : String(value);
}

/** What a text lists with commas. Nothing lists nothing. */
export const splitList = (value: unknown): string[] => textOf(value).split(',').filter(Boolean);

/** A value as number. Missing and empty ones are 0; what is no number is NaN and equals nothing. */
export function numberOf(value: unknown): number {
  return typeof value === 'number' ? value : Number(value ?? 0);
}

export function isRecord(value: unknown): value is TradeRow {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The records of a list that came from elsewhere. Whatever else it holds, or is, has none. */
export const recordsIn = (list: unknown): TradeRow[] => (Array.isArray(list) ? list.filter(isRecord) : []);

/** The instructions inside a basket row. Caches hold them as a map, panels as a list. */
export function detailsOf(group: TradeRow): TradeRow[] {
  const details = group['instrDetail'];
  if (details instanceof Map) return [...details.values()].filter(isRecord);
  if (Array.isArray(details)) return details.filter(isRecord);
  return isRecord(details) ? Object.values(details).filter(isRecord) : [];
}
