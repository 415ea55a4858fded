import { isRecord, type TradeRow, textOf } from '../../../core/common/trade/row';
import { BaseCache } from './cache';
import type { CacheStore } from './cache-store';
import { recordOf, Stock } from './records';
import type { SearchOptions } from './search';
import type { Listed } from './security-map';

// Embedded views hold no securities but those that they show. They ask their window for them, many at a time, and have
// it search for them.

const SECURITIES = 'base.securities';
const SEARCH = 'base.securities.search';

/** What can be sent: a view filters for itself. */
export type ViewSearch = Omit<SearchOptions<Stock>, 'filter'>;

export class ViewCache extends BaseCache {
  /** `ask` gives the payload of the window's reply. */
  constructor(private readonly ask: (topic: string, payload: unknown) => Promise<unknown>) {
    super();
  }

  /** By code, name or initials. */
  async searchStocks(keyword: string, options: ViewSearch = {}): Promise<Stock[]> {
    return this.keep(await this.ask(SEARCH, { keyword, options }));
  }

  protected override async findStocks(wanted: readonly Listed[]): Promise<readonly Listed[]> {
    return this.keep(await this.ask(SECURITIES, wanted));
  }

  private keep(answer: unknown): Stock[] {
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
      const listed = Array.isArray(wanted) ? wanted.filter(isRecord) : [];
      return rowsOf(await cache.getStocksAsync(listed as unknown as Listed[]));
    },
    async [SEARCH](search) {
      const { keyword, options } = Object(search) as { keyword?: unknown; options?: ViewSearch };
      return rowsOf(cache.searchStocks(textOf(keyword), options));
    },
  };
}
