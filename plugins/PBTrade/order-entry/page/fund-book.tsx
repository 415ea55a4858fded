import { OrderBook } from '@ob/renderer';
import type { OrderModel } from '../common/order-model';

/** An issuer makes the price himself: none is clicked into a request to him. */
export function FundBook({ order }: { order: OrderModel }) {
  return <OrderBook source={order} target={order.clickTarget} />;
}
