/*
 * Checks on real files how texts are batched, rotated, kept after a failed write and saved when a
 * program exits. A hand-driven clock decides when a batch is due, but the disk work takes real
 * time, so the tests wait for a flush, a close or the end of a program before they read. The last
 * two bundle the code into a script that can run in another process or thread.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildSync } from 'esbuild';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { ManualClock } from '../../common/clock';
import { LogWriterProxy, type WriterKind } from './log-writer-proxy';
import { RotatingFileWriter } from './rotating-file-writer';

let folder: string;
let path: string;
let clock: ManualClock;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'log-'));
  path = join(folder, 'deep.logs', 'a.log');
  clock = new ManualClock();
});

afterEach(() => rmSync(folder, { recursive: true }));

const read = (name = 'a.log') => readFileSync(join(folder, 'deep.logs', name), 'utf8');
const names = () => readdirSync(join(folder, 'deep.logs')).sort();

/**
 * Each text becomes an append of its own, which lets a test reach the size check that follows
 * every tenth successful write.
 */
async function writeOneByOne(writer: RotatingFileWriter, texts: string[]) {
  for (const text of texts) {
    writer.write(text, false);
    await writer.flush();
  }
}

it('writes batches of 20 texts, or what there is after 500 ms, in order', async () => {
  const writer = new RotatingFileWriter(path, clock);
  const texts = Array.from({ length: 20 }, (_, n) => `${n},`);
  for (const text of texts.slice(0, 19)) writer.write(text);
  expect(clock.pending).toBe(1);
  writer.write('19,');
  expect(clock.pending).toBe(0);
  writer.write('last');
  clock.advance(499);
  expect(clock.pending).toBe(1);
  // Nothing has been awaited, so the first batch is still on its way when the timer fires; the
  // running loop takes "last" next, which keeps the order.
  clock.advance(1);
  await writer.flush();
  expect(read()).toBe(`${texts.join('')}last`);
});

it('keeps every rotated file, also those of an earlier run', async () => {
  for (const run of ['x', 'y']) {
    const writer = new RotatingFileWriter(path, clock, { sizeLimit: 10 });
    // Ten texts of one byte reach the limit of 10 just as the tenth write checks it. The second
    // writer goes by the names on the disk, finds a_0.log and uses a_1.log.
    await writeOneByOne(writer, Array(10).fill(run));
  }
  expect(names()).toEqual(['a_0.log', 'a_1.log']);
  expect([read('a_0.log'), read('a_1.log')]).toEqual([expect.stringMatching(/^x+$/), expect.stringMatching(/^y+$/)]);
});

it('removes the oldest file, and never a folder, when there are too many', async () => {
  mkdirSync(join(folder, 'deep.logs', 'sqlite'), { recursive: true });
  for (const [name, age] of [
    ['new.txt', 10],
    ['old.txt', 1000],
  ] as const) {
    writeFileSync(join(folder, 'deep.logs', name), '');
    utimesSync(join(folder, 'deep.logs', name), Date.now() / 1000 - age, Date.now() / 1000 - age);
  }
  // The tenth write finds four names, a.log, both text files and the folder, which is over 3, so
  // old.txt goes.
  const writer = new RotatingFileWriter(path, clock, { sizeLimit: 1, fileLimit: 3 });
  await writeOneByOne(writer, Array(10).fill('x'));
  expect(names()).toEqual(['a_0.log', 'new.txt', 'sqlite']);
});

it('keeps what the disk refuses and writes it later', async () => {
  // This gives ENOTDIR, which append passes on without making a folder. Text 1 goes back in the
  // queue with a note behind it; the failure of 2 adds no second note.
  writeFileSync(join(folder, 'deep.logs'), 'a file in the way');
  const writer = new RotatingFileWriter(path, clock);
  await writeOneByOne(writer, ['1', '2']);
  rmSync(join(folder, 'deep.logs'));
  await writeOneByOne(writer, ['3']);
  expect(read()).toMatch(/^1\[write\]\[error\].*\n23$/);
});

it('writes the last lines of a program that dies', () => {
  const program = join(folder, 'dies.mjs');
  const source = `
    import { systemClock } from './common/clock';
    import { RotatingFileWriter } from './node/log/rotating-file-writer';
    const writer = new RotatingFileWriter(${JSON.stringify(path)}, systemClock);
    for (let n = 0; n < 25; n++) writer.write(n + ',');
    process.exit(0);`;
  buildSync({
    stdin: { contents: source, resolveDir: join(import.meta.dirname, '..', '..'), loader: 'ts' },
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
  });
  execFileSync(process.execPath, [program]);
  // The exit handler may repeat the batch of 20 that was on its way, so only the passage from 19
  // to the five waiting texts is compared.
  expect(read()).toContain('19,20,21,22,23,24,');
});

it.each<WriterKind>(['current', 'worker_threads', 'fork'])('writes lines through a writer of kind %s', async (kind) => {
  const writerScript = join(folder, 'log-writer.mjs');
  buildSync({
    entryPoints: [join(import.meta.dirname, 'log-writer.entry.ts')],
    outfile: writerScript,
    bundle: true,
    platform: 'node',
    format: 'esm',
  });
  const front = new LogWriterProxy(path, { clock, kind, writerScript, level: 'info' });
  front.log('info', 0, 'kept');
  front.log('log', 0, 'dropped');
  front.log('error', 1000, 'kept too');
  await front.close();
  expect(read()).toBe('[lT:01-01T08:00:00.000Z] [info]: kept\n[lT:01-01T08:00:01.000Z] [error]: kept too\n');
});
