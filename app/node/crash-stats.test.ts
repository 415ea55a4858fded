/*
 * Takes CrashStats through its round on a real temporary folder: crashes and dumps are written
 * down first, then handed to the log store by `report`. What is known between calls lies in the
 * files, so the tests read those, and `traces` holds what the store was given. Until `listen` is
 * called the logger has nobody to store for, and `report` leaves the files where they are.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ManualClock } from '../../base/core/common/clock';
import { CLogger } from '../../base/core/common/log/logger';
import { CrashStats } from './crash-stats';

class SilentLogger extends CLogger {
  override write() {}
}

let folder: string;
let stats: CrashStats;
let logger: CLogger;
let traces: string[];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'crash-'));
  const clock = new ManualClock(new Date(2024, 0, 5, 9, 30).getTime());
  logger = new SilentLogger('test', { clock, env: {}, console });
  traces = [];
  // The platform is fixed to win32 because dumps are looked for nowhere else; pid 42 gives the log
  // its name, 42.log.
  stats = new CrashStats({
    userData: folder,
    crashDumps: join(folder, 'dumps'),
    env: { CONTENT_VERSION: '1.2', OB_PKG_NAME: 'ombrel' },
    clock,
    logger,
    process: { pid: 42, platform: 'win32', uptime: () => 3 },
  });
});
afterEach(() => rmSync(folder, { recursive: true }));

const readStats = () => JSON.parse(readFileSync(join(stats.folder, 'tempCrashStats.json'), 'utf8'));
const listen = () => logger.onTrace(({ type, text }) => traces.push(type + text));

function dump(name: string) {
  mkdirSync(join(folder, 'dumps', 'reports'), { recursive: true });
  writeFileSync(join(folder, 'dumps', 'reports', name), 'dump');
}

it('notes crashes of one moment apart, and hands them over once somebody can store them', () => {
  // The clock stands still, so the second note finds its key taken and moves on by a millisecond,
  // from …000 to …001.
  stats.writeToFile('gone', 'page');
  stats.writeToFile('gone again', 'page');
  const notes = readFileSync(join(stats.folder, '42.log'), 'utf8');
  expect(JSON.parse(notes)).toEqual({
    '20240105093000000': '[page] gone_ver:1.2_runtime:3',
    '20240105093000001': '[page] gone again_ver:1.2_runtime:3',
  });
  stats.report();
  expect(existsSync(join(stats.folder, '42.log'))).toBe(true);
  listen();
  stats.report();
  stats.report();
  // The notes are shorter than one row of 3900 characters, hence a single trace; the second
  // `report` finds the file gone.
  expect(traces).toEqual([`1[FromCache]crashed info: ${notes}`]);
  expect(readdirSync(stats.folder)).toEqual([]);
});

it('reports a dump once, also when it was found by an earlier run', () => {
  // A file that is not a .dmp doesn't set `changed`, and without that nothing is written, not even
  // the folder.
  dump('settings.dat');
  stats.collectFromTemp();
  expect(existsSync(stats.folder)).toBe(false);
  dump('a.dmp');
  stats.collectFromTemp();
  expect(readStats()).toMatchObject({ changed: true, files: { 'a.dmp': { size: 4, isFile: true } } });
  listen();
  stats.report();
  stats.report();
  expect(traces).toHaveLength(1);
  // Either name may come first, as the order follows the directory listing.
  expect(traces[0]).toMatch(/^1\[ombrel\]\[crash\]\[tempinfo\]\{"files":\{"(a.dmp|settings.dat)"/);
  expect(readStats()).not.toHaveProperty('changed');
});

it('goes on after a file that cannot be read', () => {
  const warn = vi.spyOn(logger, 'warn');
  mkdirSync(stats.folder, { recursive: true });
  // JSON cut off in the middle: it is read as empty with one warning, and the dump then counts as
  // new.
  writeFileSync(join(stats.folder, 'tempCrashStats.json'), '{"files":');
  dump('a.dmp');
  stats.collectFromTemp();
  expect(readStats().changed).toBe(true);
  expect(warn).toHaveBeenCalledOnce();
});
