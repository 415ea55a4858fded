/*
 * Checks the verdict on invented days and the measuring on a real process. The table gives
 * `growing` one program's sizes, of which one varies and the rest stand still. The last test
 * starts a child with the environment of `Growth` and asks what it keeps.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Growth, growing } from './growth.mjs';

/** Sizes after each day; the terminal is begun anew before the day `anew`. */
const daysOf = (what: string, sizes: number[], anew = 9) =>
  sizes.map((size, at) => {
    // No list here reaches the default of 9, so without `anew` the terminal stays the same.
    const terminal = at < anew ? 1 : 2;
    return new Map([['1 main', { ...{ terminal, kept: 80, memory: 200, handles: 90 }, [what]: size }]]);
  });

// The first size is dropped; each later step must exceed 10 for kept, 40 for memory. 184, 243,
// 294, 338 would count as growth, but the terminal changes after 184.
test.each([
  ['what is kept grows', daysOf('kept', [90, 80, 95, 110, 125]), ['1 main grows for ever: kept 80, 95, 110, 125']],
  ['it breathes', daysOf('kept', [60, 80, 95, 90, 125]), []],
  ['it holds garbage for a while', daysOf('memory', [201, 248, 310, 315, 309]), []],
  ['what no collector sees grows', daysOf('memory', [200, 250, 300, 350, 400]), [expect.stringContaining('memory')]],
  ['a terminal is as young as after a restart', daysOf('memory', [274, 184, 243, 294, 338], 2), []],
  ['four days are too few', daysOf('kept', [60, 80, 100, 120]), []],
])('%s', (_what, days, told) => expect(growing(days)).toEqual(told));

test('garbage is nothing that a program keeps, in none of its threads', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'growth-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const growth = new Growth(folder);
  const fill =
    'globalThis.held = Buffer.alloc(2e7); let rest = Array.from({ length: 3e6 }, (_, at) => ({ at })); rest = 0;';
  const thread = `${fill} require('node:worker_threads').parentPort.on('message', () => {}).postMessage(1)`;
  const program = `${fill} new (require('node:worker_threads').Worker)(${JSON.stringify(thread)}, { eval: true })
    .on('message', () => console.log('ready'))`;
  const child = spawn(process.execPath, ['-e', program], { env: { ...process.env, ...growth.env } });
  onTestFinished(() => void child.kill('SIGKILL'));
  await once(child.stdout, 'data');
  const look = () => growth.keptBy([{ pid: child.pid! }, { pid: process.pid }], 300);
  // Two threads hold 20 MB each, so a sum below 40 has missed one. The test's own process has no
  // file in the folder, which leaves one entry.
  const isHeld = (kept: Map<number, number>) =>
    kept.size === 1 && kept.get(child.pid!)! > 40 && kept.get(child.pid!)! < 70;
  await expect.poll(look, { timeout: 15_000 }).toSatisfy(isHeld);
});
