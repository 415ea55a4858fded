import {
  type AccessHeader,
  BlockReader,
  bodyOf,
  ConnectStatus,
  commandOf,
  encodeBlock,
  encodeHandshake,
  handshakeResult,
  QuoteCommand,
  readHeader,
} from '@ob/quotes';
import {
  type Clock,
  type Disposable,
  DisposableStore,
  Emitter,
  type OpenSocket,
  processLog,
  type Socket,
} from '@ob/trade';
import { closesConnection, resultText } from './results';
import type { QuoteSdkConfigStore } from './settings';

/** `HOST` has the scheme, `PORT` may have a path behind it. */
export interface QuoteSite {
  NAME: string;
  HOST: string;
  PORT: string | number;
}

export interface ConnectHost {
  readonly clock: Clock;
  readonly openSocket: OpenSocket;
  readonly settings: QuoteSdkConfigStore;
  /** Numbers for requests, one series for the whole client. */
  genClientSeq(): number;
}

export interface Block {
  header: AccessHeader;
  body: Uint8Array;
}

export interface ConnectOptions {
  /** "trade" tells the server more about itself than "quote". */
  business?: 'quote' | 'trade';
  /** Measures a site that has accepted the terminal, which is not connected before. */
  speedTracker?(connection: WebConnect, started: number): Promise<number>;
}

type Status = (typeof ConnectStatus)[keyof typeof ConnectStatus];

/** Standby lines are given up after so many answered heartbeats. */
const IDLE_HEARTBEATS = 10;

/** The line to one quote site. It never connects by itself: its manager does. */
export class WebConnect {
  status: Status = ConnectStatus.IDLE;
  /** In milliseconds, from the start of the attempt until the site accepted; -2 until it is known. */
  time = -2;
  /** 1: a standby, which isn't kept for ever. */
  mode: 0 | 1 = 0;
  private idle = 0;
  private lost = 0;
  private started = 0;
  private socket: Socket | undefined;
  private reader = new BlockReader();
  /** Of the present attempt: its socket's listeners and timers. */
  private readonly attempt = new DisposableStore();
  private heartbeat: Disposable | undefined;

  private readonly blocks = new Emitter<Block>();
  private readonly failures = new Emitter<Block & { text: string }>();
  private readonly states = new Emitter<Status>();
  readonly onData = this.blocks.event;
  /** An answer that says why there is none. */
  readonly onError = this.failures.event;
  readonly onStatus = this.states.event;

  constructor(
    private readonly host: ConnectHost,
    readonly site: QuoteSite,
    private readonly options: ConnectOptions = {},
  ) {}

  get url(): string {
    return `${this.site.HOST}:${this.site.PORT}`;
  }

  connect(): void {
    const { clock, openSocket, settings } = this.host;
    this.drop();
    this.started = clock.passed();
    this.reader = new BlockReader();
    this.setStatus(ConnectStatus.TCP_CONNECT_WAITING);
    this.attempt.add(
      clock.after(settings.number('connectTimeout'), () => {
        if (this.status !== ConnectStatus.CONNECTED) this.close('超时');
      }),
    );
    const socket = openSocket(this.url);
    this.socket = socket;
    this.attempt.add(
      socket.onOpen(() => {
        this.setStatus(ConnectStatus.TCP_CONNECTED);
        this.sendHandShake();
      }),
    );
    this.attempt.add(socket.onMessage((data) => this.receive(data)));
    this.attempt.add(socket.onClose(({ code, reason }) => this.close(`${code} ${reason}`)));
  }

  send(framed: Uint8Array): boolean {
    return this.socket?.send(framed) ?? false;
  }

  close(why = ''): void {
    if (this.status === ConnectStatus.CLOSED || this.status === ConnectStatus.IDLE) return;
    processLog.info('[quote] 行情站点连接关闭', this.site.NAME, this.url, why);
    this.drop();
    this.setStatus(ConnectStatus.CLOSED);
  }

  private drop(): void {
    this.attempt.clear();
    this.heartbeat?.dispose();
    this.idle = this.lost = 0;
    this.socket?.cut();
    this.socket = undefined;
  }

  private sendHandShake(): void {
    const { settings } = this.host;
    const own = { softwareVer: settings.number('softwareVer'), deviceType: settings.number('deviceType') };
    const text = (name: string) => String(settings.get(name) ?? '');
    const trade = this.options.business === 'trade' && {
      version: Number(settings.get('tradeVersion')) || 0,
      appid: text('tradeAppid'),
      authCode: text('tradeAuthCode'),
      extension: settings.get('tradeAccessExt') as [number, string][] | undefined,
    };
    this.setStatus(ConnectStatus.HANDSHAKE_WATTING);
    this.send(encodeHandshake({ ...own, ...trade }));
  }

  private receive(data: string | Uint8Array): void {
    if (typeof data === 'string') return;
    let blocks: Uint8Array[];
    try {
      blocks = this.reader.read(data);
    } catch (error) {
      // where the next block begins is not known any more
      return this.close(String(error));
    }
    const { socket } = this;
    for (const block of blocks) {
      // one of them may have ended the line
      if (this.socket !== socket) return;
      try {
        this.handleBlockData(block);
      } catch (error) {
        processLog.error('[quote] parse data error. bytes:', block.length, error);
      }
    }
  }

  private handleBlockData(block: Uint8Array): void {
    if (commandOf(block) === QuoteCommand.CMD_CTRL) return this.accept(handshakeResult(block));
    const header = readHeader(block);
    const isPong = header.command === QuoteCommand.CMD_PONG;
    if (header.result) {
      const text = resultText(header.result);
      // first, because all that is under way on a closed line fails for another reason
      if (!isPong) this.failures.fire({ header, body: bodyOf(block), text });
      if (closesConnection(header.result)) this.close(text);
    } else if (isPong) {
      this.lost = Math.max(0, this.lost - 1);
      this.idle++;
    } else {
      this.lost = 0;
      this.blocks.fire({ header, body: bodyOf(block) });
    }
  }

  private accept(result: number): void {
    if (this.status !== ConnectStatus.HANDSHAKE_WATTING) return;
    if (result) return this.close(`握手被拒绝 ${result}`);
    this.time = this.host.clock.passed() - this.started;
    const { speedTracker } = this.options;
    if (!speedTracker) return this.ready();
    const { socket } = this;
    speedTracker(this, this.started).then(
      (time) => {
        if (this.socket !== socket) return;
        if (time) this.time = time;
        this.ready();
      },
      (error) => processLog.error('[quote] the speed test failed', this.url, error),
    );
  }

  private ready(): void {
    this.setStatus(ConnectStatus.CONNECTED);
    this.beat();
  }

  /** The first one goes when the site has accepted the terminal: before that nobody could answer it. */
  private beat(): void {
    if (this.status !== ConnectStatus.CONNECTED) return;
    const { clock, settings, genClientSeq } = this.host;
    if (this.mode === 1 && this.idle >= IDLE_HEARTBEATS) return this.close('备用连接空闲');
    if (this.lost >= settings.number('lostHearbeatCount')) return this.close('心跳丢失');
    this.lost++;
    const header = { command: QuoteCommand.CMD_PING, subCommand: 0, clientSeq: genClientSeq(), result: 0, flag: 0 };
    this.send(encodeBlock(header));
    this.heartbeat = clock.after(settings.number('hearbeatInterval'), () => this.beat());
  }

  private setStatus(status: Status): void {
    this.status = status;
    this.states.fire(status);
  }
}
