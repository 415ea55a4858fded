import type { BookTarget, CachedQuote, LinkSettings } from '@ob/trade';
import {
  add,
  Deci,
  div,
  ftBuySellFlag,
  ftDirection,
  futures_price_click,
  getFtBuySellAndDirection,
  levels,
  mul,
  numberOf,
  opTypeConst,
  round,
  sub,
} from '@ob/trade';
import type { OrderModel } from '../../order-entry/common/order-model';
import { futuresFlagOf, isFourkey } from './futures-form';

// The book of a futures contract. Exchanges tell the best price of either side only: the levels behind it are the next
// prices that there can be, without volumes.

export interface ContractSteps {
  readonly priceunit: number;
  readonly precision: number;
}

export function withLevels(quote: CachedQuote, { priceunit, precision }: ContractSteps): CachedQuote {
  const { maxrisevalue, maxdownvalue } = quote;
  const [highest, lowest] = [numberOf(maxrisevalue) || Number.POSITIVE_INFINITY, numberOf(maxdownvalue) || 0];
  const made: Record<string, number> = {};
  for (const side of ['buy', 'sale'] as const) {
    const best = numberOf(quote[`${side}price1`]) || 0;
    for (const level of levels) {
      const away = mul(level - 1, priceunit);
      const price = best ? round(side === 'buy' ? sub(best, away) : add(best, away), precision) : 0;
      made[`${side}price${level}`] = price > highest || price < lowest ? 0 : price;
      if (level > 1) made[`${side}volume${level}`] = 0;
    }
  }
  return { ...quote, ...made };
}

const { GETPRICE, GETPRICE_CHANGE, DO_ORDER, DONT_ORDER } = futures_price_click;

/** Until the user wants it otherwise: one click orders against the level, two only take its price. */
export const futuresClicks: LinkSettings = {
  ...{ PriSingleClick1: GETPRICE_CHANGE, PriSingleClick2: DO_ORDER },
  ...{ PriDblClick1: GETPRICE, PriDblClick2: DONT_ORDER },
};

/** Where clicks on the book go. With four buttons they open a position, on the side that the settings say. */
export function futuresTarget(order: OrderModel): BookTarget {
  const { Buy, Sell } = ftBuySellFlag;
  const take = (buysell: string) => {
    const { direction } = getFtBuySellAndDirection(order.form.values.opType);
    order.takeSide(futuresFlagOf(buysell, isFourkey(order) ? ftDirection.Open : direction));
  };
  return {
    get isPriceLocked() {
      return order.isPriceLocked;
    },
    takePrice: (price) => order.takePrice(price),
    takeSide: (against) => take(against === opTypeConst.Buy ? Buy : Sell),
    keepSide: (against) => isFourkey(order) && take(against === opTypeConst.Buy ? Sell : Buy),
    sendClicked: () => order.sendClicked(),
  };
}

/** By how much the last price differs from the last day's settlement, in per cent. '' where one of them is missing. */
export function riseOf(quote: CachedQuote): string {
  const [last, before] = [quote.lastprice, quote['presettprice']].map((price) => numberOf(price) || 0) as [
    number,
    number,
  ];
  return last && before ? `${new Deci(div(sub(last, before), before)).mul(100).toNumber().toFixed(2)}%` : '';
}
