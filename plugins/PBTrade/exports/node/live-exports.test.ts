/*
 * Checks what live export threads leave in a real folder. A test fills folder.tables with the
 * records that exist at the start, calls begin with settings, hands in later states through push
 * and lets time go by with pass. Then it compares the rows of the files and folder.told, the list
 * of troubles told so far. Replacing folder.openFile makes writing fail, and setting it to
 * undefined lets files open again. Rows written together stand with the highest number first, so
 * their order also shows what was written in one go.
 */
import { appendFileSync, existsSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { TradeRow } from '@ob/trade';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { smallDisk } from '../../files/node/order-folder.testing';
import type { LiveExportInit } from '../common/live-exports';
import { DAY, ExportFolder, order } from './export-folder.testing';

for (const level of ['error', 'info', 'log'] as const) vi.spyOn(console, level).mockImplementation(() => {});

let folder: ExportFolder;
beforeEach(() => {
  folder = new ExportFolder();
});
afterEach(() => folder.remove());

const orders = `order.${DAY}.csv`;

it('has each record as it was when the export began, and each later state once, also after a kill', async () => {
  // Order 9 belongs to product 3, which the settings don't cover, so it must be missing from the
  // rows below.
  folder.tables['miniOrder'] = [order(1), order(2), order(9, { projectid: 3001, fundid: 3 })];
  expect(await folder.thread.begin(folder.init())).toEqual({ status: 'start', errmsg: '' });
  await folder.pass();
  expect(folder.rows(orders)).toEqual(['2', '1']);
  // The changed matchqty makes this a new state of order 1. It is added as a second row, and the
  // first one stays as it was.
  const done = order(1, { matchqty: '100' });
  folder.push('mini.order', done, order(3));
  await folder.pass();
  // the firm sends all of them again
  folder.push('mini.order', order(2), done, order(3));
  await folder.pass();
  expect(folder.rows(orders)).toEqual(['2', '1', '3', '1']);

  // A process killed while it appends leaves a torn last line like this. The next thread can't go
  // on from there: it has to begin the file whole, which also brings order 1 back to a single row.
  appendFileSync(join(folder.path, orders), '\n,,,,half a li');
  folder.tables['miniOrder'] = [done, order(2), order(3), order(4)];
  await folder.newThread().begin(folder.init());
  await folder.pass();
  expect(folder.rows(orders)).toEqual(['4', '3', '2', '1']);
  // Whatever else the threads put beside the files while they wrote must be gone by now.
  expect(folder.names.filter((name) => !name.endsWith('.csv'))).toEqual([]);
});

it('keeps what a file does not take, tells what it is, and leaves no half row on a full disk', async () => {
  folder.tables['miniOrder'] = [order(1)];
  await folder.thread.begin(folder.init());
  await folder.pass();
  // From here each opening fails with EBUSY, so rows pile up in the thread while the file keeps
  // its single row.
  folder.openFile = async (path) => {
    throw Object.assign(new Error('busy'), { code: 'EBUSY', path });
  };
  folder.push('mini.order', order(2));
  // Three seconds are less than the five (MOMENT in live-file.ts) that a failure has to last
  // before it is told.
  await folder.pass(3000);
  // who reads a file holds it for a moment
  expect(folder.told).toEqual([]);
  // Five orders, twelve seconds apart, bring many more failed attempts, but the same trouble may
  // be told only once.
  for (let sno = 3; sno < 8; sno++) {
    folder.push('mini.order', order(sno));
    await folder.pass(12_000);
  }
  expect(folder.told).toEqual([`${join(folder.path, orders)}导出失败，文件被其他程序占用`]);
  const disk = smallDisk();
  disk.isFull = true;
  folder.openFile = disk.open;
  // One second is the pause after a failed attempt, so this pass is long enough for another one.
  // It fails for a different cause, which is told although the file was in trouble already.
  await folder.pass(1000);
  expect(folder.told.at(-1)).toContain('磁盘空间不足');
  expect(folder.rows(orders)).toEqual(['1']);
  disk.isFull = false;
  await folder.pass(1000);
  // The rows 2 to 7 waited through both troubles and come in one append, after the row that was
  // there. The empty text then says that the trouble is over.
  expect(folder.rows(orders)).toEqual(['1', '7', '6', '5', '4', '3', '2']);
  expect(folder.told.at(-1)).toBe('');
});

it('begins a file anew when it was taken away and after midnight, and finishes the one of the day before', async () => {
  const pRecTs = folder.clock.now();
  folder.tables['miniOrder'] = [order(1, { pRecTs })];
  await folder.thread.begin(folder.init({ endLineBreak: true }));
  await folder.pass();
  // With its file gone the thread starts a new one from what comes next: order 1, which was
  // written before, isn't brought back.
  rmSync(join(folder.path, orders));
  folder.push('mini.order', order(2, { pRecTs }));
  await folder.pass();
  expect(folder.rows(orders)).toEqual(['2']);

  // Order 3 can't be written now and is still waiting when the day changes.
  folder.openFile = async () => Promise.reject(Object.assign(new Error('busy'), { code: 'EBUSY' }));
  folder.push('mini.order', order(3, { pRecTs }));
  await folder.pass();
  // This goes past midnight. Order 3 must still reach the file of the day it came on, not that of
  // the new day.
  folder.clock.advance(14 * 3_600_000);
  folder.openFile = undefined;
  await folder.pass(1200);
  // a line that was dropped brings all of them again, and the firm settles those of yesterday
  const came = { pRecTs: folder.clock.now() };
  // All three carry a pRecTs of the new day, but 2 and 3 were known the day before. They are kept
  // out of the new file, and since the old one is finished, the later state of order 3 isn't added
  // there either. Only order 4 is new.
  folder.push('mini.order', order(2, came), order(3, { ...came, orderstatus: 'G' }), order(4, came));
  await folder.pass();
  expect(folder.rows(orders)).toEqual(['2', '3']);
  expect(folder.rows('order.20270105.csv')).toEqual(['4']);
  expect(folder.text(orders).endsWith('\n')).toBe(true);
});

it("has none of yesterday's orders in today's file when this machine's midnight comes first", async () => {
  // The time that the thread gets from the server is now five seconds behind folder.clock.
  folder.behind = 5000;
  // Shortly before midnight: the first pass still writes the file of DAY, and the 61 seconds of
  // the second lead into the next day.
  folder.clock.advance(13 * 3_600_000 + 59 * 60_000);
  folder.tables['order'] = [order(1, { orderdate: 20270104, ordertime: 93000 })];
  // With rows set to 'records' the orders come from the table and topic 'order' instead of
  // 'miniOrder' and 'mini.order', and they carry a date of their own.
  await folder.thread.begin(folder.init({}, { rows: 'records' }));
  await folder.pass();
  expect(folder.rows(orders)).toEqual(['1']);
  await folder.pass(61_000);
  expect(folder.rows('order.20270105.csv')).toEqual([]);
  // A new state that arrives today of an order dated yesterday: its orderdate keeps it out of
  // today's file.
  folder.push('order', order(1, { orderdate: 20270104, ordertime: 93000, orderstatus: 'G' }));
  folder.push('order', order(2, { orderdate: 20270105, ordertime: 1 }));
  await folder.pass();
  expect(folder.rows('order.20270105.csv')).toEqual(['2']);
});

it('gives each account a file of its own, those without rows too, and nobody else', async () => {
  // The projectid of order 2 reads like a path and equals no account, so it must neither name a
  // file nor count as 1002. Account 3001 isn't among those exported. That leaves the files of 1002
  // and 2001 without rows.
  folder.tables['miniOrder'] = [order(1), order(2, { projectid: '../../1002' }), order(3, { projectid: 3001 })];
  await folder.thread.begin(
    folder.init(
      {},
      {
        fileConfig: { exportFileMode: 'split', exportFileCode: 'utf8' },
      },
    ),
  );
  await folder.pass();
  expect(folder.names).toEqual([1001, 1002, 2001].map((account) => `order_${account}.${DAY}.csv`));
  expect(folder.names.map((name) => folder.rows(name))).toEqual([['1'], [], []]);
});

it('shares a folder with other terminals, but no file: who comes later has it when the other one has ended', async () => {
  folder.tables['miniOrder'] = [order(1), order(2, { projectid: 2001, fundid: 2 })];
  const split = { fileConfig: { exportFileMode: 'split', exportFileCode: 'utf8' } };
  // Settings that tick orders for the given products only. Product 1 has the accounts 1001 and
  // 1002, product 2 has 2001.
  const of = (...funds: number[]) => ({
    ...folder.init({}, split),
    exportUserConfig: Object.fromEntries(funds.map((fund) => [fund, { orderFlag: true }])),
  });
  await folder.thread.begin(of(1));
  await folder.pass();
  const told: string[] = [];
  const other = folder.another(told);
  await other.begin(of(1, 2));
  // Seven seconds are more than a failure may last untold, so the other terminal has to name the
  // file it can't get. That of 2001 is held by nobody and is written at once.
  await folder.pass(7000);
  expect(folder.rows(`order_2001.${DAY}.csv`)).toEqual(['2']);
  expect(told.at(-1)).toContain(`order_1001.${DAY}.csv导出失败，另一个终端正在更新该文件`);
  // each hears of the same orders
  folder.push('mini.order', order(3));
  // The push above reaches folder.thread alone, so the other thread is handed the same order
  // directly. Only the holder of the file may write it, hence a single row 3.
  other.hear({ buffer: [{ type: 'FINAL', payload: { topic: 'mini.order', data: [order(3)], mid: 9 } }] });
  await folder.pass(1200);
  expect(folder.rows(`order_1001.${DAY}.csv`)).toEqual(['1', '3']);
  await folder.thread.close();
  await folder.pass(1200);
  // The order turns from 1, 3 to 3, 1 because the new holder begins the file whole instead of
  // adding to what it finds.
  expect([folder.rows(`order_1001.${DAY}.csv`), told.at(-1)]).toEqual([['3', '1'], '']);
  await other.close();
});

it('keeps its files from a terminal that waits for them while accounts come and go, but not those of an account that went', async () => {
  folder.tables['miniOrder'] = [order(1), order(2, { projectid: 1002 })];
  const split = { fileConfig: { exportFileMode: 'split', exportFileCode: 'utf8' } };
  const of = (given: LiveExportInit) => ({ ...given, exportUserConfig: { 1: { orderFlag: true } } });
  const all = folder.init({}, split);
  await folder.thread.begin(of(all));
  await folder.pass();
  const told: string[] = [];
  const other = folder.another(told);
  await other.begin(of(all));
  await folder.pass(7000);
  expect(told.at(-1)).toContain(`order_1002.${DAY}.csv导出失败`);
  // a long day takes a while to read
  const loaded = folder.holdTables();
  // The same settings without account 1002, whose file must be given up while that of 1001 is
  // kept.
  await folder.thread.begin(of({ ...all, asset: all.asset.filter(({ projectid }) => projectid !== 1002) }));
  await folder.pass(3000);
  loaded();
  await folder.pass(9000);
  expect(folder.told).toEqual([]);
  expect(told.at(-1)).toContain(`order_1001.${DAY}.csv导出失败`);
  // The other terminal no longer complains about 1002, so it has got that file.
  expect(told.at(-1)).not.toContain(`order_1002`);
  await other.close();
});

it('tells how much of new issues can be bought with the money that accounts have now', async () => {
  const issue = { market: '9', stkcode: '889991', stktype: '0', lowerprice: 10, applyqtymax: 950_000 };
  const money = (instravl: string) => ({ kid: 'a', projectid: 1001, fundid: 1, instravl });
  // A full export settles only when it is written, so amounts can read the file right after begin
  // without a pass.
  const init = folder.init({ handle: 'cease', isFullExport: true }, { ipoInfo: [issue] });
  const amounts = async () => {
    await folder.thread.begin({ ...init, exportUserConfig: { 1: { newstkFlag: true } } });
    // The first line holds the column names and is dropped; the amount is the last column of each
    // row.
    const [, ...rows] = folder.text(`newstk.${DAY}.csv`).split('\n');
    return rows.map((row) => row.split(',').at(-1));
  };
  folder.tables['miniAsset'] = [money('5678.9')];
  // 5678.9 at a price of 10 pays for 567, cut down to whole hundreds: 500. The second row is
  // account 1002, for which there is no money.
  expect(await amounts()).toEqual(['500', '0']);
  folder.push('mini.asset', money('2345'));
  // The table still has 5678.9, but the pushed 2345 counts: 234 becomes 200.
  expect(await amounts()).toEqual(['200', '0']);

  // a file that is open elsewhere when exports start comes later
  folder.openFile = async () => Promise.reject(Object.assign(new Error('busy'), { code: 'EBUSY' }));
  folder.push('mini.asset', money('100'));
  await folder.thread.begin({
    ...folder.init({}, { ipoInfo: [issue] }),
    exportUserConfig: { 1: { newstkFlag: true } },
  });
  await folder.pass();
  expect(folder.told.at(-1)).toContain('文件被其他程序占用');
  folder.openFile = undefined;
  await folder.pass(5000);
  // 100 pays for 10, less than one hundred, so the amount is 0. The file came by itself once it
  // could be opened, without another push.
  expect([folder.text(`newstk.${DAY}.csv`).split('\n')[1], folder.told.at(-1)]).toEqual(['1001,9,889991,10,0', '']);
});

it('writes closing files once when their time comes, later only those that are missing, and until they are written', async () => {
  // Settings with live export off and a single closing time at half past the given hour. The clock
  // stands at about ten, so '09' is over at the start and '10' is still to come.
  const closing = (hh: string) => ({
    ...folder.init({ handle: '', closeMarketTime: [{ hh, mm: '30' }] }),
    exportUserConfig: { 1: { orderFlag: true, matchFlag: true } },
    exportStore: { exportTime: { realTime: { isCheck: false }, after: { isCheck: true, time: 1000 } } },
  });
  const timed = `order.${DAY}DE.csv`;
  folder.tables['miniOrder'] = [order(1)];
  // For a closing time that was over at the start, a file that exists is left alone, and only the
  // missing one for matches is written.
  writeFileSync(join(folder.path, timed), 'of an earlier run');
  expect(await folder.thread.begin(closing('09'))).toEqual({ status: 'cease', errmsg: '' });
  await folder.pass(1000);
  expect(folder.text(timed)).toBe('of an earlier run');
  expect(existsSync(join(folder.path, `match.${DAY}DE.csv`))).toBe(true);

  await folder.thread.begin(closing('10'));
  await folder.pass(1000);
  expect(folder.text(timed)).toBe('of an earlier run');
  folder.openFile = async () => Promise.reject(Object.assign(new Error('busy'), { code: 'EBUSY' }));
  // Now 10:30 comes while the thread is running, so the file of the earlier run has to be
  // replaced, but it can't be opened.
  folder.clock.advance(30 * 60_000);
  await folder.pass(1000);
  expect(folder.told.at(-1)).toContain('定时导出未完成');
  folder.openFile = undefined;
  folder.push('mini.order', order(2));
  await folder.pass(1000);
  // Order 2 came after the closing time but before the file was written. The retry takes the rows
  // as they are then, so it is included.
  expect([folder.rows(timed), folder.told.at(-1)]).toEqual([['2', '1'], '']);
});

it('answers to a full export when it is written, or says what is not', async () => {
  folder.tables['miniOrder'] = [order(1)];
  const full = folder.init({ handle: 'cease', isFullExport: true });
  expect(await folder.thread.begin(full)).toEqual({ status: 'cease', errmsg: '' });
  expect(folder.rows(orders)).toEqual(['1']);
  // A plain file stands where the folder should be, so nothing can be created in it, and the
  // answer has to name what wasn't written.
  writeFileSync(join(folder.path, 'file'), '');
  const into = { ...full, exportConfig: { ...full.exportConfig, filePath: join(folder.path, 'file') } };
  expect((await folder.thread.begin(into)).errmsg).toContain('order.');
});

it('never answers like one who has written what other settings kept it from, or what came before any', async () => {
  const queried = { exportSource: 'after', exportFileName: 'credit_asset', data: [] } as const;
  expect((await folder.thread.writeQueried(queried)).errmsg).toContain('重新启动');
  await folder.thread.begin(folder.init());
  await folder.pass();
  // Not awaited, so that the next begin overtakes it. Its promise must still settle, and with an
  // error, since its files were not written.
  const full = folder.thread.begin(folder.init({ handle: 'cease', isFullExport: true }));
  await folder.thread.begin(folder.init({ handle: 'cease' }));
  expect((await full).errmsg).toContain('全量导出未进行');
});

it('writes what has become of tasks when that has changed, and says so', async () => {
  await folder.thread.begin(folder.init());
  const row = { projectid: 1001, local_task_no: 'T1' };
  const write = async (data: TradeRow[]) => {
    const queried = { exportSource: 'realTime', exportFileName: 'task_detail', data, isKept: true } as const;
    // Cuts the path and size off each text, leaving the time of change and the number of rows
    // added.
    return (await folder.thread.writeQueried(queried)).written?.map((text) => text.replace(/.*\.csv(大小\d+)?/, ''));
  };
  const time = expect.stringMatching(/^，修改时间\d\d:\d\d:\d\d\.\d{3}$/);
  // Even no rows make a file the first time. The same row again changes nothing, so nothing is
  // written and the list is empty.
  expect([await write([]), await write([row]), await write([row])]).toEqual([[time, '新增0条'], [time, '新增1条'], []]);
  // With the file gone the unchanged row counts as unwritten again.
  rmSync(join(folder.path, `task_detail.${DAY}.csv`));
  expect(await write([row])).toHaveLength(2);
});
