/*
 * Wraps numbered requests for one site into packets and turns each block that comes back into a
 * decoded header and answer. The connection itself is the base class's; the status set on opening
 * makes the manager start its login, which goes through post like other requests and finds its
 * answer among the messages fired here.
 */
import { ConnectStatus, encodePacket, level2Messages, type PkgHeader, type QuoteCodec, readPacket } from '@ob/quotes';
import { Emitter, processLog } from '@ob/trade';
import { type LineHost, SiteLine } from '../../../quote-workers/common/site-line';

export interface Level2Site {
  name: string;
  url: string;
  /** Of those that are marked one is tried first, whichever. */
  isCompass?: boolean;
}

export interface ConnectionHost extends LineHost {
  readonly codec: QuoteCodec;
}

export interface Heard {
  head: PkgHeader;
  answer: Readonly<Record<string, unknown>>;
}

/** Before all sites are tried again. */
const TIMEOUT = 2500;

/** The line to one site of the firm's cloud. */
export class Level2PlusConnection extends SiteLine {
  isAuthed = false;
  /** By the stopwatch. */
  lastHeard = 0;
  private readonly messages = new Emitter<Heard>();
  readonly onMessage = this.messages.event;

  constructor(
    private readonly host: ConnectionHost,
    readonly site: Level2Site,
  ) {
    super(host, site.name, site.url, () => TIMEOUT);
  }

  /**
   * Doesn't look at isAuthed, because the login itself has to pass; the manager's send makes that
   * check for everything else.
   */
  post(cmd: number, seq: number, message: object): boolean {
    const { codec } = this.host;
    const body = codec.encode(level2Messages[cmd]?.request ?? '', message);
    return this.send(encodePacket({ head: codec.encode('PkgHeader', { cmd, seq }), body }));
  }

  protected override drop(): void {
    // Cleared before the base class drops the line, so nothing run from there finds it still
    // logged in.
    this.isAuthed = false;
    super.drop();
  }

  protected opened(): void {
    this.time = this.host.clock.passed() - this.started;
    this.setStatus(ConnectStatus.CONNECTED);
  }

  protected handle(block: Uint8Array): void {
    const { codec, clock } = this.host;
    // Set before decoding, so a message of an unhandled type also counts as a sign of life.
    this.lastHeard = clock.passed();
    const { head: bytes, body } = readPacket(block);
    const head = codec.decode('PkgHeader', bytes) as unknown as PkgHeader;
    const message = level2Messages[head.cmd]?.answer;
    if (!message) return processLog.warn('[lv2plus][sdk]', '未处理的消息类型：', head, body.length);
    this.messages.fire({ head, answer: codec.decode(message, body) });
  }
}
