/*
 * Answers requests that arrive on message ports by calling functions from a nested table. The
 * constructor flattens the table once into a map from dotted path to kind and function, and
 * requests from each port are looked up there. A query or mutation gets one reply; a subscription
 * gets `started` and then a reply for each value, until it is stopped or its port closes. Replies
 * carry the caller's id, which ties them to their request, and what a procedure throws goes back
 * as an error reply.
 */
import { type Disposable, toDisposable } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';
import { errorText } from '../../base/core/common/text';
import type { Port } from '../../shell/common/types';
import type { Kind, Mutation, Query, Reply, Request, Subscription } from './procedure-types';

/** What a caller did wrong. Any other error of a procedure is reported as the procedure's own. */
export class BadInput extends Error {}

type Answer<Output> = (input: unknown) => Output | Promise<Output>;
type Feed<Output> = (input: unknown, emit: (value: Output) => void) => Disposable;

/** A table of procedures as it is answered. What callers send is unknown until the procedure has looked at it. */
export type Router<T> = {
  [K in keyof T]: T[K] extends Query<unknown, infer Output>
    ? { query: Answer<Output> }
    : T[K] extends Mutation<unknown, infer Output>
      ? { mutation: Answer<Output> }
      : T[K] extends Subscription<unknown, infer Output>
        ? { subscription: Feed<Output> }
        : Router<T[K]>;
};

type Procedure = { kind: Kind; call: Answer<unknown> | Feed<unknown> };

const errors = {
  PARSE_ERROR: -32700,
  BAD_REQUEST: -32600,
  NOT_FOUND: -32601,
  INTERNAL_SERVER_ERROR: -32603,
} as const;

/** Answers calls of typed procedures, over as many message ports as there are callers. */
export class PortSocketServer {
  readonly clients = new Set<Port>();
  private readonly procedures = new Map<string, Procedure>();

  constructor(router: object) {
    this.collect(router, '');
  }

  addPort(port: Port): void {
    // Kept per port, so two callers may use the same ids without touching each other's
    // subscriptions.
    const running = new Map<number, Disposable>();
    this.clients.add(port);
    port.onClose(() => {
      this.clients.delete(port);
      for (const subscription of running.values()) subscription.dispose();
    });
    port.onMessage((data) => {
      for (const request of Array.isArray(data) ? data : [data]) {
        // Not awaited: a slow procedure holds up neither the rest of a list nor later messages, so
        // replies may come in another order than the requests.
        if (isRequest(request)) void this.answer(port, running, request);
        else port.postMessage(failure(null, 'PARSE_ERROR', 'Not a request'));
      }
    });
  }

  /** Callers come back on new ports and take up their subscriptions again. */
  reconnect(): void {
    for (const port of this.clients) port.postMessage({ method: 'reconnect' } satisfies Reply);
  }

  private async answer(port: Port, running: Map<number, Disposable>, request: Request): Promise<void> {
    const { id, method } = request;
    const reply = (result: { type: 'data' | 'started' | 'stopped'; data?: unknown }) =>
      port.postMessage({ id, result } satisfies Reply);
    // Comes before the lookup, because a stop has no `params` to read. An id that isn't running is
    // answered with `stopped` too.
    if (method === 'subscription.stop') {
      running.get(id)?.dispose();
      running.delete(id);
      return reply({ type: 'stopped' });
    }
    const { path, input } = request.params;
    const procedure = this.procedures.get(path);
    if (procedure?.kind !== method) {
      return port.postMessage(failure(id, 'NOT_FOUND', `No ${method} "${path}"`, path));
    }
    try {
      if (method === 'subscription') {
        const emit = (data: unknown) => reply({ type: 'data', data });
        // A subscription still running under this id ends first, or its values would mix with the
        // new ones. `started` goes out before the feed is called, so a value emitted at once still
        // follows it.
        running.get(id)?.dispose();
        reply({ type: 'started' });
        running.set(id, (procedure.call as Feed<unknown>)(input, emit));
      } else {
        reply({ type: 'data', data: await (procedure.call as Answer<unknown>)(input) });
      }
    } catch (error) {
      const message = errorText(error);
      const code = error instanceof BadInput ? 'BAD_REQUEST' : 'INTERNAL_SERVER_ERROR';
      processLog.error(`[procedures] ${path}:`, error);
      port.postMessage(failure(id, code, message, path));
    }
  }

  private collect(router: object, prefix: string): void {
    for (const [name, part] of Object.entries(router) as [string, object][]) {
      // A part with a function under one of the three kinds is a procedure, anything else a level
      // to go down: `{ math: { half: { query } } }` is stored as `math.half`.
      const kind = (['query', 'mutation', 'subscription'] as const).find(
        (one) => typeof Reflect.get(part, one) === 'function',
      );
      if (kind) this.procedures.set(prefix + name, { kind, call: Reflect.get(part, kind) });
      else this.collect(part, `${prefix}${name}.`);
    }
  }
}

/** What a procedure emits to everyone who subscribed to it. */
export function feed<Output>(): Feed<Output> & { emit(value: Output): void } {
  const emits = new Set<(value: Output) => void>();
  const subscribe: Feed<Output> = (_input, emit) => {
    // Each subscription brings its own `emit`, so disposing one leaves the others. Values aren't
    // kept for those who subscribe later.
    emits.add(emit);
    return toDisposable(() => emits.delete(emit));
  };
  return Object.assign(subscribe, {
    emit(value: Output) {
      for (const emit of emits) emit(value);
    },
  });
}

function isRequest(value: unknown): value is Request {
  // `Object(value)` makes an empty object of null or undefined, so that taking it apart can't
  // throw.
  const { id, method, params } = Object(value) as { id?: unknown; method?: unknown; params?: { path?: unknown } };
  if (typeof id !== 'number') return false;
  return method === 'subscription.stop' || (typeof method === 'string' && typeof params?.path === 'string');
}

function failure(id: number | null, code: keyof typeof errors, message: string, path?: string): Reply {
  return { id, error: { message, code: errors[code], data: { code, path } } };
}
