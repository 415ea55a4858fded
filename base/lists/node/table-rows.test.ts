/*
 * Runs the loaders of records and the source of a list against SQLite tables in a temporary
 * folder. `tables` puts the real reader behind the `query` methods that both of them call, and
 * each of these passes through `ask`, where a text in `fault` makes it fail. The same 1200 orders
 * are written before each test. The last test replaces the query for keys by one that is released
 * by hand, and the system's clock by a manual one, so that a write can fall into the middle of a
 * reading.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, it, vi } from 'vitest';
import type { RecordKind } from '../../backend/common/sqlite/trade-record-schema';
import { DbReadTradeRecord } from '../../backend/node/sqlite/trade-record-reader';
import { DbWriteTradeRecord } from '../../backend/node/sqlite/trade-record-writer';
import { ManualClock, systemClock } from '../../core/common/clock';
import { Emitter } from '../../core/common/lifecycle';
import { GridData } from '../../ui/common/grid/row-store';
import type { OpenSource } from '../common/list';
import { type RecordTables, recordLoaders } from '../common/record-loader';
import { tableSource } from '../common/table-rows';

// Against real tables.

const folder = mkdtempSync(join(tmpdir(), 'table-rows-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));
// Holds for the whole file: an error that is logged while one of these tests is being debugged
// won't be seen.
vi.spyOn(console, 'error').mockImplementation(() => undefined);
const writer = new DbWriteTradeRecord(folder);
const reader = DbReadTradeRecord.getInstance(folder);

type Asked = { kind: RecordKind; filter?: never; orders?: never[]; limit?: number; offset?: number };
/**
 * Any text here is thrown by the next query before the reader is reached. `beforeEach` empties it,
 * or a fault would pass on to the next test.
 */
let fault = '';
const ask =
  <T>(read: (asked: Asked) => Promise<T>) =>
  async (asked: Asked) => {
    if (fault) throw new Error(fault);
    return read(asked);
  };
const tables = {
  getTradeRecord: { query: ask((q) => reader.getTradeRecord(q.kind, q.filter, q.orders, q.limit, q.offset)) },
  getKeys: { query: ask((q) => reader.getKeys(q.kind, q.filter, q.orders)) },
  getDataCount: { query: ask((q) => reader.getDataCount(q.kind, q.filter)) },
} as unknown as RecordTables;

/**
 * Times rise with the number, so the newest order has the highest. Odd numbers are 600000, which
 * makes 600 of the 1200, from 1 to 1199.
 */
const order = (n: number) => ({
  kid: `k${n}`,
  ordersno: n,
  ordertime: 90000 + n,
  stkcode: n % 2 ? '600000' : '000001',
});
beforeEach(async () => {
  fault = '';
  await writer.createTable('order');
  await writer.upsert(
    'order',
    Array.from({ length: 1200 }, (_, n) => order(n)),
  );
});

const sno = (rows: readonly { ordersno?: unknown }[]) => rows.map((row) => row.ordersno);

it('loaders answer a page with the count of the same condition; the latest question wins, and a fault is no empty page', async () => {
  const { OrderRecord, StockHoldRecord } = recordLoaders(() => tables);
  const loader = OrderRecord.getInstance();
  expect(OrderRecord.getInstance()).toBe(loader);
  // The default condition goes on holding beside the one that is set. Odd numbers below 10 are 1,
  // 3, 5, 7 and 9, hence a total of 5, and a page of three begins with the newest: 9, 7, 5.
  loader.setDefalutCondition({ text: 'stkcode == ?', params: ['600000'] });
  loader.setCondition('ordersno < 100');
  loader.setPagination(3, 10);
  // Not awaited on purpose: the second question has to be put while this one is open, which makes
  // this one resolve to undefined.
  const first = loader.loadData();
  loader.setCondition({ text: 'ordersno < ?', params: [10] });
  loader.setPagination(1, 3);
  const second = loader.loadData();
  expect(await first).toBeUndefined();
  expect(await second).toMatchObject({ total: 5, data: [{ ordersno: 9 }, { ordersno: 7 }, { ordersno: 5 }] });
  expect(await loader.loadFullData()).toMatchObject({ total: 5 });
  fault = '磁盘错误';
  await expect(loader.loadData()).rejects.toThrow('磁盘错误');

  const [time, code] = [
    { columnName: 'ordertime', order: 'DESC' },
    { columnName: 'stkcode', order: 'ASC' },
  ] as const;
  loader.setDefaultOrderBy([time, code]);
  loader.setOrderBy({ ...time, order: 'ASC' });
  // The chosen order takes the place of the default for the same column; the default for the other
  // column stays behind it.
  expect(loader.orderBy).toEqual([{ ...time, order: 'ASC' }, code]);
  // A page size of 0 is replaced by 5000 for orders, but kept for holdings.
  loader.setPagination(1, 0);
  StockHoldRecord.getInstance().setPagination(1, 0);
  expect([loader.pageSize, StockHoldRecord.getInstance().pageSize]).toEqual([5000, 0]);
});

it('lists read as far as they are looked at, follow what is written, and say when they can’t', async () => {
  const rows = new GridData();
  const written = new Emitter<void>();
  const told: { note: string; total: number | undefined } = { note: '', total: 0 };
  const condition = { text: 'stkcode == ?', params: ['600000'] };
  const list: OpenSource = tableSource({
    ...{ kind: 'order', tables: () => tables, clock: systemClock, condition, pageSize: 100 },
    onWritten: written.event,
  }).open({
    ...{ rows, accepts: () => true },
    tell: (note) => (told.note = note),
    total: (total) => (told.total = total),
  });
  const byTime = [{ column: 'ordertime', asc: false }];
  // Asked and at once asked again the other way round. The rows expected below begin with 1199, so
  // the later question is the one that is answered.
  list.ask?.({ condition: { text: '', params: [] }, sort: [{ column: 'ordertime', asc: true }] });
  list.ask?.({ condition: { text: '', params: [] }, sort: byTime });
  await expect.poll(() => rows.toArray().length).toBe(100);
  expect(sno(rows.toArray()).slice(0, 2)).toEqual([1199, 1197]);
  // The total counts what meets the condition, not the 100 rows read so far.
  expect(told).toEqual({ note: '', total: 600 });
  list.more?.();
  await expect.poll(() => rows.toArray().length).toBe(200);

  // An odd number, so it meets the list's condition, and the latest time, so it belongs on the
  // part already read. The total goes from 600 to 601.
  await writer.upsert('order', [order(1201)]);
  written.fire();
  await expect.poll(() => rows.get('k1201'), { timeout: 5000 }).toBeTruthy();
  expect(told.total).toBe(601);

  // the newest of all, whatever the list is sorted by
  const newest = [{ columnName: 'ordertime', order: 'DESC' }] as const;
  // Odd numbers below 500, which are 250. The search for the first row adds its own condition to
  // these: without them it would find 1201 and not 499.
  list.ask?.({ condition: { text: 'ordersno < ?', params: [500] }, sort: [{ column: 'ordertime', asc: true }] });
  expect(await list.first?.({ text: 'ordersno > ?', params: [3] }, newest)).toMatchObject({ ordersno: 499 });
  let all = 0;
  // Adds up the parts to 250, more than one page of 100, so `all` reads on past what the list
  // shows.
  for await (const part of list.all?.() ?? []) all += part.length;
  expect(all).toBe(250);

  fault = '磁盘错误';
  list.reload?.();
  // A failed reading leaves the old rows in place, and the note says from what time they are.
  await expect.poll(() => told.note).toMatch(/^本地记录读取失败：磁盘错误，为\d\d:\d\d:\d\d的记录$/);
  expect(rows.toArray().length).toBeGreaterThan(0);
  list.dispose();
});

it('what is written while a long list is read is read after it', async () => {
  const rows = new GridData();
  const written = new Emitter<void>();
  const clock = new ManualClock();
  // Set anew by each query, so it must be called after the reading it is to release has begun.
  let go = () => {};
  let readings = 0;
  const slow = {
    ...tables,
    getKeys: {
      async query() {
        readings++;
        await new Promise<void>((resolve) => (go = resolve));
        return [];
      },
    },
  } as unknown as RecordTables;
  const list = tableSource({ kind: 'order', tables: () => slow, clock, isWhole: true, onWritten: written.event }).open({
    ...{ rows, accepts: () => true, tell() {} },
  });
  // A real timer, since the manual clock doesn't run the promises that follow a released query.
  const settle = () => new Promise((resolve) => setTimeout(resolve, 5));
  list.ask?.({ condition: { text: '', params: [] }, sort: [] });
  written.fire();
  // The write came while the first reading was still open, and starts no second one beside it.
  expect(readings).toBe(1);
  go();
  await settle();
  // Once the first reading is over and the clock has moved on, the write is caught up with by one
  // more reading. Ten further seconds bring no third.
  clock.advance(2000);
  expect(readings).toBe(2);
  go();
  await settle();
  clock.advance(10_000);
  expect(readings).toBe(2);
  list.dispose();
});
