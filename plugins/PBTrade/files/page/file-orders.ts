/*
 * Builds the objects that handle order files when the module loads: the worker thread and its
 * bridge, the logs, the monitor and the scan control. Monitor and scan control share one bridge
 * and one mode function, so they agree on how files are read. Once started, it takes scan, stop
 * and log requests from the app's dispatcher and passes them on. At the end scanning stops first,
 * then results still under way get time to be written.
 */
import { AppDispatcher, api, CacheStore, firmToday, host, sensorsStat, startTaskWorkers, User } from '@ob/renderer';
import {
  ActionTypes,
  Emitter,
  Events,
  FoLogType,
  fileModeType,
  fund_info_fundswitch,
  isTradeDay,
  PB_MENU,
  SensorsCustomEvent,
  SYS_PARAMS,
  storeEvent,
  systemClock,
  textOf,
} from '@ob/trade';
import { FO_INDEX } from '../../data/common/page-snap-cache';
import { instrChangeCache } from '../../data/page/instr-index';
import { tellTrouble } from '../../data/page/tell-trouble';
import { tradeCacheStore } from '../../data/page/trade-data';
import { ConnectionLog } from '../common/connection-log';
import type { FileConfig } from '../common/file-orders';
import type { FileMode } from '../common/file-requests';
import { AutoFoMonitor } from '../common/fo-monitor';
import { type FoScanConfig, ScanControl } from '../common/scan-control';
import { WorkerTaskBridge } from '../common/worker-task-bridge';
import {
  accountsFor,
  commonInit,
  endFiles,
  FileLogs,
  lineLog,
  monitorParts,
  ownProjectIds,
  parameter,
  startFiles,
  userName,
} from './file-services';
import { fileConfig, fileSettings, saveScanConfig, scanConfig } from './file-settings';

// Orders from files, in this window, for as long as it lives.

const { FILE_ORDER_AUTO_EXEC_ENABLE, FILE_ORDER_AUTO_SCAN_ENABLE, FILE_ORDER_PAGE_ENABLE } = SYS_PARAMS;
const { FILEORDER_INST_AUTORUN, FILEORDER_INST_AUTOSCAN, FILEORDER_INST_MAIN } = PB_MENU;

/** Whether folders may be scanned at all. */
export const checkAllowAutoScan = () => CacheStore.isOn(FILE_ORDER_AUTO_SCAN_ENABLE);
export const mayScan = () => checkAllowAutoScan() && User.hasMenu(FILEORDER_INST_AUTOSCAN);
const isAutomatic = () => CacheStore.isOn(FILE_ORDER_AUTO_EXEC_ENABLE) && User.hasMenu(FILEORDER_INST_AUTORUN);

/** The mode of this login. What is set since counts from the next one on. */
function mode(): FileMode {
  // The order of the checks matters: the login's mode comes first, then the single-file flag, and
  // SPEED_MODE_TWO_VERSION decides only when that flag is off.
  if (tradeCacheStore.getFileTradeMode() !== fileModeType.speedMode) return fileModeType.normalMode;
  if (scanConfig().isSingleFile) return fileModeType.singleFileMode;
  return CacheStore.isOn(SYS_PARAMS.SPEED_MODE_TWO_VERSION) ? fileModeType.speedModeTwo : fileModeType.speedMode;
}
export const isSpeedMode = () => mode() !== fileModeType.normalMode;

const workers = startTaskWorkers({ WKFileOrder: { program: 'file-order', description: '文件单线程' } });

export const fileBridge = new WorkerTaskBridge({
  ...{ clock: systemClock, workers },
  // A function, so that accounts, rights and encodings are those of the moment it is called, not
  // of the moment this module loads.
  init: () => ({
    ...commonInit(),
    permitCancelProjectIds: mayCancel(),
    algoComp: CacheStore.data.simplifyAlgoComp,
    supportBsflag: parameter(SYS_PARAMS.FILE_ORDER_SUPPORT_BSFLAG),
    fileConfig: fileConfig(),
  }),
});

/** Accounts whose products let files take back what they have ordered. */
function mayCancel(): string[] {
  // The right belongs to a product, while the result lists accounts. Two accounts of one permitted
  // product are both returned, and ids are compared as text.
  const may = CacheStore.data.fund.filter((fund) => fund.hasAuthority(fund_info_fundswitch.permit_fo_instr_cancel));
  const products = new Set(may.map(({ fundid }) => textOf(fundid)));
  return tradeCacheStore
    .getAsset()
    .flatMap(({ fundid, projectid }) => (products.has(textOf(fundid)) ? [textOf(projectid)] : []));
}

const filesChanged = new Emitter<void>();
/** Files that the terminal writes are to be written in another way. */
export const onFileSettingChange = filesChanged.event;

/**
 * Saves first, so that listeners who read the settings again find the new value. Without an event
 * it ends there: importFileCode is just stored, while exportFileMode set to 'split' is stored,
 * sent to the thread and then announced to the pages.
 */
export function changeFileSetting(name: keyof FileConfig, value: string): void {
  const { event, change } = fileSettings[name];
  change(value);
  if (event) fileBridge.changeSetting(event, value);
  if (event) filesChanged.fire();
}

/**
 * These two tags have common logs. Any other tag is taken for the id of a file and goes to that
 * file's own log.
 */
export const fileLogs = new FileLogs([FoLogType.scan, FoLogType.output], 'fileorder');
const log = fileLogs.write;

export const foMonitor = new AutoFoMonitor({
  ...{ ...monitorParts, bridge: fileBridge, mode, isAutomatic, log: fileLogs.ofFile },
  records: {
    // A getter, so each access asks the cache again and doesn't hold on to an index that has since
    // been replaced.
    get index() {
      return instrChangeCache.getInstrChangeCache({ funcKey: FO_INDEX }).cacheData;
    },
    getFastFileOrder: (no) => tradeCacheStore.getFastFileOrder(no),
  },
  // Automatic execution and execution by hand hang on different parameters, so an account may be
  // allowed for one and not for the other.
  allowedAccounts: (isAuto) => new Set(accountsFor(isAuto ? FILE_ORDER_AUTO_EXEC_ENABLE : FILE_ORDER_PAGE_ENABLE)),
});

export const scanControl = new ScanControl({
  ...{ bridge: fileBridge, mode, warn: tellTrouble },
  isTradeDate: () => isTradeDay(CacheStore.data.tradeCalendar, firmToday()),
  accounts: () => [ownProjectIds(), mayCancel()],
  autoScanProjectIds: () => accountsFor(FILE_ORDER_AUTO_SCAN_ENABLE),
  // A missing or non-numeric parameter becomes 0, never NaN.
  maxReadSize: () => Number(parameter(SYS_PARAMS.SINGLE_FILE_MODE_READ_LENGTH)) || 0,
  userName,
  log: (text) => log(FoLogType.scan, text),
  // Both fast modes with several files are reported as speedMode, and normal mode as an empty
  // channel. An 'autoScanStart' in singleFileMode logs 'autoScan,speed,singleFile'; any other
  // action in speedModeTwo logs 'manualScan,speed,multiFile'.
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
  ...lineLog,
  onRecordsLost: (listener) => tradeCacheStore.on(storeEvent.PIDLoseMsgReloadChange, listener),
  onRecordsBack: (listener) => tradeCacheStore.on(storeEvent.PIDLoseMsgRecoverChange, listener),
  writeErrorLogToDB: (text) => api.writeOBLog(text),
});

/**
 * The stop isn't waited for. 'cease' stands after the stored settings so that it overrides their
 * handle. Resolves to a text about results that were not written, or to ''.
 */
export function endFileOrders(): Promise<string> {
  if (scanControl.isRunning) void scanControl.fileOrderScanControl({ ...scanConfig(), handle: 'cease' });
  return endFiles(foMonitor, fileBridge);
}

/** Files that an earlier run has left get their results at once, whether their page is opened or not. */
function begin(): void {
  // The connection log is told of the folder even when none is chosen, but the thread gets its
  // data only when there is one.
  const { filePath, enableProcessLog } = scanConfig();
  fileLogs.keepEach(enableProcessLog === true);
  fileOrderConnectionLog.init(filePath);
  if (filePath) void fileBridge.sendWKFileOrderInitData();
}

/**
 * Saved for the next start and applied to the running logs as well; either step alone would leave
 * the two apart.
 */
function switchProcessLog(enableProcessLog: boolean): void {
  saveScanConfig({ enableProcessLog });
  fileLogs.keepEach(enableProcessLog);
}

/**
 * Listens to the dispatcher before the parts are started, because startFiles calls begin at once
 * if a login already exists.
 */
export function startFileOrders(): void {
  host.pluginStore.ownedBy('PBTrade').add(
    AppDispatcher.register(({ action }) => {
      if (action.type === ActionTypes.FOLDER_SCAN_START) {
        // Cloned so that the scan control has a copy of its own, which later changes to the
        // action's params can't reach.
        void scanControl.fileOrderScanControl(structuredClone(action['params']) as FoScanConfig);
      } else if (action.type === Events.StopWKReadFileOrder) fileBridge.readFileOrderStop();
      else if (action.type === ActionTypes.SWITCH_FOLDER_PROCESS_LOG) switchProcessLog(action['params'] === true);
    }),
  );
  startFiles({
    ...{ monitor: foMonitor, scan: scanControl, bridge: fileBridge, workers, log, menuid: FILEORDER_INST_MAIN },
    ...{ begin, end: endFileOrders },
  });
}
