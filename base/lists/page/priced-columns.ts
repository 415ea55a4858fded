import { type PricedSecurities, priceDecimals } from '../../core/common/trade/price-decimals';
import { textOf } from '../../core/common/trade/row';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { CacheStore } from '../../renderer/page/market';
import type { GridColumn, GridRow } from '../../ui/common/grid/types';

type Columns = readonly GridColumn[];

const securities: PricedSecurities = {
  stock: (market, stkcode) => CacheStore.stock(market, stkcode),
  futures: (market, stkcode) => CacheStore.futures(market, stkcode),
  getStockOption: (market, stkcode) => CacheStore.stockOption.get(market, stkcode),
};
const leastDecimals = (row: GridRow) => priceDecimals(securities, textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));

const priced = new WeakMap<Columns, Columns>();

/** Prices of one security stand below one another with the same decimals. A grid is given the same columns each time. */
export function pricedColumns(columns: Columns): Columns {
  const known =
    priced.get(columns) ??
    columns.map((column) =>
      column.dataType === 'price' && column.dataTypeParam === undefined ? { ...column, leastDecimals } : column,
    );
  priced.set(columns, known);
  return known;
}
