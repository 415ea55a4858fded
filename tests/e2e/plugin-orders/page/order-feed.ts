import { MsgManager, type TradeRow } from '@ob/renderer';

/** What a view asks the window for. */
export const ordersSoFar = 'orders.all';

interface Bridge {
  ipc: { channel(name: string): { postMessage(data: unknown): void } };
}

/** Whoever keeps the day's records in this window says so: what was pushed until then has waited. */
export function startFeed(): void {
  const { ipc } = (window as unknown as { OB: Bridge }).OB;
  ipc.channel('sw-messages:agent').postMessage({ type: 'READY', payload: {} });
}

/** Hears the orders that the firm pushes, as they come: new ones and new values of known ones. */
export function onOrders(listener: (rows: TradeRow[]) => void) {
  return MsgManager.addDataHandler(MsgManager.dataType.FINAL, (message) => {
    const { topic, data } = Object(message) as { topic?: unknown; data?: unknown };
    if (topic === 'order' && Array.isArray(data)) listener(data as TradeRow[]);
  });
}
