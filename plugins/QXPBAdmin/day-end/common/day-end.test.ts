/*
 * Runs the day's end against a pretended firm and a clock that moves when a test advances it, from
 * reading a single progress answer up to days of several steps. A test sets what the firm answers
 * by function id, lets the work run and compares the calls recorded in firm.sent, often with the
 * fault or the notices that are left. Many cases leave the outcome in doubt: lost answers, a
 * restarted terminal, a colleague at the same table, a date past midnight. There the calls show
 * that nothing went out twice or was left out. A restart is played by a second runner on the same
 * host, which finds what the first one kept there.
 */
import {
  ADMIN_PAGE_LBM as F,
  FINISH_FLAG,
  type LbmResult,
  ManualClock,
  PERCENT_CODE,
  STEP_SCREEN,
  SYSTEM_INIT,
  TIMED_OUT,
  type TradeRow,
  WORK_STATE,
} from '@ob/trade';
import { beforeEach, expect, test, vi } from 'vitest';
import { archiveRunner } from './archive';
import { DataBackupAndRecovery } from './backups';
import { DayEnd } from './day-end';
import { result, type TestFirm, testFirm } from './firm.testing';
import { type LogTreeNode, lineOf, readProgressAnswer, shownNodes } from './log-tree';
import { standingOf } from './progress-rows';
import { QUIET, runStreamed } from './run-streamed';
import { businessDay, type StepInfo } from './steps';
import { HandlerForSubStep } from './sub-steps';
import { TaskLog } from './task-log';

let clock: ManualClock;
let firm: TestFirm;
/**
 * A progress row that reads as no error. What is in more is spread last, so it replaces the
 * defaults of code, level and msg, and percent as well.
 */
const row = (percent: number, more: TradeRow = {}): TradeRow => ({
  percent,
  code: 1001,
  level: 110,
  msg: 'm',
  ...more,
});

// Several tests replace firm.answers or firm.host.call and count the calls in firm.sent, so a firm
// shared between tests would falsify those counts.
beforeEach(() => {
  clock = new ManualClock();
  firm = testFirm(clock);
});

// Behind the answer stand the type, the icon and whether there was an error. A row at 100 ends the
// work wherever it stands among the rows, and an answer without rows ends it well. An error ends
// it at any percentage, here already at 40. In the last case the warning behind the error turns
// the icon yellow, yet hasError stays true.
test.each([
  ['the last row at 100 behind another', { data: [row(50), row(100)] }, 'done', 'success', false],
  ['a first row at 100 before others', { data: [row(100), row(60)] }, 'done', 'success', false],
  ['no rows', { data: [] }, 'done', 'success', false],
  ['an error', { errcode: 5, errmsg: '没有权限' }, 'done', 'red', true],
  ['on its way', { data: [row(40)] }, 'update', 'success', false],
  [
    'an error code without a text at 100',
    { data: [row(100, { code: PERCENT_CODE.PERCENT_TITLE_ERROR, msg: '' })] },
    ...(['done', 'red', true] as const),
  ],
  ['a level that is an error, with a plain code', { data: [row(40, { level: 220 })] }, 'done', 'red', true],
  [
    'a warning behind an error',
    { data: [row(9, { level: 120 }), row(10, { code: PERCENT_CODE.PERCENT_TITLE_WARNING })] },
    ...(['done', 'yellow', true] as const),
  ],
] as const)('an answer with %s', (_name, told, type, iconType, hasError) => {
  const task = lineOf('1-0', 'task');
  expect(readProgressAnswer(result(told as Partial<LbmResult>), undefined, task, '1-0-1')).toMatchObject({
    type,
    hasError,
  });
  // The icon is no part of what is returned: it is set on the line that was handed in.
  expect(task.iconType).toBe(iconType);
});

test('only what went wrong is shown, without the lines of what went well', () => {
  const failed: LogTreeNode = {
    ...lineOf('2', 'b', 'red'),
    children: [lineOf('2-1', 'ok'), lineOf('2-2', 'no', 'red')],
  };
  const shown = shownNodes([{ ...lineOf('1', 'a'), children: [lineOf('1-1', 'x', 'red')] }, failed], true);
  expect(shown.map(({ key, children }) => [key, children.map((one) => one.key)])).toEqual([['2', ['2-2']]]);
});

test('work whose answers are lost ends as the firm says that it stands, and is sent once', async () => {
  const heard: unknown[] = [];
  let standing: Partial<LbmResult> | 'none' = { data: [row(70)] };
  firm.answers = () => ({ data: [row(30)] });
  const work = runStreamed(firm.host, {
    ...{ funcid: 1, params: {} },
    // Answering true ends the work, here for an error or a row at 100. With 30 and 70 it goes on
    // waiting.
    heard(answer) {
      heard.push(answer.data[0] ?? answer.errcode);
      return answer.errcode !== 0 || answer.data.some((one) => (one as TradeRow)['percent'] === 100);
    },
    ask: async () => (standing === 'none' ? standing : result(standing)),
  });
  // The firm's own answer brings 30. After one QUIET without another the work asks and hears 70,
  // and after the next one 100, which ends it. The standing has to change between the two
  // advances, or 70 would be heard twice.
  await clock.advanceAsync(QUIET);
  standing = { data: [row(100)] };
  await clock.advanceAsync(QUIET);
  await work;
  expect(heard).toMatchObject([{ percent: 30 }, { percent: 70 }, { percent: 100 }]);
  // what comes late is heard by nobody
  firm.sent[0]!.options.callback!(result({ data: [row(40)] }));
  // Three answers were heard, without the late 40, and the function was sent once: asking how work
  // stands is no second sending.
  expect([heard.length, firm.sent.length]).toEqual([3, 1]);
});

test('work that nobody can be asked about any more ends with the login, as unknown', async () => {
  firm.answers = () => ({ data: [row(30)] });
  const heard: string[] = [];
  const work = runStreamed(firm.host, {
    ...{ funcid: 1, params: {}, ask: async () => undefined },
    // push answers the new length, which is at least 1, so errcode alone decides: progress keeps
    // the work going and an error ends it.
    heard: ({ errcode, errmsg }) => heard.push(errmsg) > 0 && errcode !== 0,
  });
  // Asking in vain for five quiet spells neither ends the work nor adds anything to what was
  // heard.
  await clock.advanceAsync(5 * QUIET);
  expect(heard.length).toBe(1);
  // Once the login is over nobody can ask any more, so the next quiet spell ends the work with an
  // error that calls its result unknown.
  firm.isOver = true;
  await clock.advanceAsync(QUIET);
  await work;
  expect(heard[1]).toContain('结果未知');
});

// Behind the standing come how often the function is sent and the last error code. With one retry
// allowed, it goes out again just where the firm knows nothing of it ('none'). Where nobody can
// say (undefined) it may have begun, and a second sending could do the work twice, so it ends with
// the timeout.
test.each([
  ['the firm has begun it', { data: [row(100)] }, 1, 0],
  ['the firm knows nothing of it', 'none', 2, TIMED_OUT],
  ['nobody can say whether it has begun', undefined, 1, TIMED_OUT],
] as const)('a first answer that never comes, and %s', async (_name, standing, times, errcode) => {
  firm.answers = () => ({ errcode: TIMED_OUT, errmsg: '数据查询超时' });
  let last = 0;
  await runStreamed(firm.host, {
    ...{ funcid: 1, params: {}, retries: 1 },
    heard(answer) {
      last = answer.errcode;
      return true;
    },
    // An object becomes an answer of the firm, while 'none' and undefined are handed on as they
    // are, since they mean different things to the work that asks.
    ask: async () => (typeof standing === 'object' ? result(standing as unknown as Partial<LbmResult>) : standing),
  });
  expect([firm.sent.length, last]).toEqual([times, errcode]);
});

test.each([
  ['was done before', '1', '1', undefined],
  ['had failed before', '2', '2', undefined],
  ['is done now', '1', '0', [{ percent: 100 }]],
  ['runs again', '0', '1', [{ percent: 40 }], WORK_STATE.running],
])('of work that was just sent, and %s, only what is new counts', (_name, now, before, data, state?: string) => {
  // The row says 40 in all four cases, so the 100 of finished work comes from its flag. The last
  // argument is the row from before the sending: where its flag is the same, done or failed, that
  // may be the end of an earlier run and says nothing. In the last case the running state counts
  // although the flag is 0.
  const told = standingOf({ status: now, state, percent: 40 }, 'status', { status: before });
  expect(told).toEqual(data && expect.objectContaining({ data: [expect.objectContaining(data[0])] }));
});

test.each([
  ['an earlier backup is there, and the new one never began', [], undefined, TIMED_OUT],
  ['the new one is there', [{ backupid: 2, pathkind: 'qsh' }], undefined, 0],
  ['it has failed', [], { childkey: 1, status: '2', remark: '磁盘已满' }, -1],
] as const)('a backup whose answers are lost: %s', async (_name, later, standing, errcode) => {
  // This one has the same path as the backup to be made. A search by path alone would take it for
  // the new one, which is why the keys known before the start are left out.
  let backups: readonly TradeRow[] = [{ backupid: 1, pathkind: 'qsh' }];
  let tell = (_percent: number) => {};
  firm.answers = (funcid) => {
    if (funcid === F.BACKUP_QUERY) return { data: [...backups] };
    return funcid === F.LIQUIDATION_STEP_SUB_STATUS_QUERY ? { data: standing ? [standing] : [] } : undefined;
  };
  const { call } = firm.host;
  // The other functions still go to the firm's own call. BACKUP_RUN gets one that can report
  // progress through tell at once, while its end comes as a timeout after a minute.
  firm.host.call = (funcid, params, options) => {
    if (funcid !== F.BACKUP_RUN) return call(funcid, params, options);
    tell = (percent) => options.callback!(result({ data: [row(percent)] }));
    return new Promise((resolve) => {
      clock.after(60_000, () => resolve(result({ errcode: TIMED_OUT })));
    });
  };
  const backup = new DataBackupAndRecovery(firm.host, 'qsh', 50);
  const done = backup.doBackupOrRecovery(true);
  // Lets the first query of the list pass and BACKUP_RUN go out. Before that tell does nothing,
  // and a backup added to the list too early would count as known.
  await clock.advanceAsync(1);
  // Progress is what makes the work count as begun. Without it a finished flag would be ignored as
  // that of an earlier backup, so the failed status of the third case would not be heard.
  if (errcode !== TIMED_OUT) tell(25);
  backups = [...backups, ...later];
  await clock.advanceAsync(61_000);
  // An errcode of 0 stands for true twice, a good end and no fault; the other codes stand for
  // false twice.
  expect([await done, backup.fault === undefined]).toEqual([!errcode, !errcode]);
  if (standing) expect(backup.fault!.reason).toBe('磁盘已满');
});

test.each([
  ['is missing from the list', [], false],
  ['was recovered', [{ backupid: '1', recovertime: 170000 }], true],
])('a recovery whose answers are lost, of a backup that %s', async (_name, later, isDone) => {
  let backups: readonly TradeRow[] = [{ backupid: '1', recovertime: 0 }];
  firm.answers = (funcid) => {
    if (funcid === F.BACKUP_QUERY) return { data: [...backups] };
    if (funcid === F.LIQUIDATION_STEP_SUB_STATUS_QUERY) return { data: [] };
    // The list changes in the moment in which the recovery is sent, so the row from before still
    // has recovertime 0. The answer itself is lost, and what the list says later has to decide:
    // 170000 differs from 0 and proves the recovery, while a list without the backup proves
    // nothing.
    backups = later;
    return { errcode: TIMED_OUT, errmsg: '数据查询超时' };
  };
  const backup = new DataBackupAndRecovery(firm.host);
  backup.choose('1');
  const done = backup.doBackupOrRecovery(false);
  await clock.advanceAsync(QUIET);
  expect([await done, firm.sent.find(({ funcid }) => funcid === F.RECOVERY_RUN)?.params]).toEqual([
    isDone,
    { backupid: '1' },
  ]);
});

test.each([FINISH_FLAG.open, FINISH_FLAG.done])(
  'work that says nothing for a while goes on at a firm that tells no states, whose flag is still %s',
  async (clsstatus) => {
    firm.answers = (funcid) =>
      funcid === F.QUERY_ARCHIVE_DATA ? { data: [{ sno: 1, tablename: 't1', clsstatus }] } : undefined;
    const step = new archiveRunner(firm.host, { stepno: 60, stepname: '归档', batchno: 1 } as unknown as StepInfo);
    await step.refresh();
    // Not awaited: the archiving gets no final answer here, so the step is still running when the
    // test ends.
    void step.doStep();
    await clock.advanceAsync(1);
    const { options } = firm.sent.find(({ funcid }) => funcid === F.ACTION_ARCHIVE_DATA)!;
    options.callback!(result({ data: [row(30)] }));
    // In these three quiet spells the firm can show a flag but no state. A flag of done may be
    // that of an earlier day, and an open one doesn't say that nothing runs, so the table stays
    // under way at 30 percent without a fault.
    await clock.advanceAsync(3 * QUIET);
    expect([step.isTaskRun, step.fault, step.rows[0]!['percent']]).toEqual([true, undefined, 30]);
  },
);

// A state of waiting shows that the first sending had no effect, so the one retry is used. Without
// a state the table may be under way, and sending it again could put its rows into the history
// twice; the step then ends with an unknown result.
test.each([
  ['says that it waits', { state: WORK_STATE.waiting }, 2],
  ['tells no states', {}, 1],
])('a table that nobody has answered for goes out again only at a firm that %s', async (_name, more, times) => {
  const table = { sno: 1, tablename: 't1', clsstatus: FINISH_FLAG.open, ...more };
  firm.answers = (funcid) => (funcid === F.QUERY_ARCHIVE_DATA ? { data: [table] } : { errcode: TIMED_OUT });
  const step = new archiveRunner(firm.host, { stepno: 60, stepname: '归档', batchno: 1 } as unknown as StepInfo);
  await step.refresh();
  await step.doStep();
  expect(firm.sent.filter(({ funcid }) => funcid === F.ACTION_ARCHIVE_DATA)).toHaveLength(times);
  if (times === 1) expect(step.fault!.reason).toContain('结果未知');
});

// A date makes a table done and an empty one makes it failed. With the firm's day at 20260612 the
// date 20260611 is too old, so all three go. In the third case nothing is left but the step is
// already done, so the whole step is repeated; in the fourth it isn't done yet, and closing is
// enough. In the last one the firm's day is 20260611, so both dates count as this run's.
test.each([
  ['some of today are missing', ['20260612', '20260612', ''], [3]],
  ['flags are those of an earlier day', ['20260611', '20260611', ''], [1, 2, 3]],
  ['all are there, and their user wants them anew', ['20260612', '20260612', '20260612'], [1, 2, 3], 20260612, '21'],
  ['all are there, and only the day is still to be closed', ['20260612', '20260612', '20260612'], []],
  ['the terminal was started again past midnight', ['20260611', '20260612', ''], [3], 20260611],
])(
  'when %s, the history gets these tables',
  async (_name, dates, sent, businessdate = 20260612, statusActive = '01') => {
    const { done, failed } = FINISH_FLAG;
    const tables = dates.map((lastdate, at) => ({ sno: at + 1, clsstatus: lastdate ? done : failed, lastdate }));
    firm.answers = (funcid) => ({ data: funcid === F.QUERY_ARCHIVE_DATA ? tables : [row(100)] });
    const day = new DayEnd(firm.host);
    const steps = [{ stepno: 60, stepname: '归档', statusActive, screen: STEP_SCREEN.archive }];
    const { answers } = firm;
    // The answers set above are taken out first and called from here; reading firm.answers inside
    // would make the function call itself.
    firm.answers = (funcid, params) =>
      funcid === F.DAY_END_QUERY
        ? { data: [[{ businessdate }], steps] as unknown as LbmResult['data'] }
        : answers(funcid, params);
    await day.refresh();
    // The step comes from DayEnd and not from a hand-made StepInfo, so the businessdate of the
    // first dataset has to find its way to it. The case past midnight would send table 1 as well
    // if the host's date were used.
    const step = day.componentOf(day.shown) as archiveRunner;
    await step.refresh();
    expect(await step.doStep()).toBe(true);
    const calls = firm.sent.filter(({ funcid }) => funcid === F.ACTION_ARCHIVE_DATA);
    expect(calls.map(({ params }) => params['sno'])).toEqual(sent);
  },
);

test('past midnight money is adjusted for the day that the firm still works on', async () => {
  let told: Partial<LbmResult> = { data: [[{ businessdate: 20260611 }], []] as unknown as LbmResult['data'] };
  firm.answers = () => told;
  expect(await businessDay(firm.host)).toBe('20260611');
  told = { errcode: -1, errmsg: '没有权限' };
  // Where the firm refuses to tell its day, the host's own date is what remains, here one day
  // later.
  expect(await businessDay(firm.host)).toBe('20260612');
});

// Table 1 has today's date in both cases, and begintime decides what that means. At 0 the step
// hasn't begun, so the date is left from the day's end before and the table goes again. At 203000
// the step is under way and the date is its own, so table 2 alone is sent.
test.each([
  ['are archived, though the day’s end before has done so past midnight', 0, [1, 2]],
  ['that were archived before the terminal was started again stay as they are', 203000, [2]],
])('tables that have today’s date at a firm that leaves its marks %s', async (_name, begintime, sent) => {
  const table = (sno: number, lastdate: string) => ({ sno, clsstatus: FINISH_FLAG.done, lastdate, lastrowcnt: 7 });
  const tables = [table(1, '20260612'), table(2, '20260611')];
  const info = { stepno: 60, stepname: '归档', batchno: 1, businessdate: 20260612, begintime };
  firm.answers = (funcid) => {
    if (funcid === F.DAY_END_QUERY) return { data: [[{ batchno: 1 }], [info]] as unknown as LbmResult['data'] };
    return { data: funcid === F.QUERY_ARCHIVE_DATA ? tables : [row(100)] };
  };
  const step = new archiveRunner(firm.host, info as unknown as StepInfo);
  await step.refresh();
  expect(await step.doStep()).toBe(true);
  const calls = firm.sent.filter(({ funcid }) => funcid === F.ACTION_ARCHIVE_DATA);
  expect(calls.map(({ params }) => params['sno'])).toEqual(sent);
});

test('a terminal that is started again in the middle brings the rest to the history, also where the day before ended past midnight', async () => {
  const table = (sno: number) => ({ sno, clsstatus: FINISH_FLAG.done, lastdate: '20260612', lastrowcnt: 7 });
  const tables = [table(1), table(2), table(3)];
  const info = { stepno: 60, stepname: '归档', batchno: 1, businessdate: 20260612, begintime: 0, statusActive: '01' };
  firm.answers = (funcid, { sno }) => {
    if (funcid === F.DAY_END_QUERY) return { data: [[{ batchno: 1 }], [info]] as unknown as LbmResult['data'] };
    if (funcid === F.QUERY_ARCHIVE_DATA) return { data: tables };
    // this terminal is gone before it hears of the second one
    return sno === 2 ? undefined : { data: [row(100)] };
  };
  const begin = async () => {
    const step = new archiveRunner(firm.host, info as unknown as StepInfo);
    await step.refresh();
    // One at a time, so table 3 hasn't gone out while the answer for table 2 is missing.
    step.setTaskNum('1');
    return step.doStep();
  };
  void begin();
  // A table is noted as sent before its call goes out. Once table 2 is seen here, the host
  // therefore keeps 1 and 2 as sent, and 3 with its mark from before this run.
  await vi.waitFor(() => expect(firm.sent.at(-1)?.params['sno']).toBe(2));
  // With the step begun, the new runner no longer takes today's dates for old ones. The kept mark
  // of table 3 is then the one thing that tells it apart from 1 and 2, whose rows look the same.
  info.begintime = 203000;
  expect(await begin()).toBe(true);
  const calls = firm.sent.filter(({ funcid }) => funcid === F.ACTION_ARCHIVE_DATA);
  expect(calls.map(({ params }) => params['sno'])).toEqual([1, 2, 3]);
});

test('at a firm that tells no day, a table that was archived before midnight stays as it is after a restart past it', async () => {
  const tables = [1, 2].map((sno) => ({ sno, clsstatus: FINISH_FLAG.done, lastdate: '20260611', lastrowcnt: 7 }));
  const info = { stepno: 60, stepname: '归档', batchno: 1, statusActive: '01' };
  let today = '20260612';
  firm.answers = (funcid, { sno }) => {
    if (funcid === F.DAY_END_QUERY) return { data: [[{}], [info]] as unknown as LbmResult['data'] };
    // Stands before the line that sets the date, so the lost table 2 keeps 20260611 as if the firm
    // had never done it.
    if (funcid === F.QUERY_ARCHIVE_DATA) return { data: tables };
    // the second one gets lost with the terminal
    if (sno === 2 && today === '20260612') return undefined;
    if (funcid === F.ACTION_ARCHIVE_DATA) tables[Number(sno) - 1]!.lastdate = today;
    return { data: [row(100)] };
  };
  const begin = async () => {
    // The copy replaces the date but shares kept with the other copies, which is how the second
    // runner learns of the first.
    const step = new archiveRunner({ ...firm.host, today: () => today }, info as unknown as StepInfo);
    await step.refresh();
    step.setTaskNum('1');
    return step.doStep();
  };
  void begin();
  await vi.waitFor(() => expect(firm.sent.at(-1)?.params['sno']).toBe(2));
  today = '20260613';
  expect(await begin()).toBe(true);
  const archived = () =>
    firm.sent.flatMap(({ funcid, params }) => (funcid === F.ACTION_ARCHIVE_DATA ? [params['sno']] : []));
  // On the 13th the date of table 1, the 12th, is too old to count by itself. But it was sent with
  // a mark of the 11th, and a changed mark means that it has arrived. The mark of table 2 is
  // unchanged, so it goes once more.
  expect(archived()).toEqual([1, 2, 2]);
  // the next run, which may have the number of the last one
  today = '20260614';
  // Twenty hours are more than the twelve that a run may take, so the marks kept as sent are
  // dropped although batchno is still 1. With them both tables would seem to have arrived, and the
  // new run would archive nothing.
  clock.advance(20 * 3_600_000);
  expect(await begin()).toBe(true);
  expect(archived()).toEqual([1, 2, 2, 1, 2]);
});

test('a table that was still under way after a restart, and is done by midnight, isn’t archived again past it', async () => {
  const table: TradeRow = { sno: 1, clsstatus: FINISH_FLAG.done, lastdate: '20260611', lastrowcnt: 7 };
  const info = { stepno: 60, stepname: '归档', batchno: 1, statusActive: '01' };
  let today = '20260612';
  firm.answers = (funcid) => {
    if (funcid === F.DAY_END_QUERY) return { data: [[{}], [info]] as unknown as LbmResult['data'] };
    // A copy, so that later changes to table reach the runner by its next query and not through
    // rows that it already holds.
    if (funcid === F.QUERY_ARCHIVE_DATA) return { data: [{ ...table }] };
    return funcid === F.ACTION_ARCHIVE_DATA && today === '20260612' ? undefined : { data: [row(100)] };
  };
  const open = () => new archiveRunner({ ...firm.host, today: () => today }, info as unknown as StepInfo);
  const lost = open();
  await lost.refresh();
  void lost.doStep();
  await vi.waitFor(() => expect(firm.sent.at(-1)?.funcid).toBe(F.ACTION_ARCHIVE_DATA));
  table['state'] = WORK_STATE.running;
  const step = open();
  await step.refresh();
  // The table is running at the firm, so the new runner leaves it alone and the step doesn't end
  // well, without a second sending.
  expect(await step.doStep()).toBe(false);
  // The table gets the date of the 12th before today moves on to the 13th. In the other order its
  // date would be that of the new day and would prove the archiving without the kept mark.
  Object.assign(table, { state: '', lastdate: today });
  today = '20260613';
  await step.refresh();
  expect(await step.doStep()).toBe(true);
  expect(firm.sent.filter(({ funcid }) => funcid === F.ACTION_ARCHIVE_DATA)).toHaveLength(1);
});

test.each([
  ['20260611', 'that has the marks of an earlier day'],
  ['20260612', 'that the day before has marked past midnight'],
])('a table (%s) %s goes to the history after a restart, when the firm had refused it', async (lastdate) => {
  const tables = [1, 2].map((sno) => ({ sno, clsstatus: FINISH_FLAG.done, lastdate, lastrowcnt: 7 }));
  const info = { stepno: 60, stepname: '归档', batchno: 1, businessdate: 20260612, begintime: 0, statusActive: '01' };
  let refused = 2;
  firm.answers = (funcid, { sno }) => {
    if (funcid === F.DAY_END_QUERY) return { data: [[{ batchno: 1 }], [info]] as unknown as LbmResult['data'] };
    if (funcid === F.QUERY_ARCHIVE_DATA) return { data: tables };
    if (sno === refused) return { errcode: -1, errmsg: '后台忙' };
    // Table 1 gets the date of this run. Where it had that date already its mark doesn't change,
    // and only what was kept can tell it from the refused table 2.
    if (funcid === F.ACTION_ARCHIVE_DATA) tables[Number(sno) - 1]!.lastdate = '20260612';
    return { data: [row(100)] };
  };
  const begin = async () => {
    const step = new archiveRunner(firm.host, info as unknown as StepInfo);
    await step.refresh();
    return step.doStep();
  };
  expect(await begin()).toBe(false);
  // No table has the number 0, so nothing is refused any more. Table 2 goes again because the
  // refusal took back the note of its sending: in the second case its old mark is then kept as one
  // from before, and without that its date of today would pass for archived.
  [refused, info.begintime] = [0, 203000];
  expect(await begin()).toBe(true);
  const calls = firm.sent.filter(({ funcid }) => funcid === F.ACTION_ARCHIVE_DATA);
  expect(calls.map(({ params }) => params['sno'])).toEqual([1, 2, 2]);
});

test('a table that never reached the firm while it couldn’t be asked either goes to the history afterwards', async () => {
  const table = { sno: 1, clsstatus: FINISH_FLAG.done, lastdate: '20260611', lastrowcnt: 7 };
  let isSilent = false;
  firm.answers = (funcid) => {
    if (isSilent) return { errcode: TIMED_OUT, errmsg: '没有应答' };
    return { data: funcid === F.QUERY_ARCHIVE_DATA ? [table] : [row(100)] };
  };
  const step = new archiveRunner(firm.host, { stepno: 60, stepname: '归档', batchno: 1 } as unknown as StepInfo);
  const done: boolean[] = [];
  await step.refresh();
  // The loop assigns the outer isSilent, which the firm's answers read, so each round changes how
  // the firm behaves.
  for (isSilent of [true, true, false]) {
    await step.refresh();
    const running = step.doStep();
    await clock.advanceAsync(20 * QUIET);
    done.push(await running);
  }
  const calls = firm.sent.filter(({ funcid }) => funcid === F.ACTION_ARCHIVE_DATA);
  // A timeout, unlike a refusal, leaves the table noted as sent. That note counts only once the
  // mark has changed, and the table still says 20260611, so every round sends it again until the
  // third one is answered.
  expect([done, calls.length]).toEqual([[false, false, true], 3]);
});

test.each([
  ['has archived', { clsstatus: FINISH_FLAG.done, lastdate: '20260612' }, '已由他人归档'],
  ['is archiving', { state: WORK_STATE.running }, '正在归档'],
])('a table that a colleague %s by the time of its turn is left to him', async (_name, now, told) => {
  const tables: TradeRow[] = [1, 2].map((sno) => ({ sno, clsstatus: FINISH_FLAG.open, lastdate: '' }));
  firm.answers = (funcid) => {
    if (funcid === F.QUERY_ARCHIVE_DATA) return { data: [...tables] };
    // Archiving table 1 is what changes table 2, after the step has read its rows. With one task
    // at a time the runner can notice this only by asking the firm again before the turn of table
    // 2.
    tables[1] = { ...tables[1], ...now };
    return { data: [row(100)] };
  };
  const step = new archiveRunner(firm.host, { stepno: 60, stepname: '归档', batchno: 1 } as unknown as StepInfo);
  await step.refresh();
  step.setTaskNum('1');
  expect(await step.doStep()).toBe(false);
  const calls = firm.sent.filter(({ funcid }) => funcid === F.ACTION_ARCHIVE_DATA);
  expect([calls.map(({ params }) => params['sno']), step.fault?.reason]).toEqual([[1], expect.stringContaining(told)]);
  // pressed once more when he is done, nothing goes there twice
  const [done, lastdate] = [FINISH_FLAG.done, '20260612'];
  for (const table of tables) Object.assign(table, { state: WORK_STATE.done, clsstatus: done, lastdate });
  firm.answers = (funcid) => ({ data: funcid === F.QUERY_ARCHIVE_DATA ? tables : [row(100)] });
  await step.refresh();
  expect(await step.doStep()).toBe(true);
  // Both tables are in the history by now, so the second press sends neither: the count is still
  // that of table 1, and the last call is the one that closes the day.
  expect(firm.sent.filter(({ funcid }) => funcid === F.ACTION_ARCHIVE_DATA)).toHaveLength(1);
  expect(firm.sent.at(-1)?.funcid).toBe(F.DAY_END_SYSTEM_STATE);
});

test.each([
  ['has done', { status: FINISH_FLAG.done }, '已由他人执行'],
  ['is running', { state: WORK_STATE.running }, '正在执行'],
])('a sub-step that a colleague %s by the time of its turn isn’t done twice', async (_name, now, told) => {
  // The lbmid is the function that does the sub-step, so 11 and 12 among the calls tell which ones
  // were begun here.
  const subs: TradeRow[] = [1, 2].map((childkey) => ({ childkey, lbmid: 10 + childkey, status: FINISH_FLAG.open }));
  firm.answers = (funcid) => {
    if (funcid === F.LIQUIDATION_STEP_SUB_STATUS_QUERY) return { data: [...subs] };
    subs[1] = { ...subs[1], ...now };
    return { data: [row(100)] };
  };
  const step = new HandlerForSubStep(firm.host, { stepno: 30, stepname: '清算', batchno: 1 } as unknown as StepInfo);
  await step.refresh();
  expect(await step.doStep()).toBe(false);
  const calls = firm.sent.filter(({ funcid }) => funcid === 11 || funcid === 12);
  expect([calls.map(({ funcid }) => funcid), step.fault?.reason]).toEqual([[11], expect.stringContaining(told)]);
});

test('tables that are in the history don’t go there again because the day could not be closed', async () => {
  const table: TradeRow = { sno: 1, clsstatus: FINISH_FLAG.failed, lastdate: '' };
  let isRefused = true;
  firm.answers = (funcid) => {
    if (funcid === F.ACTION_ARCHIVE_DATA) Object.assign(table, { clsstatus: FINISH_FLAG.done, lastdate: '20260612' });
    if (funcid === F.DAY_END_SYSTEM_STATE && isRefused) return { errcode: -1, errmsg: '系统忙' };
    return { data: funcid === F.QUERY_ARCHIVE_DATA ? [table] : [row(100)] };
  };
  const step = new archiveRunner(firm.host, { stepno: 60, stepname: '归档', batchno: 1 } as unknown as StepInfo);
  const done: boolean[] = [];
  for (isRefused of [true, false]) {
    await step.refresh();
    done.push(await step.doStep());
  }
  const count = (id: number) => firm.sent.filter(({ funcid }) => funcid === id).length;
  // The first round archives the table and is refused the closing; the second finds nothing left
  // to archive and closes alone. That makes one archiving and two attempts to close.
  expect([done, count(F.ACTION_ARCHIVE_DATA), count(F.DAY_END_SYSTEM_STATE)]).toEqual([[false, true], 1, 2]);
});

test.each([
  ['past midnight', true],
  ['while the firm can’t say how they stand', false],
])('begun again %s, only the table that failed goes to the history', async (_name, isAnswered) => {
  const tables: TradeRow[] = [1, 2].map((sno) => ({ sno, clsstatus: FINISH_FLAG.open, lastdate: '' }));
  let isAgain = false;
  firm.answers = (funcid, { sno }) => {
    if (funcid === F.QUERY_ARCHIVE_DATA) return isAgain && !isAnswered ? { errcode: -1 } : { data: tables };
    if (funcid !== F.ACTION_ARCHIVE_DATA) return { data: [row(100)] };
    if (sno === 2 && !isAgain) return { errcode: -1, errmsg: '系统忙' };
    // The firm writes the 11th while the host's day is the 12th, so the date doesn't prove that
    // table 1 belongs to this run. Past midnight its changed mark does. Where the firm can't be
    // asked even the mark is the old one, and the runner relies on its own record of what it has
    // archived.
    Object.assign(tables[Number(sno) - 1]!, { clsstatus: FINISH_FLAG.done, lastdate: '20260611' });
    return { data: [row(100)] };
  };
  const step = new archiveRunner(firm.host, { stepno: 60, stepname: '归档', batchno: 1 } as unknown as StepInfo);
  const done: boolean[] = [];
  for (isAgain of [false, true]) {
    await step.refresh();
    done.push(await step.doStep());
  }
  const calls = firm.sent.filter(({ funcid }) => funcid === F.ACTION_ARCHIVE_DATA);
  expect([done, calls.map(({ params }) => params['sno'])]).toEqual([
    [false, true],
    [1, 2, 2],
  ]);
});

test('of tables that are archived side by side each fault has its own reason', async () => {
  const tables: TradeRow[] = [1, 2].map((sno) => ({ sno, tablename: `t${sno}`, clsstatus: '0' }));
  firm.answers = (funcid) => (funcid === F.QUERY_ARCHIVE_DATA ? { data: tables } : undefined);
  const step = new archiveRunner(firm.host, { stepno: 60, stepname: '归档', batchno: 1 } as unknown as StepInfo);
  await step.refresh();
  const done = step.doStep();
  await clock.advanceAsync(1);
  const calls = firm.sent.filter(({ funcid }) => funcid === F.ACTION_ARCHIVE_DATA);
  // Table 2 is answered before table 1, against the order of sending, so a reason taken from the
  // wrong table's log would show up here.
  for (const at of [1, 0]) {
    calls[at]!.options.callback!(result({ errcode: 1, errmsg: `原因${at + 1}` }));
    expect(step.fault).toMatchObject({ title: `t${at + 1} 失败`, reason: expect.stringContaining(`原因${at + 1}`) });
    tables[at]!['clsstatus'] = FINISH_FLAG.failed;
  }
  await done;
  // Once the firm says that t1 is done its fault goes away, and that of t2 is shown again with the
  // reason that was given for it.
  tables[0]!['clsstatus'] = FINISH_FLAG.done;
  await step.refresh();
  expect(step.fault).toMatchObject({ title: 't2 失败', reason: expect.stringContaining('原因2') });
});

test.each([
  [5, 3, [1, 2, 3]],
  [1, 3, [1]],
])('%i tasks at the same time, of %i', async (taskNum, count, begun) => {
  const rows = Array.from({ length: count }, (_, index) => ({ kid: String(index + 1) }));
  const log = new TaskLog(firm.host);
  const done = log.doInBatch({
    ...{ title: '归档', rows, taskNum, titleOf: ({ kid }) => String(kid), changed() {} },
    workOf: ({ kid }) => ({ funcid: Number(kid), params: {}, ask: async () => undefined }),
  });
  await clock.advanceAsync(1);
  expect(firm.sent.map(({ funcid }) => funcid)).toEqual(begun);
  // With one task at a time the next call exists only after the one before has ended, hence the
  // advance after each answer. The first answer is an error and the others have no rows, which
  // counts as a good end; the batch goes on after the failure.
  for (let at = 0; at < count; at++) {
    firm.sent[at]!.options.callback!(result(at ? { data: [] } : { errcode: 1, errmsg: '失败' }));
    await clock.advanceAsync(1);
  }
  expect(await done).toMatchObject({ begun: count, failed: 1 });
  const [run] = log.logInfoTreeList;
  expect(run!.iconType).toBe('red');
  // The last line under the run sums it up: of 3 tasks 2 went well and 1 failed.
  expect(run!.children.at(-1)!.title).toContain(`总任务数 [${count}]，其中成功 [${count - 1}]，失败 [1]，警告[0]`);
});

/** A firm with two steps of three functions each, of which one fails at first. */
function beginDay() {
  // A function's number is that of its step plus the key of the sub-step: 11 to 13 belong to step
  // 10, and 21 to 23 to step 20.
  const status = new Map([11, 12, 13, 21, 22, 23].map((funcid) => [funcid, '0']));
  const broken = new Set([12]);
  const isDone = (stepno: number) => [1, 2, 3].every((key) => status.get(stepno + key) === '1');
  firm.answers = (funcid, params) => {
    if (funcid === F.DAY_END_QUERY) {
      // The status follows from the flags at each query: 20 once the three functions of a step are
      // done, 01 where it can begin, 00 before that. Step 20 therefore changes from 00 to 01 when
      // 11, 12 and 13 are done.
      const steps = [10, 20].map((stepno) => ({
        ...{
          stepno,
          stepname: `步骤${stepno}`,
          batchno: 1,
          deliverytype: '1',
          dealtype: '0',
          screen: STEP_SCREEN.subSteps,
        },
        statusActive: isDone(stepno) ? '20' : stepno === 10 || isDone(10) ? '01' : '00',
      }));
      return { data: [[{ batchno: 1 }], steps] as unknown as LbmResult['data'] };
    }
    if (funcid === F.LIQUIDATION_STEP_SUB_STATUS_QUERY) {
      const of = (childkey: number) => Number(params['stepno']) + childkey;
      return {
        data: [1, 2, 3].map((childkey) => ({
          ...{ childkey, childname: `子${childkey}`, lbmid: of(childkey), status: status.get(of(childkey)) },
        })),
      };
    }
    // delete answers true just the first time, so 12 fails once, with an error at 40 percent, and
    // goes well when it is called again.
    if (broken.delete(funcid)) {
      status.set(funcid, FINISH_FLAG.failed);
      return { data: [row(40, { level: 120, msg: '费率未设置' })] };
    }
    status.set(funcid, FINISH_FLAG.done);
    return { data: [row(100)] };
  };
}
/**
 * Leaves out the queries and the other calls of the day's end, whose numbers are higher than those
 * of the sub-steps here.
 */
const ran = () => firm.sent.map(({ funcid }) => funcid).filter((funcid) => funcid < 100);

test('steps run one after another up to the first that fails, and go on from there', async () => {
  beginDay();
  const day = new DayEnd(firm.host);
  await day.refresh();
  await day.start();
  expect(ran()).toEqual([11, 12]);
  expect(day.componentOf(day.shown)!.fault).toEqual({ title: '2 子2 失败', reason: '费率未设置' });
  await day.start();
  // The second start repeats the failed 12 but not 11, which was done, and goes on into step 20
  // without another press.
  expect(ran()).toEqual([11, 12, 12, 13, 21, 22, 23]);
  expect(day.current).toBeUndefined();
});

test('past midnight the day after the one that ends begins, not the day after today', async () => {
  let run = { batchno: 1, businessdate: 20260611, nextdate: 20260615 };
  const last = { stepno: 70, statusActive: '01', deliverytype: SYSTEM_INIT, screen: STEP_SCREEN.subSteps };
  firm.answers = (funcid) => {
    if (funcid === F.DAY_END_QUERY) return { data: [[run], [last]] as unknown as LbmResult['data'] };
    const isList = funcid === F.LIQUIDATION_STEP_SUB_STATUS_QUERY;
    return { data: isList ? [{ childkey: 1, lbmid: 71, status: FINISH_FLAG.open }] : [row(100)] };
  };
  const day = new DayEnd(firm.host);
  await day.refresh();
  // the calendar was corrected since
  run = { ...run, nextdate: 20260612 };
  await day.start();
  // The date is that of the query made by start and not the 20260615 that refresh had read. It is
  // also the day after the firm's 20260611, although the host's calendar already says the 12th.
  expect(firm.sent.find(({ funcid }) => funcid === 71)?.params).toMatchObject({ nextdate: '20260612' });
});

test.each([
  ['somebody else runs one', { state: WORK_STATE.running }, '已有步骤正在执行'],
  ['it is done', { statusActive: '21' }, '步骤状态已变化'],
])('nothing begins when meanwhile %s', async (_name, changed, reason) => {
  beginDay();
  const day = new DayEnd(firm.host);
  await day.refresh();
  const { answers } = firm;
  // Set after the refresh, so the day still holds a step that could begin. Only by asking again at
  // the start can it learn of the change.
  firm.answers = (funcid, params) => {
    const told = answers(funcid, params);
    if (funcid === F.DAY_END_QUERY) Object.assign((told!.data as unknown as TradeRow[][])[1]![0]!, changed);
    return told;
  };
  await day.start();
  expect([ran(), day.isRunning, firm.notices]).toEqual([[], false, [expect.stringContaining(reason)]]);
});

test.each([
  ['a colleague has begun the next one', WORK_STATE.running, false, '已有步骤正在执行，步骤20未执行'],
  ['a colleague has done what was refused here', undefined, true, '步骤10已完成，但执行中有失败，步骤20未执行'],
])('no further step begins when %s, and the user hears it', async (_name, state, isRefused, told) => {
  beginDay();
  // that one fails only once
  firm.answers(12, {});
  const { answers } = firm;
  firm.answers = (funcid, params) => {
    const answer = answers(funcid, params);
    if (funcid === F.DAY_END_QUERY && ran().includes(13)) {
      Object.assign((answer!.data as unknown as TradeRow[][])[1]![1]!, { state });
    }
    // The answers above have already marked 13 as done, as if a colleague had run it, while this
    // terminal hears a refusal. Step 10 is then complete at the firm but had a failure here, which
    // is enough to keep step 20 from beginning.
    return funcid === 13 && isRefused ? { errcode: -1, errmsg: '有步骤正在执行' } : answer;
  };
  const day = new DayEnd(firm.host);
  await day.refresh();
  await day.start();
  expect([ran(), firm.notices]).toEqual([[11, 12, 13], [expect.stringContaining(told)]]);
});

test('who was refused what a colleague did in the same moment hears that the rest of the step is left', async () => {
  beginDay();
  const { answers } = firm;
  firm.answers = (funcid, params) => {
    const answer = answers(funcid, params);
    // it fails here, and is done by then
    if (funcid === 12) answers(12, params);
    // This is the failure from the first call, although the second one has set the flag of 12 to
    // done. The terminal therefore stops before 13 at a step that shows no failed function any
    // more.
    return answer;
  };
  const day = new DayEnd(firm.host);
  await day.refresh();
  await day.start();
  expect([ran(), firm.notices]).toEqual([[11, 12], [expect.stringContaining('步骤10的其余部分未执行')]]);
});

test('who stops between two steps stops the second, too', async () => {
  beginDay();
  // that one fails only once
  firm.answers(12, {});
  const day = new DayEnd(firm.host);
  await day.refresh();
  const { call } = firm.host;
  firm.host.call = (funcid, params, options) => {
    const isNext = funcid === F.LIQUIDATION_STEP_SUB_STATUS_QUERY && params['stepno'] === 20;
    // The sub-steps of step 20 are asked for before 21 is sent, so this stop falls after the end
    // of step 10, while no function is running.
    if (isNext && day.isRunning) day.stop();
    return call(funcid, params, options);
  };
  await day.start();
  expect([ran(), day.isRunning]).toEqual([[11, 12, 13], false]);
});

test('who stops lets what runs come to its end, and begins nothing more', async () => {
  beginDay();
  const day = new DayEnd(firm.host);
  await day.refresh();
  const { call } = firm.host;
  firm.host.call = (funcid, ...rest) => {
    // The stop comes while 11 is being sent. Its call is still made and answered, and the stop
    // takes effect before 12.
    if (funcid === 11) day.stop();
    return call(funcid, ...rest);
  };
  await day.start();
  expect([ran(), day.isRunning, day.isStopping]).toEqual([[11], false, false]);
  // One of the three functions is done, so step 10 can still begin and stays the one that is
  // shown.
  expect(day.shown).toMatchObject({ stepno: 10, statusActive: '01' });
});
