import { type AnswerCallback, type ConnectorRequest, type LbmAnswer, NOT_SENT } from '../../backend/common/calls';
import {
  type CallOptions,
  limitOf,
  MsgManager,
  type MsgManagerHost,
  multiRespFundId,
} from '../../backend/common/msg-manager';
import type { SessionRecord } from '../../backend/common/session-record';
import type { Clock } from '../../core/common/clock';
import { type Disposable, DisposableStore, toDisposable } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { type Departure, departures, Transit } from '../../core/common/transit';
import type { WindowEvents } from './view-events';
import type { PartAnswer } from './view-held';
import type { ViewMessenger } from './view-messages';

// Views call the back end by way of their window, which has the session and the connection.

const CALL = 'base.api.call';
const ANSWER = 'base.api.answer';
const END = 'base.api.end';

type Kind = 'callBiz' | 'callConnector';

interface Call {
  kind: Kind;
  msgID: string;
  sent: Departure;
  funcid: number | string;
  params: unknown;
  options: Omit<CallOptions, 'stream'>;
  isAwaited: boolean;
  isStream: boolean;
}

interface Waiting {
  request: ConnectorRequest;
  callback: AnswerCallback;
  goesOn: boolean;
}

/**
 * The message manager of a view. Its calls are its window's, so that they wait, fail and are given up as every call is;
 * and whoever listens to it hears what happens in the window. What is emitted here is heard here.
 */
export class ViewMessages extends MsgManager {
  private readonly waiting = new Map<string, Waiting>();
  private readonly clock: Clock;
  private readonly departure: () => Departure;

  constructor(
    user: SessionRecord,
    host: Omit<MsgManagerHost, 'road'>,
    private readonly line: Pick<ViewMessenger, 'postMessage' | 'onTopic'>,
    private readonly events: WindowEvents,
  ) {
    super(user, { ...host, road: { send() {}, onUnsent: never, onReadyChange: never } });
    this.clock = host.clock;
    this.departure = departures(host.clock);
    line.onTopic(ANSWER, ({ payload }) => {
      const { msgID, answer } = payload as { msgID: string; answer: LbmAnswer };
      this.answered(msgID, answer);
    });
  }

  override callBiz(funcid: number | string, params: unknown, callback?: AnswerCallback, options?: CallOptions) {
    return this.byWindow('callBiz', funcid, params, callback, options);
  }

  override callConnector(funcid: number | string, params: unknown, callback?: AnswerCallback, options?: CallOptions) {
    return this.byWindow('callConnector', funcid, params, callback, options);
  }

  override on<T = unknown>(event: string, listener: (value: T) => void): Disposable {
    const listening = new DisposableStore();
    listening.add(super.on(event, listener));
    listening.add(this.events.on('messages', event, listener as (value: unknown) => void));
    return listening;
  }

  private byWindow(
    kind: Kind,
    funcid: number | string,
    params: unknown,
    callback?: AnswerCallback,
    { stream, ...options }: CallOptions = {},
  ): ConnectorRequest {
    const request = this.request(funcid, params, options);
    const { msgID } = request;
    const isStream = Boolean(stream);
    const isMulti = !isStream && multiRespFundId.has(Number(funcid));
    if (callback) this.waiting.set(msgID, { request, callback, goesOn: isStream || isMulti });
    if (isMulti) this.clock.after(options.timeout || longestAnswers, () => this.waiting.delete(msgID));
    stream?.add(
      toDisposable(() => {
        this.waiting.delete(msgID);
        this.line.postMessage({ topic: END, payload: msgID });
      }),
    );
    // the session is the window's, the page on show the view's own
    const { g_third_menuid } = this.user.PB_GPARAMS;
    const gparams = { ...(g_third_menuid && { g_third_menuid }), ...options.gparams };
    const call: Call = {
      ...{ kind, msgID, sent: this.departure(), funcid, params, options: { ...options, gparams } },
      ...{ isAwaited: Boolean(callback), isStream },
    };
    this.line.postMessage({ topic: CALL, payload: call });
    return request;
  }

  private answered(msgID: string, answer: LbmAnswer): void {
    const call = this.waiting.get(msgID);
    if (!call) return;
    if (!call.goesOn) this.waiting.delete(msgID);
    try {
      call.callback(call.request, answer);
    } catch (error) {
      processLog.error('[PBAgent] the caller failed at its answer', call.request.data.funcid, msgID, error);
    }
  }
}

const never = () => ({ dispose() {} });
/** For calls that are answered in several deliveries. */
const longestAnswers = 120_000;
/** So much sooner the window gives a call up, so that the view has heard why when its own caller's time is over. */
const lead = 250;

/** What a window does for the calls of its views, by topic. */
export function answersToCalls(messages: Pick<MsgManager, Kind>, clock: Clock): Record<string, PartAnswer> {
  const transit = new Transit(clock);
  return {
    [CALL](payload, held, tell) {
      const { kind, msgID, sent, funcid, params, options, isAwaited, isStream } = payload as Call;
      const answered = (answer: LbmAnswer) => tell({ topic: ANSWER, payload: { msgID, answer } });
      const late = transit.late(sent);
      // most pages say only when they want to hear of it, or nothing
      const latest = options.givesUpAfter ?? (isAwaited ? limitOf(options.timeout) : undefined);
      const [timeout, givesUpAfter] = [options.timeout, latest].map(
        (limit) => limit && limit - late - Math.min(lead, limit / 4),
      );
      if (givesUpAfter !== undefined && givesUpAfter <= 0) {
        processLog.warn('[view] a call came too late to be sent', funcid, msgID);
        return answered({
          reqmsgid: msgID,
          errcode: NOT_SENT,
          errmsg: '主窗口繁忙，请求未发送，请稍后重试',
          isUnsent: true,
        });
      }
      const stream = isStream ? new DisposableStore() : undefined;
      if (stream) held.hold(msgID, stream);
      const callback: AnswerCallback = (_request, answer) => answered(answer);
      messages[kind](funcid, params, isAwaited ? callback : undefined, {
        ...{ ...options, timeout, givesUpAfter, stream, msgID },
      });
    },
    [END]: (payload, held) => held.drop(String(payload)),
  };
}
