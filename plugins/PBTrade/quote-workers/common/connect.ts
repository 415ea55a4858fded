import {
  type AccessHeader,
  ConnectStatus,
  encodeBlock,
  messagesOf,
  type QuoteCodec,
  QuoteCommand,
  QuoteResult,
} from '@ob/quotes';
import { type Disposable, DisposableStore, Emitter, processLog } from '@ob/trade';
import { resultText } from './results';
import { type ConnectHost, type ConnectOptions, type QuoteSite, WebConnect } from './web-connect';

/** An answer or push as its listeners get it: all of them the same object, so nobody may change it. */
export type Answer = Readonly<Record<string, unknown>>;

export interface SiteInfo {
  name: string;
  time: number;
  /** A `ConnectStatus`. */
  status: number;
  isActive: boolean;
}

export interface Header {
  cmd: number;
  subcmd?: number;
  flag?: number;
}

interface Asked {
  framed: Uint8Array;
  listener?: (answer: Answer) => void;
  /** Waits for a connection. */
  isHeld: boolean;
}

/**
 * The client's line to the quote servers, whichever site carries it. The first site that answers is used and the others
 * stand by. When it fails, one of them takes its place or all are tried again, for as long as it takes.
 *
 * A request that was under way then gets a network error, and whoever wants its answer asks again when `onReconnected`
 * fires. Requests that nothing could carry yet are held; they only ask for prices, so a late one does no harm.
 */
export class Connect implements Disposable {
  private connections: WebConnect[] = [];
  private active: WebConnect | undefined;
  private hasConnected = false;
  private isLost = false;
  /** Orders must not go out later than they were meant. */
  private holdsNothing = false;
  private readonly requests = new Map<number, Asked>();
  private readonly topics = new Map<string, Emitter<Answer>>();
  private readonly retries = new Map<WebConnect, Disposable>();
  private readonly owned = new DisposableStore();

  private readonly connected = new Emitter<void>();
  private readonly reconnected = new Emitter<void>();
  private readonly gone = new Emitter<void>();
  private readonly states = new Emitter<void>();
  /** A lost connection has been replaced. What was subscribed to is gone at the new site. */
  readonly onReconnected = this.reconnected.event;
  /** No site can be reached: prices are old from now on. */
  readonly onLost = this.gone.event;
  readonly onStateChange = this.states.event;

  constructor(
    private readonly host: ConnectHost,
    private readonly codec: QuoteCodec,
  ) {}

  /** Whether all sites have failed. It isn't said of the first moments. */
  get isOffline(): boolean {
    return this.isLost;
  }

  /** Resolves with the first connection. */
  init(site: readonly QuoteSite[], options: ConnectOptions = {}): Promise<void> {
    this.holdsNothing = options.business === 'trade';
    this.connections = site.map((one) => this.open(one, options));
    const ready = new Promise<void>((resolve) => this.owned.add(this.connected.event(resolve)));
    for (const connection of this.connections) connection.connect();
    return ready;
  }

  /** Gives the request's number. A body of bytes goes out as it is, and its answer comes as `body`. */
  send({ cmd: command, subcmd: subCommand = 0, flag = 0 }: Header, body: object, listener?: Asked['listener']): number {
    const clientSeq = this.host.genClientSeq();
    const message = messagesOf(command, subCommand)?.request;
    const bytes = body instanceof Uint8Array ? body : message ? this.codec.encode(message, body) : undefined;
    const framed = encodeBlock({ command, subCommand, clientSeq, result: 0, flag }, bytes);
    const isHeld = !this.active?.send(framed);
    if (isHeld && this.holdsNothing) {
      listener?.(failure(QuoteResult.RET_NETERR));
      return clientSeq;
    }
    // a new site begins without topics: what was meant for the last one may spoil what is asked for there
    if (listener || (isHeld && !this.hasConnected)) this.requests.set(clientSeq, { framed, listener, isHeld });
    return clientSeq;
  }

  /** Nobody wants the answer any more. */
  forget(clientSeq: number): void {
    this.requests.delete(clientSeq);
  }

  on(topic: string, listener: (push: Answer) => void): Disposable {
    const emitter = this.topics.get(topic) ?? new Emitter<Answer>();
    this.topics.set(topic, emitter);
    const listening = emitter.event(listener);
    return {
      dispose: () => {
        listening.dispose();
        if (!emitter.size && this.topics.get(topic) === emitter) this.topics.delete(topic);
      },
    };
  }

  getState(): { siteInfo: SiteInfo[] } {
    return {
      siteInfo: this.connections.map((one) => ({
        name: one.site.NAME,
        time: one.time,
        status: one.status,
        isActive: one === this.active,
      })),
    };
  }

  dispose(): void {
    this.owned.dispose();
    for (const retry of this.retries.values()) retry.dispose();
    for (const connection of this.connections) connection.close('结束');
  }

  private open(site: QuoteSite, options: ConnectOptions): WebConnect {
    const connection = new WebConnect(this.host, site, options);
    this.owned.add(connection.onData(({ header, body }) => this.receive(header, body)));
    this.owned.add(
      connection.onError(({ header, text }) => {
        processLog.warn('[quote] biz error. command:', header.command, 'result:', header.result, text);
        this.answer(header.clientSeq, failure(header.result, text));
      }),
    );
    this.owned.add(
      connection.onStatus((status) => {
        if (status === ConnectStatus.CONNECTED) this.use(connection);
        if (status === ConnectStatus.CLOSED) this.closed(connection);
        this.states.fire();
      }),
    );
    return connection;
  }

  private use(connection: WebConnect): void {
    // the others wait for a while, in case that this one fails
    connection.mode = this.active ? 1 : 0;
    if (this.active) return;
    this.active = connection;
    this.isLost = false;
    processLog.info('[quote] 行情站点已连接', connection.site.NAME, connection.url, connection.time);
    const isFirst = !this.hasConnected;
    this.hasConnected = true;
    // first, because whoever asks again drops what he had asked before
    if (!isFirst) this.reconnected.fire();
    for (const [clientSeq, asked] of this.requests) {
      if (!asked.isHeld || !connection.send(asked.framed)) continue;
      asked.isHeld = false;
      if (!asked.listener) this.requests.delete(clientSeq);
    }
    this.connected.fire();
  }

  private closed(connection: WebConnect): void {
    if (connection === this.active) {
      this.active = undefined;
      const next = this.connections
        .filter(({ status }) => status === ConnectStatus.CONNECTED)
        .sort((one, other) => one.time - other.time)[0];
      this.failRequests();
      if (next) return this.use(next);
      // those that stood by have been given up, perhaps
      for (const other of this.connections) {
        if (other !== connection && other.status === ConnectStatus.CLOSED) other.connect();
      }
    }
    if (this.active) return;
    this.retries.get(connection)?.dispose();
    const retry = () => {
      if (!this.active && connection.status === ConnectStatus.CLOSED) connection.connect();
    };
    this.retries.set(connection, this.host.clock.after(this.host.settings.number('reconnectInterval'), retry));
    const isTrying = this.connections.some(({ status }) => status > ConnectStatus.IDLE);
    if (this.isLost || (isTrying && !this.hasConnected)) return;
    this.isLost = true;
    processLog.warn('[quote] 行情连接已断开');
    this.gone.fire();
  }

  /** What was under way on the line that failed will not be answered. */
  private failRequests(): void {
    for (const [clientSeq, { isHeld }] of this.requests) {
      if (!isHeld) this.answer(clientSeq, failure(QuoteResult.RET_NETERR));
    }
  }

  private receive({ command, subCommand, clientSeq, flag }: AccessHeader, body: Uint8Array): void {
    const isPush = command === QuoteCommand.CMD_PUSH;
    const message = messagesOf(isPush ? subCommand : command, isPush ? 0 : subCommand)?.answer;
    if (!isPush && !this.requests.has(clientSeq)) return;
    if (!message) return isPush ? undefined : this.answer(clientSeq, { body });
    const answer = this.codec.decode(message, body, flag);
    if (isPush) this.topics.get(String(answer['topic']))?.fire(answer);
    else this.answer(clientSeq, answer);
  }

  private answer(clientSeq: number, answer: Answer): void {
    const asked = this.requests.get(clientSeq);
    this.requests.delete(clientSeq);
    asked?.listener?.(answer);
  }
}

export function failure(code: number, text = resultText(code)): Answer {
  return { error: { code, text } };
}
