import {
  accountOrders,
  agreedRates,
  businessProps,
  cardOrder,
  codeOrders,
  PBDicts as F,
  isFtMarket,
  isUnrated,
  type ListAction,
  type ListDescription,
  type ListSource,
  type ListTotal,
  nameOrder,
  type OrderKindHost,
  opTypeConst,
  orderColumnsWithCancel,
  orderColumnsWithClearing,
  orderKinds,
  orderProgress,
  orderStateCounts,
  orderStateSums,
  type RowHost,
  sortableColumnsOf,
  type TradeRow,
  textOf,
  yuanOf,
} from '@ob/trade';
import type { SearchFilterKey } from './filters';
import { takesPart } from './own-records';

export interface TodayListHost extends OrderKindHost {
  uid(): unknown;
  source: ListSource;
  actions: readonly ListAction[];
  /** The firm sends no single orders then. */
  isSpeedMode?: boolean;
}

export const ELSEWHERE = '极速模式不支持展示流水，请使用【流水导出】功能或【查询-交易流水】查看流水。';

const columns = sortableColumnsOf(
  [orderColumnsWithCancel, orderColumnsWithClearing],
  [
    { title: F.FN_ORDERTIME_S, width: 98 },
    { title: F.FN_ORDERSNO, width: 84, dataType: undefined },
    { title: F.FN_FUNDNAME_PROJECTNAME, width: 190, minWidth: 172 },
    { title: F.FN_STKCODE, width: 76 },
    { title: F.FN_STKNAME, width: 96 },
    { title: F.FN_BSFLAG_S, width: 102 },
    { title: F.FN_ORDERPRICE_S, dataType: 'price', dataTypeParam: undefined },
    ...[F.FN_ORDERQTY, F.FN_MATCHQTY],
    { title: F.FN_MATCHQTY_ORDERQTY, minWidth: 130, isProgress: true },
    { title: F.FN_ORDERSTATUS_S, width: 84 },
    { title: F.FN_REMARK, minWidth: 130 },
    ...[F.FN_ORDERAMT, F.FN_AVG_MATCHPRIVE, F.FN_MATCHAMT_S, F.FN_CANCELQTY, F.FN_EX_TRADE_MARKET].map(hidden),
    ...[F.FN_ORDERLOCALID, F.FN_INSTRSNO].map((title) => ({ title, dataType: undefined, hide: true })),
    ...[F.FN_COUNTER_ORDER_TIME_S, F.FN_SECUID, F.FN_CUSTID_S, F.FN_EX_FUNDACCT].map(hidden),
  ],
);

/** It is there for who chooses it in the column settings. */
export function hidden(title: string) {
  return { title, hide: true };
}

export const boughtAndSold: readonly ListTotal[] = [
  { label: '买入', sum: 'buyMoney', awaited: 'unrated', decimals: 2, colour: 'up' },
  { label: '卖出', sum: 'saleMoney', awaited: 'unrated', decimals: 2, colour: 'down' },
];

/** What both sides come to in yuan, by the field of a row's amount, and how many rows aren't in it: their rate is missing. */
export function moneyBySide(host: Pick<RowHost, 'yuanFor'>, field: string) {
  const yuan = yuanOf(host, field);
  const of = (side: string) => (row: TradeRow) =>
    businessProps[textOf(row[F.FN_BSFLAG])]?.opType === side ? yuan(row) : 0;
  return { buyMoney: of(opTypeConst.Buy), saleMoney: of(opTypeConst.Sale), unrated: isUnrated(host, field) };
}

/** Futures have lists of their own. */
export const isOfOthers = (row: TradeRow) => !isFtMarket(textOf(row[F.FN_MARKET]));

/** The user's orders of today. */
export function todayOrders(host: TodayListHost, isMeant = isOfOthers): ListDescription<SearchFilterKey> {
  const isOwn = takesPart(host.uid());
  const { stock } = orderKinds(host);
  return {
    name: 'order.query.InstrOrderQry',
    source: host.source,
    // the order that takes another one back is no order of its own
    accepts: (row) => isOwn(row) && isMeant(row) && textOf(row[F.FN_CACELFLAG]) !== 'T',
    columns,
    ...stock,
    adjust: (row) => ({ ...stock.adjust?.(row), ...agreedRates(row) }),
    orders: {
      ...accountOrders(host),
      ...codeOrders(F.FN_BSFLAG, F.FN_STKCODE, F.FN_MARKET, F.FN_ORDERSTATUS),
      ...{ [F.FN_STKNAME]: nameOrder(F.FN_STKNAME), [F.FN_SECUID]: cardOrder },
      [F.FN_MATCHQTY_ORDERQTY]: orderProgress,
    },
    filters: ['stFunds', 'instrOrderStatus', 'instrNo', 'stock'],
    sort: [F.FN_ORDERTIME_S, F.FN_ORDERSNO].map((sortKey) => ({ sortKey, asc: false })),
    sums: {
      ...orderStateSums,
      ...moneyBySide(host, F.FN_ORDERAMT),
    },
    counts: orderStateCounts,
    totals: boughtAndSold,
    actions: host.actions,
    empty: host.isSpeedMode ? ELSEWHERE : '今天还没有委托',
    exportName: '今日委托',
  };
}
