import { systemClock, type TradeRow } from '@ob/trade';
import { followOutcomes, tellOutcomes, toast } from '@ob/ui';
import { type ConfirmationRequest, openConfirmation } from '../../confirm-popups/page/open-confirmation';
import { doubtAbout, orderHost, targetOrders } from '../../confirm-popups/page/send-order';
import { signedForReits } from '../../disclosures/page/disclosures';
import { orderRows, type RowOrderHost, type RowOrders as Sent } from '../common/order-rows';
import { exchangeHost } from './exchange-host';

export interface RowOrders extends Sent, Omit<ConfirmationRequest, 'rows' | 'isOptional' | 'tryRow' | 'confirmed'> {}

const host: RowOrderHost<RowOrders> = {
  ...{ clock: systemClock, exchange: exchangeHost, unanswered: new Set(), isSigned: signedForReits, doubtAbout },
  day: () => orderHost.day!(),
  placedSince: () => targetOrders.placedSince(),
  ask: (orders, answer) =>
    openConfirmation({ label: orders.caption, isKeptOpen: orders.pace !== undefined, ...orders, ...answer }),
  hint: (content) => void toast({ type: 'info', content }),
  follow: followOutcomes,
};

/**
 * Orders something for each ticked row, and tells once what became of them. Gives those that need nothing more, as the list
 * knows them: a row may stand for a `holding`, or for several.
 */
export async function orderWithConfirm(orders: RowOrders): Promise<readonly TradeRow[]> {
  const outcomes = tellOutcomes(orders.caption, await orderRows(host, orders));
  return outcomes.flatMap<TradeRow>((row) => (row['holding'] ?? row) as TradeRow | TradeRow[]);
}
