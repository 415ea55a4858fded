/*
 * Runs the choice of the log folder and the loggers of the main process against real files in a
 * temporary folder, made new for each test and removed afterwards. The choice is called again
 * after the settings files change, so a later result can depend on what an earlier call left on
 * the disk. The logger test reads back the file it wrote, stamped by a clock that stands still.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ManualClock } from '../../common/clock';
import { chooseLogRoot } from './log-root';
import { mainLoggers } from './main-logger';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'log-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

describe('the folder for logs', () => {
  const key = 'Settings:PBTrade:curLogDir:change_log_dir';
  const choose = () => {
    const settingsFiles = [join(folder, 'current'), join(folder, 'base')];
    // Months count from 0, so this local date is the 5th of January and gives the day folder
    // "20240105".
    return chooseLogRoot({ userData: folder, temp: join(folder, 'temp'), settingsFiles, now: new Date(2024, 0, 5) });
  };

  it('is the one in the settings, the newer file first', () => {
    writeFileSync(join(folder, 'base'), JSON.stringify({ [key]: join(folder, 'old') }));
    expect(choose().root).toBe(join(folder, 'old'));
    writeFileSync(join(folder, 'current'), JSON.stringify({ [key]: join(folder, 'mine') }));
    expect(choose()).toEqual({
      root: join(folder, 'mine'),
      logToday: join(folder, 'mine', '20240105', 'sys'),
      // the firm's records do not follow
      records: join(folder, 'log', '20240105', 'sys', 'sqlite'),
      customFailed: false,
    });
    // Nothing in the test makes this folder, so the choice itself must have done it.
    expect(existsSync(choose().logToday)).toBe(true);
  });

  it('is the usual one when the chosen one cannot be used, which is then forgotten', () => {
    const error = vi.spyOn(console, 'error').mockReturnValue();
    // "base" is a file, so no folder can be made below it.
    writeFileSync(join(folder, 'base'), JSON.stringify({ [key]: join(folder, 'base', 'no folder'), other: 1 }));
    expect(choose()).toMatchObject({ root: join(folder, 'log'), customFailed: true });
    expect(readFileSync(join(folder, 'base'), 'utf8')).toBe('{"other":1}');
    // The failed folder was taken out of the settings by the call before, so this one has nothing
    // to fail on.
    expect(choose()).toMatchObject({ root: join(folder, 'log'), customFailed: false });
    // today's folder is there, but nobody can write to it
    mkdirSync(join(folder, 'theirs/20240105'), { recursive: true });
    // /proc takes no new files even from root, whom mode bits would not stop.
    symlinkSync('/proc/self', join(folder, 'theirs/20240105/sys'));
    writeFileSync(join(folder, 'base'), JSON.stringify({ [key]: join(folder, 'theirs') }));
    expect(choose()).toMatchObject({ root: join(folder, 'log'), customFailed: true });
    error.mockRestore();
  });

  it('is the usual one when the settings are broken', () => {
    const error = vi.spyOn(console, 'error').mockReturnValue();
    writeFileSync(join(folder, 'base'), '{');
    expect(choose()).toMatchObject({ root: join(folder, 'log'), customFailed: false });
    error.mockRestore();
  });

  it('is one that others cannot open when the usual one cannot be made', () => {
    const error = vi.spyOn(console, 'error').mockReturnValue();
    writeFileSync(join(folder, 'log'), 'a file');
    mkdirSync(join(folder, 'temp'));
    const { root, records } = choose();
    expect([dirname(root), records.startsWith(root)]).toEqual([join(folder, 'temp'), true]);
    // The mask keeps the bits of group and others: 0o700 gives 0, while 0o755 would give 0o055.
    expect([root, records].map((path) => statSync(path).mode & 0o077)).toEqual([0, 0]);
    error.mockRestore();
  });
});

it('gives one logger a tag, each with a file that begins with the run', async () => {
  const clock = new ManualClock(Date.UTC(2024, 0, 5));
  const getLogger = mainLoggers({ clock, env: { APP_START_SN: '7' }, console }, folder);
  const logger = getLogger();
  logger.debug('dropped');
  // The null becomes an empty text, which leaves two spaces before "pwd" in the file.
  logger.warn('[view]', { id: 1 }, null, 'pwd');
  // The default tag is "main_process" too, so this finds the same logger and raises its level; the
  // next warning is dropped.
  expect(getLogger('main_process', { level: 'error' })).toBe(logger);
  logger.warn('dropped too');
  await logger.close();
  const head = '[lT:01-05T08:00:00.000Z]';
  expect(readFileSync(join(folder, 'main_process.log'), 'utf8').split('\n')).toEqual([
    `${head} [info]: [APP_START_SN:7][main_process] Log Path: ${join(folder, 'main_process.log')}`,
    `${head} [info]: [APP_START_SN:7][main_process] [APP_START_SN:7]`,
    `${head} [warn]: [APP_START_SN:7][main_process] [view] {"id":1}  pwd`,
    '',
  ]);
});
