import {
  accountOrders,
  adjustRepayment,
  agreedRates,
  codeOrders,
  PBDicts as F,
  getInstrKeyID,
  instrCellClass,
  instrColumnsWithAlgo,
  instrGroupSums,
  instrGroupValues,
  instrValues,
  isPartOfBasket,
  type ListDescription,
  nameOrder,
  notOrdered,
  numberOf,
  progressOf,
  sortableColumnsOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from './filters';
import { takesPart } from './own-records';
import { boughtAndSold, hidden, isOfOthers, moneyBySide, type TodayListHost } from './today-orders';

const columns = sortableColumnsOf(
  [instrColumnsWithAlgo],
  [
    { title: F.FN_DIRECTTIME_S, label: '下达时间', width: 78 },
    // what was made up says so behind its number
    { title: F.FN_INSTRSNO_S, label: '指令编号', width: 102, minWidth: 98, sortMapping: F.FN_INSTRSNO },
    { title: F.FN_FUNDNAME_PROJECTNAME, width: 190, minWidth: 172 },
    { title: F.FN_STKCODE, width: 84, minWidth: 78 },
    { title: F.FN_STKNAME, width: 98, minWidth: 94 },
    { title: F.FN_BSFLAG_S, width: 102 },
    { title: F.FN_INSTRPRICE, dataType: 'price', dataTypeParam: undefined, minWidth: 80 },
    ...[F.FN_INSTRQTY, F.FN_MATCHQTY].map((title) => ({ title, minWidth: 80 })),
    { title: F.FN_MATCHQTY_INSTRQTY, width: 130, minWidth: 110, isProgress: true },
    { title: F.FN_EX_INSTRSTATUS_S, width: 84 },
    { title: F.FN_OPER, label: '操作', width: 128, minWidth: 108, isDrawn: true },
    { title: F.FN_REMARK, width: 96, minWidth: 64 },
    ...[F.FN_EX_SOURCE, F.FN_EX_PRICEMODE_S, F.FN_EX_PRICETYPE_S, F.FN_INSTRAMT, F.FN_ORDERQTY].map(hidden),
    { title: F.FN_EX_NO_EXEC_COUNT_S, label: '未委托数量', dataType: 'number', hide: true },
    ...[F.FN_AVG_MATCHPRIVE, F.FN_MATCHAMT, F.FN_EX_TRADE_MARKET, F.FN_EX_ALGOSTATUS_S, F.FN_EX_FLOWTYPE_S].map(hidden),
    ...[F.FN_EX_CURRENT_INSTROPERTYPE_S, F.FN_EX_FLOWPOINT_S, F.FN_EX_CURRENT_PROCESSOR].map(hidden),
    ...[F.FN_INVESTSTRATEGY, F.FN_CUSTID_S, F.FN_EX_FUNDACCT].map(hidden),
  ],
);

/** The instructions of today that the user placed or has to do with. Baskets stand as one row over theirs. */
export function todayInstructions(host: TodayListHost, isMeant = isOfOthers): ListDescription<SearchFilterKey> {
  const uid = textOf(host.uid());
  const isOwn = takesPart(uid);
  return {
    name: 'instr.query.instrStockQry',
    source: host.source,
    accepts: (row) => (textOf(row[F.FN_DIRECTOPERID]) === uid || isOwn(row)) && isMeant(row),
    columns,
    values: { ...instrValues(host), [F.FN_OPER]: () => '' },
    orders: {
      ...accountOrders(host),
      ...codeOrders(F.FN_BSFLAG, F.FN_STKCODE, F.FN_MARKET, F.FN_EX_INSTRSTATUS, F.FN_PRICEMODE),
      [F.FN_STKNAME]: nameOrder(F.FN_STKNAME),
      [F.FN_MATCHQTY_INSTRQTY]: (row) => progressOf(row[F.FN_MATCHQTY], row[F.FN_INSTRQTY]),
      [F.FN_EX_NO_EXEC_COUNT_S]: notOrdered,
    },
    // what is bought for an amount has no quantity yet
    adjust: (row) => ({
      ...(!numberOf(row[F.FN_INSTRQTY]) && { [F.FN_INSTRQTY]: '' }),
      ...{ ...adjustRepayment(row), ...agreedRates(row) },
    }),
    cellClass: instrCellClass,
    filters: ['stFunds', 'exInstrStatus', 'instrNo', 'stock', 'instrStSource', 'allowCancelOrder'],
    sort: [F.FN_DIRECTTIME_S, F.FN_INSTRSNO_S].map((sortKey) => ({ sortKey, asc: false })),
    group: (row) => ({ group: isPartOfBasket(row), id: getInstrKeyID(row) }),
    groupValues: instrGroupValues(host),
    sums: {
      ...Object.fromEntries(instrGroupSums.map((field) => [field, (row: TradeRow) => row[field]])),
      ...moneyBySide(host, F.FN_INSTRAMT),
    },
    totals: boughtAndSold,
    actions: host.actions,
    empty: '今天还没有指令',
    exportName: '今日指令',
  };
}
