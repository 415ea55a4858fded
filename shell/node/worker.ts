// The inside of a worker thread that a page asked for.
import { randomBytes } from 'node:crypto';
import { parentPort, workerData } from 'node:worker_threads';
import { openSocket } from '../../base/core/node/socket';
import { Endpoint } from '../common/endpoint';
import type { Frame } from '../common/frames';
import type { Channel, Ipc, Port } from '../common/types';
import type { NodeBoot } from './boot';
import { listenForPorts } from './direct';

export interface WorkerHost {
  readonly name: string;
  readonly data: unknown;
  readonly ipc: Ipc;
  /** To the page that asked for the worker. What the page sends waits until somebody listens here. */
  readonly port: Port;
  channel(name: string): Channel;
}

const lastMoment = 200;
let host: WorkerHost | undefined;

/** One a worker thread. */
export function workerHost(): WorkerHost {
  host ??= createHost();
  return host;
}

function createHost(): WorkerHost {
  const { boot, port } = workerData as { boot: NodeBoot; port: string };
  const endpoint: Endpoint = new Endpoint({
    id: boot.id,
    send: (frame) => parentPort?.postMessage(frame),
    random: randomBytes,
    openSocket,
    directAddress: listenForPorts(boot.origin, () => endpoint),
  });
  parentPort?.on('message', (frame: Frame) => endpoint.receive(frame));
  const own = endpoint.adopt(port);
  // the page is gone, has started anew or wants no more of this; what must still be written gets a moment
  own.onClose(() => setTimeout(() => process.exit(), lastMoment));
  return {
    name: boot.name,
    data: boot.data,
    ipc: endpoint,
    port: own,
    channel: (name) => endpoint.channel(name),
  };
}
