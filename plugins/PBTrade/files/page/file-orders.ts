import {
  AppDispatcher,
  api,
  atQuit,
  CacheStore,
  firmToday,
  host,
  MsgManager,
  recordLoads,
  sensorsStat,
  serverClock,
  startTaskWorkers,
  User,
  userLogs,
} from '@ob/renderer';
import {
  ActionTypes,
  Emitter,
  Events,
  FoLogType,
  fileModeType,
  formatDate,
  fund_info_fundswitch,
  isTradeDay,
  PB_LBM,
  PB_MENU,
  processLog,
  raceTimeout,
  SensorsCustomEvent,
  SYS_PARAMS,
  sleep,
  storeEvent,
  systemClock,
  textOf,
} from '@ob/trade';
import { FO_INDEX } from '../../data/common/page-snap-cache';
import { TradeErrorLogger, TradeFileLogger } from '../../data/common/trade-loggers';
import { tellTrouble } from '../../data/page/tell-trouble';
import { ask, fundRights, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { instrChangeCache } from '../../services/page/instr-index';
import { onWorkerFailReload } from '../../services/page/worker-failure';
import { ConnectionLog } from '../common/connection-log';
import type { FileConfig } from '../common/file-orders';
import type { FileMode } from '../common/file-requests';
import { AutoFoMonitor } from '../common/fo-monitor';
import { LogLines } from '../common/log-lines';
import { type FoScanConfig, ScanControl } from '../common/scan-control';
import { WorkerTaskBridge } from '../common/worker-task-bridge';
import { fileConfig, fileSettings, saveScanConfig, scanConfig } from './file-settings';

// Orders from files, in this window, for as long as it lives.

const { FILE_ORDER_AUTO_EXEC_ENABLE, FILE_ORDER_AUTO_SCAN_ENABLE, FILE_ORDER_PAGE_ENABLE } = SYS_PARAMS;
const { FILEORDER_INST_AUTORUN, FILEORDER_INST_AUTOSCAN, FILEORDER_INST_MAIN } = PB_MENU;
const parameter = (id: (typeof SYS_PARAMS)[keyof typeof SYS_PARAMS]) => CacheStore.sysParamValue(id);

/** Accounts whose products may do it, where the firm has switched it on. */
const accountsFor = (id: (typeof SYS_PARAMS)[keyof typeof SYS_PARAMS]): string[] => {
  const allowed = new Map<unknown, boolean>();
  return tradeCacheStore.getAsset().flatMap(({ fundid, projectid }) => {
    if (!allowed.has(fundid)) allowed.set(fundid, fundRights.checkSysAndFundAuth(id, fundid));
    return allowed.get(fundid) ? [textOf(projectid)] : [];
  });
};

/** Whether folders may be scanned at all. */
export const checkAllowAutoScan = () => CacheStore.isOn(FILE_ORDER_AUTO_SCAN_ENABLE);
export const mayScan = () => checkAllowAutoScan() && User.hasMenu(FILEORDER_INST_AUTOSCAN);
const isAutomatic = () => CacheStore.isOn(FILE_ORDER_AUTO_EXEC_ENABLE) && User.hasMenu(FILEORDER_INST_AUTORUN);

/** The mode of this login. What is set since counts from the next one on. */
function mode(): FileMode {
  if (tradeCacheStore.getFileTradeMode() !== fileModeType.speedMode) return fileModeType.normalMode;
  if (scanConfig().isSingleFile) return fileModeType.singleFileMode;
  return CacheStore.isOn(SYS_PARAMS.SPEED_MODE_TWO_VERSION) ? fileModeType.speedModeTwo : fileModeType.speedMode;
}
export const isSpeedMode = () => mode() !== fileModeType.normalMode;

/** So long after the records have come, what is made of them is there too. */
const INDEXED = 1000;

const workers = startTaskWorkers({ WKFileOrder: { program: 'file-order', description: '文件单线程' } });

export const fileBridge = new WorkerTaskBridge({
  ...{ clock: systemClock, workers },
  init() {
    const funds = new Map(CacheStore.data.fund.map((fund) => [textOf(fund.fundid), fund]));
    const assets = tradeCacheStore.getAsset();
    const mayCancel = (fundid: unknown) =>
      funds.get(textOf(fundid))?.hasAuthority(fund_info_fundswitch.permit_fo_instr_cancel) === true;
    return {
      asset: assets.map(({ projectid, combid }) => ({ projectid: textOf(projectid), combid: textOf(combid) })),
      PB_USERINFO: { uname: textOf(User.PB_USERINFO['uname']) },
      permitCancelProjectIds: assets.flatMap(({ fundid, projectid }) => (mayCancel(fundid) ? [textOf(projectid)] : [])),
      bfCacheDequeueNum: Number(parameter(SYS_PARAMS.FILE_ORDER_MAX_SEND_FILE_COUNTS)) || 10,
      bfCacheDequeueTime: Number(parameter(SYS_PARAMS.FILE_ORDER_SEND_TIME)) || 100,
      userDirPath: `${userLogs.folder}/${User.PB_USERINFO.uid}`,
      algoComp: CacheStore.data.simplifyAlgoComp,
      supportBsflag: parameter(SYS_PARAMS.FILE_ORDER_SUPPORT_BSFLAG),
      fileConfig: fileConfig(),
    };
  },
});

const filesChanged = new Emitter<void>();
/** Files that the terminal writes are to be written in another way. */
export const onFileSettingChange = filesChanged.event;

export function changeFileSetting(name: keyof FileConfig, value: string): void {
  const { event, change } = fileSettings[name];
  change(value);
  if (event) fileBridge.changeSetting(event, value);
  if (event) filesChanged.fire();
}

/** What happened to the day's files, for who looks for the reason of something. */
export const logLines = new LogLines(systemClock);

function log(tag: string, text: string, isError = false): void {
  const time = formatDate('hh:mm:ss', serverClock.now());
  logLines.add({ time, text, isError });
  if (tag === FoLogType.scan || tag === FoLogType.output)
    TradeFileLogger.getLogger(tag).log(text, isError ? 'error' : undefined);
  else TradeFileLogger.getFileProcessLogger(tag).processLog(text, isError ? 'error' : undefined);
}

export const foMonitor = new AutoFoMonitor({
  ...{ clock: systemClock, requests: tradeRequestService, bridge: fileBridge, mode, isAutomatic, warn: tellTrouble },
  serverTime: () => serverClock.now(),
  records: {
    get index() {
      return instrChangeCache.getInstrChangeCache({ funcKey: FO_INDEX }).cacheData;
    },
    getFastFileOrder: (no) => tradeCacheStore.getFastFileOrder(no),
  },
  whenCurrent: () =>
    new Promise((resolve) => {
      // they may have become so a moment ago
      const goOn = () => void systemClock.after(INDEXED, resolve);
      if (recordLoads?.isCurrent) return goOn();
      const listening = recordLoads!.onCurrent(() => {
        listening.dispose();
        goOn();
      });
    }),
  errorName: (errno) => textOf(tradeCacheStore.getBusinessErrorInfo(errno)?.['errname']),
  allowedAccounts: (isAuto) => new Set(accountsFor(isAuto ? FILE_ORDER_AUTO_EXEC_ENABLE : FILE_ORDER_PAGE_ENABLE)),
  pace: () => ({
    count: Number(parameter(SYS_PARAMS.FILE_ORDER_MAX_EXEC_FILE_COUNTS)) || 10,
    ms: Number(parameter(SYS_PARAMS.FILE_ORDER_EXEC_TIME)) || 100,
  }),
  log: ({ kid }, text, isError) => log(kid, text, isError),
});

export const scanControl = new ScanControl({
  ...{ bridge: fileBridge, mode, warn: tellTrouble },
  isTradeDate: () => isTradeDay(CacheStore.data.tradeCalendar, firmToday()),
  autoScanProjectIds: () => accountsFor(FILE_ORDER_AUTO_SCAN_ENABLE),
  maxReadSize: () => Number(parameter(SYS_PARAMS.SINGLE_FILE_MODE_READ_LENGTH)) || 0,
  userName: () => textOf(User.PB_USERINFO['uname']),
  log: (text) => log(FoLogType.scan, text),
  report(Ombrel_subAction, used) {
    const isSingle = used === fileModeType.singleFileMode;
    const Ombrel_subChannel = isSingle ? used : used === fileModeType.normalMode ? '' : fileModeType.speedMode;
    const kind = Ombrel_subAction === 'autoScanStart' ? 'autoScan' : 'manualScan';
    const detail = [kind, Ombrel_subChannel ? 'speed' : 'normal', isSingle ? 'singleFile' : 'multiFile'];
    api.writeOBLog(`[文件单扫描] ${detail.join()}`);
    sensorsStat.customEvent(SensorsCustomEvent.FILE_ORDER_START_SCAN_REPORT, {
      ...{ Ombrel_subAction, Ombrel_subChannel, Ombrel_userid: User.PB_USERINFO.uid },
    });
  },
});

export const fileOrderConnectionLog = new ConnectionLog({
  onLine: (listener) =>
    tradeCacheStore.on(storeEvent.LoadingProgress, () => {
      const state = tradeCacheStore.recordsState;
      if (state === 'behind' || state === 'complete') listener(state === 'complete');
    }),
  onRecordsLost: (listener) => tradeCacheStore.on(storeEvent.PIDLoseMsgReloadChange, listener),
  onRecordsBack: (listener) => tradeCacheStore.on(storeEvent.PIDLoseMsgRecoverChange, listener),
  write: (folder, text) => TradeErrorLogger.getLogger(folder).log(text),
  writeErrorLogToDB: (text) => api.writeOBLog(text),
});

/** Ends the scan, and waits for results that are on their way to their files. What is not written, or ''. */
export async function endFileOrders(): Promise<string> {
  if (scanControl.isRunning) void scanControl.fileOrderScanControl({ ...scanConfig(), handle: 'cease' });
  const { processing } = foMonitor.unfinished;
  foMonitor.stop();
  // rows that are held back get their results
  if (processing) await sleep(systemClock, HELD_BACK);
  const late = () => `${fileBridge.unwrittenRows}条文件单反馈未写入`;
  return raceTimeout(fileBridge.finishWrite(), WRITING, late, systemClock);
}
const HELD_BACK = 200;
const WRITING = 2600;

/** Files that an earlier run has left get their results at once, whether their page is opened or not. */
function begin(): void {
  if (!User.hasMenu(FILEORDER_INST_MAIN)) return;
  const { filePath, enableProcessLog } = scanConfig();
  if (enableProcessLog) TradeFileLogger.enabledWriteProcessLog();
  fileOrderConnectionLog.init(filePath);
  if (filePath) void fileBridge.sendWKFileOrderInitData();
  void ask(PB_LBM.QUERY_BUSI_ERRCODE).then(({ data }) => tradeCacheStore.setBusinessErrorInfo(data));
}

function switchProcessLog(enableProcessLog: boolean): void {
  saveScanConfig({ enableProcessLog });
  if (enableProcessLog) TradeFileLogger.enabledWriteProcessLog();
  else TradeFileLogger.disabledWriteProcessLog();
}

export function startFileOrders(): void {
  const owned = host.pluginStore.ownedBy('PBTrade');
  for (const part of [foMonitor, scanControl, fileBridge]) owned.add(part);
  owned.add(workers.onFailed((name) => onWorkerFailReload(undefined, { name })));
  owned.add(fileBridge.onInit(({ files }) => foMonitor.initFoMonitorOBLogData(files)));
  owned.add(fileBridge.onLog(({ tag, text, isError }) => log(tag, text, isError)));
  owned.add(
    AppDispatcher.register(({ action }) => {
      if (action.type === ActionTypes.FOLDER_SCAN_START) {
        void scanControl.fileOrderScanControl(structuredClone(action['params']) as FoScanConfig);
      } else if (action.type === Events.StopWKReadFileOrder) fileBridge.readFileOrderStop();
      else if (action.type === ActionTypes.SWITCH_FOLDER_PROCESS_LOG) switchProcessLog(action['params'] === true);
    }),
  );
  foMonitor.addListenerEvent();
  atQuit(async () => {
    const unwritten = await endFileOrders();
    if (unwritten) processLog.error('[closeFileOrderWrite]', unwritten);
  });
  owned.add(MsgManager.on(MsgManager.event.loginFinish, begin));
  if (host.loginInfo.getTradeLoginId()) begin();
}
