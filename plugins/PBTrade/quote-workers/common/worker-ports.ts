import { isRecord, type Port, type ToWorker, type TradeRow, type WorkerStart } from '@ob/trade';

/** Begins with the window's READY, and hands over each request from then on. Answers go to all ports that were given. */
export function runOnPorts(
  port: Port,
  begin: (start: WorkerStart, ports: readonly Port[]) => (request: TradeRow) => void,
): void {
  let request: ((request: TradeRow) => void) | undefined;
  const ports: Port[] = [port];
  port.onMessage((data, attached) => {
    const message = data as ToWorker;
    for (const one of attached) {
      ports.push(one);
      one.onClose(() => ports.splice(ports.indexOf(one), 1));
    }
    if (message.type === 'READY') request ??= begin(message.payload, ports);
    else if (message.type === 'REQUEST' && isRecord(message.payload)) request?.(message.payload);
  });
}
