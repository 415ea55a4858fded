/*
 * Describes the list of options held and written, with its form, columns, cell values, colours and
 * sums. A submitted form first has the options loaded, then asks through askHoldings, and
 * optionRow gives the answered fields the names that columns and sums read. The cells and the sums
 * share one set of value functions. Rows are grouped by account, and the sum of 净市值 is replaced at
 * the end to take the side of each holding into account.
 */
import {
  accountValues,
  columnsOf,
  PBDicts as F,
  formatPercent,
  holdCellClass,
  type ListDescription,
  marketType,
  PB_LBM,
  type SharedFilterKey,
  StockOptionHoldDirection,
  stockOptionHoldClass,
  stockOptionHoldColumns,
  stockOptionHoldValues,
  type TradeRow,
  textOf,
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
  summed,
  unsorted,
} from './holding-query';

// Options that accounts hold, and those that they have written.

const exchanges = new Set<string>([marketType.sh, marketType.sz]);

const columns = unsorted(
  columnsOf(
    [stockOptionHoldColumns],
    [
      dayColumn,
      ...[F.FN_FUNDNAME_PROJECTNAME, F.FN_STKCODE, F.FN_STKNAME, F.FN_QQ_DIRECTION, F.FN_QQ_HOLD_DIRECTION_S],
      ...[F.FN_STKHOLDQTY, F.FN_T0STKAVL, F.FN_QQ_HEDGE_AMOUNT, F.FN_QQ_COMB_USED_AMOUNT, F.FN_QQ_MARGIN],
      ...[F.FN_LASTPRICE, { title: F.FN_DAYRISE, label: '涨跌幅' }, F.FN_QQ_OPEN_AVG_PRICE, F.FN_COST_S],
      F.FN_STKMKTVALUE_S,
      { title: F.FN_EXT_FLAOTPROFIT, label: '浮动盈亏', dataType: 'money' },
      { title: F.FN_EXT_INCOME_BALANCE, label: '实现盈亏', dataType: 'money' },
      { title: F.FN_CUSTID_S, label: '客户编号' },
      { title: F.FN_EX_FUNDACCT, label: '资金账户' },
    ],
  ),
);

/**
 * cellClass colours these two by the rule for floating profit.
 */
const gains = new Set<string>([F.FN_EXT_FLAOTPROFIT, F.FN_EXT_INCOME_BALANCE]);

/** Counters have other names for what they tell of options. */
const optionRow = (row: TradeRow): TradeRow => ({
  ...heldRow(row),
  ...{ [F.FN_QQ_HEDGE_AMOUNT]: row[F.FN_HEDGRQTY], [F.FN_QQ_COMB_USED_AMOUNT]: row[F.FN_COMBQTY] },
  ...{ [F.FN_QQ_MARGIN]: row[F.FN_USEMARGIN], [F.FN_COST_S]: row[F.FN_HOLDCOST] },
});

export function optionHoldings(host: HoldingHost): ListDescription<SharedFilterKey> {
  const values: ListDescription['values'] = {
    ...accountValues(host),
    ...stockOptionHoldValues((row) => host.option(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]))),
    // Stands after both spreads, so it wins over a function they may bring for the same field.
    [F.FN_DAYRISE]: (row) => formatPercent(row[F.FN_DAYRISE], 2),
  };
  // The captions are also the keys of the sums. 净市值 is used again below to replace its sum, so
  // renaming it in one place only would leave the total without signs.
  const sums = summed(values, {
    ...{ 净市值: F.FN_STKMKTVALUE_S, 占用保证金: F.FN_QQ_MARGIN },
    ...{ 浮动盈亏: F.FN_EXT_FLAOTPROFIT, 实现盈亏: F.FN_EXT_INCOME_BALANCE },
  });
  // Everything but the right side counts as owed, a missing direction included. With 300 held and
  // 100 owed, 净市值 comes to 200.
  const isOwed = (row: TradeRow) => textOf(row[F.FN_QQ_HOLD_DIRECTION]) !== StockOptionHoldDirection.right;
  return {
    ...holdingQuery(host, [marketsField((market) => exchanges.has(market)), 'input_stock'], async (asked, accounts) => {
      // they say whether one is to buy or to sell
      await host.loadOptions();
      const funcid = PB_LBM.DATAQUERY_DETAILINFO_OBOP_QQCC;
      const rows = await askHoldings(host, funcid, HoldingView.total, asked, accounts);
      // optionRow lets heldRow set FN_COST_S from `cost` and then puts FN_HOLDCOST over it, so the
      // latter is what the column shows.
      return { rows: rows.map(optionRow) };
    }),
    name: 'query.hold.option',
    columns,
    values,
    // holdCellClass decides by field name, so a gain is handed over under the name
    // FN_EX_FLOATPROFIT_S, in a row that holds nothing else.
    cellClass: (field, row) =>
      gains.has(field)
        ? holdCellClass(F.FN_EX_FLOATPROFIT_S, { [F.FN_EX_FLOATPROFIT_S]: row[field] })
        : stockOptionHoldClass(field, row),
    filters: [],
    sort: [],
    ...groupedBy(F.FN_PROJECTID),
    ...sums,
    // what is owed counts against what is held
    sums: { ...sums.sums, 净市值: (row) => (isOwed(row) ? -1 : 1) * Number(row[F.FN_STKMKTVALUE_S]) },
    ...{ empty: '没有期权持仓', exportName: '期权持仓' },
  };
}
