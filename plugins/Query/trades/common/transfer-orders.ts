import {
  bsFlagConst,
  columnsOf,
  DetailQueryType,
  PBDicts as F,
  type ListDescription,
  numberOf,
  order_status_const,
  orderCellClass,
  orderColumnsWithCancel,
  orderValues,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { FundTradeHost } from './fund-trades';
import { detailQuery } from './trade-details';

// Transfers between banks and accounts as they were ordered, those too that no money has followed.

const ways: Readonly<Record<string, readonly [text: string, colour: string]>> = {
  [bsFlagConst.YZZR]: ['银证转入', 'red'],
  [bsFlagConst.YZZC]: ['银证转出', 'green'],
};
const { wasteOrder, completeRevoke } = order_status_const;
/** What was refused or taken back has moved no money. */
const isMoved = (row: TradeRow) => ![wasteOrder, completeRevoke].includes(textOf(row[F.FN_ORDERSTATUS]) as never);
const amountOf = (way: string) => (row: TradeRow) =>
  textOf(row[F.FN_BSFLAG]) === way && isMoved(row) ? numberOf(row[F.FN_ORDERAMT]) || 0 : 0;
const wayOf = (row: TradeRow) => ways[textOf(row[F.FN_BSFLAG])];

const columns = columnsOf(
  [orderColumnsWithCancel],
  [
    ...[F.FN_ORDERDATE, F.FN_ORDERTIME_S, { title: F.FN_FUNDNAME_PROJECTNAME, width: 180 }],
    ...[{ title: F.FN_BSFLAG_S, label: '业务类型' }, F.FN_ORDERAMT, F.FN_ORDERSTATUS_S, F.FN_REMARK, F.FN_CUSTID_S],
    ...[F.FN_EX_FUNDACCT, { title: F.FN_ORDERSNO, dataType: undefined }],
  ],
);

export const transferOrders = (host: Omit<FundTradeHost, 'fundName'>): ListDescription<SharedFilterKey> => ({
  name: 'detailInfo_order_Grid_transferBank_name',
  ...detailQuery(host, 'order', DetailQueryType.bankTransfer),
  columns,
  values: {
    ...orderValues(host),
    // with milliseconds, and without the zero before nine o'clock
    [F.FN_ORDERTIME_S]: (row) => textOf(row[F.FN_ORDERTIME]).padStart(9, '0'),
    [F.FN_BSFLAG_S]: (row) => wayOf(row)?.[0] ?? textOf(row[F.FN_BSFLAG]),
  },
  cellClass: (field, row) =>
    field === F.FN_BSFLAG_S ? `${wayOf(row)?.[1] ?? 'white'} text-left` : orderCellClass(field, row),
  // what goes in and what goes out have no sum
  sums: { in: amountOf(bsFlagConst.YZZR), out: amountOf(bsFlagConst.YZZC) },
  totals: [
    { label: '转入金额', sum: 'in', decimals: 2 },
    { label: '转出金额', sum: 'out', decimals: 2 },
  ],
  ...{ filters: [], sort: [], title: '银证转账委托', exportName: '银证转账委托', empty: '没有委托' },
});
