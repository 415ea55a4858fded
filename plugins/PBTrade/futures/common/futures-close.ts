/*
 * Builds the orders that close futures holdings and prices them from the other side of the book.
 * closeRows makes the rows that a user is shown, with a price from the quotes at hand.
 * OtherSidePrices looks the price up again when its methods are called, so a row can go out at a
 * newer one. Both use otherPrice, whose 0 stands for no price and leads to a fallback.
 */
import type { CachedQuote } from '@ob/trade';
import {
  PBDicts as F,
  followedPrice,
  ftBuySellFlag,
  ftHedgeFlag,
  getFtBuySellAndDirection,
  isFtMarket,
  mul,
  numberOf,
  opTypeConst,
  PriceMode,
  PriceType,
  type TradeCache,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { RowTerms } from '../../confirm-popups/common/confirmation';
import { oldQuoteWarning } from '../../confirm-popups/common/price-terms';
import type { RulesCache } from '../../rules/common/order-form';
import { closableParts, closeFlagOf } from './futures-form';

/** The best price of the other side, or the last one where nobody offers. */
export function otherPrice(
  cache: Pick<RulesCache, 'quote'>,
  { market, stkcode }: { readonly market: string; readonly stkcode: string },
  isBuy: boolean,
): number {
  // Without a quote the answer is 0, which callers test with || or as a condition.
  const quote = cache.quote(market, stkcode) as CachedQuote | undefined;
  return quote ? followedPrice(quote, PriceType.MATCH_PRICE_ONE, isBuy) : 0;
}

/** Rows that take the best price of the other side: what that is when they go out, not when the user was asked. */
export class OtherSidePrices implements RowTerms {
  readonly refusal = '';
  readonly tips = '';
  readonly choice = '';

  constructor(private readonly quotes: Pick<TradeCache, 'quote'>) {}

  /**
   * Returns a copy. Where no price can be found now, the row keeps the one it had, so a vanished
   * quote doesn't wipe it out.
   */
  applied(row: TradeRow): TradeRow {
    return { ...row, price: this.priceOf(row) || row['price'] };
  }

  /**
   * Judges the price that the row carries and looks up none, so a price kept by applied passes.
   * Zero, a missing price or one that is no number is a fault.
   */
  faultOf({ price }: TradeRow): string {
    return numberOf(price) > 0 ? '' : '行情尚未到达，没有价格可下单';
  }

  /**
   * A missing price is warned of first; the age of a quote matters only when there is one.
   */
  warningOf(row: TradeRow): string {
    return this.priceOf(row) ? oldQuoteWarning(this.quotes, row) : '暂无行情，价格未按最新行情校验';
  }

  agreed(): void {}

  /**
   * The side comes from the row's own flag. A row that buys takes the best ask, one that sells the
   * best bid.
   */
  private priceOf(row: TradeRow): number {
    const contract = { market: textOf(row['market']), stkcode: textOf(row['stkcode']) };
    const isBuy = getFtBuySellAndDirection(textOf(row['bsflag'])).buysell === ftBuySellFlag.Buy;
    return otherPrice(this.quotes, contract, isBuy);
  }
}

/** Orders that close what is held, at the best price of the other side. */
export function closeRows(cache: Pick<RulesCache, 'quote'>, holdings: readonly TradeRow[]): TradeRow[] {
  // One holding can give no row, one or several: other markets are dropped, and lots that must be
  // closed separately are split by closableParts.
  return holdings.flatMap((holding) => {
    const [market, stkcode] = [F.FN_MARKET, F.FN_STKCODE].map((field) => textOf(holding[field])) as [string, string];
    if (!isFtMarket(market)) return [];
    const bsflag = closeFlagOf(holding);
    const { buysell, direction } = getFtBuySellAndDirection(bsflag);
    const isBuy = buysell === ftBuySellFlag.Buy;
    const pricetype = PriceType.MATCH_PRICE_ONE;
    // Falls back from the other side's price to the holding's last price and then to 0. A row left
    // at 0 is what faultOf stops if no price has come by then.
    const price = otherPrice(cache, { market, stkcode }, isBuy) || numberOf(holding[F.FN_LASTPRICE]) || 0;
    // The key joins holding and td_close, so two parts of holding "a" become "a_0" and "a_1" and
    // don't collide. The closable quantity is kept in most as well, because qty may change later
    // and reckonClosing compares the two. The value is price times lots times unit: 3501 × 2 × 10
    // = 70,020, with 1 where the unit is missing.
    return closableParts(holding).map(({ td_close, qty }) => ({
      ...{ kid: `${textOf(holding[F.FN_KID])}_${td_close}`, projectid: holding[F.FN_PROJECTID], market, stkcode },
      ...{ stkName: holding[F.FN_STKNAME], bsflag, buysell, direction },
      opType: isBuy ? opTypeConst.Buy : opTypeConst.Sale,
      ...{ pricemode: PriceMode.FOLLOW_PRICE, pricetype, price, qty, most: qty, calcQty: qty, td_close },
      hedgeFlag: textOf(holding[F.FN_HEDGEFLAG]) || ftHedgeFlag.spec,
      ...{ schemeid: holding[F.FN_SCHEMEID] || 0, schemename: holding[F.FN_SCHEMENAME] || '' },
      ...{ money: 0, contrVal: mul(price, qty, numberOf(holding[F.FN_CONVERTUNIT]) || 1), remark: '', holding },
    }));
  });
}

/** What is closed pays no margin. */
export function reckonClosing(row: TradeRow): TradeRow {
  // Exactly the closable quantity is fine. With most at 5, 5 lots give no remark and 6 do.
  const { qty, most } = row;
  return { ...row, money: 0, remark: numberOf(qty) > numberOf(most) ? `超出可平数量${most}手` : '' };
}
