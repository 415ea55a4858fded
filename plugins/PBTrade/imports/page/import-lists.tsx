/*
 * Builds the three pages of sheet import, each a row of tabs with the import panel first and lists
 * of the day, holdings, account monitor and messages behind it. A page differs from the others in
 * its panel, in the test that picks its rows for the day's lists, and in the actions offered
 * there. Unless told otherwise, a page offers only cancelling.
 */
import {
  filterInstrInportFunc,
  isFixedIncomeFlag,
  isRepurchaseAgreement,
  type ListAction,
  PBDicts,
  type RowTest,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { ComponentType } from 'react';
import { monitorTab } from '../../query-panels/page/account-monitor';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { cancelAs, chaseAs, makeUpInstructions, stopChases } from '../../workflow/page/list-actions';
import { AgreedRepoPanel } from './agreed-repo-panel';
import { FixedIncomePanel } from './fixed-income-panel';
import { OrdinaryPanel } from './ordinary-panel';

// A sheet in the first tab, and behind it the day's records of what sheets have brought.

const listsOf = (
  name: string,
  Import: ComponentType,
  isMeant: RowTest,
  actions: readonly ListAction[] = [cancelAs('fileTradeCancelInstr')],
) => {
  // Made once when listsOf runs, not in the component, so that each render hands the same array to
  // DayTabs.
  const tabs: readonly DayTab[] = [
    { id: `${name}.import`, label: '指令导入', isOpen: true, content: () => <Import /> },
    ...dayTabsOf(name, isMeant, { actions }),
    { id: 'InstrHoldQry', label: '持仓', content: (toolbar) => <HoldingTabs toolbar={toolbar} /> },
    monitorTab,
    messageTab('MsgQry'),
  ];
  return ({ isShown }: { isShown: boolean }) => <DayTabs tabs={tabs} isShown={isShown} />;
};

/**
 * The only page with its own actions: the list given here replaces the default, so cancelling has
 * to be named again.
 */
export const OrdinaryLists = listsOf('file_instr_import', OrdinaryPanel, filterInstrInportFunc, [
  cancelAs('fileTradeCancelInstr'),
  chaseAs('instrImportAdditionOrder'),
  stopChases,
  makeUpInstructions,
]);

/**
 * Goes by the row's business flag alone, so the list isn't bound to rows that came from a sheet.
 */
const isOnPlatform = (row: TradeRow) => isFixedIncomeFlag(textOf(row[PBDicts.FN_BSFLAG]));
export const FixedIncomeLists = listsOf('fileFixedIncome', FixedIncomePanel, isOnPlatform);

const isAgreedRepo = (row: TradeRow) => isRepurchaseAgreement(textOf(row[PBDicts.FN_BSFLAG]));
export const AgreedRepoLists = listsOf('repurchase_instr_import', AgreedRepoPanel, isAgreedRepo);
