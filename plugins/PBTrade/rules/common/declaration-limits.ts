import { isRecord, processLog, safeJSONParse } from '@ob/trade';

/** More than the first, at most the second. */
export type Range = readonly [number, number];

/** What the exchanges allow. Rates are fractions, ratios per cent. */
export interface DeclarationLimits {
  readonly repoRatio: Range;
  readonly repoRate: Range;
  readonly repoDays: Range;
  readonly lendingDays: Range;
  readonly lendingRate: Range;
}

const standard: DeclarationLimits = {
  repoRatio: [0, 200],
  repoRate: [0, 1],
  repoDays: [0, 365],
  lendingDays: [0, 365],
  lendingRate: [0, 1],
};

/** `text`: JSON with the ranges that differ, as in `{"repoDays":[0,182]}`. What can't be read is left at its standard. */
export function declarationLimits(text: string | undefined): DeclarationLimits {
  if (!text) return standard;
  const parsed = safeJSONParse(text);
  const given = Object.entries(isRecord(parsed) ? parsed : {}).filter(
    ([name, range]) => name in standard && isRange(range),
  );
  if (!given.length) processLog.warn('[declarationLimits] not understood', text);
  return { ...standard, ...Object.fromEntries(given) };
}

function isRange(value: unknown): value is Range {
  return Array.isArray(value) && value.length === 2 && value.every(Number.isFinite) && value[0] < value[1];
}
