import { add } from '../decimal';
import { PBDicts } from '../vocabulary/pbdicts';
import type { TradeCache } from './cache';
import { filterMakeToTarget, isGroupRow } from './instr-filters';
import { getStockKeyID } from './record-keys';
import { numberOf, type TradeRow } from './row';

// What the buttons of a holding screen act on, out of the rows that are selected there.

const { FN_COSTPRICE, FN_LASTPRICE, FN_MARKET, FN_STKCODE, FN_STKHOLDQTY, FN_STKMKTVALUE, FN_T0STKAVL } = PBDicts;

/** One row a security, with the quantities and values of all its holdings. */
export function calcExportBasketData(rows: readonly TradeRow[]): TradeRow[] {
  const securities = new Map<string, TradeRow>();
  for (const row of rows.filter((row) => !isGroupRow(row))) {
    const known = securities.get(getStockKeyID(row));
    const sum = (field: string) => add(numberOf(known?.[field]), numberOf(row[field]));
    const { [FN_STKCODE]: stkcode, [FN_MARKET]: market, [FN_LASTPRICE]: last, [FN_COSTPRICE]: cost } = known ?? row;
    securities.set(getStockKeyID(row), {
      [FN_STKCODE]: stkcode,
      [FN_MARKET]: market,
      [FN_LASTPRICE]: last,
      [FN_COSTPRICE]: cost,
      [FN_STKHOLDQTY]: sum(FN_STKHOLDQTY),
      [FN_STKMKTVALUE]: sum(FN_STKMKTVALUE),
    });
  }
  return [...securities.values()];
}

/** Copies of the holdings of which something can be sold now. */
export function filterSaleStkHold(rows: readonly TradeRow[]): TradeRow[] {
  return rows.filter((row) => !isGroupRow(row) && numberOf(row[FN_T0STKAVL]) > 0).map((row) => ({ ...row }));
}

/** The holdings that can be brought to their target quantity, given all instructions of today. */
export function fitlerMakeToTargetHold(
  rows: readonly TradeRow[] | undefined,
  instrs: Iterable<TradeRow>,
  cache: Pick<TradeCache, 'stock'>,
): TradeRow[] {
  // an iterator could be read only for the first row
  const all = [...instrs];
  return (rows ?? []).filter((row) => filterMakeToTarget(cache, row, all));
}
