import {
  add,
  Constants,
  div,
  PBDicts as F,
  mul,
  numberOf,
  opTypeConst,
  PriceMode,
  price_amend_val,
  type TradeCache,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { calcInstrPrice } from '../../confirm-popups/common/price-params';

const { businessProps } = Constants;

export function isFollowing(row: TradeRow): boolean {
  return textOf(row[F.FN_PRICEMODE]) === PriceMode.FOLLOW_PRICE;
}

/**
 * What follows the market is priced when it goes out: a hedge may have waited for hours. Where there is no fresh price,
 * that of the instruction stands.
 */
export function pricedPiece(cache: Pick<TradeCache, 'quote' | 'stock'>, row: TradeRow): TradeRow {
  const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
  const quote = cache.quote(market, stkcode);
  if (!isFollowing(row) || !quote || quote.isOld) return row;
  const price = calcInstrPrice(cache, row, {
    priceMode: PriceMode.FOLLOW_PRICE,
    priceType: textOf(row[F.FN_PRICETYPE]),
  });
  if (!price) return row;
  const offset = numberOf(row[F.FN_INSTROFFSET]) || 0;
  if (!offset) return { ...row, [F.FN_EX_EXEC_ORDERPRICE]: price };
  // an offset goes the way of the order: who buys offers more
  const way = businessProps[textOf(row[F.FN_BSFLAG])]?.opType === opTypeConst.Sale ? -1 : 1;
  const isRate = textOf(row[F.FN_INSTROFFSETTYPE]) === price_amend_val.RATE_CTRL;
  const moved = add(price, mul(way, isRate ? mul(price, offset) : offset));
  const unit = numberOf(cache.stock(market, stkcode)?.priceunit) || 0.01;
  const { maxrisevalue = 0, maxdownvalue = 0 } = quote;
  const capped = Math.max(maxrisevalue ? Math.min(moved, maxrisevalue) : moved, maxdownvalue);
  return { ...row, [F.FN_EX_EXEC_ORDERPRICE]: mul(Math.round(div(capped, unit)), unit) };
}
