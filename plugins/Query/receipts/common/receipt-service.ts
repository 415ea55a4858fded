import { errorOf, isRecord, type LbmAnswer, PB_LBM, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';

// The firm's service that mails receipts by itself. The back end passes calls on to it; it answers in JSON.

const LIMIT = 30_000;

export interface ReceiptRequest {
  readonly interface_id: number;
  readonly system_id?: number;
  readonly path?: string;
  readonly method?: 'GET' | 'POST';
  readonly urlParams?: TradeRow;
  readonly body?: TradeRow;
  readonly timeout?: number;
}

export type CallConnector = (
  funcid: number,
  params: TradeRow & { system_id: number; interface_id: number },
  answered: (request: unknown, answer: LbmAnswer) => void,
  limits: { timeout: number; replyOnTimeout: boolean; isQuery?: boolean; givesUpAfter?: number },
) => unknown;

/**
 * What the service answers. Rejects when there is no answer, or none that can be read; `cause` is the code of the
 * error, and `TIMED_OUT` wherever nobody knows what the service has done.
 */
export function callReceiptInterface(callConnector: CallConnector, request: ReceiptRequest): Promise<TradeRow> {
  const { interface_id, path, urlParams, body, method = 'GET', timeout = LIMIT } = request;
  const system_id = request.system_id ?? PB_LBM.RECEIPT_SENDING_SENTING_SYSTEM;
  const params = {
    ...{ system_id, interface_id, method },
    ...{ interface_path: path, url_params: urlParams, body, timeout },
  };
  // what was to be changed and hasn't left in time never does
  const kind = method === 'GET' ? { isQuery: true } : { givesUpAfter: timeout };
  return new Promise((resolve, reject) => {
    const answered = (_request: unknown, answer: LbmAnswer) => {
      const { errcode, errmsg } = errorOf(answer) ?? { errcode: 0, errmsg: '' };
      if (errcode || !answer.data) return reject(new Error(errmsg || '服务没有应答', { cause: errcode || TIMED_OUT }));
      try {
        const text = isRecord(answer.data) ? textOf(answer.data['data']) : '';
        const told: unknown = text ? JSON.parse(text) : {};
        resolve(isRecord(told) ? told : {});
      } catch (error) {
        reject(new Error(String(error), { cause: TIMED_OUT }));
      }
    };
    callConnector(interface_id, params, answered, { timeout, replyOnTimeout: true, ...kind });
  });
}
