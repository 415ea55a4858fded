import { type Clock, type Disposable, Emitter, processLog, type StoreEvent, storeEvent } from '@ob/trade';

export interface PidDataReloaderHost {
  readonly clock: Clock;
  /** Whether an account's records are there. */
  hasCome(projectid: string): boolean;
  load(projects: readonly string[]): unknown;
  /** Nobody sits there to be asked. */
  isAutoReload(): boolean;
  emit(event: StoreEvent, come: readonly string[]): void;
}

/** `missing` also when an attempt was in vain: then `hasFailed`. */
export type ReloadState = 'complete' | 'missing' | 'loading' | 'done';

const LOOK = 1000;
/** So long an attempt takes at most, in ms. */
const LIMIT = 60_000;
/** Between attempts that nobody has asked for. */
const PAUSE = 300_000;
/** So many seconds the good end can be read. */
const READING = 3;

/**
 * Accounts whose records don't come by themselves: the user is told, and has them loaded when he wants to. None is
 * forgotten before its records have come, however they do.
 */
export class PidDataReloader implements Disposable {
  state: ReloadState = 'complete';
  hasFailed = false;
  /** How much of the attempt has come, from 0 to 1. */
  progress = 0;
  /** Until the good end is no longer shown. */
  secondsLeft = 0;
  private readonly missing = new Set<string>();
  private asked: readonly string[] = [];
  private askedAt = Number.NEGATIVE_INFINITY;
  private timer: Disposable | undefined;
  private readonly changed = new Emitter<void>();
  readonly onChange = this.changed.event;

  constructor(private readonly host: PidDataReloaderHost) {}

  get projects(): readonly string[] {
    return [...this.missing];
  }

  /** An account that is missed during an attempt is loaded by the next one. */
  miss(projects: readonly string[]): void {
    for (const projectid of projects) this.missing.add(projectid);
    if (!this.missing.size || this.state === 'loading') return;
    this.watch();
    this.change('missing');
  }

  reloadMsgData(): boolean {
    if (this.state === 'loading' || !this.missing.size) return false;
    this.asked = this.projects;
    this.askedAt = this.host.clock.passed();
    processLog.info('[reloadMsgData] start to subLoadInfo', this.asked);
    this.progress = 0;
    this.hasFailed = false;
    this.watch();
    this.change('loading');
    this.host.load(this.asked);
    return true;
  }

  /** They were taken from the user: nothing comes of them any more. */
  forget(projects: readonly string[]): void {
    const gone = projects.filter((projectid) => this.missing.delete(projectid));
    if (!gone.length) return;
    if (this.missing.size) this.changed.fire();
    else this.clear();
  }

  /** Another user has other accounts. */
  clear(): void {
    this.timer?.dispose();
    this.missing.clear();
    this.hasFailed = false;
    this.askedAt = Number.NEGATIVE_INFINITY;
    this.change('complete');
  }

  dispose(): void {
    this.timer?.dispose();
  }

  private watch(): void {
    this.timer?.dispose();
    this.timer = this.host.clock.every(LOOK, () => this.look());
  }

  private look(): void {
    const { clock, hasCome, isAutoReload, emit } = this.host;
    const came = this.projects.filter(hasCome);
    for (const projectid of came) this.missing.delete(projectid);
    if (came.length) emit(storeEvent.PIDLoseMsgRecoverChange, came);
    if (!this.missing.size) return this.end();
    const passed = clock.passed() - this.askedAt;
    if (this.state === 'loading') {
      const left = this.asked.filter((projectid) => this.missing.has(projectid)).length;
      this.progress = 1 - left / this.asked.length;
      if (left && passed < LIMIT) return this.changed.fire();
      processLog.info('[reloadMsgData] current_need_reload_pids', this.projects);
      this.hasFailed = left > 0;
      this.change('missing');
      // these were missed meanwhile
      if (!left) this.reloadMsgData();
    } else if (isAutoReload() && passed >= PAUSE) this.reloadMsgData();
    else if (came.length) this.changed.fire();
  }

  private end(): void {
    this.timer?.dispose();
    this.hasFailed = false;
    this.secondsLeft = READING;
    this.timer = this.host.clock.every(LOOK, () => {
      this.secondsLeft--;
      if (this.secondsLeft) return this.changed.fire();
      this.timer?.dispose();
      this.change('complete');
    });
    this.change('done');
  }

  private change(state: ReloadState): void {
    this.state = state;
    this.changed.fire();
  }
}
