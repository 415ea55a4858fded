import { isRecord } from '../../../core/common/trade/row';
import type { AnswerMessage } from './agent';

const NUMBER_COLUMN = 1;

/** The tables of some answers hold texts only, and say which columns are numbers. */
export function convertNumbers({ data }: AnswerMessage): void {
  if (!data['convert'] || !Array.isArray(data.data)) return;
  for (const table of data.data) {
    if (!isRecord(table) || !Array.isArray(table['types']) || !Array.isArray(table['rows'])) continue;
    const columns = table['types'].flatMap((type, index) => (Number(type) === NUMBER_COLUMN ? [index] : []));
    for (const row of table['rows']) {
      if (Array.isArray(row)) for (const column of columns) row[column] = Number(row[column]);
    }
  }
}
