import { type Answer, type Dataset, formatDataset } from '../../../core/common/dataset';
import { isRecord, type TradeRow } from '../../../core/common/trade/row';

/** Many rows of one kind. Value i of a row belongs to column i. */
export interface Table {
  columns: string[];
  rows: unknown[][];
}

/** The rows of an answer that has one table, without making a record of each. */
export function tableOf(answer: Answer | null | undefined): Table {
  const data = answer?.isHasConvert ? undefined : answer?.data;
  const table = Array.isArray(data) ? data.find(isDataset) : data;
  if (!isDataset(table)) return tableOfRecords(formatDataset(answer).flat());
  const rows = table.rows.slice(0, table.rownum).filter(Array.isArray);
  return { columns: table.keys.slice(0, table.colnum), rows };
}

export function tableOfRecords(records: readonly TradeRow[]): Table {
  const names = new Set<string>();
  for (const record of records) for (const name in record) names.add(name);
  const columns = [...names];
  return { columns, rows: records.map((record) => columns.map((column) => record[column])) };
}

function isDataset(value: unknown): value is Dataset {
  return isRecord(value) && Array.isArray(value['keys']) && Array.isArray(value['rows']);
}

export function recordsOfTable({ columns, rows }: Table): TradeRow[] {
  return rows.map((row) => Object.fromEntries(columns.map((column, index) => [column, row[index]])));
}
