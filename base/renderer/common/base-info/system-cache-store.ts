import type { CallLbm } from '../../../backend/common/base-info/host';
import { Emitter } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { type TradeRow, textOf } from '../../../core/common/trade/row';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';
import type { CacheEntry, SystemCaches } from './cache-update';

/** The firm's tables that are served by name: products, accounts, users … Each is asked for when it is first read. */
export class SystemCacheStore implements SystemCaches {
  private entries: readonly CacheEntry[] = [];
  private starting: Promise<boolean> | undefined;
  private readonly loaded = new Map<string, Promise<readonly TradeRow[] | undefined>>();
  private readonly data: Record<string, readonly TradeRow[]> = {};

  private readonly changed = new Emitter<readonly string[]>();
  /** Tables were loaded anew: their names. */
  readonly onChange = this.changed.event;

  constructor(private readonly callLBM: CallLbm) {}

  /** Whether it is known which there are. A failure is forgotten, so that the next one who asks may be luckier. */
  init(): Promise<boolean> {
    this.starting ??= this.ask({}).then((rows) => {
      if (!rows) this.starting = undefined;
      const named = rows?.filter(({ cachename }) => textOf(cachename).startsWith('@')) ?? [];
      this.entries = named.map((row) => ({
        ...{ cachename: textOf(row['cachename']), cachecaption: textOf(row['cachecaption']) },
      }));
      return Boolean(rows);
    });
    return this.starting;
  }

  getAgCacheConfig(): readonly CacheEntry[] {
    return this.entries;
  }

  async getCacheConfigData(names: readonly string[], force = false): Promise<Record<string, readonly TradeRow[]>> {
    const found = await Promise.all(names.map(async (name) => [name, await this.rowsOf(name, force)] as const));
    const loaded = found.flatMap(([name, rows]) => (rows ? [[name, rows] as const] : []));
    if (force && loaded.length) this.changed.fire(loaded.map(([name]) => name));
    return Object.fromEntries(loaded);
  }

  /** What was loaded so far. */
  getAllCacheConfigData(): Readonly<Record<string, readonly TradeRow[]>> {
    return this.data;
  }

  private rowsOf(cachename: string, force: boolean): Promise<readonly TradeRow[] | undefined> {
    const known = force ? undefined : this.loaded.get(cachename);
    if (known) return known;
    const loading = this.ask({ cachename }).then((rows) => {
      // who comes later has the newer ones
      if (this.loaded.get(cachename) !== loading) return rows;
      if (rows) this.data[cachename] = rows;
      else this.loaded.delete(cachename);
      return rows;
    });
    this.loaded.set(cachename, loading);
    return loading;
  }

  /** The list of the caches, or the rows of the one that is named. */
  private async ask(params: object): Promise<readonly TradeRow[] | undefined> {
    const { errcode, errmsg, data } = await this.callLBM(PB_LBM.GET_SYS_CACHE_CONFIG, params);
    if (errcode === 0) return data.flat();
    processLog.error('[SystemCacheStore]', params, errcode, errmsg);
    return undefined;
  }
}
