import type { Answer } from '../../core/common/dataset';
import type { TradeRow } from '../../core/common/trade/row';
import type { CommonParams } from './session-record';

/** A call of the back end, as its caller gets it back. */
export interface ConnectorRequest {
  topic: string;
  /** Milliseconds since 1970. */
  reqtime: number;
  /** The answer's `reqmsgid`. */
  msgID: string;
  data: {
    method: string;
    funcid: number | string;
    jgparams: CommonParams;
    jparams: unknown;
  };
}

/** What came back. Answers in JSON call the error `errno`, binary ones and those that were never sent `errcode`. */
export interface LbmAnswer extends Answer {
  reqmsgid?: string;
  funcid?: number | string;
  errcode?: number;
  errno?: number;
  errmsg?: string;
  /** It never left this machine, and never will. The firm's own refusals may have the code `NOT_SENT` too. */
  isUnsent?: boolean;
  /** Of an outcome that is unknown: what is heard of it next, which may be that it still is. */
  later?: Promise<LbmAnswer>;
  /** Whether a large answer was sent ("remote") or came from the copy on disk. */
  zipdata?: 'remote' | 'local';
}

export type AnswerCallback = (request: ConnectorRequest, answer: LbmAnswer) => void;

export interface LbmResult {
  req: ConnectorRequest | null;
  jdata: LbmAnswer | null;
  /** The records of the answer's table, or a list of records for each of its tables. */
  data: TradeRow[] | TradeRow[][];
  funcid: number | string;
  /** 0 is success, -1 a call that was not sent, -109999 one whose answer did not come in time. */
  errcode: number;
  errmsg: string;
}

export const NOT_SENT = -1;
export const TIMED_OUT = -109999;

/**
 * So long users and services wait for what they ask the firm to change. What has not left by then never does: prices and
 * minds have changed. Otherwise its fate is unknown, and they may go on: what comes later is told in the notice centre and
 * by the pushes.
 */
export const ANSWER_LIMIT = 10_000;

export function timeoutText(funcid: number | string): string {
  return `数据查询超时[funcid: ${funcid}]`;
}

/** What the log says of a call that never left, and what users read of it. */
const unsentReasons: Readonly<Record<string, string>> = {
  会话已失效: '登录已失效，请求未发送。请退出登录，重新登录并核对后再操作',
  数据查询公参不存在: '尚未登录，请求未发送。请登录后再操作',
};

/** The words before which a call that never left has marks for the log. */
export function unsentReason(errmsg = ''): string {
  const reason = errmsg.replace(/^(\[[^\]]*\])+/, '');
  return unsentReasons[reason] ?? reason;
}
