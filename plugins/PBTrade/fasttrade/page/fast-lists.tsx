/*
 * Shows the records of the desk's account in three tabs, for open orders, holdings and today's
 * orders, with the day's matches below them. For orders and matches, records run from the trade
 * cache through a paced live source into list pages, which are built once per mount and disposed
 * with it. The pages read the account through a function, so they outlive a change of account and
 * are merely reloaded. Apart from the lists, worthOf adds up an account's holdings by the same
 * rules as the holdings list.
 */
import {
  type ListDescription,
  type LiveRecords,
  liveSource,
  numberOf,
  PBDicts,
  SYNC_ACCT_DATAFILTER,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { Button, ListPanel, ListTabs, newList, VGROUP, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, useEffect, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { narrowed } from '../../lists/common/narrowed';
import { createCatalog } from '../../lists/page/filter-host';
import { cacheRecords, listHost, matchesHost } from '../../lists/page/list-host';
import { SyncButton } from '../../lists/page/sync-button';
import { holdingLists, holdingWorths } from '../../query-panels/page/holding-lists';
import { accountMatches, accountOrders, type FastListHost, openOrders, withoutAccount } from '../common/fast-lists';
import { matchedOrders } from '../common/matched-orders';
import { paced } from '../common/paced';
import type { FastCancel } from './fast-cancel';
import type { FastDesk } from './fast-host';
import { canCancel } from './open-orders';
import './fast-trade.css';

const { CalcOrderChange, MatchChange, NoticeChange } = storeEvent;
/**
 * Shared by the order lists and by matchedOf, so both start from the same records and the same
 * event.
 */
const orders = cacheRecords(() => tradeCacheStore.getOrder(), CalcOrderChange);
export type FastTab = 'instr' | 'fund' | 'order';

export interface FastListsProps {
  desk: FastDesk;
  cancels: FastCancel;
  tab: FastTab;
  onTab(tab: FastTab): void;
}

/** What the chosen account has ordered, what came of it, and what it holds. */
export const FastLists = observer(function FastLists({ desk, cancels, tab, onTab }: FastListsProps) {
  const { account, settings } = desk;
  const of = textOf(account?.projectid);
  // Built once per mount for the desk given at that time; another desk needs a new mount.
  const [pages] = useState(() => pagesOf(desk));
  // Does nothing on mount. The inner function is the cleanup, which disposes the pages when the
  // component goes.
  useEffect(
    () => () => {
      for (const page of Object.values(pages)) page.dispose();
    },
    [pages],
  );
  const { keys } = settings;
  // A key 'f2' is shown as 'F2' behind the text; without a key the text stands alone.
  const captionOf = (text: string, key = '') => `${text} ${key.toUpperCase()}`;
  // Becomes part of `of` for the matches, so switching it reloads that list just as another
  // account would. The list itself reads the setting through its host.
  const showsRefused = settings.isOn('show_scrap_order');
  return (
    <VGROUP id={`${desk.screen.id}Lists`}>
      <ListTabs
        label="账户记录"
        value={tab}
        onChange={(id) => onTab(id as FastTab)}
        tabs={[
          {
            ...{ id: 'instr', label: captionOf('可撤单', keys.esc) },
            content: (toolbar) => (
              <div className="open-orders">
                <AccountList
                  of={of}
                  page={pages.open}
                  toolbar={toolbar}
                  ticks={cancels.ticks}
                  tools={
                    <>
                      <Button size="s" title="锁定的委托不会被撤单" onClick={() => cancels.toggleLocks()}>
                        {captionOf('锁定', keys.lock)}
                      </Button>
                      <Button size="s" onClick={() => void cancels.cancel('all')}>
                        {captionOf('全撤', keys.allCancle)}
                      </Button>
                      <Button size="s" onClick={() => void cancels.cancel('one')}>
                        {captionOf('撤单', keys.cancle)}
                      </Button>
                      <SyncButton />
                    </>
                  }
                />
              </div>
            ),
          },
          {
            ...{ id: 'fund', label: captionOf('资金股份', keys.fund) },
            content: (toolbar) => (
              <AccountList
                of={of}
                page={pages.holdings}
                toolbar={toolbar}
                tools={<SyncButton datafilter={SYNC_ACCT_DATAFILTER.FILTER_STOCKHOLD} />}
              />
            ),
          },
          {
            ...{ id: 'order', label: captionOf('今日委托', keys.order) },
            content: (toolbar) => <AccountList of={of} page={pages.orders} toolbar={toolbar} tools={<SyncButton />} />,
          },
        ]}
      />
      <View>
        <AccountList of={`${of}${showsRefused}`} page={pages.matches} tools={<b className="fast-title">今日成交</b>} />
      </View>
    </VGROUP>
  );
});

/** What became of the orders of one account. */
const matchedOf = (projectid: () => unknown) =>
  matchedOrders({
    // The account is asked for at each call, so the same records serve whichever account is chosen
    // at that moment.
    belongs: (order) => textOf(order[PBDicts.FN_PROJECTID]) === textOf(projectid()),
    orders,
    matches: cacheRecords(() => tradeCacheStore.getMatch(), MatchChange),
    notices: {
      all: () => tradeCacheStore.getNotice().values(),
      onChange: (listener) => tradeCacheStore.on<readonly TradeRow[]>(NoticeChange, listener),
    },
    order: (kid) => tradeCacheStore.getOrder(kid),
    // Until the cache knows the stock, its code stands in for the name.
    nameOf: (market, stkcode) => tradeCacheStore.stock(market, stkcode)?.name ?? stkcode,
    // True once at least one instruction under this number has a match in the cache. An empty
    // number is answered with false, without a lookup.
    isTold: (instrsno) =>
      Boolean(instrsno) &&
      tradeCacheStore
        .instrsOf(instrsno)
        .some((instr) => tradeCacheStore.getMatchByInstrkid(instr[PBDicts.FN_KID]).length > 0),
    matchesOf: (instrkid) => tradeCacheStore.getMatchByInstrkid(instrkid),
  });

/** The lists of one desk. They follow its account. */
function pagesOf(desk: FastDesk) {
  const { screen, settings } = desk;
  // A function instead of a value: the pages are built once, and a fixed id would tie them to the
  // account chosen at that time.
  const own = { id: screen.id, projectid: () => desk.account?.projectid };
  // Each call makes a source of its own. The interval is passed as a function too, so the pace can
  // follow the setting without new pages.
  const sourceOf = (records: LiveRecords) =>
    liveSource(paced(records, () => settings.number('renderInterval'), systemClock));
  const host: FastListHost = { ...listHost(sourceOf(orders), []), ...own, canCancel };
  const showsRefused = () => settings.isOn('show_scrap_order');
  const pageOf = (list: ListDescription) => newList(list, createCatalog({ tabIndex: list.name }));
  return {
    open: pageOf(openOrders(host)),
    orders: pageOf(accountOrders(host)),
    holdings: pageOf(accountHoldings(own)),
    matches: pageOf(accountMatches({ ...matchesHost(sourceOf(matchedOf(own.projectid))), ...own, showsRefused })),
  };
}

export function accountHoldings({ id, projectid }: Pick<FastListHost, 'id' | 'projectid'>): ListDescription {
  // Takes `open` and `group` out of the full holdings list, so that neither reaches the narrowed
  // one. The list needs holdingLists to have a first entry.
  const { open: _open, group: _group, ...all } = holdingLists[0]!.describe();
  // Keeps the rows of the current account and drops the account columns, which would repeat one
  // value down the whole list.
  return {
    ...narrowed(all, `${id}Hold`, (row) => textOf(row[PBDicts.FN_PROJECTID]) === textOf(projectid())),
    columns: withoutAccount(all.columns),
    ...{ filters: [], actions: [], empty: '没有持仓' },
  };
}

/**
 * Described once on loading; worthOf borrows its row filter and its sum, so that the total agrees
 * with that list.
 */
const held = holdingLists[0]!.describe();

/** What the holdings of an account are worth together, and what they have won. Nothing while prices may still come. */
export function worthOf(projectid: unknown): { value: number; profit: number } | undefined {
  // An account without holdings gives 0 and 0, which differs from undefined, the sign that a price
  // is still awaited.
  let [value, profit] = [0, 0];
  for (const row of tradeCacheStore.holdingsIn(projectid)) {
    // Comes before the price is looked at, so a row that the list leaves out can't hold back the
    // total.
    if (!held.accepts!(row)) continue;
    const worth = holdingWorths.of(row);
    // One awaited row withholds the whole result: with 1000 known and a second row awaited, the
    // answer is undefined and not 1000.
    if (worth.isAwaited) return undefined;
    // as the list adds it up: what stands for bonds in pledge isn't counted beside them
    value += numberOf(held.sums!['value']!(row));
    // The profit comes from holdingWorths, while the value comes from the list's own sum; the two
    // needn't treat a row alike.
    profit += worth.profit;
  }
  return { value, profit };
}

/** `of`: what its rows depend on besides their records. */
export function AccountList({ of, ...list }: ComponentProps<typeof ListPanel> & { of: string }) {
  // `of` is split off above and serves just the reload below, while `page` stays in `list` because
  // ListPanel needs it as well.
  const { page } = list;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another account has other rows
  useEffect(() => page.reload(), [page, of]);
  return <ListPanel {...list} />;
}
