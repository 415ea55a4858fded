import type { Api, LbmOptions } from '../../backend/common/api';
import { type LbmResult, TIMED_OUT } from '../../backend/common/calls';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { requestTimeout, type ViewMessenger } from './view-messages';

// Views call the back end by way of their window, which has the session and the connection.

const CALL = 'base.api.callLBMAsync';
const QUOTES = 'base.api.queryQuote';

/** What can be told over the line. */
export type ViewCallOptions = Omit<LbmOptions, 'callback' | 'stream'>;
type Securities = Parameters<Api['queryQuote']>[0];

interface Call {
  funcid: number | string;
  params: unknown;
  options: ViewCallOptions;
}

/** The window says when a call has failed; only a window that is gone lets the line run out of time. */
const grace = 10_000;

export async function callFromView(line: ViewMessenger, call: Call): Promise<LbmResult> {
  const { timeout = requestTimeout } = call.options;
  const limit = timeout > 50 ? timeout + grace : 2 ** 31 - 1;
  const { payload } = await line.request({ topic: CALL, payload: call }, limit);
  const result = Object(payload) as Partial<LbmResult>;
  if (result.funcid !== undefined) return { ...(result as LbmResult), req: null };
  // it may have been sent all the same
  return { req: null, jdata: null, data: [], funcid: call.funcid, errcode: TIMED_OUT, errmsg: textOf(result.errmsg) };
}

export async function quotesFromView(line: ViewMessenger, securities: Securities): Promise<TradeRow[]> {
  const { payload } = await line.request({ topic: QUOTES, payload: securities });
  return Array.isArray(payload) ? payload : [];
}

/** What a window answers to the calls of its views, by topic. */
export function answersToCalls(
  api: Pick<Api, 'callLBMAsync' | 'queryQuote'>,
): Record<string, (payload: unknown) => Promise<unknown>> {
  return {
    async [CALL](call) {
      const { funcid, params, options } = call as Call;
      return { ...(await api.callLBMAsync(funcid, params, options)), req: null };
    },
    [QUOTES]: (securities) => api.queryQuote(securities as Securities),
  };
}
