import type { Clock, LbmAnswer, RowOutcome, TradeRow } from '@ob/trade';
import { sendImported } from '../../imports/common/send-imported';

export interface ConditionSender {
  readonly clock: Clock;
  manageConditionOrder(order: TradeRow): Promise<LbmAnswer>;
}

/** One request an order, a few dozen at once. Each gets its outcome; `heard` is told of some before the others. */
export function sendConditions(
  sender: ConditionSender,
  orders: readonly TradeRow[],
  requestOf: (order: TradeRow) => TradeRow,
  heard?: (outcomes: readonly RowOutcome[]) => void,
): Promise<RowOutcome[]> {
  const send = async ({ params = {} }: { params?: object }) => [await sender.manageConditionOrder(params as TradeRow)];
  return sendImported({ clock: sender.clock, heard, send }, orders, (order) => ({ params: requestOf(order) }));
}
