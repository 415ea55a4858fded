import {
  codeOrder,
  columnsOf,
  Dict,
  PBDicts as F,
  holdCellClass,
  holdColumns,
  isFtMarket,
  type ListDescription,
  marketValueOrder,
  numberOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../../lists/common/filters';
import { hidden } from '../../../lists/common/today-orders';
import { holdingTest } from './holding-test';
import { allHoldings, type HoldingsHost, schemeHoldings } from './holdings';

type Captions = Readonly<Record<string, string>>;

/** Contracts that are held, of either side. With `isCombine` those of schemes. */
export function futuresHoldings(host: HoldingsHost, isCombine = false): ListDescription<SearchFilterKey> {
  const base = isCombine ? schemeHoldings(host) : allHoldings(host);
  const filter = (row: TradeRow) => isFtMarket(textOf(row[F.FN_MARKET]));
  return {
    ...base,
    name: `hold.query.FuturesHoldQry_${isCombine ? 'combine' : 'all'}`,
    accepts: holdingTest({ stock: (market, code) => host.stock(market, code), filter }, isCombine),
    columns: columnsOf(
      [holdColumns],
      [
        { title: F.FN_FUNDNAME_PROJECTNAME, minWidth: 190 },
        ...(isCombine ? [{ title: F.FN_SCHEMENAME, width: 96 }] : []),
        { title: F.FN_EX_CONTRACT_ID, label: '合约代码', sortable: true, width: 84 },
        { title: F.FN_EX_CONTRACT_NAME, label: '合约简称', sortable: true, width: 110 },
        { title: F.FN_DIRECTION_S, label: '持仓方向', sortMapping: F.FN_DIRECTION, sortable: true, width: 84 },
        ...[F.FN_STKHOLDQTY, F.FN_T0STKAVL],
        { title: F.FN_T0STKAVL_FT_YD_QTY, label: '昨仓可用', dataType: 'number' },
        { title: F.FN_COSTPRICE_S, label: '持仓均价' },
        ...[F.FN_LASTPRICE, F.FN_RISEDOWNRATE],
        { title: F.FN_PREMARGIN, label: '占用保证金', dataType: 'money' },
        { title: F.FN_STKMKTVALUE_S, sortMapping: F.FN_STKMKTVALUE },
        F.FN_EX_FLOATPROFIT_S,
        { title: F.FN_HEDGEFLAG_S, label: '投机套保', width: 84 },
        ...[F.FN_EX_TRADE_MARKET, F.FN_CUSTID_S, F.FN_EX_FUNDACCT].map(hidden),
      ],
    ),
    values: {
      ...base.values,
      [F.FN_EX_CONTRACT_ID]: (row) => row[F.FN_STKCODE],
      [F.FN_EX_CONTRACT_NAME]: (row) => row[F.FN_STKNAME] || row[F.FN_STKCODE],
      [F.FN_DIRECTION_S]: (row) => (Dict.ftPositionTypeToCn as Captions)[textOf(row[F.FN_DIRECTION])] ?? '',
      [F.FN_COSTPRICE_S]: holdingPrice,
      [F.FN_PREMARGIN]: (row) => row[F.FN_FTMARGIN],
      [F.FN_HEDGEFLAG_S]: (row) => (Dict.ftHedgeFlagToCn as Captions)[textOf(row[F.FN_HEDGEFLAG])] ?? '',
    },
    orders: {
      ...base.orders,
      [F.FN_EX_CONTRACT_ID]: codeOrder(F.FN_STKCODE),
      [F.FN_EX_CONTRACT_NAME]: codeOrder(F.FN_STKCODE),
      [F.FN_PREMARGIN]: (row) => numberOf(row[F.FN_FTMARGIN]) || 0,
      [F.FN_DIRECTION]: codeOrder(F.FN_DIRECTION),
      // what is held short counts against what is held long
      [F.FN_STKMKTVALUE]: (row) => marketValueOrder({ ...row, [F.FN_STKMKTVALUE]: host.worth(row).value }),
    },
    cellClass(field, row) {
      if (field === F.FN_DIRECTION_S) return `${row[F.FN_DIRECTION] === 'B' ? 'red' : 'green'} text-left`;
      if (field === F.FN_EX_CONTRACT_ID) return 'yellow1 text-left';
      return field === F.FN_PREMARGIN || field === F.FN_T0STKAVL_FT_YD_QTY ? 'white data' : holdCellClass(field, row);
    },
    filters: ['ftFunds', 'futures', 'schemeInputName'],
  };
}

/** At which it was taken over from yesterday, or opened today. */
function holdingPrice(row: TradeRow): number {
  return numberOf(row[F.FN_FT_HOLDPRICE]) || numberOf(row[F.FN_COSTPRICE]) || 0;
}
