import { Barrier } from '../../../core/common/async';
import { processLog } from '../../../core/common/process-log';
import { isRecord, recordsIn, type TradeRow, textOf } from '../../../core/common/trade/row';
import { CacheStore } from './cache-store';
import type { BaseInfoHost } from './host';
import { recordOf, Stock } from './records';
import type { SearchOptions } from './search';
import type { Listed } from './security-map';

// Embedded views hold no securities but those that they show. They ask their window for them, many at a time, and have
// it search for them.

const SECURITIES = 'base.securities';
const SEARCH = 'base.securities.search';
/** Found by the window for a search whose filter only the view can apply. */
const candidates = 200;

/** What can be sent: a view filters for itself. */
type SentSearch = Omit<SearchOptions<Stock>, 'filter'>;

/** Reads and searches like the window's. What it doesn't know yet comes into `stockInfo`, whose `onChange` tells of it. */
export class ViewCache extends CacheStore {
  /** Opens when the window has told what it knows. */
  readonly told = new Barrier();
  private readonly searches = new Set<string>();

  /** `askWindow` gives the payload of the window's reply. */
  constructor(
    host: BaseInfoHost,
    private readonly askWindow: (topic: string, payload: unknown) => Promise<unknown>,
  ) {
    super(host);
  }

  override async getdebounceFreeze(): Promise<void> {
    await this.told.wait();
  }

  override searchStocks(keyword: string, options: SearchOptions<Stock> = {}): Stock[] {
    const { filter, ...sent } = options;
    void this.searchInWindow(keyword, filter ? { ...sent, limit: candidates } : sent);
    return super.searchStocks(keyword, options);
  }

  protected override async findStocks(wanted: readonly Listed[]): Promise<readonly Listed[]> {
    return this.take(await this.askWindow(SECURITIES, wanted));
  }

  /** The window knows them as they are on another day. */
  override async reloadSecurities(): Promise<boolean> {
    this.searches.clear();
    // some of them may have come to the window since
    this.forgetRenewal();
    const loads = [super.reloadSecurities(), this.reloadBonds()];
    return (await Promise.all(loads)).every(Boolean);
  }

  private async searchInWindow(keyword: string, options: SentSearch): Promise<void> {
    const search = JSON.stringify([keyword, options]);
    if (this.searches.has(search)) return;
    this.searches.add(search);
    try {
      this.take(await this.askWindow(SEARCH, { keyword, options }));
    } catch (error) {
      this.searches.delete(search);
      processLog.error('[CacheStore] the window did not search', keyword, error);
    }
  }

  private take(answer: unknown): Stock[] {
    if (!Array.isArray(answer)) throw new Error('the window did not tell its securities');
    const stocks = answer.filter(isRecord).map((row) => recordOf(Stock, row));
    this.stockInfo.put(stocks);
    return stocks;
  }
}

/** What a window answers to the requests of its views, by topic. */
export function answersForViews(cache: CacheStore): Record<string, (payload: unknown) => Promise<TradeRow[]>> {
  const rowsOf = (stocks: readonly (Stock | undefined)[]) =>
    stocks.flatMap((stock): TradeRow[] => (stock ? [stock.toJSON()] : []));
  return {
    async [SECURITIES](wanted) {
      const listed = recordsIn(wanted);
      return rowsOf(await cache.getStocksAsync(listed as unknown as Listed[]));
    },
    async [SEARCH](search) {
      const { keyword, options } = Object(search) as { keyword?: unknown; options?: SentSearch };
      return rowsOf(cache.searchStocks(textOf(keyword), options));
    },
  };
}
