import { type Clock, onWaking, sleep } from '../../core/common/clock';
import { parseExactly } from '../../core/common/json';
import { type Disposable, DisposableStore, Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import type { OpenSocket, Socket } from '../../core/common/socket';
import { isRecord } from '../../core/common/trade/row';
import type { TransportState } from './envelope';

/** What came from the firm: the topic says what kind of message `data` is. */
export interface Inbound {
  topic: string;
  data: unknown;
  /** The frame that it came in, of pushes. */
  frame?: Uint8Array;
}

export interface TransportHost {
  readonly clock: Clock;
  readonly openSocket: OpenSocket;
  /** Reads a binary frame. Those whose answer lies on the disk are delivered later than others. Throws when it is none. */
  readFrame(bytes: Uint8Array, deliver: (message: Inbound) => void): void;
}

const PROTOCOL = 'msg-novra';
const HEARTBEAT = '{"topic":"sys.hb", "data":{"method":"ping", "isWorker": true}}';
const HEARTBEAT_MS = 15_000;
/** So many without an answer, and the connection is given up. */
export const MISSED_HEARTBEATS = 4;
/** So long after something was sent the site has said something: else it is asked, and has as long to answer. */
const SIGN_WITHIN = 3000;
const RECONNECT_MS = 20;
const RETRY_MS = 3000;

/**
 * The one connection to the firm that carries calls, answers and pushes. It never reconnects by itself: whoever chose
 * the site hears that it closed, and chooses again.
 */
export class Transport {
  /** When the site last said anything, by the stopwatch. */
  heardAt = -Infinity;
  private url = '';
  private socket: Socket | undefined;
  /** The listeners of `socket`. They go with it, so that a replaced socket is never heard again. */
  private readonly listening = new DisposableStore();
  private opening: Disposable | undefined;
  private heartbeat: Disposable | undefined;
  private isRestart = false;
  private isClosed = false;
  private opened = 0;
  private missed = 0;
  private isSilent = false;
  private awaiting: Disposable | undefined;

  private readonly connects = new Emitter<'connected' | 'reconnected'>();
  private readonly failures = new Emitter<'error' | 'closed'>();
  private readonly returns = new Emitter<void>();
  private readonly silences = new Emitter<boolean>();
  private readonly messages = new Emitter<Inbound>();
  readonly onOpen = this.connects.event;
  /** "error" when it could not be opened, always followed by "closed"; "closed" comes once for each socket. */
  readonly onLost = this.failures.event;
  /** The site speaks again after a heartbeat that it didn't answer: what it had to say meanwhile may be lost. */
  readonly onReturn = this.returns.event;
  /** The site says nothing though it was asked, long before it is given up for that, or since the machine slept; or it speaks again. */
  readonly onSilence = this.silences.event;
  readonly onMessage = this.messages.event;

  constructor(private readonly host: TransportHost) {}

  get state(): TransportState {
    return { url: this.url, conectTime: this.opened, missedHeartbeats: this.missed };
  }

  /** After a restart of this program the first opening counts as another one. */
  connect(url: string, isRestart = false): void {
    this.close();
    this.opening = this.host.clock.after(RECONNECT_MS, () => {
      // what the old connection missed says nothing about this one
      this.heartbeat?.dispose();
      this.url = url;
      this.isRestart = isRestart;
      this.isClosed = false;
      const socket = this.host.openSocket(url, PROTOCOL);
      this.socket = socket;
      let hasOpened = false;
      this.listening.add(
        socket.onOpen(() => {
          hasOpened = true;
          this.open();
        }),
      );
      this.listening.add(socket.onMessage((data) => this.hear(data)));
      this.listening.add(
        socket.onClose(({ code, reason }) => {
          if (!hasOpened) this.failures.fire('error');
          this.reportClose(`code:${code} reason:${reason}`);
        }),
      );
    });
  }

  /**
   * Tells nobody. Only when no other site is found in a minute do the missed heartbeats report it. Nothing that was sent
   * may arrive from now on: its sender is told that the outcome is unknown, and may send it again.
   */
  close(): void {
    this.opening?.dispose();
    this.cut();
  }

  /** False when it was not sent: a connection that is just being made gets one more chance, up to `until` by the stopwatch. */
  async send(data: string | Uint8Array, until = Infinity): Promise<boolean> {
    const { clock } = this.host;
    const left = until - clock.passed();
    if (left <= 0) return false;
    if (this.put(data)) return true;
    processLog.log('[transport] not connected, sending again in 3 s, bytes:', data.length);
    await sleep(clock, Math.min(RETRY_MS, left));
    if (clock.passed() < until && this.put(data)) return true;
    processLog.error('[transport] WebSocket 连接状态异常，发送数据失败, bytes:', data.length);
    return false;
  }

  /** Asks the site for a sign of life. Whoever does that looks at `heardAt` later, and gives a silent line up. */
  ping(): void {
    this.put(HEARTBEAT);
  }

  /** Ends the connection, with all that waits in the system to leave on it. */
  giveUp(why: string): void {
    this.cut();
    this.reportClose(why);
  }

  /** Also for what came to sockets of others but is ours to read. */
  receive(data: string | Uint8Array): void {
    try {
      if (typeof data === 'string') this.readText(data);
      else this.host.readFrame(data, (message) => this.messages.fire(message));
    } catch (error) {
      processLog.error('[transport] a message that cannot be read was dropped, bytes:', data.length, error);
    }
  }

  private open(): void {
    this.opened++;
    this.missed = 0;
    this.heartbeat?.dispose();
    this.heartbeat = this.host.clock.every(HEARTBEAT_MS, () => this.beat());
    // the site may have let go of a machine that slept: until it answers, records of hours ago would look like today's last
    this.listening.add(
      onWaking(this.host.clock, () => {
        this.fallSilent();
        this.ping();
      }),
    );
    this.beat();
    this.connects.fire(this.opened > 1 || this.isRestart ? 'reconnected' : 'connected');
  }

  private beat(): void {
    if (++this.missed < MISSED_HEARTBEATS) {
      this.ping();
      return;
    }
    processLog.error('[transport] 心跳丢失次数过多');
    this.giveUp('no heartbeat');
  }

  private put(data: string | Uint8Array): boolean {
    const isSent = this.socket?.send(data) ?? false;
    if (isSent && !this.awaiting) this.awaitSign(data === HEARTBEAT);
    return isSent;
  }

  private awaitSign(isAsked: boolean): void {
    const { clock } = this.host;
    const since = clock.passed();
    this.awaiting = clock.after(SIGN_WITHIN, () => {
      this.awaiting = undefined;
      if (this.heardAt >= since || this.isSilent) return;
      // a program that stood still has heard nothing either
      if (!isAsked || clock.passed() - since > 2 * SIGN_WITHIN) return this.ping();
      processLog.warn('[transport] the site says nothing', this.url);
      this.fallSilent();
    });
  }

  private fallSilent(): void {
    if (this.isSilent) return;
    this.isSilent = true;
    this.silences.fire(true);
  }

  private cut(): void {
    this.awaiting?.dispose();
    this.awaiting = undefined;
    this.isSilent = false;
    this.listening.clear();
    this.socket?.cut();
    this.socket = undefined;
  }

  private hear(data: string | Uint8Array): void {
    // the latest one may still be on its way
    const wasSilent = this.missed > 1 || this.isSilent;
    this.missed = 0;
    this.heardAt = this.host.clock.passed();
    if (this.isSilent) this.silences.fire(false);
    this.isSilent = false;
    this.receive(data);
    if (wasSilent) this.returns.fire();
  }

  private reportClose(why: string): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.heartbeat?.dispose();
    processLog.error('[transport] 连接关闭', this.url, why);
    this.failures.fire('closed');
  }

  private readText(text: string): void {
    const message = parseExactly(text);
    if (!isRecord(message) || typeof message['topic'] !== 'string') return;
    const { topic, data } = message;
    if (topic === 'sys.hb') {
      const method = isRecord(data) ? data['method'] : undefined;
      if (method === 'pong' || message['method'] === 'ping') return;
    }
    // callers are told how long their answer was
    const answer = isRecord(data) && isRecord(data['data']) ? data['data'] : undefined;
    if (answer) answer['byteLen'] ??= new TextEncoder().encode(text).length;
    this.messages.fire({ topic, data });
  }
}
