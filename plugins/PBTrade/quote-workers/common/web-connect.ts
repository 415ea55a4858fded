import {
  type AccessHeader,
  bodyOf,
  ConnectStatus,
  commandOf,
  encodeBlock,
  encodeHandshake,
  handshakeResult,
  QuoteCommand,
  readHeader,
} from '@ob/quotes';
import { type Disposable, Emitter, processLog } from '@ob/trade';
import { closesConnection, resultText } from './results';
import type { QuoteSdkConfigStore } from './settings';
import { type LineHost, SiteLine } from './site-line';

/** `HOST` has the scheme, `PORT` may have a path behind it. */
export interface QuoteSite {
  NAME: string;
  HOST: string;
  PORT: string | number;
}

export interface ConnectHost extends LineHost {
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

/** Standby lines are given up after so many answered heartbeats. */
const IDLE_HEARTBEATS = 10;

/** The line to one quote site. */
export class WebConnect extends SiteLine {
  /** 1: a standby, which isn't kept for ever. */
  mode: 0 | 1 = 0;
  private idle = 0;
  private lost = 0;
  private heartbeat: Disposable | undefined;

  private readonly blocks = new Emitter<Block>();
  private readonly failures = new Emitter<Block & { text: string }>();
  readonly onData = this.blocks.event;
  /** An answer that says why there is none. */
  readonly onError = this.failures.event;

  constructor(
    private readonly host: ConnectHost,
    readonly site: QuoteSite,
    private readonly options: ConnectOptions = {},
  ) {
    super(host, site.NAME, `${site.HOST}:${site.PORT}`, () => host.settings.number('connectTimeout'));
  }

  protected override drop(): void {
    this.heartbeat?.dispose();
    this.idle = this.lost = 0;
    super.drop();
  }

  protected opened(): void {
    this.setStatus(ConnectStatus.TCP_CONNECTED);
    this.sendHandShake();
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

  protected handle(block: Uint8Array): void {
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
}
