import { type Clock, type Disposable, Emitter, processLog, type StoreEvent, storeEvent } from '@ob/trade';

export interface PidDataReloaderHost {
  readonly clock: Clock;
  /** Whether an account's records are there. */
  hasCome(projectid: string): boolean;
  load(projects: readonly string[]): unknown;
  emit(event: StoreEvent, value: unknown): void;
}

/** `missing` also when the user has tried in vain: then `hasFailed`. */
export type ReloadState = 'complete' | 'missing' | 'loading' | 'done';

const LOOK = 1000;
/** So long an attempt takes at most, in ms. */
const LIMIT = 60_000;
/** So long the good end can be read. */
const READING = 3000;

/** Accounts whose records don't come by themselves: the user is told, and has them loaded when he wants to. None is forgotten. */
export class PidDataReloader implements Disposable {
  state: ReloadState = 'complete';
  hasFailed = false;
  /** How much of the attempt has come, from 0 to 1. */
  progress = 0;
  private missing = new Set<string>();
  private timer: Disposable | undefined;
  private readonly changed = new Emitter<void>();
  readonly onChange = this.changed.event;

  constructor(private readonly host: PidDataReloaderHost) {}

  get projects(): readonly string[] {
    return [...this.missing];
  }

  /** An account that is missed during an attempt is loaded by the next one. */
  miss(projects: readonly string[]): void {
    const fresh = projects.filter((projectid) => !this.missing.has(projectid));
    for (const projectid of fresh) this.missing.add(projectid);
    if (fresh.length) this.host.emit(storeEvent.PIDLoseMsgReloadChange, fresh);
    if (this.missing.size && this.state !== 'loading') this.change('missing');
  }

  reloadMsgData(): boolean {
    if (this.state === 'loading' || !this.missing.size) return false;
    const asked = this.projects;
    const until = this.host.clock.passed() + LIMIT;
    processLog.info('[reloadMsgData] start to subLoadInfo', asked);
    this.progress = 0;
    this.hasFailed = false;
    this.change('loading');
    this.host.load(asked);
    this.timer?.dispose();
    this.timer = this.host.clock.every(LOOK, () => {
      const came = asked.filter((projectid) => this.host.hasCome(projectid));
      this.progress = came.length / asked.length;
      if (came.length === asked.length || this.host.clock.passed() >= until) this.end(came);
      else this.changed.fire();
    });
    return true;
  }

  /** Another user has other accounts. */
  clear(): void {
    this.timer?.dispose();
    this.missing.clear();
    this.hasFailed = false;
    this.change('complete');
  }

  dispose(): void {
    this.timer?.dispose();
  }

  private end(came: readonly string[]): void {
    this.timer?.dispose();
    for (const projectid of came) this.missing.delete(projectid);
    processLog.info('[reloadMsgData] current_need_reload_pids', this.projects);
    if (came.length) this.host.emit(storeEvent.PIDLoseMsgRecoverChange, came);
    this.hasFailed = this.missing.size > 0;
    if (this.hasFailed) return this.change('missing');
    this.change('done');
    this.timer = this.host.clock.after(READING, () => this.change('complete'));
  }

  private change(state: ReloadState): void {
    this.state = state;
    this.changed.fire();
  }
}
