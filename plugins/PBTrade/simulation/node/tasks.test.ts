/*
 * Runs the terminal's handling of task files without a page, closes and reopens it at random, and
 * lets taskFiles judge the outcome. The folder, the files and the user's store outlive each
 * terminal; the desk, loads, workers, bridge and monitor are built anew by openTerminal. Files go
 * from the folder through the bridge to the monitor, which places requests at the desk, and
 * changed conditions come back by way of the cache.
 */
import { PB_LBM, storeEvent, type TradeRow, toldOf } from '@ob/trade';
import { ConditionLoads } from '../../data/common/condition-loads';
import { taskDesk } from '../../files/common/file-desks';
import { AutoFoConditionOrderMonitor } from '../../files/common/task-monitor';
import { WorkerTaskBridge } from '../../files/common/worker-task-bridge';
import { threadWorkers } from '../../files/node/thread-workers.testing';
import { openDesk, userStore } from './desk.testing';
import { takeFiles, whenCurrent } from './order-files.testing';
import { SharedFolder } from './shared-folder.testing';
import { taskFiles, WATCHED } from './task-files.testing';
import { simulate, type World } from './world.testing';

// Another program has tasks created, changed and stopped by files, whatever happens to the terminal that takes them. Of each one at most is
// there that can fire, and none fires that was told as stopped.

const calls = [PB_LBM.MANAGE_CONDITION_ORDER, PB_LBM.MANAGE_CONDITION_ORDER, PB_LBM.QUERY_CONDITION_ORDER_DATA];

async function openTerminal(world: World, store: ReturnType<typeof userStore>, folder: SharedFolder) {
  const { clock, tell } = world;
  const desk = await openDesk(world, store);
  const { cache, requests, line } = desk;
  // Listens before the loads are started, so that the rows they bring reach the requests too.
  cache.on<readonly TradeRow[]>(storeEvent.CalcConditionOrderChange, (rows) => {
    for (const row of rows) requests.conditionArrived(row);
  });
  const loads = new ConditionLoads({
    ...{ clock, cache },
    ask: async (funcid, params = {}) => toldOf(await line.api.callLBMAsync(funcid, params, { isQuery: true })),
  });
  loads.start();
  // Workers and monitor take their time from the simulated clock; the real one would have no
  // bearing on the delays played here.
  const now = () => new Date(clock.now());
  const { disk } = folder;
  const { workers, close } = threadWorkers({ clock, now, openRecord: disk.open, openResult: disk.open }, taskDesk);
  const bridge = new WorkerTaskBridge({ clock, workers, init: () => folder.init() }, taskDesk);
  const monitor = new AutoFoConditionOrderMonitor({
    ...{ clock, requests, bridge, isAutomatic: () => true, nextOperator: () => '', errorName: () => '' },
    desk: { cache, isAllowed: () => true, isFreeUser: () => false },
    ...{ serverTime: now, pace: () => ({ count: 10, ms: 100 }), log() {}, unheard: { note() {} } },
    warn: (text) => tell(`warned: ${text}`),
    tasksOf: (projectid, no): Iterable<TradeRow> => cache.getTasks(projectid, no),
    // The desk being current isn't enough: the conditions have to be loaded completely too, or a
    // task that exists might look like one that doesn't.
    async whenCurrent() {
      await whenCurrent(world, desk);
      await loads.complete();
    },
  });
  const end = takeFiles(world, monitor, bridge, () => bridge.readFileOrderStart(folder.scan()));
  return {
    // Loads stop first, then the taking of files ends, then the workers, and the desk they all
    // rest on closes last.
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
  const folder = new SharedFolder(world);
  const files = taskFiles(world, folder);
  const store = userStore(world);
  let terminal = await openTerminal(world, store, folder);

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['strategy.info']);
    if (chance(8)) folder.leave(pick([500, 5000, 40_000]));
    if (chance(8)) folder.fill(pick([500, 5000, 40_000]));
    const what = between(0, 19);
    if (what < 4) {
      // The old terminal is closed completely before the next opens on the same store and folder,
      // so two never take the same files at once.
      await terminal.close(world.isSudden());
      terminal = await openTerminal(world, store, folder);
    } else if (what < 5) {
      tell('the price jumps');
      // The rise is in the security that the conditions of all these tasks compare, so that they
      // can fire while files are still coming.
      firm.practice.faults.add({ kind: 'rise', code: WATCHED, ms: 1000 });
    } else files.drop();
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  // As long as the longest span given to leave or fill, so that the last of them is over before
  // the recovery begins.
  await pass(40_000);
  await world.recover(8 * 60_000);

  // Judged while the terminal is still open, after it has had its time to write results.
  const faults = files.faults();
  await terminal.close();
  folder.remove();
  return faults;
});
