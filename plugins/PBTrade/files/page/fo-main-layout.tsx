/*
 * Puts the page for file orders together: folder settings and the file list above, the day's query
 * tabs below. On mounting it asks the bridge to send its first data. The monitor and the logs come
 * from shared modules, so this component keeps no state of its own. What the user switches in the
 * log travels through the dispatcher as an action.
 */
import { AppDispatcher } from '@ob/renderer';
import { ActionTypes, filterFileFunc } from '@ob/trade';
import { VGROUP } from '@ob/ui';
import { useEffect } from 'react';
import { monitorTab } from '../../query-panels/page/account-monitor';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { cancelAs } from '../../workflow/page/list-actions';
import { fileBridge, fileLogs, foMonitor } from './file-orders';
import { scanConfig } from './file-settings';
import { FilesAbove } from './files-above';
import { FoSetting } from './fo-setting';
import '../../order-entry/page/order-page.css';

/**
 * Made once for the module, so its identity stays the same from one render to the next.
 */
const tabs: readonly DayTab[] = [
  ...dayTabsOf('fileorder', filterFileFunc, { actions: [cancelAs('fileTradeCancelInstr')] }),
  { id: 'InstrHoldQry', label: '持仓', content: (toolbar) => <HoldingTabs toolbar={toolbar} /> },
  monitorTab,
  messageTab('MsgQry'),
];

/** Orders that other programs drop into a folder: their files above, and below what the firm has made of them. */
export function FoMainLayout({ isShown }: { isShown: boolean }) {
  // Runs once for each mounting. The void matters: an effect may return nothing but a cleanup
  // function, and a promise is none.
  useEffect(() => void fileBridge.sendWKFileOrderInitData(), []);
  return (
    <VGROUP id="fileOrderPage" className="order-page file-orders">
      <FilesAbove
        id="fileOrderPage:files"
        list="fileorder.files"
        monitor={foMonitor}
        logs={fileLogs}
        isKept={scanConfig().enableProcessLog === true}
        onKeep={(params) => AppDispatcher.handleViewAction({ type: ActionTypes.SWITCH_FOLDER_PROCESS_LOG, params })}
      >
        <FoSetting />
      </FilesAbove>
      <DayTabs tabs={tabs} isShown={isShown} />
    </VGROUP>
  );
}
