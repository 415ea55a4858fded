import type { AnswerPackage, ResultSet, Row } from './records';

type Answer = Pick<AnswerPackage, 'errcode' | 'errmsg' | 'results'>;

/** An answer whose result sets are lists of records. */
export type ConvertedAnswer<T extends Answer = AnswerPackage> = Omit<T, 'results'> & {
  results: Row[][];
  isHasConvert: true;
};

/** Result sets become lists of records, and a success has no error text. */
export function convertAnswer<T extends Answer>(answer: T): ConvertedAnswer<T> {
  return {
    ...answer,
    errmsg: String(answer.errcode) === '0' ? '' : answer.errmsg,
    results: answer.results.map(resultRows),
    isHasConvert: true,
  };
}

/** One record a row. A column without a cell is there without a value; rows without any cell are none. */
export function resultRows(set: ResultSet): Row[] {
  return set.rows
    .filter((row) => row.items.length > 0)
    .map((row) => Object.fromEntries(set.columns.map((column, index) => [column, row.items[index]])));
}

/** The way back: the columns are those of the first record unless named. Cells are texts, "" for no value. */
export function resultSet(rows: readonly Row[], columns = Object.keys(rows[0] ?? {})): ResultSet {
  return { columns, rows: rows.map((row) => ({ items: columns.map((column) => cell(row[column])) })) };
}

/** A value as it stands in a result set. */
export function cell(value: unknown): string {
  if (value === undefined || value === null) return '';
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}
