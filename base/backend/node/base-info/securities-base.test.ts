import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeEach, expect, it } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { type BaseDatabase, SecuritiesBase, type WriteNotice } from '../../common/base-info/securities-base';
import { SqliteDB } from '../sqlite/sqlite-db';

const folders: string[] = [];
let db: BaseDatabase;

/** The utility process's procedures, without the process. */
beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), 'securities-base-'));
  folders.push(folder);
  const file = SqliteDB.getInstance({ dbName: basename(folder), dbDirPath: folder, isRandomSuffix: false });
  const answer = (result: { error?: Error | null; data?: unknown }) => ({ ...result, error: result.error?.message });
  db = {
    query: {
      query: async ({ sql, params }: { sql: string; params?: unknown[] }) => answer(await file.query(sql, params)),
    },
    run: {
      mutate: async ({ sql, params }: { sql: string; params?: unknown[] }) =>
        answer({ error: await file.run(sql, params) }),
    },
    insertOrUpdate: { mutate: ({ table, rows, fields }: never) => file.insertOrUpdate(table, rows, fields) },
    createTable: { mutate: ({ table, columns }: never) => file.createTable(table, columns) },
    createIndex: { mutate: ({ table, columns }: never) => file.createIndex(table, columns) },
    queryTableField: { query: ({ table }: never) => file.queryTableField(table) },
  } as unknown as BaseDatabase;
});
afterAll(() => {
  for (const folder of folders) rmSync(folder, { recursive: true });
});

const stock = (market: string, stkcode: string, stkname: string, spellid = '') => ({
  ...{ stkid: stkcode + market, market, stkcode, stkname, spellid, stktype: '0' },
});
const columns = ['market', 'stkcode', 'stkname', 'spellid', 'stktype'];
const rows = [
  stock('1', '600000', '浦发银行', 'PFYH'),
  stock('0', '160000', '100%国债', 'GZ'),
  stock('0', '000001', '平安银行', 'PAYH'),
  stock('1', '000001', '上证指数', 'SZZS'),
];

it('holds a version once, and finds in it what is looked for', async () => {
  const base = new SecuritiesBase(db, new ManualClock());
  expect(await base.save('stockInfo', 'a', columns, rows)).toBe(true);
  expect(await base.save('stockInfo', 'a', columns, [])).toBe(false);
  const codes = async (...query: [string, object?]) =>
    (await base.query('stockInfo', ...query)).map(({ stkcode }) => stkcode);
  expect(await codes('600')).toEqual(['600000', '160000']);
  expect(await codes('payh')).toEqual(['000001']);
  expect(await codes('银行')).toEqual(['000001', '600000']);
  expect(await codes('0%国')).toEqual(['160000']);
  expect(await codes('0', { conditions: { not: { market: ['0'] } } })).toEqual(['000001', '600000']);
  const items = await base.getItems('stockInfo', [{ market: '1', stkcode: '000001' }]);
  expect(items.map(({ stkname }) => stkname)).toEqual(['上证指数']);
  await base.save('stockInfo', 'b', columns, rows.slice(1));
  expect(await base.getCount('stockInfo')).toBe(3);
});

it('changes and removes single rows, and tells the other windows', async () => {
  const notices: WriteNotice[] = [];
  const base = new SecuritiesBase(db, new ManualClock(), {
    postMessage: (notice) => void notices.push(notice as never),
  });
  await base.put('stockInfo', [stock('1', '1', 'too early')]);
  await base.save('stockInfo', 'a', columns, rows);
  await base.put('stockInfo', [{ market: '1', stkcode: '600000', stkname: '新名' }]);
  await base.delete('stockInfo', [{ market: '0', stkcode: '000001' }]);
  const [renamed] = await base.getItems('stockInfo', [{ market: '1', stkcode: '600000' }]);
  expect(renamed).toMatchObject({ stkname: '新名', spellid: 'PFYH' });
  expect(await base.getCount('stockInfo')).toBe(3);
  expect(notices.map(({ type, action }) => [type, action])).toEqual([
    ['all', 'put'],
    ['single', 'put'],
    ['single', 'delete'],
  ]);
});

it('changes nothing when it could not read what a row holds already', async () => {
  const base = new SecuritiesBase(db, new ManualClock());
  await base.save('stockInfo', 'a', columns, rows);
  const { query } = db;
  Object.assign(db, { query: { query: async () => ({ error: 'database is locked', data: [] }) } });
  const renamed = base.put('stockInfo', [{ market: '1', stkcode: '600000', stkname: '新名' }]);
  await expect(renamed).rejects.toThrow('locked');
  Object.assign(db, { query });
  const [row] = await base.getItems('stockInfo', [{ market: '1', stkcode: '600000' }]);
  expect(row).toMatchObject({ stkname: '浦发银行', spellid: 'PFYH' });
});

it('leaves the base to a terminal that writes it, until that one must have died', async () => {
  const clock = new ManualClock(1);
  const [one, other] = [new SecuritiesBase(db, clock), new SecuritiesBase(db, clock)];
  const dies = function* () {
    yield rows[0]!;
    throw new Error('it died');
  };
  const broken = one.save('stockInfo', 'a', columns, dies());
  await expect(broken).rejects.toThrow('it died');
  expect(await other.save('stockInfo', 'a', columns, rows)).toBe(false);
  clock.advance(200_000);
  expect(await other.save('stockInfo', 'a', columns, rows)).toBe(true);
  // nor for as long as a clock was wrong on which another one died
  clock.setNow(86_400_000);
  await expect(one.save('stockInfo', 'b', columns, dies())).rejects.toThrow('it died');
  clock.setNow(200_000);
  expect(await other.save('stockInfo', 'b', columns, rows)).toBe(true);
});
