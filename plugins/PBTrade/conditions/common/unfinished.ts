import { type TradeRow, textOf } from '@ob/trade';
import { isUnconfirmed } from './condition-list';

const DIVIDEND = '分红送股';

/** After a dividend the price that an order waits for is another one. */
export const isOfDividend = (order: TradeRow): boolean => textOf(order['remark']).includes(DIVIDEND);

/** Orders that go on only once their user has agreed, those of dividends first. */
export function unfinishedOrders(orders: Iterable<TradeRow>): TradeRow[] {
  const waiting = [...orders].filter(isUnconfirmed);
  return [...waiting.filter(isOfDividend), ...waiting.filter((order) => !isOfDividend(order))];
}
