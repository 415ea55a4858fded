import type { CachedQuote } from '@ob/trade';
import { div, lastPrice, numberOf, opTypeConst, PriceMode, price_diff_type, type TradeRow, textOf } from '@ob/trade';
import { type ChosenPrice, pricedRow } from '../../confirm-popups/common/price-terms';
import type { RulesCache } from '../../rules/common/order-form';
import { offsetPrice } from '../../rules/common/price-offset';

/** How the securities of a basket are priced: all alike, each at its own quote. */
export interface TemplatePrice extends ChosenPrice {
  /** Away from that price, with its sign: in yuan, or in per cent of it. */
  readonly priceDiff: string;
  readonly priceDiffType: string;
}

/** A limit price begins where the followed one stands; an offset moves either. 0 while there is no quote. */
export function templatePriced(cache: RulesCache, row: TradeRow, choice: TemplatePrice): TradeRow {
  const { priceMode, priceDiff, priceDiffType } = choice;
  const isMarket = priceMode === PriceMode.MARKET_PRICE;
  const followed = pricedRow(cache, row, isMarket ? choice : { ...choice, priceMode: PriceMode.FOLLOW_PRICE });
  const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
  const quote = cache.quote(market, stkcode);
  const price = numberOf(followed['price']) || (quote ? lastPrice(quote as CachedQuote) : 0);
  const isRate = priceDiffType === price_diff_type.Ratio;
  const diff = isMarket ? 0 : numberOf(priceDiff) || 0;
  const offset = { isSale: row['opType'] === opTypeConst.Sale, isRate, offset: isRate ? div(diff, 100) : diff };
  return { ...followed, pricemode: priceMode, price: price && offsetPrice(cache, { market, stkcode }, price, offset) };
}
