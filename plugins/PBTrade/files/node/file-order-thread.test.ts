/*
 * Runs the order file thread against real folders and checks what it hands over and what it leaves
 * on the disk. A test drops files, waits until the thread has handed them over, tells results
 * back, and then looks at the result file, the `done` folder or what the next run finds left.
 * `start` makes one run and puts it into `open`, which is closed after the test unless `end` has
 * done so. Nearly all of it goes by real time, so outcomes are polled for instead of being
 * expected at once.
 */
import { appendFileSync, closeSync, existsSync, openSync, renameSync, rmSync, writeFileSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { FoProgressStatus, installProcessLog, ManualClock } from '@ob/trade';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { orderDesk, taskDesk } from '../common/file-desks';
import type { ScanStart } from '../common/file-orders';
import { takenFileOf, takenName } from '../common/order-kinds';
import { ACCOUNT, DAY, instrHeading, instrText, OrderFolder, smallDisk, TestThread } from './order-folder.testing';

const quiet = () => {};
// Many faults are provoked on purpose here, and a log that drops everything keeps them out of the
// test output.
installProcessLog({ error: quiet, warn: quiet, silent: quiet, info: quiet, log: quiet, debug: quiet });

const RESULT = `result_instr.${DAY}.csv`;
const HEADING =
  'instr_filename,local_group_no,local_group_name,local_report_no,instr_no,instrstk_no,projectid,result,remark';
const [NOT_SENT, SENDING] = [FoProgressStatus.notExec, FoProgressStatus.process];

let folder: OrderFolder;
let open: TestThread[] = [];
beforeEach(() => {
  folder = new OrderFolder();
});
afterEach(async () => {
  // The threads still read and write in the folder, so they have to be closed before it is
  // removed.
  await Promise.all(open.map(({ thread }) => thread.close()));
  open = [];
  folder.remove();
});

/** One run of the program, from its login to its end. */
async function start(host = {}, scan: Partial<ScanStart> = {}, desk = orderDesk) {
  const run = new TestThread(host, desk);
  open.push(run);
  // `begin` opens the record, and without one `start` would only tell `cease`. The files it
  // answers with are those that earlier runs have not finished; tests find them as `left`.
  const { files, errmsg } = await run.thread.begin(folder.init());
  expect(errmsg).toBe('');
  // `true` asks for the scan that goes on watching, so files may be dropped at any later time.
  await run.thread.start(folder.scan(scan), true);
  return Object.assign(run, { left: files });
}

/**
 * The run leaves `open` first, so that `afterEach` doesn't close it a second time. A following
 * `start` on the same folder needs the record that this close gives up.
 */
async function end(run: TestThread): Promise<void> {
  open = open.filter((one) => one !== run);
  await run.thread.close();
}

/**
 * Files arrive by way of a scan and a queue, so the number is polled for. It has to match exactly:
 * one file too many fails just as one too few.
 */
const handed = (run: TestThread, count: number) =>
  vi.waitFor(() => expect(run.files).toHaveLength(count), { interval: 2, timeout: 5000 });
/**
 * The whole text of a result file, with no break behind the last row. `['instr_1.csv', 'b1',
 * '999']` becomes the file name, three commas, b1, three commas, the account, 999 and a last comma
 * for the empty remark.
 */
const resultsOf = (...rows: [file: string, no: string, result?: string][]) =>
  [HEADING, ...rows.map(([file, no, result = '0']) => `${file},,,${no},,,${ACCOUNT},${result},`)].join('\n');

it('hands over what is dropped, tells wrong rows at once, and puts the file away under its name', async () => {
  const run = await start();
  folder.drop('instr_1.csv', instrText(['a1', 'a2', 'a1']));
  await handed(run, 1);
  // The same name is used again once the first file was taken. It must count as a new file with a
  // `kid` of its own, not as more of the first.
  folder.drop('instr_1.csv', instrText(['b1']));
  await handed(run, 2);
  const [first, second] = run.files;
  // Three rows were dropped and the third repeats a1, which leaves two effective ones and one
  // invalid.
  expect(first).toMatchObject({ name: 'instr_1.csv', sum: 3, effective: 2, invalid: 1, progressStatus: NOT_SENT });
  expect(second?.kid).not.toBe(first?.kid);
  if (first) await run.tell(first, ['a1', 'a2']);
  expect(folder.read(RESULT).split('\n').slice(0, 2)).toEqual([
    HEADING,
    `instr_1.csv,,,a1,,,${ACCOUNT},200,第4行：本地报单编号“a1”与第2行重复`,
  ]);
  // Two files of one name go into the same folder of the day, so one of them gets its moment into
  // the name instead of replacing the other. The last digit of the moment is left open.
  const names = [expect.stringMatching(/^instr_1\.2024030509300000\d\.csv$/), 'instr_1.csv'];
  await vi.waitFor(() => expect(folder.names(`done/${DAY}`)).toEqual(names), 4000);
  // Nothing is left under a taken name beside the results.
  expect(folder.names()).toEqual(['done', RESULT]);
});

it('waits for the end of a file that is still being written', async () => {
  const run = await start();
  const path = join(folder.path, 'instr_1.csv');
  // The text stops in the middle of the last number. Read now, the row would say 1 where the
  // writer meant 100.
  writeFileSync(path, `${instrHeading}\n${ACCOUNT},a1,1,600000,0B,2,,10.01,1`);
  // The file is renamed when it is taken, which happens before its end is there. What follows has
  // to be appended under the taken name.
  const taken = await vi.waitFor(() => folder.names().find(takenFileOf) ?? expect.fail('not taken'), { interval: 2 });
  writeFileSync(join(folder.path, taken), '00\n', { flag: 'a' });
  await handed(run, 1);
  // 1 and the later `00` have become 100, so the row was read only after its line break had come.
  expect(run.files[0]?.data).toMatchObject({ instr: [{ data: expect.arrayContaining([100]) }] });
  // later lines are a file of their own
  writeFileSync(join(folder.path, taken), `${ACCOUNT},a2,1,600000,0B,2,,10.01,200\n`, { flag: 'a' });
  await handed(run, 2);
  expect(run.files[1]).toMatchObject({ name: 'instr_1.csv', sum: 1, data: { instr: [{ dataLine: 2 }] } });
});

it.each([false, true])(
  'sends no second row of a number that its file has had before, in speed mode: %s',
  async (isSpeedMode) => {
    const run = await start({}, { isSpeedMode });
    folder.drop('instr_1.csv', instrText(['a1']));
    await handed(run, 1);
    // The first part was handed over already, but the file still has its taken name, so the next
    // rows can be added to it.
    const taken = folder.names().find(takenFileOf)!;
    writeFileSync(
      join(folder.path, taken),
      `${ACCOUNT},a1,1,600000,0B,2,,10.01,100\n${ACCOUNT},a2,1,600000,0B,2,,10.01,100\n`,
      {
        flag: 'a',
      },
    );
    await handed(run, 2);
    // The added part has two rows. Its a1 was in the first part and is refused, and a2 goes on.
    expect(run.files[1]).toMatchObject({ sum: 2, effective: 1, invalid: 1 });
    // another file may use it again
    folder.drop('instr_1.csv', instrText(['a1']));
    await handed(run, 3);
    // Numbers are compared within one file, so the a1 of a newly dropped file is good although its
    // name is the same.
    expect(run.files[2]).toMatchObject({ effective: 1, invalid: 0 });
  },
);

it.each([false, true])(
  'sends no row of a number again that its file has had before midnight, in a file that grows all day: %s',
  async (isSingleFileMode) => {
    // the next look of the day comes after midnight
    const run = await start({}, { isSingleFileMode, isSpeedMode: isSingleFileMode, scanInterval: 500 });
    // The day changes between this moment and the one set below, while the run goes on.
    run.now = () => new Date(2024, 2, 5, 23, 59, 59);
    const name = isSingleFileMode ? `instr_${DAY}.csv` : 'instr_1.csv';
    folder.drop(name, instrText(['a1']));
    await handed(run, 1);
    const [first] = run.files;
    await run.tell(first!, ['a1']);
    run.now = () => new Date(2024, 2, 6, 0, 1);
    // All its rows have results and it is complete, so nothing of the file is left to do. Its
    // numbers must still be remembered on the new day.
    await run.thread.monitor({ datas: [{ ...first!, progressStatus: FoProgressStatus.complete }] });
    // A file that grows all day keeps its name, so no taken one is found and `name` stands in.
    const taken = folder.names().find(takenFileOf) ?? name;
    // the one that grows is written anew
    if (isSingleFileMode) folder.move(name, instrText(['a1', 'a2']).replace('10.01', '10.010'));
    else appendFileSync(join(folder.path, taken), instrText(['a1', 'a2']).slice(instrHeading.length + 1));
    // The grown file now differs in its very first row, as `replace` changes one occurrence only,
    // and so can't be taken for the old text with a line added. The other file gets both rows
    // appended. Either way a1 comes a second time and a2 for the first.
    await handed(run, 2);
    expect(run.files[1]).toMatchObject({ sum: 2, effective: 1, invalid: 1 });
  },
);

it('takes no part of a row for a whole one, however slowly its file is written, and tells what came too late', async () => {
  // The clock is moved by hand, so that waits of many seconds take a fraction of that.
  const clock = new ManualClock();
  const run = await start({ clock });
  const pass = async (seconds: number) => {
    // One second is twenty steps of 50 ms, with a real millisecond after each in which file work
    // can go on. One big jump would let the waits run out before the disk had answered.
    for (let at = 0; at < seconds * 20; at++) {
      clock.advance(50);
      await new Promise((resolve) => setTimeout(resolve, 1));
    }
  };
  // the disk takes its own time, which may be long
  const soon = (holds: () => void) => vi.waitFor(() => pass(0.05).then(holds), { interval: 2, timeout: 5000 });
  const path = join(folder.path, 'instr_1.csv');
  // The handle stays open while the file is renamed and put away, as with a slow writer. Later
  // writes reach the same file whatever its name is by then.
  const file = openSync(path, 'a');
  const write = (text: string) => writeSync(file, text);
  write(`${instrHeading}\n`);
  // Six seconds with nothing but a heading must not use the file up: the row written next still
  // arrives as the first one handed over.
  await pass(6);
  write(`${ACCOUNT},a1,1,600000,0B,2,,10.01,100\n`);
  await soon(() => expect(run.files).toHaveLength(1));
  write(`${ACCOUNT},a2,1,600000,0B,2,`);
  // The row of a2 is cut off behind a comma. However long it stays so, the number of files must
  // remain one.
  await pass(6);
  expect(run.files).toHaveLength(1);
  write(',10.01,200\n');
  await soon(() => expect(run.files).toHaveLength(2));
  // Two parts of one good row each: a2 was neither sent in halves nor refused.
  expect(run.files.map(({ sum, invalid }) => [sum, invalid])).toEqual([
    [1, 0],
    [1, 0],
  ]);
  await soon(() => expect(folder.names(`done/${DAY}`)).toEqual(['instr_1.csv']));
  // The file is in `done` by now, so this row comes too late to be sent. It is told as a third
  // file whose remark says that the part written later was not sent.
  write(`${ACCOUNT},a3,1,600000,0B,2,,10.01,300\n`);
  closeSync(file);
  await pass(31);
  await soon(() => expect(run.files[2]?.remark).toContain('后写入的部分未发送'));
});

it('tells the next run what has no result yet, and whether it may have been sent', async () => {
  const first = await start();
  folder.drop('instr_2.csv', instrText(['a1', 'a2']));
  folder.drop('instr_1.csv', instrText(['b1']));
  await handed(first, 2);
  // The order in which the two were handed over is left open, so they are sorted by name
  // downwards: `sent` is instr_2.csv and `waiting` is instr_1.csv.
  const [sent, waiting] = first.files.toSorted((a, b) => b.name.localeCompare(a.name));
  if (!sent || !waiting) throw new Error('no files');
  const { data: _data, ...record } = sent;
  // With this state on record the next run has to assume that rows may have gone out, even if no
  // result tells so.
  expect(await first.thread.monitor({ datas: [{ ...record, progressStatus: SENDING }] })).toEqual({ errmsg: '' });
  // Only a2 gets a result, which leaves a1 of this file open for the next run.
  await first.tell(sent, ['a2']);
  await end(first);

  const second = await start();
  const left = second.left.map(({ record: { name, progressStatus, successNum }, rows }) => [
    ...[name, progressStatus, successNum],
    rows.map((row) => row['local_report_no']),
  ]);
  // instr_2.csv counts one success and still misses a1. instr_1.csv was never marked as being
  // sent, so the next run may say so of b1.
  expect(left.sort()).toEqual([
    ['instr_1.csv', NOT_SENT, 0, ['b1']],
    ['instr_2.csv', SENDING, 1, ['a1']],
  ]);
  // a2 is told a second time here. It has a result from the run before, so it must not get another
  // row.
  await Promise.all([second.tell(sent, ['a1', 'a2']), second.tell(waiting, ['b1'], '999')]);
  const lines = resultsOf(['instr_2.csv', 'a2'], ['instr_2.csv', 'a1'], ['instr_1.csv', 'b1', '999']);
  expect(folder.read(RESULT)).toBe(lines);
  // What was left came as the answer to `begin`, so the scan must not hand it over again.
  expect(second.files).toEqual([]);
});

it('never reads what an earlier run took, and says that nothing was sent only of files that were its own', async () => {
  const first = await start();
  folder.drop('instr_1.csv', instrText(['a1']));
  await handed(first, 1);
  // The parts of the taken name are needed, as it carries the moment and the owner that the names
  // below are made from.
  const known = takenFileOf(folder.names().find(takenFileOf) ?? '') ?? expect.fail('not taken');
  await end(first);
  const later = { ...known, moment: '20240305093001000' };
  // None of the three is on record. Two bear the owner of this user, one later and one earlier
  // than the known file, and the third bears another owner.
  const others = [
    later,
    { ...later, moment: '20240305080000000' },
    { ...later, moment: '20240305093002000', owner: '0123abcd' },
  ];
  for (const file of others) folder.drop(takenName(file), instrText(['a1']));
  const run = await start();
  await handed(run, 3);
  const told = run.files.map(({ progressStatus, remark }) => `${progressStatus} ${remark.slice(0, 10)}`);
  const unsure = '4 上次退出前已取走，没';
  // One of the three is told as not yet read when the last run ended. For the other two the remark
  // says only that they were taken before, and what became of them stays open.
  expect(told.sort()).toEqual([unsure, unsure, '4 上次退出时尚未读取，']);
  // The three added files and the one of the first run are all put away, although none of the
  // three was read for sending.
  await vi.waitFor(() => expect(folder.names(`done/${DAY}`)).toHaveLength(4), 5000);
});

it('hands nothing over and lets nothing be sent while the record can not be written', async () => {
  const disk = smallDisk();
  // The small disk is given for the record alone, so results are written as usual.
  const run = await start({ openRecord: disk.open });
  folder.drop('instr_1.csv', instrText(['a1']));
  await handed(run, 1);
  const { data: _data, ...record } = run.files[0] ?? expect.fail('no file');
  // instr_1.csv is on record by now and instr_2.csv is not, so the full disk meets a change of
  // state as well as a new file.
  disk.isFull = true;
  folder.drop('instr_2.csv', instrText(['b1']));
  await vi.waitFor(() => expect(run.trouble).toContain('磁盘空间不足'), 5000);
  const sending = { datas: [{ ...record, progressStatus: SENDING }] };
  // The change of state is refused at once instead of waiting for room. The window goes by this
  // answer before it sends anything.
  expect((await run.thread.monitor(sending)).errmsg).toContain('磁盘空间不足');
  expect(run.files).toHaveLength(1);
  // Saving is tried again once a second, so instr_2.csv comes through without being dropped again,
  // and the trouble is taken back.
  disk.isFull = false;
  await handed(run, 2);
  expect(run.trouble).toBe('');
  await end(run);
  const next = await start();
  // The refused change left nothing on record: instr_1.csv still counts as not sent.
  expect(next.left.map(({ record: { name, progressStatus } }) => [name, progressStatus])).toEqual([
    ['instr_1.csv', NOT_SENT],
    ['instr_2.csv', NOT_SENT],
  ]);
});

it('takes no further files of a full folder once the scan was stopped', async () => {
  const disk = smallDisk();
  const run = await start({ openRecord: disk.open });
  disk.isFull = true;
  // The scan is stopped while the files are dropped, so that the next one finds all 25 at its
  // first look.
  run.thread.stop();
  for (let number = 1; number <= 25; number++) folder.drop(`instr_${number}.csv`, instrText([`a${number}`]));
  await run.thread.start(folder.scan(), true);
  await vi.waitFor(() => expect(run.trouble).toContain('磁盘空间不足'), 5000);
  // The files already taken are waiting for room in the record at this moment. Stopping must
  // neither lose them nor let further ones be taken.
  run.thread.stop();
  disk.isFull = false;
  await handed(run, 10);
  await vi.waitFor(() => expect(folder.names(`done/${DAY}`)).toHaveLength(10), 5000);
  // Ten of the 25 were taken and are now in `done`. The other 15 keep the names they were dropped
  // with, for whoever scans next.
  expect(folder.names().filter((name) => name.startsWith('instr_'))).toHaveLength(15);
});

it('keeps results that can not be written, cuts off half a line and writes each once', async () => {
  const disk = smallDisk();
  const first = await start({ openResult: disk.open });
  folder.drop('instr_1.csv', instrText(['a1', 'a2', 'a3', 'a4']));
  await handed(first, 1);
  const file = first.files[0] ?? expect.fail('no file');
  await first.tell(file, ['a1']);
  disk.isFull = true;
  // This promise settles when the row is in its file, which can't happen while the disk is full,
  // so it is not awaited.
  void first.tell(file, ['a2']);
  await vi.waitFor(() => expect(first.trouble).toMatch(/反馈文件.*磁盘空间不足/), 5000);
  // The full disk has taken part of the row of a2, so the file ends in half a line.
  expect(folder.read(RESULT).length).toBeGreaterThan(resultsOf(['instr_1.csv', 'a1']).length);
  void first.tell(file, ['a3']);
  // a2 and a3 are on record but not in the file, which makes two. `finish` stops waiting after 2.5
  // seconds and tells their number.
  const { errmsg } = await first.thread.finish();
  expect(errmsg).toMatch(/^2条文件单反馈未写入/);
  await end(first);

  // `begin` writes what is on record and not yet in the file. This run has an ordinary disk.
  const second = await start();
  await second.tell(file, ['a4']);
  const rows = ['a1', 'a2', 'a3', 'a4'].map((no): [string, string] => ['instr_1.csv', no]);
  // The half line of a2 is gone, and each of the four rows is there once, in the order told.
  expect(folder.read(RESULT)).toBe(resultsOf(...rows));
});

it('makes a deleted result file again, and goes on below what a spreadsheet has saved', async () => {
  const run = await start();
  folder.drop('instr_1.csv', instrText(['a1', 'a2', 'a3']));
  await handed(run, 1);
  const file = run.files[0] ?? expect.fail('no file');
  await run.tell(file, ['a1']);
  rmSync(join(folder.path, RESULT));
  // The new file starts with the heading and a2. The row of a1 was written once and does not come
  // back.
  await run.tell(file, ['a2']);
  expect(folder.read(RESULT)).toBe(resultsOf(['instr_1.csv', 'a2']));
  // The file is saved again with a line break at its end. The next row must follow it directly,
  // with no empty line between.
  folder.drop(RESULT, `${folder.read(RESULT)}\n`);
  await run.tell(file, ['a3']);
  expect(folder.read(RESULT)).toBe(resultsOf(['instr_1.csv', 'a2'], ['instr_1.csv', 'a3']));
});

it('gives each account of the user a file, and none to a name that a dropped file has made up', async () => {
  const run = await start({}, { fileConfig: { ...folder.scan().fileConfig, exportFileMode: 'split' } });
  // Used in a file name, this would lead out of the folder. Only accounts that the user has get a
  // file of their own, so the row of this one shows up in the common file.
  const path = '/../../x';
  folder.drop('instr_1.csv', `${instrText(['a1'])}${path},a2,1,600000,0B,2,,10.01,100\n`);
  await handed(run, 1);
  await run.tell(run.files[0] ?? expect.fail('no file'), ['a1']);
  await vi.waitFor(() => expect(folder.read(RESULT)).toContain(path), 5000);
  expect(folder.read(`result_instr_${ACCOUNT}.${DAY}.csv`)).toBe(resultsOf(['instr_1.csv', 'a1']));
});

it('begins a new record with the day, and finishes what is left of the last one', async () => {
  const run = await start();
  folder.drop('instr_1.csv', instrText(['a1', 'a2']));
  folder.drop('instr_2.csv', instrText(['b1']));
  await handed(run, 2);
  const [one, two] = run.files.toSorted((a, b) => a.name.localeCompare(b.name));
  if (!one || !two) throw new Error('no files');
  await run.tell(one, ['a1']);
  await run.tell(two, ['b1']);
  // instr_2.csv is complete before midnight. instr_1.csv still lacks the result of a2, and this is
  // what the new day has to take over.
  const { data: _data, ...record } = two;
  await run.thread.monitor({ datas: [{ ...record, progressStatus: FoProgressStatus.complete }] });
  run.now = () => new Date(2024, 2, 6, 0, 1);
  await run.tell(one, ['a2']);
  // The result goes into the file of the day on which it is told, with a heading of its own. The
  // a1 of the day before stays where it was.
  expect(folder.read('result_instr.20240306.csv')).toBe(resultsOf(['instr_1.csv', 'a2']));
  await end(run);
  expect(existsSync(folder.logs.replace(DAY, '20240306'))).toBe(true);
  // a clock that was set back doesn't bring the last day back
  const next = await start();
  // instr_1.csv is carried over because it was never set to complete, though both its rows have
  // results and none is left. instr_2.csv is not.
  expect(next.left.map(({ record: { name }, rows }) => [name, rows.length])).toEqual([['instr_1.csv', 0]]);
});

it('tells that a folder is missing, and reads it when it is there again', async () => {
  const run = await start();
  renameSync(folder.path, `${folder.path}-away`);
  await vi.waitFor(() => expect(run.trouble).toContain('无法读取'), 12_000);
  // The scan keeps looking while the folder is away, so no new `start` is needed once it is back.
  renameSync(`${folder.path}-away`, folder.path);
  folder.drop('instr_1.csv', instrText(['a1']));
  await vi.waitFor(() => expect(run.files).toHaveLength(1), 12_000);
  expect(run.trouble).toBe('');
}, 30_000);

it('lets one terminal of a user read at a time', async () => {
  const first = await start();
  const second = new TestThread();
  // Asked while the first run still has the record. Opening waits for a while, so the answer comes
  // after that run has ended and is a good one.
  const asked = second.thread.begin(folder.init());
  await end(first);
  expect((await asked).errmsg).toBe('');
  const third = new TestThread();
  // The second run keeps the record this time, so the third one is refused.
  expect((await third.thread.begin(folder.init())).errmsg).toContain('另一个终端');
  await second.thread.close();
});

it('leaves a folder to the terminal that reads it, and takes nothing from it until that one is done', async () => {
  const first = await start();
  folder.drop('instr_1.csv', instrText(['a1']));
  await handed(first, 1);
  const other = new TestThread();
  open.push(other);
  // Another user has another folder for the record, so `begin` succeeds here and the only thing
  // both want is the folder of orders.
  await other.thread.begin(folder.init({ userDirPath: folder.logs.replace(/7$/, '8') }));
  await other.thread.start(folder.scan(), true);
  await vi.waitFor(() => expect(other.trouble).toContain('另一个终端正在扫描该文件夹'), 5000);
  expect(other.files).toEqual([]);
  // The first thread is stopped and not closed: stopping alone has to give the folder up, once
  // what was taken is put away.
  first.thread.stop();
  folder.drop('instr_2.csv', instrText(['b1']));
  await handed(other, 1);
  expect([other.files[0]?.name, other.trouble]).toEqual(['instr_2.csv', '']);
});

it('leaves its folder to the next terminal when it has ended, whatever it is still asked for', async () => {
  const first = await start();
  await end(first);
  // A closed thread can still be asked to scan. If it took hold of the folder again, the run after
  // it would wait in vain.
  await first.thread.start(folder.scan(), true);
  await new Promise((resolve) => setTimeout(resolve, 100));
  const next = await start();
  folder.drop('instr_1.csv', instrText(['a1']));
  await handed(next, 1);
});

it('reads on in a file that grows all day where the terminal of another user has come to', async () => {
  const mode = { isSingleFileMode: true, isSpeedMode: true };
  const name = `instr_${DAY}.csv`;
  const sent: string[] = [];
  const other = folder.logs.replace(/7$/, '8');
  for (const [logs, no] of [
    [folder.logs, 'a1'],
    [other, 'a2'],
    [folder.logs, 'a3'],
    // a shorter one takes its place while the other one reads
    [other, 'b1'],
    [folder.logs, 'b2'],
  ] as const) {
    // a1 and b1 begin a new file, and the others add one row without the heading.
    if (no.endsWith('1')) folder.drop(name, instrText([no]));
    else appendFileSync(join(folder.path, name), instrText([no]).slice(instrHeading.length + 1));
    const run = new TestThread();
    open.push(run);
    await run.thread.begin(folder.init({ userDirPath: logs }));
    await run.thread.start(folder.scan(mode), true);
    await handed(run, 1);
    // Each run is a new thread that should find exactly one new row, even if another user's run
    // has read the rows before it.
    sent.push(...(run.files[0]?.minModeData ?? []));
    await end(run);
  }
  // The first user last read up to a3, in a file that b1 has since replaced. Its next run must
  // still send b2 alone, without repeating b1.
  expect(sent.map((text) => text.match(/\b[ab]\d\b/g)?.join())).toEqual(['a1', 'a2', 'a3', 'b1', 'b2']);
});

it('takes files of tasks with a thread of their own, also from the folder of orders', async () => {
  folder.drop('task_new.2.csv', `projectid,local_task_no\n${ACCOUNT},T1\n${ACCOUNT},T1\n`);
  folder.drop('task_cancel.1.csv', `project_id,local_cancel_no,local_task_no\n${ACCOUNT},C1,\n`);
  folder.drop('instr_1.csv', instrText(['a1']));
  // Both threads scan the same folder at the same time. Each desk locks it under a worker name of
  // its own, so neither shuts the other out.
  const orders = await start();
  const tasks = await start({}, {}, taskDesk);
  await handed(tasks, 2);
  await handed(orders, 1);
  expect([...orders.files, ...tasks.files].map(({ name, type, effective }) => [name, type, effective])).toEqual([
    ['instr_1.csv', '1', 1],
    ['task_new.2.csv', '1', 1],
    ['task_cancel.1.csv', '3', 0],
  ]);
  // A file that was taken has a name beginning with `processing` until it is put away.
  await vi.waitFor(() => expect(folder.names().filter((name) => name.startsWith('processing'))).toEqual([]), 5000);
  const told = () =>
    [`task_new.${DAY}.csv`, `task_cancel.${DAY}.csv`].map((name) => folder.read(`result_${name}`).split('\n')[1]);
  const faults = [`${ACCOUNT},T1,200,第3行：本地任务编号“T1”与第2行重复`, `${ACCOUNT},C1,200,第2行：本地任务编号为空`];
  await vi.waitFor(() => expect(told()).toEqual(faults), 5000);
});

/**
 * The text of a task file with one row and no line break at its end, so a reader has to wait for
 * that end. `task('local_modify_no', 'M1')` gives M1 as the number of the change and T1 as the
 * task it is for.
 */
const task = (number: string, no: string, name = 'T1') =>
  `projectid,${number}${number === 'local_task_no' ? '' : ',local_task_no'}\n${ACCOUNT},${no}${no === name ? '' : `,${name}`}`;

it.each([
  [
    'changes of tasks',
    taskDesk,
    { 'task_modify.1.csv': task('local_modify_no', 'M1'), 'task_modify.2.csv': `${task('local_modify_no', 'M2')}\n` },
  ],
  [
    'what creates, stops and changes a task',
    taskDesk,
    {
      'task_new.1.csv': task('local_task_no', 'T1'),
      'task_cancel.2.csv': `${task('local_cancel_no', 'C1')}\n`,
      'task_modify.3.csv': `${task('local_modify_no', 'M1')}\n`,
    },
  ],
  [
    'orders and what takes them back',
    orderDesk,
    {
      'instr_1.csv': instrText(['a1']).trimEnd(),
      'cancel_2.csv': `local_cancel_no,group_flag,local_no,projectid\nC1,0,a1,${ACCOUNT}\n`,
    },
  ],
])('hands over %s in their order, also where the end of the earlier one is waited for', async (_name, desk, files) => {
  const names = Object.keys(files);
  const scan = { scanInterval: 50 };
  for (const [name, text] of Object.entries(files).slice(0, 1)) folder.drop(name, text);
  const run = await start({}, scan, desk);
  // The first text has no line break at its end, so it is taken but not yet handed over when the
  // others are dropped.
  await vi.waitFor(() => expect(folder.names()).not.toContain(names[0]), 5000);
  // the scan begins anew, as it does when accounts change
  await run.thread.start(folder.scan(scan), true);
  // These end with a break and could be handed over at once. They have to queue behind the first
  // one, even though it was taken by the scan before.
  for (const [name, text] of Object.entries(files).slice(1)) folder.drop(name, text);
  await handed(run, names.length);
  expect(run.files.map(({ name }) => name)).toEqual(names);
});

it.each([
  ['another task', 'task_new.1.csv', task('local_task_no', 'T1'), 'T2'],
  ['a task that is to be changed', 'task_modify.1.csv', task('local_modify_no', 'M1'), 'T1'],
])('hands over what stops %s while the end of a file is waited for', async (_name, first, text, stopped) => {
  const run = await start({}, {}, taskDesk);
  folder.drop(first, text);
  await vi.waitFor(() => expect(folder.names()).not.toContain(first), 5000);
  // This file is whole and may go ahead: T2 has nothing to do with the waiting task, and stopping
  // T1 should not wait for a change to it. In the test above the cancellation of T1 had to wait,
  // since the file before it creates T1.
  folder.drop('task_cancel.2.csv', `${task('local_cancel_no', 'C1', stopped)}\n`);
  await handed(run, 2);
  expect(run.files.map(({ name }) => name)).toEqual(['task_cancel.2.csv', first]);
});
