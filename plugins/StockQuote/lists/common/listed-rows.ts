/*
 * Supplies the rows of a given list of securities and follows the quotes that their order and the
 * part in sight call for. New stocks arrive through Rows.list and the grid's wishes through
 * Rows.ask; both bring the figures up to date where needed, then choose whose quotes to follow,
 * then tell the rows. An incoming quote changes the figure of its entry and asks Passes for a
 * later telling, so many quotes lead to one.
 */
import type { Clock } from '@ob/trade';
import type { DataProvider, OpenRows, RowTarget, Wish } from './data-provider';
import { FollowedQuotes, type ListedStock, type WatchQuote } from './followed-quotes';
import { Passes } from './passes';
import { getKey, type QuoteRow } from './quote-rows';
import { compareFigures, type Figure, fieldOf, figureOf } from './row-order';

export interface ListedRowsHost {
  readonly clock: Clock;
  readonly watch: WatchQuote;
  /** The user has put a security at another place. */
  onMove?(stock: ListedStock, to: number): void;
}

/**
 * Securities that somebody has listed, with their quotes. In their own order only those that are shown are followed; sorted
 * by a figure all are.
 */
export class ListedRows implements DataProvider {
  private stocks: readonly ListedStock[] = [];
  private opened: Rows | undefined;

  constructor(private readonly host: ListedRowsHost) {}

  setStocks(stocks: readonly ListedStock[]): void {
    this.stocks = stocks;
    this.opened?.list(stocks);
  }

  open(target: RowTarget): OpenRows {
    this.opened = new Rows(this.host, target);
    this.opened.list(this.stocks);
    return this.opened;
  }
}

interface Entry {
  readonly key: string;
  readonly stock: ListedStock;
  /** Without a quote. */
  readonly bare: QuoteRow;
  /** What it is sorted by; nothing where that isn't known. */
  figure?: Figure;
}

class Rows implements OpenRows {
  private entries: readonly Entry[] = [];
  private wish: Wish | undefined;
  private readonly byKey = new Map<string, Entry>();
  private readonly quotes: FollowedQuotes;
  private readonly passes: Passes;
  private followed: readonly Entry[] = [];
  private isEnded = false;

  constructor(
    private readonly host: ListedRowsHost,
    private readonly target: RowTarget,
  ) {
    this.passes = new Passes(host.clock, () => this.tell());
    this.quotes = new FollowedQuotes(host.clock, host.watch, {
      onQuote: (key, quote) => {
        // Without a quote the figure falls back to the bare row. An empty reason goes to the
        // target only along with a quote, so a mere loss doesn't clear a fault.
        const entry = this.byKey.get(key);
        if (entry) entry.figure = figureOf(quote ?? entry.bare, this.wish?.sortKey);
        if (quote) target.fail('');
        this.passes.soon();
      },
      onFault: (reason) => target.fail(reason),
    });
  }

  list(stocks: readonly ListedStock[]): void {
    this.entries = stocks.map((stock) => {
      const key = getKey({ ...stock });
      // A key that was listed before keeps its Entry, and with it the figure and the bare row. The
      // lookup therefore has to be over before byKey is cleared.
      return this.byKey.get(key) ?? { key, stock, bare: { ...stock } };
    });
    this.byKey.clear();
    for (const entry of this.entries) this.byKey.set(entry.key, entry);
    this.reckon();
    this.follow();
    this.tell();
  }

  ask(wish: Wish): void {
    // Compared before the old wish is overwritten; figures depend on the sort key but not on the
    // direction, so turning the order round needs no reckoning.
    const isOther = wish.sortKey !== this.wish?.sortKey;
    this.wish = wish;
    if (isOther) this.reckon();
    this.follow();
    this.tell();
  }

  move(row: QuoteRow, to: number): void {
    const moved = this.byKey.get(getKey(row));
    if (!moved) return;
    // The place counts without the moved row: c put at 4 in abcdef leaves abdef, then gives
    // abdecf.
    this.entries = this.entries.filter((entry) => entry !== moved).toSpliced(to, 0, moved);
    this.tell();
    this.host.onMove?.(moved.stock, to);
  }

  dispose(): void {
    // ListedRows keeps its reference to these rows, so setStocks can still reach them after this;
    // the flag keeps tell silent then.
    this.isEnded = true;
    this.passes.dispose();
    this.quotes.dispose();
  }

  private reckon(): void {
    const sortKey = this.wish?.sortKey;
    for (const entry of this.entries) entry.figure = figureOf(this.quotes.quote(entry.key) ?? entry.bare, sortKey);
  }

  private follow(): void {
    const { wish, entries } = this;
    if (!wish) return;
    if (!wish.limit) {
      this.followed = [];
      return this.quotes.follow([]);
    }
    // A code is known from the list itself, so sorting by it needs quotes for the window alone.
    const needsAll = wish.sortKey !== undefined && fieldOf(wish.sortKey) !== 'code';
    // wherever it is scrolled to
    if (needsAll && this.followed === entries) return;
    const { offset, limit } = wish;
    this.followed = needsAll ? entries : this.inOrder().slice(offset, offset + limit);
    this.quotes.follow(this.followed.map(({ stock }) => stock));
  }

  private inOrder(): readonly Entry[] {
    const { entries, wish } = this;
    if (wish?.sortKey === undefined) return entries;
    return entries.toSorted((some, other) => compareFigures(some.figure, other.figure, wish.asc));
  }

  private tell(): void {
    const { wish } = this;
    if (!wish?.limit || this.isEnded) return;
    const isShown = (at: number) => at >= wish.offset && at < wish.offset + wish.limit;
    // Offset 2 and limit 3 give places 2, 3 and 4 their quotes; the others go out bare, yet still
    // count in the total.
    const rows = this.inOrder().map(({ key, bare }, at) => (isShown(at) && this.quotes.get(key)) || bare);
    this.target.tell({ offset: 0, rows, total: rows.length });
  }
}
