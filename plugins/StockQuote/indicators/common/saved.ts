import { isRecord } from '@ob/trade';

/** An entry of the list in which users show and hide indicators. */
export interface IndexEntry {
  type: number;
  label: string;
  name: string;
  hide: boolean;
}

type Key = Pick<IndexEntry, 'type' | 'label'>;
export const isSameIndex = (one: Key, other: Key | undefined) => one.type === other?.type && one.label === other.label;

export const MOST = 6;

/** What the user has stored, as long as it belongs to the indicators of this version; else what every terminal begins with. */
export function savedOr<T extends object>(saved: unknown, builtIn: readonly T[], members: readonly string[]): T[] {
  const [first]: unknown[] = Array.isArray(saved) ? saved : [];
  const isWhole = isRecord(first) && members.every((name) => first[name] !== undefined);
  if (isWhole && Array.isArray(saved) && saved.length === builtIn.length) return saved as T[];
  return structuredClone([...builtIn]);
}

/** What was switched on, as far as there is such an indicator. Nothing is a choice too. */
export function shownOr(saved: unknown, known: readonly Key[], otherwise: readonly Key[]): readonly Key[] {
  if (!Array.isArray(saved)) return otherwise;
  return saved.filter(isRecord).flatMap((one) => {
    const found = known.find(({ type, label }) => type === one['type'] && label === one['label']);
    return found ? [{ type: found.type, label: found.label }] : [];
  });
}

/** Periods are whole and at least 1. */
export function isPeriod(text: string): boolean {
  return /^[1-9]\d{0,3}$/.test(text);
}
