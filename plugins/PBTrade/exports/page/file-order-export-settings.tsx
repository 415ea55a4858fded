/*
 * Draws the export page: the mode, then either the gateway or the form for files. The form keeps
 * little state of its own: it reads exportControl and the stored settings while rendering, and
 * folder, interval, timing and flags go back to exportControl. One subscription in
 * FileExportSettings renders the whole form anew, as the components declared below it have none.
 * While an export runs or an answer is awaited, these settings are locked, but the products to be
 * shown can still be picked.
 */
import { CacheStore, useEvents } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { Button, Checkbox, FolderSelect, FormRow, MultipleCombobox, NumberField, RadioGroup, Switch } from '@ob/ui';
import { useState } from 'react';
import { FileChoice } from '../../files/page/file-choice';
import { RunState } from '../../files/page/run-state';
import { type ExportTime, exportFlags } from '../common/export-settings';
import { CloseMarketTimes } from './close-market-times';
import { ExportModeChoice, isInterfaceMode } from './export-mode';
import { exportControl } from './export-service';
import { exportConfig, exportStore, exportUsers, mayExportLive } from './export-settings';
import { GatewaySettings } from './gateway-settings';
import './exports.css';

const TEMPLATE = '文件单导出模板';
/**
 * The nested texts win over the outer ones: with exportState 'start' and 'cease' awaited, the page
 * says that the export is stopping, not that it runs.
 */
const states = {
  ...{ cease: '未启动实时导出', start: '实时导出中' },
  awaited: { start: '正在启动实时导出', cease: '正在停止实时导出', full: '正在导出全部数据' },
} as const;

/** What other programs learn of the day, and how. */
export function ExportSettings() {
  return (
    <div className="export-settings">
      <ExportModeChoice />
      {isInterfaceMode() ? <GatewaySettings /> : <FileExportSettings />}
    </div>
  );
}

/** What of the day they find in files, and when. */
function FileExportSettings() {
  // Without this the buttons and texts below would stay as they were when a start, stop or full
  // export settles, since React doesn't see changes inside exportControl.
  useEvents(exportControl.onChange);
  const exportTime: ExportTime = exportStore().exportTime.after.isCheck ? 'after' : 'realTime';
  // A wait locks as well, so the timing can't be switched between pressing start and the answer.
  const isHeld = exportControl.exportState === 'start' || Boolean(exportControl.awaited);
  return (
    <>
      <FormRow label="导出时效" group>
        <RadioGroup
          label="导出时效"
          value={exportTime}
          disabled={isHeld}
          options={[
            { value: 'after', label: '定时导出' },
            ...(mayExportLive() ? [{ value: 'realTime' as const, label: '实时导出' }] : []),
          ]}
          onChange={(time: ExportTime) => exportControl.changeExportTime(time)}
        />
      </FormRow>
      <FileOrderExportSettings exportTime={exportTime} />
    </>
  );
}

function FileOrderExportSettings({ exportTime }: { exportTime: ExportTime }) {
  const { exportState, awaited, exportError, trouble, notice } = exportControl;
  // Only one message shows: exportError before trouble, and the notice when there is neither.
  const fault = exportError || trouble;
  const config = exportConfig();
  const isRunning = exportState === 'start';
  // For inputs, not for the buttons: the start button has to stay usable while running, because it
  // stops the export then. With 'start' reached and nothing awaited, the folder is locked, stop
  // can be pressed and the full export can't.
  const isHeld = isRunning || Boolean(awaited);
  // Without a path for the template the page is drawn without the link.
  const template = textOf(CacheStore.getStaticFileInfoByName(TEMPLATE)?.['resource_path']);
  return (
    <>
      <FormRow label="导出文件夹">
        <FolderSelect
          value={config.filePath}
          placeholder="请选择其他程序读取文件的文件夹"
          disabled={isHeld}
          onChange={(filePath) => exportControl.change({ filePath })}
        />
      </FormRow>
      <div className="pair">
        <FormRow label="文件编码">
          <FileChoice name="exportFileCode" disabled={isHeld} />
        </FormRow>
        <FormRow label="文件拆分">
          <FileChoice name="exportFileMode" disabled={isHeld} />
        </FormRow>
      </div>
      {exportTime === 'after' ? <CloseMarketTimes disabled={isHeld} /> : <Pulse disabled={isHeld} />}
      <div className="actions">
        {exportTime === 'realTime' && (
          <Button
            kind={isRunning ? 'danger' : 'main'}
            busy={awaited === 'start' || awaited === 'cease'}
            disabled={awaited === 'full'}
            onClick={() => void exportControl.scanHandler()}
          >
            {isRunning ? '停止导出' : '启动导出'}
          </Button>
        )}
        <Button
          busy={awaited === 'full'}
          disabled={isRunning || awaited === 'start' || awaited === 'cease'}
          title={isRunning ? '停止实时导出后可用' : '立即导出一次全部数据'}
          onClick={() => void exportControl.fullExport()}
        >
          全量导出
        </Button>
        {(exportTime === 'realTime' || awaited) && (
          <RunState state={isRunning ? 'on' : 'off'}>
            {awaited ? states.awaited[awaited] : states[exportState]}
          </RunState>
        )}
        {template && (
          <a className="tm-button link" href={template} target="_blank" rel="noreferrer" title="各导出文件的字段">
            下载导出模板
          </a>
        )}
      </div>
      {(fault || notice) && (
        <p className={fault ? 'fault' : 'done'} role={fault ? 'alert' : 'status'}>
          {fault || notice}
        </p>
      )}
      <FundTable disabled={isHeld} />
    </>
  );
}

/** Files that are written whole, such as money and holdings, are renewed at intervals. */
function Pulse({ disabled }: { disabled: boolean }) {
  const { exportInterval, hasExportTime = false } = exportConfig();
  // The text is taken from the setting once and belongs to the field from then on. 300 000 ms show
  // as 300, and 4500 as 4, since parts of a second are cut off.
  const [seconds, setSeconds] = useState(() => String(Math.trunc(Number(exportInterval) / 1000)));
  return (
    <FormRow label="脉冲导出" group>
      <Switch
        label="脉冲导出"
        checked={hasExportTime}
        disabled={disabled}
        onChange={(isOn) => exportControl.change({ hasExportTime: isOn })}
      />
      <NumberField
        className="interval"
        aria-label="脉冲间隔"
        value={seconds}
        unit="秒"
        disabled={disabled || !hasExportTime}
        onChange={(typed) => {
          // The text stays as typed, so the field can be empty for a moment; exportControl gets
          // milliseconds, 45 000 for 45 and 0 for an empty field.
          setSeconds(typed);
          exportControl.change({ exportInterval: Number(typed) * 1000 });
        }}
      />
      <span className="hint">资产、持仓等整份写出的文件按此间隔更新</span>
    </FormRow>
  );
}

/** One row for each product among those that are looked at. */
function FundTable({ disabled }: { disabled: boolean }) {
  const users = exportUsers();
  const options = users.map(({ fundId, fundName }) => ({ value: fundId, label: fundName }));
  // Only a choice of what is looked at: hiding a product leaves its flags as they are.
  const [multiCheckedValue, setChecked] = useState<readonly { value: string; label: string }[]>(options);
  const chosen = new Set(multiCheckedValue.map(({ value }) => value));
  // Rows come from users and not from the chosen options, so the ticks are those stored now, and a
  // product that is gone drops out.
  const shown = users.filter(({ fundId }) => chosen.has(fundId));
  // With three of five products shown, the boxes in the head are locked, while those in the rows
  // still work.
  const isPart = shown.length < users.length;
  return (
    <>
      <FormRow label="显示产品">
        <MultipleCombobox
          aria-label="显示产品"
          options={options}
          value={multiCheckedValue}
          all={{ value: '', label: '全部产品' }}
          onSelect={setChecked}
        />
      </FormRow>
      <div className="funds">
        <table className="tm-table">
          <thead>
            <tr>
              <th>账户</th>
              {exportFlags.map(({ flag, caption }) => {
                // Counted over all products, hidden ones included: 5 of 5 gives a tick, 2 of 5 the
                // state between. With no products at all, 0 equals the length, and the test for
                // count > 0 keeps the box empty.
                const count = users.filter((user) => user[flag]).length;
                return (
                  <th key={flag}>
                    <Checkbox
                      checked={count > 0 && count === users.length}
                      indeterminate={count > 0 && count < users.length}
                      // it stands for all of them, also for those that aren't seen
                      disabled={disabled || isPart}
                      onChange={(isOn) => exportControl.toggleAllChecked(flag, isOn)}
                    >
                      {caption}
                    </Checkbox>
                  </th>
                );
              })}
            </tr>
          </thead>
          <tbody>
            {shown.map((user) => (
              <tr key={user.fundId}>
                <td title={user.fundName}>{user.fundName}</td>
                {exportFlags.map(({ flag, caption }) => (
                  <td key={flag}>
                    <Checkbox
                      label={`${user.fundName} ${caption}`}
                      checked={user[flag]}
                      disabled={disabled}
                      onChange={(isOn) => exportControl.toggleChecked(user.fundId, flag, isOn)}
                    />
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </>
  );
}
