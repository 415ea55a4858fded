import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { appendFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { FoProgressStatus, fileModeType, formatDate } from '@ob/trade';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { type Practice, startPractice } from '../../../../practice/node/practice';
import { UNKNOWN_RESULT } from '../common/row-results';
import { ACCOUNT, instrHeading, OrderFolder } from './order-folder.testing';
import type { ShownFile, TerminalTask } from './order-terminal.testing';
import { buildProgram, programFolder, startProgram } from './program.testing';

// Orders in files, while the terminal is killed, the disk is full and the line drops: what the firm has, what the result file
// says and what the list shows are the same in the end. FILE_ORDERS=10000 tries it with so many, and in every mode.

const ORDERS = Number(process.env['FILE_ORDERS']) || 300;
const isWhole = ORDERS >= 10_000;
const ROWS = isWhole ? 50 : 15;
const KILLS = isWhole ? 4 : 2;
const { normalMode, speedMode, singleFileMode } = fileModeType;
const modes: TerminalTask['mode'][] = isWhole ? [normalMode, speedMode, singleFileMode] : [normalMode];

const programs = programFolder();
let practice: Practice;
let program: string;
let terminal: ChildProcess;
beforeAll(async () => {
  practice = await startPractice({ folder: programs, projects: 12 });
  program = await buildProgram('order-terminal', programs);
});
afterAll(async () => {
  terminal?.kill('SIGKILL');
  await practice.stop();
  rmSync(programs, { recursive: true, force: true });
});

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

async function ask(message: object = {}): Promise<{ files: ShownFile[]; unwritten: number }> {
  terminal.send(message);
  const [answer] = await once(terminal, 'message');
  return answer;
}

/** The other program: puts its orders into files, or into one that grows. */
class Sender {
  /** Numbers of the rows, by file and in the order of their lines. */
  readonly files = new Map<string, string[]>();
  private readonly count = Math.ceil(ORDERS / ROWS);

  constructor(
    private readonly folder: OrderFolder,
    private readonly mode: TerminalTask['mode'],
  ) {}

  get isDone(): boolean {
    return this.files.size >= this.count;
  }

  get numbers(): string[] {
    return [...this.files.values()].flat();
  }

  /** A part of them, so that each harm meets some. */
  async send(): Promise<void> {
    for (let left = Math.ceil(this.count / (KILLS + 3)); left > 0 && !this.isDone; left--) {
      this.write();
      await wait(10);
    }
  }

  private write(): void {
    const { folder, mode, files } = this;
    const nos = Array.from({ length: ROWS }, (_, row) => `${mode}-${files.size}-${row}`);
    const name = `instr_${files.size}.csv`;
    const rows = nos.map((no) => `${ACCOUNT},${no},1,600000,0B,3,A,,100\n`).join('');
    const heading = `${instrHeading}\n`;
    if (mode === singleFileMode) {
      const path = join(folder.path, `instr_${formatDate('yyyyMMdd')}.csv`);
      appendFileSync(path, files.size ? rows : heading + rows);
    } else {
      writeFileSync(join(folder.path, 'new'), heading + rows);
      renameSync(join(folder.path, 'new'), join(folder.path, name));
    }
    files.set(name, nos);
  }
}

/** Lines of the day's result file, by the numbers of their rows. Each row has one. */
function resultsIn(folder: OrderFolder): Map<string, { isDone: boolean; remark: string }> {
  const name = folder.names().find((one) => one.startsWith('result_instr'));
  const [, ...lines] = name ? folder.read(name).split('\n') : [];
  const results = lines.map((line) => {
    const cells = line.split(',');
    return [cells[3]!, { isDone: cells.at(-2) === '0', remark: cells.at(-1)! }] as const;
  });
  expect(new Set(results.map(([no]) => no)).size).toBe(results.length);
  return new Map(results);
}

const open = new Set<string>([FoProgressStatus.notExec, FoProgressStatus.process]);

test.each(modes)('%s: nothing is sent twice or told wrongly, whatever breaks', { timeout: 600_000 }, async (mode) => {
  const folder = new OrderFolder();
  onTestFinished(() => folder.remove());
  const sender = new Sender(folder, mode);
  const task = join(programs, `${mode}.json`);
  const [isSpeedMode, isSingleFileMode] = [mode !== normalMode, mode === singleFileMode];
  const asked: TerminalTask = {
    ...{ practice: { origin: practice.origin, sites: practice.sites }, folder: programs, account: '100001' },
    ...{ mode, init: folder.init(), scan: folder.scan({ isSpeedMode, isSingleFileMode }) },
  };
  writeFileSync(task, JSON.stringify(asked));

  /** The list, when nothing is under way any more. */
  const settled = () =>
    vi.waitFor(
      async () => {
        const { files, unwritten } = await ask();
        const results = resultsIn(folder);
        const waiting = isSingleFileMode
          ? sender.numbers.filter((no) => !results.has(no))
          : folder.names().filter((name) => /instr_\d/.test(name));
        const unfinished = files.filter(({ progressStatus }) => open.has(progressStatus));
        expect([waiting.length, unfinished.length, unwritten]).toEqual([0, 0, 0]);
        return files;
      },
      { timeout: 300_000, interval: 300 },
    );

  for (let kill = 0; kill < KILLS; kill++) {
    terminal = await startProgram(program, task);
    await sender.send();
    await wait(Math.random() * 300);
    terminal.kill('SIGKILL');
    await once(terminal, 'exit');
  }
  terminal = await startProgram(program, task);
  await ask({ isFull: true });
  await sender.send();
  await wait(1000);
  await ask({ isFull: false });
  for (let drop = 0; drop < 2; drop++) {
    await sender.send();
    // what is lost on its way is unknown for a minute
    if (!isWhole) await settled();
    practice.faults.add({ kind: 'drop', ms: 300 });
    await wait(500);
  }
  while (!sender.isDone) await sender.send();
  const shown = await settled();
  terminal.kill('SIGKILL');

  const own = new Set(sender.numbers);
  const sent = [...practice.exchange.instrs.values()].map((instr) => String(instr['local_report_no']));
  const booked = sent.filter((no) => own.has(no));
  const books = new Set(booked);
  expect(booked.length).toBe(books.size);
  expect(books.size).toBeGreaterThan(own.size / 2);

  const results = resultsIn(folder);
  const isWrong = (no: string) => {
    const { isDone, remark } = results.get(no) ?? { isDone: false, remark: '' };
    // who can't know it says that
    return remark !== UNKNOWN_RESULT && isDone !== books.has(no);
  };
  expect(sender.numbers.filter(isWrong)).toEqual([]);
  // rows without a line are in files that the list calls unread
  const listed = new Map(shown.map((file) => [file.name, file]));
  const untold = [...sender.files].filter(([, nos]) => nos.some((no) => !results.has(no))).map(([name]) => name);
  expect(untold.filter((name) => !listed.get(name)?.remark.includes('均未发送'))).toEqual([]);
  if (mode !== normalMode) return;
  for (const { name, successNum, failNum } of shown) {
    const outcomes = sender.files.get(name)!.flatMap((no) => results.get(no) ?? []);
    const done = outcomes.filter(({ isDone }) => isDone).length;
    expect([name, successNum, failNum]).toEqual([name, done, outcomes.length - done]);
  }
});
