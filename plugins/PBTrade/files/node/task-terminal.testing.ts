/*
 * Joins a logged-in trading window, the condition loads, a file thread in this same process and
 * the monitor of tasks into one running terminal. The thread reaches the monitor through the
 * bridge, and the monitor places its orders through `requests`. The order of the steps matters:
 * records are loaded first, then the monitor listens, then the thread is initialised, and only
 * after that does the scan start. Once everything runs, the test can ask for the list of files.
 */
import { readFileSync } from 'node:fs';
import { systemClock, type TradeRow, toldOf } from '@ob/trade';
import { conditionDesk } from '../../conditions/common/condition-desk.testing';
import { ConditionLoads } from '../../data/common/condition-loads';
import { TradeRequestService } from '../../data/common/request-service';
import { taskDesk } from '../common/file-desks';
import type { FileOrderInit, ScanStart } from '../common/file-orders';
import { AutoFoConditionOrderMonitor } from '../common/task-monitor';
import { WorkerTaskBridge } from '../common/worker-task-bridge';
import { smallDisk } from './order-folder.testing';
import { tellTest } from './shown-files.testing';
import { type FirmTask, keepRecords, openTerminal } from './terminal.testing';
import { threadWorkers } from './thread-workers.testing';

// A terminal that does nothing but take tasks from a folder, until it is killed.

export interface TaskTerminalTask extends FirmTask {
  readonly init: FileOrderInit;
  readonly scan: ScanStart;
}

const quiet = () => {};
const clock = systemClock;
const task: TaskTerminalTask = JSON.parse(readFileSync(process.argv[2] ?? '', 'utf8'));

const { page, load, whenCurrent } = await openTerminal(task);
const { api, user } = page.backend;
/**
 * Listens before `load` asks for the day's records, so that the cache receives those too.
 */
const cache = keepRecords(page.backend);
await load();

const loads = new ConditionLoads({
  ...{ clock, cache },
  ask: async (funcid, params = {}) => toldOf(await api.callLBMAsync(funcid, params, { isQuery: true })),
});
loads.start();
/**
 * One disk for the day's record and one for the result files. `tellTest` gets both, so that the
 * test can fill them while the thread writes.
 */
const [recordDisk, resultDisk] = [smallDisk(), smallDisk()];
const { workers } = threadWorkers({ openRecord: recordDisk.open, openResult: resultDisk.open } as never, taskDesk);
const bridge = new WorkerTaskBridge({ clock, workers, init: () => task.init }, taskDesk);
const requests = new TradeRequestService({
  ...{ clock, cache, api, userId: () => user.PB_GPARAMS.g_userid, anyFlag: { bsflag: '@', market: '@' } },
  ...{ nextOperator: () => '', machine: () => ({ ip: '', mac: '' }), sendNotice: quiet },
});
const monitor = new AutoFoConditionOrderMonitor({
  ...{ clock, requests, bridge, desk: conditionDesk, isAutomatic: () => true, nextOperator: () => '' },
  ...{ serverTime: () => new Date(), pace: () => ({ count: 10, ms: 100 }) },
  ...{ errorName: () => '', log: quiet, warn: quiet, unheard: { note: quiet } },
  tasksOf: (projectid, no): Iterable<TradeRow> => cache.getTasks(projectid, no),
  // Both sources have to be complete: the trade records that are pushed into the cache, and the
  // conditions that `loads` asks for.
  async whenCurrent() {
    await whenCurrent();
    await loads.complete();
  },
});
monitor.addListenerEvent();
// Set before the init data is sent, because the files of an earlier run come to the monitor
// through this handler.
bridge.onInit(({ files }) => monitor.initFoMonitorOBLogData(files));
const { errmsg } = await bridge.sendWKFileOrderInitData();
if (errmsg) throw new Error(errmsg);
await bridge.readFileOrderStart(task.scan);
// Comes last, since it also sends the `ready` that the parent waits for.
tellTest(monitor, bridge, [recordDisk, resultDisk]);
