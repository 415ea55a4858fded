/*
 * Starts one practice firm and builds the terminal program once, then for each mode lets a
 * `Sender` put numbered orders into a fresh folder while `harm` disturbs the program that works on
 * it. The settings reach that program as a JSON file. In the end three things are compared: the
 * numbers at the exchange, those in the result files and what was shown.
 */
import { appendFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileModeType, formatDate } from '@ob/trade';
import { afterAll, beforeAll, onTestFinished, test } from 'vitest';
import { type Practice, startPractice } from '../../../../practice/node/practice';
import { expectAgreement, harm, resultsIn, Sender } from './harm.testing';
import { ACCOUNT, instrHeading, OrderFolder } from './order-folder.testing';
import type { TerminalTask } from './order-terminal.testing';
import { buildProgram, programFolder } from './program.testing';

// Orders in files, while the terminal is killed, the disk is full and the line drops: what the firm has, what the result file
// says and what the list shows are the same in the end. FILE_ORDERS=10000 tries it with so many, and in every mode.

const ORDERS = Number(process.env['FILE_ORDERS']) || 300;
/**
 * From 10000 on, `ROWS` goes from 15 to 50, `KILLS` from 2 to 4, and three modes run instead of
 * one. FILE_ORDERS=9999 is still the small run.
 */
const isWhole = ORDERS >= 10_000;
const ROWS = isWhole ? 50 : 15;
const KILLS = isWhole ? 4 : 2;
const { normalMode, speedMode, singleFileMode } = fileModeType;
const modes: TerminalTask['mode'][] = isWhole ? [normalMode, speedMode, singleFileMode] : [normalMode];

const programs = programFolder();
let practice: Practice;
let program: string;
beforeAll(async () => {
  practice = await startPractice({ folder: programs, projects: 12 });
  program = await buildProgram('order-terminal', programs);
});
afterAll(async () => {
  await practice.stop();
  rmSync(programs, { recursive: true, force: true });
});

test.each(modes)('%s: nothing is sent twice or told wrongly, whatever breaks', { timeout: 600_000 }, async (mode) => {
  const folder = new OrderFolder();
  onTestFinished(() => folder.remove());
  // One practice firm serves all modes, so the mode inside each number keeps their orders apart.
  const sender = new Sender(ORDERS, ROWS, KILLS + 3, (at, row) => `${mode}-${at}-${row}`, put);
  function put(nos: readonly string[], at: number): string {
    const name = `instr_${at}.csv`;
    const rows = nos.map((no) => `${ACCOUNT},${no},1,600000,0B,3,A,,100\n`).join('');
    const heading = `${instrHeading}\n`;
    // The one file of the day grows, so the heading goes in with batch 0 alone.
    if (mode === singleFileMode) {
      appendFileSync(join(folder.path, `instr_${formatDate('yyyyMMdd')}.csv`), at ? rows : heading + rows);
    } else folder.move(name, heading + rows);
    return name;
  }
  const task = join(programs, `${mode}.json`);
  const [isSpeedMode, isSingleFileMode] = [mode !== normalMode, mode === singleFileMode];
  const asked: TerminalTask = {
    practice: { origin: practice.origin, sites: practice.sites, loginKey: practice.loginKey },
    ...{ folder: programs, account: '100001' },
    ...{ mode, init: folder.init(), scan: folder.scan({ isSpeedMode, isSingleFileMode }) },
  };
  writeFileSync(task, JSON.stringify(asked));

  const shown = await harm({
    ...{ practice, program, task, kills: KILLS, isWhole, sender },
    // What is still undone: numbers without a result when a single file grows, otherwise the order
    // files lying in the folder. The `done` folder doesn't match the pattern.
    waiting() {
      const results = resultsIn(folder, 'instr');
      if (isSingleFileMode) return sender.numbers.filter((no) => !results.has(no)).length;
      return folder.names().filter((name) => /instr_\d/.test(name)).length;
    },
  });

  // A list and not a set: a number that the exchange holds twice has to show up twice.
  const sent = [...practice.exchange.instrs.values()].map((instr) => String(instr['local_report_no']));
  expectAgreement(sender, sent, resultsIn(folder, 'instr'), shown, mode === normalMode);
});
