import {
  accountValues,
  captionText,
  columnsOf,
  Dict,
  PBDicts as F,
  formatPercent,
  futuresHoldClass,
  futuresHoldColumns,
  futuresHoldValues,
  holdColumns,
  isFtMarket,
  type ListDescription,
  PB_LBM,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import {
  askHoldings,
  dayColumn,
  type HoldingHost,
  HoldingView,
  heldRow,
  holdingQuery,
  marketsField,
  schemeName,
  sharedValues,
  unsorted,
} from './holding-query';

// Futures that accounts hold, bought and sold.

const contract = [
  ...[F.FN_EX_CONTRACT_ID, F.FN_EX_CONTRACT_NAME, F.FN_DIRECTION_S, F.FN_STKHOLDQTY, F.FN_T0STKAVL],
  ...[F.FN_COSTPRICE_S, F.FN_LASTPRICE, { title: F.FN_DAYRISE, label: '涨跌幅' }, F.FN_PREMARGIN, F.FN_STKMKTVALUE_S],
  { title: F.FN_FLOATPROFIT_D, label: '浮动盈亏', dataType: 'money' },
  { title: F.FN_EX_MATCHPROFIT, label: '平仓盈亏', dataType: 'money' },
  ...[F.FN_HEDGEFLAG_S, { title: F.FN_MARKET_S, label: '交易市场' }, F.FN_CUSTID_S, F.FN_EX_FUNDACCT],
] as const;

function futuresHoldings(host: HoldingHost, isOfSchemes: boolean) {
  const funcid = isOfSchemes ? PB_LBM.DATAQUERY_DETAILINFO_OBOP_QHCC_ZHC : PB_LBM.DATAQUERY_DETAILINFO_OBOP_QHCC_ZC;
  const view = isOfSchemes ? HoldingView.schemes : HoldingView.total;
  return {
    ...holdingQuery(host, [marketsField(isFtMarket), 'input_stock'], async (values, accounts) => {
      const rows = await askHoldings(host, funcid, view, values, accounts);
      return { rows: rows.map((row) => heldRow(row, isOfSchemes)) };
    }),
    values: {
      ...accountValues(host),
      ...futuresHoldValues,
      [F.FN_SCHEMENAME]: schemeName,
      [F.FN_DAYRISE]: (row: TradeRow) => formatPercent(row[F.FN_DAYRISE], 2),
      [F.FN_EX_MATCHPROFIT]: (row: TradeRow) => row[F.FN_FT_CLOSEPROFIT_D],
      [F.FN_MARKET_S]: (row: TradeRow) => captionText(Dict.MarketCn, row[F.FN_MARKET]),
    },
    cellClass: futuresHoldClass,
    filters: [],
    sort: [],
    sums: {
      margin: (row) => row[F.FN_FTMARGIN],
      profit: (row) => row[F.FN_FLOATPROFIT_D],
      closed: (row) => row[F.FN_FT_CLOSEPROFIT_D],
    },
    totals: [
      { label: '占用保证金', sum: 'margin', decimals: 2 },
      { label: '浮动盈亏', sum: 'profit', decimals: 2 },
      { label: '平仓盈亏', sum: 'closed', decimals: 2 },
    ],
  } satisfies Partial<ListDescription<SharedFilterKey>>;
}

export const futuresTotal = (host: HoldingHost): ListDescription<SharedFilterKey> => ({
  ...futuresHoldings(host, false),
  name: 'query.hold.futures.total',
  columns: unsorted(columnsOf([futuresHoldColumns, holdColumns], [dayColumn, account, ...contract])),
  ...{ empty: '没有期货持仓', exportName: '期货持仓总仓' },
});

const account = { title: F.FN_FUNDNAME_PROJECTNAME, width: 180 };

export function futuresSchemes(host: HoldingHost): ListDescription<SharedFilterKey> {
  const base = futuresHoldings(host, true);
  const { [F.FN_FUNDNAME_PROJECTNAME]: name } = base.values;
  return {
    ...base,
    name: 'query.hold.futures.schemes',
    columns: unsorted(columnsOf([futuresHoldColumns, holdColumns], [F.FN_SCHEMENAME, dayColumn, account, ...contract])),
    group: (row) => ({ group: true, id: textOf(row[F.FN_SCHEMEID]) }),
    groupValues: (members, { margin, profit, closed }) => ({
      ...sharedValues(members, { [F.FN_SCHEMENAME]: schemeName, [F.FN_FUNDNAME_PROJECTNAME]: name }),
      ...{ [F.FN_PREMARGIN]: margin, [F.FN_FLOATPROFIT_D]: profit, [F.FN_EX_MATCHPROFIT]: closed },
    }),
    ...{ empty: '没有组合持仓', exportName: '期货持仓组合仓' },
  };
}
