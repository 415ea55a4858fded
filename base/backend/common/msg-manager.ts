import type { Channel } from '../../../shell/common/types';
import type { Clock } from '../../core/common/clock';
import { type Disposable, type DisposableStore, Emitter, type Event, toDisposable } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { errorText } from '../../core/common/text';
import { isRecord } from '../../core/common/trade/row';
import { PB_LBM, PB_TOPIC } from '../../core/common/vocabulary/function-ids';
import { convertRequest } from '../../schema/common/convert';
import type { Row } from '../../schema/common/records';
import { isBinaryCall } from '../../schema/common/requests';
import { type AnswerCallback, type ConnectorRequest, type LbmAnswer, NOT_SENT, TIMED_OUT, timeoutText } from './calls';
import {
  type AgentMessage,
  type ApiMessage,
  callOf,
  type FromPushSide,
  newMessageId,
  RECORDS_STORED,
} from './envelope';
import { MSG_EVENTS } from './msg-events';
import { CALL_TYPE, type CommonParams, type SessionRecord } from './session-record';
import { type SessionMirror, SessionSetters } from './session-setters';
import type { TimeoutReport } from './timeout-report';

/** The way to the back end. A call that it gives up is told in `onUnsent`, and is not sent later. */
export interface CallRoad {
  /** The call may leave within the next `left` milliseconds. */
  send(payload: ApiMessage['payload'], left?: number): void;
  readonly onUnsent: Event<Unsent>;
  /** False: what was sent until now will not be answered. */
  readonly onReadyChange: Event<boolean>;
}

export interface Unsent {
  payload: ApiMessage['payload'];
  why: 'full' | 'expired';
}

export interface MsgManagerHost {
  readonly clock: Clock;
  /** OB_CALL_HTTP, OB_CALLLBM_TIMEOUT */
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly road: CallRoad;
  /** `PUSH_CHANNELS.agent` */
  readonly agent?: Pick<Channel, 'postMessage'>;
  readonly mirror?: SessionMirror;
  readonly timeoutReport?: Pick<TimeoutReport, 'startTiming' | 'stopTiming'>;
}

export interface CallOptions {
  /** One of CALL_TYPE, or "http". */
  callType?: string;
  /** Common parameters that differ from the session's in this call. */
  gparams?: Partial<CommonParams>;
  /**
   * Milliseconds, two minutes unless given; up to 1000 there is no limit. OB_CALLLBM_TIMEOUT goes before it. A call that
   * has not been sent by then never is, and its caller hears that before he would hear of a time-out.
   */
  timeout?: number;
  /** Tells the caller that the time is over. Else a call that was sent goes on waiting, and a late answer arrives. */
  replyOnTimeout?: boolean;
  /**
   * The call changes nothing at the firm: when the line is lost before the answer, it is asked again on the next one.
   * Never for orders.
   */
  isQuery?: boolean;
  /** The caller tells its own caller after this many milliseconds what is known by then, though answers may still come. */
  givesUpAfter?: number;
  /** The id that the call has already, when it is made for another page. */
  msgID?: string;
  /** Answers keep coming until this store is disposed. Without it the first answer is the last. */
  stream?: DisposableStore;
}

interface Pending {
  request: ConnectorRequest;
  callback: AnswerCallback;
  /** Whether another answer may follow. */
  goesOn: boolean;
  answered: boolean;
  timer?: Disposable;
  /** Of queries. */
  askAgain?: () => void;
  /** How often it was asked again. */
  repeats: number;
}

/** These run before there is a session. */
const sessionFree = new Set<number>([
  PB_LBM.USER_PRE_LOGIN_CHECK,
  PB_LBM.USER_LOGIN,
  PB_LBM.USER_AUTO_REGISTER,
  PB_LBM.QUERY_CLIENT_VERSION,
]);

/** These are answered in several deliveries, which their callers count, until the call's time is over. */
export const multiRespFundId: ReadonlySet<number> = new Set<number>([
  PB_LBM.INSTR_ORDER_MULTI_MIN,
  PB_LBM.INSTR_ORDER_CANCEL_MULTI_MIN,
]);

/**
 * Sends a window's calls to the back end and brings the answers to those who called, and is where the window's parts
 * hear of logins, pushes and notices. A caller always gets an answer when it asked for a time limit: a call that can't
 * be sent is answered at once with the error code -1.
 */
export class MsgManager extends SessionSetters {
  readonly event = MSG_EVENTS;
  readonly dataType = PB_TOPIC;
  /** Whether this login is the user's first of the day. */
  todayFirstLogin = false;
  private readonly pending = new Map<string, Pending>();
  private readonly emitters = new Map<string, Emitter<unknown>>();

  constructor(
    user: SessionRecord,
    private readonly host: MsgManagerHost,
  ) {
    super(user, host.mirror);
    host.road.onUnsent((unsent) => this.dropped(unsent));
    host.road.onReadyChange((isReady) => isReady || this.lineLost());
  }

  /** A function's own call. Binary ones travel as frames, the others as JSON. */
  callBiz(funcid: number | string, params: unknown, callback?: AnswerCallback, options: CallOptions = {}) {
    const request = this.request(funcid, params, options);
    const isBinary = options.callType !== HTTP && isBinaryCall(Number(funcid));
    return this.submit(request, callback, isBinary, options);
  }

  /** A call that the back end forwards to another system. */
  callConnector(funcid: number | string, params: unknown, callback?: AnswerCallback, options: CallOptions = {}) {
    const overHttp = this.host.env['OB_CALL_HTTP'] === '1' && { callType: HTTP };
    const request = this.request(funcid, params, { ...options, ...overHttp });
    return this.submit(request, callback, false, options);
  }

  addCallBack(msgID: string, request: ConnectorRequest, callback: AnswerCallback): void {
    const goesOn = multiRespFundId.has(Number(request.data.funcid));
    this.pending.set(msgID, { request, callback, goesOn, answered: false, repeats: 0 });
    this.host.timeoutReport?.startTiming({ msgID, funcID: request.data.funcid });
  }

  removeCallBack(msgID: string): void {
    this.pending.get(msgID)?.timer?.dispose();
    this.pending.delete(msgID);
  }

  /** What the push side has received: one message, or a batch of them in `buffer`. */
  receive(received: unknown): void {
    const batch = isRecord(received) ? received['buffer'] : undefined;
    for (const message of Array.isArray(batch) ? batch : [received]) {
      const { type, payload } = Object(message) as Partial<FromPushSide>;
      if (type === PB_TOPIC.JSON_CALL) this.receiveAnswer(payload);
      else if (type === RECORDS_STORED) this.tellPushSide(type, payload);
      else if (type) this.emit(type, payload);
      if (type === PB_TOPIC.FINAL && isRecord(payload) && payload['topic'] === MSG_EVENTS.basePbtrade) {
        this.emit(MSG_EVENTS.basePbtrade, payload);
      }
      for (const topic of RAISED) {
        if (type === PB_TOPIC.FINAL && isRecord(payload) && payload['topic'] === topic) {
          this.emit(topic, Object(payload['data'])['data']);
        }
      }
    }
  }

  /** {topic, data}: the answer is `data`, or lies one level deeper. */
  receiveAnswer(message: unknown): void {
    const answer = answerIn(message);
    const msgID = String(answer?.reqmsgid);
    this.host.timeoutReport?.stopTiming({ msgID });
    const entry = answer && this.pending.get(msgID);
    if (entry) this.deliver(entry, answer);
    else processLog.debug('[PBAgent] answer that nobody waits for', answer?.funcid, answer?.reqmsgid);
  }

  on<T = unknown>(event: string, listener: (value: T) => void): Disposable {
    const emitter = this.emitters.get(event) ?? new Emitter<unknown>();
    this.emitters.set(event, emitter);
    return emitter.event(listener as (value: unknown) => void);
  }

  emit(event: string, value?: unknown): void {
    this.emitters.get(event)?.fire(value);
  }

  /** Hears every message of a kind (`dataType`). */
  addDataHandler(kind: string, handler: (payload: unknown) => void): Disposable {
    return this.on(kind, handler);
  }

  /** Shows records in the notice centre as if the back end had sent them. */
  sendNotice(topic: string, msubtype: string, datas: unknown, mid = -1): void {
    this.tellPushSide('SEND_NOTICE', { topic, msubtype, datas, mid });
  }

  /** The last numbers, by receiver, up to which no push is missing. */
  setMsgLastSno(numbers: readonly { recvid: unknown; lastsno: unknown }[]): void {
    this.tellPushSide('SYNC:MSG_SNO', numbers);
  }

  /** With `mMsgLastSno` the push side forgets those numbers too. */
  resetMsgLastSno(options: { mMsgLastSno?: boolean } = {}): void {
    this.tellPushSide('RESET:MSG_LASTSNO', options);
  }

  private tellPushSide(type: AgentMessage['type'], payload: unknown): void {
    this.host.agent?.postMessage({ type, payload } satisfies AgentMessage);
  }

  protected request(funcid: number | string, jparams: unknown, options: CallOptions): ConnectorRequest {
    const { callType, gparams, msgID = newMessageId() } = options;
    const jgparams = { ...this.user.PB_GPARAMS, ...gparams, g_reqmsgid: msgID, g_funcid: funcid };
    const data = { method: callType ?? CALL_TYPE.ASYNC_SEND, funcid, jgparams, jparams };
    return { topic: PB_TOPIC.HTTP_CALL, reqtime: this.host.clock.now(), msgID, data };
  }

  private submit(
    request: ConnectorRequest,
    callback: AnswerCallback | undefined,
    isBinary: boolean,
    { givesUpAfter = Infinity, replyOnTimeout = false, isQuery = false, stream, ...options }: CallOptions,
  ): ConnectorRequest {
    const { clock, road } = this.host;
    const { msgID, data } = request;
    const refuse = (errmsg: string) => {
      processLog.error(errmsg);
      callback?.(request, { reqmsgid: msgID, errcode: NOT_SENT, errmsg, isUnsent: true });
      return request;
    };
    const reason = this.refusal(request);
    if (reason) return refuse(reason);
    const payloadOf = (): ApiMessage['payload'] => (isBinary ? this.binary(request) : { topic: request.topic, data });
    let payload: ApiMessage['payload'];
    try {
      payload = payloadOf();
    } catch (error) {
      return refuse(`${callName(request)}${errorText(error)}`);
    }
    const timeout = Number(this.host.env['OB_CALLLBM_TIMEOUT']) * 1000 || (options.timeout ?? STANDARD_TIMEOUT);
    if (callback) this.await(request, callback, stream);
    const limit = Math.min(givesUpAfter, callback ? limitOf(timeout) : Infinity);
    const left = limit - Math.min(LEAD, limit / 4);
    const until = clock.passed() + left;
    const entry = this.pending.get(msgID);
    if (entry && isQuery) {
      entry.askAgain = () => {
        if (clock.passed() < until) road.send(payloadOf(), until - clock.passed());
      };
    }
    road.send(payload, left);
    // a page takes longer to start a timer than to send: the call goes first
    if (callback) this.limit(msgID, timeout, replyOnTimeout, !stream);
    processLog.info('[PBAgent] callConnector:', { funcID: data.funcid, g_reqmsgid: msgID });
    return request;
  }

  /** Why a call may not be sent. */
  private refusal(request: ConnectorRequest): string | undefined {
    const { funcid, jgparams } = request.data;
    if (sessionFree.has(Number(funcid))) return undefined;
    const { g_userid, g_sessionid } = jgparams;
    if (!Number(g_userid)) return `${callName(request)}[g_userid: ${g_userid}]数据查询公参不存在`;
    const isOver = g_sessionid && g_sessionid === this.user.logoutSessionId;
    return isOver ? `${callName(request)}会话已失效` : undefined;
  }

  private binary({ msgID, data }: ConnectorRequest): ApiMessage['payload'] {
    const { VELTA_SERVER_GROUP: groups, VELTA_INSTR_PROJECT_ID_MAP: instructionProjects } = this.user;
    const funcid = Number(data.funcid);
    const converted = convertRequest(funcid, (data.jparams ?? {}) as Row, { groups, instructionProjects });
    const { g_userid, g_sessionid, g_stationaddr } = data.jgparams;
    return { funcid, gparams: { g_userid, g_sessionid, g_stationaddr, g_reqmsgid: msgID }, ...converted };
  }

  private await(request: ConnectorRequest, callback: AnswerCallback, stream?: DisposableStore): void {
    const { msgID } = request;
    this.addCallBack(msgID, request, callback);
    if (!stream) return;
    this.pending.get(msgID)!.goesOn = true;
    stream.add(toDisposable(() => this.removeCallBack(request.msgID)));
  }

  private limit(msgID: string, timeout: number, replies: boolean, ends: boolean): void {
    const entry = this.pending.get(msgID);
    if (!entry || timeout <= SHORTEST_TIMEOUT) return;
    entry.timer = this.host.clock.after(timeout, () => this.timedOut(entry, timeout, replies, ends));
  }

  private timedOut(entry: Pending, timeout: number, replies: boolean, ends: boolean): void {
    const { request, answered } = entry;
    const { funcid, jparams } = request.data;
    const length = JSON.stringify(jparams)?.length;
    if (!answered) processLog.warn(`[callConnector TIMEOUT][${timeout}ms]`, funcid, request.msgID, { length });
    if (ends && (replies || entry.goesOn)) this.removeCallBack(request.msgID);
    if (!replies || answered) return;
    const errmsg = timeoutText(funcid);
    processLog.error(`[PBAgent] callConnector timeout[${timeout}]:`, errmsg, request.msgID);
    this.call(entry, { reqmsgid: request.msgID, errcode: TIMED_OUT, errmsg });
  }

  private deliver(entry: Pending, answer: LbmAnswer): void {
    entry.answered = true;
    if (!entry.goesOn) this.removeCallBack(entry.request.msgID);
    this.call(entry, answer);
  }

  /**
   * Queries get new ids, so that nothing that is left of the first try is taken for an answer. One that loses every line
   * may be the reason for it.
   */
  private lineLost(): void {
    for (const [id, entry] of [...this.pending]) {
      const { request, askAgain, answered } = entry;
      if (!askAgain || answered || entry.repeats === MOST_REPEATS) continue;
      entry.repeats++;
      this.pending.delete(id);
      request.msgID = newMessageId();
      request.data.jgparams = { ...request.data.jgparams, g_reqmsgid: request.msgID };
      this.pending.set(request.msgID, entry);
      processLog.info('[PBAgent] asked again, as the line was lost', request.data.funcid, id, request.msgID);
      askAgain();
    }
  }

  /** A caller that fails must not keep the next answer from its own. */
  private call({ request, callback }: Pending, answer: LbmAnswer): void {
    try {
      callback(request, answer);
    } catch (error) {
      processLog.error('[PBAgent] the caller failed at its answer', request.data.funcid, request.msgID, error);
    }
  }

  private dropped({ why, ...call }: Unsent): void {
    const id = callOf(call).reqmsgid;
    const entry = this.pending.get(id);
    if (!entry) return;
    this.removeCallBack(id);
    const errmsg = `${why === 'full' ? '等待发送的请求过多' : '未连接交易站点'}，请求未发送，请检查网络或站点设置后重试`;
    processLog.error(callName(entry.request), errmsg);
    this.call(entry, { reqmsgid: id, errcode: NOT_SENT, errmsg, isUnsent: true });
  }
}

const HTTP = 'http';
/** Pushes that parts of the window hear by their own names. */
const RAISED = [
  MSG_EVENTS.dataChange,
  MSG_EVENTS.msgNotice,
  MSG_EVENTS.calendarEvent,
  MSG_EVENTS.calendarMsg,
  MSG_EVENTS.instanceChange,
  MSG_EVENTS.instanceLog,
  MSG_EVENTS.managerInfoNotice,
  MSG_EVENTS.monitorStockUpdate,
];
const MOST_REPEATS = 3;
/**
 * So long before its caller's time is over a call may leave for the last time: whoever holds it has until then to say that
 * it wasn't sent.
 */
const LEAD = 1000;
const STANDARD_TIMEOUT = 120_000;
/** A time-out up to this one sets no timer. */
const SHORTEST_TIMEOUT = 1000;

/** How long after its call a caller with this time-out may still have it sent. */
export const limitOf = (timeout = STANDARD_TIMEOUT): number => (timeout > SHORTEST_TIMEOUT ? timeout : Infinity);

function callName({ msgID, data }: ConnectorRequest): string {
  return `[PBAgent][callConnector][funcid: ${data.funcid}][reqmsgid: ${msgID}]`;
}

function answerIn(message: unknown): LbmAnswer | undefined {
  for (let at = message, level = 0; isRecord(at) && level < 3; at = at['data'], level++) {
    if (at['reqmsgid'] !== undefined) return at;
  }
  return undefined;
}
