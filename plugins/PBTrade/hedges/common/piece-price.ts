import {
  Constants,
  PBDicts as F,
  isFtMarket,
  numberOf,
  opTypeConst,
  PriceMode,
  price_amend_val,
  type TradeCache,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { priceAtSending } from '../../confirm-popups/common/price-at-sending';
import { offsetPrice } from '../../rules/common/price-offset';

const { businessProps } = Constants;

export function isFollowing(row: TradeRow): boolean {
  return textOf(row[F.FN_PRICEMODE]) === PriceMode.FOLLOW_PRICE;
}

export interface PricedRow {
  readonly row: TradeRow;
  /** For the user. */
  readonly doubt: string;
  /** It follows the market, of which nothing is known, and has no price of its own: an order of it would be refused. */
  readonly isPriceless: boolean;
}

/** What follows the market is priced when it goes out: a hedge may have waited for hours. */
export function pricedPiece(cache: Pick<TradeCache, 'quote' | 'stock'>, row: TradeRow): PricedRow {
  if (!isFollowing(row)) return { row, doubt: '', isPriceless: false };
  const choice = { priceMode: PriceMode.FOLLOW_PRICE, priceType: textOf(row[F.FN_PRICETYPE]) };
  const { price, isOwn, doubt } = priceAtSending(cache, row, choice);
  // the instruction's own has its offset
  if (isOwn || !price) return { row, doubt, isPriceless: !price };
  const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
  const moved = offsetPrice(cache, { market, stkcode }, price, {
    isSale: businessProps[textOf(row[F.FN_BSFLAG])]?.opType === opTypeConst.Sale,
    // the request says it once for both legs, and means the shares
    offset: isFtMarket(market) ? 0 : numberOf(row[F.FN_OFFSET]) || 0,
    isRate: textOf(row[F.FN_OFFSETTYPE]) === price_amend_val.RATE_CTRL,
  });
  return { row: { ...row, [F.FN_EX_EXEC_ORDERPRICE]: moved }, doubt, isPriceless: false };
}
