import type { Event } from './lifecycle';

/**
 * A socket as a service gets it. The opener decides what it really is: the browser's WebSocket in a page, the `ws`
 * package in Node, a pair of arrays in a test. Events of a socket that was replaced are the service's to ignore:
 * it disposes its listeners first.
 */
export interface Socket {
  readonly url: string;
  /** Open from `onOpen` until `onClose`; a text or bytes sent outside that time is dropped and answered false. */
  readonly isOpen: boolean;
  send(data: string | Uint8Array): boolean;
  /** What was sent before still arrives, however late. */
  close(): void;
  /** Ends at once. What has not left this machine by now never will. */
  cut(): void;
  readonly onOpen: Event<void>;
  readonly onMessage: Event<string | Uint8Array>;
  /** Fires once, also when the socket never opened. */
  readonly onClose: Event<{ code: number; reason: string }>;
}

export type OpenSocket = (url: string, protocol?: string) => Socket;
