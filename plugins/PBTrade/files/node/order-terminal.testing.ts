import { mkdtempSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { storeEvent, systemClock, type TradeRow } from '@ob/trade';
import { CheckConnectorSubStatus } from '../../../../base/backend/common/connector-sub';
import { PUSH_CHANNELS } from '../../../../base/backend/common/envelope';
import { installProcessLog } from '../../../../base/core/common/process-log';
import type { Practice } from '../../../../practice/node/practice';
import { openTestWindow } from '../../../../practice/node/test-window';
import { AgentLine } from '../../data/common/agent-line';
import { FO_INDEX, InstrChangeCache } from '../../data/common/page-snap-cache';
import { TradeRequestService } from '../../data/common/request-service';
import { type BaseInfo, TradeCacheStore } from '../../data/common/trade-cache-store';
import type { PushedRows } from '../../data/common/trade-records';
import type { FileOrderInit, ScanStart } from '../common/file-orders';
import type { FileMode } from '../common/file-requests';
import { AutoFoMonitor } from '../common/fo-monitor';
import { WorkerTaskBridge } from '../common/worker-task-bridge';
import { smallDisk } from './order-folder.testing';
import { threadWorkers } from './thread-workers.testing';

// A terminal that does nothing but take orders from a folder, until it is killed: the trading window's whole way to the firm,
// its records, and the thread that reads the files. Nobody sees it.

export interface TerminalTask {
  readonly practice: Pick<Practice, 'origin' | 'sites'>;
  readonly folder: string;
  readonly account: string;
  readonly mode: FileMode;
  readonly init: FileOrderInit;
  readonly scan: ScanStart;
}

/** What it tells of its list. */
export interface ShownFile {
  readonly kid: string;
  readonly name: string;
  readonly progressStatus: string;
  readonly sum: number;
  readonly successNum: number;
  readonly failNum: number;
  readonly remark: string;
}

const quiet = () => {};
installProcessLog({ error: console.error, warn: quiet, silent: quiet, info: quiet, log: quiet, debug: quiet });
const clock = systemClock;
const task: TerminalTask = JSON.parse(readFileSync(process.argv[2] ?? '', 'utf8'));

const page = await openTestWindow(task.practice as Practice, mkdtempSync(join(task.folder, 'terminal-')));
const { api, messages, pool, pushSides, user } = page.backend;
const isThere = new Promise<void>((resolve) => void pushSides.onAnsweringChange((isOn) => isOn && resolve()));
pool.initConnection(task.account, null);
await isThere;
await page.logIn(task.account);

const cache = new TradeCacheStore({
  ...{ data: { asset: [], fund: [], hkExchangeRate: [] }, stockOption: { get: quiet }, futures: quiet, stock: quiet },
  ...{ getStockInfo: quiet, bond: quiet, isContinuousAuction: () => true, isOn: () => true },
} as unknown as BaseInfo);
const instrs = new InstrChangeCache(async () => '');
cache.on<readonly TradeRow[]>(storeEvent.InstrChange, (rows) =>
  instrs.instrFilterData(rows.map(({ kid }) => cache.getInstr(kid)!)),
);
messages.addDataHandler(messages.dataType.FINAL, (message) => {
  if (Array.isArray(Object(message).data)) cache.receive(message as PushedRows);
});
const records = new CheckConnectorSubStatus({ clock, api, messages, showMessage: console.error, onSubscribed: quiet });
pushSides.onAnsweringChange((isAnswering) => records.lineChanged(isAnswering));
const line = new AgentLine({
  channel: page.ipc.channel(PUSH_CHANNELS.agent),
  session: () => ({
    ...{ startTime: 1, login: user.PB_GPARAMS, isT0User: false, isSimpleTradeUser: false, assetCount: 12 },
    ...{ isLoaded: records.records === 'complete', checkInterval: 1, longestSilence: 5 },
  }),
  ...{ securities: (): never[] => [], reloading: () => ({}), validInterval: quiet, report: quiet },
  loadMissing: (reportsno) => void records.loadMissing({ reportsno, miniMode: 0 }),
});
line.ready();
records.login({ miniMode: 0, lightMode: 0 });

const whenCurrent = () =>
  new Promise<void>((resolve) => {
    if (records.isCurrent) return resolve();
    const listening = records.onCurrent(() => {
      listening.dispose();
      resolve();
    });
  });
await whenCurrent();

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
bridge.onInit(({ files }) => monitor.initFoMonitorOBLogData(files));
const { errmsg } = await bridge.sendWKFileOrderInitData();
if (errmsg) throw new Error(errmsg);
await bridge.readFileOrderStart(task.scan);
process.on('message', (message) => {
  const { isFull } = Object(message);
  if (isFull !== undefined) {
    recordDisk.isFull = isFull;
    resultDisk.isFull = isFull;
  }
  const files: ShownFile[] = [...monitor.pageCache.values()].map(
    ({ kid, name, progressStatus, sum, successNum, failNum, remark }) => ({
      ...{ kid, name, progressStatus, sum, successNum, failNum, remark },
    }),
  );
  process.send?.({ files, unwritten: bridge.unwrittenRows });
});
process.send?.('ready');
