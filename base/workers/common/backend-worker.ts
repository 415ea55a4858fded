import type { Channel, Port } from '../../../shell/common/types';
import type { ToPushSide, ToWorker, WorkerStart } from '../../backend/common/envelope';
import { createAdminSide, createPushSide, PortGroup, type PushSideHost } from '../../backend/common/push/side';
import type { Clock } from '../../core/common/clock';
import type { OpenSocket } from '../../core/common/socket';

export interface BackendWorkerHost {
  readonly clock: Clock;
  readonly openSocket: OpenSocket;
  readonly port: Port;
  channel(name: string): Channel;
  /** What needs the folders that the page names at the start. The administration window records nothing. */
  open(start: WorkerStart): Pick<PushSideHost, 'wire'> & Partial<Pick<PushSideHost, 'openRecorder'>>;
}

/** A window's worker that holds the line to the firm, unless a process of its own does. */
export function runBackendWorker(host: BackendWorkerHost): void {
  const ports = new PortGroup();
  let side: ReturnType<typeof createAdminSide> | ReturnType<typeof createPushSide> | undefined;
  const start = (settings: WorkerStart) => {
    ports.add(host.port);
    const { wire, openRecorder } = host.open(settings);
    const { clock, openSocket } = host;
    const channel = (name: string) => host.channel(name);
    const post = (message: unknown) => ports.post(message);
    const common = { clock, openSocket, wire, channel, post, report: post };
    return openRecorder ? createPushSide({ ...common, openRecorder, isProcess: false }) : createAdminSide(common);
  };
  // the page is gone, and with it everybody who waits for an answer
  host.port.onClose(() => side?.connection.command({ type: 'CLOSE_CONNECTION' }));
  host.port.onMessage((data, attached) => {
    const message = data as ToWorker;
    switch (message.type) {
      case 'READY':
        side ??= start(message.payload);
        return;
      case 'GLOBAL_ARG':
        return void Object.assign(globalThis, message.payload);
      case 'ADD_CHANNEL':
        return attached.forEach((port) => void ports.add(port));
      case 'REQUEST': {
        const command = message.payload as ToPushSide;
        if (command.type !== 'ADD_CHANNEL') return side?.connection.command(command);
        for (const port of attached) if (side && 'feed' in side) side.feed.add(port, command.topics);
      }
    }
  });
}
