import {
  errorOf,
  isRecord,
  type LbmAnswer,
  parseExactly,
  raceTimeout,
  TIMED_OUT,
  type TradeRow,
  textOf,
  unsentReason,
} from '@ob/trade';

// Other systems of the firm that the back end passes calls on to. They answer in JSON.

const LIMIT = 30_000;
/** Reports over many days take longer than a change. */
const QUERY_LIMIT = 120_000;

export interface QueryConnectorRequest {
  readonly system_id: number;
  readonly interface_id: number;
  readonly path?: string;
  /** POST unless told. */
  readonly method?: 'GET' | 'POST';
  readonly urlParams?: TradeRow;
  readonly body?: TradeRow;
  readonly headers?: TradeRow;
  readonly timeout?: number;
  /** Nothing changes by it, so that it may be asked again. Whatever is got is. */
  readonly isQuery?: boolean;
}

export type CallConnector = (
  funcid: number,
  params: TradeRow & { system_id: number; interface_id: number },
  answered: (request: unknown, answer: LbmAnswer) => void,
  limits: { timeout: number; replyOnTimeout: boolean; isQuery?: boolean; givesUpAfter?: number },
) => unknown;

/**
 * What the system answers, whether it refuses or not. Rejects when there is no answer, or none that can be read; `cause` is
 * the code of the error, and `TIMED_OUT` wherever nobody knows what the system has done. `heard` is told what it answers also when
 * that comes later.
 */
export function callQueryConnector(
  callConnector: CallConnector,
  request: QueryConnectorRequest,
  heard?: (told: TradeRow) => void,
): Promise<TradeRow> {
  const { system_id, interface_id, path, urlParams, body, headers, method = 'POST' } = request;
  const isQuery = request.isQuery ?? method === 'GET';
  const { timeout = isQuery ? QUERY_LIMIT : LIMIT } = request;
  const params = {
    ...{ system_id, interface_id, method },
    ...{ interface_path: path, url_params: urlParams, body, headers, timeout },
  };
  // what was to be changed and hasn't left in time never does
  const kind = isQuery ? { isQuery } : { givesUpAfter: timeout };
  const answering = new Promise<TradeRow>((resolve, reject) => {
    const answered = (_request: unknown, answer: LbmAnswer) => {
      const { errcode, errmsg } = errorOf(answer) ?? { errcode: 0, errmsg: '' };
      const reason = answer.isUnsent ? unsentReason(errmsg) : errmsg;
      if (errcode || !answer.data) return reject(new Error(reason || '服务没有应答', { cause: errcode || TIMED_OUT }));
      try {
        const text = isRecord(answer.data) ? textOf(answer.data['data']) : '';
        const told: unknown = text ? parseExactly(text) : {};
        resolve(isRecord(told) ? told : {});
      } catch (error) {
        reject(new Error(String(error), { cause: TIMED_OUT }));
      }
    };
    // whoever is told that time is up hears of nothing more
    callConnector(interface_id, params, answered, { timeout, replyOnTimeout: !heard, ...kind });
  });
  if (!heard) return answering;
  void answering.then(heard, () => {});
  return raceTimeout(answering, timeout, () => {
    throw new Error('服务没有应答', { cause: TIMED_OUT });
  });
}

/** The `data` of an answer. Throws what the system says when it refuses. */
export function dataOf({ errorCode, errorMsg, data }: TradeRow): unknown {
  if (textOf(errorCode) !== '0') throw new Error(textOf(errorMsg) || `错误码${textOf(errorCode) || '缺失'}`);
  return data;
}
