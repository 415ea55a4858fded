/*
 * Runs as a program of its own, with the path of a JSON task as its argument. It opens the
 * terminal, puts cache, request service, thread bridge and monitor around it, and starts the scan
 * that the task describes. Everything is done at the top level, so a step that fails ends the
 * process. Listeners come before the data they wait for, and the scan waits for a good answer to
 * the init request.
 */
import { readFileSync } from 'node:fs';
import { storeEvent, systemClock, type TradeRow } from '@ob/trade';
import { FO_INDEX, InstrChangeCache } from '../../data/common/page-snap-cache';
import { TradeRequestService } from '../../data/common/request-service';
import type { FileOrderInit, ScanStart } from '../common/file-orders';
import type { FileMode } from '../common/file-requests';
import { AutoFoMonitor } from '../common/fo-monitor';
import { WorkerTaskBridge } from '../common/worker-task-bridge';
import { smallDisk } from './order-folder.testing';
import { tellTest } from './shown-files.testing';
import { type FirmTask, keepRecords, openTerminal } from './terminal.testing';
import { threadWorkers } from './thread-workers.testing';

// A terminal that does nothing but take orders from a folder, until it is killed: the trading window's whole way to the firm,
// its records, and the thread that reads the files. Nobody sees it.

export interface TerminalTask extends FirmTask {
  readonly mode: FileMode;
  readonly init: FileOrderInit;
  readonly scan: ScanStart;
}

const quiet = () => {};
const clock = systemClock;
const task: TerminalTask = JSON.parse(readFileSync(process.argv[2] ?? '', 'utf8'));

const { page, load, whenCurrent } = await openTerminal(task);
const { api, user } = page.backend;
const cache = keepRecords(page.backend);
const instrs = new InstrChangeCache(async () => '');
// Registered before `load`, so that changes told during loading also reach the index that the
// monitor gets below. The event's rows just lend their kids; the instructions themselves come from
// the cache.
cache.on<readonly TradeRow[]>(storeEvent.InstrChange, (rows) =>
  instrs.instrFilterData(rows.map(({ kid }) => cache.getInstr(kid)!)),
);
await load();

/**
 * Two disks with switches of their own, so records can fail while results are still written, and
 * the other way round.
 */
const [recordDisk, resultDisk] = [smallDisk(), smallDisk()];
const { workers } = threadWorkers({ openRecord: recordDisk.open, openResult: resultDisk.open } as never);
const bridge = new WorkerTaskBridge({ clock, workers, init: () => task.init });
const requests = new TradeRequestService({
  ...{ clock, cache, api, userId: () => user.PB_GPARAMS.g_userid, anyFlag: { bsflag: '@', market: '@' } },
  ...{ nextOperator: () => '', machine: () => ({ ip: '', mac: '' }), sendNotice: quiet },
});
const accounts = new Set(task.init.asset.map(({ projectid }) => projectid));
const monitor = new AutoFoMonitor({
  ...{ clock, requests, bridge, mode: () => task.mode, isAutomatic: () => true, whenCurrent },
  ...{ serverTime: () => new Date(), allowedAccounts: () => accounts, pace: () => ({ count: 10, ms: 100 }) },
  ...{ errorName: () => '', log: quiet, warn: quiet },
  records: {
    index: instrs.getInstrChangeCache({ funcKey: FO_INDEX }).cacheData,
    getFastFileOrder: (no) => cache.getFastFileOrder(no),
  },
});
monitor.addListenerEvent();
// Has to be in place before the next line asks for the init, or the files told with it would reach
// nobody.
bridge.onInit(({ files }) => monitor.initFoMonitorOBLogData(files));
const { errmsg } = await bridge.sendWKFileOrderInitData();
// Throwing here keeps the scan from starting, so no order file is taken by a thread that isn't
// ready.
if (errmsg) throw new Error(errmsg);
await bridge.readFileOrderStart(task.scan);
// The disks go along because their switches exist in this process alone.
tellTest(monitor, bridge, [recordDisk, resultDisk]);
