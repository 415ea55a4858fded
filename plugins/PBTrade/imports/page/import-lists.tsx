import {
  filterInstrInportFunc,
  isFixedIncomeFlag,
  isRepurchaseAgreement,
  PBDicts,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { monitorTab } from '../../query-panels/page/account-monitor';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { cancelAs, chaseAs, makeUpInstructions, stopChases } from '../../workflow/page/list-actions';
import { AgreedRepoPanel } from './agreed-repo-panel';
import { FixedIncomePanel } from './fixed-income-panel';
import { OrdinaryPanel } from './ordinary-panel';

// A sheet in the first tab, and behind it the day's records of what sheets have brought.

const around = (name: string, content: DayTab['content'], records: readonly DayTab[]): readonly DayTab[] => [
  { ...{ id: `${name}.import`, label: '指令导入', isOpen: true }, ...(content && { content }) },
  ...records,
  { id: 'InstrHoldQry', label: '持仓', content: (toolbar) => <HoldingTabs toolbar={toolbar} /> },
  monitorTab,
  messageTab('MsgQry'),
];

const ordinaryTabs = around(
  'file_instr_import',
  () => <OrdinaryPanel />,
  dayTabsOf('file_instr_import', filterInstrInportFunc, {
    actions: [cancelAs('fileTradeCancelInstr'), chaseAs('instrImportAdditionOrder'), stopChases, makeUpInstructions],
  }),
);

export function OrdinaryLists({ isShown }: { isShown: boolean }) {
  return <DayTabs tabs={ordinaryTabs} isShown={isShown} />;
}

const isOnPlatform = (row: TradeRow) => isFixedIncomeFlag(textOf(row[PBDicts.FN_BSFLAG]));
const fixedIncomeTabs = around(
  'fileFixedIncome',
  () => <FixedIncomePanel />,
  dayTabsOf('fileFixedIncome', isOnPlatform, { actions: [cancelAs('fileTradeCancelInstr')] }),
);

export function FixedIncomeLists({ isShown }: { isShown: boolean }) {
  return <DayTabs tabs={fixedIncomeTabs} isShown={isShown} />;
}

const isAgreedRepo = (row: TradeRow) => isRepurchaseAgreement(textOf(row[PBDicts.FN_BSFLAG]));
const agreedRepoTabs = around(
  'repurchase_instr_import',
  () => <AgreedRepoPanel />,
  dayTabsOf('repurchase_instr_import', isAgreedRepo, { actions: [cancelAs('fileTradeCancelInstr')] }),
);

export function AgreedRepoLists({ isShown }: { isShown: boolean }) {
  return <DayTabs tabs={agreedRepoTabs} isShown={isShown} />;
}
