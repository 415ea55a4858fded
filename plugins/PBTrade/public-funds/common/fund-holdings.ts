/*
 * Describes the list of fund holdings and keeps it fresh by asking the firm again at an interval.
 * Each round takes the ids of the active accounts, builds the query from them, and gives the rows
 * that come back the field names that the shared columns, sums and totals read. A field renamed in
 * `fundHoldingOf` therefore has to be renamed in those places, too.
 */
import {
  accountOrders,
  accountValues,
  columnsOf,
  PBDicts as F,
  formatCharToASCII,
  holdCellClass,
  holdColumns,
  instrSource,
  type ListDescription,
  marketType,
  numberOf,
  PB_LBM,
  queriedSource,
  Refreshing,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import { activeIds, type FundOrderHost } from './fund-orders';

// What accounts hold over the counter. Nobody quotes it: the firm says what it is worth.

const WHOLE = '4';
/** Milliseconds. */
const EVERY = 5000;

/**
 * NaN becomes 0, so one unreadable figure can't spoil the sum of a whole list.
 */
const amountOf = (row: TradeRow, field: string) => numberOf(row[field]) || 0;

/**
 * Accounts are named in `accounts` alone, joined by commas as in "12,15"; `fundid` and `projectid`
 * stay null.
 */
export const fundHoldingQuery = (accounts: string): TradeRow => ({
  ...{ instrsource: formatCharToASCII(instrSource.ob), instrtype: formatCharToASCII(WHOLE), querytype: 1, accounts },
  ...{ fundid: null, projectid: null },
  conditions: {
    ...{ begin_date: 0, end_date: 0, current_page: 0, page_size: 0 },
    ...{ markets: marketType.CW, schemeid: -1, stat: -1 },
  },
});

/** With the names that lists of holdings have for it. */
export function fundHoldingOf(row: TradeRow): TradeRow {
  // The firm's own fields are kept, and the names set after them win. The key joins account, code
  // and security id: 12, 000123 and 7 give "12-000123-7".
  return {
    ...row,
    [F.FN_KID]: [F.FN_PROJECTID, F.FN_STKCODE, F.FN_SECUID].map((field) => textOf(row[field])).join('-'),
    ...{ [F.FN_STKHOLDQTY]: amountOf(row, 'holdqty'), [F.FN_T0STKAVL]: amountOf(row, 'calcavlqty') },
    ...{ [F.FN_COST_S]: amountOf(row, 'cost'), [F.FN_STKMKTVALUE_S]: amountOf(row, 'mktvalue') },
    [F.FN_COSTPRICE_S]: amountOf(row, F.FN_COSTPRICE),
  };
}

const shares = { dataType: 'money', dataTypeParam: 2 } as const;
const price = { dataType: 'price', dataTypeParam: 4 } as const;
const columns = columnsOf(
  [holdColumns],
  [
    { title: F.FN_FUNDNAME_PROJECTNAME, width: 190 },
    F.FN_STKCODE,
    { title: F.FN_STKNAME, width: 150 },
    { title: F.FN_STKHOLDQTY, label: '持有份额', ...shares },
    { title: F.FN_T0STKAVL, label: '可用份额', ...shares },
    { title: F.FN_COSTPRICE_S, ...price, sortMapping: undefined },
    { title: F.FN_LASTPRICE, label: '最新净值', ...price },
    ...[F.FN_COST_S, F.FN_STKMKTVALUE_S],
    { title: F.FN_TD_INCOME, label: '当日收益', dataType: 'money', sortable: true },
    { title: F.FN_EXT_INCOME_BALANCE, label: '累计收益', dataType: 'money', sortable: true },
  ],
);

/**
 * Picked from the host of the orders, so that one object can serve both lists.
 */
interface Host extends Pick<FundOrderHost, 'ask' | 'fundAccounts' | 'account' | 'accounts' | 'dict'> {
  /** Begins to give a holding back. */
  readonly open?: NonNullable<ListDescription['open']>;
}

export function fundHoldings(host: Host): ListDescription<SearchFilterKey> {
  const refreshing = new Refreshing({ clock: systemClock, every: EVERY, isAutomatic: true });
  const ask = async () => {
    // Read in each round, so an account that becomes active, or ceases to be, counts from the next
    // one on.
    const accounts = activeIds(host.fundAccounts());
    // the firm would take nobody for everybody
    const rows = accounts ? await host.ask(PB_LBM.DATAQUERY_DETAILINFO_OBOP_JJLCCC, fundHoldingQuery(accounts)) : [];
    return rows.map(fundHoldingOf);
  };
  return {
    ...{ name: 'hold.query.fundManage_trade', columns },
    source: refreshing.source(queriedSource(ask, systemClock)),
    values: accountValues(host),
    orders: accountOrders(host),
    // Total income is coloured by the rule for the day's income, through a made-up row: a total of
    // -20 looks like a day's loss of 20, even if the day itself brought 5.
    cellClass: (field, row) =>
      field === F.FN_EXT_INCOME_BALANCE
        ? holdCellClass(F.FN_TD_INCOME, { [F.FN_TD_INCOME]: row[field] })
        : holdCellClass(field, row),
    filters: ['stFundsOnWay', 'otcStock'],
    sort: { sortKey: F.FN_STKCODE, asc: true },
    sums: {
      ...{ cost: (row) => row[F.FN_COST_S], value: (row) => row[F.FN_STKMKTVALUE_S] },
      // Unlike cost and value, this comes as the firm sent it: `fundHoldingOf` doesn't touch it.
      income: (row) => row[F.FN_TD_INCOME],
    },
    totals: [
      { label: '成本', sum: 'cost', decimals: 2 },
      { label: '市值', sum: 'value', decimals: 2 },
      { label: '当日收益', sum: 'income', decimals: 2 },
    ],
    ...{ empty: '没有场外基金持仓', exportName: '场外基金持仓', ...(host.open && { open: host.open }) },
  };
}
