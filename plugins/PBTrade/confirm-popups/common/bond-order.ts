/*
 * Extends the table of typedOrder with a column that shows two price deviations of a bond. The
 * column is put just before the remark; dataForRow fills it, ratiosOf computes the ratios from the
 * cached bond, and partOf turns each into text and colour.
 */
import {
  dirtyPrice,
  div,
  PBDicts as F,
  isBlankValue,
  mul,
  numberOf,
  PriceMode,
  sub,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import type { RulesCache } from '../../rules/common/order-form';
import { typedOrder } from './other-orders';
import type { CellPart, PopupLooks } from './popup-config';

const DEVIATION = 'deviation';
/** In per cent. What is further from a bond's worth is red. */
const FAR = 2;

/** Orders for bonds: they tell how far their price is from what the bond was worth, at the exchange and by its valuation. */
export const bondOrder: PopupLooks = {
  ...typedOrder,
  columns: typedOrder.columns.flatMap((column) =>
    column.title === F.FN_REMARK
      ? [{ title: DEVIATION, label: '价格偏离|估值偏离', width: 130, sortable: false, hasParts: true }, column]
      : [column],
  ),
  dataForRow(row, index, cache) {
    // The row is spread last, so ratios that it already carries replace the computed ones.
    const { dirtypricePatio, fullpriceRatio } = { ...ratiosOf(row, cache), ...row };
    return {
      ...typedOrder.dataForRow(row, index, cache),
      [DEVIATION]: [partOf(dirtypricePatio), partOf(fullpriceRatio)],
    };
  },
};

function ratiosOf(row: TradeRow, cache: RulesCache): TradeRow {
  const [market, stkcode, price] = [textOf(row['market']), textOf(row['stkcode']), numberOf(row['price']) || 0];
  const bond = cache.bond(market, stkcode) as TradeRow | undefined;
  // Without a known bond, a price and a limit order there is nothing to compare.
  if (!bond || !price || textOf(row['pricemode']) !== PriceMode.LIMIT_PRICE) return {};
  const paid = dirtyPrice(cache, market, stkcode, price);
  // A worth that isn't positive gives undefined instead of a division by zero. Paying 102 for a
  // worth of 100 gives 0.02.
  const from = (worth: unknown) => (numberOf(worth) > 0 ? div(sub(paid, numberOf(worth)), numberOf(worth)) : undefined);
  return {
    dirtypricePatio: from(bond[F.FN_BOND_DIRTY_PRICE]),
    fullpriceRatio: from(bond[F.FN_BOND_ANAL_FULLPRICE_CNBD]),
  };
}

export function partOf(ratio: unknown): CellPart {
  if (isBlankValue(ratio)) return { text: '--' };
  const percent = mul(numberOf(ratio), 100);
  const text = toFixed(percent, 2);
  // The sign is decided after rounding, so -0.00001 becomes 0.00% and not -0.00%.
  const part = { text: `${Number(text) > 0 ? '+' : ''}${Number(text) ? text : '0.00'}%` };
  // The unrounded percent is compared: 2.004 is red, exactly 2 isn't.
  return Math.abs(percent) > FAR ? { ...part, colour: 'red' } : part;
}
