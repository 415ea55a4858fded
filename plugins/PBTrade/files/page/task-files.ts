/*
 * Wires up the import of tasks from files: a worker, the bridge to it, logs, a monitor and a scan
 * control, all made once when the module loads. startTaskFiles connects them to the dispatcher and
 * to the export. A scan action then goes through scanTasks to taskScan, whose status changes
 * switch the export on and off. endTaskFiles stops a running scan before the rest is ended.
 */
import { AppDispatcher, host, startTaskWorkers } from '@ob/renderer';
import {
  ActionTypes,
  ConditionFoLogType,
  FoLogType,
  fileModeType,
  PB_MENU,
  systemClock,
  toDisposable,
} from '@ob/trade';
import { conditionDesk } from '../../conditions/page/condition-desk';
import { unheardConditions } from '../../conditions/page/unheard-conditions';
import { tellTrouble } from '../../data/page/tell-trouble';
import { conditionLoads, tradeCacheStore } from '../../data/page/trade-data';
import { onTaskExportSays, taskExport } from '../../exports/page/task-export';
import { ConnectionLog } from '../common/connection-log';
import { taskDesk } from '../common/file-desks';
import { ScanControl } from '../common/scan-control';
import { AutoFoConditionOrderMonitor } from '../common/task-monitor';
import { WorkerTaskBridge } from '../common/worker-task-bridge';
import {
  commonInit,
  endFiles,
  FileLogs,
  lineLog,
  monitorParts,
  ownProjectIds,
  startFiles,
  userName,
} from './file-services';
import {
  type ConditionScanConfig,
  conditionImportFileCode,
  conditionScanConfig,
  saveConditionScanConfig,
} from './file-settings';

// Tasks from files, in this window, for as long as it lives.

const { conditionScan, conditionOutput } = ConditionFoLogType;

const workers = startTaskWorkers({ WKConditionOrder: { program: 'condition-order', description: '策略单线程' } });

/**
 * One code serves both reading and writing. The default is worked out at each call, so a call
 * without an argument takes the code set at that time.
 */
const fileConfig = (code = conditionImportFileCode.init()) => ({
  ...{ importFileCode: code, exportFileCode: code, exportFileMode: 'merge' },
});

export const taskBridge = new WorkerTaskBridge(
  {
    ...{ clock: systemClock, workers },
    // A function, so the values are gathered when it is called and not when the module loads.
    init: () => ({ ...commonInit(), permitCancelProjectIds: [], algoComp: undefined, fileConfig: fileConfig() }),
  },
  taskDesk,
);

/**
 * The choice is stored first and then passed on under its own event name, so the bridge hears of a
 * code that is already kept.
 */
export function changeTaskFileCode(code: string): void {
  conditionImportFileCode.change(code);
  taskBridge.changeSetting(conditionImportFileCode.event, code);
}

export const taskLogs = new FileLogs([conditionScan, conditionOutput], 'condition_order_import');

export const taskMonitor = new AutoFoConditionOrderMonitor({
  ...{ ...monitorParts, bridge: taskBridge, log: taskLogs.ofFile, isAutomatic: () => true, desk: conditionDesk },
  ...{ nextOperator: conditionDesk.nextOperator, unheard: unheardConditions },
  tasksOf: (projectid, no) => tradeCacheStore.getTasks(projectid, no),
  // Ready only when both loads are done, one after the other. If the first fails, the second isn't
  // awaited and the failure goes to the caller.
  async whenCurrent() {
    await monitorParts.whenCurrent();
    // they don't come with the others
    await conditionLoads.complete();
  },
});

/**
 * Several hooks have fixed answers for tasks: each day passes as a trade date, the mode is the
 * normal one, no projects are listed for automatic scanning, and reports are dropped.
 */
export const taskScan = new ScanControl({
  ...{ bridge: taskBridge, warn: tellTrouble, userName },
  ...{ mode: () => fileModeType.normalMode, isTradeDate: () => true, autoScanProjectIds: () => [] },
  accounts: ownProjectIds,
  ...{ maxReadSize: () => 0, report() {} },
  log: (text) => taskLogs.write(conditionScan, text),
});

/**
 * Read from the settings at each call, so an export begins with the folder and code of that
 * moment.
 */
const exportFile = () => {
  const { exportFilePath: filePath, fileCode } = conditionScanConfig();
  return { filePath, fileCode };
};

/**
 * Renames the import folder to the field that the scan control expects and builds the file
 * settings from the one code. The scan isn't awaited, so the log line below says what was asked
 * for, not what succeeded.
 */
function scanTasks({ importFilePath: filePath, fileCode, ...config }: ConditionScanConfig): void {
  void taskScan.fileOrderScanControl({ ...config, filePath, fileConfig: fileConfig(fileCode) });
  const { handle } = config;
  const done = { start: '启动策略单自动导出', cease: '停止策略单自动导出', manual: '启动策略单手动导出' }[handle];
  taskLogs.write(conditionOutput, `${userName()}用户${done}`);
  // Only a manual run writes here, once. A continuous export follows the scan's status instead,
  // through the listener in startTaskFiles.
  if (handle === 'manual') void taskExport.writeOnce(exportFile());
}

/**
 * Lost and returned records have no source here, so both hooks give back an empty disposable, and
 * errors aren't written to the database.
 */
export const conditionImportConnectionLog = new ConnectionLog({
  ...lineLog,
  onRecordsLost: () => toDisposable(() => {}),
  onRecordsBack: () => toDisposable(() => {}),
  writeErrorLogToDB() {},
});

/**
 * The scan is told to cease first, because it works through the bridge that endFiles is given. The
 * promise is that of endFiles alone.
 */
export function endTaskFiles(): Promise<string> {
  if (taskScan.isRunning) scanTasks({ ...conditionScanConfig(), handle: 'cease' });
  return endFiles(taskMonitor, taskBridge);
}

/**
 * Restores what was saved: whether each file keeps its log, and the folder. Without a folder the
 * bridge is sent no first data.
 */
function begin(): void {
  const { importFilePath, enableProcessLog } = conditionScanConfig();
  taskLogs.keepEach(enableProcessLog === true);
  conditionImportConnectionLog.init(importFilePath);
  if (importFilePath) void taskBridge.sendWKFileOrderInitData();
}

/**
 * Saved as well as applied, so begin finds the same choice the next time.
 */
export function keepTaskLogs(enableProcessLog: boolean): void {
  saveConditionScanConfig({ enableProcessLog });
  taskLogs.keepEach(enableProcessLog);
}

export function startTaskFiles(): void {
  const owned = host.pluginStore.ownedBy('PBTrade');
  owned.add(onTaskExportSays(({ text, isError }) => taskLogs.write(conditionOutput, text, isError)));
  // what becomes of tasks is written for as long as their files are read
  owned.add(taskScan.onChange(() => taskExport.follow(taskScan.status === 'start' ? exportFile() : undefined)));
  // Owned like the other listeners, so its registration belongs to the plugin's store.
  owned.add(
    AppDispatcher.register(({ action }) => {
      // The scan gets a deep copy, so later changes to the action's parameters can't reach it.
      if (action.type === ActionTypes.CONDITION_SCAN_START) {
        scanTasks(structuredClone(action['params']) as ConditionScanConfig);
      }
    }),
  );
  startFiles({
    ...{ monitor: taskMonitor, scan: taskScan, bridge: taskBridge, workers, menuid: PB_MENU.CONDITION_ORDER_IMPORT },
    // Lines tagged as general scan lines are put under the condition scan tag, one of the two that
    // taskLogs was made with; other tags pass unchanged.
    log: (tag, text, isError) => taskLogs.write(tag === FoLogType.scan ? conditionScan : tag, text, isError),
    ...{ begin, end: endTaskFiles },
  });
}
