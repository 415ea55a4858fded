// The inside of a child process: a hidden window's contents or a utility process.
import { randomBytes } from 'node:crypto';
import { type Disposable, toDisposable } from '../../base/core/common/lifecycle';
import { openSocket } from '../../base/core/node/socket';
import { Endpoint } from '../common/endpoint';
import type { Frame } from '../common/frames';
import type { Ipc, Port } from '../common/types';
import type { NodeBoot } from './boot';
import { listenForPorts } from './direct';

export interface ProcessHost {
  readonly name: string;
  readonly data: unknown;
  readonly ipc: Ipc;
  /** A port that was handed to this process, with the message it came with. */
  onPort(listener: (port: Port, message: unknown) => void): Disposable;
  /** A message from the main process that carries no port. */
  onMessage(listener: (message: unknown) => void): Disposable;
  /** To whoever started the process. */
  send(message: unknown): void;
  /** What must still be saved when the terminal closes, however it closes. */
  onQuit(save: () => void | Promise<void>): Disposable;
  /** The page of a hidden window calls this when it can take messages. */
  loaded(): void;
}

/** The channel of messages between a process and the one who started it. */
export const processMessage = 'shell:process-message';
export const processPort = 'shell:process-port';
export const processQuit = 'shell:process-quit';
export const contentsLoaded = 'shell:loaded';

const longestSave = 1500;

let host: ProcessHost | undefined;

/** One a process. */
export function processHost(): ProcessHost {
  host ??= createHost();
  return host;
}

function createHost(): ProcessHost {
  const boot = JSON.parse(process.env.OMBREL_BOOT ?? '{}') as NodeBoot;
  delete process.env.OMBREL_BOOT;
  const endpoint: Endpoint = new Endpoint({
    id: boot.id,
    send: (frame) => void process.send?.(frame),
    random: randomBytes,
    openSocket,
    directAddress: listenForPorts(boot.origin, () => endpoint),
  });
  process.on('message', (frame) => endpoint.receive(frame as Frame));

  const saves = new Set<() => void | Promise<void>>();
  let isQuitting = false;
  const quit = async () => {
    if (isQuitting) return;
    isQuitting = true;
    // a save that hangs must not keep a process that nobody speaks to any more
    setTimeout(() => process.exit(1), longestSave).unref();
    const done = await Promise.allSettled([...saves].map(async (save) => save()));
    for (const one of done) if (one.status === 'rejected') console.error('[quit] not saved:', one.reason);
    process.exit(0);
  };
  // the main process is gone, closed the terminal, or a signal ended everything
  process.on('disconnect', quit);
  endpoint.on(processQuit, quit);
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, quit);

  return {
    name: boot.name,
    data: boot.data,
    ipc: endpoint,
    onPort: (listener) => endpoint.on(processPort, (event, message) => listener(event.ports[0] as Port, message)),
    onMessage: (listener) => endpoint.on(processMessage, (_event, message) => listener(message)),
    send: (message) => endpoint.send(processMessage, message),
    onQuit(save) {
      saves.add(save);
      return toDisposable(() => saves.delete(save));
    },
    loaded: () => endpoint.send(contentsLoaded),
  };
}
