/*
 * Gives lists of holdings the columns, values and cell classes that futures and stock options need
 * beyond those of shares. Futures have a column table of their own and values read from the row
 * alone. Options build on `holdColumns` and take names and kinds from a contract that the caller
 * looks up. Both class functions handle their own fields first and hand the rest to
 * `holdCellClass`.
 */
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { captionText, Dict } from '../../core/common/vocabulary/captions';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { columnsOf, columnTable, sortable } from './column-table';
import { holdCellClass, holdColumns } from './hold-columns';

// What lists of holdings say of futures and options that they don't say of shares.

export const futuresHoldColumns = columnTable([
  { label: '合约代码', title: F.FN_EX_CONTRACT_ID, sortable, width: 84 },
  { label: '合约简称', title: F.FN_EX_CONTRACT_NAME, sortable, width: 110 },
  { label: '持仓方向', title: F.FN_DIRECTION_S, sortMapping: F.FN_DIRECTION, sortable, width: 84 },
  { label: '昨仓可用', title: F.FN_T0STKAVL_FT_YD_QTY, dataType: 'number' },
  { label: '持仓均价', title: F.FN_COSTPRICE_S, dataType: 'price', sortMapping: F.FN_COSTPRICE, sortable },
  { label: '占用保证金', title: F.FN_PREMARGIN, dataType: 'money' },
  { label: '投机套保', title: F.FN_HEDGEFLAG_S, width: 84 },
]);

/**
 * Several cells are filled from a field of another name: the margin column, for one, shows
 * `FN_FTMARGIN`. An empty name gives way to the code.
 */
export const futuresHoldValues = {
  [F.FN_EX_CONTRACT_ID]: (row: TradeRow) => row[F.FN_STKCODE],
  [F.FN_EX_CONTRACT_NAME]: (row: TradeRow) => row[F.FN_STKNAME] || row[F.FN_STKCODE],
  [F.FN_DIRECTION_S]: (row: TradeRow) => captionText(Dict.ftPositionTypeToCn, row[F.FN_DIRECTION]),
  /** At which it was taken over from yesterday, or opened today. */
  [F.FN_COSTPRICE_S]: (row: TradeRow) => numberOf(row[F.FN_FT_HOLDPRICE]) || numberOf(row[F.FN_COSTPRICE]) || 0,
  [F.FN_PREMARGIN]: (row: TradeRow) => row[F.FN_FTMARGIN],
  [F.FN_HEDGEFLAG_S]: (row: TradeRow) => captionText(Dict.ftHedgeFlagToCn, row[F.FN_HEDGEFLAG]),
};

/**
 * Reads the raw direction, not its caption. Whatever isn't exactly 'B' is green, a missing
 * direction too.
 */
export function futuresHoldClass(field: string, row: TradeRow): string {
  if (field === F.FN_DIRECTION_S) return `${row[F.FN_DIRECTION] === 'B' ? 'red' : 'green'} text-left`;
  if (field === F.FN_EX_CONTRACT_ID) return 'yellow1 text-left';
  // These are plain figures and stay white. The other fields go on to `holdCellClass`.
  return field === F.FN_PREMARGIN || field === F.FN_T0STKAVL_FT_YD_QTY ? 'white data' : holdCellClass(field, row);
}

const number = { dataType: 'number', sortable } as const;
const price = { dataType: 'price', dataTypeParam: 4, sortable } as const;
const money = { dataType: 'money', sortable } as const;

/**
 * What is written here wins over the column of the same title in `holdColumns`, and the order is
 * the one below. A bare name takes everything from the shared column. A title that `holdColumns`
 * lacks needs its label here, or the title itself becomes the label.
 */
export const stockOptionHoldColumns = columnsOf(
  [holdColumns],
  [
    { title: F.FN_FUNDNAME_PROJECTNAME, minWidth: 170 },
    { title: F.FN_STKCODE, label: '合约代码', width: 84 },
    { title: F.FN_STKNAME, label: '合约简称', width: 150 },
    { title: F.FN_QQ_DIRECTION, label: '期权种类', sortable, width: 76 },
    {
      ...{ title: F.FN_QQ_HOLD_DIRECTION_S, label: '持仓类别', sortable, width: 76 },
      sortMapping: F.FN_QQ_HOLD_DIRECTION,
    },
    { title: F.FN_STKHOLDQTY, width: 84 },
    { title: F.FN_T0STKAVL, width: 84 },
    { title: F.FN_QQ_HEDGE_AMOUNT, label: '对冲后持仓数量', ...number, width: 110 },
    { title: F.FN_QQ_COMB_USED_AMOUNT, label: '组合策略占用数量', ...number, width: 120 },
    { title: F.FN_QQ_MARGIN, label: '占用保证金', ...money, width: 100 },
    { title: F.FN_LASTPRICE, ...price, width: 76 },
    { title: F.FN_RISEDOWNRATE, sortable: false, width: 72 },
    { title: F.FN_QQ_OPEN_AVG_PRICE, label: '开仓均价', ...price, width: 80 },
    { title: F.FN_COSTPRICE_S, ...price, width: 80 },
    F.FN_COST_S,
    F.FN_STKMKTVALUE_S,
    F.FN_EX_FLOATPROFIT_S,
    { title: F.FN_INCOME_BALANCE_STOCK_OPTION_HOLD, label: '实现盈亏', ...money },
  ],
);

/**
 * Figures without a gain or a loss in them, so no colour depends on the row.
 */
const figures = new Set<string>([
  ...[F.FN_QQ_HEDGE_AMOUNT, F.FN_QQ_COMB_USED_AMOUNT, F.FN_QQ_MARGIN, F.FN_QQ_OPEN_AVG_PRICE],
]);

/**
 * The gain already made is put into a small row under the field of the open gain, since
 * `holdCellClass` looks it up there.
 */
export function stockOptionHoldClass(field: string, row: TradeRow): string {
  if (figures.has(field)) return 'white data';
  // what was gained already, and how the price moved today, are told as the gains that are still open
  if (field === F.FN_INCOME_BALANCE_STOCK_OPTION_HOLD)
    return holdCellClass(F.FN_EX_FLOATPROFIT_S, { [F.FN_EX_FLOATPROFIT_S]: row[field] });
  // The last price goes with the whole row, because its class is that of the day's change.
  return holdCellClass(field === F.FN_LASTPRICE ? F.FN_RISEDOWNRATE : field, row);
}

/** What one names it, and whether it is to buy or to sell. */
export interface NamedOption {
  /**
   * An empty name counts as none.
   */
  readonly name?: string;
  readonly callorput?: string;
}

/**
 * `contractOf` may find nothing. The name then falls back on the row's own and at last on the
 * code, but the kind of the option has no other source than the contract. The contract is looked
 * up anew for each cell that needs it, so the lookup should be cheap.
 */
export function stockOptionHoldValues(contractOf: (row: TradeRow) => NamedOption | undefined) {
  return {
    [F.FN_STKNAME]: (row: TradeRow) => contractOf(row)?.name || row[F.FN_STKNAME] || row[F.FN_STKCODE],
    [F.FN_QQ_DIRECTION]: (row: TradeRow) => captionText(Dict.stockOptionDirection, contractOf(row)?.callorput),
    // The direction of the holding comes from the row, not from the contract, since the same
    // option can be held either way.
    [F.FN_QQ_HOLD_DIRECTION_S]: (row: TradeRow) =>
      captionText(Dict.stockOptionHoldDirection, textOf(row[F.FN_QQ_HOLD_DIRECTION])),
  };
}
