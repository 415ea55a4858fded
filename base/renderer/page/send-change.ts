import type { ConnectorParams, LbmOptions } from '../../backend/common/api';
import { ANSWER_LIMIT, type LbmResult, NOT_SENT, TIMED_OUT } from '../../backend/common/calls';
import { changeText, SentOnce } from '../../backend/common/sent-once';
import { api } from '../../backend/page/backend';
import { systemClock } from '../../core/common/clock';
import { askAgain, besideUntold, DONE_SINCE, MADE_BEFORE } from '../../core/common/doubts';
import { askReader } from '../../core/common/presses';
import { confirm } from '../../ui/page/kit/confirm';

const ask = (message: string) => confirm({ message, confirmText: '再次提交' });
const changes = new SentOnce((message) => askReader(() => ask(message), systemClock), globalThis.sessionStorage);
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

/**
 * `sendChange` for a form that stays open until the firm has what it adds: a record, an amount, a deal. What nobody has answered may be
 * there already: who has filled in something else since is asked before that is added, too.
 */
export function additionsOfForm(): typeof sendChange {
  let untold: { readonly sent: string; isMade: boolean } | undefined;
  return async (funcid, params, options) => {
    const sent = changeText(funcid, params);
    // who says no to the very same again is left with the try before it
    const last = untold?.sent === sent ? untold : { sent, isMade: false };
    if (untold && untold !== last) {
      const cameSince = await askAgain(besideUntold(untold), [params], ask, systemClock);
      const errmsg = cameSince ? (cameSince([params]).length ? MADE_BEFORE : '') : '未提交';
      if (errmsg) return { ...unknown, errcode: NOT_SENT, errmsg };
    }
    const callback = (answer: LbmResult) => {
      last.isMade ||= !answer.errcode;
      options?.callback?.(answer);
    };
    const answer = await sendChange(funcid, params, { ...options, callback });
    if (answer.errcode === TIMED_OUT) untold = last;
    // the next one of a form that goes on is meant
    else if (!answer.errcode) untold = undefined;
    return answer;
  };
}
