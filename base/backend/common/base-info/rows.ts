import { buildStkid } from '../../../core/common/trade/markets';
import { textOf } from '../../../core/common/trade/row';
import { marketType } from '../../../core/common/vocabulary/codes';
import type { Table } from './table';

// What is done to the firm's rows before they become records. The rows change in place: there are tens of thousands.

/** Tells the same Hong Kong security apart that both exchanges' connects offer. */
const connects: Readonly<Record<string, string>> = { [marketType.szgt]: ' (深)', [marketType.ggt]: ' (沪)' };

export function stockRows(table: Table): Table {
  toNumbers(table, ['buyunit', 'saleunit', 'mktpricemaxqty', 'minbuyqty', 'priceunit']);
  const [market, name] = [table.columns.indexOf('market'), table.columns.indexOf('stkname')];
  if (market < 0 || name < 0) return table;
  for (const row of table.rows) {
    const suffix = connects[row[market] as string];
    if (suffix) row[name] = textOf(row[name]) + suffix;
  }
  return table;
}

export function bondRows(table: Table): Table {
  toNumbers(table, ['operationprice']);
  return withStkid(withName(table));
}

export function optionRows(table: Table): Table {
  toNumbers(table, ['multiplierunit', 'exerciseprice', 'minqty', 'maxqty', 'mktpriceminqty', 'mktpricemaxqty']);
  return withName(table);
}

/** A contract without a name, or without initials, goes by its code. */
export function futuresRows(table: Table): Table {
  toNumbers(table, ['priceunit']);
  const code = columnOf(table, 'stkcode');
  for (const column of [columnOf(table, 'stkname'), columnOf(table, 'spellid')]) {
    for (const row of table.rows) row[column] ||= row[code];
  }
  return table;
}

/** Values that the firm left empty stay so. */
function toNumbers({ columns, rows }: Table, names: readonly string[]): void {
  for (const name of names) {
    const column = columns.indexOf(name);
    if (column < 0) continue;
    for (const row of rows) {
      if (typeof row[column] === 'string' && row[column] !== '') row[column] = Number(row[column]);
    }
  }
}

function withName(table: Table): Table {
  const { columns } = table;
  const name = columns.indexOf('stkname');
  if (name < 0) return table;
  const other = columns.indexOf('name');
  return {
    columns: columns.map((column, index) => (index === name ? 'name' : index === other ? 'stkname' : column)),
    rows: table.rows,
  };
}

function withStkid(table: Table): Table {
  const [id, market, code] = ['stkid', 'market', 'stkcode'].map((name) => columnOf(table, name)) as [
    number,
    number,
    number,
  ];
  for (const row of table.rows) row[id] ||= buildStkid(textOf(row[market]), textOf(row[code]));
  return table;
}

/** The column's place; it is added when the table has none. */
function columnOf({ columns, rows }: Table, name: string): number {
  const known = columns.indexOf(name);
  if (known >= 0) return known;
  for (const row of rows) row[columns.length] = '';
  return columns.push(name) - 1;
}
