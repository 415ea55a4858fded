import { numberOf, PriceMode, type TradeCache } from '@ob/trade';
import type { ConditionRow } from './condition-row';

const NAMED = 3;

/**
 * Which orders the exchange would throw out if they fired today, or ''. Another day has other limits, so that it is for the
 * user to say whether he means it.
 */
export function beyondLimits(cache: Pick<TradeCache, 'quote'>, rows: readonly ConditionRow[]): string {
  const faults = rows.flatMap(({ market, stkcode, stkname, price_mode, price: text }) => {
    if (price_mode !== PriceMode.LIMIT_PRICE || !stkcode) return [];
    const { maxrisevalue, maxdownvalue } = cache.quote(market, stkcode) ?? {};
    const [price, highest, lowest] = [text, maxrisevalue, maxdownvalue].map((value) => numberOf(value) || 0) as [
      number,
      number,
      number,
    ];
    const name = `${stkname || stkcode}的价格${price}`;
    if (highest > 0 && price > highest) return [`${name}高于今日涨停价${highest}`];
    return price < lowest ? [`${name}低于今日跌停价${lowest}`] : [];
  });
  if (!faults.length) return '';
  const more = faults.length > NAMED ? `等${faults.length}条` : '';
  return `${faults.slice(0, NAMED).join('，')}${more}，若今日触发，委托会被交易所作废。`;
}
