/*
 * Builds the descriptions of the three lists of futures for the current day: instructions, orders
 * and matches. Each function hands its host and the same market test to a shared builder, then
 * spreads the result and lays the futures' own name, columns, filters and export name over it. The
 * column sets are made once when the module loads and don't depend on the host. A common block of
 * contract columns stands in all three, and one table of sort orders goes with it, so a change to
 * either reaches every list here.
 */
import {
  codeOrder,
  PBDicts as F,
  futuresOrderColumns,
  instrColumnsWithAlgo,
  instrKinds,
  isFtMarket,
  type ListDescription,
  matchColumnsPlain,
  orderKinds,
  sortableColumnsOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import { todayInstructions } from '../../lists/common/today-instructions';
import { type TodayMatchesHost, todayMatches } from '../../lists/common/today-matches';
import { hidden, type TodayListHost, todayOrders } from '../../lists/common/today-orders';

// The day's lists of futures: those of all orders, with what futures say otherwise.

type List = ListDescription<SearchFilterKey>;

/**
 * Goes by the row's market alone, which is read as text first. All three builders get this same
 * test.
 */
const isOfFutures = (row: TradeRow) => isFtMarket(textOf(row[F.FN_MARKET]));

/** Which contract, and on what side. */
const contract = [
  { title: F.FN_FUNDNAME_PROJECTNAME, minWidth: 150 },
  { title: F.FN_EX_CONTRACT_ID, width: 76 },
  { title: F.FN_EX_CONTRACT_NAME, width: 96 },
  { title: F.FN_EX_FT_BSFLAG, width: 68 },
  { title: F.FN_EX_TRADE_FLAG, width: 68 },
  { title: F.FN_HEDGEFLAG_S, width: 68 },
];
/**
 * Keys have to match titles in the contract columns above, or the entry applies to nothing. Both
 * contract columns are given the stock code and both side columns the flag of the side, so each
 * pair shares one sort key.
 */
const orders = {
  [F.FN_EX_CONTRACT_ID]: codeOrder(F.FN_STKCODE),
  [F.FN_EX_CONTRACT_NAME]: codeOrder(F.FN_STKCODE),
  ...{ [F.FN_EX_FT_BSFLAG]: codeOrder(F.FN_BSFLAG), [F.FN_EX_TRADE_FLAG]: codeOrder(F.FN_BSFLAG) },
  [F.FN_HEDGEFLAG_S]: codeOrder(F.FN_HEDGEFLAG),
};

const instrColumns = sortableColumnsOf(
  [instrColumnsWithAlgo, futuresOrderColumns],
  [
    { title: F.FN_DIRECTTIME_S, label: '下达时间', width: 78 },
    { title: F.FN_INSTRSNO_S, label: '指令编号', width: 84, sortMapping: F.FN_INSTRSNO },
    ...contract,
    { title: F.FN_INSTRPRICE, dataType: 'price', dataTypeParam: undefined },
    ...[F.FN_INSTRQTY, F.FN_MATCHQTY],
    { title: F.FN_MATCHQTY_INSTRQTY, minWidth: 110, isProgress: true },
    { title: F.FN_EX_INSTRSTATUS_S, width: 84 },
    { title: F.FN_OPER, label: '操作', width: 84, isDrawn: true },
    { title: F.FN_REMARK, minWidth: 80 },
    ...[F.FN_EX_PRICEMODE_S, F.FN_EX_PRICETYPE_S, F.FN_ORDERQTY, F.FN_AVG_MATCHPRIVE, F.FN_MATCHAMT].map(hidden),
    ...[F.FN_EX_TRADE_MARKET, F.FN_INVESTSTRATEGY, F.FN_CUSTID_S, F.FN_EX_FUNDACCT].map(hidden),
  ],
);

export function futuresInstructions(host: TodayListHost): List {
  const { values, adjust, cellClass } = instrKinds(host).futures;
  const list = todayInstructions(host, isOfFutures);
  // Spread order matters: what is named after the shared list replaces its entry. The operation
  // column gets an empty text as its value, since it is marked as drawn. Sort orders are merged
  // key by key, so those of the shared list stay unless futures have the same key.
  return {
    ...{ ...list, name: 'instr.query.FuturesInstrQry', columns: instrColumns, adjust, cellClass },
    values: { ...values, [F.FN_OPER]: () => '' },
    orders: { ...list.orders, ...orders },
    filters: ['ftFunds', 'exInstrStatus', 'instrNo', 'futures', 'allowCancelOrder'],
    exportName: '期货今日指令',
  };
}

const orderColumns = sortableColumnsOf(
  [futuresOrderColumns],
  [
    { title: F.FN_ORDERTIME_S, width: 92 },
    { title: F.FN_ORDERSNO, width: 84, dataType: undefined },
    ...contract,
    { title: F.FN_ORDERPRICE_S, dataType: 'price' },
    ...[F.FN_ORDERQTY, F.FN_MATCHQTY],
    { title: F.FN_MATCHQTY_ORDERQTY, minWidth: 110, isProgress: true },
    { title: F.FN_ORDERSTATUS_S, width: 84 },
    { title: F.FN_REMARK, minWidth: 130 },
    ...[F.FN_ORDERAMT, F.FN_MATCHAMT_S, F.FN_EX_TRADE_MARKET, F.FN_ORDERLOCALID].map(hidden),
    { title: F.FN_INSTRSNO, dataType: undefined, hide: true },
  ],
);

export function futuresOrders(host: TodayListHost): List {
  const list = todayOrders(host, isOfFutures);
  // The futures kind is spread after the shared list and wins over it, and the entries named here
  // win over both. Sort orders are merged from the shared list alone, so any that the kind had
  // would be replaced.
  return {
    ...{ ...list, ...orderKinds(host).futures, name: 'order.query.FuturesOrderQry', columns: orderColumns },
    orders: { ...list.orders, ...orders },
    filters: ['ftFunds', 'instrOrderStatus', 'instrNo', 'futures'],
    exportName: '期货今日委托',
  };
}

const matchColumns = sortableColumnsOf(
  [matchColumnsPlain, futuresOrderColumns],
  [
    { title: F.FN_MATCHTIME_S, width: 92 },
    { title: F.FN_MATCHSNO, width: 84, dataType: undefined },
    ...contract,
    ...[F.FN_MATCHPRICE_S, F.FN_MATCHQTY, F.FN_MATCHAMT_S],
    { title: F.FN_MATCHTYPE_S, width: 84 },
    { title: F.FN_INSTRSNO, width: 84, dataType: undefined },
    { title: F.FN_REMARK, minWidth: 130 },
    ...[F.FN_TRDDATE, F.FN_EX_TRADE_MARKET, F.FN_MATCHCODE].map(hidden),
  ],
);

export function futuresMatches(host: TodayMatchesHost): List {
  const list = todayMatches(host, isOfFutures);
  // Of the order kind only its adjust is taken; cell values and the rest stay those of the shared
  // match list.
  return {
    ...{ ...list, name: 'match.query.FuturesMatchQry', columns: matchColumns },
    // they say the same of their side as their orders
    adjust: orderKinds(host).futures.adjust,
    orders: { ...list.orders, ...orders },
    filters: ['ftFunds', 'instrMatchStatus', 'futures', 'instrNo'],
    exportName: '期货今日成交',
  };
}
