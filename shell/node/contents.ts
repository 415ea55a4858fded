import type { ChildProcess } from 'node:child_process';
import { Emitter, type Event } from '../../base/core/common/lifecycle';
import type { ContentsId, Port } from '../common/types';
import type { Bus } from './bus';

/** Why a window's page has ended that was well itself. */
export const BROWSER_GONE = 'browser-gone';

/** What a window, an embedded view or a hidden process shows or runs. The callers see no difference between them. */
export interface Contents {
  readonly id: ContentsId;
  readonly title: string;
  readonly isDestroyed: boolean;
  readonly isCrashed: boolean;
  readonly isLoading: boolean;
  /** Messages wait until the page or process listens; those to a destroyed one are dropped and answered false. */
  send(channel: string, ...args: unknown[]): boolean;
  postMessage(channel: string, message: unknown, ports: Port[]): boolean;
  reload(): void;
  destroy(): void;
  /** Loaded, also after each reload. */
  readonly onLoaded: Event<void>;
  readonly onCrashed: Event<{ reason: string; exitCode: number | undefined }>;
  readonly onDestroyed: Event<void>;
}

/** What all contents have in common: their state, and messages that wait for a page that is still loading. */
export abstract class BusContents implements Contents {
  readonly id: ContentsId;
  title = '';
  isDestroyed = false;
  isCrashed = false;
  isLoading = true;
  private readonly loaded = new Emitter<void>();
  private readonly crashed = new Emitter<{ reason: string; exitCode: number | undefined }>();
  private readonly destroyed = new Emitter<void>();
  readonly onLoaded = this.loaded.event;
  readonly onCrashed = this.crashed.event;
  readonly onDestroyed = this.destroyed.event;
  private outbox: (() => void)[] = [];

  constructor(protected readonly bus: Bus) {
    this.id = bus.newId();
  }

  abstract reload(): void;
  abstract destroy(): void;

  send(channel: string, ...args: unknown[]): boolean {
    return this.post(() => this.bus.ipc.sendTo(this.id, channel, ...args));
  }

  postMessage(channel: string, message: unknown, ports: Port[]): boolean {
    return this.post(() => this.bus.ipc.postMessage(channel, message, ports, this.id));
  }

  /** The page's or process's own side of the bus is there. */
  protected joined(): void {
    const waiting = this.outbox;
    this.outbox = [];
    for (const send of waiting) send();
  }

  setLoading(): void {
    this.isLoading = true;
  }

  setLoaded(): void {
    if (this.isDestroyed) return;
    this.isLoading = false;
    this.isCrashed = false;
    this.loaded.fire();
  }

  setCrashed(reason: string, exitCode?: number): void {
    if (this.isDestroyed || this.isCrashed) return;
    this.isCrashed = true;
    this.isLoading = false;
    this.crashed.fire({ reason, exitCode });
  }

  setDestroyed(): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    this.outbox = [];
    this.destroyed.fire();
    for (const emitter of [this.loaded, this.crashed, this.destroyed]) emitter.dispose();
  }

  private post(send: () => void): boolean {
    if (this.isDestroyed) return false;
    if (this.bus.has(this.id)) send();
    else this.outbox.push(send);
    return true;
  }
}

/**
 * Runs a program of ours in a process of its own, with the face of a window's contents. One that waits begins with the
 * first message for it: many users have no use for it.
 */
export class ProcessContents extends BusContents {
  private child: ChildProcess | undefined;
  private membership: ReturnType<Bus['join']> | undefined;

  constructor(
    bus: Bus,
    readonly name: string,
    private readonly start: (id: ContentsId) => ChildProcess,
    waits = false,
  ) {
    super(bus);
    this.title = name;
    this.run(waits);
  }

  get pid(): number | undefined {
    return this.child?.pid;
  }

  get process(): ChildProcess | undefined {
    return this.child;
  }

  /** One that still waits has nothing to forget. */
  reload(): void {
    if (this.isDestroyed || !this.child) return;
    this.end();
    this.run();
  }

  destroy(): void {
    if (!this.child) this.membership?.leave();
    this.end();
    this.setDestroyed();
  }

  private run(waits = false): void {
    this.setLoading();
    let child: ChildProcess | undefined;
    const membership = this.bus.join(this.id, (frame) => {
      child ??= this.begin(membership);
      if (child.connected) child.send(frame);
    });
    this.membership = membership;
    if (!waits) child = this.begin(membership);
    this.joined();
  }

  private begin(membership: ReturnType<Bus['join']>): ChildProcess {
    const child = this.start(this.id);
    this.child = child;
    child.on('message', (frame) => membership.receive(frame as never));
    let isOver = false;
    const over = (reason: string, code?: number) => {
      if (isOver) return;
      isOver = true;
      membership.leave();
      // a child that was ended on purpose is no longer ours
      if (this.child === child) this.setCrashed(reason, code);
    };
    child.on('error', (error) => over(error.message));
    child.on('exit', (code, signal) => over(signal ?? 'exit', code ?? undefined));
    return child;
  }

  private end(): void {
    const child = this.child;
    this.child = undefined;
    if (!child || child.exitCode !== null) return;
    child.kill('SIGTERM');
    setTimeout(() => child.exitCode === null && child.kill('SIGKILL'), 2000).unref();
  }
}
