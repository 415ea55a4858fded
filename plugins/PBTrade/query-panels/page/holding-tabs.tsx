/*
 * Draws lists of holdings behind tabs and has their values fetched again when a panel is mounted.
 * HoldingTabs keeps just the id of the chosen tab. HoldingPanel makes a page of its list through
 * tradePage, and its sync button refreshes that same list.
 */
import { SYNC_ACCT_DATAFILTER } from '@ob/trade';
import { Icon, ListPanel, ListTabs, ToolTip } from '@ob/ui';
import { useEffect, useState } from 'react';
import { tradePage } from '../../lists/page/list-host';
import { SyncButton } from '../../lists/page/sync-button';
import { type HoldingList, holdingLists } from './holding-lists';

export interface HoldingTabsProps {
  toolbar: Element | null;
  /** Without: as a whole, by scheme, and what was sold short. */
  lists?: readonly HoldingList[];
}

/** Holdings, each of their lists behind a tab. */
export function HoldingTabs({ toolbar, lists = holdingLists }: HoldingTabsProps) {
  // Needs at least one list. The first one's id counts for the first render only; after that the
  // user's choice stands.
  const [tab, setTab] = useState(lists[0]!.id);
  return (
    <ListTabs
      {...{ label: '持仓', toolbar, value: tab, onChange: setTab }}
      tabs={lists.map((list) => ({
        ...{ id: list.id, label: list.label },
        content: (bar) => <HoldingPanel list={list} toolbar={bar} />,
      }))}
    />
  );
}

interface HoldingPanelProps {
  list: HoldingList;
  toolbar: Element | null;
}

function HoldingPanel({ list, toolbar }: HoldingPanelProps) {
  // Runs on mount and again for another list object, so callers should keep their objects between
  // renders. `void` keeps the promise from React, which takes an effect's result for its cleanup.
  useEffect(() => void list.refresh(), [list]);
  // Asked anew with each render. A list without `warning` and one that answers '' both draw no
  // icon.
  const warning = list.warning?.();
  return (
    <ListPanel
      page={tradePage(list.id, () => list.describe())}
      toolbar={toolbar}
      tools={
        <>
          {warning && (
            <ToolTip title={warning}>
              <span role="img" aria-label={warning}>
                <Icon name="warning" />
              </span>
            </ToolTip>
          )}
          <SyncButton
            datafilter={SYNC_ACCT_DATAFILTER.FILTER_STOCKHOLD}
            refreshSource="HoldQry"
            onRefresh={() => void list.refresh()}
          />
        </>
      }
    />
  );
}
