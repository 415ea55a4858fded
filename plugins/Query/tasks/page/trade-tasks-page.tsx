/*
 * Shows the list of tasks and, under it, tabs with progress, disclosures and plan of the task in
 * focus. Focusing a row goes through `select`, which keeps the row and submits the forms of both
 * detail lists; the plan chart gets the row itself and asks on its own. Tabs depend on the rights
 * to their menus, and the router's menu chooses among them.
 */
import { host, PB_MENU } from '@ob/renderer';
import type { TradeRow } from '@ob/trade';
import { ListPanel, type ListTab, ListTabs } from '@ob/ui';
import { useEffect, useEffectEvent, useState } from 'react';
import { queryPage } from '../../page/query-host';
import { askAbout, disclosures, execProgress, taskOf, tradeTasks } from '../common/trade-tasks';
import { PlanChart } from './plan-chart';
import './trade-tasks.css';

const tasks = () => queryPage('tasks', tradeTasks);
const progress = () => queryPage('tasks.progress', execProgress);
const disclosed = () => queryPage('tasks.disclosures', disclosures);

/** The tasks of organisations, and below them all that is known of the one that has the focus. */
export default function TradeTasksPage() {
  const [row, setRow] = useState<TradeRow>();
  const [tab, setTab] = useState('');
  useEffect(() => {
    // Asks by itself only the first time; a page that has asked before keeps its answer.
    if (!tasks().hasAsked) void tasks().form?.submit();
  }, []);
  function select(next: TradeRow | undefined): void {
    setRow(next);
    // Rows are compared by identity: focusing the same one again asks nothing, while a fresh
    // answer brings new rows and so new questions.
    if (!next || next === row) return;
    const task = taskOf(next);
    // Both lists are asked, whichever tab is open, so changing tabs needs no further question.
    for (const page of [progress(), disclosed()]) askAbout(page.form, task);
  }
  const menus: [menuid: number, tab: ListTab][] = [
    [
      PB_MENU.TRADE_EXEC_PROGRESS_TRADE,
      {
        ...{ id: 'trade', label: '交易执行进展' },
        content: (toolbar) => <ListPanel page={progress()} toolbar={toolbar} />,
      },
    ],
    [
      PB_MENU.TRADE_EXEC_PROGRESS_TRUTH,
      { id: 'truth', label: '信披助手', content: (toolbar) => <ListPanel page={disclosed()} toolbar={toolbar} /> },
    ],
    [
      PB_MENU.TRADE_EXEC_PROGRESS_PLAN,
      { id: 'plan', label: '计划进度', content: () => row && <PlanChart row={row} /> },
    ],
  ];
  // whoever has chosen one of these menus, as in the search, finds its tab
  const open = useEffectEvent((menuid: number) => {
    // A menu that belongs to none of the tabs leaves the chosen tab as it is.
    const chosen = menus.find(([own]) => own === menuid);
    if (chosen) setTab(chosen[1].id);
  });
  useEffect(() => {
    // The listener hears later changes only, so the menu that led here is handled first.
    open(host.router.current.menuid);
    const changes = host.router.onChange(({ config }) => open(config.menuid));
    return () => changes.dispose();
  }, []);
  const tabs = menus.flatMap(([menuid, one]) => (host.menus.hasAuth(null, menuid) ? [one] : []));
  // Falls back to the first tab allowed when none was chosen or the chosen one lacks its right;
  // with no rights at all, no tabs are shown.
  const current = tabs.find(({ id }) => id === tab) ?? tabs[0];
  return (
    <div className="trade-tasks">
      <ListPanel page={tasks()} hasCurrent onFocus={select} />
      {row && current && <ListTabs label="任务详情" value={current.id} onChange={setTab} tabs={tabs} />}
    </div>
  );
}
