import { processLog } from './process-log';
import { isRecord, type TradeRow } from './trade/row';

// Answers of the back end carry tables: column names once, then rows of values. These give them as records. An answer
// is one table, a list of them, tables that were turned into records on the way (`isHasConvert`), or some other
// system's JSON.

export interface Dataset {
  keys: string[];
  rows: unknown[];
  colnum: number;
  rownum: number;
}

export interface Answer {
  data?: unknown;
  results?: unknown;
  isHasConvert?: boolean;
  [field: string]: unknown;
}

type MaybeAnswer = Answer | null | undefined;

/** The records of the answer, or of one of its tables. */
export function getDatasetValue(answer: MaybeAnswer, index?: number): TradeRow[] {
  if (answer?.isHasConvert && answer.results) return list(at(answer.results, index));
  const table = tableOf(answer?.data, index);
  if (!isDataset(table)) return payload(table);
  const rows: TradeRow[] = [];
  for (const values of table.rows.slice(0, table.rownum)) {
    if (Array.isArray(values)) rows.push(record(table, values));
  }
  return rows;
}

/** One row of a table, an empty record when there is none. */
export function getRowValue(answer: MaybeAnswer, index: number, row: number): TradeRow {
  if (answer?.isHasConvert && answer.results) return asRecord(list(at(answer.results, index))[row]);
  const table = tableOf(answer?.data, index);
  const values = isDataset(table) && row < table.rownum ? table.rows[row] : undefined;
  return isDataset(table) && Array.isArray(values) ? record(table, values) : {};
}

/** One value. A missing one is "", and so is 0. */
export function getKeyValue(answer: MaybeAnswer, index: number, row: number, key: string): unknown {
  return getRowValue(answer, index, row)[key] || '';
}

export function hasDataSet(answer: MaybeAnswer, index: number): boolean {
  const sets = answer?.isHasConvert && answer.results ? answer.results : answer?.data;
  return Array.isArray(sets) && Boolean(sets[index]);
}

/**
 * Every table's records. The records of an only table come by themselves, unless `tryUpOne` is off. With `keepEmpty` a
 * table without rows keeps its place.
 */
export function formatDataset(answer: MaybeAnswer, tryUpOne = true, keepEmpty = false): (TradeRow | TradeRow[])[] {
  const sets = setsOf(answer, keepEmpty);
  const [only] = sets;
  return tryUpOne && sets.length === 1 && Array.isArray(only) ? only : sets;
}

/**
 * What went wrong, or undefined when nothing did. JSON answers call it `errno` and `err`, binary ones and those that
 * never came `errcode` and `errmsg`.
 */
export function errorOf(answer: MaybeAnswer): { errcode: number; errmsg: string } | undefined {
  const told = Number(answer?.['errcode'] || answer?.['errno'] || 0);
  // callers would take NaN for no error
  const errcode = Number.isNaN(told) ? -1 : told;
  return errcode === 0 ? undefined : { errcode, errmsg: String(answer?.['errmsg'] || answer?.['err'] || '') };
}

/** Records as the table that a request carries. */
export function toDataset(keys: readonly string[], rows: readonly (readonly unknown[])[]) {
  return { keys: [...keys], rows: rows.map((row) => [...row]) };
}

function setsOf(answer: MaybeAnswer, keepEmpty: boolean): (TradeRow | TradeRow[])[] {
  if (answer?.isHasConvert && answer.results) return list(answer.results);
  const data = answer?.data;
  if (!Array.isArray(data)) return getDatasetValue(answer);
  const tables = data.filter((table) => keepEmpty || (isRecord(table) && Array.isArray(table.rows)));
  return tables.map((table) => (isDataset(table) ? getDatasetValue({ data: table }) : []));
}

/** A table that the list doesn't hold is none; an answer that is no list has one table, whatever the index. */
function tableOf(data: unknown, index: number | undefined): unknown {
  return Array.isArray(data) ? at(data, index) : data;
}

function at(sets: unknown, index: number | undefined): unknown {
  return index === undefined ? sets : list(sets)[index];
}

function isDataset(value: unknown): value is Dataset {
  return (
    isRecord(value) && Boolean(value.colnum && value.rownum) && Array.isArray(value.keys) && Array.isArray(value.rows)
  );
}

function record(table: Dataset, values: unknown[]): TradeRow {
  const row: TradeRow = {};
  for (let column = 0; column < table.colnum; column++) row[table.keys[column]!] = values[column];
  return row;
}

/** What another system sent is one record, possibly still a text. An empty table is none. */
function payload(value: unknown): TradeRow[] {
  const isTable = isRecord(value) && ('keys' in value || 'colnum' in value || 'rownum' in value);
  const content = isRecord(value) && (isTable || 'data' in value) ? value.data : value;
  if (typeof content !== 'string') return content ? [content as TradeRow] : [];
  if (!content) return [];
  try {
    return [JSON.parse(content)];
  } catch (error) {
    processLog.error('[error][PBUtil.getDatasetValue]', error);
    return [{}];
  }
}

function list<T>(value: unknown): T[] {
  return Array.isArray(value) ? value : [];
}

function asRecord(value: unknown): TradeRow {
  return isRecord(value) ? value : {};
}

/** The records of a request's or an answer's table. What is none has no records. */
export function tableRows(table: unknown): TradeRow[] {
  if (!isRecord(table) || !Array.isArray(table['keys']) || !Array.isArray(table['rows'])) return [];
  const { keys, rows } = table as { keys: string[]; rows: unknown[] };
  return rows.filter(Array.isArray).map((row) => Object.fromEntries(keys.map((key, i) => [key, row[i]])));
}
