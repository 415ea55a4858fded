import { randomBytes } from 'node:crypto';
import { openSocket } from '../../base/core/node/socket';
import { Endpoint } from '../common/endpoint';
import type { Frame } from '../common/frames';
import { Hub, type Member } from '../common/hub';
import type { PortEnd } from '../common/port';
import type { ContentsId, Port } from '../common/types';

/** The hub with the main process as its first member, number 0. */
export class Bus {
  private readonly hub = new Hub();
  readonly ipc: Endpoint;

  constructor(directAddress: () => Promise<string>) {
    const main: Member = { id: 0, send: (frame) => queueMicrotask(() => this.ipc.receive(frame)) };
    this.ipc = new Endpoint({
      id: 0,
      send: (frame) => this.hub.receive(main, frame),
      random: randomBytes,
      openSocket,
      directAddress,
    });
    this.hub.join(main);
  }

  newId(): ContentsId {
    return this.hub.newId();
  }

  has(id: ContentsId): boolean {
    return this.hub.has(id);
  }

  /** The name under which another place may adopt the port. */
  handOver(port: Port): string {
    return this.ipc.release(port as PortEnd);
  }

  /** Whoever was handed the port is gone and may never have used it. */
  closePort(name: string): void {
    this.hub.close(name);
  }

  join(id: ContentsId, send: (frame: Frame) => void): { receive(frame: Frame): void; leave(): void } {
    const member: Member = { id, send };
    this.hub.join(member);
    return { receive: (frame) => this.hub.receive(member, frame), leave: () => this.hub.leave(member) };
  }
}
