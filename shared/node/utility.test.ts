/*
 * Runs the settings service and the local tables in a temporary folder on a test bus, and drives
 * both through one client as a page would. The client's port goes to the main place, which hands
 * it on to place 2 for settings or to place 3 for tables; calls then travel over that port. The
 * tests share the folder, the client and the list of save callbacks.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { DbWriteTradeRecord } from '../../base/backend/node/sqlite/trade-record-writer';
import { ManualClock } from '../../base/core/common/clock';
import { toDisposable } from '../../base/core/common/lifecycle';
import { testBus } from '../common/bus.testing';
import { ConfigMirror } from '../common/mirror';
import { createClient } from '../common/procedure-client';
import type { UtilityProcedures } from '../common/procedures';
import { readConfig } from './config-store';
import { startTables } from './tables';
import { startUtility } from './utility';

const folder = mkdtempSync(join(tmpdir(), 'utility-'));
const records = join(folder, 'records');
const bus = testBus();
const { ipc } = bus.place(2);
const tables = bus.place(3).ipc;
/**
 * Quit callbacks are kept here, so that a test can run them itself without ending a process.
 */
const saves: (() => void | Promise<void>)[] = [];

startUtility(
  {
    ipc,
    onPort: (listener) => ipc.on('port', ({ ports }, message) => listener(ports[0]!, message)),
    onMessage: (listener) => ipc.on('message', (_event, message) => listener(message)),
    onQuit(save) {
      saves.push(save);
      return toDisposable(() => undefined);
    },
  },
  { userData: folder, log: folder },
  new ManualClock(1),
);
const page = bus.place(1).ipc;
const main = bus.place(0).ipc;
// The end is passed on without being used here, because an end in use cannot be handed on.
main.on('port', (event) => main.postMessage('port', {}, event.ports, 2));
const client = createClient<UtilityProcedures>(page, 'port', new ManualClock(), { db: 'tables' });
startTables(
  { onPort: (listener) => tables.on('port', ({ ports }, message) => listener(ports[0]!, message)) },
  { userData: folder, log: folder, records },
  new ManualClock(1),
);
main.on('tables', (event) => main.postMessage('port', {}, event.ports, 3));

afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('settings reach the files, private ones for the user that the trading window named', async () => {
  const mirror = new ConfigMirror(page, { rev: 0, data: {} });
  await client.persistantStore.set.mutate({ key: 'a', value: [1] });
  await client.user.bindUserInfo.mutate({ uid: 7 });
  await client.persistantStore.setForPrivate.mutate({ key: 'b', value: 2 });
  await client.zoom.setLayoutRatio.mutate(1.1);
  expect(await client.persistantStore.get.query('a')).toEqual([1]);
  expect(await client.persistantStore.get.query('none')).toBe(null);
  expect(await client.zoom.getLayoutRatio.query()).toBe(1.1);
  expect(await mirror.loadPrivate(7)).toEqual({ b: 2 });
  expect(mirror.get('a')).toEqual([1]);
  // Quitting calls `store.dump()`, so the callbacks must run before the folder is read. The
  // private `b` is not in that result, and the ratio, a number to callers, lies there as the text
  // '1.1'.
  for (const save of saves) await save();
  expect(readConfig(folder)).toEqual({ a: [1], 'Settings::LayoutRatio': '1.1' });
});

test('pages read and write local tables', async () => {
  const { sqliteDB } = client.db;
  await sqliteDB.createTable.mutate({ table: 'stockInfo', columns: ['stkid PRIMARY KEY', 'name TEXT'] });
  await sqliteDB.insertOrUpdate.mutate({
    table: 'stockInfo',
    rows: [{ stkid: 1, name: 'x' }],
    fields: ['stkid', 'name'],
  });
  const sql = 'SELECT name FROM stockInfo WHERE stkid = ?';
  expect(await sqliteDB.query.query({ sql, params: [1] })).toEqual({ data: [{ name: 'x' }] });
  // The bad statement comes back as an `error` text in the answer, not as a rejected call; the spy
  // keeps console errors out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  expect((await sqliteDB.get.query({ sql: 'SELECT nowhere' })).error).toContain('no such column');
});

test('pages read the trade records of this run', async () => {
  const writer = new DbWriteTradeRecord(records);
  void writer.createTable('instr');
  await writer.upsert('instr', [
    { kid: 1, instrsno: 5, stkcode: '600000' },
    { kid: 2, instrsno: 6, stkcode: '000001' },
  ]);
  const { tradeRecord } = client.db;
  const orders = [{ columnName: 'stkcode', order: 'ASC' as const }];
  // Both rows have an instrsno above 1, and '000001' sorts before '600000', so a limit of 1 leaves
  // the row that was written second.
  const filter = { text: 'instrsno > ?', params: [1] };
  const found = await tradeRecord.getTradeRecord.query({ kind: 'instr', filter, orders, limit: 1 });
  expect(found.map((row) => row['stkcode'])).toEqual(['000001']);
  expect(await tradeRecord.getInstr.query(5)).toMatchObject({ kid: 1 });
  // SQL can bind values as parameters but not column names, so this name must be refused before it
  // becomes part of a statement.
  const bad = [{ columnName: 'kid; DROP TABLE instrTable', order: 'ASC' as const }];
  await expect(tradeRecord.loadAllData.query({ kind: 'instr', orders: bad })).rejects.toThrow('No column');
});
