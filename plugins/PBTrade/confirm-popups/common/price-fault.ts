import { Deci, numberOf, type TradeCache, type TradeRow, textOf } from '@ob/trade';

const ASK = '如继续下单, 会导致交易废单, 请核实。';

/**
 * What the exchange would refuse a limit price for. The user may know better. The day's limits hold all day: those of a
 * quote that has stopped still tell, and that no newer one comes is told beside it.
 */
export function priceFault(cache: Pick<TradeCache, 'stock' | 'quote'>, row: TradeRow, step = 0): string {
  const [market, stkcode, price] = [textOf(row['market']), textOf(row['stkcode']), numberOf(row['price'])];
  const { maxrisevalue, maxdownvalue } = cache.quote(market, stkcode) ?? {};
  const isOver = numberOf(maxrisevalue) > 0 && price > numberOf(maxrisevalue);
  if (isOver || price < (numberOf(maxdownvalue) || 0)) return `指定价格超过涨跌停, ${ASK}`;
  const tick = step || numberOf(cache.stock(market, stkcode)?.priceunit) || 0;
  return tick > 0 && !isWhole(price, tick) ? `价格不符合最小变动单位, ${ASK}` : '';
}

function isWhole(price: number, tick: number): boolean {
  return Number.isInteger(new Deci(price).div(tick).round(8).toNumber());
}
