import { AppDispatcher } from '@ob/renderer';
import { ActionTypes, filterFileFunc } from '@ob/trade';
import { Button, HGROUP, VGROUP, View } from '@ob/ui';
import { useEffect, useState } from 'react';
import { monitorTab } from '../../query-panels/page/account-monitor';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { cancelAs } from '../../workflow/page/list-actions';
import { FileLog } from './file-log';
import { fileBridge, fileLogs, foMonitor } from './file-orders';
import { FileList } from './file-read-status-grid';
import { scanConfig } from './file-settings';
import { FoSetting } from './fo-setting';
import './files.css';

const tabs: readonly DayTab[] = [
  ...dayTabsOf('fileorder', filterFileFunc, { actions: [cancelAs('fileTradeCancelInstr')] }),
  { id: 'InstrHoldQry', label: '持仓', content: (toolbar) => <HoldingTabs toolbar={toolbar} /> },
  monitorTab,
  messageTab('MsgQry'),
];

/** Orders that other programs drop into a folder: their files above, and below what the firm has made of them. */
export function FoMainLayout({ isShown }: { isShown: boolean }) {
  const [hasLog, setLog] = useState(false);
  useEffect(() => void fileBridge.sendWKFileOrderInitData(), []);
  return (
    <VGROUP id="fileOrderPage" className="order-page file-orders">
      <View className="files-above" height={330} minHeight={230}>
        <FoSetting />
        <HGROUP id="fileOrderPage:files">
          <FileList name="fileorder.files" desk={fileBridge.desk} monitor={foMonitor}>
            <Button size="s" aria-expanded={hasLog} onClick={() => setLog(!hasLog)}>
              日志查询
            </Button>
          </FileList>
          {hasLog && (
            <View width={420}>
              <FileLog
                log={fileLogs.lines}
                isKeptNow={scanConfig().enableProcessLog === true}
                onKeep={(params) =>
                  AppDispatcher.handleViewAction({ type: ActionTypes.SWITCH_FOLDER_PROCESS_LOG, params })
                }
              />
            </View>
          )}
        </HGROUP>
      </View>
      <DayTabs tabs={tabs} isShown={isShown} />
    </VGROUP>
  );
}
