import { Constants } from '@ob/trade';

const { publicCacheName } = Constants;

/** Values by name that services of the window share. */
export class PublicCache {
  private readonly entries = new Map<string, unknown>();

  setCache(name: string, value: unknown): void {
    this.entries.set(name, value);
  }

  getCache<T = unknown>(name: string): T | undefined {
    return this.entries.get(name) as T | undefined;
  }

  /** One entry, or all. */
  clear(name?: string): void {
    if (name === undefined) this.entries.clear();
    else this.entries.delete(name);
  }
}

export const publicCache = new PublicCache();

type Entry = Record<string, unknown>;

/** What the service of automatic chases keeps there: the chases, those that are to stop, and the main window's. */
export const autoAddOrderCache = {
  getStopAutoAddrOrderCache: () => autoAddOrderCache.getCacheByCacheName(publicCacheName.stopAutoAddOrder),
  getAutoAddrOrderCache: () => autoAddOrderCache.getCacheByCacheName(publicCacheName.autoAddOrder),
  getAutoAddOrderMapMainCache: () => autoAddOrderCache.getCacheByCacheName(publicCacheName.autoAddOrderMapMain),

  /** Made when it is first asked for. */
  getCacheByCacheName(name: string): Entry | undefined {
    if (!name) return undefined;
    if (!publicCache.getCache(name)) publicCache.setCache(name, {});
    return publicCache.getCache<Entry>(name);
  },

  stopAutoAddOrder(): void {
    publicCache.clear(publicCacheName.autoAddOrder);
    publicCache.clear(publicCacheName.stopAutoAddOrder);
  },
};
