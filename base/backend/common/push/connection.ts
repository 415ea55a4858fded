import { type Clock, sleep } from '../../../core/common/clock';
import { errorOf } from '../../../core/common/dataset';
import { safeJSONParse } from '../../../core/common/json';
import { processLog } from '../../../core/common/process-log';
import type { OpenSocket } from '../../../core/common/socket';
import { errorText } from '../../../core/common/text';
import { isRecord, type TradeRow } from '../../../core/common/trade/row';
import { Transit } from '../../../core/common/transit';
import { PB_LBM, PB_TOPIC } from '../../../core/common/vocabulary/function-ids';
import {
  type ApiMessage,
  callOf,
  type FromPushSide,
  fromForwarded,
  notSent,
  type ToPushSide,
  type TransportReport,
} from '../envelope';
import { type Inbound, Transport, type TransportHost } from '../transport';
import { type AnswerMessage, isAnswer, type PBAgent } from './agent';

/** Between calls and answers as records, and what travels. */
export interface Wire extends Pick<TransportHost, 'readFrame'> {
  /** Throws with the reason when a parameter does not fit. */
  encode(call: ApiMessage['payload']): string | Uint8Array | Promise<string | Uint8Array>;
}

export interface PushConnectionHost {
  readonly clock: Clock;
  readonly openSocket: OpenSocket;
  readonly wire: Wire;
  readonly agent: Pick<PBAgent, 'receiveAnswer' | 'receivePush' | 'connected' | 'returned' | 'resume'>;
  /** Begins log lines: 线程 or 进程. */
  readonly side: string;
  /** Changes of the connection. */
  report(report: TransportReport): void;
  /** Every push as it came. Binary answers travel under the same topic, and are none. */
  onPush?(push: unknown): void;
  /** A new line: what was on its way on the last one never comes. */
  onLine?(): void;
  /** Notices of the session, and subscriptions. */
  post(message: FromPushSide): void;
}

/** A line on which nothing is heard for so long, though the site was asked, is down. */
const SILENCE = 4000;
/** Calls with more time than this can wait for the heartbeats to find that. */
const LONG = 15_000;
const reports = { connected: 'READY', reconnected: 'RECONNECTED', error: 'ERROR', closed: 'CLOSED' } as const;
const logins = new Map<number, string>([
  [PB_LBM.USER_PRE_LOGIN_CHECK, '预登录'],
  [PB_LBM.USER_LOGIN, '登录'],
]);

/** The terminal's line to the firm: calls out, answers and pushes in. It lives in the back-end worker or in a process. */
export class PushConnection {
  private readonly transport: Transport;
  private readonly transit: Transit;
  /** Orders that were sent on this connection, until their time is over. */
  private readonly unanswered = new Set<string>();

  constructor(private readonly host: PushConnectionHost) {
    const { clock, openSocket, wire, side } = host;
    this.transit = new Transit(clock);
    this.transport = new Transport({ clock, openSocket, readFrame: wire.readFrame });
    this.transport.onOpen((how) => {
      processLog.warn(`[${side}] WebSocket ${how === 'connected' ? '连接成功' : '重新连接成功'}`, this.transport.state);
      this.unanswered.clear();
      host.report({ type: reports[how], payload: this.transport.state });
      host.onLine?.();
      host.agent.connected();
    });
    this.transport.onLost((how) => {
      processLog.warn(`[${side}] WebSocket ${how === 'closed' ? '连接关闭' : '连接错误'}`, this.transport.state);
      host.report({ type: reports[how], payload: this.transport.state });
    });
    this.transport.onReturn(() => host.agent.returned());
    this.transport.onSilence((isSilent) =>
      host.report({ type: isSilent ? 'SILENT' : 'HEARD', payload: this.transport.state }),
    );
    this.transport.onMessage((message) => this.receive(message));
  }

  command(message: ToPushSide): void {
    switch (message.type) {
      case 'SET_CONNECTION': {
        const { server, isRestartForReceive = false } = message.payload;
        processLog.log(`[${this.host.side}]SET_CONNECTION，站点：`, server);
        if (isRestartForReceive) this.host.agent.resume();
        return this.transport.connect(server, isRestartForReceive);
      }
      case 'CLOSE_CONNECTION':
        processLog.log(`[${this.host.side}]CLOSE_CONNECTION`);
        return this.transport.close();
      case 'PING':
        return this.host.report({ type: 'PONG', payload: this.transport.state });
      case 'API':
        return void this.call(message);
    }
  }

  /** What came to the trading window's own sockets. */
  forwarded(message: unknown): void {
    const data = fromForwarded(message);
    if (data) this.transport.receive(data);
  }

  /** A call that can't be sent is answered here: nobody else would tell its caller. */
  private async call(message: ApiMessage): Promise<void> {
    const { clock, wire } = this.host;
    const { left = Infinity, sent } = message;
    const until = clock.passed() + left - (sent ? this.transit.late(sent) : 0);
    const { funcid, reqmsgid } = callOf(message);
    const login = logins.get(Number(funcid));
    if (login) processLog.log(`[${this.host.side}][${login}请求] funcid：${funcid}, g_reqmsgid:${reqmsgid}`);
    let errmsg = '与交易站点的连接中断，请求未发送，请待连接恢复后重试';
    try {
      const encoded = wire.encode(message.payload);
      // most are ready, and leave at once
      const data = encoded instanceof Promise ? await encoded : encoded;
      if (await this.transport.send(data, until)) return void this.watch(reqmsgid, until);
    } catch (error) {
      processLog.error('[call] not sent', funcid, reqmsgid, error);
      errmsg = `请求未发送：${errorText(error)}`;
    }
    this.host.agent.receiveAnswer(notSent(message, errmsg).payload as AnswerMessage);
  }

  /**
   * A network that is down takes what it is given, and delivers it when it is back. So a line that says nothing while an
   * order waits for its answer is cut when the order's time is over. For calls that wait longer the heartbeats do that.
   */
  private async watch(reqmsgid: string, until: number): Promise<void> {
    const { clock } = this.host;
    const left = until - clock.passed();
    if (left > LONG) return;
    this.unanswered.add(reqmsgid);
    await sleep(clock, left - SILENCE);
    if (!this.unanswered.has(reqmsgid)) return;
    const askedAt = clock.passed();
    this.transport.ping();
    await sleep(clock, SILENCE);
    if (this.unanswered.delete(reqmsgid) && this.transport.heardAt < askedAt) {
      this.transport.giveUp(`silent since the call ${reqmsgid}`);
    }
  }

  private receive({ topic, data, frame }: Inbound): void {
    const values = isRecord(data) ? data : {};
    if (topic === 'sys.captcha') return this.receiveCaptcha(values);
    // a token of the session: nothing here needs one
    if (values['token']) return;
    if (topic === 'sys.userManager') {
      if (values['err'] === 'invalidSession') this.notice('trade.session.expired');
      return;
    }
    switch (topic) {
      case PB_TOPIC.JSON_CALL: {
        const answer = asAnswer(parsed(data));
        return answer && this.receiveAnswer(answer);
      }
      case PB_TOPIC.MSG_PUB: {
        const push = parsed(data);
        if (isRecord(push)) this.unanswered.delete(String(push['reqmsgid']));
        if (!isAnswer(push)) this.host.onPush?.(frame ?? push);
        return this.host.agent.receivePush(push);
      }
      case PB_TOPIC.MSG_SUB:
        return this.host.post({ type: PB_TOPIC.MSG_SUB, payload: data });
      case 'disconnected':
        return this.notice('trade.network', { status: 'disconnected' });
    }
  }

  private receiveAnswer(answer: AnswerMessage): void {
    const { funcid, reqmsgid, byteLen } = answer.data;
    this.unanswered.delete(String(reqmsgid));
    const login = logins.get(Number(funcid));
    if (login) {
      const error = errorOf(answer.data) ?? '';
      processLog.log(`[${this.host.side}][${login}响应] funcid:${funcid} msgid:${reqmsgid} byteLen:${byteLen}`, error);
    }
    this.host.agent.receiveAnswer(answer);
  }

  private receiveCaptcha({ result, err, captcha }: TradeRow): void {
    if (result !== undefined) this.notice('trade.verify.result', result !== 'err');
    else if (err !== 'verifyCaptcha') this.notice('trade.captcha', isRecord(captcha) ? captcha['captcha'] : captcha);
  }

  private notice(type: string, payload?: unknown): void {
    this.host.post({ type: PB_TOPIC.FINAL, payload: { topic: 'base.pbtrade', type, payload } });
  }
}

function parsed(data: unknown): unknown {
  return typeof data === 'string' ? safeJSONParse(data) : data;
}

/** Sites answer in `data`, or one level deeper. */
function asAnswer(message: unknown): AnswerMessage | undefined {
  if (!isRecord(message)) return undefined;
  if (message['reqmsgid'] !== undefined) return { topic: message['topic'] ?? PB_TOPIC.JSON_CALL, data: message };
  return isRecord(message['data'])
    ? ({ topic: PB_TOPIC.JSON_CALL, ...message } as unknown as AnswerMessage)
    : undefined;
}
