/*
 * Shows and edits the settings for scanning a folder, and starts or ends the scan. Edits go both
 * into local state, for display, and into the saved configuration. A run takes the local copy,
 * adds the file settings of that moment, checks the result and sends it as an action. Whether a
 * scan is on is read from the shared control, whose changes render this section again.
 */
import { AppDispatcher, api, host, useEvents } from '@ob/renderer';
import { ActionTypes } from '@ob/trade';
import { Button, Checkbox, FormRow, Icon, Select } from '@ob/ui';
import { useState } from 'react';
import { fundRights, tradeCacheStore } from '../../data/page/trade-data';
import { renewAgreements } from '../../data/page/trade-requests';
import { type FoScanConfig, scanFault } from '../common/scan-control';
import { FileChoice } from './file-choice';
import { showFileHelp } from './file-help';
import { chosenMode, modes, switchMode } from './file-mode';
import { fileOrderConnectionLog, mayScan, scanControl } from './file-orders';
import { fileConfig, saveScanConfig, scanConfig, shortestInterval } from './file-settings';
import { ImportFolder, ScanInterval } from './scan-fields';
import { ScanLine } from './scan-line';

/**
 * The renewal is started after the action and not awaited, so a scan doesn't wait for the
 * agreements.
 */
const FolderScanStart = (params: FoScanConfig) => {
  AppDispatcher.handleViewAction({ type: ActionTypes.FOLDER_SCAN_START, params });
  // accounts may have signed since
  void renewAgreements();
};

/** Where order files come from, how they are read, and whether they are. */
export function FoSetting() {
  // The function itself is handed over, so React calls it for the first render only; later changes
  // to the saved settings don't arrive here by themselves.
  const [config, setConfig] = useState(scanConfig);
  const [fault, setFault] = useState('');
  useEvents(scanControl.onChange);
  const { isRunning } = scanControl;
  // Saves just the changed part but shows the merged whole. The old fault is cleared because it
  // was found in settings that no longer stand.
  const change = (part: Partial<FoScanConfig>) => {
    setConfig({ ...config, ...part });
    saveScanConfig(part);
    setFault('');
  };
  // Answers false when the settings have a fault; then nothing is saved, logged or dispatched.
  const run = (handle: FoScanConfig['handle']) => {
    const next: FoScanConfig = { ...config, handle, fileConfig: fileConfig() };
    // Ending is never checked, so a faulty setting can't keep a scan from being stopped. The
    // shortest interval counts for an automatic scan only: a manual one is checked against 0.
    const wrong = handle === 'cease' ? '' : scanFault(next, handle === 'start' ? shortestInterval() : 0);
    setFault(wrong);
    if (wrong) return false;
    // Only the handle is saved here, since change has already saved the edited fields.
    saveScanConfig({ handle });
    fileOrderConnectionLog.setLogPath(next.filePath);
    if (handle === 'start') {
      const { filePath: path, scanInterval: scan_lag } = next;
      const told = {
        type: 'import',
        enc_type: next.fileConfig?.importFileCode,
        reload: next.isAutoReload === true,
        scan_lag,
        path,
      };
      api.writeOBLog(`[start.FoSetting], ${JSON.stringify(told)}`);
    }
    FolderScanStart(next);
    return true;
  };
  // What decides how files are read is locked during a scan, while the feedback choices and the
  // automatic reload stay open. After a switch of mode the whole configuration is read again,
  // because the local copy would otherwise keep the values from before it.
  return (
    <section className="file-settings" aria-label="文件单设置">
      <ImportFolder value={config.filePath} disabled={isRunning} onChange={(filePath) => change({ filePath })} />
      <ScanInterval
        value={config.scanInterval}
        disabled={isRunning}
        onChange={(scanInterval) => change({ scanInterval })}
      />
      <FormRow label="导入编码">
        <FileChoice name="importFileCode" disabled={isRunning} />
      </FormRow>
      <FormRow label="反馈编码">
        <FileChoice name="exportFileCode" />
      </FormRow>
      <FormRow label="反馈文件">
        <FileChoice name="exportFileMode" />
      </FormRow>
      <FormRow label="处理模式">
        <Select
          options={modes}
          value={chosenMode()}
          disabled={isRunning}
          onChange={(mode) => void switchMode(mode).then(() => setConfig(scanConfig()))}
        />
      </FormRow>
      <ScanLine scan={scanControl} fault={fault} isAutomatic={mayScan()} onRun={run}>
        <Checkbox checked={config.isAutoReload === true} onChange={(isAutoReload) => change({ isAutoReload })}>
          自动重载缺失数据
        </Checkbox>
        {fundRights.canAutoExport() && (
          <Button kind="link" onClick={() => host.settingsMenu.open({ menuId: 'ExportSettingsIcon' })}>
            导出设置
          </Button>
        )}
        <button
          type="button"
          className="tm-icon-button"
          title="文件单说明"
          aria-label="文件单说明"
          onClick={showFileHelp}
        >
          <Icon name="info" />
        </button>
      </ScanLine>
    </section>
  );
}
