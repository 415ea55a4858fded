/*
 * Describes two lists of holdings, one of options and one of the securities below them. Both start
 * from allHoldings and replace what differs: which rows are accepted, which columns are shown and
 * how cells are coloured. The option list also looks up each row's contract through the host, and
 * adds up value, margin and profit for its groups and totals. Sums that rest on prices are shown
 * only when isSumKnown agrees.
 */
import {
  accountValues,
  allHoldings,
  codeOrder,
  columnsOf,
  PBDicts as F,
  type HoldingsHost,
  holdCellClass,
  holdColumns,
  isStockOptionStkType,
  isSumKnown,
  type ListDescription,
  numberOf,
  type OptionContract,
  priceCounts,
  StockOptionHoldDirection,
  stockOptionHoldClass,
  stockOptionHoldColumns,
  stockOptionHoldValues,
  type TradeRow,
  textOf,
  UNPRICED,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';

// What accounts have of options, and of the funds and shares below them.

export interface OptionHoldingsHost extends HoldingsHost {
  /**
   * Undefined for a code that is no known contract; the option list uses that to tell options from
   * other holdings.
   */
  contract(market: string, stkcode: string): (OptionContract & { readonly name?: string }) | undefined;
  /** Below a listed option, in an account whose client has another one for options. */
  isUnderlying(row: TradeRow): boolean;
}

const account = { title: F.FN_FUNDNAME_PROJECTNAME, minWidth: 170 };
const quantities = [
  { title: F.FN_STKHOLDQTY, width: 84 },
  { title: F.FN_T0STKAVL, width: 84 },
];
const number = { dataType: 'number', sortable: true } as const;

/**
 * One of these above zero is enough: a row with nothing held but 5 sold today still counts.
 */
const touched = [F.FN_STKHOLDQTY, F.FN_BASEQTY, F.FN_BUYQTY, F.FN_SALEQTY];

export function optionHoldings(host: OptionHoldingsHost): ListDescription<SearchFilterKey> {
  const base = allHoldings(host);
  const names = accountValues(host)[F.FN_FUNDNAME_PROJECTNAME]!;
  // Whatever isn't a right is treated as owed, a row without a direction included.
  const isOwed = (row: TradeRow) => textOf(row[F.FN_QQ_HOLD_DIRECTION]) !== StockOptionHoldDirection.right;
  const contractOf = (row: TradeRow) => host.contract(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
  return {
    ...base,
    name: 'stockoption-stockoption-hold-grid_stockoption_trade',
    // Rows with a scheme are left out. The contract is looked up last, for rows whose security
    // type doesn't already say that they are options.
    accepts: (row) =>
      !numberOf(row[F.FN_SCHEMEID]) &&
      // what was closed today has earned something
      touched.some((field) => numberOf(row[field]) > 0) &&
      (isStockOptionStkType(textOf(row[F.FN_STKTYPE])) || contractOf(row) !== undefined),
    columns: stockOptionHoldColumns,
    values: { ...base.values, ...stockOptionHoldValues(contractOf) },
    orders: {
      ...base.orders,
      [F.FN_QQ_HOLD_DIRECTION]: codeOrder(F.FN_QQ_HOLD_DIRECTION),
      // Calls sort as 0 and puts as 1; a row whose contract isn't found goes with the calls.
      [F.FN_QQ_DIRECTION]: (row) => Number(contractOf(row)?.callorput === 'P'),
    },
    cellClass: stockOptionHoldClass,
    // what is owed counts against what is held
    sums: {
      // Rights worth 500 and obligations worth 200 come to a net value of 300. Profit below keeps
      // the sign that the host gives it.
      value: (row) => (isOwed(row) ? -host.worth(row).value : host.worth(row).value),
      margin: (row) => row[F.FN_QQ_MARGIN],
      profit: (row) => host.worth(row).profit,
      ...priceCounts(host),
      earned: (row) => row[F.FN_INCOME_BALANCE_STOCK_OPTION_HOLD],
    },
    // An empty group gets zeros. The sums not named here are the price counts, and they go to
    // isSumKnown together: if it says no, value and profit become UNPRICED rather than a partial
    // figure. Margin and earned come from the rows themselves and need no price.
    groupValues: ([first = {}], { value = 0, margin = 0, profit = 0, earned = 0, ...counts }) => ({
      ...{ [F.FN_PROJECTID]: first[F.FN_PROJECTID], [F.FN_FUNDNAME_PROJECTNAME]: names(first) },
      ...{ [F.FN_STKMKTVALUE_S]: isSumKnown(counts) ? value : UNPRICED, [F.FN_QQ_MARGIN]: margin },
      [F.FN_EX_FLOATPROFIT_S]: isSumKnown(counts) ? profit : UNPRICED,
      [F.FN_INCOME_BALANCE_STOCK_OPTION_HOLD]: earned,
    }),
    totals: [
      { label: '净市值', sum: 'value', decimals: 2, awaited: 'awaited' },
      { label: '占用保证金', sum: 'margin', decimals: 2 },
      { label: '浮动盈亏', sum: 'profit', decimals: 2, awaited: 'awaited' },
      { label: '实现盈亏', sum: 'earned', decimals: 2 },
    ],
    filters: ['soFunds', 'stockOptionStock'],
    empty: '没有期权持仓',
    exportName: '期权持仓',
  };
}

/** Of clients who write calls on them. */
export function underlyingHoldings(host: OptionHoldingsHost): ListDescription<SearchFilterKey> {
  const base = allHoldings(host);
  return {
    ...base,
    name: 'stockoption-stock-hold-grid',
    // Unlike options, these must still be held: what was sold out today is gone from this list.
    accepts: (row) => !numberOf(row[F.FN_SCHEMEID]) && numberOf(row[F.FN_STKHOLDQTY]) > 0 && host.isUnderlying(row),
    columns: columnsOf(
      [holdColumns],
      [
        ...[account, { title: F.FN_STKCODE, width: 84 }, { title: F.FN_STKNAME, width: 120 }, ...quantities],
        { title: F.FN_QQ_ENABLE_LOCK_AMOUNT, label: '可锁仓数量', ...number, width: 100 },
        { title: F.FN_QQ_ENABLE_UNLOCK_AMOUNT, label: '可解锁数量', ...number, width: 100 },
        ...[
          F.FN_COSTPRICE_S,
          F.FN_LASTPRICE,
          F.FN_RISEDOWNRATE,
          F.FN_COST_S,
          F.FN_STKMKTVALUE_S,
          F.FN_EX_FLOATPROFIT_S,
        ],
      ],
    ),
    // The two lock columns are added here, so they get their own class; the rest look as in other
    // holdings.
    cellClass: (field, row) =>
      field === F.FN_QQ_ENABLE_LOCK_AMOUNT || field === F.FN_QQ_ENABLE_UNLOCK_AMOUNT
        ? 'white data'
        : holdCellClass(field, row),
    filters: ['stFunds', 'stock'],
    empty: '没有期权标的持仓',
    exportName: '标的持仓',
  };
}
