import { Barrier, raceTimeout } from '../../../core/common/async';
import type { Clock } from '../../../core/common/clock';
import { type Disposable, Emitter } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import type { Mirror } from './storage';

const longestLoad = 10_000;

/** Settings of the logged-in user, by their whole key. They are another user's no more when the user changes. */
export class PrivateStorage {
  private userId: string | number = 0;
  private readonly ready = new Barrier();
  private readonly changed = new Emitter<void>();
  /** What was read before was another user's. */
  readonly onUserChange = this.changed.event;

  constructor(
    private readonly mirror: Mirror,
    private readonly clock: Clock,
  ) {}

  /** False when the settings did not come in time; they may still come. */
  async init(userId: string | number, force = false): Promise<boolean> {
    if (!force && String(userId) === String(this.userId)) return true;
    processLog.info('[PrivateStorage][loadCache] userId: ', userId);
    this.userId = userId;
    const loading = this.mirror.loadPrivate(userId);
    // from here on nobody reads what was the other one's
    this.changed.fire();
    const entries = await raceTimeout(loading, longestLoad, undefined, this.clock);
    this.ready.open();
    if (!entries) processLog.warn('[PrivateStorage][loadCache] timeout!');
    else {
      const note = Object.keys(entries).length ? '' : '本地无该私有缓存';
      processLog.info('[PrivateStorage][loadCache] success! ', note);
    }
    return Boolean(entries);
  }

  async wait(): Promise<void> {
    await this.ready.wait();
  }

  getItem(key: string): unknown {
    return this.mirror.getPrivate(key);
  }

  /** Of all that is kept for the user. */
  keys(): readonly string[] {
    return this.mirror.privateKeys();
  }

  /** Hears which setting of the user has changed, whoever changed it. */
  onChange(listener: (key: string) => void): Disposable {
    return this.mirror.onChange(({ owner, key }) => owner === String(this.userId) && listener(key));
  }

  async getItemAsync(key: string): Promise<unknown> {
    await this.wait();
    return this.getItem(key);
  }

  setItem(key: string, value: unknown): void {
    this.mirror.setPrivate(key, value);
  }

  /** Changes a part of a record. */
  setPart(key: string, part: readonly string[], value: unknown): void {
    this.mirror.setPartPrivate(key, part, value);
  }

  removeItem(key: string): void {
    this.mirror.deletePrivate(key);
  }
}
