import type { Clock } from '../../core/common/clock';
import { type Disposable, Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { type Departure, departures } from '../../core/common/transit';
import type { ApiMessage, ToPushSide, TransportReport } from './envelope';
import type { CallRoad, Unsent } from './msg-manager';

/** Who holds the connection that calls and pushes travel on: a worker thread, or in process mode the receive process. */
export type PushSide = 'thread' | 'process';

export interface PushSidesHost {
  readonly clock: Clock;
  post(side: PushSide, message: ToPushSide): void;
}

export interface SideReport {
  side: PushSide;
  report: TransportReport;
}

interface WaitingCall {
  readonly payload: ApiMessage['payload'];
  /** By the stopwatch of this page. */
  readonly until: number;
}

const MOST_WAITING = 100;
/** A side that has not answered so many questions, one in so many ms, is stuck: on a busy machine it only takes its time. */
const PULSE = 2000;
const MISSED = 3;

/**
 * The pool's line to the push sides. Both are told which server to connect to, the one of the current mode gets the
 * calls. Calls wait here until it is connected: on the first start until both are. One whose time is over ends at that
 * moment, and is never handed over.
 */
export class PushSides implements CallRoad {
  /** The sides that were started anew: their first connection is a later one for everybody else. */
  private readonly restarts = new Set<PushSide>();
  private mode: PushSide = 'thread';
  private server: string | undefined;
  private readonly ready = new Set<PushSide>();
  /** Their site takes what is sent, and says nothing. */
  private readonly silent = new Set<PushSide>();
  /** Questions that the side in use has not answered: one that is stuck can't say that its line is gone. */
  private unanswered = 0;
  private pulse: Disposable | undefined;
  /** The sides that have been connected at least once. */
  private readonly known = new Set<PushSide>();
  private waiting: WaitingCall[] = [];
  private readonly reports = new Emitter<SideReport>();
  private readonly unsent = new Emitter<Unsent>();
  private wasReady = false;
  private wasAnswering = false;
  private readonly changes = new Emitter<boolean>();
  private readonly answering = new Emitter<boolean>();
  readonly onReport = this.reports.event;
  readonly onUnsent = this.unsent.event;
  /** Calls can be sent, or the line is gone and with it the answers to what was sent on it. */
  readonly onReadyChange = this.changes.event;
  /** The site in use answers, or what is there of it may be old. */
  readonly onAnsweringChange = this.answering.event;

  private readonly departure: () => Departure;

  constructor(private readonly host: PushSidesHost) {
    this.departure = departures(host.clock);
  }

  get isProcessMode(): boolean {
    return this.mode === 'process';
  }

  set isProcessMode(on: boolean) {
    this.mode = on ? 'process' : 'thread';
    this.unanswered = 0;
    this.look();
  }

  get isReady(): boolean {
    return this.known.size === 2 && this.ready.has(this.mode);
  }

  /** What is sent arrives, and what has changed at the firm is told. */
  get isAnswering(): boolean {
    return this.isReady && !this.silent.has(this.mode) && this.unanswered <= MISSED;
  }

  connect(server: string): void {
    this.server = server;
    processLog.info(`同步消息给接收进程/线程, 设置站点 ${server}`);
    this.tellServer('process');
    this.tellServer('thread');
  }

  disconnect(): void {
    this.server = undefined;
    this.ready.clear();
    processLog.info('同步消息给接收进程/线程, 关闭当前站点连接');
    this.host.post('process', { type: 'CLOSE_CONNECTION' });
    this.host.post('thread', { type: 'CLOSE_CONNECTION' });
    this.look();
  }

  /** A side that was started anew knows no server. */
  restarted(side: PushSide): void {
    this.restarts.add(side);
    if (this.server) this.tellServer(side);
  }

  lost(side: PushSide): void {
    this.ready.delete(side);
    this.look();
  }

  send(payload: ApiMessage['payload'], left = Infinity): void {
    const { clock } = this.host;
    const call: WaitingCall = { payload, until: clock.passed() + left };
    if (this.isReady) return this.handOver(call);
    processLog.info('[TMPB] CHANNELS.backend 消息收发通道尚未就绪');
    this.waiting.push(call);
    if (left < Infinity) clock.after(left, () => this.giveUp(call, 'expired'));
    if (this.waiting.length <= MOST_WAITING) return;
    processLog.warn('[TMPB] 消息缓存队列已满，剔除最旧的请求');
    this.giveUp(this.waiting[0]!, 'full');
  }

  receive(side: PushSide, report: TransportReport): void {
    const { type, payload } = report;
    if (side === this.mode) this.unanswered = 0;
    if (type === 'PONG') return this.look();
    const isOpen = type === 'READY' || type === 'RECONNECTED';
    if (type !== 'SILENT') this.silent.delete(side);
    else if (payload.url === this.server) this.silent.add(side);
    if (type === 'SILENT' || type === 'HEARD') return this.look();
    // a report about an earlier server says nothing about this one
    if (isOpen) this.known.add(side);
    if (this.server && payload?.url === this.server) {
      if (isOpen) this.ready.add(side);
      else this.ready.delete(side);
    }
    processLog.info(side === 'process' ? '进程模式' : '线程模式', type, payload);
    this.look();
    this.reports.fire({ side, report });
  }

  private tellServer(side: PushSide): void {
    const server = this.server as string;
    this.ready.delete(side);
    this.silent.delete(side);
    const isRestartForReceive = this.restarts.has(side);
    this.host.post(side, { type: 'SET_CONNECTION', payload: { server, isRestartForReceive } });
    this.look();
  }

  private look(): void {
    const { isReady } = this;
    if (isReady !== this.wasReady) {
      this.wasReady = isReady;
      this.pulse?.dispose();
      this.unanswered = 0;
      if (isReady) this.pulse = this.host.clock.every(PULSE, () => this.ask());
      this.changes.fire(isReady);
    }
    const { isAnswering } = this;
    if (isAnswering !== this.wasAnswering) {
      this.wasAnswering = isAnswering;
      this.answering.fire(isAnswering);
    }
    this.release();
  }

  private ask(): void {
    this.unanswered++;
    this.host.post(this.mode, { type: 'PING' });
    this.look();
  }

  private release(): void {
    if (!this.isReady || !this.waiting.length) return;
    const now = this.host.clock.passed();
    // a page that was busy hears of the line before its timers run
    for (const call of this.waiting.filter(({ until }) => until <= now)) this.giveUp(call, 'expired');
    const wanted = this.waiting;
    this.waiting = [];
    for (const call of wanted) this.handOver(call);
  }

  private handOver({ payload, until }: WaitingCall): void {
    const { clock } = this.host;
    const left = until < Infinity ? { left: until - clock.passed() } : {};
    this.host.post(this.mode, { type: 'API', t: clock.now(), ...left, sent: this.departure(), payload });
  }

  private giveUp(call: WaitingCall, why: Unsent['why']): void {
    if (!this.waiting.includes(call)) return;
    this.waiting = this.waiting.filter((other) => other !== call);
    this.unsent.fire({ payload: call.payload, why });
  }
}
