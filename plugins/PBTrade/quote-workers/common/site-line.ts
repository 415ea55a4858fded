import { BlockReader, ConnectStatus } from '@ob/quotes';
import { type Clock, DisposableStore, Emitter, type OpenSocket, onWaking, processLog, type Socket } from '@ob/trade';

export type Status = (typeof ConnectStatus)[keyof typeof ConnectStatus];

export interface LineHost {
  readonly clock: Clock;
  readonly openSocket: OpenSocket;
}

/** The line to one site that speaks in blocks. It never connects by itself: its manager does. */
export abstract class SiteLine {
  status: Status = ConnectStatus.IDLE;
  /** In milliseconds, from the start of the attempt until the site could be used; -2 until it is known. */
  time = -2;
  protected started = 0;
  protected socket: Socket | undefined;
  private reader = new BlockReader();
  /** Of the present attempt: its socket's listeners and timers. */
  private readonly attempt = new DisposableStore();
  private readonly states = new Emitter<Status>();
  readonly onStatus = this.states.event;

  constructor(
    protected readonly line: LineHost,
    readonly name: string,
    readonly url: string,
    private readonly timeout: () => number,
  ) {}

  /** The socket is open. */
  protected abstract opened(): void;
  protected abstract handle(block: Uint8Array): void;

  connect(): void {
    const { clock, openSocket } = this.line;
    this.drop();
    this.started = clock.passed();
    this.reader = new BlockReader();
    this.setStatus(ConnectStatus.TCP_CONNECT_WAITING);
    this.attempt.add(
      clock.after(this.timeout(), () => {
        if (this.status !== ConnectStatus.CONNECTED) this.close('超时');
      }),
    );
    // heartbeats would find out long after users have taken its last prices for new
    this.attempt.add(onWaking(clock, () => this.close('电脑曾休眠')));
    const socket = openSocket(this.url);
    this.socket = socket;
    this.attempt.add(socket.onOpen(() => this.opened()));
    this.attempt.add(socket.onMessage((data) => this.receive(data)));
    this.attempt.add(socket.onClose(({ code, reason }) => this.close(`${code} ${reason}`)));
  }

  send(framed: Uint8Array): boolean {
    return this.socket?.send(framed) ?? false;
  }

  close(why = ''): void {
    if (this.status === ConnectStatus.CLOSED || this.status === ConnectStatus.IDLE) return;
    processLog.info('[quote] 行情站点连接关闭', this.name, this.url, why);
    this.drop();
    this.setStatus(ConnectStatus.CLOSED);
  }

  protected drop(): void {
    this.attempt.clear();
    this.socket?.cut();
    this.socket = undefined;
  }

  protected setStatus(status: Status): void {
    this.status = status;
    this.states.fire(status);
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
        this.handle(block);
      } catch (error) {
        processLog.error('[quote] parse data error. bytes:', block.length, error);
      }
    }
  }
}
