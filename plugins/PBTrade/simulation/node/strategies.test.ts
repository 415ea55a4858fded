/*
 * One user begins, stops, pauses and deletes strategy instances through a page that may be closed
 * and opened anew at random, while calls to the platform are disturbed. `begin` and `operate` run
 * beside the loop of steps and share `page`, `runs` and `faults`; `reader.isAsked` keeps a second
 * action from starting while a question is open. After recovery the platform's instances are
 * compared with what each run told and with the page's list and count. `openPage` builds the host
 * that connects the strategy code to the practice firm and the simulated clock.
 */
import {
  ANSWER_LIMIT,
  type Disposable,
  Emitter,
  numberOf,
  PB_LBM,
  sleep,
  strategyInstanceStatus,
  type TradeRow,
  textOf,
  toldOf,
} from '@ob/trade';
import { instancePathOf } from '../../../../practice/common/strategy-platform';
import type { PageLine } from '../../data/node/page-line.testing';
import { InstanceRun } from '../../strategies/common/instance-run';
import { countRunning, isFinished, type Operation, StrategyInstances, wordOf } from '../../strategies/common/instances';
import { type FileInfo, type FileJob, type FileWork, instanceIn } from '../../strategies/common/platform';
import { mayRunAnother } from '../../strategies/common/run-again';
import { StrategyFileStore } from '../../strategies/common/strategy-files';
import { think } from './desk.testing';
import { simulate, type World } from './world.testing';

// Strategies that trade on a platform of the firm. Their user wants one instance of each, presses again when he reads that it has
// failed, and stops what runs: none trades beside another one, and none that he was told has ended, or never began.

const calls = [PB_LBM.STRATEGY_INSTANCE_MANAGE, PB_LBM.STRATEGY_INSTANCE_MANAGE, PB_LBM.STRATEGY_INSTANCE_QUERY];
const files = [PB_LBM.CMBL_KELVOINSTANCEFILEMANAGER];
const USER = 100001;
const ORG = '1001';
/** The last one never gets to run. */
const STRATEGIES = [1001, 1002, 1003];
/**
 * In milliseconds. `begin` allows ten times this, 20 minutes, before it reports that nobody tells
 * the end.
 */
const LONGEST = 120_000;
const { running, pause, stop, del } = strategyInstanceStatus;

simulate('strategies', async (world) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const { instances } = firm.practice.strategies;
  const faults: string[] = [];
  const runs: { readonly run: InstanceRun; isTold: boolean }[] = [];
  // A paused instance counts as trading too, so it may not stand beside another one of its
  // strategy.
  const trades = (row: TradeRow | undefined) =>
    [running, pause].some((one) => one === textOf(row?.['instance_status']));
  // False for a number that the platform doesn't know, for a finished instance and for a deleted
  // one.
  const goesOn = (sno: number) => {
    const instance = instances.get(sno);
    return instance !== undefined && !isFinished(instance) && textOf(instance['instance_status']) !== del;
  };
  // Replaced when the user reloads. `begin` and `operate` therefore keep the page they started on
  // in `own` and compare it after waiting, or they would credit a new page with what the old one
  // heard.
  let page = await openPage(world);

  /** He looks at the list before he begins another one. */
  const isWanted = (strategy: number) =>
    page.list.note === '' &&
    page.list.rows.every((row) => numberOf(row['strategy_sno']) !== strategy || isFinished(row));
  // Three seconds pass before he acts, so the conditions are tested after the wait: the page may
  // have changed or another question may have opened meanwhile.
  const begin = async (strategySno: number) => {
    const own = page;
    await sleep(clock, 3000);
    if (own !== page || own.reader.isAsked || !isWanted(strategySno)) return;
    own.reader.isAsked = true;
    // He takes his time and then declines, so a run that needs his confirmation isn't begun.
    const isMeant = async (question: string) => {
      tell(question);
      await think(world, own.reader);
      return false;
    };
    const may = await mayRunAnother({ ...own.host, clock }, own.started.get(strategySno), isMeant);
    // The mark stays set when the run goes ahead and is released at the end of `begin`; when it
    // doesn't, it is released here, or this page could never act again.
    own.reader.isAsked = may;
    if (own !== page || !may) return;
    const form = { orgid: ORG, name: `${strategySno}_${runs.length}`, remark: '', mode: '1', frameLogger: '2' };
    const run = new InstanceRun(own.host, own.files, {
      ...{ form: { ...form, instance_sno: 0 }, strategySno, isEdit: false },
      files: chance(40) ? [fileOf('a.json'), fileOf('b.json')] : [],
    });
    const one = { run, isTold: false };
    runs.push(one);
    if (chance(50)) world.harm(chance(50) ? [PB_LBM.STRATEGY_INSTANCE_QUERY] : calls);
    tell(`begins ${form.name}`);
    // Not awaited yet, because the loop below has to watch the state and may press stop while the
    // run is still beginning.
    const begun = run.begin();
    // his question stays open until it is over
    for (let left = 10 * LONGEST; run.state !== 'done' && run.state !== 'failed'; left -= 200) {
      if (own !== page) return;
      if (left <= 0) return void faults.push(`${form.name}: nobody tells its end`);
      if (chance(0.5)) {
        tell(`stops ${form.name}, which is at ${run.state}`);
        void run.stop();
      }
      await sleep(clock, 200);
    }
    await begun;
    // Stays false if he left the page before the end, as he then read no result and can't have
    // been misled by it.
    one.isTold = own === page;
    // Kept by strategy for the next `mayRunAnother`. A run that got no number isn't kept, so an
    // earlier one stays in its place.
    if (run.instanceSno) own.started.set(strategySno, run);
    void own.list.queryData();
    const said = run.details.map((one) => (typeof one === 'string' ? one : textOf(one['op_step'])));
    tell(`${form.name} (${run.instanceSno}): ${run.state} ${run.isUnheard ? 'unheard' : ''} ${said}`);
    own.reader.isAsked = false;
  };
  const operate = async () => {
    const own = page;
    const type = pick(['S', 'S', 'P', 'R', 'D'] as const satisfies readonly Operation[]);
    const rows = own.list.rows.filter(() => chance(60));
    if (!rows.length) return;
    const numbers = rows.map(({ instance_sno }) => numberOf(instance_sno));
    // Noted before the request, since an instance that had already ended can't show that a refusal
    // was wrong.
    const open = numbers.filter(goesOn);
    const { failResult } = await own.list.instanceOperate(type, rows);
    if (own !== page) return;
    const refusals = new Map(failResult.map((row) => [numberOf(row['instance_sno']), textOf(row['remark'])]));
    for (const sno of numbers) {
      const refusal = refusals.get(sno);
      tell(`${wordOf(type)} ${sno}: ${refusal ?? 'done'}`);
      // Pausing and resuming are only logged. A refusal that speaks of a timeout or a missing
      // answer leaves the result open, so neither outcome contradicts it.
      if ((type !== 'S' && type !== 'D') || /超时|未应答/.test(refusal ?? '')) continue;
      if (refusal === undefined && goesOn(sno)) faults.push(`${sno} was told as ended, and goes on`);
      const isStopped = textOf(instances.get(sno)?.['instance_status']) === stop;
      if (refusal !== undefined && open.includes(sno) && isStopped)
        faults.push(`${sno} was told as not ended (${refusal}), and has`);
    }
  };

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(chance(20) ? files : calls);
    // More than half of the steps begin a run, about three in ten operate on the list, and the
    // rest replace the page. With a question open the first two do nothing, and the step merely
    // passes time.
    if (chance(55)) page.reader.isAsked || void begin(pick(STRATEGIES));
    else if (chance(70)) page.reader.isAsked || void operate();
    else {
      world.isSudden();
      page.close();
      page = await openPage(world);
    }
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);

  // Checked after recovery, at the platform and over all of its instances, including those whose
  // page was closed before their result could be read.
  for (const strategy of STRATEGIES) {
    const own = [...instances.values()].filter((row) => row['strategy_sno'] === strategy && trades(row));
    const names = own.map((row) => row['instance_name']);
    if (names.length > 1) faults.push(`${names} trade beside each other`);
  }
  for (const { run, isTold } of runs) {
    const { name } = run.options.form;
    const { instanceSno, state, isUnheard } = run;
    const instance = instances.get(instanceSno);
    tell(`${name}: ${state}${isUnheard ? ', unheard' : ''}, and is ${instance?.['instance_status']}`);
    // A failure told as unheard is exempt, because it admits that the instance may be running.
    if (isTold && state === 'failed' && !isUnheard && trades(instance))
      faults.push(`${name} was told as failed, and runs`);
    // A process count or an end date is taken as proof that it ran at some time; it may have ended
    // since.
    if (state === 'done' && !instance?.['pid_amount'] && !instance?.['end_date'])
      faults.push(`${name} was told as running, and never did`);
  }
  const shown = page.list.rows.map((row) => `${row['instance_sno']} ${row['instance_status']}`).join();
  const there = firm.practice.strategies.instancesOf(USER, 0, 0);
  const real = there.map((row) => `${row['instance_sno']} ${row['instance_status']}`).join();
  // Compared as joined text, so the order of the rows must agree too, and a note left on the list
  // is a fault even when the rows match.
  if (shown !== real || page.list.note) faults.push(`shown are ${shown} ${page.list.note}, and there are ${real}`);
  let counted: number | undefined;
  // Started without awaiting, then a second is let go by. If no usable answer came in that time,
  // `counted` is still undefined and the comparison fails.
  void page.count().then((count) => (counted = count));
  await pass(1000);
  if (counted !== countRunning(there)) faults.push(`who leaves reads that ${counted} run`);
  page.close();
  return faults;
});

const fileOf = (file_name: string): FileInfo => ({
  ...{ file_name, file_size: 10, file_md5: 'x', file_local_dir: '/d', file_name_urlencode: file_name, remark: '' },
});

/**
 * Gives the strategy code its host, made of the page's line, the simulated clock and a stand-alone
 * imitation of file transfer. The returned object also holds what belongs to this page alone, such
 * as `started` and `reader`, so a reload begins without them.
 */
async function openPage(world: World) {
  const { clock, firm, tell, between, chance } = world;
  const window = await firm.open(String(USER));
  const { api, messages } = window.line as PageLine;
  const changes = new Emitter<number>();
  const ask = async (funcid: number, params: object = {}, timeout?: number) =>
    toldOf(await api.callLBMAsync(funcid, params, { isQuery: true, timeout }));
  const host = {
    ...{ clock, ask, service: () => 'http://files' },
    // A caller may shorten the wait for an answer, but `givesUpAfter` stays at `ANSWER_LIMIT`
    // whatever he passes.
    send: async (funcid: number, params: object, timeout: number = ANSWER_LIMIT) =>
      toldOf(await api.callLBMAsync(funcid, params, { timeout, givesUpAfter: ANSWER_LIMIT })),
    show: (_title: string, text: string) => tell(text),
    onInstance: (listener: (sno: number) => void): Disposable => changes.event(listener),
    /** The thread for files. */
    work(job: FileJob): FileWork {
      let stop = () => {};
      // `stop` only rejects the promise. The sleep that has begun runs on, so an upload may still
      // reach the store after it was stopped, and the later resolve then has no effect.
      const done = new Promise<readonly FileInfo[]>((resolve, reject) => {
        stop = () => reject(new Error('已终止'));
        void sleep(clock, between(100, 5000)).then(() => {
          if (job.do !== 'upload') return resolve([]);
          if (chance(10)) return reject(new Error('文件传输中断，请重试'));
          // The address names the instance and the path ends in the file's name: insid=12 with
          // /d/a.json is stored for instance 12 as a.json.
          const [sno, name] = [Number(/insid=(\d+)/.exec(job.url)![1]), job.path.split('/').at(-1)!];
          firm.practice.strategies.stored.set(instancePathOf(ORG, sno, name), new Uint8Array());
          resolve([]);
        });
      });
      return { done, stop };
    },
  };
  const list = new StrategyInstances(host);
  // Passes the number on to whoever waits for that instance and reads the list anew, so runs and
  // list both follow the platform's messages.
  const news = messages.on(messages.event.instanceChange, (rows) => {
    changes.fire(instanceIn(rows));
    void list.queryData();
  });
  list.choose(0);
  const following = list.follow();
  return {
    ...{ host, list, files: new StrategyFileStore(host), started: new Map<number, InstanceRun>() },
    reader: { isAsked: false },
    /** As who leaves reads it. */
    async count() {
      const { errcode, data } = await ask(PB_LBM.STRATEGY_INSTANCE_QUERY, { strategy_sno: 0, instance_sno: 0 }, 1000);
      return errcode ? undefined : countRunning(data);
    },
    close() {
      // Both subscriptions end before the line closes, so a closed page no longer reacts to
      // instance messages or refreshes its list.
      news.dispose();
      following.dispose();
      window.line.close();
    },
  };
}
