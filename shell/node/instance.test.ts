import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { hasOtherInstance, takeInstance } from './instance';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'instance-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

it('counts the runs on one folder, also on one with a long path', () => {
  const deep = join(folder, 'a folder with a long name '.repeat(8), 'user data');
  expect([takeInstance(deep), takeInstance(deep), takeInstance(folder)]).toEqual([1, 2, 1]);
  expect([hasOtherInstance(deep, 1), hasOtherInstance(folder, 1)]).toEqual([true, false]);
});

it('a terminal that only looks who is there, or starts at the same moment, takes no place from this one', async () => {
  const look = `const file = new (require('better-sqlite3'))(${JSON.stringify(join(folder, 'instance-1.lock'))});
    file.exec('BEGIN EXCLUSIVE');
    require('node:worker_threads').parentPort.postMessage('');
    setTimeout(() => file.close(), 10);`;
  const other = new Worker(look, { eval: true });
  await new Promise((resolve) => other.once('message', resolve));
  expect(takeInstance(folder)).toBe(1);
  await other.terminate();
});

it('a folder that cannot be written is an error at once', () => {
  writeFileSync(join(folder, 'file'), '');
  expect(() => takeInstance(join(folder, 'file', 'user data'))).toThrow();
});
