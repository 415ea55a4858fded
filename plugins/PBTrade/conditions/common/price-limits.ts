import { businessProps, isHKMarket, numberOf, PriceMode, type TradeCache } from '@ob/trade';
import { beyondLimit, isWhole } from '../../confirm-popups/common/price-fault';
import type { ConditionRow } from './condition-row';

const NAMED = 3;
type Cache = Pick<TradeCache, 'quote' | 'stock'>;

/**
 * Which orders the exchange would throw out if they fired today, or ''. Another day has other limits, so that it is for the
 * user to say whether he means it.
 */
export function thrownOutToday(cache: Cache, rows: readonly ConditionRow[]): string {
  const faults = rows.flatMap((row) => {
    const fault = row.stkcode && (priceFault(cache, row) || quantityFault(cache, row));
    return fault ? [`${row.stkname || row.stkcode}的${fault}`] : [];
  });
  if (!faults.length) return '';
  const more = faults.length > NAMED ? `等${faults.length}条` : '';
  return `${faults.slice(0, NAMED).join('，')}${more}，若今日触发，委托会被交易所作废。`;
}

function priceFault(cache: Cache, { market, stkcode, price_mode, price: text }: ConditionRow): string {
  if (price_mode !== PriceMode.LIMIT_PRICE) return '';
  const price = numberOf(text) || 0;
  const fault = beyondLimit(cache, market, stkcode, price);
  if (fault) return `价格${price}${fault}`;
  // Hong Kong's steps grow with its prices
  const step = isHKMarket(market) ? 0 : numberOf(cache.stock(market, stkcode)?.priceunit) || 0;
  return isWhole(price, step) ? '' : `价格${price}不是最小变动单位${step}的整数倍`;
}

/** What is sold may be what is left. */
function quantityFault(cache: Cache, { market, stkcode, bsflag, qty: text }: ConditionRow): string {
  const qty = numberOf(text) || 0;
  const { buyunit = 0, minbuyqty = 0 } = cache.stock(market, stkcode) ?? {};
  if (!qty || businessProps[bsflag]?.direction !== 'B') return '';
  if (qty < minbuyqty) return `数量${qty}低于最小交易数量${minbuyqty}`;
  return isWhole(qty, buyunit) ? '' : `数量${qty}不是${buyunit}的整数倍`;
}
