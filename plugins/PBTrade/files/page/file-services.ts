import { atQuit, CacheStore, host, MsgManager, recordLoads, serverClock, User, userLogs } from '@ob/renderer';
import {
  Emitter,
  formatDate,
  PB_LBM,
  processLog,
  raceTimeout,
  SYS_PARAMS,
  sleep,
  storeEvent,
  systemClock,
  type TaskWorkers,
  textOf,
} from '@ob/trade';
import { TradeErrorLogger, TradeFileLogger } from '../../data/common/trade-loggers';
import { tellTrouble } from '../../data/page/tell-trouble';
import { ask, fundRights, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { onWorkerFailReload } from '../../data/page/worker-failure';
import type { ConnectionLogHost } from '../common/connection-log';
import type { FileMonitor } from '../common/file-monitor';
import type { FileOrderInit, FileRecord } from '../common/file-orders';
import { LogLines } from '../common/log-lines';
import type { ScanControl } from '../common/scan-control';
import type { WorkerTaskBridge } from '../common/worker-task-bridge';

// What files of orders and files of tasks both need of this window.

export const parameter = (id: (typeof SYS_PARAMS)[keyof typeof SYS_PARAMS]) => CacheStore.sysParamValue(id);
const numberIn = (id: (typeof SYS_PARAMS)[keyof typeof SYS_PARAMS], otherwise: number) =>
  Number(parameter(id)) || otherwise;

export const userName = () => textOf(User.PB_USERINFO['uname']);

export const ownProjectIds = () => tradeCacheStore.getAsset().map(({ projectid }) => textOf(projectid));

/** Accounts whose products may do it, where the firm has switched it on. */
export const accountsFor = (id: (typeof SYS_PARAMS)[keyof typeof SYS_PARAMS]): string[] => {
  const allowed = new Map<unknown, boolean>();
  return tradeCacheStore.getAsset().flatMap(({ fundid, projectid }) => {
    if (!allowed.has(fundid)) allowed.set(fundid, fundRights.checkSysAndFundAuth(id, fundid));
    return allowed.get(fundid) ? [textOf(projectid)] : [];
  });
};

/** For the thread that reads them. */
export const commonInit = (): Omit<FileOrderInit, 'permitCancelProjectIds' | 'algoComp'> => ({
  asset: tradeCacheStore
    .getAsset()
    .map(({ projectid, combid }) => ({ projectid: textOf(projectid), combid: textOf(combid) })),
  PB_USERINFO: { uname: userName() },
  bfCacheDequeueNum: numberIn(SYS_PARAMS.FILE_ORDER_MAX_SEND_FILE_COUNTS, 10),
  bfCacheDequeueTime: numberIn(SYS_PARAMS.FILE_ORDER_SEND_TIME, 100),
  userDirPath: `${userLogs.folder}/${User.PB_USERINFO.uid}`,
});

/** So long after the records have come, what is made of them is there too. */
const INDEXED = 1000;

/** For the monitor of their files. */
export const monitorParts = {
  ...{ clock: systemClock, requests: tradeRequestService, warn: tellTrouble },
  serverTime: () => serverClock.now(),
  whenCurrent: () =>
    new Promise<void>((resolve) => {
      // they may have become so a moment ago
      const goOn = () => void systemClock.after(INDEXED, resolve);
      if (recordLoads?.isCurrent) return goOn();
      const listening = recordLoads!.onCurrent(() => {
        listening.dispose();
        goOn();
      });
    }),
  errorName: (errno: unknown) => textOf(tradeCacheStore.getBusinessErrorInfo(errno)?.['errname']),
  pace: () => ({
    count: numberIn(SYS_PARAMS.FILE_ORDER_MAX_EXEC_FILE_COUNTS, 10),
    ms: numberIn(SYS_PARAMS.FILE_ORDER_EXEC_TIME, 100),
  }),
};

/** What happened to the day's files, for who looks for the reason of something. */
export class FileLogs {
  readonly lines = new LogLines(systemClock);
  private readonly asked = new Emitter<string>();
  /** Somebody wants to read what has these words. */
  readonly onAsk = this.asked.event;

  constructor(
    /** Logs for all files; each file has one of its own besides, where the user wants that. */
    private readonly common: readonly string[],
    private readonly business: string,
  ) {}

  ask(words: string): void {
    this.asked.fire(words);
  }

  readonly write = (tag: string, text: string, isError = false): void => {
    this.lines.add({ time: formatDate('hh:mm:ss', serverClock.now()), text, isError });
    const level = isError ? 'error' : undefined;
    if (this.common.includes(tag)) TradeFileLogger.getLogger(tag).log(text, level);
    else TradeFileLogger.getFileProcessLogger(tag, this.business).processLog(text, level);
  };

  readonly ofFile = ({ kid }: FileRecord, text: string, isError?: boolean): void => this.write(kid, text, isError);

  keepEach(isOn: boolean): void {
    if (isOn) TradeFileLogger.enabledWriteProcessLog(this.business);
    else TradeFileLogger.disabledWriteProcessLog(this.business);
  }
}

/** For the log that tells who drops files into a folder whether the terminal has a line. */
export const lineLog: Pick<ConnectionLogHost, 'onLine' | 'write'> = {
  onLine: (listener) =>
    tradeCacheStore.on(storeEvent.LoadingProgress, () => {
      const state = tradeCacheStore.recordsState;
      if (state === 'behind' || state === 'complete') listener(state === 'complete');
    }),
  write: (folder, text) => TradeErrorLogger.getLogger(folder).log(text),
};

const HELD_BACK = 200;
const WRITING = 2600;

/** Waits for results that are on their way to their files. What is not written, or ''. */
export async function endFiles(monitor: FileMonitor, bridge: WorkerTaskBridge): Promise<string> {
  const { processing } = monitor.unfinished;
  monitor.stop();
  // rows that are held back get their results
  if (processing) await sleep(systemClock, HELD_BACK);
  const late = () => `${bridge.unwrittenRows}条${bridge.desk.caption}反馈未写入`;
  return raceTimeout(bridge.finishWrite(), WRITING, late, systemClock);
}

/** What the firm calls the reasons of its refusals, as result files name them. */
const loadErrorNames = async () => {
  errorNames ??= ask(PB_LBM.QUERY_BUSI_ERRCODE);
  const { errcode, errmsg, data } = await errorNames;
  if (!errcode) return tradeCacheStore.setBusinessErrorInfo(data);
  errorNames = undefined;
  processLog.error('[loadErrorNames] result files lack the names until the next login', errcode, errmsg);
};
let errorNames: ReturnType<typeof ask> | undefined;

export interface FileParts {
  readonly monitor: FileMonitor;
  readonly scan: ScanControl;
  readonly bridge: WorkerTaskBridge;
  readonly workers: Pick<TaskWorkers<string>, 'onFailed'>;
  log(tag: string, text: string, isError?: boolean): void;
  /** The user may have such files, and is logged in. */
  readonly menuid: number;
  begin(): void;
  /** Says what is not written. */
  end(): Promise<string>;
}

/** For as long as the window lives. */
export function startFiles({ monitor, scan, bridge, workers, log, menuid, begin, end }: FileParts): void {
  const owned = host.pluginStore.ownedBy('PBTrade');
  for (const part of [monitor, scan, bridge]) owned.add(part);
  owned.add(workers.onFailed((name) => onWorkerFailReload(undefined, { name })));
  owned.add(bridge.onInit(({ files }) => monitor.initFoMonitorOBLogData(files)));
  owned.add(tradeCacheStore.on(storeEvent.AssetChange, () => void scan.knowAccounts()));
  owned.add(bridge.onLog(({ tag, text, isError }) => log(tag, text, isError)));
  monitor.addListenerEvent();
  atQuit(async () => {
    const unwritten = await end();
    if (unwritten) processLog.error('[closeFileOrderWrite]', unwritten);
  });
  const beginHere = () => {
    if (!User.hasMenu(menuid)) return;
    begin();
    void loadErrorNames();
  };
  owned.add(MsgManager.on(MsgManager.event.loginFinish, beginHere));
  if (host.loginInfo.getTradeLoginId()) beginHere();
}
