import type { TradeRow } from '@ob/trade';
import { tradeCacheStore } from '../../data/page/trade-data';
import { narrowed } from '../../lists/common/narrowed';
import type { OrderModel } from '../../order-entry/common/order-model';
import { monitorTab } from '../../query-panels/page/account-monitor';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { holdingLists } from '../../query-panels/page/holding-lists';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { cancelAs, chaseAs, makeUpInstructions, stopChases } from '../../workflow/page/list-actions';
import { isOfBonds } from '../common/bond-records';

// The lists below the bond page's forms and panels.

const isMeant = (row: TradeRow) => isOfBonds(row, (market, stkcode) => tradeCacheStore.stock(market, stkcode));

const holdings = holdingLists
  .filter(({ warning }) => !warning)
  .map((list) => ({
    ...list,
    id: `bond.${list.id}`,
    describe: () => narrowed(list.describe(), `bond.${list.id}`, isMeant),
  }));

const tabs: readonly DayTab[] = [
  ...dayTabsOf('bond', isMeant, {
    actions: [cancelAs('bondCancel'), chaseAs('bondAdditionOrder'), stopChases, makeUpInstructions],
  }),
  {
    ...{ id: 'InstrHoldQry', label: '持仓' },
    content: (toolbar) => <HoldingTabs toolbar={toolbar} lists={holdings} />,
  },
  monitorTab,
  messageTab('MsgQry'),
];

export const BondLists = ({ isShown }: { order: OrderModel | undefined; isShown: boolean }) => (
  <DayTabs tabs={tabs} isShown={isShown} />
);
