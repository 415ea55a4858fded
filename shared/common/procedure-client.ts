/*
 * Turns chains of property names into procedure calls and carries them over ports to other
 * processes. A proxy gathers the names, and the last one picks the kind of call to start on a
 * link. The link numbers the request, remembers its handlers and posts its queue in a microtask; a
 * reply finds its handlers by that number. When a port closes, queries and mutations already sent
 * fail, subscriptions are queued again, and a new port is opened after a growing delay once
 * something is queued.
 */
import type { Clock } from '../../base/core/common/clock';
import { type Disposable, toDisposable } from '../../base/core/common/lifecycle';
import type { Ipc, Port } from '../../shell/common/types';
import type { Kind, Mutation, Query, Reply, ReplyError, Request, Subscription } from './procedure-types';

/**
 * An input that may be undefined can be left out of the call; any other must be given.
 */
type Args<Input> = undefined extends Input ? [input?: Input] : [input: Input];

/** A table of procedures as it is called: `client.zoom.setLayoutRatio.mutate(1.2)`. */
export type Client<T> = {
  [K in keyof T]: T[K] extends Query<infer Input, infer Output>
    ? { query(...args: Args<Input>): Promise<Output> }
    : T[K] extends Mutation<infer Input, infer Output>
      ? { mutate(...args: Args<Input>): Promise<Output> }
      : T[K] extends Subscription<infer Input, infer Output>
        ? { subscribe(input: Input, handlers: Handlers<Output>): Disposable }
        : Client<T[K]>;
};

export interface Handlers<Output> {
  /**
   * Can come more than once, as a subscription is sent again after its port closed. That break
   * itself calls neither `onError` nor `onStopped`.
   */
  onStarted?(): void;
  onData?(value: Output): void;
  onError?(error: ProcedureError): void;
  onStopped?(): void;
}

export class ProcedureError extends Error {
  readonly code: number;
  readonly data: ReplyError['data'];

  constructor({ message, code, data }: ReplyError) {
    super(message);
    this.code = code;
    this.data = data;
  }
}

interface Call {
  request: Extract<Request, { params: unknown }>;
  handlers: Handlers<unknown>;
}

const firstRetry = 50;
const lastRetry = 5000;

/**
 * Calls the procedures of the process that gets the ports sent on `channel`. Groups of them that another process answers
 * are named in `elsewhere`, with its channel.
 */
export function createClient<T>(
  ipc: Ipc,
  channel: string,
  clock: Clock,
  elsewhere: { readonly [Group in keyof T]?: string } = {},
): Client<T> {
  const linkOn = (channel: string) =>
    new Link(() => {
      const [mine, theirs] = ipc.createPorts();
      ipc.postMessage(channel, {}, [theirs]);
      return mine;
    }, clock);
  // A group whose channel is undefined is dropped here, and its calls take the main link. The
  // others each get a link with its own port, ids, queue and retry delay.
  const others = Object.entries<string | undefined>(elsewhere).flatMap(([group, channel]) =>
    channel ? [[group, linkOn(channel)] as const] : [],
  );
  return path(linkOn(channel), new Map(others), []) as Client<T>;
}

/** Each step into the client adds a name to the path; the last one says how it is called. */
function path(link: Link, others: ReadonlyMap<string, Link>, names: string[]): unknown {
  // The target has to be a function, or the proxy could not be called and `apply` would never run.
  return new Proxy(() => undefined, {
    get(_target, name) {
      // whoever awaits the client must not take it for a promise
      if (typeof name !== 'string' || name === 'then') return undefined;
      return path(names.length ? link : (others.get(name) ?? link), others, [...names, name]);
    },
    apply(_target, _this, [input, handlers]: [unknown, Handlers<unknown>?]) {
      // `client.zoom.setLayoutRatio.mutate(1.2)` arrives with three names: the target is
      // `zoom.setLayoutRatio`, the verb `mutate`, the input 1.2. A verb other than `subscribe` and
      // `mutate` goes out as a query.
      const [target, verb] = [names.slice(0, -1).join('.'), names.at(-1)];
      if (verb === 'subscribe') return link.start('subscription', target, input, handlers ?? {});
      return link.call(verb === 'mutate' ? 'mutation' : 'query', target, input);
    },
  });
}

/**
 * One port, opened again when its other end is gone. Calls made in one go travel as one message. A call that was on its
 * way when the port closed fails, since it may have been carried out; a subscription begins anew.
 */
class Link {
  private port: Port | undefined;
  private readonly calls = new Map<number, Call>();
  private queue: Request[] = [];
  private lastId = 0;
  private retry = firstRetry;
  private waiting = false;

  constructor(
    private readonly open: () => Port,
    private readonly clock: Clock,
  ) {}

  call(method: Kind, path: string, input: unknown): Promise<unknown> {
    return new Promise((resolve, reject) => {
      this.start(method, path, input, { onData: resolve, onError: reject });
    });
  }

  start(method: Kind, path: string, input: unknown, handlers: Handlers<unknown>): Disposable {
    const id = ++this.lastId;
    const request = { id, method, params: { input, path } };
    this.calls.set(id, { request, handlers });
    this.send(request);
    return toDisposable(() => {
      // Once the call has ended or was disposed of, its entry is gone and no stop is sent.
      if (this.calls.delete(id)) this.send({ id, method: 'subscription.stop' });
    });
  }

  private send(request: Request): void {
    this.queue.push(request);
    // Only the request that finds the queue empty schedules a flush; later ones in the same go
    // ride along. During a retry delay that flush does nothing, and the timer set in `closed`
    // sends the queue.
    if (this.queue.length === 1) queueMicrotask(() => this.flush());
  }

  private flush(): void {
    if (this.waiting || !this.queue.length) return;
    this.port ??= this.connect();
    const requests = this.queue;
    this.queue = [];
    this.port.postMessage(requests.length === 1 ? requests[0] : requests);
  }

  private connect(): Port {
    const port = this.open();
    port.onMessage((data) => {
      // A late message from a port already given up must not touch the calls of its successor.
      if (port === this.port) this.hear(data as Reply);
    });
    port.onClose(() => {
      if (port === this.port) this.closed();
    });
    return port;
  }

  private hear(reply: Reply): void {
    // A reply shows that the other end answers, so the next delay is the shortest again.
    this.retry = firstRetry;
    if ('method' in reply) {
      // `closed` forgets the port before it is closed here, so the port's own close event is
      // ignored and doesn't double the delay again.
      const old = this.port;
      this.closed();
      return old?.close();
    }
    // Ids begin at 1, so a reply without one finds no call.
    const call = this.calls.get(reply.id ?? 0);
    if (!call) return;
    const lasts = call.request.method === 'subscription';
    if ('error' in reply) {
      this.calls.delete(call.request.id);
      call.handlers.onError?.(new ProcedureError(reply.error));
    } else if (reply.result.type === 'data') {
      if (!lasts) this.calls.delete(call.request.id);
      call.handlers.onData?.(reply.result.data);
    } else if (reply.result.type === 'started') {
      call.handlers.onStarted?.();
    } else {
      this.calls.delete(call.request.id);
      call.handlers.onStopped?.();
    }
  }

  private closed(): void {
    this.port = undefined;
    const unsent = new Set(this.queue.map((request) => request.id));
    this.queue = this.queue.filter((request) => request.method !== 'subscription.stop');
    for (const [id, { request, handlers }] of this.calls) {
      // What is still queued never left, so it can wait for the next port instead of failing.
      if (unsent.has(id)) continue;
      if (request.method === 'subscription') {
        this.queue.push(request);
        continue;
      }
      this.calls.delete(id);
      const error = {
        message: 'WebSocket closed prematurely',
        code: 0,
        data: { code: 'CLOSED', path: request.params.path },
      };
      handlers.onError?.(new ProcedureError(error));
    }
    this.waiting = true;
    this.clock.after(this.retry, () => {
      this.waiting = false;
      this.flush();
    });
    // Without a reply in between, the delays are 50, 100, 200, 400, 800, 1600, 3200 and from then
    // on 5000.
    this.retry = Math.min(this.retry * 2, lastRetry);
  }
}
