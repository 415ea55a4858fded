/*
 * Puts together the query tabs below the option order form. The tabs that depend on nothing from
 * the page are built once at module level: the day's lists, narrowed to rows with an option
 * direction, then holdings, limits, quota and messages. The price board is added inside the
 * component, because it needs the order form and must know whether it is seen. A click on a quote
 * goes back from the board into that form as the contract to order.
 */
import { accountBusiFlag, isStockOptionFlag, PBDicts, type TradeRow, textOf } from '@ob/trade';
import { observer } from 'mobx-react-lite';
import { useMemo } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { SearchFilterKey } from '../../lists/common/filters';
import type { OrderModel } from '../../order-entry/common/order-model';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { type HoldingList, refreshHoldings, valuedHoldings } from '../../query-panels/page/holding-lists';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { findRelatedAccount } from '../../rules/common/holdings';
import { type OptionHoldingsHost, optionHoldings, underlyingHoldings } from '../common/option-holdings';
import { contractOf, optionSeries } from './contracts';
import { optionHoldingActions, optionInstructionActions, underlyingActions } from './option-actions';
import { StockOptionLimitHoldPanel, StockOptionQuotaRisk } from './option-limits';
import { StockOptionTQuote, type TQuoteProps } from './t-quote';

// Below the order form for options: the board of their prices, what was ordered today, and what is held.

const isOfOptions = (row: TradeRow) => isStockOptionFlag(textOf(row[PBDicts.FN_BSFLAG]));

/**
 * Keys without an entry here stay as they are: `stock` becomes `stockOptionStock`, any other falls
 * through `??` in `change`.
 */
const ownFilters: Readonly<Partial<Record<SearchFilterKey, SearchFilterKey>>> = {
  ...{ stFunds: 'soFunds', stock: 'stockOptionStock' },
};

/** What tells contracts apart stands at the end of their codes and names, which small screens would cut off. */
const whole: Readonly<Record<string, { width: number; minWidth: number }>> = {
  [PBDicts.FN_STKCODE]: { width: 84, minWidth: 78 },
  [PBDicts.FN_STKNAME]: { width: 150, minWidth: 144 },
  // none of them is made up
  [PBDicts.FN_INSTRSNO_S]: { width: 84, minWidth: 76 },
};

/**
 * `change` looks widths up by a column's title. A column missing from `whole` spreads undefined,
 * which adds nothing, so it keeps its own width.
 */
const day = dayTabsOf('stockOption', isOfOptions, {
  actions: optionInstructionActions,
  pages: {
    ...{ instrStockQry: 'stockOption_instr', instrOrderQry: 'stockOption_order', InstrMatchQry: 'stockOption_match' },
  },
  change: (list) => ({
    ...list,
    columns: list.columns.map((column) => ({ ...column, ...whole[column.title] })),
    filters: list.filters.map((key) => ownFilters[key] ?? key),
  }),
});

/**
 * A holding counts when its security lies under one of the option series and its account is a
 * stock account for which a related account is found. The series are tried first, so other
 * securities end before any account is looked up.
 */
function isUnderlying(row: TradeRow): boolean {
  const [market, stkcode] = [textOf(row[PBDicts.FN_MARKET]), textOf(row[PBDicts.FN_STKCODE])];
  // Market and code must both match, since two exchanges may use the same code for different
  // securities.
  const isBelow = optionSeries().some(
    ({ underlying }) => underlying.market === market && underlying.stkcode === stkcode,
  );
  if (!isBelow) return false;
  // An account that isn't in the store gives undefined and so fails the comparison below.
  const account = tradeCacheStore.asset(row[PBDicts.FN_PROJECTID]);
  return (
    account?.busiflag === accountBusiFlag.stock && findRelatedAccount(tradeCacheStore, account.projectid) !== undefined
  );
}

/**
 * Both holding lists get the same lookups from here and differ in their actions.
 */
const holdingsHost = (actions: Parameters<typeof valuedHoldings>[0]): OptionHoldingsHost => ({
  ...valuedHoldings(actions),
  contract: (market, stkcode) => tradeCacheStore.getStockOption(market, stkcode),
  isUnderlying,
});

/**
 * `describe` is a function, so the host is built when a list is asked for and not while the module
 * loads.
 */
const holdings: readonly HoldingList[] = [
  {
    ...{ id: 'stockoption-stockoption-hold-grid', label: '期权持仓', refresh: refreshHoldings },
    describe: () => optionHoldings(holdingsHost(optionHoldingActions)),
  },
  {
    ...{ id: 'stockoption-stock-hold-grid', label: '标的持仓', refresh: refreshHoldings },
    describe: () => underlyingHoldings(holdingsHost(underlyingActions)),
  },
];

const lists: readonly DayTab[] = [
  ...day,
  {
    ...{ id: '4', label: '期权持仓' },
    content: (toolbar) => <HoldingTabs toolbar={toolbar} lists={holdings} />,
  },
  {
    ...{ id: '5', label: '持仓限仓' },
    content: (toolbar) => <StockOptionLimitHoldPanel toolbar={toolbar} />,
  },
  {
    ...{ id: '6', label: '额度及风险度' },
    content: (toolbar) => <StockOptionQuotaRisk toolbar={toolbar} />,
  },
  messageTab('7'),
];

/**
 * The board's tab closes over `order` and `isShown`, so the memo has to name both; the tabs from
 * `lists` keep their identity through such a change.
 */
export function StockOptionQueryTabs({ order, isShown }: { order: OrderModel | undefined; isShown: boolean }) {
  const tabs = useMemo(
    (): readonly DayTab[] => [
      {
        ...{ id: '0', label: 'T型报价', isOpen: true },
        // Without a toolbar element the board counts as unseen, which ends its quote
        // subscriptions.
        content: (toolbar) => <Board {...{ order, toolbar }} isSeen={isShown && toolbar !== null} />,
      },
      ...lists,
    ],
    [order, isShown],
  );
  return <DayTabs tabs={tabs} isShown={isShown} />;
}

/**
 * An observer of its own, because it reads `order.stock` while rendering: a new contract in the
 * form moves the mark on the board without a new list of tabs.
 */
const Board = observer(function Board(props: Omit<TQuoteProps, 'onSelect'> & { order: OrderModel | undefined }) {
  const { order, ...board } = props;
  // Does nothing when the quote gives no contract or there is no form yet. Otherwise the cursor
  // goes on to the quantity.
  const choose = (quote: TradeRow) => {
    const contract = contractOf(quote);
    if (!contract || !order) return;
    order.form.set({ stock: contract });
    order.form.focus('num');
  };
  return <StockOptionTQuote {...board} chosen={order?.stock?.stkcode} onSelect={choose} />;
});
