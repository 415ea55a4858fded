/*
 * Runs the order program as a child process on one folder and then compares the books file named
 * in its task, the result file and the day's journal. Folder, books and task file outlive each
 * killed child, so the next one has to carry on from what is on disk. The three are read only
 * after the last child has been told to finish and has exited, when it can no longer change them.
 */
import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { systemClock } from '@ob/trade';
import { afterAll, expect, it, vi } from 'vitest';
import { orderDesk } from '../common/file-desks';
import { DayJournal } from './day-journal';
import { instrText, OrderFolder } from './order-folder.testing';
import { buildProgram, programFolder, startProgram } from './program.testing';

// Files arrive all the time, and the program that reads them is killed again and again, wherever it may be.

const programs = programFolder();
const folder = new OrderFolder();
afterAll(() => {
  rmSync(programs, { recursive: true, force: true });
  folder.remove();
});

const [FILES, ROWS, KILLS] = [120, 5, 6];

it('sends no row twice and writes one result for each, however often it is killed', async () => {
  const program = await buildProgram('order-window', programs);
  const books = join(folder.root, 'books');
  const task = join(folder.root, 'task.json');
  writeFileSync(books, '');
  writeFileSync(task, JSON.stringify({ init: folder.init(), scan: folder.scan(), books }));

  const numbers: string[] = [];
  let dropped = 0;
  const drop = () => {
    const nos = Array.from({ length: ROWS }, (_, row) => `n${dropped}-${row}`);
    // the same few names come again and again
    const name = `instr_${dropped % 7}.csv`;
    // The name is free again only once the program has taken the earlier file. Until then nothing
    // is counted, and the next call tries the same name.
    if (readdirSync(folder.path).includes(name)) return;
    // A rename shows the file whole or not at all, so no half-written rows are read under the
    // order name.
    writeFileSync(join(folder.path, 'new'), instrText(nos));
    renameSync(join(folder.path, 'new'), join(folder.path, name));
    numbers.push(...nos);
    dropped++;
  };

  let child: ChildProcess | undefined;
  for (let kill = 0; kill < KILLS; kill++) {
    child = await startProgram(program, task);
    const end = performance.now() + Math.random() * 150;
    while (performance.now() < end) {
      if (dropped < FILES) drop();
      await new Promise((resolve) => setTimeout(resolve, 2));
    }
    child.kill('SIGKILL');
    // Two children must never work on the folder at once, so the next starts only after this exit.
    await once(child, 'exit');
  }
  child = await startProgram(program, task);
  // on a busy machine each of the others may have been killed before it sent anything
  const left = dropped;
  // One call may find its name still in use, so dropping is repeated until a file gets in, even
  // beyond FILES.
  await vi.waitFor(() => {
    drop();
    expect(dropped).toBeGreaterThan(left);
  }, 10_000);
  await vi.waitFor(() => expect(folder.names().filter((name) => /instr_\d/.test(name))).toEqual([]), 10_000);
  child.send('finish');
  await once(child, 'exit');

  const sent = readFileSync(books, 'utf8').split('\n').slice(0, -1);
  expect(new Set(sent).size).toBe(sent.length);
  const [result = ''] = folder.names().filter((name) => name.startsWith('result_'));
  const [heading, ...lines] = folder.read(result).split('\n');
  expect(heading).toMatch(/^instr_filename,/);
  const told = new Map(lines.map((line) => [line.split(',')[3] ?? '', line.split(',')[7]]));
  expect(told.size).toBe(lines.length);
  // what was sent is told as sent, and nothing else is
  const succeeded = [...told].filter(([, outcome]) => outcome === '0').map(([no]) => no);
  expect(succeeded.sort()).toEqual(sent.sort());
  expect(sent.length).toBeGreaterThan(0);
  // the others are in files that the list calls unread
  const journal = await DayJournal.open(folder.logs, {
    clock: systemClock,
    now: () => new Date(),
    name: orderDesk.record,
  });
  const records = [...(journal?.record.files.values() ?? [])].map(({ record }) => record);
  await journal?.close();
  const unread = records.filter(({ remark }) => remark.includes('均未发送'));
  // Each row is either told or in an unread file: of 121 files with 605 rows, two unread ones
  // account for 10 and leave 595 told.
  expect(told.size + unread.length * ROWS).toBe(numbers.length);
}, 120_000);
