import { type FSWatcher, watch } from 'node:fs';
import { stat } from 'node:fs/promises';
import { type Clock, type Disposable, processLog, throttle } from '@ob/trade';

import { fileNames } from './disk';

/** Some folders, those of other machines above all, don't tell when something arrives. */
const LISTING = 10_000;
/** One that is missing or can't be read. */
const AGAIN = 1000;

export interface WatchedFolderHost {
  readonly clock: Clock;
  /** At most one listing in this time, in milliseconds. */
  readonly interval: number;
  /** Throws while it may not be read. */
  hold(): void;
  onNames(names: string[]): Promise<void>;
  /** Why it can't be read; nothing when it can again. */
  onTrouble(error?: unknown): void;
}

/** Lists a folder at once, whenever something in it changes, and every ten seconds. */
export class WatchedFolder {
  private readonly listings: Disposable;
  private watcher: FSWatcher | undefined;
  /** The folder that is watched: one that was removed and made again is another one. */
  private watched: bigint | undefined;
  private listing: Promise<void> | undefined;
  private again: Disposable | undefined;
  private isStale = false;
  private isStopped = false;
  /** Lists it as soon as the interval allows. */
  readonly look: () => void;

  constructor(
    private readonly path: string,
    private readonly host: WatchedFolderHost,
  ) {
    this.look = throttle(() => void this.list(), host.clock, host.interval);
    this.listings = host.clock.every(LISTING, this.look);
    this.look();
  }

  stop(): void {
    this.isStopped = true;
    this.listings.dispose();
    this.again?.dispose();
    this.watcher?.close();
  }

  /** One listing after the other. What changes during one is in the next. */
  private list(): Promise<void> {
    this.isStale = true;
    this.listing ??= this.listAll().finally(() => {
      this.listing = undefined;
    });
    return this.listing;
  }

  private async listAll(): Promise<void> {
    while (this.isStale && !this.isStopped) {
      this.isStale = false;
      try {
        await this.follow();
        // it may be another terminal's by now
        if (this.isStopped) return;
        this.host.hold();
        const names = await fileNames(this.path);
        this.host.onTrouble();
        if (!this.isStopped) await this.host.onNames(names);
      } catch (error) {
        this.host.onTrouble(error);
        this.again?.dispose();
        this.again = this.host.clock.after(AGAIN, this.look);
      }
    }
  }

  private async follow(): Promise<void> {
    const { ino } = await stat(this.path, { bigint: true });
    if (this.isStopped || (this.watcher && ino === this.watched)) return;
    this.watcher?.close();
    this.watched = ino;
    const watcher = watch(this.path, this.look);
    this.watcher = watcher;
    watcher.on('error', (error) => {
      processLog.warn('[文件单扫描]', this.path, error);
      watcher.close();
      if (this.watcher === watcher) this.watcher = undefined;
    });
  }
}
