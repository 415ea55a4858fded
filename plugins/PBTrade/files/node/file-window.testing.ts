/*
 * Joins an opened window of the practice firm to the thread that reads order files, so that a test
 * can follow a file from the folder to its result. An index of instructions is filled from the
 * window's cache, the bridge reaches the thread through the test workers, and the monitor stands
 * between bridge and requests. The order counts: index and listeners first, then the init data,
 * then the scan. The manual clock is the test's own and is moved here by until.
 */
import { FoProgressStatus, fileModeType, type ManualClock, storeEvent, type TradeRow } from '@ob/trade';
import { vi } from 'vitest';
import { FO_INDEX, InstrChangeCache } from '../../data/common/page-snap-cache';
import type { TestFirm } from '../../rules/node/firm.testing';
import type { FileMode } from '../common/file-requests';
import { AutoFoMonitor } from '../common/fo-monitor';
import { WorkerTaskBridge } from '../common/worker-task-bridge';
import { ACCOUNT, type OrderFolder, OTHER_ACCOUNT } from './order-folder.testing';
import { threadWorkers } from './thread-workers.testing';

// A window of the practice firm that takes orders from a folder, with the thread that reads it but for its worker.

type Window = Awaited<ReturnType<TestFirm['open']>>;

interface Wanted {
  readonly clock: ManualClock;
  readonly mode?: FileMode;
  readonly isAutomatic?: boolean;
  readonly isCurrent?: () => boolean;
}

export async function openFiles(window: Window, folder: OrderFolder, wanted: Wanted) {
  const { cache, requests } = window;
  const { clock, mode = fileModeType.normalMode, isAutomatic = true, isCurrent = () => true } = wanted;
  const instrs = new InstrChangeCache(async () => '');
  // Rows are looked up again by kid, so the index gets what the cache holds now, and the event
  // only tells which ones changed.
  const take = (rows: readonly TradeRow[]) => instrs.instrFilterData(rows.map(({ kid }) => cache.getInstr(kid)!));
  take([...cache.getInstr().values()]);
  const listening = cache.on<readonly TradeRow[]>(storeEvent.InstrChange, take);
  const { workers, close } = threadWorkers();
  const bridge = new WorkerTaskBridge({ clock, workers, init: () => folder.init() });
  const warn = vi.fn();
  const log: string[] = [];
  const monitor = new AutoFoMonitor({
    ...{ clock, requests, bridge, warn, mode: () => mode, isAutomatic: () => isAutomatic, errorName: () => '' },
    serverTime: () => new Date(),
    records: {
      index: instrs.getInstrChangeCache({ funcKey: FO_INDEX }).cacheData,
      getFastFileOrder: (no) => cache.getFastFileOrder(no),
    },
    whenCurrent: () => vi.waitUntil(isCurrent, { timeout: 60_000, interval: 50 }).then(() => {}),
    allowedAccounts: () => new Set([ACCOUNT, OTHER_ACCOUNT]),
    pace: () => ({ count: 10, ms: 100 }),
    log: (_file, text) => void log.push(text),
  });
  monitor.addListenerEvent();
  // Has to listen before the init data is sent, or the files of an earlier run could be told to
  // nobody.
  const inited = bridge.onInit(({ files }) => monitor.initFoMonitorOBLogData(files));
  const { errmsg } = await bridge.sendWKFileOrderInitData();
  if (errmsg) throw new Error(errmsg);
  const isSingleFileMode = mode === fileModeType.singleFileMode;
  await bridge.readFileOrderStart(folder.scan({ isSpeedMode: mode !== fileModeType.normalMode, isSingleFileMode }));
  const files = () => [...monitor.pageCache.values()];
  return {
    ...{ monitor, bridge, warn, log, files },
    /** Also takes the time of the window on. */
    until: (check: () => void, ms = 20_000) =>
      vi.waitFor(
        () => {
          // Each try gives the window 200 ms and then waits 50 ms of real time, so 20 seconds
          // allow about 400 tries, or 80 seconds on its clock.
          clock.advance(200);
          check();
        },
        { timeout: ms, interval: 50 },
      ),
    isDone: () => files().every(({ progressStatus }) => progressStatus === FoProgressStatus.complete),
    /** The terminal is gone, in the middle of whatever it does. */
    async end() {
      // A test can call this itself and its cleanup calls it again, so each step has to bear a
      // second call.
      monitor.dispose();
      listening.dispose();
      inited.dispose();
      await close();
    },
  };
}
