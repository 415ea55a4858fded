/*
 * Tests the sending of task files against a small firm kept in memory. Rows go through `send`,
 * which drives a hand-moved clock until the file is finished and gives each result as "number code
 * remark". The fake firm carries out commands on `tasks` and writes them to `heard`, so a test can
 * compare what was told, what was asked for and what state the tasks are left in. Tests that put
 * records into `tasks` themselves stand for what was there before the file was read.
 */
import { CoProgressStatus, type LbmAnswer, ManualClock, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import { expect, test } from 'vitest';
import { conditionDesk } from '../../conditions/common/condition-desk.testing';
import { conditionCommands } from '../../conditions/common/condition-requests';
import { UnheardConditions } from '../../conditions/common/unheard';
import type { FileRecord } from './file-orders';
import type { RowResult } from './row-results';
import { TaskSending } from './task-sending';

const status = CoProgressStatus;
const done: LbmAnswer = { errcode: 0, errmsg: '' };
const refused = (errmsg: string): LbmAnswer => ({ errcode: -1, errmsg });
const { create, stop, active } = conditionCommands;
/**
 * Turns the commands round, from number to name, so that `heard` reads "stop" and not a number.
 */
const names = Object.fromEntries(Object.entries(conditionCommands).map(([name, cmd]) => [cmd, name]));

const words = {
  ...{ projectid: '1001', stk_id: '600000SS', bs_flag: '0B', price_mode: '2', price: '10.6', qty: '100' },
  ...{ valid_period: '0', condition: 'LAST(600000SS)>=10.5' },
};

/** The firm in small. `answers` take the place of its own, by command. */
function open(answers: Readonly<Record<number, LbmAnswer>> = {}, whenCurrent = async () => {}) {
  const clock = new ManualClock(0);
  const tasks: TradeRow[] = [];
  const heard: string[] = [];
  // A new task gets the next number, starting with 1, and runs at once. The other commands find
  // their task by that number and only change its status; a deleted one stays in the list, as a
  // record that can still be looked up.
  const carryOut = (cmd: number, info: TradeRow) => {
    if (cmd === create) tasks.push({ ...info, strategy_sno: tasks.length + 1, strategy_status: status.running });
    const task = tasks.find(({ strategy_sno }) => strategy_sno === info['strategy_sno']);
    const next = { stop: status.stoped, active: status.running, delete: status.deleted }[names[cmd] ?? ''];
    if (task && next) task['strategy_status'] = next;
  };
  const unheard = new UnheardConditions();
  const sending = new TaskSending({
    ...{ unheard, clock, desk: conditionDesk, nextOperator: () => '', errorName: () => '', whenCurrent },
    // The account is compared as text because some tests store it as the number 1001 while rows
    // carry '1001'.
    tasksOf: (projectid, no) =>
      tasks.filter((task) => textOf(task['projectid']) === projectid && task['local_task_no'] === no),
    requests: {
      manageConditionOrder: ({ cmd: command, strategy_info }) =>
        new Promise((resolve) => {
          const [cmd, info] = [command as number, strategy_info as TradeRow];
          // The answer comes 100 ms after the request, and the command takes effect only then and
          // only with errcode 0. A creation that is set to time out therefore leaves no task
          // behind.
          clock.after(100, () => {
            heard.push([names[cmd], info['price']].filter(Boolean).join(' '));
            const answer = answers[cmd] ?? done;
            if (!answer.errcode) carryOut(cmd, info);
            resolve(answer);
          });
        }),
    },
  });
  const send = async (name: string, ...rows: TradeRow[]): Promise<string[]> => {
    const data = rows.map((row, at) => ({ ...row, dataLine: at + 2 }));
    const results: RowResult[] = [];
    const file = { kid: `process_${name}`, name, start: '', data } as unknown as FileRecord;
    let isOver = false;
    void sending
      .send(file, true, (told) => results.push(...told))
      .then(() => {
        isOver = true;
      });
    // At most 2000 steps of 100 ms, that is 200 seconds of the clock, which is well beyond the 50
    // seconds that a late answer is waited for. `setImmediate` lets pending promises run before
    // time moves on. A file that never ends gives the results so far and doesn't hang the test.
    for (let step = 0; !isOver && step < 2000; step++) {
      clock.advance(100);
      await new Promise((resolve) => setImmediate(resolve));
    }
    return results.map(({ row, result, remark }) => [row.no, result, remark].join(' ').trim());
  };
  return { clock, tasks, heard, sending, send, unheard };
}

const newTask = (more: object = {}) => ({ ...words, local_task_no: 'T1', ...more });
/**
 * The same task T1 with another price, under a number of the change's own.
 */
const change = (more: object = {}) => ({ ...newTask(), local_modify_no: 'M1', price: '10.7', ...more });
const stopping = { projectid: '1001', local_cancel_no: 'C1', local_task_no: 'T1' };

test('a task is created once under its number, and what is wrong with it is told before it is sent', async () => {
  const { send, tasks, heard } = open();
  const rows = [newTask(), newTask({ local_task_no: 'T2', price: '' }), newTask({ local_task_no: 'T3' })];
  // T2 is told first because its fault is found before anything is asked of the firm, while T1 and
  // T3 wait for their answers. Results come as they are known, not in the order of the file.
  expect(await send('task_new.1.csv', ...rows)).toEqual(['T2 200 第3行：请填入price字段值', 'T1 0', 'T3 0']);
  expect(tasks.map(({ local_task_no, strategy_name }) => [local_task_no, strategy_name])).toEqual([
    ['T1', 'process_task_new.1.csv:T1'],
    ['T3', 'process_task_new.1.csv:T3'],
  ]);
  expect(await send('task_new.2.csv', newTask())).toEqual(['T1 999 本地任务编号T1的任务尚未结束，未重复创建']);
  // Once the task has fired, its number is free again. The refused row in between never reached
  // the firm, hence three requests and not four.
  tasks[0]!['strategy_status'] = status.done;
  expect(await send('task_new.3.csv', newTask())).toEqual(['T1 0']);
  expect(heard.length).toBe(3);
});

test('a changed task takes the place of one that is stopped already, so that never two can fire', async () => {
  const { send, tasks, heard } = open();
  await send('task_new.1.csv', newTask());
  expect(await send('task_modify.1.csv', change())).toEqual(['M1 0']);
  // The old task is only stopped at first and is deleted after the new one stands, so that it
  // could be started again if the new one were refused.
  expect(heard).toEqual(['create 10.6', 'stop', 'create 10.7', 'delete']);
  expect(tasks.map(({ strategy_status }) => strategy_status)).toEqual([status.deleted, status.running]);
  expect(await send('task_cancel.1.csv', stopping)).toEqual(['C1 0']);
  // of a folder's files those that stop tasks are read first
  expect(await send('task_modify.0.csv', change())).toEqual(['M1 999 任务已停止或结束，未修改']);
  // No further task was made: a late change doesn't revive what has been stopped.
  expect(tasks.slice(1).map(({ strategy_status }) => strategy_status)).toEqual([status.stoped]);
});

// Each case gives the firm's answers, the commands expected in order, the result told and the
// status in which the old task is left. In the last one the old task stays stopped: starting it
// again could leave two that fire.
test.each([
  ['the old one can’t be stopped', { [stop]: refused('已触发') }, ['stop'], 'M1 999 未修改，已触发', status.running],
  [
    'the new one is refused',
    { [create]: refused('资金不足') },
    ['stop', 'create 10.7', 'active'],
    'M1 999 未修改，原任务继续运行：资金不足',
    status.running,
  ],
  [
    'the new one is refused, and the old one can’t go on',
    { [create]: refused('资金不足'), [active]: refused('已过期') },
    ['stop', 'create 10.7', 'active'],
    'M1 999 未修改，原任务已停止，请在条件单列表中确认：资金不足',
    status.stoped,
  ],
  [
    'nobody knows whether the new one is there',
    { [create]: { errcode: TIMED_OUT, errmsg: '' } },
    ['stop', 'create 10.7'],
    'M1 999 系统处理异常，请在Ombrel前端确认指令信息',
    status.stoped,
  ],
])('a change says what became of the old task when %s', async (_case, answers, asked, result, left) => {
  const { send, tasks, heard } = open(answers);
  tasks.push({ projectid: 1001, local_task_no: 'T1', strategy_sno: 1, strategy_status: status.running });
  expect(await send('task_modify.1.csv', change())).toEqual([result]);
  expect([heard, tasks[0]!['strategy_status']]).toEqual([asked, left]);
});

test('of two changes in one file that nobody answers for, one that stands doesn’t tell of the other', async () => {
  const { sending, send, tasks } = open();
  await send('task_new.1.csv', newTask());
  const [first, second] = [change(), change({ local_modify_no: 'M2', price: '10.8' })];
  expect(await send('task_modify.1.csv', first)).toEqual(['M1 0']);
  const file = { kid: 'process_task_modify.1.csv', name: 'task_modify.1.csv', start: '' } as unknown as FileRecord;
  // Looking up sends nothing. A changed task is known by the file's `kid` and the number of the
  // change, so the task that M1 made proves nothing for M2, although both are about T1.
  const results = await sending.lookUp(file, sending.leftRows(file, [first, second]));
  expect([results.map(({ result }) => result), tasks.length]).toEqual([['0', '999'], 2]);
});

test('what stops the last task of a long file doesn’t overtake it', async () => {
  const { clock, send, tasks } = open();
  const passed = clock.passed.bind(clock);
  // Every look at the clock makes it 20 ms later, so that working through 30 rows takes time by
  // the clock. T29's stop succeeds only if its creation had taken its place in the queue before
  // the first row went out.
  let looks = 0;
  // each row takes the page so long that others have their turn
  clock.passed = () => passed() + 20 * looks++;
  const rows = Array.from({ length: 30 }, (_, at) => newTask({ local_task_no: `T${at}` }));
  const last = { ...stopping, local_task_no: 'T29' };
  const [, stopped] = await Promise.all([send('task_new.1.csv', ...rows), send('task_cancel.1.csv', last)]);
  expect(stopped).toEqual(['C1 0']);
  expect(tasks.filter(({ strategy_status }) => strategy_status === status.stoped).length).toBe(1);
});

test('of tasks with one number all are stopped, and none is changed', async () => {
  const { send, tasks, heard } = open();
  for (const strategy_sno of [1, 2]) {
    tasks.push({ projectid: 1001, local_task_no: 'T1', strategy_sno, strategy_status: status.running });
  }
  // It can't be told which of the two the change means, so it is refused before any request;
  // `heard` below holds nothing but the two stops.
  expect(await send('task_modify.1.csv', change())).toEqual([
    'M1 999 有2个同编号任务尚未结束，未修改，请在条件单列表中确认',
  ]);
  expect([await send('task_cancel.1.csv', stopping), heard]).toEqual([['C1 0'], ['stop', 'stop']]);
});

test('who leaves in the middle of a change leaves no task stopped', async () => {
  const { sending, send, tasks, heard, clock } = open();
  tasks.push({ projectid: 1001, local_task_no: 'T1', strategy_sno: 1, strategy_status: status.running });
  // The change needs three requests of 100 ms each, so 150 ms falls in the middle of it. What
  // follows the first request is sent as ending something begun, which `stop()` doesn't hold back.
  clock.after(150, () => sending.stop());
  expect([await send('task_modify.1.csv', change()), heard]).toEqual([['M1 0'], ['stop', 'create 10.7', 'delete']]);
});

test('a task that has ended unheard is not taken for a second one', async () => {
  // Bringing the records up to date is what reveals here that the first task has ended. Both the
  // stop and the creation must wait for it when they see more living tasks than they expect: more
  // than one, or any at all.
  const { send, tasks, heard } = open({}, async () => {
    tasks[0]!['strategy_status'] = status.deleted;
  });
  for (const strategy_sno of [1, 2]) {
    tasks.push({ projectid: 1001, local_task_no: 'T1', strategy_sno, strategy_status: status.running });
  }
  expect([await send('task_cancel.1.csv', stopping), heard]).toEqual([['C1 0'], ['stop']]);
  tasks.splice(1);
  tasks[0]!['strategy_status'] = status.running;
  expect(await send('task_new.1.csv', newTask())).toEqual(['T1 0']);
});

test('a task that waits for its user’s word is taken from him when it is stopped', async () => {
  const { sending, send, tasks, heard } = open();
  tasks.push({ projectid: 1001, local_task_no: 'T1', strategy_sno: 1, strategy_status: status.unconfirm });
  expect([await send('task_cancel.1.csv', stopping), heard]).toEqual([['C1 0'], ['delete']]);
  // The `kid` may be empty because a stop is known by the state of the task, not by the file that
  // asked for it. The deleted task counts as stopped.
  const file = { kid: '', name: 'task_cancel.1.csv', start: '' } as unknown as FileRecord;
  // also for the next run, when this one ends before it is told
  expect(await sending.lookUp(file, sending.leftRows(file, [stopping]))).toMatchObject([{ result: '0' }]);
});

test('a task that waits for its user’s word is gone before the changed one stands: he could give it meanwhile', async () => {
  const { send, tasks, heard } = open();
  tasks.push({ projectid: 1001, local_task_no: 'T1', strategy_sno: 1, strategy_status: status.unconfirm });
  expect([await send('task_modify.1.csv', change()), heard]).toEqual([['M1 0'], ['delete', 'create 10.7']]);
  // A deleted task can't be started again as a stopped one can, so after a refusal the remark has
  // to say that it is gone.
  const other = open({ [create]: refused('资金不足') });
  other.tasks.push({ projectid: 1001, local_task_no: 'T1', strategy_sno: 1, strategy_status: status.unconfirm });
  expect(await other.send('task_modify.1.csv', change())).toEqual(['M1 999 未修改，待确认的原任务已删除：资金不足']);
});

test.each([
  ['task_cancel.1.csv', stopping, 'C1 999 任务已触发'],
  ['task_modify.1.csv', change(), 'M1 999 未修改，任务已触发'],
])(
  'a task that fires while nobody answers is not told as stopped, and no other one follows it: %s',
  async (name, row, told) => {
    const { send, tasks, heard, clock } = open({ [stop]: { errcode: TIMED_OUT, errmsg: '' } });
    const task: TradeRow = { projectid: 1001, local_task_no: 'T1', strategy_sno: 1, strategy_status: status.running };
    tasks.push(task);
    // The task fires while the answer is still awaited. The next look at the records finds it no
    // longer running, which alone would pass for a stop; its status `done` turns the result into a
    // failure.
    clock.after(1500, () => {
      task['strategy_status'] = status.done;
    });
    expect([await send(name, row), heard]).toEqual([[told], ['stop']]);
  },
);

test('what never left is told in the words of users', async () => {
  const errmsg = '[PBAgent][callConnector][funcid: 30018]会话已失效';
  const { send } = open({ [create]: { errcode: -1, errmsg, isUnsent: true } });
  // Only the beginning is compared: the agent's own text in brackets has given way to words for
  // the user.
  expect(await send('task_new.1.csv', newTask())).toEqual([expect.stringMatching(/^T1 999 未发送：登录已失效/)]);
});

test('what is done with one task goes out in its order, however fast it comes', async () => {
  const { send, tasks } = open();
  // Stops have a lane of their own and could overtake the creation. Both rows share the key
  // "1001:T1", so the stop waits until the new task is in the records; earlier it would find no
  // task to stop.
  const results = await Promise.all([send('task_new.1.csv', newTask()), send('task_cancel.1.csv', stopping)]);
  expect([results, tasks[0]!['strategy_status']]).toEqual([[['T1 0'], ['C1 0']], status.stoped]);
});

test('what an earlier run has sent is known by the file that it came from', async () => {
  const { sending, tasks } = open();
  const stands = (strategy_name: string, no: string, strategy_status: string = status.running) =>
    tasks.push({ projectid: 1001, local_task_no: no, strategy_name, strategy_status, strategy_sno: tasks.length });
  stands('process_task_new.1.csv:T1', 'T1');
  stands('another', 'T2');
  stands('another', 'T3', status.stoped);
  const lookUp = async (name: string, rows: TradeRow[]) => {
    const file = { kid: `process_${name}`, name, start: '' } as unknown as FileRecord;
    const results = await sending.lookUp(file, sending.leftRows(file, rows));
    return results.map(({ row, result, remark }) => [row.no, result, remark.slice(0, 4)].join(' ').trim());
  };
  // One number under all three column names lets the same rows serve each kind of file.
  const rows = ['T1', 'T2', 'T3'].map((local_task_no) => ({
    ...{ projectid: '1001', local_task_no, local_modify_no: local_task_no, local_cancel_no: local_task_no },
  }));
  // T2 exists, but another source made it, so this file can't claim it. For a stop it doesn't
  // matter who did it: T3 counts as done because it is stopped, T1 and T2 still run.
  expect(await lookUp('task_new.1.csv', rows)).toEqual(['T1 0', 'T2 999 系统处理', 'T3 999 系统处理']);
  expect((await lookUp('task_modify.1.csv', rows)).at(-1)).toBe('T3 999 修改中断');
  expect(await lookUp('task_cancel.1.csv', rows)).toEqual([...['T1 999 系统处理', 'T2 999 系统处理', 'T3 0']]);
});

test('who places by hand what a file has asked for without an answer is asked whether he means it', async () => {
  const { send, unheard } = open({ [create]: { errcode: TIMED_OUT, errmsg: '超时' } });
  // The two questions differ only in the security, so the doubt has to be about the same one and
  // not about the account as a whole.
  const doubtOf = (fx_stkid: string) => unheard.doubtAbout([{ projectid: '1001', fx_stkid, bsflag: '0B' }]).text;
  await send('task_new.1.csv', newTask());
  expect(doubtOf('600000SS')).toContain('可能重复');
  expect(doubtOf('600001SS')).toBe('');
});
