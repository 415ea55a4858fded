import { Deci, numberOf, type TradeCache, type TradeRow, textOf } from '@ob/trade';

const ASK = '如继续下单, 会导致交易废单, 请核实。';

/** Where a price is beyond the day's limits: how it is, in words. */
export function beyondLimit(cache: Pick<TradeCache, 'quote'>, market: string, stkcode: string, price: number): string {
  const { maxrisevalue, maxdownvalue } = cache.quote(market, stkcode) ?? {};
  const [highest, lowest] = [numberOf(maxrisevalue), numberOf(maxdownvalue)];
  if (highest > 0 && price > highest) return `高于今日涨停价${highest}`;
  return price < lowest ? `低于今日跌停价${lowest}` : '';
}

/**
 * What the exchange would refuse a limit price for. The user may know better. The day's limits hold all day: those of a
 * quote that has stopped still tell, and that no newer one comes is told beside it.
 */
export function priceFault(cache: Pick<TradeCache, 'stock' | 'quote'>, row: TradeRow, step = 0): string {
  const [market, stkcode, price] = [textOf(row['market']), textOf(row['stkcode']), numberOf(row['price'])];
  if (beyondLimit(cache, market, stkcode, price)) return `指定价格超过涨跌停, ${ASK}`;
  const tick = step || numberOf(cache.stock(market, stkcode)?.priceunit) || 0;
  return !isWhole(price, tick) ? `价格不符合最小变动单位, ${ASK}` : '';
}

/** Of a price or a quantity: whether it is in whole units, as far as there are any. */
export const isWhole = (value: number, unit: number): boolean =>
  !(unit > 0) || Number.isInteger(new Deci(value).div(unit).round(8).toNumber());
