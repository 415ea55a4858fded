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
  return {
    name: boot.name,
    data: boot.data,
    ipc: endpoint,
    port: endpoint.adopt(port),
    channel: (name) => endpoint.channel(name),
  };
}
