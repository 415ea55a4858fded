/*
 * Builds the tabs below the fund order forms: a live preview of what the form would send, the
 * day's records narrowed to funds, and further tabs for holdings, fund information, monitoring and
 * messages. The two exported components differ only in the day tabs that they hand to Lists. For
 * the preview, previewSource reads rows from the order model, with host answering from the trade
 * cache, while a timer asks for quotes of basket shares and then has the rows read again. Most tab
 * descriptions are built once when the module loads; the preview's page belongs to one order and
 * is disposed with it.
 */
import {
  accountNameOf,
  DisposableStore,
  isFundStkType,
  type ListAction,
  type ListDescription,
  type ListSource,
  PBDicts,
  queriedSource,
  systemClock,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { ListPanel, newList } from '@ob/ui';
import { observable, reaction, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useMemo } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import type { SearchFilterKey } from '../../lists/common/filters';
import { etfFunds, lofFunds } from '../../lists/common/fund-info';
import { narrowed } from '../../lists/common/narrowed';
import { createCatalog } from '../../lists/page/filter-host';
import { tradePage } from '../../lists/page/list-host';
import { monitorTab } from '../../query-panels/page/account-monitor';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { holdingLists } from '../../query-panels/page/holding-lists';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { deliverable } from '../../rules/common/fund-redemption';
import { cancelAs, chaseAs, makeUpInstructions, stopChases } from '../../workflow/page/list-actions';
import { hasBasket } from '../common/fund-issue';
import { columnsForShowType, previewCellClass, previewRows } from '../common/fund-preview';
import type { OrderModel } from '../common/order-model';
import { followedSource } from './followed-rows';
import { etfInfo, lofInfo, nameIn } from './fund-issuers';

// The lists below the order forms of funds.

const isFund = (row: TradeRow): boolean => {
  // The type comes from the cached security, not from the row. A security that the cache lacks is
  // judged by an empty type instead of throwing.
  const [market, stkcode] = [textOf(row[PBDicts.FN_MARKET]), textOf(row[PBDicts.FN_STKCODE])];
  return isFundStkType(tradeCacheStore.stock(market, stkcode)?.stktype ?? '');
};

const infos = [
  { id: 'LofFundInfo', label: 'LOF基金信息', describe: lofFunds, ask: lofInfo },
  { id: 'FundInfo', label: 'ETF基金信息', describe: etfFunds, ask: etfInfo },
].map(({ id, label, describe, ask }): DayTab => {
  // Gives each row a key made of market, code and channel. An empty etfcode0 falls back to
  // stkcode: market 1, code 510300 and channel 2 give "1_510300_2". Missing parts become empty
  // strings between the underscores.
  const keyed = async () =>
    (await ask()).map((row) => ({
      ...row,
      kid: [row['market'], row['etfcode0'] || row['stkcode'], row['chaneltype']].join('_'),
    }));
  const list = () => describe({ source: queriedSource(keyed, systemClock), dict: nameIn });
  return {
    ...{ id, label },
    content: (toolbar) => <ListPanel page={tradePage(id, list)} toolbar={toolbar} />,
  };
});

/**
 * Lists that carry a warning are left out. The others get ids starting with "fund.", which keeps
 * them apart from the unfiltered lists they are copied from.
 */
const holdings = holdingLists
  .filter(({ warning }) => !warning)
  .map((list) => ({
    ...list,
    id: `fund.${list.id}`,
    // Wraps the original describe, so each description is made on demand and then narrowed by
    // isFund.
    describe: () => narrowed(list.describe(), `fund.${list.id}`, isFund),
  }));

/**
 * The caller chooses how to cancel and chase; stopping chases and making up instructions are the
 * same for both variants. Without pages, no page name is replaced.
 */
const dayOf = (cancel: ListAction, chase: ListAction, pages = {}) =>
  dayTabsOf('fund', isFund, { ...{ label: '指令', pages }, actions: [cancel, chase, stopChases, makeUpInstructions] });
const ofAccounts = dayOf(cancelAs('fundCancel'), chaseAs('fundAdditionOrder'));
const ofCards = dayOf(cancelAs('multiFundCancel'), chaseAs('multiFundStockAdditionOrder'), {
  instrStockQry: 'cardFund.instrStockQry',
});

/**
 * Both variants show these same tabs after their day tabs, in this order.
 */
const otherTabs: readonly DayTab[] = [
  {
    ...{ id: 'InstrHoldQry', label: '持仓' },
    content: (toolbar) => <HoldingTabs toolbar={toolbar} lists={holdings} />,
  },
  ...infos,
  monitorTab,
  messageTab('MsgQry'),
];

/** What the form would send, the day's records of funds, and what there is to know of them. */
export const FundLists = (props: FundListsProps) => <Lists {...props} day={ofAccounts} />;
export const CardFundLists = (props: FundListsProps) => <Lists {...props} day={ofCards} />;

interface FundListsProps {
  order: OrderModel | undefined;
  isShown: boolean;
}

function Lists({ order, isShown, day }: FundListsProps & { day: readonly DayTab[] }) {
  // Memoised so that a change of isShown alone keeps the same tab objects. Without an order the
  // preview tab stays in the row but has no content.
  const tabs = useMemo(() => {
    const content = (toolbar: Element | null) => order && <FundPreview {...{ order, toolbar }} />;
    return [{ id: 'FundInstrPreview', label: '指令预览', content }, ...day, ...otherTabs];
  }, [order, day]);
  return <DayTabs {...{ tabs, isShown }} />;
}

const FundPreview = observer(function FundPreview({ order, toolbar }: { order: OrderModel; toolbar: Element | null }) {
  // A basket that appears or goes changes kind and with it the id. That makes a new page with
  // other columns, and the key below mounts a new panel for it.
  const kind = hasBasket(order) ? 'etf' : 'fundInstr';
  const id = `InstrPreview_${order.business.type}_${kind}`;
  // it goes with its form
  const page = useMemo(() => newList(preview(order, kind), createCatalog({ tabIndex: id })), [order, kind, id]);
  // The page is made here, not by tradePage, so it has to be disposed here: when another one
  // replaces it and when the preview unmounts.
  useEffect(() => () => page.dispose(), [page]);
  return <ListPanel key={id} {...{ page, toolbar }} />;
});

/**
 * The name repeats the id that FundPreview puts together, so change both at once. Rows start
 * sorted by account name, ascending.
 */
function preview(order: OrderModel, kind: 'etf' | 'fundInstr'): ListDescription<SearchFilterKey> {
  return {
    ...{ name: `InstrPreview_${order.business.type}_${kind}`, source: previewSource(order), filters: [] },
    ...{ columns: columnsForShowType(kind), values: {}, cellClass: previewCellClass },
    sort: { sortKey: PBDicts.FN_FUNDNAME_PROJECTNAME, asc: true },
    ...{ empty: '填写委托并勾选账户后，在此预览', exportName: '指令预览' },
  };
}

/**
 * What previewRows needs from outside the order model. It is handed in, so the shared preview code
 * doesn't have to reach the page's cache itself.
 */
const host = {
  accountName(projectid: unknown) {
    return accountNameOf(tradeCacheStore.asset(projectid));
  },
  available: (projectid: unknown, market: string, stkcode: string) =>
    deliverable(tradeCacheStore.holding(projectid, market, stkcode)),
  quote: (market: string, stkcode: string) => tradeCacheStore.getStock(market, stkcode),
};

/** How often the prices of a basket's shares are looked at, while somebody sees them. */
const LOOK_EVERY = 3000;

function previewSource(order: OrderModel): ListSource {
  // A counter whose value means nothing: only its change matters.
  const looks = observable.box(0);
  const read = () => {
    // Reading the counter makes it a dependency of whoever tracks this read. Without it, new
    // quotes that aren't observed otherwise would leave old prices in the rows.
    void looks.get();
    return previewRows(order, host);
  };
  return followedSource(read, (target) => {
    // Collects the reaction and the timer, so that whoever gets the store can stop both at once.
    const watching = new DisposableStore();
    /** The shares of a basket have prices that nobody else follows. */
    const look = async () => {
      // The timer also ticks for orders without a basket; they return here without asking for
      // anything.
      if (!hasBasket(order)) return;
      // Keyed by market and code, so a share that stands in several rows, say for two accounts, is
      // asked for once.
      const shares = new Map(
        previewRows(order, host).map((row) => {
          const [market, stkcode] = [textOf(row[PBDicts.FN_MARKET]), textOf(row[PBDicts.FN_STKCODE])];
          return [`${market}:${stkcode}`, { market, stkcode }];
        }),
      );
      if (!shares.size) return;
      try {
        await tradeRequestService.queryQuote([...shares.values()]);
        // Clears the note of an earlier failure as soon as a query succeeds again.
        target.tell('');
      } catch {
        target.tell('成份股行情查询失败，价格可能不是最新');
      }
      // Runs after a failure too, so the rows are read again either way. The code after an await
      // is outside any action, hence runInAction.
      runInAction(() => looks.set(looks.get() + 1));
    };
    // Looks at once, and again when the number of rows changes, for example from 0 to 50 once a
    // basket is filled in, rather than waiting for the next tick.
    const first = reaction(
      () => order.stock && hasBasket(order) && previewRows(order, host).length,
      () => void look(),
      { fireImmediately: true },
    );
    watching.add(toDisposable(first));
    watching.add(systemClock.every(LOOK_EVERY, () => void look()));
    return watching;
  });
}
