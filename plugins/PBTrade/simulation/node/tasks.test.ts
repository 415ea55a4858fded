import { CoProgressStatus, PB_LBM, storeEvent, type TradeRow, textOf, toldOf } from '@ob/trade';
import { ConditionLoads } from '../../data/common/condition-loads';
import { taskDesk } from '../../files/common/file-desks';
import { UNKNOWN_RESULT } from '../../files/common/row-results';
import { AutoFoConditionOrderMonitor } from '../../files/common/task-monitor';
import { WorkerTaskBridge } from '../../files/common/worker-task-bridge';
import { ACCOUNT } from '../../files/node/order-folder.testing';
import { threadWorkers } from '../../files/node/thread-workers.testing';
import { openDesk, userStore } from './desk.testing';
import { resultsIn, takeFiles, whenCurrent } from './order-files.testing';
import { SharedFolder } from './shared-folder.testing';
import { simulate, type World } from './world.testing';

// Another program has tasks created, changed and stopped by files, whatever happens to the terminal that takes them. Of each one at most is
// there that can fire, and none fires that was told as stopped.

/** All wait for this one. */
const WATCHED = '600010';
const calls = [PB_LBM.MANAGE_CONDITION_ORDER, PB_LBM.MANAGE_CONDITION_ORDER, PB_LBM.QUERY_CONDITION_ORDER_DATA];
const { created, starting, started, running, stoping, unconfirm, done } = CoProgressStatus;
const alive = new Set<string>([created, starting, started, running, stoping, unconfirm]);

async function openTerminal(world: World, store: ReturnType<typeof userStore>, folder: SharedFolder) {
  const { clock, tell } = world;
  const desk = await openDesk(world, store);
  const { cache, requests, line } = desk;
  cache.on<readonly TradeRow[]>(storeEvent.CalcConditionOrderChange, (rows) => {
    for (const row of rows) requests.conditionArrived(row);
  });
  const loads = new ConditionLoads({
    ...{ clock, cache },
    ask: async (funcid, params = {}) => toldOf(await line.api.callLBMAsync(funcid, params, { isQuery: true })),
  });
  loads.start();
  const now = () => new Date(clock.now());
  const { disk } = folder;
  const { workers, close } = threadWorkers({ clock, now, openRecord: disk.open, openResult: disk.open }, taskDesk);
  const bridge = new WorkerTaskBridge({ clock, workers, init: () => folder.init() }, taskDesk);
  const monitor = new AutoFoConditionOrderMonitor({
    ...{ clock, requests, bridge, isAutomatic: () => true, nextOperator: () => '', errorName: () => '' },
    desk: { cache, isAllowed: () => true, isFreeUser: () => false },
    ...{ serverTime: now, pace: () => ({ count: 10, ms: 100 }), log() {} },
    warn: (text) => tell(`warned: ${text}`),
    tasksOf: (projectid, no): Iterable<TradeRow> => cache.getTasks(projectid, no),
    async whenCurrent() {
      await whenCurrent(world, desk);
      await loads.complete();
    },
  });
  const end = takeFiles(world, monitor, bridge, () => bridge.readFileOrderStart(folder.scan()));
  return {
    async close(isSudden = false) {
      loads.dispose();
      await end();
      await close();
      desk.close(isSudden);
    },
  };
}

simulate('tasks', async (world) => {
  const { firm, chance, pick, between, tell, pass } = world;
  const { conditions, exchange } = firm.practice;
  const { close } = exchange.security({ market: '1', stkcode: WATCHED });
  const folder = new SharedFolder(world);
  const store = userStore(world);
  let terminal = await openTerminal(world, store, folder);

  /** What each row asked for, in the order of their files. */
  const asked: {
    readonly kind: 'new' | 'modify' | 'cancel';
    readonly no: string;
    readonly task: string;
    readonly qty: number;
  }[] = [];
  const tasks: string[] = [];
  const price = (close * 1.05).toFixed(2);
  let files = 0;
  const drop = (kind: 'new' | 'modify' | 'cancel') => {
    const fresh = Array.from({ length: pick([1, 4, 20]) }, (_, at) => `T${tasks.length + at + 1}`);
    const meant = kind === 'new' ? fresh : tasks.filter(() => chance(25));
    if (!meant.length) return;
    if (kind === 'new') tasks.push(...fresh);
    const lines = meant.map((task) => {
      const one = { kind, task, no: kind === 'new' ? task : `M${asked.length + 1}`, qty: (asked.length + 1) * 100 };
      asked.push(one);
      const words = `600000SS,0B,3,A,${one.qty},0,LAST(${WATCHED}SS)>=${price}`;
      return `${ACCOUNT},${task}${kind === 'new' ? '' : `,${one.no}`},${words}`;
    });
    const number = kind === 'new' ? '' : `,local_${kind}_no`;
    const heading = `projectid,local_task_no${number},stk_id,bs_flag,price_mode,price_type,qty,valid_period,condition`;
    const name = `task_${kind}.${String(++files).padStart(6, '0')}.csv`;
    tell(`${name}: ${meant.join()}`);
    folder.bring(name, heading, lines);
  };

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['strategy.info']);
    if (chance(8)) folder.leave(pick([500, 5000, 40_000]));
    if (chance(8)) folder.fill(pick([500, 5000, 40_000]));
    const what = between(0, 19);
    if (what < 4) {
      await terminal.close(world.isSudden());
      terminal = await openTerminal(world, store, folder);
    } else if (what < 5) {
      tell('the price jumps');
      firm.practice.faults.add({ kind: 'rise', code: WATCHED, ms: 1000 });
    } else drop(what < 10 || !tasks.length ? 'new' : what < 15 ? 'modify' : 'cancel');
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await pass(40_000);
  await world.recover(8 * 60_000);

  const faults: string[] = [];
  const columns = { task_new: 'local_task_no', task_modify: 'local_modify_no', task_cancel: 'local_cancel_no' };
  const results = resultsIn(folder, columns, faults);
  tell(`${results.size} results of ${asked.length} rows`);
  const kept = conditions.of(new Set([Number(ACCOUNT)]));
  for (const task of tasks) {
    const own = kept.filter(({ local_task_no }) => local_task_no === task);
    const living = own.filter(({ strategy_status }) => alive.has(strategy_status));
    const fired = own.filter(({ strategy_status }) => strategy_status === done);
    const said = asked.filter((one) => one.task === task).map((one) => ({ ...one, told: results.get(one.no) ?? '' }));
    const story = said.map(({ kind, qty, told }) => `${kind} ${qty} ${told}`).join('; ');
    const state = `${task} (${own.map((one) => `${one['qty']} ${one.strategy_status}`)}): ${story}`;
    if (living.length + fired.length > 1) faults.push(`there are several of ${state}`);
    if (said.some(({ kind, told }) => kind === 'cancel' && told.startsWith('0')) && living.length + fired.length)
      faults.push(`not stopped: ${state}`);
    // who can't know what has become of a row says so
    if (said.some(({ told }) => told.includes(UNKNOWN_RESULT) || told.includes('请在条件单列表中确认') || !told))
      continue;
    const last = said.findLast(({ kind, told }) => kind !== 'cancel' && told.startsWith('0'));
    const isEnded = said.some(({ kind, told }) => kind === 'cancel' && told.startsWith('0'));
    const [now] = [...living, ...fired];
    if (last && !isEnded && textOf(now?.['qty']) !== String(last.qty)) faults.push(`not as told: ${state}`);
    if (!last && now) faults.push(`told as failed, and there: ${state}`);
  }
  await terminal.close();
  folder.remove();
  return faults;
});
