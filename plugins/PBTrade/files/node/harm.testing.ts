import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { FoProgressStatus } from '@ob/trade';
import { expect, vi } from 'vitest';
import type { Practice } from '../../../../practice/node/practice';
import { UNKNOWN_RESULT } from '../common/row-results';
import type { OrderFolder } from './order-folder.testing';
import { startProgram } from './program.testing';
import type { ShownFile } from './shown-files.testing';

// What may happen to a terminal while other programs put files into its folder.

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const open = new Set<string>([FoProgressStatus.notExec, FoProgressStatus.process]);

/** The other program: puts what it orders into files. */
export class Sender {
  /** Numbers of the rows, by file and in the order of their lines. */
  readonly files = new Map<string, readonly string[]>();
  private readonly count: number;

  constructor(
    orders: number,
    private readonly rows: number,
    private readonly parts: number,
    private readonly numberOf: (file: number, row: number) => string,
    /** Answers what the file is called. */
    private readonly put: (nos: readonly string[], file: number) => string,
  ) {
    this.count = Math.ceil(orders / rows);
  }

  get isDone(): boolean {
    return this.files.size >= this.count;
  }

  get numbers(): string[] {
    return [...this.files.values()].flat();
  }

  /** A part of them, so that each harm meets some. */
  async send(): Promise<void> {
    for (let left = Math.ceil(this.count / this.parts); left > 0 && !this.isDone; left--) {
      const at = this.files.size;
      const nos = Array.from({ length: this.rows }, (_, row) => this.numberOf(at, row));
      this.files.set(this.put(nos, at), nos);
      await wait(10);
    }
  }
}

export interface HarmPlan {
  readonly practice: Practice;
  /** The terminal, and what it is to do. */
  readonly program: string;
  readonly task: string;
  readonly kills: number;
  /** So many files that none of the harm is over before the next one. */
  readonly isWhole: boolean;
  readonly sender: Sender;
  /** What the terminal has not taken, or not told the outcome of. */
  waiting(): number;
}

/** Kills it, fills its disk and cuts its line. Gives the list when nothing is under way any more. */
export async function harm(plan: HarmPlan): Promise<ShownFile[]> {
  const { practice, program, task, isWhole, sender } = plan;
  let terminal: ChildProcess | undefined;
  const ask = async (message: object = {}): Promise<{ files: ShownFile[]; unwritten: number }> => {
    terminal?.send(message);
    const [answer] = await once(terminal!, 'message');
    return answer;
  };
  const settled = () =>
    vi.waitFor(
      async () => {
        const { files, unwritten } = await ask();
        const unfinished = files.filter(({ progressStatus }) => open.has(progressStatus));
        expect([plan.waiting(), unfinished.length, unwritten]).toEqual([0, 0, 0]);
        return files;
      },
      { timeout: 300_000, interval: 300 },
    );
  try {
    for (let kill = 0; kill < plan.kills; kill++) {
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
    return await settled();
  } finally {
    terminal?.kill('SIGKILL');
  }
}

/** Lines of the day's result file, by the numbers of their rows. Each row has one. */
export function resultsIn(folder: OrderFolder, kind: string): Map<string, { isDone: boolean; remark: string }> {
  const name = folder.names().find((one) => one.startsWith(`result_${kind}.`));
  const [heading = '', ...lines] = name ? folder.read(name).trimEnd().split('\n') : [];
  const at = heading.split(',').findIndex((column) => /^local_(report|task|modify|cancel)_no$/.test(column));
  const results = lines.map((line) => {
    const cells = line.split(',');
    return [cells[at]!, { isDone: cells.at(-2) === '0', remark: cells.at(-1)! }] as const;
  });
  expect(new Set(results.map(([no]) => no)).size).toBe(results.length);
  return new Map(results);
}

/** What the firm has (`booked`), what the result file says and what the list shows are the same. */
export function expectAgreement(
  { files, numbers }: Sender,
  booked: readonly string[],
  results: ReturnType<typeof resultsIn>,
  shown: readonly ShownFile[],
  isListWhole = true,
): void {
  const own = new Set(numbers);
  const sent = booked.filter((no) => own.has(no));
  const books = new Set(sent);
  expect(sent.length).toBe(books.size);
  expect(books.size).toBeGreaterThan(own.size / 2);
  const isWrong = (no: string) => {
    const { isDone, remark } = results.get(no) ?? { isDone: false, remark: '' };
    // who can't know it says that
    return remark !== UNKNOWN_RESULT && isDone !== books.has(no);
  };
  expect(numbers.filter(isWrong)).toEqual([]);
  // rows without a line are in files that the list calls unread
  const listed = new Map(shown.map((file) => [file.name, file]));
  const untold = [...files].filter(([, nos]) => nos.some((no) => !results.has(no))).map(([name]) => name);
  expect(untold.filter((name) => !listed.get(name)?.remark.includes('均未发送'))).toEqual([]);
  for (const { name, successNum, failNum } of isListWhole ? shown : []) {
    const outcomes = files.get(name)!.flatMap((no) => results.get(no) ?? []);
    const done = outcomes.filter(({ isDone }) => isDone).length;
    expect([name, successNum, failNum]).toEqual([name, done, outcomes.length - done]);
  }
}
