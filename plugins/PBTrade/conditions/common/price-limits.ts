import { numberOf, PriceMode, type TradeCache } from '@ob/trade';
import { beyondLimit } from '../../confirm-popups/common/price-fault';
import type { ConditionRow } from './condition-row';

const NAMED = 3;

/**
 * Which orders the exchange would throw out if they fired today, or ''. Another day has other limits, so that it is for the
 * user to say whether he means it.
 */
export function beyondLimits(cache: Pick<TradeCache, 'quote'>, rows: readonly ConditionRow[]): string {
  const faults = rows.flatMap(({ market, stkcode, stkname, price_mode, price: text }) => {
    if (price_mode !== PriceMode.LIMIT_PRICE || !stkcode) return [];
    const price = numberOf(text) || 0;
    const fault = beyondLimit(cache, market, stkcode, price);
    return fault ? [`${stkname || stkcode}的价格${price}${fault}`] : [];
  });
  if (!faults.length) return '';
  const more = faults.length > NAMED ? `等${faults.length}条` : '';
  return `${faults.slice(0, NAMED).join('，')}${more}，若今日触发，委托会被交易所作废。`;
}
