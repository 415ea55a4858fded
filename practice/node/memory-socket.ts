import type { Clock } from '../../base/core/common/clock';
import { Emitter } from '../../base/core/common/lifecycle';
import type { Socket } from '../../base/core/common/socket';

/** What carries the messages of a line, as the firm has it. */
export interface Carrier {
  isOpen(): boolean;
  send(data: string | Uint8Array): void;
  drop(): void;
}

/** What the firm does with a line that it has taken. */
export interface Accepted {
  receive(data: Buffer, isBinary: boolean): void;
  closed(): void;
}

/** In ms, each way. */
const UNDER_WAY = 2;

/**
 * A terminal's socket to a site in the same process: messages are under way for a moment of the firm's time, and what is under way
 * when the line breaks is lost. `accept` gives nothing when the site takes no lines.
 */
export function memorySocket(url: string, clock: Clock, accept: (carrier: Carrier) => Accepted | undefined): Socket {
  const [opened, messages, closed] = [
    new Emitter<void>(),
    new Emitter<string | Uint8Array>(),
    new Emitter<{ code: number; reason: string }>(),
  ];
  let state: 'opening' | 'open' | 'closed' = 'opening';
  let site: Accepted | undefined;
  const end = (code: number) => {
    if (state === 'closed') return;
    state = 'closed';
    site?.closed();
    clock.after(UNDER_WAY, () => closed.fire({ code, reason: '' }));
  };
  clock.after(UNDER_WAY, () => {
    if (state === 'closed') return;
    site = accept({
      isOpen: () => state === 'open',
      send: (data) => void clock.after(UNDER_WAY, () => state === 'open' && messages.fire(data)),
      drop: () => end(1006),
    });
    if (!site) return end(1006);
    state = 'open';
    opened.fire();
  });
  return {
    url,
    get isOpen() {
      return state === 'open';
    },
    send(data) {
      if (state !== 'open') return false;
      clock.after(UNDER_WAY, () => state === 'open' && site?.receive(Buffer.from(data), typeof data !== 'string'));
      return true;
    },
    close: () => void clock.after(UNDER_WAY, () => end(1000)),
    cut: () => end(1006),
    ...{ onOpen: opened.event, onMessage: messages.event, onClose: closed.event },
  };
}
