import { action, makeObservable, observableRef } from 'mobx';
import type { Clock } from '../../../core/common/clock';
import { processLog } from '../../../core/common/process-log';
import type { TradeRow } from '../../../core/common/trade/row';

/** Tables that the back end serves by name: organisations, products, accounts, users and the like. */
export interface CacheEntry {
  /** Begins with "@". */
  cachename: string;
  cachecaption: string;
}

export interface SystemCaches {
  init(): unknown;
  getAgCacheConfig(): readonly CacheEntry[];
  /** The rows of each cache; none of those that could not be loaded. `force` asks the back end again. */
  getCacheConfigData(names: readonly string[], force?: boolean): Promise<Readonly<Record<string, readonly TradeRow[]>>>;
}

export interface CacheUpdateOptions {
  /** Ticked to begin with. */
  checked?: readonly string[];
  /** How long it is said what came of it, in ms. */
  tipMs?: number | undefined;
}

/** Loads the caches that the user ticks. One update at a time. */
export class CacheUpdate {
  readonly entries: readonly CacheEntry[];
  checked: ReadonlySet<string>;
  isLoading = false;
  tipStr = '';
  private readonly tipMs: number;

  constructor(
    private readonly caches: SystemCaches,
    private readonly clock: Clock,
    { checked = [], tipMs = 4000 }: CacheUpdateOptions = {},
  ) {
    this.entries = caches.getAgCacheConfig();
    this.checked = new Set(this.entries.map(({ cachename }) => cachename).filter((name) => checked.includes(name)));
    this.tipMs = tipMs;
    makeObservable<this, 'tell'>(this, {
      ...{ checked: observableRef, isLoading: observableRef, tipStr: observableRef, check: action, tell: action },
    });
  }

  /** Ticks these, or takes their ticks away; all unless names are given. */
  check(isChecked: boolean, names = this.entries.map(({ cachename }) => cachename)): void {
    const others = [...this.checked].filter((name) => !names.includes(name));
    this.checked = new Set(isChecked ? [...others, ...names] : others);
  }

  async updateCache(): Promise<void> {
    if (this.isLoading) return;
    const names = this.entries.map(({ cachename }) => cachename).filter((name) => this.checked.has(name));
    if (!names.length) return this.end('请先选择记录');
    this.tell('更新中...', true);
    processLog.info('[updateCache]更新缓存', names.join());
    const loaded = await this.caches.getCacheConfigData(names, true).catch((error) => {
      processLog.error('[updateCache]', error);
      return {};
    });
    const missing = this.entries.filter(
      ({ cachename }) => names.includes(cachename) && !Object.hasOwn(loaded, cachename),
    );
    if (!missing.length) return this.end('更新完成');
    const isPart = missing.length < names.length;
    this.end(isPart ? `部分更新失败：${missing.map(({ cachecaption }) => cachecaption).join('、')}` : '更新失败');
  }

  private end(tip: string): void {
    this.tell(tip, false);
    this.clock.after(this.tipMs, () => {
      if (this.tipStr === tip) this.tell('', this.isLoading);
    });
  }

  private tell(tip: string, isLoading: boolean): void {
    this.tipStr = tip;
    this.isLoading = isLoading;
  }
}
