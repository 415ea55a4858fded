/*
 * Tries the cleaning, measuring and preparing of log folders on real files. Each test gets a new
 * temporary root with the same mixture of the terminal's days and things that only resemble them,
 * and a fixed date stands for today. The expected counts follow from that mixture, so a change to
 * it changes the numbers in several tests.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { holdFolder } from '../file-lock';
import { cleanLogs, getDirectorySize, prepareLogRoot } from './log-folders';

/**
 * Months count from 0, so this is 20 May 2024. Names that start with "202405" are of this month,
 * "20240520" is today.
 */
const now = new Date(2024, 4, 20);
let root = '';
/**
 * Five bytes unless told otherwise, which the size test adds up.
 */
const write = (path: string, text = '12345') => {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), text);
};

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'logs-'));
  for (const day of ['20231201', '20240430', '20240501', '20240519', '20240520']) write(`${day}/sys/main.log`);
  // None of these is a day to clean: a word, seven digits, a file, and a day that holds only the
  // user's picture.
  for (const path of ['abc/sys/a', '2024052/sys/a', '20240101', '20240401/holiday.jpg']) write(path);
});
afterEach(() => rmSync(root, { recursive: true }));

it('removes what the terminal has written on earlier days, and nothing of the user', async () => {
  write('20231201/photo.jpg');
  // The days of December and April go. December counts as removed although its folder stays for
  // the photo.
  expect(await cleanLogs([root], false, now)).toEqual({ removed: 2, failed: 0, inUse: 0 });
  const left = ['2024052', '20240101', '20240401', '20240501', '20240519', '20240520', 'abc'];
  expect(readdirSync(root).sort()).toEqual(['20231201', ...left].sort());
  expect(readdirSync(join(root, '20231201'))).toEqual(['photo.jpg']);
  // Now 1 and 19 May go as well. December isn't counted again, as nothing of the terminal is left
  // in it.
  expect(await cleanLogs([root], true, now)).toEqual({ removed: 2, failed: 0, inUse: 0 });
  expect(readdirSync(root).sort()).toEqual(['20231201', '20240101', '20240401', '2024052', '20240520', 'abc']);
});

// Logs and records are held separately, and either is enough to keep the whole day.
it.each(['20240519/sys', '20240519/sys/sqlite'])('leaves alone what a terminal still uses: %s', async (used) => {
  mkdirSync(join(root, used), { recursive: true });
  holdFolder(join(root, used));
  // The three other days before today are still removed.
  expect(await cleanLogs([root], true, now)).toEqual({ removed: 3, failed: 0, inUse: 1 });
  expect(existsSync(join(root, '20240519/sys/main.log'))).toBe(true);
});

it('removes the records with the logs that were put elsewhere', async () => {
  write('elsewhere/20240519/sys/main.log');
  // 19 May lies in both roots but counts once, so there are four days and not five.
  expect(await cleanLogs([join(root, 'elsewhere'), root], true, now)).toEqual({ removed: 4, failed: 0, inUse: 0 });
  expect(readdirSync(join(root, 'elsewhere'))).toEqual([]);
});

it('counts the logs of all days, and the files beside them', async () => {
  rmSync(root, { recursive: true });
  write('20240520/sys/a.log');
  write('20240520/user/100/b.log');
  write('20240520/own.txt');
  write('20240101');
  write('cache/c');
  // Five bytes each for the two logs and the file "20240101" in the root. The user's "own.txt" and
  // the folder "cache" don't count.
  expect(await getDirectorySize(root)).toBe(15);
  await expect(cleanLogs([join(root, 'missing')], true, now)).rejects.toThrow();
});

it('prepares a new place, or says that it can not be written', () => {
  prepareLogRoot(join(root, 'new'), now);
  expect(existsSync(join(root, 'new/20240520/sys/main_process.log'))).toBe(true);
  // A file stands where the root should be, so no folder can be made below it.
  expect(() => prepareLogRoot(join(root, '20240101'), now)).toThrow();
  // it is there, but somebody else's
  mkdirSync(join(root, 'theirs/20240520'), { recursive: true });
  // Not even an administrator can make a file in there, so the folder exists but the trial write
  // fails.
  symlinkSync('/proc/self', join(root, 'theirs/20240520/sys'));
  expect(() => prepareLogRoot(join(root, 'theirs'), now)).toThrow();
});
