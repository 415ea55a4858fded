import { Panel } from '@ob/renderer';
import { type BusinessType, bsFlagConst, instrSource, PBDicts, type TradeRow, textOf } from '@ob/trade';
import { useState } from 'react';
import { monitorTab } from '../../query-panels/page/account-monitor';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { cancelInstructions } from '../../workflow/page/list-actions';
import { isVote } from './universal-desks';
import './universal-lists.css';

// What has become of instructions from described forms: votes below the votes, all others below theirs.

const isMeant = (isOfVotes: boolean) => (row: TradeRow) =>
  textOf(row[PBDicts.FN_INSTRSOURCE]) === instrSource.universal && isVote(row[PBDicts.FN_BSFLAG]) === isOfVotes;

const isOfPasswords = (row: TradeRow) => textOf(row[PBDicts.FN_BSFLAG]) === bsFlagConst.MMFWJH;

const tabs: Readonly<Partial<Record<BusinessType, readonly DayTab[]>>> = {
  composite_trade_password_service: [
    ...dayTabsOf('passwordService', isOfPasswords, { actions: [] }),
    ...[monitorTab, messageTab('MsgQry')],
  ],
  composite_trade_common: [
    // no market follows them, so there is nothing to chase
    ...dayTabsOf('universal', isMeant(false), { actions: [cancelInstructions] }),
    ...[monitorTab, messageTab('MsgQry')],
  ],
  composite_trade_universal: [
    ...dayTabsOf('universalVote', isMeant(true), { actions: [] }),
    ...[monitorTab, messageTab('MsgQry')],
  ],
};

interface UniversalTradePanelsProps {
  isShown: boolean;
  tab: BusinessType | undefined;
}

/** Each tab of the page has lists of its own, which stay as their user has left them. */
export function UniversalTradePanels({ isShown, tab = 'composite_trade_universal' }: UniversalTradePanelsProps) {
  const [opened, setOpened] = useState<readonly BusinessType[]>([]);
  if (!opened.includes(tab)) setOpened([...opened, tab]);
  return opened.map((type) => (
    <Panel key={type} className="universal-lists" hidden={type !== tab}>
      <DayTabs tabs={tabs[type]!} isShown={isShown && type === tab} />
    </Panel>
  ));
}
