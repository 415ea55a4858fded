import { add, div } from './decimal';

type Row = Readonly<Record<string, unknown>>;

/** A field that is summed as it stands, or by what a function makes of each row. */
export type SumField<R extends Row = Row> = string | { field: string; sumFn: (row: R) => number };

/** Writes the sums over the rows into the target, exactly. What is no number counts as 0. */
export function summary<R extends Row>(
  target: Record<string, unknown>,
  rows: readonly R[],
  fields: readonly SumField<R>[],
): void {
  for (const item of fields) {
    const field = typeof item === 'string' ? item : item.field;
    const numberOf = typeof item === 'string' ? (row: R) => Number(row[item]) : item.sumFn;
    target[field] = rows.reduce((sum, row) => add(sum, numberOf(row) || 0), 0);
  }
}

/** The same for mean values; 0 without rows. */
export function average<R extends Row>(
  target: Record<string, unknown>,
  rows: readonly R[],
  fields: readonly SumField<R>[],
): void {
  const sums: Record<string, number> = {};
  summary(sums, rows, fields);
  for (const [field, sum] of Object.entries(sums)) target[field] = rows.length ? div(sum, rows.length) : 0;
}
