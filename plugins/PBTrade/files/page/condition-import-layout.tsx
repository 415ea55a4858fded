/*
 * Lays out the page for imported tasks: the monitored files with their scan settings on top, and
 * the tabs with orders, holdings and messages beneath. The upper part draws on the shared
 * `taskMonitor` and `taskLogs`, while the day's lists are narrowed by `isPlacedByCondition`.
 */
import { VGROUP } from '@ob/ui';
import { useEffect } from 'react';
import { isPlacedByCondition } from '../../conditions/common/condition-list';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { cancelAs } from '../../workflow/page/list-actions';
import { ConditionSetting } from './condition-setting';
import { conditionScanConfig } from './file-settings';
import { FilesAbove } from './files-above';
import { keepTaskLogs, taskBridge, taskLogs, taskMonitor } from './task-files';
import '../../order-entry/page/order-page.css';

/**
 * Built once for the module, so each render passes the same array.
 */
const tabs: readonly DayTab[] = [
  ...dayTabsOf('condition_order_import', isPlacedByCondition, { actions: [cancelAs('fileTradeCancelInstr')] }),
  { id: 'instrHold_', label: '现货持仓', content: (toolbar) => <HoldingTabs toolbar={toolbar} /> },
  messageTab('msgQry'),
];

/** Tasks that other programs drop into a folder: their files above, and below what the tasks have placed. */
export function ConditionImportLayout({ isShown }: { isShown: boolean }) {
  // Runs when the page is mounted, not whenever `isShown` changes. `void` keeps the promise from
  // being returned, as React would take a returned value for the cleanup.
  useEffect(() => void taskBridge.sendWKFileOrderInitData(), []);
  return (
    <VGROUP id="conditionImportPage" className="order-page file-orders">
      <FilesAbove
        id="conditionImportPage:files"
        list="FolderQueryPanelFoMonitor"
        title="策略导入监控"
        monitor={taskMonitor}
        logs={taskLogs}
        isKept={conditionScanConfig().enableProcessLog === true}
        onKeep={keepTaskLogs}
      >
        <ConditionSetting />
      </FilesAbove>
      <DayTabs tabs={tabs} isShown={isShown} />
    </VGROUP>
  );
}
