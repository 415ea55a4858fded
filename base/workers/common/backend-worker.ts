import type { Channel, Port } from '../../../shell/common/types';
import type { ToPushSide, ToWorker, WorkerStart } from '../../backend/common/envelope';
import { createPushSide, PortGroup, type PushSideHost } from '../../backend/common/push/side';
import type { Clock } from '../../core/common/clock';
import type { OpenSocket } from '../../core/common/socket';

export interface BackendWorkerHost {
  readonly clock: Clock;
  readonly openSocket: OpenSocket;
  readonly port: Port;
  channel(name: string): Channel;
  /** What needs the folders that the page names at the start. */
  open(start: WorkerStart): Pick<PushSideHost, 'wire' | 'store'>;
}

/** The trading window's worker that holds the line to the firm, unless a process of its own does. */
export function runBackendWorker(host: BackendWorkerHost): void {
  const ports = new PortGroup();
  let side: ReturnType<typeof createPushSide> | undefined;
  host.port.onMessage((data, attached) => {
    const message = data as ToWorker;
    switch (message.type) {
      case 'READY':
        if (side) return;
        ports.add(host.port);
        side = createPushSide({
          ...host,
          ...host.open(message.payload),
          channel: (name) => host.channel(name),
          isProcess: false,
          report: (report) => ports.post(report),
          post: (item) => ports.post(item),
        });
        return;
      case 'GLOBAL_ARG':
        return void Object.assign(globalThis, message.payload);
      case 'ADD_CHANNEL':
        return attached.forEach((port) => void ports.add(port));
      case 'REQUEST':
        for (const port of attached) ports.add(port);
        return side?.connection.command(message.payload as ToPushSide);
    }
  });
}
