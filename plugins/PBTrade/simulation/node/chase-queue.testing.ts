import type { Clock } from '@ob/trade';
import { serveAutoAddOrder } from '../../../../app/node/auto-add-order';
import { IPC_EVENTS } from '../../../../base/core/common/ipc-events';
import { testBus } from '../../../../shared/common/bus.testing';

/** The main process's count of chases, which goes on while the window's page is loaded anew. */
export function openChaseQueue(clock: Clock) {
  const bus = testBus();
  const [main, page] = [bus.place(0).ipc, bus.place(1).ipc];
  const served = serveAutoAddOrder(main, clock, () => page.id);
  return {
    tell: (message: object) => page.send(IPC_EVENTS.pb.AutoAddOrderQueue, JSON.stringify(message)),
    onRequest: (listener: (request: Record<string, unknown>) => void) =>
      page.on(IPC_EVENTS.pb.ReqAutoAddOrderRmi, (_event, text) => listener(JSON.parse(String(text)))),
    dispose: () => served.dispose(),
  };
}
