import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Practice, startPractice } from '../../../../practice/node/practice';
import { expectAgreement, harm, resultsIn, Sender } from './harm.testing';
import { ACCOUNT, OrderFolder } from './order-folder.testing';
import { buildProgram, programFolder } from './program.testing';
import type { TaskTerminalTask } from './task-terminal.testing';

// Tasks in files, while the terminal is killed, the disk is full and the line drops. TASK_FILES=5000 tries it with so many.

const TASKS = Number(process.env['TASK_FILES']) || 200;
const isWhole = TASKS >= 5000;
const KILLS = isWhole ? 4 : 2;
/** Every second task waits for a price that is there already. */
const [NOW, NEVER] = ['0.01', '99999'];

const programs = programFolder();
const folder = new OrderFolder();
let practice: Practice;
let program: string;
beforeAll(async () => {
  practice = await startPractice({ folder: programs, projects: 12 });
  program = await buildProgram('task-terminal', programs);
});
afterAll(async () => {
  await practice.stop();
  for (const path of [programs, folder.root]) rmSync(path, { recursive: true, force: true });
});

test('no task is created twice or told wrongly, and each fires once, whatever breaks', async () => {
  const heading = 'projectid,local_task_no,stk_id,bs_flag,price_mode,price_type,qty,valid_period,condition';
  const sender = new Sender(
    TASKS,
    10,
    KILLS + 3,
    (at, row) => `T${at}-${row}`,
    (nos, at) => {
      const name = `task_new.${String(at).padStart(6, '0')}.csv`;
      const rows = nos.map((no, row) => {
        const price = row % 2 ? NOW : NEVER;
        return `${ACCOUNT},${no},600000SS,0B,3,A,100,1,LAST(600000SS)>=${price}`;
      });
      folder.move(name, [heading, ...rows, ''].join('\n'));
      return name;
    },
  );
  const task = join(programs, 'tasks.json');
  const asked: TaskTerminalTask = {
    ...{ practice: { origin: practice.origin, sites: practice.sites }, folder: programs, account: '100001' },
    ...{ init: folder.init(), scan: folder.scan() },
  };
  writeFileSync(task, JSON.stringify(asked));
  const shown = await harm({
    ...{ practice, program, task, kills: KILLS, isWhole, sender },
    waiting: () => folder.names().filter((name) => /task_new\.\d/.test(name) && !name.startsWith('result_')).length,
  });

  const kept = practice.conditions.of(new Set([Number(ACCOUNT)]));
  const booked = kept.map((one) => String(one['local_task_no']));
  expectAgreement(sender, booked, resultsIn(folder, 'task_new'), shown);
  const fired = kept.filter(({ param_value }) => String(param_value).endsWith(`=${NOW}`));
  const instrs = new Set(fired.map(({ instr_sno }) => instr_sno));
  expect([instrs.size, practice.exchange.instrs.size]).toEqual([fired.length, fired.length]);
}, 600_000);
