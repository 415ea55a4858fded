import type { ConnectorParams, LbmOptions } from '../../backend/common/api';
import { ANSWER_LIMIT, type LbmResult, NOT_SENT, TIMED_OUT } from '../../backend/common/calls';
import { SentOnce } from '../../backend/common/sent-once';
import { api } from '../../backend/page/backend';
import { systemClock } from '../../core/common/clock';
import { DONE_SINCE } from '../../core/common/doubts';
import { askReader } from '../../core/common/presses';
import { confirm } from '../../ui/page/kit/confirm';

const ask = (message: string) => askReader(() => confirm({ message, confirmText: '再次提交' }), systemClock);
const changes = new SentOnce(ask, globalThis.sessionStorage);
const unknown: LbmResult = { errcode: TIMED_OUT, errmsg: '', data: [], req: null, jdata: null, funcid: 0 };

/**
 * The same for changes that go to the firm in a way of their own. `call` answers `TIMED_OUT` when nobody knows what became of it, and
 * tells `heard` what comes later. `unknown` is such an answer. With it the next page asks, too.
 */
export const sendOnce = <T extends Pick<LbmResult, 'errcode'>>(
  funcid: number,
  params: object,
  call: (heard: (answer: Pick<T, 'errcode'>) => void) => Promise<T>,
  unknown: T | undefined,
  doneSince?: T,
): Promise<T> => changes.send(funcid, params, call, unknown, doneSince);

/** The same for another system of the firm. `read`: what it has answered, or `TIMED_OUT` where that says nothing. */
export const sendChangeTo = <T extends Pick<LbmResult, 'errcode'>>(
  request: ConnectorParams & { readonly params: object },
  read: (answer: unknown) => T,
): Promise<T> =>
  sendOnce(
    Number(request.interface_id),
    request.params,
    async (heard) => read(await api.callConnectorAsync({ ...request, callback: (answer) => heard(read(answer)) })),
    read(undefined),
    read({ errcode: NOT_SENT, errmsg: DONE_SINCE, isUnsent: true }),
  );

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
