import type { Disposable, Event } from '../../base/core/common/lifecycle';

/** Names one page, embedded view or process for as long as it lives. The main process is 0. */
export type ContentsId = number;

/**
 * One end of a message port. What is posted is JSON data, or bytes by themselves; it arrives in order, once, and waits
 * until the other end has a listener. Ends can be handed on with a message as long as nobody listens on them.
 * A port with an end in Node has a socket of its own, so that hot traffic never passes the main process.
 */
export interface Port {
  readonly id: string;
  postMessage(data: unknown, ports?: Port[]): void;
  /** The first listener starts the port. */
  onMessage(listener: (data: unknown, ports: Port[]) => void): Disposable;
  /** The other end closed, or its page or process is gone. */
  readonly onClose: Event<void>;
  close(): void;
}

/** The browser's BroadcastChannel, reaching every page, process and worker thread that opened the same name. */
export interface Channel {
  readonly name: string;
  postMessage(data: unknown): void;
  onMessage(listener: (data: unknown) => void): Disposable;
  close(): void;
}

export interface IpcEvent {
  /** Who sent it; 0 is the main process. */
  readonly senderId: ContentsId;
  readonly ports: Port[];
}

export type IpcListener = (event: IpcEvent, ...args: unknown[]) => void;
export type IpcHandler = (event: IpcEvent, ...args: unknown[]) => unknown;

/** The same in a page, a process, a worker thread and the main process. Arguments are JSON data. */
export interface Ipc {
  readonly id: ContentsId;
  /** To the main process. */
  send(channel: string, ...args: unknown[]): void;
  sendTo(target: ContentsId, channel: string, ...args: unknown[]): void;
  postMessage(channel: string, message: unknown, ports: Port[], target?: ContentsId): void;
  /** Rejects when nobody handles the channel, the handler throws, or the other side is gone. */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  invokeOn(target: ContentsId, channel: string, ...args: unknown[]): Promise<unknown>;
  on(channel: string, listener: IpcListener): Disposable;
  /** One handler a channel: a new one replaces the last. */
  handle(channel: string, handler: IpcHandler): Disposable;
  createPorts(): [Port, Port];
  channel(name: string): Channel;
}
