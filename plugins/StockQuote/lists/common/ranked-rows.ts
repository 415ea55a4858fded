import { type Clock, type Disposable, Exchange } from '@ob/trade';
import type { DataProvider, OpenRows, RowPage, RowTarget, Wish } from './data-provider';
import { FollowedQuotes, type WatchQuote } from './followed-quotes';
import { Passes } from './passes';
import { getKey, type QuoteRow, withFields } from './quote-rows';
import { compareFigures, figureOf } from './row-order';

/** A part of a ranking, as the quote service is asked for it. */
export interface RankQuery {
  /** Of which sector. */
  readonly subType: number;
  readonly sortKey: string | number;
  readonly sortType: string;
  readonly offset: number;
  readonly limit: number;
}

export interface Ranked {
  rows: readonly QuoteRow[];
  total: number;
}

/** Asks, and goes on asking until it is disposed. */
export type AskRanking = (
  query: RankQuery,
  onAnswer: (answer: Ranked) => void,
  onFault: (reason: string) => void,
) => Disposable;

export interface RankedRowsHost {
  readonly clock: Clock;
  readonly ask: AskRanking;
  readonly watch: WatchQuote;
}

const CODE = 9;
/** Who drags the scrollbar through a market wants the rows where he lets go. */
const REST = 60;

/** The members of a sector in the order that the quote service gives them, by pages; those that are shown with their live quotes. */
export class RankedRows implements DataProvider {
  constructor(
    private readonly host: RankedRowsHost,
    private readonly sector: number,
  ) {}

  open(target: RowTarget): OpenRows {
    return new Rows(this.host, this.sector, target);
  }
}

class Rows implements OpenRows {
  private wish: Wish | undefined;
  /** What the service is being asked for. */
  private query: RankQuery | undefined;
  private page: RowPage | undefined;
  private asking: Disposable | undefined;
  private planned: Disposable | undefined;
  private readonly passes: Passes;
  private readonly quotes: FollowedQuotes;

  constructor(
    private readonly host: RankedRowsHost,
    private readonly sector: number,
    private readonly target: RowTarget,
  ) {
    this.passes = new Passes(host.clock, () => this.tell());
    const fail = (reason: string) => target.fail(reason);
    this.quotes = new FollowedQuotes(host.clock, host.watch, {
      onQuote: () => this.passes.soon(),
      onFault: fail,
    });
  }

  ask(wish: Wish): void {
    const { query } = this;
    const isSameOrder = wish.sortKey === this.wish?.sortKey && wish.asc === this.wish?.asc;
    this.wish = wish;
    if (!wish.limit) return this.rest();
    const isHeld = query && wish.offset >= query.offset && wish.offset + wish.limit <= query.offset + query.limit;
    if (isSameOrder && isHeld) return this.follow();
    this.planned?.dispose();
    if (isSameOrder) this.planned = this.host.clock.after(REST, () => this.request());
    else this.request();
  }

  dispose(): void {
    this.planned?.dispose();
    this.asking?.dispose();
    this.passes.dispose();
    this.quotes.dispose();
  }

  private rest(): void {
    this.planned?.dispose();
    this.asking?.dispose();
    this.query = undefined;
    this.quotes.follow([]);
  }

  /** With a screen of rows above and below, which are soon looked at. */
  private request(): void {
    const { offset, limit, sortKey, asc } = this.wish!;
    const sortType = asc || sortKey === undefined ? 'SD_ASCENDING' : 'SD_DESCENDING';
    const from = Math.max(0, offset - limit);
    const query = {
      subType: this.sector,
      ...{ sortKey: sortKey ?? CODE, sortType, offset: from, limit: offset - from + 2 * limit },
    };
    this.query = query;
    this.asking?.dispose();
    this.asking = this.host.ask(
      query,
      ({ rows, total }) => {
        this.target.fail('');
        this.page = { offset: from, rows: rows.map(named), total };
        this.follow();
        this.tell();
      },
      (reason) => this.target.fail(reason),
    );
  }

  private follow(): void {
    const { page, wish } = this;
    if (!page || !wish) return;
    const at = Math.max(0, wish.offset - page.offset);
    const shown = page.rows.slice(at, at + wish.limit);
    this.quotes.follow(
      shown.map(({ market = '', code = '', name = '' }) => ({ market, code, name })).filter(({ market }) => market),
    );
  }

  private tell(): void {
    const { page, wish } = this;
    if (!page || !wish?.limit) return;
    const rows = page.rows.map((row) => this.newest(row));
    const at = Math.max(0, wish.offset - page.offset);
    const shown = inOrder(rows.slice(at, at + wish.limit), wish);
    this.target.tell({ ...page, rows: rows.toSpliced(at, shown.length, ...shown) });
  }

  /** The service may have worked out its answer before the last quote came. */
  private newest(row: QuoteRow): QuoteRow {
    const key = getKey(row);
    const time = this.quotes.quote(key)?.['time'];
    return time !== undefined && String(time) >= String(row['time']) ? this.quotes.get(key)! : row;
  }
}

/** Rankings don't know the market of Beijing's shares by its name. */
const named = (row: QuoteRow): QuoteRow =>
  row['exchange'] === Exchange.NEEQ ? withFields(row, { market: 'NT' }) : row;

/** Those in sight have moved since the service put them in order. What has no figure stays where that has it. */
function inOrder(rows: readonly QuoteRow[], { sortKey, asc }: Wish): readonly QuoteRow[] {
  if (sortKey === undefined) return rows;
  const figures = new Map(rows.map((row) => [row, figureOf(row, sortKey)]));
  const known = rows.filter((row) => figures.get(row) !== undefined);
  const sorted = known.toSorted((some, other) => compareFigures(figures.get(some), figures.get(other), asc));
  return rows.map((row) => (figures.get(row) === undefined ? row : sorted.shift()!));
}
