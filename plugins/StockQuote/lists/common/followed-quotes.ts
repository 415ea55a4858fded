import type { Clock, Disposable, QuotedStock, QuoteRecord } from '@ob/trade';
import { getKey, type QuoteRow, withFields } from './quote-rows';

export type ListedStock = QuotedStock;

/** Follows the quote of a security. A fault says why none comes; the next quote ends it. */
export type WatchQuote = (
  stock: ListedStock,
  onQuote: (quote: QuoteRecord) => void,
  onFault: (reason: string) => void,
) => Disposable;

/** Once quotes come again, those of the others are there within this time. */
const RETURN = 5000;
/** So long a list must rest before the quotes of what it shows are asked for. */
const REST = 120;

/** The latest quotes of the securities that somebody looks at. */
export class FollowedQuotes implements Disposable {
  private readonly watched = new Map<string, Disposable>();
  private readonly quotes = new Map<string, Followed>();
  /** Of which something went wrong, and nothing has come since. */
  private readonly failed = new Set<string>();
  private planned: Disposable | undefined;
  private forgetting: Disposable | undefined;

  constructor(
    private readonly clock: Pick<Clock, 'after'>,
    private readonly watch: WatchQuote,
    private readonly heard: {
      /** Without a quote: nobody knows any more how old it is. */
      onQuote(key: string, quote: QuoteRow | undefined): void;
      onFault(reason: string): void;
    },
  ) {}

  /** As a list shows it. */
  get(key: string): QuoteRow | undefined {
    const followed = this.quotes.get(key);
    if (!followed) return undefined;
    const { stock, quote } = followed;
    // quotes don't know all markets
    followed.row ??= withFields(quote, { ...stock, name: quote.name || stock.name });
    return followed.row;
  }

  /** As it came: thousands do while a few are shown. */
  quote(key: string): QuoteRow | undefined {
    return this.quotes.get(key)?.quote;
  }

  /** These, and no others. */
  follow(stocks: readonly ListedStock[]): void {
    this.planned?.dispose();
    if (this.watched.size) this.planned = this.clock.after(REST, () => this.change(stocks));
    else this.change(stocks);
  }

  dispose(): void {
    this.planned?.dispose();
    this.forgetting?.dispose();
    this.change([]);
  }

  private change(stocks: readonly ListedStock[]): void {
    const wanted = new Map(stocks.map((stock) => [getKey({ ...stock }), stock]));
    for (const [key, watching] of this.watched) {
      if (wanted.has(key)) continue;
      watching.dispose();
      this.watched.delete(key);
      this.failed.delete(key);
      // nobody knows any more how old it is
      this.quotes.delete(key);
    }
    for (const [key, stock] of wanted) {
      if (this.watched.has(key)) continue;
      this.watched.set(
        key,
        this.watch(
          stock,
          (quote) => this.take(key, stock, quote),
          (reason) => {
            this.failed.add(key);
            this.heard.onFault(reason);
          },
        ),
      );
    }
  }

  private take(key: string, { market, code, name }: ListedStock, given: QuoteRecord): void {
    const quote = given as unknown as QuoteRow;
    this.quotes.set(key, { stock: { market, code, name }, quote });
    this.failed.delete(key);
    if (this.failed.size) this.forgetting ??= this.clock.after(RETURN, () => this.forget());
    this.heard.onQuote(key, quote);
  }

  /** Only these have failed: an old price would look like those of the others. */
  private forget(): void {
    this.forgetting = undefined;
    for (const key of this.failed) {
      if (this.quotes.delete(key)) this.heard.onQuote(key, undefined);
    }
    this.failed.clear();
  }
}

interface Followed {
  readonly stock: ListedStock;
  readonly quote: QuoteRow;
  row?: QuoteRow;
}
