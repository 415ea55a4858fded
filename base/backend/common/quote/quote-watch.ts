import type { Clock } from '../../../core/common/clock';
import { type Disposable, DisposableStore, Emitter, toDisposable } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { isFtMarket } from '../../../core/common/trade/markets';
import { type TradeRow, textOf } from '../../../core/common/trade/row';
import { marketType } from '../../../core/common/vocabulary/codes/markets';
import { quoteOfBook } from './book-quote';
import { type CachedQuote, cachedQuoteOf, factsOf } from './cached-quote';
import type { SubInfo, SubResult } from './engine';
import type { Level2BookSnapshot } from './level2-sources';
import type { QuoteRecord } from './quote-record';
import { isSameDay, type QuoteCallback, type QuoteTable } from './quote-table';

export interface Watched {
  market: string;
  stkcode: string;
}

interface Entry extends Watched {
  holders: number;
  live?: Disposable;
  /** Why no prices come; '' while they do. */
  fault: string;
  /** Ends a price that the firm was asked for meanwhile. */
  ageing?: Disposable;
}

export interface QuoteWatchHost {
  readonly clock: Clock;
  readonly quotes: QuoteTable;
  /** Live quotes of a security. */
  readonly live: {
    sub(
      subInfo: SubInfo,
      onData: (quote: TradeRow) => void,
      onStatus: (status: TradeRow) => void,
      onAside: (quote: TradeRow) => void,
    ): Promise<SubResult>;
    unsub(subId: string): unknown;
  };
  /** Those of futures contracts come by market. */
  readonly futures: {
    follow(
      market: string,
      stkcode: string,
      onQuote: (quote: CachedQuote) => void,
      onFault: (fault: string) => void,
    ): Disposable;
  };
  /** The back end's own quotes, which are asked for. */
  queryQuote(securities: readonly Watched[]): Promise<readonly TradeRow[]>;
  /** Milliseconds for which a security is still watched when nobody looks at it any more. */
  unsubscribeDelay(): number;
  isPolling(): boolean;
}

const DELAY = 1000;
const POLL = 3000;
const MOST_POLLED = 9;
/** So long a price counts that was asked for once, where no live ones come: no other one follows it. */
const ASKED_COUNTS = 30_000;
/** And so long for who begins to watch: live ones come in a moment, and what is filled in first stays. */
const RECENT = 10_000;
/** Why no prices come while the user wants none. */
const SWITCHED_OFF = '行情订阅已关闭，可在设置中打开';
/** The Shanghai index, which the status bar shows. It is watched once, and for ever. */
const INDEX = { market: marketType.sh as string, stkcode: '000001' };

/**
 * The securities whose quotes the trading screens look at. Several may look at one: it is watched until the last of them
 * has left. Who reads a quote that has stopped coming sees that it is old (`isOld`).
 */
export class QuoteWatch implements Disposable {
  private readonly watched = new Map<string, Entry>();
  private readonly faults = new Emitter<Entry>();
  private isResting = false;
  private polling: Disposable | undefined;
  private switching: Disposable | undefined;
  private isAsking = false;
  /** When prices were asked for that nobody watches, by the stopwatch. */
  private readonly asked = new Map<string, number>();
  private readonly owned = new DisposableStore();

  constructor(private readonly host: QuoteWatchHost) {
    this.owned.add(host.quotes.onQuote((quote) => this.note(quote)));
  }

  has(market: string, stkcode: string): boolean {
    return this.watched.has(`${market}:${stkcode}`);
  }

  get size(): number {
    return this.watched.size;
  }

  add(market: string, stkcode: string): void {
    const key = `${market}:${stkcode}`;
    const known = this.watched.get(key);
    if (known) {
      known.holders++;
      return;
    }
    const entry = { market, stkcode, holders: 1, fault: this.isResting ? SWITCHED_OFF : '' };
    this.watched.set(key, entry);
    const askedAt = this.asked.get(key);
    this.asked.delete(key);
    const { clock, quotes } = this.host;
    quotes.follow(market, stkcode, true);
    if (askedAt !== undefined && clock.passed() - askedAt > RECENT) quotes.markOld(market, stkcode);
    if (!this.isResting) this.begin(entry);
    this.switchPolling();
  }

  /** Who comes back in a moment finds its price still there, where the firm grants that moment. */
  remove(market: string, stkcode: string): void {
    const delay = this.host.unsubscribeDelay();
    if (delay) this.host.clock.after(delay, () => this.leave(market, stkcode));
    else this.leave(market, stkcode);
  }

  private leave(market: string, stkcode: string): void {
    const key = `${market}:${stkcode}`;
    const entry = this.watched.get(key);
    if (!entry || --entry.holders > 0) return;
    entry.live?.dispose();
    entry.ageing?.dispose();
    this.watched.delete(key);
    this.host.quotes.follow(market, stkcode, false);
    this.switchPolling();
  }

  /** For one who shows a price, until that is disposed: each new one, and why none comes ('' when they come again). */
  follow(stock: Watched, onQuote: (quote: CachedQuote) => void, onFault: (fault: string) => void): Disposable {
    const { market, stkcode } = stock;
    const { quotes } = this.host;
    const own = new DisposableStore();
    const isMeant = (one: Watched) => one.market === market && one.stkcode === stkcode;
    const hear = (quote: CachedQuote) => {
      if (!isMeant(quote) || quote.isOld) return;
      onQuote(quote);
      // somebody has asked the firm for it once: no other one follows
      if (this.isResting) onFault(SWITCHED_OFF);
    };
    own.add(quotes.onQuote(hear));
    own.add(this.faults.event((entry) => isMeant(entry) && onFault(entry.fault)));
    this.add(market, stkcode);
    let hasLeft = false;
    own.add(
      toDisposable(() => {
        hasLeft = true;
        this.remove(market, stkcode);
      }),
    );
    // who comes later sees at once what the others see
    queueMicrotask(() => {
      const [known, entry] = [quotes.get(market, stkcode), this.watched.get(`${market}:${stkcode}`)];
      if (hasLeft) return;
      if (known && !known.isOld) onQuote(known);
      if (entry?.fault) onFault(entry.fault);
    });
    return own;
  }

  /** Ends all live quotes; what is watched is remembered for `restore`. */
  destroy(): void {
    this.isResting = true;
    for (const entry of this.watched.values()) {
      entry.live?.dispose();
      entry.live = undefined;
      this.setFault(entry, SWITCHED_OFF);
    }
  }

  restore(): void {
    if (!this.isResting) return;
    this.isResting = false;
    for (const entry of this.watched.values()) {
      this.setFault(entry, '等待行情');
      this.begin(entry);
    }
  }

  /** The callback gets the next price, or after the delay the one that is known, which may be none. */
  subscribeStock({ market, stkcode }: Watched, callback?: QuoteCallback, delay = DELAY): void {
    const { clock, quotes } = this.host;
    if (!isIndex(market, stkcode) || !this.has(market, stkcode)) this.add(market, stkcode);
    if (callback) {
      quotes.await(market, stkcode, callback);
      this.owned.add(clock.after(delay, () => quotes.giveUp(market, stkcode, callback)));
    } else quotes.tell(market, stkcode);
  }

  unsubscribeStock({ market, stkcode }: Watched): void {
    if (isIndex(market, stkcode) || !this.has(market, stkcode)) return;
    processLog.debug('[unsubscribeStock]', market, stkcode);
    // futures come by market anyway
    if (!isFtMarket(market)) this.remove(market, stkcode);
  }

  dispose(): void {
    this.destroy();
    this.polling?.dispose();
    this.switching?.dispose();
    this.owned.dispose();
  }

  /** Of all prices, those that didn't come by the line of who watches them. */
  private note({ market, stkcode, isOld }: CachedQuote): void {
    const entry = this.watched.get(`${market}:${stkcode}`);
    if (isOld || (entry && !entry.fault)) return;
    const { clock, quotes } = this.host;
    if (!entry) return void this.asked.set(`${market}:${stkcode}`, clock.passed());
    entry.ageing?.dispose();
    entry.ageing = clock.after(ASKED_COUNTS, () => {
      if (!entry.fault) return;
      quotes.markOld(market, stkcode);
      this.faults.fire(entry);
    });
  }

  private setFault(entry: Entry, fault: string): void {
    if (fault) this.host.quotes.markOld(entry.market, entry.stkcode);
    if (fault === entry.fault) return;
    entry.fault = fault;
    this.faults.fire(entry);
  }

  private begin(entry: Entry): void {
    const { market, stkcode } = entry;
    const { live, quotes, futures } = this.host;
    if (isFtMarket(market)) {
      const onQuote = (quote: CachedQuote) => {
        this.setFault(entry, '');
        quotes.push(market, stkcode, quote);
      };
      entry.live = futures.follow(market, stkcode, onQuote, (fault) => this.setFault(entry, fault));
      return;
    }
    let hasLeft = false;
    let facts: Partial<CachedQuote> = {};
    /** The time of the quote that told them. */
    let factsOn: unknown;
    const onData = (message: TradeRow) => {
      const { type, data } = message;
      if (hasLeft || !data || type === 'tick') return;
      if (type === 'noExist') return this.setFault(entry, '没有行情');
      this.setFault(entry, '');
      if (!isBook(data)) return quotes.push(market, stkcode, cachedQuoteOf(market, data as QuoteRecord));
      const book = quoteOfBook(market, stkcode, data);
      quotes.push(market, stkcode, { ...(isSameDay(factsOn, book.time) && facts), ...book });
    };
    // the prices are the book's, but whether the security is suspended only ordinary quotes tell
    const onAside = ({ data }: TradeRow) => {
      if (hasLeft || !data || isBook(data)) return;
      const { time } = data as QuoteRecord;
      const before = isSameDay(factsOn, time) ? facts : {};
      facts = factsOf(data as QuoteRecord);
      factsOn = time;
      const known = quotes.get(market, stkcode);
      const isNews = known && !known.isOld && Object.entries(facts).some(([name, value]) => before[name] !== value);
      if (isNews) quotes.push(market, stkcode, { ...known, ...facts });
    };
    const onStatus = ({ errno, errmsg }: TradeRow) => {
      if (!hasLeft) this.setFault(entry, Number(errno) ? textOf(errmsg) || '行情中断' : '');
    };
    const subscribing = live.sub({ market, code: stkcode, type: 'order' }, onData, onStatus, onAside);
    void subscribing.then(({ subId }) => subId || hasLeft || this.setFault(entry, '没有行情'));
    entry.live = {
      dispose() {
        hasLeft = true;
        void subscribing.then(({ subId }) => subId && live.unsub(subId));
      },
    };
  }

  /** A few quotes may be asked for on every tick. For many the firm has live ones. */
  private switchPolling(): void {
    const { clock } = this.host;
    this.switching?.dispose();
    this.switching = clock.after(0, () => {
      if (!this.host.isPolling()) return;
      const count = this.polled.length;
      if (count === 0 || count > MOST_POLLED) {
        this.polling?.dispose();
        this.polling = undefined;
      } else this.polling ??= clock.every(POLL, () => void this.poll());
    });
  }

  private get polled(): Watched[] {
    return [...this.watched.values()].filter(({ market, stkcode }) => !isIndex(market, stkcode));
  }

  private async poll(): Promise<void> {
    if (this.isAsking || this.isResting) return;
    this.isAsking = true;
    try {
      const quotes = await this.host.queryQuote(this.polled.map(({ market, stkcode }) => ({ market, stkcode })));
      for (const quote of quotes) this.host.quotes.update(textOf(quote['market']), textOf(quote['stkcode']), quote);
    } catch (error) {
      // the next ones are asked for in a moment
      processLog.error('[QuoteWatch] polled quotes did not come', error);
    } finally {
      this.isAsking = false;
    }
  }
}

/** The second quote level tells books, whose prices are in units of their own. */
function isBook(data: object): data is Level2BookSnapshot {
  return 'body' in data;
}

function isIndex(market: string, stkcode: string): boolean {
  return market === INDEX.market && stkcode === INDEX.stkcode;
}
