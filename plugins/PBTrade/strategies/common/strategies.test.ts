/*
 * Plays whole courses of creating, changing, stopping and listing instances against a platform
 * made of plain functions. Each test takes its own set from open(), scripts the answers by command
 * label or by swapping a function of the host, and moves a manual clock instead of waiting.
 * Promises still settle in real time, so a turn of setImmediate or a vi.waitFor follows where an
 * answer has to arrive before the next step. The checks are on the labels sent, the jobs begun and
 * the state that results.
 */
import { ManualClock, PB_LBM, strategyInstanceStatus, TIMED_OUT, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { forbiddenTime, instanceForm } from './instance-form';
import { InstanceRun } from './instance-run';
import { operationResult, StrategyInstances } from './instances';
import { type FileInfo, type FileJob, instanceIn } from './platform';
import { LastRuns, mayRunAnother } from './run-again';
import { failuresOf, StrategyFileStore } from './strategy-files';
import { progressText, resultText } from './upload-text';

const { STRATEGY_INSTANCE_QUERY, CMBL_KELVOINSTANCEFILEMANAGER: FILES } = PB_LBM;
const fileOf = (file_name: string, file_size = 10): FileInfo => ({
  ...{ file_name, file_size, file_md5: 'x', file_local_dir: '/d', file_name_urlencode: file_name, remark: '' },
});
/**
 * Without arguments this is a plain success: errcode 0 and no rows.
 */
const told = (errcode = 0, errmsg = '', data: TradeRow[] = []) => ({ errcode, errmsg, data, more: [] });
const form = { orgid: '1', name: 'a', remark: 'r', mode: '1', frameLogger: '2', instance_sno: 0 };

function open() {
  const clock = new ManualClock();
  const sent: TradeRow[] = [];
  const jobs: { job: FileJob; end(fault?: string): void }[] = [];
  const answers: Partial<Record<string, ReturnType<typeof told>>> = {};
  let status: TradeRow = { instance_status: 0, op_step: '1' };
  // Store and runs are given this very object, so a test can replace `ask` or `send` on it later
  // and they use the replacement.
  const host = {
    ...{ clock, show: vi.fn(), service: () => 'http://files' },
    onInstance: () => ({ dispose() {} }),
    // Any instance query gets the one row last set through `be`, whatever instance it asks for.
    // Other questions succeed with no rows.
    ask: async (funcid: number) => (funcid === STRATEGY_INSTANCE_QUERY ? told(0, '', [status]) : told()),
    async send(funcid: number, params: object) {
      const { cmd, op_status } = params as TradeRow;
      // The label is channel, command and, if there is one, step: 'files:1:2' is an upload that is
      // done, 'manage:7' an instance reported as failed. `answers` is looked up by the same label.
      const what = `${funcid === FILES ? 'files' : 'manage'}:${cmd}${op_status ? `:${op_status}` : ''}`;
      sent.push({ what, ...params });
      // Creating gives number 7 unless a test has set another answer. The remaining commands
      // succeed without data.
      return answers[what] ?? told(0, '', what === 'manage:1' ? [{ instance_sno: 7 }] : []);
    },
    work(job: FileJob) {
      // The promise runs its function at once, so `end` is already the real one when the job is
      // pushed below. Calling it again after the first time changes nothing.
      let end = (_fault?: string) => {};
      const done = new Promise<FileInfo[]>((resolve, reject) => {
        end = (fault) => (fault ? reject(new Error(fault)) : resolve([]));
      });
      jobs.push({ job, end });
      return { done, stop: () => end('已终止') };
    },
  };
  const store = new StrategyFileStore(host);
  const whats = () => sent.map(({ what }) => what);
  // An edit starts with number 7 in its form, a new instance with 0 until the platform has
  // answered.
  const run = (files: FileInfo[], isEdit = false) =>
    new InstanceRun(host, store, { form: { ...form, instance_sno: isEdit ? 7 : 0 }, strategySno: 3, isEdit, files });
  /** The next file is on its way. */
  const job = async (index: number) => {
    // Waits in real time for the job to be handed over, since the manual clock doesn't move
    // promises along.
    await vi.waitFor(() => expect(jobs.length).toBeGreaterThan(index));
    return jobs[index]!;
  };
  return { clock, host, store, sent, whats, answers, run, job, jobs, be: (now: TradeRow) => (status = now) };
}

test('an instance gets its number, then its files one after the other, and then it runs', async () => {
  const { clock, run, job, jobs, whats, be } = open();
  const one = run([fileOf('ab?.txt'), fileOf('c')]);
  const begun = one.begin();
  const first = await job(0);
  // The name goes into the path as it is and is absent from the address. 3 is the strategy given
  // by run(), 7 the number from the answer to the creation.
  expect(first.job).toMatchObject({ path: '/d/ab?.txt', url: 'http://files/files?type=1&orgid=1&sid=3&insid=7' });
  // The second upload must not begin before the first has ended.
  expect(jobs).toHaveLength(1);
  first.end();
  (await job(1)).end();
  await begun;
  expect(whats()).toEqual(['manage:1', 'files:1:1', 'files:1:2', 'files:1:2', 'manage:2']);
  // Each pass is one poll. Step '1' is reported twice but may show up once in the details, and
  // status 1 ends the waiting.
  for (const [op_step, instance_status] of [
    ['1', 0],
    ['1', 0],
    ['2', 0],
    ['3', 1],
  ]) {
    be({ op_step, instance_status });
    clock.advance(2000);
    await new Promise(setImmediate);
  }
  expect([one.state, one.details.map((step) => (step as TradeRow)['op_step'])]).toEqual(['done', ['1', '2', '3']]);
});

test('without one of its files it is given up, and every file has its outcome', async () => {
  const { run, job, whats, store, sent } = open();
  const one = run([fileOf('a'), fileOf(' b'), fileOf('c')]);
  const begun = one.begin();
  (await job(0)).end('磁盘已满');
  // The second job is 'c': the name with a space is turned down without an upload, so three files
  // make just two jobs.
  (await job(1)).end();
  await begun;
  expect(one.state).toBe('failed');
  expect(whats().at(-1)).toBe('manage:7');
  expect(resultText(store.status)).toMatchObject({
    message: '上传成功1个文件, 失败 2 个文件',
    failures: [{ errmsg: '文件[ b]的文件名含有空格，请删除空格后重新上传' }, { name: 'a', errmsg: '磁盘已满' }],
  });
  // Both failures are reported to the platform, the file that was never uploaded as well as the
  // one that broke off.
  expect(sent.filter(({ what }) => what === 'files:1:3')).toHaveLength(2);
});

test('a start that takes too long is no failure of the platform, and who stops it says so there', async () => {
  const { clock, run, whats, answers } = open();
  const late = run([]);
  await late.begin();
  clock.advance(120_000);
  expect([late.state, late.details.at(-1)]).toEqual(['failed', '实例运行超时，请留意实例列表的实例状态']);
  const stopped = run([]);
  await stopped.begin();
  await stopped.stop();
  expect([stopped.state, whats().at(-1)]).toEqual(['failed', 'manage:7']);
  // before it had a number
  const early = run([fileOf('a')]);
  const begun = early.begin();
  // Called in the same turn as begin(), before the creation can be answered. The stop has to wait
  // for the number, and no files label may stand between the two commands.
  await early.stop();
  await begun;
  expect([early.state, whats().slice(-2)]).toEqual(['failed', ['manage:1', 'manage:7']]);
  // nobody has heard that it doesn't run
  answers['manage:7'] = told(-1, '超时');
  const going = run([]);
  await going.begin();
  await going.stop();
  expect([going.state, going.isUnheard]).toEqual(['failed', true]);
  // nor before the platform has answered
  delete answers['manage:7'];
  const ending = run([]);
  await ending.begin();
  const ended = ending.stop();
  // The state is 'failed' as soon as stop() is called, but isUnheard falls only with the answer to
  // it.
  expect([ending.state, ending.isUnheard]).toEqual(['failed', true]);
  await ended;
  expect(ending.isUnheard).toBe(false);
});

test('who is told that it failed, though it may run, would begin it again', async () => {
  const { clock, run, host, whats, answers, store, be } = open();
  const settle = () => new Promise(setImmediate);
  const { ask } = host;
  // the answer to one question is lost
  host.ask = () => new Promise(() => {});
  // This question never settles. The next poll has to be asked all the same, and its answer
  // decides.
  const one = run([]);
  await one.begin();
  clock.advance(2000);
  host.ask = ask;
  be({ instance_status: 1 });
  clock.advance(2000);
  await settle();
  expect(one.state).toBe('done');
  // one is refused
  const other = run([]);
  await other.begin();
  host.ask = async () => told(-1, '稍后再试');
  clock.advance(2000);
  await settle();
  expect([other.state, other.isUnheard]).toEqual(['failed', true]);
  // its start is refused: it must not wait for it for ever
  answers['manage:2'] = told(-1, '节点已满');
  const third = run([]);
  await third.begin();
  expect([third.isUnheard, third.details, whats().at(-1)]).toEqual([false, ['节点已满'], 'manage:7']);
  // nothing of the files before is told of the next ones
  store.begin([fileOf('old')]);
  answers['manage:1'] = told(-1, '没有权限');
  // The store is shared, and this run ends at its creation. Its own file must have replaced 'old'
  // by then, with no outcome left over.
  await run([fileOf('new')]).begin();
  expect(store.status).toMatchObject({ files: [{ file_name: 'new' }], finish: [] });
});

test('who starts another instance while the last one is unheard of doesn’t when that turns out to run, and is asked again', async () => {
  const { clock, run, host, be } = open();
  const last = run([]);
  await last.begin();
  clock.advance(120_000);
  expect(last.isUnheard).toBe(true);
  const questions: string[] = [];
  const start = (meanwhile = () => {}) =>
    mayRunAnother(host, last, async (question) => {
      // The longer match is taken where it fits, so '已在运行未知' marks the open question and '已在运行'
      // the one about an instance known to run.
      questions.push(/已在运行(未知)?/.exec(question)![0]);
      meanwhile();
      // A second passes on the clock that mayRunAnother hands to askReader, before the yes is
      // given.
      clock.advance(1000);
      return true;
    });
  // Status 0 leads to the open question. During it the status turns to 1, the second look finds
  // the instance running, and the yes no longer counts.
  expect(await start(() => be({ instance_status: 1 }))).toBe(false);
  expect(host.show.mock.calls).toEqual([['提示', '实例“a”已在运行，本次未再运行，请在实例列表中核对']]);
  // Now the first look already finds it running. The user says yes knowing that, so there is no
  // second look and the next one may start.
  expect([await start(), questions]).toEqual([true, ['已在运行未知', '已在运行']]);
  // it has ended: nothing speaks against the next
  be({ instance_status: strategyInstanceStatus.stop });
  expect([await start(), questions.length]).toEqual([true, 2]);
});

test('who comes back to a new page while an instance was starting is asked before he runs another, until it was heard of', async () => {
  const { clock, run, host, be } = open();
  const kept = new Map<string, TradeRow>();
  const store = {
    // Stores a copy, so later changes to the object passed in don't reach what was kept.
    keep: (key: string, what: object) => void kept.set(key, { ...what }),
    kept: (key: string) => kept.get(key),
    remove: (key: string) => void kept.delete(key),
  };
  const starting = run([]);
  new LastRuns(store).follow(starting);
  await starting.begin();
  const isMeant = vi.fn(async (_question: string) => false);
  // A fresh LastRuns has an empty memory, as after a reload, and can know the run only from the
  // store.
  const start = () => mayRunAnother(host, new LastRuns(store).of(3), isMeant);
  expect(await start()).toBe(false);
  expect(isMeant.mock.calls).toEqual([[expect.stringContaining('实例“a”是否已在运行未知')]]);
  be({ instance_status: strategyInstanceStatus.running });
  clock.advance(2000);
  await vi.waitFor(() => expect(starting.state).toBe('done'));
  // The end of the waiting has removed the entry, so of() gives nothing and mayRunAnother agrees
  // without a question.
  expect([await start(), kept.size]).toEqual([true, 0]);
});

test('one that was given up, and is answered for late, takes nothing from the one after it', () => {
  const { run } = open();
  const kept = new Map<string, object>();
  const runs = new LastRuns({
    keep: (key, value) => void kept.set(key, value),
    kept: () => undefined,
    remove: (key) => void kept.delete(key),
  });
  const [first, second] = [run([]), run([])];
  for (const one of [first, second]) runs.follow(one);
  // The fields are set by hand, since only the reactions of follow() matter here. Both runs write
  // under the same key, because the key is made from the strategy.
  Object.assign(first, { instanceSno: 7, isUnheard: true });
  Object.assign(second, { instanceSno: 8, state: 'going' });
  // This closes the first run, but the second is the one remembered for the strategy. Without that
  // check the entry for number 8 would be removed.
  first.isUnheard = false;
  expect([runs.of(3)?.instanceSno, kept.size]).toEqual([8, 1]);
});

test('what others of a strategy do says nothing of one that never got its number', async () => {
  const { clock, run, host, be, answers } = open();
  // The creation gets no answer, so the run has no number but may exist on the platform.
  answers['manage:1'] = told(TIMED_OUT);
  const last = run([]);
  await last.begin();
  // A query would bring this finished state and allow the next run without a question. It must not
  // be asked, as without a number it would speak of other instances.
  be({ instance_status: strategyInstanceStatus.stop });
  const isMeant = vi.fn(async (_question: string) => {
    clock.advance(1000);
    return true;
  });
  expect(await mayRunAnother(host, last, isMeant)).toBe(true);
  expect(isMeant.mock.calls).toEqual([[expect.stringContaining('是否已在运行未知')]]);
});

test('who stops a change before its files are on their way stops it', async () => {
  const { run, jobs, whats } = open();
  const stopped = run([fileOf('a')], true);
  const begun = stopped.begin();
  await stopped.stop();
  await begun;
  // 'files:4:3' tells the platform that the change has failed, and no upload was begun.
  expect([stopped.state, jobs.length, whats().at(-1)]).toEqual(['failed', 0, 'files:4:3']);
});

test.each<[string, (clock: ManualClock, change: InstanceRun) => unknown]>([
  ['takes too long', (clock) => clock.advance(120_000)],
  ['its user doesn’t wait for', (_clock, change) => change.stop()],
])('a change that %s may be there, and a late answer is true', async (_name, leave) => {
  const { clock, run, host } = open();
  const { send } = host;
  let answer = (_told: ReturnType<typeof told>) => {};
  // Holds back the answer to the step that says the files are done, and lets the other commands
  // through.
  host.send = async (funcid, params) =>
    (params as TradeRow)['op_status'] === '2' ? new Promise((resolve) => (answer = resolve)) : send(funcid, params);
  const late = run([], true);
  const changing = late.begin();
  // Lets the change get as far as the held command before it is left.
  await new Promise(setImmediate);
  await leave(clock, late);
  expect([late.state, late.isUnheard]).toEqual(['failed', true]);
  answer(told());
  await changing;
  // The late success overrules the failure shown before and clears its text.
  expect([late.state, late.isUnheard, late.details]).toEqual(['done', false, []]);
});

test('a list follows a platform that answers more slowly than it is asked, and takes nothing old for new', async () => {
  const { host, clock } = open();
  // Questions are kept in the order they were asked, so index 0 has turn 1 in the AnswerOrder.
  const asked: ((answer: ReturnType<typeof told>) => void)[] = [];
  host.ask = () => new Promise((resolve) => asked.push(resolve));
  const answer = async (index: number, instance_status: number) => {
    asked[index]!(told(0, '', [{ instance_sno: 7, instance_status }]));
    await new Promise(setImmediate);
  };
  const instances = new StrategyInstances(host);
  const shown = () => [instances.rows[0]?.['instance_status'], instances.note];
  instances.choose(0);
  expect(shown()).toEqual([undefined, '查询中...']);
  instances.follow();
  // Three ticks add turns 3 to 5 to the two from choose() and follow(). The answer to turn 1 is
  // late but still taken, as nothing newer has been heard.
  clock.advance(9000);
  await answer(0, 0);
  expect(shown()).toEqual([0, '']);
  await answer(2, 1);
  // Turn 2 arrives after turn 3 and is dropped, so the status stays 1.
  await answer(1, 0);
  expect(shown()).toEqual([1, '']);
  clock.advance(12_000);
  expect(shown()).toEqual([1, '平台没有应答，状态可能不是最新']);
  // they were asked for before it was stopped
  await instances.instanceOperate('S', [{ instance_sno: 7 }]);
  // Turn 4 is newer than turn 3 and would have been taken, but nine questions were out when the
  // stop was answered, so only turn 10 and later count.
  await answer(3, 1);
  await answer(asked.length - 1, 3);
  expect(shown()).toEqual([3, '']);
});

test('uploads end together when they take too long', async () => {
  const { clock, store, run, job } = open();
  const one = run([fileOf('a'), fileOf('b')], true);
  const begun = one.begin();
  await job(0);
  expect(progressText(store.status)).toBe('正在上传第1个文件 （共2个文件） 当前文件已上传0%');
  // Ten minutes end the upload under way, and both files get the same reason.
  clock.advance(600_000);
  await begun;
  expect(failuresOf(store.status).map(({ name, errmsg }) => [name, errmsg])).toEqual([
    ['a', '网络超时'],
    ['b', '网络超时'],
  ]);
  expect(resultText(store.status, true).message).toBe('配置文件上传失败,原因:网络超时。请重新上传全部文件');
  expect(one.state).toBe('failed');
});

test('files are held to what the platform allows', async () => {
  const { store, host } = open();
  expect(store.fileValidate(Array(51).fill(fileOf('a')), false)).toBe('超过文件数量上限(50)');
  // Before the limits are loaded the size limit for configuration files counts as 0 MB, so a file
  // of 10 bytes is refused.
  expect(store.fileValidate([fileOf('a')], true)).toContain('(0MB)');
  host.ask = async () =>
    told(0, '', [
      { orgid: '2', param_key: 'config_file_size_mbpf', param_value: '1' },
      { orgid: '1', param_key: 'file_upload_num_pt', param_value: '2' },
    ]);
  await store.getStrategyArgData('1');
  // The size limit comes from the row of another orgid, as there is none for '1', while the orgid
  // kept is the one asked for.
  expect(store.strategyArgs).toEqual({ orgid: '1', file_upload_num_pt: '2', config_file_size_mbpf: '1' });
  // The limit is inclusive: 1 MB is 1,048,576 bytes, and one byte more is refused.
  expect(store.fileValidate([fileOf('a', 1_048_576)], true)).toBe('');
  expect(store.fileValidate([fileOf('a', 1_048_577)], true)).toContain('(1MB)');
});

test('names are no part of an address or a path', async () => {
  const { store, jobs, job } = open();
  const target = { fileType: 0, orgid: '1', strategySno: 3, instanceSno: 0 } as const;
  const done = store.downLoadFile([{ file_name: '../a' }, { file_name: 'b&type=9#' }], target, '/d');
  // The first job already belongs to the second file, because '../a' is refused before a job is
  // made.
  (await job(0)).end();
  expect(await done).toEqual([{ status: false, name: '../a', errmsg: '文件名有误' }]);
  expect(jobs.map(({ job: { do: what, ...more } }) => [what, more])).toEqual([
    ['download', { path: '/d/b&type=9#', url: expect.stringMatching(/resource%2Fb%26type%3D9%23&type=0$/) }],
  ]);
});

test('a deletion that failed as a whole says so of each file', async () => {
  const { store, host } = open();
  const target = { fileType: 0, orgid: '1', strategySno: 3, instanceSno: 0 } as const;
  const remove = (answer: ReturnType<typeof told>) => {
    host.send = async () => answer;
    return store.remove([fileOf('a'), fileOf('b')], target);
  };
  expect(await remove(told(-1, '没有权限'))).toMatchObject([{ errmsg: '没有权限' }, { errmsg: '没有权限' }]);
  // Silence counts as failure for both files, since nobody knows whether they were removed.
  expect(await remove(told(TIMED_OUT))).toHaveLength(2);
  expect(await remove(told())).toEqual([]);
});

test('each of several instances has its outcome, those without an answer first', async () => {
  const { host } = open();
  const answers = [told(), told(-1, '实例已停止'), told(TIMED_OUT, ''), told(), told()];
  // The commands go out in the order of the rows, so the second instance is refused and the third
  // gets no answer.
  host.send = async () => answers.shift()!;
  const instances = new StrategyInstances(host);
  const rows = [1, 2, 3, 4, 5].map((instance_sno) => ({ instance_sno, instance_name: `i${instance_sno}` }));
  const operated = await instances.instanceOperate('P', rows);
  // The third comes before the second: an open outcome is listed ahead of a refusal.
  expect(operated.failResult.map((row) => row['instance_name'])).toEqual(['i3', 'i2']);
  expect(operationResult(operated)).toEqual({
    message: '暂停成功3个实例，失败2个实例，可尝试再次暂停或停止实例。',
    title: '暂停失败的实例：',
  });
});

test('the form of an instance proposes its name, and keeps what can not be changed', () => {
  const host = {
    ...{ modes: [{ value: '1', label: '实盘' }], levels: [], runtype: '1', frameLogger: '9' },
    onSubmit() {},
  };
  const made = instanceForm(host, { strategy_name: '均值', run_times: '4' }, false);
  // Four runs so far make the proposed name end in 5.
  expect(made.values).toMatchObject({ name: '均值_5', mode: '1', frameLogger: '' });
  const edited = instanceForm(host, { instance_name: 'x', instance_mode: 1, instance_description: 'y' }, true);
  expect([edited.values, edited.$('name').disabled]).toMatchObject([{ name: 'x', mode: '1', remark: 'y' }, true]);
  // Without a time 16:00:00 is used. '93000' gets its leading zero before it is split.
  expect([forbiddenTime(''), forbiddenTime('93000')]).toEqual(['16:00:00', '09:30:00']);
  // A record gives its first value, a row of values its first element, and no data gives 0.
  expect([instanceIn([{ instance_sno: '7' }]), instanceIn([[8, 1]]), instanceIn(undefined)]).toEqual([7, 8, 0]);
});
