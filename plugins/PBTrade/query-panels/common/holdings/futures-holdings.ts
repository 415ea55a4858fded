/*
 * Builds the list of futures holdings on top of the general one, for plain accounts or for
 * schemes. The base description is spread first, and what futures need comes after it, so their
 * columns, values and orders win while the other base entries stay. Rows are narrowed to futures
 * markets by the filter handed to holdingTest.
 */
import {
  allHoldings,
  codeOrder,
  columnsOf,
  PBDicts as F,
  futuresHoldClass,
  futuresHoldColumns,
  futuresHoldValues,
  type HoldingsHost,
  holdColumns,
  holdingTest,
  isFtMarket,
  type ListDescription,
  marketValueOrder,
  numberOf,
  schemeHoldings,
  summedOrder,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../../lists/common/filters';
import { hidden } from '../../../lists/common/today-orders';

/** Contracts that are held, of either side. With `isCombine` those of schemes. */
export function futuresHoldings(host: HoldingsHost, isCombine = false): ListDescription<SearchFilterKey> {
  // The same flag also goes to holdingTest and decides on the scheme column, so that rows, test
  // and columns fit together.
  const base = isCombine ? schemeHoldings(host) : allHoldings(host);
  // Goes by the market of the row itself, so a contract missing from the stock cache is still
  // recognised here.
  const filter = (row: TradeRow) => isFtMarket(textOf(row[F.FN_MARKET]));
  return {
    ...base,
    name: `hold.query.FuturesHoldQry_${isCombine ? 'combine' : 'all'}`,
    accepts: holdingTest({ stock: (market, code) => host.stock(market, code), filter }, isCombine),
    columns: columnsOf(
      [futuresHoldColumns, holdColumns],
      [
        { title: F.FN_FUNDNAME_PROJECTNAME, minWidth: 190 },
        ...(isCombine ? [{ title: F.FN_SCHEMENAME, width: 96 }] : []),
        ...[F.FN_EX_CONTRACT_ID, F.FN_EX_CONTRACT_NAME, F.FN_DIRECTION_S],
        ...[F.FN_STKHOLDQTY, F.FN_T0STKAVL, F.FN_T0STKAVL_FT_YD_QTY],
        ...[F.FN_COSTPRICE_S, F.FN_LASTPRICE, F.FN_RISEDOWNRATE, F.FN_PREMARGIN],
        { title: F.FN_STKMKTVALUE_S, sortMapping: F.FN_STKMKTVALUE },
        F.FN_EX_FLOATPROFIT_S,
        F.FN_HEDGEFLAG_S,
        ...[F.FN_EX_TRADE_MARKET, F.FN_CUSTID_S, F.FN_EX_FUNDACCT].map(hidden),
      ],
    ),
    values: { ...base.values, ...futuresHoldValues },
    orders: {
      ...base.orders,
      [F.FN_EX_CONTRACT_ID]: codeOrder(F.FN_STKCODE),
      [F.FN_EX_CONTRACT_NAME]: codeOrder(F.FN_STKCODE),
      // The margin column is sorted by the number in FN_FTMARGIN, and a row without one sorts as
      // 0.
      [F.FN_PREMARGIN]: (row) => numberOf(row[F.FN_FTMARGIN]) || 0,
      [F.FN_DIRECTION]: codeOrder(F.FN_DIRECTION),
      // what is held short counts against what is held long
      [F.FN_STKMKTVALUE]: summedOrder(F.FN_STKMKTVALUE_S, (row) =>
        marketValueOrder({ ...row, [F.FN_STKMKTVALUE]: host.worth(row).value }),
      ),
    },
    cellClass: futuresHoldClass,
    filters: ['ftFunds', 'futures', 'schemeInputName'],
  };
}
