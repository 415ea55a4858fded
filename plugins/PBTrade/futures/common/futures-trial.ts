import { numberOf, PriceMode, type TradeRow } from '@ob/trade';
import type { OrderModel } from '../../order-entry/common/order-model';
import type { OrderRulesRegistry } from '../../rules/common/registry';
import { futuresSides, isFourkey } from './futures-form';

/** What the risk rules are asked about: the order as it is, or one for each of the four buttons. */
export function trialRows(order: OrderModel, { futures }: OrderRulesRegistry): readonly TradeRow[] {
  if (!isFourkey(order)) return order.orderData;
  const { value, quote } = order;
  const priceOf = (side: (typeof futuresSides)[number]) => {
    if (value.priceMode !== PriceMode.MARKET_PRICE) return numberOf(order.priceOn(side));
    return numberOf(side.theme === 'buy' ? quote?.maxrisevalue : quote?.maxdownvalue);
  };
  return futuresSides.flatMap((side) =>
    futures.form.calcOrderData({ ...value, bsflag: side.value, price: priceOf(side) || 0 }),
  );
}
