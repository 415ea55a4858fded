import { type BusinessType, type ListAction, SYNC_ACCT_DATAFILTER, storeEvent, type TradeRow } from '@ob/trade';
import { ListPanel, newList } from '@ob/ui';
import { observable, runInAction } from 'mobx';
import { useEffect, useMemo } from 'react';
import { takeInstruction } from '../../agreements/page/declaring';
import { tradeCacheStore } from '../../data/page/trade-data';
import { narrowed } from '../../lists/common/narrowed';
import { createCatalog } from '../../lists/page/filter-host';
import { cacheSource, rowHost, tradePage } from '../../lists/page/list-host';
import { SyncButton } from '../../lists/page/sync-button';
import type { OrderModel } from '../../order-entry/common/order-model';
import { followedSource } from '../../order-entry/page/followed-rows';
import { monitorTab } from '../../query-panels/page/account-monitor';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { holdingLists } from '../../query-panels/page/holding-lists';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { cancelAs, chaseAs, makeUpInstructions, stopChases } from '../../workflow/page/list-actions';
import { releaseTrades } from '../../workflow/page/release-trades';
import { bondPreview, hasPreview, previewRowsOf } from '../common/bond-preview';
import { isOfBonds } from '../common/bond-records';
import { repoContracts } from '../common/repo-contracts';
import { BondReferences } from './bond-references';
import { PledgePool } from './pledge-pool';
import { RulesTip } from './rules-tip';

// The lists below the bond page's forms and panels.

const isMeant = (row: TradeRow) => isOfBonds(row, (market, stkcode) => tradeCacheStore.stock(market, stkcode));

const holdings = holdingLists
  .filter(({ warning }) => !warning)
  .map((list) => ({
    ...list,
    id: `bond.${list.id}`,
    describe: () => narrowed(list.describe(), `bond.${list.id}`, isMeant),
  }));

const contracts = cacheSource(() => tradeCacheStore.getBuybackContract(), storeEvent.BuybackContractChange);

/** Of the page's tabs the open one. */
const open = observable.box<BusinessType>();
/** Shenzhen alone lets both sides take a trade back. */
const release: ListAction = { ...releaseTrades, isShown: () => open.get() === 'sz_fixedincome' };

const tabs: readonly DayTab[] = [
  ...dayTabsOf('bond', isMeant, {
    actions: [cancelAs('bondCancel'), chaseAs('bondAdditionOrder'), stopChases, makeUpInstructions, release],
    change: (list) => ({
      ...list,
      open(row, isKey, isMoved) {
        const isInstruction = list.name.startsWith('instr');
        if (isKey || !isInstruction || !takeInstruction(row, isMoved)) list.open?.(row, isKey, isMoved);
      },
    }),
  }),
  {
    ...{ id: 'InstrHoldQry', label: '持仓' },
    content: (toolbar) => <HoldingTabs toolbar={toolbar} lists={holdings} />,
  },
  {
    ...{ id: 'pledgeRepo', label: '质押库' },
    content: (toolbar) => <PledgePool toolbar={toolbar} />,
  },
  {
    ...{ id: 'BuyBackContract', label: '回购合约' },
    content: (toolbar) => (
      <ListPanel
        page={tradePage('bond.BuyBackContract', () => repoContracts({ ...rowHost, source: contracts }))}
        toolbar={toolbar}
        tools={
          <SyncButton
            datafilter={SYNC_ACCT_DATAFILTER.FILTER_ORDER_AND_MATCH_AND_CONTRACT}
            refreshSource="repurchaseContracts"
          />
        }
      />
    ),
  },
  {
    ...{ id: 'bondReferences', label: '债券资料' },
    content: (toolbar) => <BondReferences toolbar={toolbar} />,
  },
  monitorTab,
  messageTab('MsgQry'),
];

interface BondListsProps {
  order: OrderModel | undefined;
  isShown: boolean;
  tab: BusinessType | undefined;
}

export function BondLists({ order, isShown, tab }: BondListsProps) {
  useEffect(() => runInAction(() => open.set(tab)), [tab]);
  const shown = useMemo(() => {
    const content = (toolbar: Element | null) => hasPreview(order) && <BondPreview {...{ order, toolbar }} />;
    return hasPreview(order) ? [...tabs, { id: 'InstrPreview', label: '指令预览', content }] : tabs;
  }, [order]);
  return (
    <div className="bond-lists">
      <DayTabs tabs={shown} isShown={isShown} />
      <RulesTip tab={tab} />
    </div>
  );
}

function BondPreview({ order, toolbar }: { order: OrderModel; toolbar: Element | null }) {
  // it goes with its form
  const page = useMemo(() => {
    const read = () => previewRowsOf(order, (projectid) => tradeCacheStore.asset(projectid));
    const id = `InstrPreview_${order.business.type}`;
    return newList(bondPreview(order, followedSource(read)), createCatalog({ tabIndex: id }));
  }, [order]);
  useEffect(() => () => page.dispose(), [page]);
  return <ListPanel key={order.business.type} {...{ page, toolbar }} />;
}
