import { IPC_EVENTS } from '../../core/common/ipc-events';
import { safeJSONParse } from '../../core/common/json';
import type { Disposable } from '../../core/common/lifecycle';
import { isRecord, type TradeRow } from '../../core/common/trade/row';
import { pageContext } from './page-context';

/** One that does not answer has nothing to say. */
const ANSWER_LIMIT = 1000;

/** The clock of the automatic chases. It counts in the main process, and says here when one is due. */
export const chaseQueue = {
  tell(message: { method: string } & TradeRow): void {
    pageContext().ipc.send(IPC_EVENTS.pb.AutoAddOrderQueue, JSON.stringify(message));
  },

  onRequest(listener: (request: TradeRow) => void): Disposable {
    return pageContext().ipc.on(IPC_EVENTS.pb.ReqAutoAddOrderRmi, (_event, text) => listener(read(text)));
  },

  /** How many chases wait in it. */
  size(): Promise<number> {
    const { ipc } = pageContext();
    return new Promise((resolve) => {
      const end = (size: number) => {
        clearTimeout(limit);
        answered.dispose();
        resolve(size);
      };
      const limit = setTimeout(end, ANSWER_LIMIT, 0);
      const answered = ipc.on(IPC_EVENTS.pb.ResAutoAddOrderData, (_event, text) =>
        end(Number(read(text)['size']) || 0),
      );
      ipc.send(IPC_EVENTS.pb.ReqAutoAddOrderData, '{}');
    });
  },
};

function read(text: unknown): TradeRow {
  const value = typeof text === 'string' ? safeJSONParse(text) : text;
  return isRecord(value) ? value : {};
}
