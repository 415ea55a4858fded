import { getKey, type QuoteRow } from './quote-rows';

// How the rows of a list come from those that are shown: as steps from the first one on. Some of them move on to the next
// place, and what follows counts from there.

export const DiffType = { NOOP: 0, ADD: 1, REMOVE: 2, UPDATE: 3, UPDATEIDX: 4, MOVE: 5 } as const;

export interface RowStep {
  readonly type: (typeof DiffType)[keyof typeof DiffType];
  readonly data: QuoteRow;
}

export interface RowDiff {
  /** The place of the first row in the whole list. */
  readonly offset: number;
  readonly ops: readonly RowStep[];
  /** How many rows the whole list has. */
  readonly total?: number;
}

/** Rows of the list from a place on. */
export interface Shown {
  readonly offset: number;
  readonly rows: readonly QuoteRow[];
}

const { NOOP, ADD, REMOVE, UPDATE, UPDATEIDX, MOVE } = DiffType;

/** Which rows come, go, and stand elsewhere. */
export function placesBetween(before: Shown, after: Shown): readonly RowStep[] {
  const places = new Map(before.rows.map((row, at) => [getKey(row), before.offset + at]));
  const staying = new Set(after.rows.map(getKey));
  const gone = before.rows.filter((row) => !staying.has(getKey(row)));
  const left = before.rows.map(getKey).filter((key) => staying.has(key));
  const steps = after.rows.map((data, at): RowStep => {
    const key = getKey(data);
    const place = places.get(key);
    if (place === undefined) {
      left.splice(at, 0, key);
      return { type: ADD, data };
    }
    if (left[at] === key) return { type: place === after.offset + at ? NOOP : UPDATEIDX, data };
    left.splice(left.indexOf(key), 1);
    left.splice(at, 0, key);
    return { type: MOVE, data };
  });
  return [...gone.map((data): RowStep => ({ type: REMOVE, data })), ...steps];
}

/** Which of the rows that stay have other values. */
export function valuesBetween(before: Shown, after: Shown): readonly RowStep[] {
  const known = new Map(before.rows.map((row) => [getKey(row), row]));
  return after.rows.map((data) => {
    const old = known.get(getKey(data));
    return { type: old && old !== data ? UPDATE : NOOP, data };
  });
}

/** Rows as they are drawn. */
export interface DrawnRows {
  has(key: string): boolean;
  /** Behind the row of this key, or on top. */
  add(row: QuoteRow, position: number, behind: string | undefined): void;
  place(key: string, position: number, behind: string | undefined): void;
  number(key: string, position: number): void;
  update(row: QuoteRow): void;
  remove(key: string): void;
}

export function applySteps(rows: DrawnRows, { offset, ops }: RowDiff): void {
  let position = offset;
  let anchor: string | undefined;
  for (const { type, data } of ops) {
    const key = getKey(data);
    // what isn't drawn can neither go nor stand elsewhere
    if (type !== ADD && !rows.has(key)) continue;
    if (type === REMOVE) {
      rows.remove(key);
      continue;
    }
    if (type === ADD) rows.add(data, position, anchor);
    if (type === MOVE) rows.place(key, position, anchor);
    if (type === UPDATEIDX) rows.number(key, position);
    if (type === UPDATE) rows.update(data);
    anchor = key;
    position++;
  }
}
