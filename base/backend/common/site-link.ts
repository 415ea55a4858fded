import type { Clock } from '../../core/common/clock';
import { parseExactly } from '../../core/common/json';
import { type Disposable, DisposableStore } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import type { OpenSocket, Socket } from '../../core/common/socket';
import { isRecord } from '../../core/common/trade/row';
import { newMessageId } from './envelope';
import { MISSED_HEARTBEATS } from './transport';

/** What a link tells its pool. */
export interface LinkHost {
  readonly clock: Clock;
  readonly openSocket: OpenSocket;
  /** Milliseconds between two server heartbeats, 0 while that is not known. */
  serverPeriod(): number;
  /** The site answered one of the two heartbeats. */
  onMeasured(): void;
  /** Bytes, or the JSON text of a query system's answer: the push side's to read. */
  onForward(data: string | Uint8Array): void;
  onMessage(message: unknown): void;
  onEnd(link: SiteLink): void;
  /** The pause after an end is over. */
  onRetry(): void;
  /** Milliseconds between two pings, and how many may go unanswered. What trades need, unless given. */
  readonly beats?: { readonly every: number; readonly missed: number };
}

export const TRADE_PROTOCOL = 'msg-novra';
const BEATS = { every: 15_000, missed: MISSED_HEARTBEATS };
/** A connection that takes longer to open is given up: the network may swallow the attempt without a word. */
const OPENING = 10_000;
const ON_ITS_WAY = 3000;
const PING = '{"topic":"sys.hb","data":{"method":"ping"}}';

/**
 * One connection to a trade site, kept up and measured. A socket that was given up has no listeners any more, so that
 * nothing it still says or does can touch the one that took its place.
 */
export class SiteLink implements Disposable {
  isOpen = false;
  /** Since the active site was last lost. */
  attempts = 0;
  firstAttempt = 0;
  /** No socket could be made for the address. */
  isUnusable = false;
  /** Whether an attempt or a connection has ended. */
  hasEnded = false;
  /** Milliseconds from ping to pong; -1 while unknown. */
  delay = -1;
  /** The same for the servers behind the site. */
  serverDelay = -1;
  /** When the site was last given up because it took a connection and said nothing on it. */
  silentAt = -Infinity;
  private missed = 0;
  private pingedAt = 0;
  private serverAskedAt = 0;
  private socket: Socket | undefined;
  private readonly using = new DisposableStore();
  private serverTimer: Disposable | undefined;
  private retry: Disposable | undefined;

  /** Only a site's main link asks for the servers behind it. */
  constructor(
    readonly url: string,
    readonly isMain: boolean,
    private readonly host: LinkHost,
  ) {}

  connect(): void {
    if (this.socket) return;
    this.attempts++;
    if (this.attempts === 1) this.firstAttempt = this.host.clock.passed();
    processLog.info(`站点 ${this.url} 连接次数:${this.attempts}`);
    try {
      this.socket = this.host.openSocket(this.url, TRADE_PROTOCOL);
      this.isUnusable = false;
    } catch (error) {
      processLog.error(`站点 ${this.url} 创建连接失败`, error);
      this.isUnusable = true;
      return this.end('创建连接失败');
    }
    this.using.add(this.socket.onOpen(() => this.opened()));
    this.using.add(this.socket.onMessage((data) => this.receive(data)));
    this.using.add(this.socket.onClose(({ code, reason }) => this.end(`code:${code} reason:${reason}`)));
    this.using.add(this.host.clock.after(OPENING, () => this.isOpen || this.end('连接超时')));
  }

  send(data: string | Uint8Array): boolean {
    return this.socket?.send(data) ?? false;
  }

  /** Gives the connection up, whatever its state, and tries again after a pause that grows with the attempts. */
  end(why: string): void {
    this.letGo();
    this.hasEnded = true;
    this.delay = -1;
    this.serverDelay = -1;
    processLog.error(`[main] [连接关闭][onClose] 站点 ${this.url} 关闭, ${why}`);
    this.host.onEnd(this);
    this.retry?.dispose();
    this.retry = this.host.clock.after(Math.min(this.attempts * 200, 8000), () => this.host.onRetry());
  }

  dispose(): void {
    this.letGo();
    this.retry?.dispose();
  }

  /** Nothing was heard since the last ping, which is no longer on its way. */
  get isSilent(): boolean {
    return this.isOpen && this.missed > 0 && this.host.clock.passed() - this.pingedAt > ON_ITS_WAY;
  }

  private get beats() {
    return this.host.beats ?? BEATS;
  }

  private letGo(): void {
    this.using.clear();
    this.serverTimer?.dispose();
    this.socket?.cut();
    this.socket = undefined;
    this.isOpen = false;
  }

  private opened(): void {
    this.isOpen = true;
    this.missed = 0;
    processLog.info(`站点 ${this.url} 连接成功`);
    this.using.add(this.host.clock.every(this.beats.every, () => this.beat()));
    this.beat();
    if (this.isMain) this.planServerBeats();
  }

  private beat(): void {
    this.missed++;
    if (this.missed >= this.beats.missed) {
      this.silentAt = this.host.clock.passed();
      return this.end(`连接丢失或超时，重新建立连接 ${this.missed}`);
    }
    this.pingedAt = this.host.clock.passed();
    this.send(PING);
    // without its answer the site is never used
    if (this.isMain && this.serverDelay < 0) this.askServer();
  }

  /** The period is a system parameter, which is known only after the first login. */
  private planServerBeats(): void {
    const { clock, serverPeriod } = this.host;
    const period = serverPeriod();
    const wait = () => serverPeriod() > 0 && this.planServerBeats();
    this.serverTimer?.dispose();
    this.serverTimer = period > 0 ? clock.every(period, () => this.askServer()) : clock.every(1000, wait);
  }

  private askServer(): void {
    this.serverAskedAt = this.host.clock.passed();
    this.send(JSON.stringify({ topic: 'qxpb.heartbeat.req', msgid: newMessageId(), data: { method: 'ping' } }));
  }

  private receive(data: string | Uint8Array): void {
    this.missed = 0;
    if (typeof data !== 'string') return this.host.onForward(data);
    let message: unknown;
    try {
      message = parseExactly(data);
    } catch {
      return processLog.error(`站点 ${this.url} a text that is no JSON was dropped, length ${data.length}`);
    }
    const { topic, method, data: content } = Object(message) as { topic?: unknown; method?: unknown; data?: unknown };
    const now = this.host.clock.passed();
    if (topic === 'sys.hb' && isRecord(content) && content['method'] === 'pong') {
      this.delay = now - this.pingedAt;
      this.host.onMeasured();
    } else if (topic === 'sys.hb' && method === 'ping') processLog.silent('[Connector Heart Ping]', this.url);
    else if (topic === 'server.heartbeat') {
      this.serverDelay = now - this.serverAskedAt;
      this.host.onMeasured();
    } else if (topic === 'qxpb.obop') this.host.onForward(JSON.stringify(content));
    else this.host.onMessage(message);
  }
}
