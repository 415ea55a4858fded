/*
 * Runs the reading thread on the one file of a day while that file grows, is replaced, loses its
 * copy or its record, or meets a full disk or a new day. Tests write bytes to the file, set the
 * thread going through start or scan, and compare all rows handed over so far with what they
 * expect. start closes the run before it, so calling it again is a restart on the same folder. The
 * waits are in real time.
 */
import { appendFileSync, existsSync, readFileSync, renameSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { installProcessLog, textOf } from '@ob/trade';
import iconv from 'iconv-lite';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ACCOUNT, DAY, OrderFolder, smallDisk, TestThread } from './order-folder.testing';

const quiet = () => {};
installProcessLog({ error: quiet, warn: quiet, silent: quiet, info: quiet, log: quiet, debug: quiet });

const HEADING = 'projectid,local_report_no,qty,remark\n';
const row = (no: string, qty = 100) => `${ACCOUNT},${no},${qty},组合\n`;
const gbk = (text: string) => iconv.encode(text, 'gbk');

let folder: OrderFolder;
let path: string;
let copy: string;
let run: TestThread | undefined;
beforeEach(() => {
  folder = new OrderFolder();
  path = join(folder.path, `instr_${DAY}.csv`);
  copy = join(folder.path, 'done', DAY, `done_instr_${DAY}.csv`);
});
afterEach(async () => {
  await run?.thread.close();
  folder.remove();
});

async function start(maxReadSize = 32_768, host = {}): Promise<TestThread> {
  await run?.thread.close();
  run = new TestThread(host);
  await run.thread.begin(folder.init({ bfCacheDequeueTime: 1 }));
  await scan(run, maxReadSize);
  return run;
}

function scan({ thread }: TestThread, maxReadSize = 32_768, scanInterval = 0): Promise<void> {
  const fileConfig = { importFileCode: 'gb2312', exportFileCode: 'gb2312', exportFileMode: 'merge' };
  const read = { isSingleFileMode: true, isSpeedMode: true, maxReadSize, scanInterval, fileConfig };
  return thread.start(folder.scan(read), true);
}

/** Numbers and quantities of all rows that were handed over. */
function rowsOf({ files }: TestThread): string[] {
  return files.flatMap(({ minModeData = [] }) =>
    minModeData.flatMap((text) => {
      const [heading, ...lines] = text.split('\n');
      // Each text has to repeat the heading, also when its rows come from the middle of the file.
      expect(`${heading}\n`).toBe(HEADING);
      return lines.filter(Boolean).map((line) => {
        // The two Chinese characters at the end show that the line is whole and was decoded
        // rightly. From "1001,a1,100,组合" cells 1 and 2 then give "a1 100".
        expect(line).toMatch(/,组合$/);
        return textOf(line.split(',').slice(1, 3).join(' '));
      });
    }),
  );
}

/**
 * Compares the whole list, so a missing, doubled or misplaced row fails; one that comes later is
 * noticed by the next call.
 */
const handed = (reader: TestThread, rows: string[]) =>
  vi.waitFor(() => expect(rowsOf(reader)).toEqual(rows), { interval: 5, timeout: 3000 });
/**
 * Gives the reader time to do what it shouldn't, where there is nothing to wait for.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 100));

/** Has handed over one line, while the next one waits for the disk. */
async function startHeldUp() {
  writeFileSync(path, gbk(HEADING + row('a1')));
  const disk = smallDisk();
  const reader = await start(undefined, { openRecord: disk.open });
  await handed(reader, ['a1 100']);
  disk.isFull = true;
  appendFileSync(path, gbk(row('a2')));
  await vi.waitFor(() => expect(reader.trouble).toContain('磁盘空间不足'));
  return { reader, disk };
}

it('reads on where it has come to, also after a restart, and hands no line over before its end', async () => {
  writeFileSync(path, '');
  const first = await start(64);
  // Heading and rows take 37 + 3 × 17 = 88 bytes in GBK, more than the 64 of one read, which ends
  // inside a2.
  appendFileSync(path, gbk(HEADING + row('a1') + row('a2') + row('a3')));
  await handed(first, ['a1 100', 'a2 100', 'a3 100']);
  // cut in the middle of a character
  const bytes = gbk(row('a4', 200));
  appendFileSync(path, bytes.subarray(0, -2));
  await settled();
  appendFileSync(path, bytes.subarray(-2));
  await handed(first, ['a1 100', 'a2 100', 'a3 100', 'a4 200']);
  expect(readFileSync(copy)).toEqual(readFileSync(path));

  const second = await start();
  appendFileSync(path, gbk(row('a5')));
  // The new run starts with an empty list, so a5 alone means that the four earlier rows weren't
  // sent again.
  await handed(second, ['a5 100']);
});

it.each([
  ['reads what was added in the last moment of a day', new Date(2024, 2, 6, 0, 0, 1), ['a2 100', 'a3 100', 'a4 100']],
  ['sends nothing that was added while the computer slept until another day', new Date(2024, 2, 6, 9, 0), []],
])('%s before it goes on with the file of the next', async (_name, now, added) => {
  writeFileSync(path, gbk(HEADING + row('a1')));
  const reader = await start(64);
  await handed(reader, ['a1 100']);
  // With 500 ms between two looks, the new lines and the change of the clock come before the next
  // one; at 0, a2 could be read while it is still the old day.
  await scan(reader, 64, 500);
  await settled();
  appendFileSync(path, gbk(row('a2') + row('a3') + row('a4')));
  writeFileSync(join(folder.path, 'instr_20240306.csv'), gbk(HEADING + row('b1')));
  // it can't be reached at midnight
  renameSync(folder.path, `${folder.path}.away`);
  reader.now = () => now;
  await vi.waitFor(() => expect(reader.trouble).toContain('不存在'));
  renameSync(`${folder.path}.away`, folder.path);
  // The old file's lines come before b1: a second after midnight they still count, at nine o'clock
  // they are left out.
  await handed(reader, ['a1 100', ...added, 'b1 100']);
});

it('says of lines that came while the computer slept until another day that they are not sent', async () => {
  writeFileSync(path, gbk(HEADING + row('a1')));
  const reader = await start();
  await handed(reader, ['a1 100']);
  await scan(reader, 64, 500);
  await settled();
  appendFileSync(path, gbk(row('a2')));
  writeFileSync(join(folder.path, 'instr_20240306.csv'), gbk(HEADING + row('b1')));
  reader.now = () => new Date(2024, 2, 6, 9, 0);
  await handed(reader, ['a1 100', 'b1 100']);
  // the clock is set back for a moment: what comes then is no late one
  appendFileSync(join(folder.path, 'instr_20240306.csv'), gbk(row('b2')));
  reader.now = () => new Date(2024, 2, 5, 23, 59, 59);
  // Longer than the 500 ms between two looks, so b2 can be met while the clock shows the day
  // before.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  reader.now = () => new Date(2024, 2, 6, 9, 0);
  await handed(reader, ['a1 100', 'b1 100', 'b2 100']);
  // The second entry reports a2 and carries no rows, or handed would have seen them.
  expect(reader.files.map(({ name, remark }) => [name, remark.includes('未发送')])).toEqual([
    [`instr_${DAY}.csv`, false],
    [`instr_${DAY}.csv`, true],
    ['instr_20240306.csv', false],
    ['instr_20240306.csv', false],
  ]);
});

it('reads a first line of any length', async () => {
  // The columns alone make 1889 characters, while one read takes 64.
  const columns = Array.from({ length: 400 }, (_, index) => `x${index}`).join();
  writeFileSync(path, `projectid,local_report_no,${columns}\n${ACCOUNT},a1\n`);
  const reader = await start(64);
  await vi.waitFor(() => expect(reader.files).toHaveLength(1));
});

// The last list has what the change itself brings to be sent. In the first case that is b1; a2 is
// known, and a1 comes with another quantity under a used number.
it.each<[string, () => void, string[]]>([
  ['was replaced', () => writeFileSync(path, gbk(HEADING + row('b1') + row('a2') + row('a1', 900))), ['b1 100']],
  ['shrank', () => truncateSync(path, gbk(HEADING + row('a1')).length), []],
  ['lost its copy', () => rmSync(copy), []],
  ['has a copy of something else', () => writeFileSync(copy, 'x'.repeat(500)), []],
])('sends nothing again of a file that %s', async (_what, change, fresh) => {
  writeFileSync(path, gbk(HEADING + row('a1') + row('a2')));
  const first = await start();
  await handed(first, ['a1 100', 'a2 100']);
  for (const isRunning of [true, false]) {
    if (!isRunning) await first.thread.close();
    change();
    const reader = isRunning ? first : await start();
    await settled();
    // The change is made once under a running thread and once between two runs. The second run
    // begins with an empty list, and b1 was already sent in the first round, so just the added row
    // is expected.
    const before = isRunning ? ['a1 100', 'a2 100', ...fresh] : [];
    appendFileSync(path, gbk(row(`c${isRunning}`)));
    await handed(reader, [...before, `c${isRunning} 100`]);
  }
});

it('hands lines over once that wait for the disk while the scan is stopped and started again', async () => {
  const { reader, disk } = await startHeldUp();
  reader.thread.stop();
  // Not awaited yet, since the start may itself have to wait for the disk; room is made first.
  const started = scan(reader);
  await settled();
  disk.isFull = false;
  await started;
  appendFileSync(path, gbk(row('a3')));
  await vi.waitFor(() => expect(rowsOf(reader)).toContain('a3 100'), 5000);
  expect(rowsOf(reader)).toEqual(['a1 100', 'a2 100', 'a3 100']);
});

it('reads all of a file that takes the place of another while lines of that one wait for the disk', async () => {
  const { reader, disk } = await startHeldUp();
  // a2 is no longer in the file but still waits, so it comes first, and then the new file from its
  // first row.
  writeFileSync(path, gbk(HEADING + row('b1') + row('b2') + row('b3')));
  disk.isFull = false;
  await handed(reader, ['a1 100', 'a2 100', 'b1 100', 'b2 100', 'b3 100']);
});

it('refuses a number that is used again for something else', async () => {
  writeFileSync(path, gbk(HEADING + row('a1')));
  const reader = await start();
  await handed(reader, ['a1 100']);
  appendFileSync(path, gbk(row('a1', 500) + row('a2')));
  await handed(reader, ['a1 100', 'a2 100']);
  const result = () => iconv.decode(readFileSync(join(folder.path, `result_instr.${DAY}.csv`)), 'gbk');
  await vi.waitFor(() => expect(result()).toMatch(/,a1,,,1001,200,第2行：本地编号“a1”今日已使用，本行未发送$/));
});

it('goes by the copy when the record is lost, and by the record when nothing was handed over', async () => {
  writeFileSync(path, gbk(HEADING + row('a1') + row('a2')));
  await handed(await start(), ['a1 100', 'a2 100']);
  await run?.thread.close();
  rmSync(folder.logs, { recursive: true });
  // half a line, by a run that was killed
  appendFileSync(copy, gbk(row('a3')).subarray(0, 9));
  // The copy ends with "1001,a3,1" while the file has the whole row, so a3 counts as not handed
  // over.
  appendFileSync(path, gbk(row('a3')));
  await handed(await start(), ['a3 100']);
  // killed when a line was copied, and not on record yet
  const disk = smallDisk();
  await start(undefined, { openRecord: disk.open });
  // The copy can be written but the record of it can't, as if the run had died between the two.
  // The next run goes by the record and sends a4.
  disk.refuses = '"t":"file"';
  appendFileSync(path, gbk(row('a4')));
  await vi.waitFor(() => expect(readFileSync(copy)).toEqual(readFileSync(path)));
  await handed(await start(), ['a4 100']);
});

it('says what keeps it from reading', async () => {
  const reader = await start();
  await vi.waitFor(() => expect(reader.trouble).toBe(`${path}文件不存在`));
  // $& puts the name back between quotation marks, and a heading quoted like this isn't accepted.
  writeFileSync(path, gbk(HEADING.replace('local_report_no', '"$&"') + row('a1')));
  await vi.waitFor(() => expect(reader.trouble).toBe(`${path}文件格式错误`), 5000);
  // trim takes off the line feed, so the row could still be unfinished and isn't read.
  writeFileSync(path, gbk(HEADING + row('a1').trim()));
  await vi.waitFor(() => expect(reader.trouble).toBe(`${path}最后一行没有换行符，尚未读取`), 5000);
  appendFileSync(path, '\n');
  await handed(reader, ['a1 100']);
  await vi.waitFor(() => expect(reader.trouble).toBe(''));
  renameSync(path, `${path}.old`);
  await vi.waitFor(() => expect(reader.trouble).toBe(`${path}文件不存在`));
  expect(existsSync(copy)).toBe(true);
});

it('reads all of a file as UTF-8 that says so at its beginning', async () => {
  writeFileSync(path, `\ufeff${HEADING}${row('a1')}`);
  const reader = await start();
  await handed(reader, ['a1 100']);
  // Has no mark of its own: the reader must keep to what the file's first bytes said, though the
  // scan names gb2312.
  appendFileSync(path, row('a2'));
  await handed(reader, ['a1 100', 'a2 100']);
});
