import { Endpoint } from '../../shell/common/endpoint';
import type { Frame } from '../../shell/common/frames';
import { Hub } from '../../shell/common/hub';
import type { Ipc } from '../../shell/common/types';

/** A bus in memory for tests. `leave` is the sudden end of a place. */
export function testBus() {
  const hub = new Hub();
  // a relayed message is a text already, and may be long
  const copy = (frame: Frame): Frame => (frame.k === 'relay' ? { ...frame } : JSON.parse(JSON.stringify(frame)));
  return {
    place(id: number): { ipc: Ipc; leave(): void } {
      let here = true;
      const member = { id, send: (frame: Frame) => queueMicrotask(() => here && endpoint.receive(copy(frame))) };
      const endpoint: Endpoint = new Endpoint({
        id,
        send: (frame) => queueMicrotask(() => here && hub.receive(member, copy(frame))),
        random: (count) => Uint8Array.from({ length: count }, () => Math.random() * 256),
        openSocket: () => {
          throw new Error('ports are relayed here');
        },
      });
      hub.join(member);
      return {
        ipc: endpoint,
        leave() {
          here = false;
          hub.leave(member);
        },
      };
    },
  };
}

/** Lets everything that is on its way arrive. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 50; turn++) await Promise.resolve();
}
