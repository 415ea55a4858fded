import type { LbmOptions } from '../../backend/common/api';
import { ANSWER_LIMIT, type LbmResult, TIMED_OUT } from '../../backend/common/calls';
import { SentOnce } from '../../backend/common/sent-once';
import { api } from '../../backend/page/backend';
import { systemClock } from '../../core/common/clock';
import { askReader } from '../../core/common/presses';
import { confirm } from '../../ui/page/kit/confirm';

const AGAIN = '上一次相同的提交没有收到应答，可能已经生效。请先核对，确定再次提交？';
const ask = () => askReader(() => confirm({ message: AGAIN, confirmText: '再次提交' }), systemClock);
const changes = new SentOnce(ask, globalThis.sessionStorage);
const unknown: LbmResult = { errcode: TIMED_OUT, errmsg: '', data: [], req: null, jdata: null, funcid: 0 };

/**
 * The same for changes that go to the firm in a way of their own. `call` answers `TIMED_OUT` when nobody knows what became of it, and
 * `unknown` is such an answer. With it the next page asks, too.
 */
export const sendOnce = <T extends Pick<LbmResult, 'errcode'>>(
  funcid: number,
  params: object,
  call: () => Promise<T>,
  unknown: T | undefined,
): Promise<T> => changes.send(funcid, params, call, unknown);

const limits: LbmOptions = { timeout: ANSWER_LIMIT, givesUpAfter: ANSWER_LIMIT };

/** Has the firm change what a user has filled in. After a silence the same thing isn't sent again unasked. */
export const sendChange = (funcid: number, params: object, options?: LbmOptions): Promise<LbmResult> =>
  changes.send(
    funcid,
    params,
    (heard) => {
      const callback = (answer: LbmResult) => {
        heard(answer);
        options?.callback?.(answer);
      };
      return api.callLBMAsync(funcid, params, { ...limits, ...options, callback });
    },
    unknown,
  );
