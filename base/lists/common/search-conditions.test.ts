/*
 * Runs the conditions that `searchCondition` builds against an SQLite table in memory, so that
 * text, placeholders and parameters are checked together by the records they find. The three
 * records are an instruction still pending, one matched and one cancelled. No case writes to the
 * table, so all can share it.
 */
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { filterParams, getQuerySql } from '../../backend/common/sqlite/filter';
import { type SearchItem, searchCondition } from './search-conditions';

const items: SearchItem[] = [
  { key: 'instrsno', label: '编号', type: 'input' },
  { key: 'stock', label: '证券', type: 'stockInput' },
  { key: 'bsflag', label: '方向', type: 'select', config: { combineValue: { buy: ['0B', '0D'], none: [] } } },
  { key: 'InstrCompleteStatus', label: '完成情况', type: 'select', config: { isMulti: true } },
];

const table = new Database(':memory:');
table.exec(`create table instrTable (kid, instrsno, stkcode, market, bsflag, instrstkstatus text, orderqty, matchqty,
  matchexcutestatus text);
  insert into instrTable values ('pending', '1"', '600519', '1', '0B', '1', 100, 50, '2');
  insert into instrTable values ('matched', '2', '600519', '1', '0S', '1', 100, 100, '3');
  insert into instrTable values ('cancelled', '3', '000001', '0', '0D', '3', 0, 0, '1');`);

// The choice `none` stands for no values, so nothing is asked and all three are found. The name of
// the security plays no part: just its code and market are looked for.
test.each([
  [{}, 'pending matched cancelled'],
  [{ InstrCompleteStatus: ['0', '2'] }, 'pending matched'],
  [{ InstrCompleteStatus: ['3'], bsflag: 'buy' }, 'cancelled'],
  [{ bsflag: 'none' }, 'pending matched cancelled'],
  [{ stock: { stkcode: '600519', market: '1', name: '瑞兰' } }, 'pending matched'],
  // what is typed is looked for, never run
  [{ instrsno: '1"' }, 'pending'],
  [{ instrsno: '") or 1=1 --' }, ''],
])('%j finds %s', (values, found) => {
  const condition = searchCondition(items, values);
  const rows = table.prepare(`select kid from instrTable${getQuerySql(condition)}`).all(...filterParams(condition));
  expect(rows.map((row) => (row as { kid: string }).kid).join(' ')).toBe(found);
});

// A column's name goes into the text of the query, where no placeholder can stand for it, so it is
// checked instead.
test('a column that no table can have is refused', () => {
  expect(() => searchCondition([{ key: 'a) or (1', label: '', type: 'input' }], { 'a) or (1': 'x' })).toThrow();
});
