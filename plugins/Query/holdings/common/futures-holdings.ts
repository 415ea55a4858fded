/*
 * Describes two lists of futures held, one of total holdings and one by scheme. `futuresHoldings`
 * builds what they share: the query, value getters, cell classes and totals. Its flag picks the
 * function, the view and how rows are prepared. Each exported list then adds its name, columns and
 * texts, and the scheme list adds grouping as well.
 */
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
} from '@ob/trade';
import {
  askHoldings,
  dayColumn,
  groupedBy,
  type HoldingHost,
  HoldingView,
  heldRow,
  holdingQuery,
  marketsField,
  schemeName,
  summed,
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

/**
 * One flag sets both `funcid` and `view` and is passed on to `heldRow`, so that the three agree.
 */
function futuresHoldings(host: HoldingHost, isOfSchemes: boolean) {
  const funcid = isOfSchemes ? PB_LBM.DATAQUERY_DETAILINFO_OBOP_QHCC_ZHC : PB_LBM.DATAQUERY_DETAILINFO_OBOP_QHCC_ZC;
  const view = isOfSchemes ? HoldingView.schemes : HoldingView.total;
  // Later spreads win, so the getters written out here replace any of the same name from the two
  // shared sets. `summed` gets this same object.
  const values = {
    ...accountValues(host),
    ...futuresHoldValues,
    [F.FN_SCHEMENAME]: schemeName,
    [F.FN_DAYRISE]: (row: TradeRow) => formatPercent(row[F.FN_DAYRISE], 2),
    // The column has one field as its title and takes its value from another.
    [F.FN_EX_MATCHPROFIT]: (row: TradeRow) => row[F.FN_FT_CLOSEPROFIT_D],
    [F.FN_MARKET_S]: (row: TradeRow) => captionText(Dict.MarketCn, row[F.FN_MARKET]),
  };
  return {
    ...holdingQuery(host, [marketsField(isFtMarket), 'input_stock'], async (asked, accounts) => {
      const rows = await askHoldings(host, funcid, view, asked, accounts);
      return { rows: rows.map((row) => heldRow(row, isOfSchemes)) };
    }),
    values,
    cellClass: futuresHoldClass,
    filters: [],
    sort: [],
    ...summed(values, { 占用保证金: F.FN_PREMARGIN, 浮动盈亏: F.FN_FLOATPROFIT_D, 平仓盈亏: F.FN_EX_MATCHPROFIT }),
  } satisfies Partial<ListDescription<SharedFilterKey>>;
}

/**
 * `account` is declared below, which works because it is read when the function is called, after
 * the module has loaded.
 */
export const futuresTotal = (host: HoldingHost): ListDescription<SharedFilterKey> => ({
  ...futuresHoldings(host, false),
  name: 'query.hold.futures.total',
  columns: unsorted(columnsOf([futuresHoldColumns, holdColumns], [dayColumn, account, ...contract])),
  ...{ empty: '没有期货持仓', exportName: '期货持仓总仓' },
});

const account = { title: F.FN_FUNDNAME_PROJECTNAME, width: 180 };

/**
 * Grouping is spread after the shared part, so its settings win where both have the same key. The
 * scheme's name leads the columns.
 */
export const futuresSchemes = (host: HoldingHost): ListDescription<SharedFilterKey> => ({
  ...futuresHoldings(host, true),
  ...groupedBy(F.FN_SCHEMEID),
  name: 'query.hold.futures.schemes',
  columns: unsorted(columnsOf([futuresHoldColumns, holdColumns], [F.FN_SCHEMENAME, dayColumn, account, ...contract])),
  ...{ empty: '没有组合持仓', exportName: '期货持仓组合仓' },
});
