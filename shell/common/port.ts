import { type Disposable, Emitter, type Event } from '../../base/core/common/lifecycle';
import { decodePortMessage, encodePortMessage } from './frames';
import type { Port } from './types';

/** How an end speaks with the other once they have met. */
export interface PortWire {
  send(message: string | Uint8Array): void;
  close(): void;
}

/** What an end needs of the place it lives in. */
export interface PortHome {
  /** First use of the end: the place sees to it that the two ends meet. */
  claim(end: PortEnd): void;
  /** The end leaves with a message; answers its name. */
  release(end: PortEnd): string;
  adopt(name: string): Port;
  /** The end was closed before it met the other, who must hear of it all the same. */
  abandon(end: PortEnd): void;
}

export class PortEnd implements Port {
  private state: 'idle' | 'claimed' | 'gone' = 'idle';
  private wire: PortWire | undefined;
  private outbox: (string | Uint8Array)[] = [];
  private inbox: (string | Uint8Array)[] = [];
  private closeOnceSent = false;
  private readonly messages = new Emitter<{ data: unknown; ports: Port[] }>();
  private readonly closed = new Emitter<void>();

  constructor(
    readonly id: string,
    private readonly home: PortHome,
  ) {}

  get isIdle(): boolean {
    return this.state === 'idle';
  }

  postMessage(data: unknown, ports: Port[] = []): void {
    if (this.state === 'gone') {
      // whoever holds their other ends waits for nobody
      for (const port of ports) port.close();
      return;
    }
    const names = ports.map((port) => this.home.release(port as PortEnd));
    this.claim();
    const message = encodePortMessage(data, names);
    if (this.wire) this.wire.send(message);
    else this.outbox.push(message);
  }

  onMessage(listener: (data: unknown, ports: Port[]) => void): Disposable {
    const listening = this.messages.event(({ data, ports }) => listener(data, ports));
    this.claim();
    const waiting = this.inbox;
    this.inbox = [];
    for (const message of waiting) this.deliver(message);
    return listening;
  }

  readonly onClose: Event<void> = (listener) => {
    if (this.state === 'gone') queueMicrotask(listener);
    this.claim();
    return this.closed.event(listener);
  };

  close(): void {
    if (this.state === 'gone') return;
    const wire = this.wire;
    if (!wire && this.outbox.length) {
      this.closeOnceSent = true;
      return;
    }
    this.state = 'gone';
    this.wire = undefined;
    this.closed.dispose();
    if (wire) wire.close();
    else this.home.abandon(this);
  }

  /** The place has found the other end. */
  connect(wire: PortWire): void {
    if (this.state === 'gone') return wire.close();
    this.wire = wire;
    const waiting = this.outbox;
    this.outbox = [];
    for (const message of waiting) wire.send(message);
    if (this.closeOnceSent) this.close();
  }

  receive(message: string | Uint8Array): void {
    if (this.messages.size && !this.inbox.length) this.deliver(message);
    else this.inbox.push(message);
  }

  /** The end was handed on; this object is of no more use. */
  moveAway(): void {
    this.state = 'gone';
  }

  /** The other end is gone. */
  end(): void {
    if (this.state === 'gone') return;
    this.state = 'gone';
    this.wire = undefined;
    this.closed.fire();
    this.closed.dispose();
  }

  private claim(): void {
    if (this.state !== 'idle') return;
    this.state = 'claimed';
    this.home.claim(this);
  }

  private deliver(message: string | Uint8Array): void {
    const { data, ports } = decodePortMessage(message);
    this.messages.fire({ data, ports: ports.map((name) => this.home.adopt(name)) });
  }
}
