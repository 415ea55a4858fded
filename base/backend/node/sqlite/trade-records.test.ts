/*
 * Runs the record writer, the reader and the clean-up of old folders against real SQLite files in
 * a temporary folder. Writer, reader and the raw handle share one database and one connection, so
 * what a test stores stays for the tests after it. Most tests avoid clashes by using a record kind
 * of their own; the one that reuses a kind clears it first. The raw handle counts indexes, makes a
 * write fail and damages a stored record, which the writer offers no way to do.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { holdFolder, lockFile } from '../../../core/node/file-lock';
import { SqliteDB } from './sqlite-db';
import { DbReadTradeRecord, deleteSqliteDB } from './trade-record-reader';
import { DbWriteTradeRecord, tradeRecordDb } from './trade-record-writer';

const folder = mkdtempSync(join(tmpdir(), 'records-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));
// what fails on purpose is logged
vi.spyOn(console, 'error').mockImplementation(() => undefined);

/**
 * The writer must come before the reader: `getInstance` keeps the first caller's options, and the
 * reader's would open the shared connection read-only and demand that the file exists.
 */
const writer = new DbWriteTradeRecord(folder);
const reader = DbReadTradeRecord.getInstance(folder);
const db = SqliteDB.getInstance({ dbName: tradeRecordDb, dbDirPath: folder });

test('stores records with their searchable columns, and reads them back whole', async () => {
  // Not awaited on purpose: `createTable` registers its promise at once, and `writeToDb` waits for
  // that promise before it inserts.
  const created = writer.createTable('order');
  const first = { kid: 'a', ordersno: 1, stkname: '招商银行', isCW: true, extra: { deep: [1] } };
  // the rows come before their table is there
  await writer.writeToDb('order', [first]);
  await created;
  await writer.writeToDb('order', [{ kid: 'a', ordersno: 9 }]);
  // The flag is stored as 1 in its column, so the filter finds it, while the record comes back
  // from its JSON text with `true` and the nested list intact. The second write with `kid` a was
  // ignored.
  expect(await reader.getTradeRecord('order', 'isCW == 1')).toEqual([first]);
  await writer.upsert('order', [
    { kid: 'a', ordersno: 2 },
    { kid: 'b', ordersno: 3 },
    { kid: 'b', ordersno: 4 },
  ]);
  const orders = [{ columnName: 'ordersno', order: 'DESC' }] as const;
  expect(await reader.loadAllData('order', '', orders)).toEqual({
    data: [
      { kid: 'b', ordersno: 4 },
      { kid: 'a', ordersno: 2 },
    ],
    total: 2,
  });
  await writer.updateData('order', [{ kid: 'b', ordersno: 5 }]);
  expect(await reader.getTradeRecord('order', 'kid=="b"')).toEqual([{ kid: 'b', ordersno: 5 }]);
});

test('after midnight new orders stand above those of yesterday evening', async () => {
  await writer.createTable('order');
  // Creating the table again keeps its rows, so those of the first test must go or their keys
  // would turn up in the lists below.
  await writer.clear('order');
  const rows = [
    { kid: '20261231_1', ordertime: 235840 },
    { kid: '20270101_2', ordertime: 17 },
    { kid: '20270101_3', ordertime: 829 },
  ];
  await writer.upsert('order', rows);
  // By `ordertime` alone 235840 would come first; the reader widens the order through `sortedBy`,
  // so the later day wins.
  const orders = [{ columnName: 'ordertime', order: 'DESC' }] as const;
  const wanted = ['20270101_3', '20270101_2', '20261231_1'];
  expect(await reader.getKeys('order', '', orders)).toEqual(wanted);
  expect((await reader.getTradeRecord('order', '', orders)).map((row) => row['kid'])).toEqual(wanted);
});

test('a table has its indexes from when they are asked for until it is cleared, and finds the same without them', async () => {
  await writer.createTable('algotask');
  const rows = [3, 1, 2].map((algotaskid) => ({ kid: `t${algotaskid}`, algotaskid, taskstatus: '1' }));
  const indexes = async () => {
    const { data } = await db.get(
      "SELECT COUNT(*) AS n FROM sqlite_master WHERE sql LIKE 'CREATE INDEX%algotaskTable(%'",
    );
    return data?.['n'];
  };
  const found = () => reader.getTradeRecord('algotask', 'algotaskid > 1', [{ columnName: 'algotaskid', order: 'ASC' }]);
  // The second round shows that indexes can be made again after `clear` and that the table itself
  // outlives it.
  for (const _login of [1, 2]) {
    await writer.upsert('algotask', rows);
    expect([await indexes(), await found()]).toEqual([0, [rows[2], rows[0]]]);
    await writer.index('algotask');
    expect([await indexes(), await found()]).toEqual([4, [rows[2], rows[0]]]);
    await writer.clear('algotask');
    expect([await indexes(), await found()]).toEqual([0, []]);
  }
});

test('a record is never found in one table and missing in the other', async () => {
  await writer.createTable('match');
  await db.run("CREATE TRIGGER no BEFORE INSERT ON primary_matchTable BEGIN SELECT RAISE(ABORT, 'full'); END");
  await expect(writer.upsert('match', [{ kid: 1 }])).rejects.toThrow('full');
  // The failed insert undid the whole transaction, so the table that is counted holds nothing
  // either.
  expect(await reader.getDataCount('match')).toEqual([{ total: 0 }]);
  await db.run('DROP TRIGGER no');
  await writer.upsert('match', [{ kid: 1 }]);
  expect(await reader.getDataCount('match')).toEqual([{ total: 1 }]);
});

test('a kind without a table refuses its rows', async () => {
  await writer.createTable('credit.contract');
  await expect(writer.writeToDb('credit.contract', [{ kid: 1 }])).rejects.toThrow('credit.contract');
});

test('reads long lists page by page in their order', async () => {
  await writer.createTable('miniStkhold');
  // 7 and 10,001 share no factor, so each code from 0 to 10,000 occurs once, in mixed order; the
  // zeros in front make text sort like numbers. With 5000 to a page, the last of three pages holds
  // a single row.
  const rows = Array.from({ length: 10_001 }, (_, n) => ({
    kid: n,
    stkcode: String((n * 7) % 10_001).padStart(6, '0'),
  }));
  await writer.upsert('miniStkhold', rows);
  const { data, total } = await reader.loadAllDataWithPages('miniStkhold', '', [
    { columnName: 'stkcode', order: 'ASC' },
  ]);
  expect(total).toBe(10_001);
  expect(data.map((row) => Number(row['stkcode']))).toEqual(rows.map((row) => row.kid));
  expect(await reader.getTradeRecord('miniStkhold', '__EMPTY_DATA__')).toEqual([]);
});

test('a long list of which a part cannot be read is an error, not a shorter list', async () => {
  await expect(reader.loadAllDataWithPages('miniAsset')).rejects.toThrow('no such table');
  await writer.createTable('miniMatch');
  const rows = Array.from({ length: 5001 }, (_, kid) => ({ kid }));
  await writer.upsert('miniMatch', rows);
  // 5001 records need two pages, and the broken JSON of this one must reject the whole load.
  await db.run("UPDATE miniMatchTable SET data_value='{' WHERE kid=5000");
  await expect(reader.loadAllDataWithPages('miniMatch')).rejects.toThrow('JSON');
});

test('one asset of a product counts, several do not', async () => {
  await writer.createTable('asset');
  await writer.upsert('asset', [
    { kid: 1, projectid: 7 },
    { kid: 2, projectid: 8 },
    { kid: 3, projectid: 8 },
  ]);
  // `getOne` asks for at most two rows, enough to tell one match from several.
  expect(await reader.getAsset('7')).toEqual({ kid: 1, projectid: 7 });
  expect(await reader.getAsset(8)).toEqual({});
  expect(await reader.getAllAsset()).toHaveLength(3);
});

test('removes the databases of the 2nd to the 7th day back, but none that a terminal still uses', async () => {
  const days = ['20240310', '20240309', '20240308', '20240307', '20240303', '20240302'];
  const path = (day: string) => join(folder, day, 'sys', 'sqlite');
  for (const day of days) mkdirSync(path(day), { recursive: true });
  // left on since the 7th; the one of the 8th has ended
  holdFolder(path('20240307'));
  lockFile(join(path('20240308'), 'in-use-1.lock'))?.dispose();
  // From 10 March, 2 to 7 days back is the 8th to the 3rd, so the 9th and the 2nd fall just
  // outside. Noon keeps an hour's clock change from shifting the date.
  await deleteSqliteDB(folder, new Date(2024, 2, 10, 12).getTime());
  expect(days.filter((day) => existsSync(path(day)))).toEqual(['20240310', '20240309', '20240307', '20240302']);
});
