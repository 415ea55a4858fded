/*
 * Shows the settings of the task scan and starts or stops it. An edit goes both into the
 * component's state and into the saved settings, while whether the scan runs is read from the
 * shared `taskScan`. The fields are locked during a run. Starting checks the settings first and
 * then hands them on as a dispatched action.
 */
import { AppDispatcher, useEvents } from '@ob/renderer';
import { ActionTypes } from '@ob/trade';
import { FormRow, Icon, Select } from '@ob/ui';
import { useState } from 'react';
import { scanFault } from '../common/scan-control';
import { codes } from './file-choice';
import { showTaskFileHelp } from './file-help';
import {
  type ConditionScanConfig,
  conditionScanConfig,
  saveConditionScanConfig,
  shortestInterval,
} from './file-settings';
import { FolderField, ImportFolder, ScanInterval } from './scan-fields';
import { ScanLine } from './scan-line';
import { changeTaskFileCode, conditionImportConnectionLog, taskScan } from './task-files';

/** Where files of tasks come from, where their outcome goes, and whether they are read. */
export function ConditionSetting() {
  // The function itself is passed, so the saved settings are read at the first render only; from
  // then on this state leads.
  const [config, setConfig] = useState(conditionScanConfig);
  const [fault, setFault] = useState('');
  // `isRunning` isn't React state, so without this the fields wouldn't lock or unlock when the
  // scan changes.
  useEvents(taskScan.onChange);
  const { isRunning } = taskScan;
  // Saves only the part that changed, and clears the fault, which may no longer hold for the new
  // values.
  const change = (part: Partial<ConditionScanConfig>) => {
    setConfig({ ...config, ...part });
    saveConditionScanConfig(part);
    setFault('');
  };
  // Tells its caller whether the command went out. On a fault nothing is saved or dispatched.
  const run = (handle: ConditionScanConfig['handle']) => {
    const params: ConditionScanConfig = { ...config, handle };
    const { importFilePath: filePath, scanInterval } = config;
    // The lower limit for the interval counts for 'start' alone; other commands are checked
    // against 0.
    const shortest = handle === 'start' ? shortestInterval() : 0;
    // 'cease' skips the check, so a scan can be stopped whatever the settings say.
    const wrong = handle === 'cease' ? '' : scanFault({ filePath, scanInterval, handle }, shortest);
    setFault(wrong);
    if (wrong) return false;
    saveConditionScanConfig({ handle });
    // The log is pointed at the import folder before the action goes out, so that it is in place
    // when the scan begins.
    conditionImportConnectionLog.setLogPath(filePath);
    AppDispatcher.handleViewAction({ type: ActionTypes.CONDITION_SCAN_START, params });
    return true;
  };
  return (
    <section className="file-settings tasks" aria-label="策略单设置">
      <ImportFolder
        value={config.importFilePath}
        disabled={isRunning}
        onChange={(importFilePath) => change({ importFilePath })}
      />
      <FolderField
        label="导出文件夹"
        value={config.exportFilePath}
        placeholder="任务执行明细写入的文件夹，不选则不导出"
        disabled={isRunning}
        onChange={(exportFilePath) => change({ exportFilePath })}
      />
      <ScanInterval
        value={config.scanInterval}
        disabled={isRunning}
        onChange={(scanInterval) => change({ scanInterval })}
      />
      <FormRow label="文件编码">
        <Select
          options={codes}
          value={config.fileCode}
          disabled={isRunning}
          onChange={(fileCode) => {
            // Doesn't go through `change`: the state is set here, and `changeTaskFileCode` is
            // handed the new code. A fault on show stays.
            setConfig({ ...config, fileCode });
            changeTaskFileCode(fileCode);
          }}
        />
      </FormRow>
      <ScanLine scan={taskScan} fault={fault} isAutomatic onRun={run}>
        <button
          type="button"
          className="tm-icon-button"
          title="策略单说明"
          aria-label="策略单说明"
          onClick={showTaskFileHelp}
        >
          <Icon name="info" />
        </button>
      </ScanLine>
    </section>
  );
}
