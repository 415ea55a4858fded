import type { Channel } from '../../../../shell/common/types';
import type { Clock } from '../../../core/common/clock';
import { type Answer, errorOf, getDatasetValue, getKeyValue } from '../../../core/common/dataset';
import { type Disposable, DisposableStore } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { isRecord, numberOf, recordsIn, type TradeRow, textOf } from '../../../core/common/trade/row';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';
import { convertAnswer } from '../../../schema/common/answer';
import { noticedMessages, pushedMessages, type ReportRows } from '../../../schema/common/push';
import type { AnswerPackage, NoticeEnvelope, PushEnvelope } from '../../../schema/common/records';
import { TIMED_OUT } from '../calls';
import { ACCOUNT_HEARD, type AgentMessage, OF_LOAD, RECORDS_COMPLETE, RECORDS_STORED } from '../envelope';
import { MSG_EVENTS } from '../msg-events';
import { GapCheck, type GapCheckSettings } from './gap-check';
import { HeldMessages } from './held';
import { lastLoginNotice, makeNotice } from './notices';
import { isPart, PartAssembler, withData } from './parts';
import { Sequences } from './sequences';
import type { TopicMessage, TopicRows } from './topic-rows';

/** What happens to messages once they are whole, in order and due. The trading and the administration window differ. */
export interface PushHandler {
  /** An answer of a call: `data` tells which. */
  answer(message: AnswerMessage): void;
  /** A push that goes its own way. False: it is a message like any other. */
  take(message: TopicMessage): boolean;
  /** A push for the window as it came. */
  pass(message: TopicMessage): void;
  send(message: TopicMessage): void;
  /** What the trading window says on the agent channel. */
  hear(type: string, payload: TradeRow): void;
}

export interface AnswerMessage {
  topic?: unknown;
  data: Answer;
}

export interface AgentHost {
  readonly clock: Clock;
  /** Shared with the trading window; see `AgentMessage`. */
  readonly channel: Channel;
  readonly rows: TopicRows;
  readonly handler: PushHandler;
  /** Hold what the login load brings until the window is ready for it, and what changes meanwhile until it is through. */
  readonly holdsUntilLoaded: boolean;
  /** Receives nothing until a login comes this way, and may be made again while the window and the other side go on. */
  readonly isSecond?: boolean;
  /** Records are sent anew. Until they are all there, nobody can go on from a number. */
  onLoading(): void;
  /** A user has logged in over this side's connection. */
  onLogin?(answer: Answer): void;
}

const BINARY_ANSWER = 'proto_ans_topic';
const answerTopics = new Set<unknown>(['ans_reza', 'per_ans_reza', BINARY_ANSWER]);

/** Of what comes under the topic of pushes. */
export function isAnswer(message: unknown): boolean {
  return isRecord(message) && answerTopics.has(message['topic']);
}

/** Compact records that don't say when they were made: they count for the day on which they come. */
const ofTheDay = new Set<unknown>(['mini.order', 'mini.match', 'mini.algo']);
const LOADING_FINISHED = 'loading.finished';
/**
 * Between the push sides. Each remembers for the other, which may have to be made again, what the window has said, whether
 * the login was there, and up to which numbers all pushes are stored and in the window. There are no numbers until the login
 * load is.
 */
export const SIDE = {
  loggedIn: 'PUSH_SIDE:LOGGED_IN',
  stored: RECORDS_STORED,
  ask: 'PUSH_SIDE:ASK',
  known: 'PUSH_SIDE:KNOWN',
} as const;

interface OtherSide {
  hasSession: boolean;
  /** Who logged in there. */
  uid?: unknown;
  numbers?: unknown;
}

const LOADED_POLL_MS = 50;
const STATISTICS_MS = 60_000;

/** Brings what the firm sends into order. One for each side that can hold the connection. */
export class PBAgent {
  private readonly sequences = new Sequences();
  private readonly parts: PartAssembler;
  private readonly gaps: GapCheck;
  private readonly timers = new DisposableStore();
  private isReady = false;
  /** The window had loaded everything before this side began. */
  private windowHasLoaded = false;
  private isLoaded = false;
  private loadedPoll: Disposable | undefined;
  private readonly held = new HeldMessages();
  private hasReported = false;
  private hasSession = false;
  private lastReady: TradeRow | undefined;
  private other: OtherSide = { hasSession: false };
  /** This side was made again before the login load was stored. */
  private lacksLoad = false;
  /** A load has begun, and not come to its end. */
  private isLoading = false;
  /** So many on this line: one that nobody waits for any more may be served beside the next. */
  private loads = 0;
  /** The accounts that the firm has reported on since a load ended. */
  private readonly reported = new Set<string>();
  private isConnected = false;
  /** Of which nothing has come since their numbers were told. */
  private readonly silent = new Set<string>();

  constructor(private readonly host: AgentHost) {
    const { clock, channel, handler } = host;
    this.gaps = new GapCheck(clock, this.sequences, (type, payload) => {
      if (type === 'PBMSG_FIXED') for (const recvid of Object.keys(Object(payload))) this.silent.add(recvid);
      channel.postMessage({ type, payload });
    });
    this.parts = new PartAssembler(clock, (first) =>
      handler.answer(withData(first, { data: [], errcode: TIMED_OUT, errmsg: '应答数据不完整' }) as AnswerMessage),
    );
    this.gaps.isReceiver = !host.isSecond;
    channel.onMessage((message) => this.hear(message));
  }

  /** Whether the firm's pushes come this way, and not to the other side. */
  get isReceiver(): boolean {
    return this.gaps.isReceiver;
  }

  /** By receiver, up to where all pushes have come. None before the first load. */
  get numbers(): Record<string, number> | undefined {
    return this.sequences.isEmpty ? undefined : this.sequences.numbers;
  }

  /** Nothing waits here for the window, and no load is under way. */
  get hasPassedAll(): boolean {
    return !this.isHolding && !this.isLoading;
  }

  /** A message under the topic of answers. */
  receiveAnswer(message: AnswerMessage): void {
    const whole = isPart(message) ? (this.parts.add(message) as AnswerMessage | undefined) : message;
    if (!whole) return;
    if (Number(whole.data['funcid']) === PB_LBM.USER_LOGIN && !errorOf(whole.data)) this.beginSession(whole.data);
    this.host.handler.answer(whole);
  }

  /** A message under the topic of pushes. Binary answers come that way too. */
  receivePush(message: unknown): void {
    if (!isRecord(message)) return;
    if (isPart(message)) {
      const whole = this.parts.add(message);
      if (whole) this.route(whole as unknown as TradeRow);
    } else this.route(message);
  }

  /** This side was made again while the window went on. The other side knows where it stood. */
  resume(): void {
    if (!this.hasSession && !this.lastReady) this.host.channel.postMessage({ type: SIDE.ask });
  }

  /** The line is there, or back. What was pushed meanwhile is asked for at once. */
  connected(): void {
    this.isConnected = true;
    this.loads = 0;
    this.reported.clear();
    // what was on its way of the load is lost, and has no numbers to ask by; nor does a window that has not said READY
    const hasLoadOnly = this.loadedPoll !== undefined && !this.isReady;
    if (this.lacksLoad || this.isLoading || hasLoadOnly) this.host.channel.postMessage({ type: 'LOAD_AGAIN' });
    else if (this.canCheck()) this.gaps.report();
  }

  /** The last pushes may be missing, which leaves no hole that could be seen: the firm said nothing on its line for a while. */
  returned(): void {
    if (this.canCheck()) this.gaps.report();
  }

  sendNotice(topic: string, msubtype: unknown, rows: unknown, mid?: unknown): void {
    this.receive(makeNotice(this.host.clock, topic, msubtype, rows, mid));
  }

  /** A login on this side: all records come again, however new they are, and no other side gets any. */
  private beginSession(answer: Answer): void {
    this.host.onLogin?.(answer);
    this.host.channel.postMessage({ type: SIDE.loggedIn, payload: { uid: getKeyValue(answer, 0, 0, 'g_userid') } });
    // a second login comes from a page that has started anew, and is not there yet for what follows
    if (this.hasSession) this.isReady = false;
    this.hasSession = true;
    this.lacksLoad = false;
    this.isLoading = false;
    this.loads = 0;
    this.other = { hasSession: false };
    this.host.rows.clear();
    this.sequences.reset(true);
    this.gaps.isReceiver = true;
    this.windowHasLoaded = false;
    this.isLoaded = false;
    this.loadedPoll?.dispose();
    this.loadedPoll = undefined;
    this.held.take();
  }

  private route(message: TradeRow): void {
    const { handler } = this.host;
    switch (message['topic']) {
      case 'ans_reza':
      case 'per_ans_reza':
        return handler.answer(asAnswer(message));
      case BINARY_ANSWER: {
        const inner = isRecord(message['data']) && message['data']['results'] ? message['data'] : message;
        const data = inner['isHasConvert'] ? { ...inner } : convertAnswer(inner as unknown as AnswerPackage);
        return handler.answer({ topic: message['topic'], data: data as Answer });
      }
      case 'mix_topic':
        processLog.debug('onPubData:topic[', message['topic'], '],msgcnt[', message['msgcnt'], ']');
        for (const entry of recordsIn(message['datas'])) this.receive(entry as TopicMessage);
        return;
      case 'proto_mix_topic':
      case 'proto_fix_topic':
        processLog.debug('onPubData fid:', message['funcid'], 'len:', message['byteLen']);
        for (const pushed of pushedMessages(message as unknown as PushEnvelope, this.report)) {
          if (ofTheDay.has(pushed.topic)) {
            const pRecTs = this.host.clock.now();
            for (const row of pushed.data) row['pRecTs'] = pRecTs;
          }
          this.receive(pushed);
        }
        return;
      case 'proto_notice_topic':
        for (const notice of noticedMessages(message as unknown as NoticeEnvelope)) {
          if (notice.data[0] && 'event_name' in notice.data[0]) notice.topic = MSG_EVENTS.dataChange;
          this.receive(notice);
        }
        return;
      case 'manage.cache_reload':
        for (const { msg_recvid, msg_pid_maxsno } of getDatasetValue(message)) {
          this.sequences.set(textOf(msg_recvid), numberOf(msg_pid_maxsno) || 0);
        }
        this.loads++;
        this.isLoading = true;
        this.host.onLoading();
        return handler.pass(message as TopicMessage);
      default:
        if (typeof message['topic'] !== 'string' || handler.take(message as TopicMessage)) return;
        this.receive(message as TopicMessage);
    }
  }

  private receive(message: TopicMessage): void {
    if (typeof message.topic !== 'string') return;
    message.recvtime = this.host.clock.now();
    const projectid = textOf(message.recvid);
    const sno = Number(message.sno) || 0;
    // the last one of each account is sent again whenever the numbers are told
    const isAgain = sno > 0 && this.sequences.has(projectid, sno);
    if (!isAgain) this.gaps.heard();
    // numbers of the login load count as well
    if (projectid && sno) {
      this.gaps.isReceiver = true;
      if (!this.sequences.receive(projectid, sno)) this.gaps.overtaken();
      // the window may have asked after a push that overtook the numbers, and waits for the one that it has asked for
      if (this.silent.delete(projectid) || isAgain)
        this.host.handler.send({ topic: ACCOUNT_HEARD, data: [{ projectid }] });
    }
    if (message.topic === LOADING_FINISHED) this.receiveProgress(message);
    else if (this.mustWait(message) && message.topic !== 'proto_base_info') this.held.add(message);
    else this.pass(message);
  }

  private get isHolding(): boolean {
    return this.host.holdsUntilLoaded && !this.isLoaded && !this.windowHasLoaded;
  }

  /**
   * The load's own records go on as they come once the window is there: a whole day's would fill the memory. That data has
   * changed is about no record, and orders are sent meanwhile.
   */
  private mustWait({ topic, mpoint }: TopicMessage): boolean {
    return this.isHolding && (!this.isReady || (mpoint !== OF_LOAD && topic !== MSG_EVENTS.dataChange));
  }

  /** Products report one by one; the last report is the load's own end, and counts once. */
  private receiveProgress(message: TopicMessage): void {
    const rows = message.data ?? [];
    for (const { projectid } of rows) if (projectid) this.reported.add(textOf(projectid));
    const isEnd = rows[0]?.['remark'] === LOADING_FINISHED;
    if (isEnd) this.loads = Math.max(0, this.loads - 1);
    this.isLoading = !isEnd || this.loads > 0;
    if (!isEnd) return this.host.handler.send(message);
    const accounts = [...this.reported];
    this.reported.clear();
    if (this.isLoaded) return this.complete(accounts);
    this.loadedPoll ??= this.host.clock.every(LOADED_POLL_MS, () => this.finishLoading(message, accounts));
  }

  private finishLoading(message: TopicMessage, accounts: readonly string[]): void {
    // who keeps no records never says that he is ready for them
    if ((!this.isReady && this.host.holdsUntilLoaded) || this.isLoaded) return;
    this.loadedPoll?.dispose();
    this.isLoaded = true;
    for (const one of this.held.take()) this.pass(one);
    const notice = lastLoginNotice(this.host.clock, this.lastReady?.['LOGIN_INFO']);
    if (notice && !this.lacksLoad) this.pass(notice);
    this.lacksLoad = false;
    this.host.handler.send(message);
    this.complete(accounts);
  }

  /** Told of each load, and behind its records: the load's own last report goes before them, and only once. */
  private complete(accounts: readonly string[]): void {
    this.host.handler.send({ topic: RECORDS_COMPLETE, data: accounts.map((projectid) => ({ projectid })) });
    // what was lost during the load
    this.gaps.report();
  }

  private pass(message: TopicMessage): void {
    const { handler } = this.host;
    // a notice is kept under its own kind and among all notices, each of which numbers those that have no number
    const among = message.topic.includes('notice.') && { ...message, topic: 'notice' };
    handler.send(message);
    if (among) handler.send(among);
  }

  /** Rows that are not what the firm sends everywhere else are told once. */
  private readonly report: ReportRows = (list, message, why) => {
    if (this.hasReported) return;
    this.hasReported = true;
    processLog.error('[REPORT_STAT]', why, list, message['topic'], message['mid']);
    const reportInfo = {
      Ombrel_subAction: 'msgPushList',
      Ombrel_subChannel: why,
      Ombrel_mid: message['mid'],
      Ombrel_pushKey: list,
    };
    this.host.channel.postMessage({ type: 'REPORT_STAT', payload: { reportInfo } });
  };

  private hear(message: unknown): void {
    if (!isRecord(message)) return;
    const type = textOf(message['type']) as AgentMessage['type'];
    const payload = message['payload'];
    const values = isRecord(payload) ? payload : {};
    // what the handler learns with READY it needs before anything that was held gets to it
    this.host.handler.hear(type, payload as TradeRow);
    switch (type) {
      case 'READY':
        return this.ready(values);
      case 'SYNC:MSG_SNO':
        processLog.log('[WKPBMsgManager.onSend] [同步mMsgLastSno]', payload);
        for (const { recvid, lastsno } of recordsIn(payload)) this.sequences.set(textOf(recvid), numberOf(lastsno));
        return;
      case 'SYNC:M_MSG_LASTSNO':
        return this.setNumbers(values['mMsgLastSno']);
      case 'RESET:MSG_LASTSNO':
        processLog.log('[WKPBMsgManager.onSend] [重置补缺跳号逻辑相关数据]');
        this.sequences.reset(values['mMsgLastSno'] === true);
        this.host.rows.clear();
        return this.gaps.restart();
      case 'CHECK_NUMBERS':
        return this.returned();
      case SIDE.loggedIn:
        this.gaps.isReceiver = false;
        this.other = { hasSession: true, uid: values['uid'] };
        return;
      case SIDE.stored:
        if (!this.isReceiver) this.other.numbers = payload;
        return;
      case SIDE.ask: {
        const { lastReady: ready, hasSession: isTaken, other } = this;
        return this.host.channel.postMessage({ type: SIDE.known, payload: { ready, isTaken, ...other } });
      }
      case SIDE.known:
        return this.goOn(values);
      case 'SEND_NOTICE':
        // both sides hear it
        if (!this.isReceiver) return;
        return this.sendNotice(textOf(values['topic']), values['msubtype'], values['datas'], values['mid']);
    }
  }

  /** The window is there, for the first time or again. */
  private ready(payload: TradeRow): void {
    this.isReady = true;
    this.lastReady = payload;
    if (payload['pbIsLoadingFinished'] === true) this.windowHasLoaded = true;
    for (const one of this.held.take()) {
      if (this.mustWait(one)) this.held.add(one);
      else this.pass(one);
    }
    this.timers.clear();
    const logStatistics = () => {
      const { numbers, ahead } = this.sequences;
      const LastMsgTime = new Date(this.host.clock.now() - this.gaps.silence);
      const statistics = { MsgLastSno: numbers, CacheMsgLastSnos: ahead, LastMsgTime };
      processLog.log('[WKPBMsgManager.logStatInfo] statinfo:', statistics);
    };
    logStatistics();
    this.timers.add(this.host.clock.every(STATISTICS_MS, logStatistics));
    this.timers.add(this.gaps.start(payload as GapCheckSettings, () => this.canCheck()));
  }

  /** From where the one stood that was here before. */
  private goOn({ ready, isTaken, hasSession, numbers }: TradeRow): void {
    if (this.hasSession || this.lastReady) return;
    this.other = { hasSession: isTaken === true };
    this.gaps.isReceiver = hasSession === true;
    this.lacksLoad = this.isReceiver && !numbers;
    // nothing is held from a window that is there for it
    this.windowHasLoaded = isRecord(ready);
    this.setNumbers(numbers);
    if (isRecord(ready)) this.hear({ type: 'READY', payload: ready });
    if (this.isConnected) this.connected();
  }

  private setNumbers(numbers: unknown): void {
    this.sequences.replace(Object.entries(Object(numbers)).map(([recvid, last]) => [recvid, numberOf(last)]));
  }

  private canCheck(): boolean {
    return this.windowHasLoaded || (this.isReady && (this.isLoaded || !this.host.holdsUntilLoaded));
  }
}

function asAnswer(message: TradeRow): AnswerMessage {
  return isRecord(message['data']) ? (message as unknown as AnswerMessage) : { data: message };
}
