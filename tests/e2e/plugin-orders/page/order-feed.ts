import { MsgManager, type TradeRow } from '@ob/renderer';

/** Hears the orders that the firm pushes, as they come: new ones and new values of known ones. */
export function onOrders(listener: (rows: TradeRow[]) => void) {
  return MsgManager.addDataHandler(MsgManager.dataType.FINAL, (message) => {
    const { topic, data } = Object(message) as { topic?: unknown; data?: unknown };
    if (topic === 'order' && Array.isArray(data)) listener(data as TradeRow[]);
  });
}
