/*
 * Gives one place on the bus its messages, calls, broadcasts and ports. Outgoing work becomes
 * frames for `host.send`, and incoming frames enter through `receive`, which finds the listener,
 * call, channel or port end they belong to. A port end stays silent until it is used; then it is
 * joined to its twin in memory if that is in use here too, or announced to the hub, which answers
 * with a direct socket or a relay. The maps hold what is open here, so entries must go when a
 * call, channel or port ends.
 */
import { type Disposable, DisposableStore, Emitter, toDisposable } from '../../base/core/common/lifecycle';
import type { OpenSocket, Socket } from '../../base/core/common/socket';
import { errorText } from '../../base/core/common/text';
import { type Frame, fromRelayText, newPortName, otherEnd, toRelayText } from './frames';
import { PortEnd, type PortHome } from './port';
import type { Channel, ContentsId, Ipc, IpcHandler, IpcListener, Port } from './types';

/** What a page, process or worker thread is given to take part. */
export interface EndpointHost {
  readonly id: ContentsId;
  send(frame: Frame): void;
  random(bytes: number): Uint8Array;
  openSocket: OpenSocket;
  /** Node only: the address of this place's own listener, for ports with an end here. */
  directAddress?(): Promise<string>;
}

/** Messages on a channel that nobody listens to yet wait for the first listener, up to this many. */
const waitingMessages = 200;
const hasEnded = 'The terminal has ended';

export class Endpoint implements Ipc, PortHome {
  private readonly listeners = new Map<string, Emitter<Parameters<IpcListener>>>();
  private readonly waiting = new Map<string, Parameters<IpcListener>[]>();
  private readonly handlers = new Map<string, IpcHandler>();
  private readonly calls = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  /**
   * Holds only channels that listen; one that merely posts is not entered.
   */
  private readonly channels = new Map<string, Set<LocalChannel>>();
  /**
   * The port ends that are at this place, by name. Whether the twin is in here too decides between
   * joining in memory and going through the hub.
   */
  private readonly ports = new Map<string, PortEnd>();
  private lastCall = 0;
  private isLost = false;

  constructor(private readonly host: EndpointHost) {}

  get id(): ContentsId {
    return this.host.id;
  }

  send(channel: string, ...args: unknown[]): void {
    this.sendTo(0, channel, ...args);
  }

  sendTo(target: ContentsId, channel: string, ...args: unknown[]): void {
    this.host.send({ k: 'send', to: target, ch: channel, args });
  }

  postMessage(channel: string, message: unknown, ports: Port[], target: ContentsId = 0): void {
    const names = ports.map((port) => this.release(port as PortEnd));
    this.host.send({ k: 'send', to: target, ch: channel, args: [message], ports: names });
  }

  invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    return this.invokeOn(0, channel, ...args);
  }

  invokeOn(target: ContentsId, channel: string, ...args: unknown[]): Promise<unknown> {
    if (this.isLost) return Promise.reject(new Error(hasEnded));
    const n = ++this.lastCall;
    return new Promise((resolve, reject) => {
      // Entered before the frame is sent, so that even an immediate answer finds its call.
      this.calls.set(n, { resolve, reject });
      this.host.send({ k: 'call', to: target, n, ch: channel, args });
    });
  }

  on(channel: string, listener: IpcListener): Disposable {
    const messages = this.listeners.get(channel) ?? new Emitter();
    this.listeners.set(channel, messages);
    const listening = messages.event((message) => listener(...message));
    const waiting = this.waiting.get(channel) ?? [];
    // Taken out before the replay, so that only the first listener gets the kept messages. The
    // emitter stays in `listeners` even when its listeners are disposed, so nothing is kept for
    // this channel again.
    this.waiting.delete(channel);
    for (const message of waiting) messages.fire(message);
    return listening;
  }

  handle(channel: string, handler: IpcHandler): Disposable {
    this.handlers.set(channel, handler);
    return toDisposable(() => {
      // A later handler replaces an earlier one; disposing the earlier one must not remove its
      // successor.
      if (this.handlers.get(channel) === handler) this.handlers.delete(channel);
    });
  }

  createPorts(): [Port, Port] {
    const name = newPortName(this.host.random);
    return [this.adopt(`${name}.a`), this.adopt(`${name}.b`)];
  }

  /** Who only speaks on a channel hears nothing of it: every line of the log would go to all who write lines. */
  channel(name: string): Channel {
    const channel: LocalChannel = new LocalChannel(name, {
      listen: () => {
        const members = this.channels.get(name);
        // The hub hears of the first listener only; further ones here join the set.
        if (members) return void members.add(channel);
        this.channels.set(name, new Set([channel]));
        this.host.send({ k: 'join', ch: name });
      },
      post: (data) => {
        // The hub leaves out the place that sent a cast, so the other channels of this place are
        // served here.
        for (const member of this.channels.get(name) ?? []) if (member !== channel) member.receive(data);
        this.host.send({ k: 'cast', ch: name, data });
      },
      close: () => {
        const members = this.channels.get(name);
        // Stops for a channel that never listened, and while others here still do; only the last
        // one to go sends 'leave'.
        if (!members?.delete(channel) || members.size) return;
        this.channels.delete(name);
        this.host.send({ k: 'leave', ch: name });
      },
    });
    return channel;
  }

  /** Nobody can be reached from here any more. */
  lose(): void {
    this.isLost = true;
    for (const call of this.calls.values()) call.reject(new Error(hasEnded));
    this.calls.clear();
  }

  receive(frame: Frame): void {
    switch (frame.k) {
      case 'send': {
        // Ends are adopted before dispatch, so a port is already known here while its message
        // still waits for a listener.
        const event = { senderId: frame.from ?? 0, ports: (frame.ports ?? []).map((name) => this.adopt(name)) };
        this.dispatch(frame.ch, [event, ...frame.args]);
        break;
      }
      case 'call':
        // Not awaited: a slow handler does not hold up the frames that follow.
        void this.answer(frame);
        break;
      case 'answer': {
        // An answer without an open call, for instance after `lose`, is ignored.
        const call = this.calls.get(frame.n);
        this.calls.delete(frame.n);
        if (frame.error === undefined) call?.resolve(frame.value);
        else call?.reject(new Error(frame.error));
        break;
      }
      case 'cast':
        for (const member of this.channels.get(frame.ch) ?? []) member.receive(frame.data);
        break;
      case 'meet':
        this.meet(frame);
        break;
      case 'relay':
        this.ports.get(frame.port)?.receive(fromRelayText(frame.text));
        break;
      case 'close':
        this.endPort(frame.port);
        break;
    }
  }

  /** A socket that another place opened to this one's own listener, for the port end that it names. */
  acceptDirect(name: string, socket: Socket): void {
    // The end may have closed or moved on while the socket was being opened; the caller then gets
    // a close.
    const end = this.ports.get(name);
    if (end) this.join(end, socket);
    else socket.close();
  }

  /**
   * Three cases: a twin in use here is joined in memory, an idle twin here means waiting, and
   * without a twin here the hub is told.
   */
  claim(end: PortEnd): void {
    const twin = this.ports.get(otherEnd(end.id));
    // the other end is still here: it will be used here, or leave, and then this one is announced
    if (twin) {
      if (!twin.isIdle) this.joinLocally(end, twin);
      return;
    }
    this.announce(end);
  }

  private announce(end: PortEnd): void {
    const direct = this.host.directAddress?.();
    if (!direct) return this.host.send({ k: 'claim', port: end.id });
    // The claim waits for the listener's address, because the hub passes that on to the other end.
    void direct.then((url) => this.host.send({ k: 'claim', port: end.id, url }));
  }

  adopt(name: string): Port {
    const end = new PortEnd(name, this);
    this.ports.set(name, end);
    return end;
  }

  release(end: PortEnd): string {
    if (!end.isIdle) throw new Error('A port that is in use here cannot be handed on');
    end.moveAway();
    this.ports.delete(end.id);
    const twin = this.ports.get(otherEnd(end.id));
    // While both ends were here, a claim of the twin sent nothing. Now that this end leaves, the
    // twin must be announced or it would wait forever.
    if (twin && !twin.isIdle) this.announce(twin);
    return end.id;
  }

  abandon(end: PortEnd): void {
    this.ports.delete(end.id);
    // A twin at this place is ended directly; otherwise the hub has to carry the news.
    if (this.ports.has(otherEnd(end.id))) this.endPort(otherEnd(end.id));
    else this.host.send({ k: 'close', port: end.id });
  }

  private dispatch(channel: string, message: Parameters<IpcListener>): void {
    const listeners = this.listeners.get(channel);
    if (listeners) return listeners.fire(message);
    const waiting = this.waiting.get(channel) ?? [];
    this.waiting.set(channel, waiting);
    // With 200 waiting, the 201st message is dropped and the older ones stay.
    if (waiting.length < waitingMessages) waiting.push(message);
  }

  private async answer(frame: Extract<Frame, { k: 'call' }>): Promise<void> {
    const reply = { k: 'answer', to: frame.from ?? 0, n: frame.n } as const;
    const handler = this.handlers.get(frame.ch);
    if (!handler) return this.host.send({ ...reply, error: `Nobody answers "${frame.ch}"` });
    try {
      const value = await handler({ senderId: frame.from ?? 0, ports: [] }, ...frame.args);
      // Inside the `try`, so if sending the value throws, the caller gets an error instead of no
      // answer.
      this.host.send({ ...reply, value });
    } catch (error) {
      this.host.send({ ...reply, error: errorText(error) });
    }
  }

  private meet(frame: Extract<Frame, { k: 'meet' }>): void {
    const end = this.ports.get(frame.port);
    if (!end) return;
    if (frame.how === 'connect' && frame.url) {
      // The address names the end at the other place: for port 'abc.a' and url 'direct/2' it is
      // 'direct/2/abc.b', which `acceptDirect` looks up there.
      this.join(end, this.host.openSocket(`${frame.url}/${otherEnd(frame.port)}`));
    }
    if (frame.how === 'relay') {
      end.connect({
        // Frames carry the receiver's end, since the other place finds its port by that name.
        send: (message) => this.host.send({ k: 'relay', port: otherEnd(end.id), text: toRelayText(message) }),
        close: () => this.abandon(end),
      });
    }
  }

  private join(end: PortEnd, socket: Socket): void {
    const listening = new DisposableStore();
    // Listening starts before the end is connected, so that no early message is lost.
    listening.add(socket.onMessage((message) => end.receive(message)));
    listening.add(
      socket.onClose(() => {
        listening.dispose();
        this.endPort(end.id);
      }),
    );
    const ready = () => end.connect({ send: (message) => void socket.send(message), close: () => socket.close() });
    if (socket.isOpen) ready();
    else listening.add(socket.onOpen(ready));
  }

  private joinLocally(one: PortEnd, other: PortEnd): void {
    const wire = (near: PortEnd, far: PortEnd) => ({
      // Delivered in a microtask, so the receiver's listeners do not run inside the sender's call.
      send: (message: string | Uint8Array) => queueMicrotask(() => far.receive(message)),
      close: () => {
        this.ports.delete(near.id);
        // Queued behind messages already sent, so the far end hears those before the close.
        queueMicrotask(() => this.endPort(far.id));
      },
    });
    one.connect(wire(one, other));
    other.connect(wire(other, one));
  }

  private endPort(name: string): void {
    const end = this.ports.get(name);
    // Removed before `end()` runs, so a second close for the same name finds nothing and does no
    // harm.
    this.ports.delete(name);
    end?.end();
  }
}

interface ChannelHome {
  listen(): void;
  post(data: unknown): void;
  close(): void;
}

class LocalChannel implements Channel {
  private readonly messages = new Emitter<unknown>();
  readonly postMessage: Channel['postMessage'];
  readonly close: Channel['close'];

  constructor(
    readonly name: string,
    private readonly home: ChannelHome,
  ) {
    this.postMessage = home.post;
    this.close = home.close;
  }

  readonly onMessage: Channel['onMessage'] = (listener) => {
    // Repeated at each subscription; the set in the endpoint keeps a channel once, and listening
    // after a close joins again.
    this.home.listen();
    return this.messages.event(listener);
  };

  receive(data: unknown): void {
    this.messages.fire(data);
  }
}
