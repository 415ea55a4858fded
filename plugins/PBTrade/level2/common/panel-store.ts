import type { CachedQuote, Level2Hub, Level2Message, Level2Status } from '@ob/trade';
import {
  bookOfQuote,
  type Clock,
  type Disposable,
  Emitter,
  fixMarket,
  isBondStkType,
  isBuyBackStkType,
  isSuspended,
  limitPriceFlag,
  marketType,
  numberOf,
  type PlainBook,
  plainBook,
  processLog,
  type Security,
  type TradeRow,
  textOf,
  withChanges,
  withTime,
} from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { dayIn } from './ama/digit-date';
import type { BookScreen, PanelSettings } from './panel-settings';
import { type PlainTrade, plainTrades } from './trades';

// What one panel shows: the book of a security, its latest trades and the figures of its day. Messages come a hundred times
// a second and are only kept; what they say is worked out once for each picture that is drawn.

export interface ShownStock {
  readonly market: string;
  readonly stkcode: string;
  readonly name: string;
}

/** Of the day. 0 is not known, or not there. */
export interface DayFigures {
  readonly maxrisevalue: number;
  readonly maxdownvalue: number;
  readonly high: number;
  readonly low: number;
  readonly open: number;
  readonly close: number;
}

export interface Picture {
  readonly book?: PlainBook | undefined;
  /** The oldest first. */
  readonly trades: readonly PlainTrade[];
}

/** "T": nobody can trade it now. */
export type ShownSecurity = Security & { readonly stopflag?: unknown };

export interface PanelHost {
  readonly clock: Clock;
  /** The firm's time of day. */
  now(): number;
  readonly hub: Level2Hub;
  readonly settings: PanelSettings;
  /** What was shown last of each security, for all panels of a screen. */
  readonly known: Map<string, KnownPicture>;
  securityOf(stock: ShownStock): Promise<ShownSecurity | undefined>;
  /** The quote that the terminal has of it, unless that is old. */
  quoteOf(stock: ShownStock): CachedQuote | undefined;
  /** Ordinary live quotes, which also tell the day's limits. `onFault` hears why none come any more. */
  watchQuote(stock: ShownStock, onQuote: (quote: CachedQuote) => void, onFault: (fault: string) => void): Disposable;
  /** Asks the firm for a quote. */
  queryQuote(stock: ShownStock): Promise<TradeRow | undefined>;
  /** The exchange collects orders for its opening price. */
  isOpeningAuction(market: string): boolean;
  /** The security that the panel shows after the next start; nothing for none. */
  keep(panelId: string, stock: ShownStock | undefined): void;
}

export interface KnownPicture extends Picture {
  readonly time: number;
  /** As yyyyMMdd, or 0. */
  readonly day: number;
}

/** The firm is asked for a quote once in this time, */
const QUERY_EVERY = 180_000;
/** but for a new high or low, which it tells so much later. */
const QUERY_AFTER = 5000;
/** Panels that open together don't ask together. */
const SPREAD = 500;

/** What stands there is what was shown last. */
export const WAITING = '等待最新行情';

const unknown: DayFigures = { maxrisevalue: 0, maxdownvalue: 0, high: 0, low: 0, open: 0, close: 0 };

export class Level2PanelStore implements Disposable {
  stock: ShownStock | undefined = undefined;
  security: Security | undefined = undefined;
  figures: DayFigures = unknown;
  isStopped = false;
  /** Why what is shown may be old; '' while it isn't. */
  fault = '';
  /** When the book that is shown was made. */
  time = 0;
  picture: Picture = { trades: [] };
  private readonly drawings = new Emitter<void>();
  /** There is another picture. */
  readonly onDraw = this.drawings.event;

  private subscription: { readonly end: () => void } | undefined;
  private level1: Disposable | undefined;
  /** What has come since the last picture. */
  private order: Extract<Level2Message, { type: 'order' }> | undefined;
  private tick: Extract<Level2Message, { type: 'tick' }> | undefined;
  private quoted: CachedQuote | undefined;
  /** The source has told a book since it was last in trouble, or since the security was chosen. */
  private hasBook = false;
  private isDown = false;
  private isPaused = true;
  private drawnAt = Number.NEGATIVE_INFINITY;
  private drawing: Disposable | undefined;
  /** Of which the figures are, as yyyyMMdd; 0 until something tells. */
  private day = 0;
  private askedAt = Number.NEGATIVE_INFINITY;
  private asking: Disposable | undefined;

  constructor(
    readonly panelId: string,
    private readonly screen: BookScreen,
    private readonly host: PanelHost,
  ) {
    makeObservable(this, {
      ...{ stock: observableRef, security: observableRef, figures: observableRef },
      ...{ isStopped: observableRef, fault: observableRef },
    });
  }

  get digits(): number {
    return this.security?.precision ?? 2;
  }

  /** Shares, or bonds, in one unit of a quantity as it is shown. */
  get numUnit(): number {
    const { market = '', stkcode = '' } = this.stock ?? {};
    const stktype = this.security?.stktype ?? '';
    if (!isBondStkType(stktype, stkcode) && !isBuyBackStkType(stktype)) return 100;
    return market === marketType.sz ? 10 : 1;
  }

  /** The firm's time of day. */
  now(): number {
    return this.host.now();
  }

  private get hasNoLimit(): boolean {
    return textOf(this.security?.limitpriceflag) === limitPriceFlag.WXZ;
  }

  private get key(): string {
    return this.stock ? `${this.stock.stkcode}:${this.stock.market}` : '';
  }

  /** Another security, or none. */
  initPbStock(stock: ShownStock | undefined): void {
    if (stock && stock.market === this.stock?.market && stock.stkcode === this.stock.stkcode) return;
    this.unSubCurrentStock();
    this.host.keep(this.panelId, stock);
    if (!stock) return;
    const known = this.host.known.get(`${stock.stkcode}:${stock.market}`);
    runInAction(() => {
      this.stock = stock;
      this.fault = known ? WAITING : '';
    });
    if (known) Object.assign(this, { picture: known, time: known.time, day: known.day });
    this.drawings.fire();
    void this.learn(stock);
    if (!this.isPaused) this.resume();
  }

  /** For as long as the panel is seen. What it shows is old until the source has told the next book. */
  resume(): void {
    this.isPaused = false;
    if (!this.stock || this.subscription) return;
    if (this.picture.book) this.setFault(WAITING);
    this.subAction();
    this.trySubLv1();
    this.queryQuote();
  }

  /** Nobody sees it: nothing comes any more. */
  pause(): void {
    this.isPaused = true;
    this.stopFollowing();
  }

  /** Anew, with the settings as they are now. */
  subAction(): void {
    const { stock, host, screen } = this;
    this.subscription?.end();
    this.subscription = undefined;
    if (!stock || this.isPaused) return;
    const { minInterval, minTickInterval, showTick, orderSize } = host.settings;
    this.hasBook = this.isDown = false;
    let hasLeft = false;
    const request = {
      ...{ code: stock.stkcode, market: fixMarket(stock.market), interval: minInterval, tickInterval: minTickInterval },
      type: screen.isPlus ? (showTick ? 'all' : 'order') : showTick ? 'tick_snapshot' : 'snapshot',
      ...{ orderSize, tickSize: 2 * orderSize, sourceType: this.sourceType },
    } as const;
    const subscribing = host.hub.sub(
      request,
      (message) => hasLeft || this.take(message),
      (status) => hasLeft || this.hear(status),
    );
    subscribing.then(
      ({ subId }) => hasLeft || subId || this.setFault(this.isDown ? this.fault : '行情订阅失败'),
      (error: unknown) => {
        processLog.error('[L2QuoteSub] subscribing failed', stock.stkcode, error);
        if (!hasLeft) this.setFault('行情订阅失败');
      },
    );
    this.subscription = {
      end() {
        hasLeft = true;
        // the panel may go on to another security while the hub waits for its login
        void subscribing.then(
          ({ subId }) => subId && host.hub.unsub(subId),
          () => {},
        );
      },
    };
  }

  get sourceType(): 'plus' | 'ama' {
    const { screen, stock, host } = this;
    return screen.isPlus && stock?.market === marketType.sz && host.settings.szL2Source !== 'ama' ? 'plus' : 'ama';
  }

  unSubCurrentStock(): void {
    if (this.stock) processLog.info(`[${this.screen.name}][unsub]`, this.key, this.panelId);
    this.stopFollowing();
    Object.assign(this, { picture: { trades: [] }, time: 0, day: 0, askedAt: Number.NEGATIVE_INFINITY });
    runInAction(() => {
      Object.assign(this, { stock: undefined, security: undefined, figures: unknown, isStopped: false, fault: '' });
    });
    this.drawings.fire();
  }

  dispose(): void {
    this.pause();
    this.drawings.dispose();
  }

  private stopFollowing(): void {
    for (const part of [this.level1, this.drawing, this.asking]) part?.dispose();
    this.subscription?.end();
    this.subscription = this.level1 = this.drawing = this.asking = undefined;
    this.order = this.tick = this.quoted = undefined;
  }

  private async learn(stock: ShownStock): Promise<void> {
    const security = await this.host.securityOf(stock).catch((error: unknown) => {
      processLog.error('[L2QuoteSub] the security is not found', stock.stkcode, error);
      return undefined;
    });
    if (this.stock !== stock) return;
    runInAction(() => {
      this.security = security;
      this.isStopped = security?.stopflag === 'T';
    });
    // a quote may have been faster
    if (this.hasNoLimit) this.setFigures({ ...this.figures, maxrisevalue: 0, maxdownvalue: 0 });
    const known = this.host.quoteOf(stock);
    if (known) this.updateStockByQuote(known);
    this.drawings.fire();
  }

  // What the source tells

  private take(message: Level2Message): void {
    if (message.type === 'noExist') {
      this.isDown = true;
      return this.setFault('该行情源没有此证券的行情');
    }
    if (message.type === 'tick') this.tick = message;
    // the feed's books say nothing while the exchange collects orders for the opening price
    else if (!this.prefersLevel1(message.l2Type)) this.order = message;
    this.tryUpdate();
  }

  private hear({ errno, errmsg }: Level2Status): void {
    this.isDown = Boolean(errno);
    if (!errno) return;
    this.hasBook = false;
    this.order = undefined;
    this.setFault(errmsg || '行情中断');
  }

  private prefersLevel1(source: string): boolean {
    return this.screen.isPlus && source === 'ama' && this.host.isOpeningAuction(this.stock?.market ?? '');
  }

  private setFault(fault: string): void {
    if (fault !== this.fault) runInAction(() => (this.fault = fault));
  }

  /** One picture in a while: what comes meanwhile is told by the next one. */
  private tryUpdate(): void {
    if (!this.stock || this.isPaused || this.drawing) return;
    const { clock, settings } = this.host;
    const wait = this.drawnAt + settings.minInterval - clock.passed();
    if (wait <= 0) return this.update();
    this.drawing = clock.after(wait, () => {
      this.drawing = undefined;
      this.update();
    });
  }

  private update(): void {
    const { host, order, tick, quoted } = this;
    this.drawnAt = host.clock.passed();
    this.order = this.tick = this.quoted = undefined;
    const next = order && plainBook(order.data);
    // 0 where its source names none
    const isOver = Boolean(next?.time) && !this.follows(dayOf(next!.time!));
    const hasTrades = host.settings.showTick && tick && this.follows(dayIn(tick.data.at(-1)?.TransactTime));
    let { book, trades } = this.picture;
    if (next) {
      const { deltaBidOrderQty, deltaOfferOrderQty, _FETimestamp } = order.data.body;
      if (next.no !== book?.no || next.no === undefined || !this.hasBook) {
        const before = this.hasBook ? book : undefined;
        book = deltaBidOrderQty || deltaOfferOrderQty ? next : withChanges(next, before);
        this.time = _FETimestamp || host.now();
      }
      this.hasBook = !isOver;
      if (!this.isDown) this.setFault(isOver ? WAITING : '');
      if (!isOver) this.readFigures(next);
    } else if (quoted) {
      book = bookOfQuote(quoted);
      this.time = host.now();
      if (!this.isDown) this.setFault('');
    }
    if (hasTrades) trades = plainTrades(tick);
    if (book === this.picture.book && trades === this.picture.trades) return;
    this.picture = { book, trades };
    host.known.set(this.key, { book, trades, time: this.time, day: this.day });
    this.drawings.fire();
    if (this.screen.isPlus) this.queryQuote();
  }

  // The day's figures

  /** A terminal may stay on for days: what was of the last one is forgotten with the first word of the next. False for one of the past. */
  private follows(day: number): boolean {
    const known = this.day;
    if (!day || day === known) return true;
    if (day < known) return false;
    this.day = day;
    if (!known) return true;
    this.setFigures(unknown);
    this.hasBook = false;
    if (this.picture.book && !this.isDown) this.setFault(WAITING);
    this.picture = { ...this.picture, trades: [] };
    this.drawings.fire();
    if (this.stock) void this.learn(this.stock);
    this.trySubLv1();
    return true;
  }

  private readFigures({ high = 0, low = 0, open = 0, close = 0, highest = 0, lowest = 0, last = 0 }: PlainBook): void {
    const { figures, screen } = this;
    const top = Math.max(high, last);
    const bottom = Math.min(low || last, last || low);
    const hasLimits = !this.hasNoLimit;
    const isNews = screen.isPlus && figures.high && (top > figures.high || (bottom && bottom < figures.low));
    this.setFigures({
      high: top || figures.high,
      low: bottom || figures.low,
      open: open || figures.open,
      close: close || figures.close,
      maxrisevalue: hasLimits ? highest || figures.maxrisevalue : 0,
      maxdownvalue: hasLimits ? lowest || figures.maxdownvalue : 0,
    });
    if (!isNews) return;
    this.asking?.dispose();
    this.asking = this.host.clock.after(QUERY_AFTER, () => this.queryQuote(true));
  }

  private setFigures(next: DayFigures): void {
    const names = Object.keys(unknown) as (keyof DayFigures)[];
    if (names.every((name) => next[name] === this.figures[name])) return;
    runInAction(() => {
      this.figures = next;
    });
  }

  /** An ordinary quote. The day's high and low only move apart. */
  updateStockByQuote(quote: CachedQuote): void {
    if (!this.follows(dayIn(quote.time))) return;
    const value = (field: string) => numberOf(quote[field]) || 0;
    const { figures } = this;
    const [high, low] = [value('highprice'), value('lowprice')];
    const isStopped = isSuspended(quote);
    // not every quote tells it
    if (quote.stop !== undefined && isStopped !== this.isStopped) runInAction(() => (this.isStopped = isStopped));
    const limit = (field: 'maxrisevalue' | 'maxdownvalue') =>
      this.hasNoLimit ? 0 : Math.max(0, value(field)) || figures[field];
    this.setFigures({
      high: Math.max(high, figures.high),
      low: Math.min(low || figures.low, figures.low || low),
      open: value('openprice') || figures.open,
      close: value('closeprice') || figures.close,
      ...{ maxrisevalue: limit('maxrisevalue'), maxdownvalue: limit('maxdownvalue') },
    });
  }

  /** Ordinary quotes are followed until they have told the day's figures, and while they are all there is. */
  trySubLv1(): void {
    const { stock, host } = this;
    if (!this.screen.isPlus || !stock || this.isPaused || this.level1) return;
    const take = (quote: CachedQuote) => {
      if (quote.isOld) return;
      this.updateStockByQuote(quote);
      const { high, low, maxrisevalue, maxdownvalue } = this.figures;
      if (this.isByLevel1) {
        this.quoted = quote;
        this.tryUpdate();
      } else if (this.hasBook && high && low && (this.hasNoLimit || (maxrisevalue && maxdownvalue))) {
        this.level1?.dispose();
        this.level1 = undefined;
      }
    };
    this.level1 = host.watchQuote(stock, take, (fault) => {
      if (!this.isByLevel1) return;
      this.quoted = undefined;
      this.setFault(fault);
    });
  }

  /** Ordinary quotes are all there is. Trouble of the source is told, not hidden behind five levels. */
  private get isByLevel1(): boolean {
    return !this.isDown && this.sourceType === 'ama' && (!this.hasBook || this.prefersLevel1('ama'));
  }

  /** While the exchange looks for its opening price ordinary quotes are followed anew. */
  followAuction(): void {
    if (this.host.isOpeningAuction(this.stock?.market ?? '')) this.trySubLv1();
  }

  queryQuote(isForced = false): void {
    const { stock, host, screen } = this;
    const { clock } = host;
    if (!screen.isPlus || !stock || (!isForced && clock.passed() - this.askedAt < QUERY_EVERY)) return;
    this.askedAt = clock.passed();
    this.asking?.dispose();
    this.asking = clock.after(1 + Math.floor(Math.random() * SPREAD), async () => {
      try {
        const quote = await host.queryQuote(stock);
        if (quote && this.stock === stock) this.updateStockByQuote(withTime(quote) as CachedQuote);
      } catch (error) {
        processLog.error('PBTradeUtil.queryQuote err', error);
      }
    });
  }
}

function dayOf(time: number): number {
  const date = new Date(time);
  return (date.getFullYear() * 100 + date.getMonth() + 1) * 100 + date.getDate();
}
