import { processLog } from '../../../core/common/process-log';
import { type Listed, stockKey } from './security-map';

/**
 * Asks for single records that a page lacks. What is wanted in one go is asked for together, what is on its way or is
 * known not to exist is not asked for again.
 */
export class RecordLookup {
  private readonly running = new Map<string, Promise<void>>();
  private readonly unknown = new Set<string>();
  private batch: { wanted: Listed[]; loaded: Promise<void> } | undefined;

  /** `load` keeps what it gets, and tells what that was. It rejects when it can't tell of all. */
  constructor(private readonly load: (wanted: readonly Listed[]) => Promise<readonly Listed[]>) {}

  /** Resolves when the record is there, or can't be had. */
  get(market: string, stkcode: string): Promise<void> {
    const key = stockKey(market, stkcode);
    if (!market || !stkcode || this.unknown.has(key)) return Promise.resolve();
    const known = this.running.get(key);
    if (known) return known;
    this.batch ??= this.begin();
    this.batch.wanted.push({ market, stkcode });
    this.running.set(key, this.batch.loaded);
    return this.batch.loaded;
  }

  /** What didn't exist may do so now. */
  forgetUnknown(): void {
    this.unknown.clear();
  }

  private begin() {
    const wanted: Listed[] = [];
    const loaded = Promise.resolve().then(async () => {
      this.batch = undefined;
      const keys = new Set(wanted.map(keyOf));
      try {
        const found = new Set((await this.load(wanted)).map(keyOf));
        for (const key of keys) if (!found.has(key)) this.unknown.add(key);
      } catch (error) {
        processLog.warn('[getStockAsync] 证券信息查询失败', wanted.length, error);
      }
      for (const key of keys) this.running.delete(key);
    });
    return { wanted, loaded };
  }
}

function keyOf({ market, stkcode }: Listed): string {
  return stockKey(market, stkcode);
}
