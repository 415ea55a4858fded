import { randomBytes } from 'node:crypto';
import { Emitter } from '../../base/core/common/lifecycle';
import type { Socket } from '../../base/core/common/socket';
import type { Frame } from '../common/frames';
import type { Bus } from './bus';
import { BusContents } from './contents';
import { pageKey } from './page-server';

/** A page of ours, in a window or in a frame: known by a key that only its address has. */
export class PageContents extends BusContents {
  readonly key = randomBytes(16).toString('hex');
  private leave: (() => void) | undefined;
  private readonly connected = new Emitter<void>();
  /** The page's document has started, for the first time or again: what it showed before is gone. */
  readonly onConnected = this.connected.event;

  constructor(
    bus: Bus,
    public url: string,
    private readonly control: { reload(): void; destroy(): void },
    /** Of a view's own; windows share theirs. */
    private readonly origin = '',
  ) {
    super(bus);
  }

  /** The address with the key; pages that are not ours get none. */
  get address(): string {
    if (!/^\/(pages|ob)\//.test(this.url)) return this.url;
    const url = new URL(this.url, 'http://page');
    url.searchParams.set(pageKey, this.key);
    return this.origin + url.pathname + url.search + url.hash;
  }

  reload(): void {
    if (this.isDestroyed) return;
    this.setLoading();
    this.control.reload();
  }

  destroy(): void {
    if (!this.isDestroyed) this.control.destroy();
    this.setDestroyed();
  }

  override setDestroyed(): void {
    this.leave?.();
    super.setDestroyed();
  }

  connect(socket: Socket): void {
    if (this.isDestroyed) return socket.close();
    const membership = this.bus.join(this.id, (frame) => void socket.send(JSON.stringify(frame)));
    this.leave = membership.leave;
    socket.onMessage((text) => membership.receive(JSON.parse(text as string) as Frame));
    socket.onClose(() => {
      if (this.leave !== membership.leave) return;
      membership.leave();
      this.setLoading();
    });
    this.connected.fire();
    this.joined();
  }

  get isConnected(): boolean {
    return this.bus.has(this.id);
  }
}
