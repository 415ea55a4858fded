import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterAll, expect, test, vi } from 'vitest';
import { SqliteDB } from './sqlite-db';

const folder = mkdtempSync(join(tmpdir(), 'sqlite-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));
// what fails on purpose is logged
vi.spyOn(console, 'error').mockImplementation(() => undefined);

const fields = ['kid', 'name', 'data_value'];

async function database(dbName: string, columns = 'kid PRIMARY KEY, name TEXT NOT NULL, data_value TEXT') {
  const db = SqliteDB.getInstance({ dbName, dbDirPath: join(folder, 'new', 'deep'), isRandomSuffix: false });
  await db.createTable('t', columns);
  return db;
}

test('names the file by the serial number of the start, and opens one for each name', async () => {
  vi.stubEnv('APP_START_SN', '42');
  const db = SqliteDB.getInstance({ dbName: 'named', dbDirPath: folder });
  await db.createTable('t', [
    { name: 'kid', type: 'PRIMARY KEY' },
    { name: '"a.b"', type: 'TEXT', suffix: 'COLLATE NOCASE', isIndex: true },
  ]);
  vi.unstubAllEnvs();
  expect(db.dbPath).toBe(join(folder, 'named_42.db'));
  expect(SqliteDB.getInstance({ dbName: 'named', dbDirPath: '/elsewhere' })).toBe(db);
  const { data } = await db.query("SELECT name FROM sqlite_master WHERE type='index' AND sql IS NOT NULL");
  expect(data).toEqual([{ name: 't__a_b__index' }]);
});

test('keeps, replaces and changes rows by their key', async () => {
  const db = await database('rows');
  await db.insertData('t', [{ kid: 1, name: 'a', more: [2] }], fields);
  await db.insertData('t', [{ kid: 1, name: 'ignored' }], fields);
  expect((await db.get('SELECT * FROM t WHERE kid=?', [1])).data).toEqual({
    kid: 1,
    name: 'a',
    data_value: '{"kid":1,"name":"a","more":[2]}',
  });
  await db.insertOrUpdate(
    't',
    [
      { kid: 1, name: 'b' },
      { kid: 2, name: true },
    ],
    fields,
  );
  await db.updateData('t', [{ kid: 2, name: 'c' }], ['name'], 'kid');
  const { data } = await db.query('SELECT kid, name FROM t ORDER BY kid');
  expect(data).toEqual([
    { kid: 1, name: 'b' },
    { kid: 2, name: 'c' },
  ]);
});

test('a row that fails undoes its whole write and rejects', async () => {
  const db = await database('failing');
  const rows = [{ kid: 1, name: 'good' }, { kid: 2 }];
  await expect(db.insertOrUpdate('t', rows, fields)).rejects.toThrow('NOT NULL');
  expect(await db.queryDataCount('t')).toEqual([{ total: 0 }]);
});

test('what was typed is a value, whatever it holds', async () => {
  const db = await database('typed');
  const typed = "x' OR '1'='1";
  await db.insertData('t', [{ kid: 1, name: 'secret' }], fields);
  expect(await db.querySingleData('t', fields, { text: 'name == ?', params: [typed] })).toEqual([]);
  expect(await db.querySingleTableName("t' OR '1'='1")).toEqual([]);
});

test('a file that cannot be opened fails every call instead of keeping it waiting', async () => {
  const file = join(folder, 'broken.db');
  writeFileSync(file, 'this is no database, only some text that is long enough to be looked at');
  const db = SqliteDB.getInstance({ dbName: 'broken', dbDirPath: folder, isRandomSuffix: false });
  await expect(db.createTable('t', 'kid')).rejects.toThrow('not a database');
  await expect(db.insertData('t', [{ kid: 1 }], ['kid'])).rejects.toThrow('not a database');
  expect((await db.query('SELECT 1')).error?.message).toContain('not a database');
  rmSync(file);
  await db.createTable('t', 'kid');
});

test('tells whether a writer would get in, and begins anew after the file was removed', async () => {
  const db = await database('locked');
  expect(await db.checkLockStatus()).toBe('EXCLUSIVE');
  const other = new Database(db.dbPath);
  other.exec('BEGIN IMMEDIATE');
  expect(await db.checkLockStatus()).toBe('UNLOCKED');
  other.close();
  const path = db.dbPath;
  await db.deleteDB();
  expect([existsSync(path), existsSync(`${path}-wal`)]).toEqual([false, false]);
  expect(await db.queryAllTableName()).toEqual([]);
});
