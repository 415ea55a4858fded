/*
 * Describes three lists: what whole accounts hold, what their schemes hold, and what credit
 * accounts have sold short. The first two share stockHoldings, where one flag sets what is asked,
 * how rows are keyed and which rows of today stay; their descriptions add columns, names and, for
 * schemes, grouping. Short holdings take another way: the accounts are narrowed to credit ones,
 * askSystem is asked instead of askTables, and shortRow names the fields. In all three the value
 * functions that fill the cells also serve the sums.
 */
import {
  accountValues,
  captionText,
  columnsOf,
  Dict,
  PBDicts as F,
  formatPercent,
  holdCellClass,
  holdColumns,
  isFtMarket,
  isHeldToday,
  isHKMarket,
  isRecord,
  type ListDescription,
  marketType,
  numberOf,
  PB_LBM,
  recordsIn,
  type SharedFilterKey,
  shortColumns,
  standardBonds,
  stock_info_stopFlag,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import { dataOf } from '../../common/query-connector';
import { securitiesOf } from '../../common/query-form';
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
  securityName,
  summed,
  unsorted,
} from './holding-query';

// Shares, bonds and funds that accounts hold, and what credit accounts have sold without having it.

const isOfStocks = (market: string) => !isFtMarket(market) && market !== marketType.CW;
/**
 * Standard bonds are priced at their face here, and `summed` leaves them out of the totals by the
 * same set of codes.
 */
const isStandard = (row: TradeRow) => standardBonds.has(textOf(row[F.FN_STKCODE]));
const FACE = 100;

const account = { title: F.FN_FUNDNAME_PROJECTNAME, width: 180 };
const security = [F.FN_STKCODE, { title: F.FN_STKNAME, width: 110 }];
/**
 * The available quantity takes its dataTypeParam from the row: 2 for standard bonds, 0 for all
 * others.
 */
const quantities = [
  F.FN_STKHOLDQTY,
  { title: F.FN_T0STKAVL, dataTypeParam: (row: TradeRow) => (isStandard(row) ? 2 : 0) },
];
const worths = [
  ...[F.FN_COSTPRICE_S, F.FN_LASTPRICE, { title: F.FN_DAYRISE, label: '涨跌幅' }, F.FN_COST_S, F.FN_STKMKTVALUE_S],
  { title: F.FN_FLOATPROFIT_D, label: '浮动盈亏', dataType: 'money' },
] as const;
const more = [F.FN_STOP_S, F.FN_EX_TRADE_MARKET, F.FN_SECUID, F.FN_CUSTID_S, F.FN_EX_FUNDACCT];

const marketName = (row: TradeRow) => captionText(Dict.MarketCn, row[F.FN_MARKET]);

/**
 * The check for standard bonds comes first, so they show 100 whatever their market or costprice.
 * Prices in Hong Kong become text, 7.5 turning into '7.5(HKD)'; elsewhere the value stays as it
 * is.
 */
function costPrice(row: TradeRow): unknown {
  if (isStandard(row)) return FACE;
  return isHKMarket(textOf(row[F.FN_MARKET])) ? `${textOf(row[F.FN_COSTPRICE])}(HKD)` : row[F.FN_COSTPRICE];
}

/**
 * An empty flag shows nothing, because it says neither. Any other value than the normal one reads
 * as 停牌, and the comparison is strict, so the type of the flag matters too.
 */
function stopText({ stopflag }: TradeRow): string {
  return textOf(stopflag) && (stopflag === stock_info_stopFlag.normal ? '正常' : '停牌');
}

/**
 * The function asked and the view must go together, so both follow from the one flag. heldRow and
 * isHeldToday get it as well.
 */
function stockHoldings(host: HoldingHost, isOfSchemes: boolean) {
  const funcid = isOfSchemes ? PB_LBM.DATAQUERY_DETAILINFO_OBOP_XHCC_ZHC : PB_LBM.DATAQUERY_DETAILINFO_OBOP_XHCC_ZC;
  const view = isOfSchemes ? HoldingView.schemes : HoldingView.total;
  // `summed` reads through these functions too. That is how the row of a group shows 无组合 when none
  // of its members belongs to a scheme.
  const values = {
    ...accountValues(host),
    [F.FN_STKNAME]: securityName(host),
    [F.FN_SCHEMENAME]: schemeName,
    [F.FN_COSTPRICE_S]: costPrice,
    [F.FN_DAYRISE]: (row: TradeRow) => formatPercent(row[F.FN_DAYRISE], 2),
    [F.FN_STOP_S]: stopText,
    [F.FN_EX_TRADE_MARKET]: marketName,
  };
  return {
    ...holdingQuery(host, [marketsField(isOfStocks), 'input_stock'], async (asked, accounts) => {
      const told = await askHoldings(host, funcid, view, asked, accounts);
      const rows = told.map((row) => heldRow(row, isOfSchemes));
      // An answer for today can contain rows that were neither held nor traded, and isHeldToday
      // drops them. The flag matters here: a row with no quantity but a targetqty of 500 stays
      // among schemes and goes from the total. Earlier days are shown as answered.
      return { rows: asked.intraday ? rows.filter((row) => isHeldToday(row, isOfSchemes)) : rows };
    }),
    values,
    cellClass: holdCellClass,
    filters: [],
    sort: [],
    ...summed(values, { 成本: F.FN_COST_S, 市值: F.FN_STKMKTVALUE_S, 浮动盈亏: F.FN_FLOATPROFIT_D }),
  } satisfies Partial<ListDescription<SharedFilterKey>>;
}

/** All that each account has. */
export const stockTotal = (host: HoldingHost): ListDescription<SharedFilterKey> => ({
  ...stockHoldings(host, false),
  name: 'query.hold.stock.total',
  columns: unsorted(columnsOf([holdColumns], [dayColumn, account, ...security, ...quantities, ...worths, ...more])),
  ...{ empty: '没有现货持仓', exportName: '现货持仓总仓' },
});

/** What of it belongs to schemes. */
export const stockSchemes = (host: HoldingHost): ListDescription<SharedFilterKey> => ({
  ...stockHoldings(host, true),
  ...groupedBy(F.FN_SCHEMEID),
  name: 'query.hold.stock.schemes',
  columns: unsorted(
    columnsOf(
      [holdColumns],
      [F.FN_SCHEMENAME, dayColumn, account, ...security, ...quantities, F.FN_TARGETQTY, ...worths, ...more],
    ),
  ),
  ...{ empty: '没有组合持仓', exportName: '现货持仓组合仓' },
});

/**
 * Thrown as an error when no chosen account trades on credit; its text ends up in the note of the
 * list.
 */
const NO_CREDIT = '仅信用账户存在现货空头仓信息，请选择信用账户进行持仓查询';
/**
 * Given as a hint beside the rows, which are shown all the same.
 */
const LATE_COUNTERS = 'ATP账户需开通实时同步功能才生成对应的空头持仓信息';

/**
 * The field is in percent already, so nothing is multiplied: -1.5 becomes '-1.50%'. What can't be
 * read as a number becomes '0.00%'.
 */
const percentOf = (field: string) => (row: TradeRow) => `${toFixed(numberOf(row[field]) || 0, 2)}%`;

/** What credit accounts have borrowed and sold. */
export function stockShorts(host: HoldingHost): ListDescription<SharedFilterKey> {
  // The two ratios become texts here, and texts would sort '10.00%' before '9.00%'. That is why
  // `orders` below goes back to the numbers in the row.
  const values: ListDescription['values'] = {
    ...accountValues(host),
    [F.FN_STKNAME]: securityName(host),
    [F.FN_CASH_TYPE_S]: (row) => captionText(Dict.cashType, row[F.FN_CASH_TYPE]),
    risedownratio: percentOf('risedownratio'),
    short_hold_ratio: percentOf('short_hold_ratio'),
    [F.FN_EX_TRADE_MARKET]: marketName,
  };
  return {
    ...holdingQuery(host, [marketsField(isOfStocks), 'input_stock'], async (asked, accounts) => {
      const { date, intraday } = asked;
      const credit = accounts.filter((projectid) => host.isCredit(projectid));
      // Without this, the request would go out with an empty text for its accounts.
      if (!credit.length) throw new Error(NO_CREDIT);
      // Today is sent as the business date here, unlike in askHoldings, which sends 0 for it.
      const qry_date = intraday ? host.businessDate() : date;
      const told = dataOf(
        await host.askSystem({
          ...{ system_id: PB_LBM.QUERY_ACCOUNT_TRADE_MONITOR, interface_id: PB_LBM.STOCK_HOLD_SHORT },
          ...{ headers: { 'Content-Type': 'application/json' }, isQuery: true },
          body: { accounts: credit.join(), qry_date, ...securitiesOf(asked) },
        }),
      );
      // An answer that is no record is read as an empty one, since taking undefined or null apart
      // would throw.
      const { data, includeAtpacc } = isRecord(told) ? told : {};
      if (textOf(includeAtpacc) === '1') host.hint(LATE_COUNTERS);
      // The day asked for is written into each row, because dayColumn reads it from there.
      return { rows: recordsIn(data).map((row) => shortRow(row, qry_date)) };
    }),
    name: 'query.hold.stock.short',
    columns: columnsOf(
      [shortColumns],
      [
        ...[dayColumn, account, ...security],
        { title: F.FN_CASH_TYPE_S, label: '头寸类型', sortable: true },
        F.FN_EX_SHORT_HOLD_QTY,
        { title: F.FN_COSTPRICE, label: '成本价', dataType: 'price', dataTypeParam: 4, sortable: true },
        F.FN_LASTPRICE,
        { title: 'risedownratio', label: '涨跌幅', sortable: true },
        F.FN_EX_SHORT_STKMKTVALUE,
        { title: 'floatProfitDs', label: '浮动盈亏', dataType: 'money', sortable: true },
        { title: 'short_hold_ratio', label: '占净资产', sortable: true },
        ...[F.FN_EX_TRADE_MARKET, F.FN_CUSTID_S, F.FN_EX_FUNDACCT],
      ],
    ),
    values,
    orders: Object.fromEntries(
      ['risedownratio', 'short_hold_ratio'].map((field) => [field, (row: TradeRow) => numberOf(row[field]) || 0]),
    ),
    // holdCellClass goes by field name, so fields that only this list has are passed under a name
    // it shares with the others. The ratio and the profit both go as FN_RISEDOWNRATE, with their
    // own value in its place.
    cellClass(field, row) {
      if (field === 'risedownratio' || field === 'floatProfitDs')
        return holdCellClass(F.FN_RISEDOWNRATE, { [F.FN_RISEDOWNRATE]: row[field] });
      if (field === 'short_hold_ratio' || field === F.FN_COSTPRICE) return 'white data';
      // shortRow doesn't set FN_COSTPRICE_S, so it is filled from the plain cost price before the
      // row is handed over.
      return holdCellClass(field, { ...row, [F.FN_COSTPRICE_S]: row[F.FN_COSTPRICE] });
    },
    filters: [],
    sort: [],
    ...groupedBy(F.FN_PROJECTID),
    ...summed(values, { 空头市值: F.FN_EX_SHORT_STKMKTVALUE, 浮动盈亏: 'floatProfitDs' }),
    ...{ empty: '没有空头持仓', exportName: '现货持仓空头仓' },
  };
}

/**
 * The key joins account, code, market and cash type, as in '1003-600000-1-1'. With the cash type
 * in it, one security sold short from two kinds of position keeps two keys. Rows that still share
 * a key are numbered by toldApart in holdingQuery.
 */
function shortRow(row: TradeRow, day: string): TradeRow {
  const key = [F.FN_PROJECTID, F.FN_STKCODE, F.FN_MARKET, F.FN_CASH_TYPE];
  return {
    ...row,
    ...{ [F.FN_KID]: key.map((field) => textOf(row[field])).join('-'), [F.FN_BUSIDATE]: day },
    ...{ [F.FN_EX_SHORT_HOLD_QTY]: row['holdqty'], [F.FN_EX_SHORT_STKMKTVALUE]: row['mktvalue'] },
  };
}
