/*
 * Puts files of new, changed and stopped tasks before a terminal that is being harmed, then checks
 * the tasks kept by the practice server against the result file and, for new tasks, the list. All
 * tests share one server and one built program, while each has its own folder and task numbers.
 * `drop` does the common work and returns only when the harm has settled; the tests differ in how
 * they judge what it gives. Changing and stopping need tasks that exist already, so `seed` creates
 * them on the server first.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { CoProgressStatus } from '@ob/trade';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { type Practice, startPractice } from '../../../../practice/node/practice';
import { UNKNOWN_RESULT } from '../common/row-results';
import { expectAgreement, harm, resultsIn, Sender } from './harm.testing';
import { ACCOUNT, OrderFolder } from './order-folder.testing';
import { buildProgram, programFolder } from './program.testing';
import type { TaskTerminalTask } from './task-terminal.testing';

// Tasks in files, while the terminal is killed, the disk is full and the line drops. TASK_FILES=5000 tries it with so many.

const TASKS = Number(process.env['TASK_FILES']) || 200;
/**
 * From 5000 tasks on, line drops no longer wait for earlier files to settle, and the test for
 * stopping runs too.
 */
const isWhole = TASKS >= 5000;
const KILLS = isWhole ? 4 : 2;
/** Every second task waits for a price that is there already. */
const [NOW, NEVER] = ['0.01', '99999'];

const programs = programFolder();
let practice: Practice;
let program: string;
beforeAll(async () => {
  practice = await startPractice({ folder: programs, projects: 12 });
  program = await buildProgram('task-terminal', programs);
});
afterAll(async () => {
  await practice.stop();
  rmSync(programs, { recursive: true, force: true });
});

const headingOf = (kind: string) =>
  `projectid,local_task_no,local_${kind.slice('task_'.length)}_no,stk_id,bs_flag,price_mode,price_type,qty,valid_period,condition`;
/**
 * Results of changes and stops are looked up under the number with `M-`, those of new tasks under
 * the plain one.
 */
const rowOf = (no: string, qty: number, price: string) =>
  `${ACCOUNT},${no},M-${no},600000SS,0B,3,A,${qty},1,LAST(600000SS)>=${price}`;

/** Drops files of a kind while everything breaks, a row for each number. */
async function drop(kind: string, numberOf: (file: number, row: number) => string, textOf: (no: string) => string) {
  const folder = new OrderFolder();
  onTestFinished(() => folder.remove());
  // `harm` sends once for each kill, once with the disk full and once before each of two line
  // drops, hence the 3. By default 200 tasks make 20 files, sent in five parts of four.
  const sender = new Sender(TASKS, 10, KILLS + 3, numberOf, (nos, at) => {
    const name = `${kind}.${String(at).padStart(6, '0')}.csv`;
    folder.move(name, [headingOf(kind), ...nos.map(textOf), ''].join('\n'));
    return name;
  });
  const task = join(programs, `${kind}.json`);
  const asked: TaskTerminalTask = {
    practice: { origin: practice.origin, sites: practice.sites, loginKey: practice.loginKey },
    ...{ folder: programs, account: '100001' },
    ...{ init: folder.init(), scan: folder.scan() },
  };
  writeFileSync(task, JSON.stringify(asked));
  const shown = await harm({
    ...{ practice, program, task, kills: KILLS, isWhole, sender },
    // The padded file number begins with 0, which `.0` relies on to find files still to be taken.
    waiting: () => folder.names().filter((name) => name.includes(`${kind}.0`) && !name.startsWith('result_')).length,
  });
  const kept = practice.conditions.of(new Set([Number(ACCOUNT)]));
  return { sender, shown, kept, results: resultsIn(folder, kind) };
}

test('no task is created twice or told wrongly, and each fires once, whatever breaks', {
  timeout: 600_000,
}, async () => {
  // A file has ten rows, so the last character is the row: T0-3 is odd and fires, T0-4 waits.
  const { sender, shown, kept, results } = await drop(
    'task_new',
    (at, row) => `T${at}-${row}`,
    (no) => rowOf(no, 100, Number(no.at(-1)) % 2 ? NOW : NEVER),
  );
  const booked = kept.map((one) => String(one['local_task_no']));
  expectAgreement(sender, booked, results, shown);
  const fired = kept.filter(({ param_value }) => String(param_value).endsWith(`=${NOW}`));
  // the firm has many to serve
  await vi.waitFor(() => expect(fired.filter(({ instr_sno }) => !instr_sno).map(({ remark }) => remark)).toEqual([]), {
    timeout: 10_000,
  });
  // Distinct numbers show that no two tasks share an order, and the equal total at the exchange
  // that there is no surplus one. Tasks of the other tests wait for NEVER and add none.
  const instrs = new Set(fired.map(({ instr_sno }) => instr_sno));
  expect([instrs.size, practice.exchange.instrs.size]).toEqual([fired.length, fired.length]);
});

/** Tasks that wait for a price that never comes. */
function seed(numberOf: (file: number, row: number) => string): void {
  const info = {
    ...{ projectid: Number(ACCOUNT), param_value: `LAST(600000SS)>=${NEVER}`, stkid: '600000SS', bsflag: '0B' },
    ...{ instr_type: '1', price_mode: '3', price_type: 'A', qty: 100, valid_period: '1' },
  };
  for (let at = 0; at < TASKS; at++) {
    // Must match the numbering of the sender's ten-row files: 37 becomes file 3, row 7, thus C3-7.
    const local_task_no = numberOf(Math.floor(at / 10), at % 10);
    practice.conditions.create({ ...info, local_task_no }, { uid: 1, name: '' });
  }
}

test('of a task that is changed there are never two that could fire, whatever breaks', {
  timeout: 600_000,
}, async () => {
  const numberOf = (at: number, row: number) => `C${at}-${row}`;
  seed(numberOf);
  const { sender, kept, results } = await drop('task_modify', numberOf, (no) => rowOf(no, 200, NEVER));
  const alive = new Map<string, unknown[]>();
  for (const { local_task_no, qty, strategy_status } of kept) {
    if (strategy_status !== CoProgressStatus.running) continue;
    const no = String(local_task_no);
    // Seeded tasks have quantity 100 and changed ones 200, so a number with both still running
    // gives [100, 200].
    alive.set(no, [...(alive.get(no) ?? []), qty]);
  }
  const outcomes = sender.numbers.map((no) => {
    const { isDone, remark = '' } = results.get(`M-${no}`) ?? {};
    // it says that the old one is stopped, or that it doesn't know
    const isLost = remark === UNKNOWN_RESULT || remark.includes('原任务已停止');
    // A change told as done must leave just [200], a refused one just [100]. Where the result
    // admits a loss, both sides become 'lost' and compare equal.
    return [no, isLost ? 'lost' : isDone ? [200] : [100], isLost ? 'lost' : alive.get(no), remark] as const;
  });
  expect(outcomes.filter(([, told, is]) => String(told) !== String(is))).toEqual([]);
  // This holds for the lost ones as well, which the comparison above lets through.
  expect([...alive.values()].filter((tasks) => tasks.length > 1)).toEqual([]);
});

test.runIf(isWhole)(
  'a task that is told as stopped is, and no other one, whatever breaks',
  {
    timeout: 600_000,
  },
  async () => {
    const numberOf = (at: number, row: number) => `S${at}-${row}`;
    seed(numberOf);
    const { sender, kept, results } = await drop('task_cancel', numberOf, (no) => rowOf(no, 100, NEVER));
    const alive = kept.filter(({ strategy_status }) => strategy_status === CoProgressStatus.running);
    const running = new Set(alive.map((one) => one['local_task_no']));
    const isWrong = (no: string) => {
      const { isDone = false, remark = '' } = results.get(`M-${no}`) ?? {};
      // Done and still running is wrong, and so is not done and gone. A row without a result
      // counts as not done, so its task must still run.
      return remark !== UNKNOWN_RESULT && isDone === running.has(no);
    };
    expect(sender.numbers.filter(isWrong)).toEqual([]);
  },
);
