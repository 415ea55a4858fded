import { isRecord, type TradeRow } from '@ob/trade';
import { HedgeIndex } from './hedge-index';
import { FileIndex, FuturesIndex } from './instr-index';

export const COMBINE_INDEX = 'combineIndex';
export const SINGLE_INDEX = 'singleIndex';
export const IPO_INDEX = 'ipoIndex';
export const FT_INDEX = 'ftIndex';
export const HEDGE_INDEX = 'hedgeIndex';
export const FO_INDEX = 'foIndex';

type IndexName = typeof FT_INDEX | typeof HEDGE_INDEX | typeof FO_INDEX;

/** What the window's pages built last, for as long as it lives. */
export class PageSnapCache {
  private static readonly instances = new Map<string, PageSnapCache>();
  private readonly pages = new Map<string, TradeRow>();

  static getInstance(name = 'PageSnapCache'): PageSnapCache {
    let instance = PageSnapCache.instances.get(name);
    if (!instance) {
      instance = new PageSnapCache();
      PageSnapCache.instances.set(name, instance);
    }
    return instance;
  }

  setPageSnapCache(key: string, value: TradeRow): void {
    if (key && isRecord(value)) this.pages.set(key, value);
  }

  getPageSnapCache(key: string): TradeRow {
    return this.pages.get(key) ?? {};
  }

  destroy(): void {
    this.pages.clear();
  }
}

/**
 * Today's instructions that the monitors of futures, hedges and file orders read, so that none of them goes through all
 * instructions. The records in it are the ones that everybody shares.
 */
export class InstrChangeCache {
  private readonly indexes;

  constructor(findStart: ConstructorParameters<typeof HedgeIndex>[0]) {
    this.indexes = {
      [FT_INDEX]: new FuturesIndex(),
      [HEDGE_INDEX]: new HedgeIndex(findStart),
      [FO_INDEX]: new FileIndex(),
    };
  }

  getInstrChangeCache<Name extends IndexName>({ funcKey }: { funcKey: Name }) {
    const cacheData: InstrChangeCache['indexes'][Name] = this.indexes[funcKey];
    return { filter: cacheData.filter, cacheData };
  }

  /** Takes changed instructions. */
  instrFilterData(changed: Iterable<TradeRow>): void {
    for (const instr of changed) for (const index of Object.values(this.indexes)) index.take(instr);
  }

  clear(): void {
    for (const index of Object.values(this.indexes)) index.clear();
  }
}
