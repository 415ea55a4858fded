import type { BridgeGlobals } from '../../../shared/page/bridge';
import type { ConnectorParams, LbmOptions } from '../../backend/common/api';
import { ANSWER_LIMIT, type LbmResult, NOT_SENT, TIMED_OUT } from '../../backend/common/calls';
import { changeText, SentOnce } from '../../backend/common/sent-once';
import { api } from '../../backend/page/backend';
import { systemClock } from '../../core/common/clock';
import { askAgain, besideUntold, DONE_SINCE, MADE_BEFORE } from '../../core/common/doubts';
import { keptDoubts } from '../../core/common/kept-doubts';
import { askReader } from '../../core/common/presses';
import { confirm } from '../../ui/page/kit/confirm';
import { serverClock } from './server-clock';

const ask = (message: string) => confirm({ message, confirmText: '再次提交' });
const config = () => (globalThis as unknown as BridgeGlobals).OB.config;
const kept = keptDoubts(
  {
    keys: () => Object.keys(config().state().data),
    getItem: (key) => config().get(key),
    setItem: (key, day) => config().set(key, day),
    removeItem: (key) => config().delete(key),
  },
  () => serverClock.dayToKeep,
  'Change',
  (day) => serverClock.mayBeToday(day),
);
const changes = new SentOnce((message) => askReader(() => ask(message), systemClock), kept);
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

type Changed = Pick<LbmResult, 'errcode'>;
type Heard = (answer: Changed) => void;

/** Why nothing went out, as another system of the firm would be read. */
const unsentBy =
  <T>(read: (answer: unknown) => T) =>
  (errmsg: string): T =>
    read({ errcode: NOT_SENT, errmsg, isUnsent: true });

/**
 * The same for another system of the firm. `read`: what it has answered, or `TIMED_OUT` where that says nothing. `hear` is told what
 * comes later, too.
 */
export const sendChangeTo = <T extends Changed>(
  request: ConnectorParams & { readonly params: object },
  read: (answer: unknown) => T,
  hear?: Heard,
): Promise<T> =>
  sendOnce(
    Number(request.interface_id),
    request.params,
    async (heard) => {
      const callback = (told: unknown) => {
        const answer = read(told);
        heard(answer);
        hear?.(answer);
      };
      return read(await api.callConnectorAsync({ ...request, callback }));
    },
    read(undefined),
    unsentBy(read)(DONE_SINCE),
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
  const add = besideTriesOfForm();
  return (funcid, params, options) => {
    const send = (hear: Heard) => {
      const callback = (answer: LbmResult) => {
        hear(answer);
        options?.callback?.(answer);
      };
      return sendChange(funcid, params, { ...options, callback });
    };
    return add(changeText(funcid, params), send, (errmsg) => ({ ...unknown, errcode: NOT_SENT, errmsg }));
  };
}

/** The same for what a form adds in another system of the firm. */
export function additionsOfFormTo(): typeof sendChangeTo {
  const add = besideTriesOfForm();
  return (request, read) =>
    add(
      changeText(Number(request.interface_id), request.params),
      (hear) => sendChangeTo(request, read, hear),
      unsentBy(read),
    );
}

function besideTriesOfForm() {
  let untold: { readonly sent: string; isMade: boolean } | undefined;
  return async <T extends Changed>(
    sent: string,
    send: (hear: Heard) => Promise<T>,
    unsent: (errmsg: string) => T,
  ): Promise<T> => {
    // who says no to the very same again is left with the try before it
    const last = untold?.sent === sent ? untold : { sent, isMade: false };
    if (untold && untold !== last) {
      const cameSince = await askAgain(besideUntold(untold), [sent], ask, systemClock);
      const errmsg = cameSince ? (cameSince([sent]).length ? MADE_BEFORE : '') : '未提交';
      if (errmsg) return unsent(errmsg);
    }
    const answer = await send(({ errcode }) => {
      last.isMade ||= !errcode;
    });
    if (answer.errcode === TIMED_OUT) untold = last;
    // the next one of a form that goes on is meant
    else if (!answer.errcode) untold = undefined;
    return answer;
  };
}
