import type { CachedQuote, CameSince, TradeRow } from '@ob/trade';
import {
  type Clock,
  Dict,
  type Disposable,
  DisposableStore,
  dependsOnSide,
  Form,
  followedPrice,
  formatDate,
  lastPrice,
  numberOf,
  PriceMode,
  PriceType,
  READING,
  type Security,
  type StoreEvent,
  storeEvent,
  throttle,
  toDisposable,
  toFixed,
  untilKnown,
  withinLimits,
} from '@ob/trade';
import { action, compareShallow, computed, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import type { AlgoSelection, OrderInput, OrderRow, RulesCache } from '../../rules/common/order-form';
import { checkPriceCage, type PriceCage } from '../../rules/common/price-cage';
import type { OrderRulesRegistry } from '../../rules/common/registry';
import { keepsProtectionPrice } from '../../rules/common/stock-checks';
import type { AccountSelection, RowOutcome, SendOrder } from './contracts';
import type { ChosenSecurity, OrderBusiness, OrderField, OrderSide, OrderValues } from './order-business';

// The price of an order form: it belongs to whoever set it last, the user, a click, or the quote that it follows.

const dayOf = (quote: CachedQuote | undefined) => String(numberOf(quote?.time) || '').slice(0, 8);

/** What a price needs. */
export interface PriceHost {
  readonly clock: Clock;
  readonly cache: Omit<RulesCache, 'stock'> & {
    stock(market: string, stkcode: string): (Security & ChosenSecurity) | undefined;
    on(event: StoreEvent, listener: () => void): Disposable;
  };
  /** Follows a security's quote. A fault says why none comes; the next quote ends it. */
  watchQuote(
    stock: ChosenSecurity,
    onQuote: (quote: CachedQuote) => void,
    onFault: (fault: string) => void,
  ): Disposable;
}

/** What every form stands on. What one business needs besides stands in its description. */
export interface OrderHost extends PriceHost {
  readonly rules: OrderRulesRegistry;
  readonly accounts: AccountSelection;
  readonly send: SendOrder;
  search(text: string, business: OrderBusiness): readonly ChosenSecurity[] | Promise<readonly ChosenSecurity[]>;
  /** Whom the orders are left to. */
  readonly algorithm?: AlgoSelection | undefined;
  /** What the user chose last in forms of this business. */
  readonly settings: { get(key: string): unknown; set(key: string, value: unknown, save: boolean): unknown };
  /**
   * Why the rows' accounts can't leave them to the chosen algorithm: '' where the user knows already, nothing where they
   * can. Without: the firm says so.
   */
  algorithmRefusal?(rows: readonly OrderRow[], algorithm: AlgoSelection | undefined): Promise<string | undefined>;
  /** For the statistics of use: the button was pressed on this side, and there was something to say or to send. */
  pressed?(opType: string): void;
  /**
   * Whether the orders may go to whom they would go next. The user has been told why not, or would rather change it. `rows`: where
   * not all of them buy, or sell.
   */
  vaildNextFlow?(
    projectids: readonly unknown[],
    bsflag: string,
    market: string,
    rows?: readonly TradeRow[],
  ): Promise<boolean>;
  /** Of rows that are reckoned now, those that others will have ordered before they go out. */
  placedSince?(): CameSince<TradeRow>;
  /** The user trades for these accounts himself, and may leave the price to the market's course. */
  mayUseAnyPrice?(projectids: readonly unknown[], bsflag: string, market: string): boolean;
}

const { LIMIT_PRICE, MARKET_PRICE, FOLLOW_PRICE, ANY_PRICE } = PriceMode;
/** How often pushed money and holdings are taken in, at most. */
const RECHECK_EVERY = 250;
/** An answer mostly comes within a blink. */
const LONG = 1500;

/** What of a business its price hangs on. */
export interface PricedBusiness {
  readonly sides: readonly OrderSide[];
  readonly isFixedPriceMode?: boolean;
  /** What is typed as its price is no price of its security, such as a rate: no quote fills it in. */
  readonly isRate?: boolean;
  /** What is typed beyond the day's limits comes back to them when the user is done. */
  readonly keepsToLimits?: boolean;
  fields(order: AnyPricedOrder): readonly OrderField[];
  priceOf?(order: AnyPricedOrder): number;
  /** The price of a chosen security, where none of its quotes has a part in it. */
  ownPrice?(order: AnyPricedOrder): string;
  /** What changes its amounts besides money and holdings. */
  readonly events?: readonly StoreEvent[];
  /** Runs for as long as the form is seen. */
  watch?(order: AnyPricedOrder): Disposable;
  /** Finds what it orders, where that isn't listed among shares. */
  security?(cache: RulesCache, market: string, stkcode: string): (Security & ChosenSecurity) | undefined;
}
export type AnyPricedOrder = PricedOrder<PricedBusiness, PriceHost>;

export abstract class PricedOrder<B extends PricedBusiness = OrderBusiness, H extends PriceHost = OrderHost>
  implements Disposable
{
  readonly form: Form<OrderValues>;
  /** Why no quotes come. What is shown is old until this is empty. */
  quoteFault = '';
  /** The price box has the focus: what stands there may be half a number. */
  isPriceTyped = false;
  /** Grows with each price that the form filled in by itself. */
  filled = 0;
  /** Grows when money or holdings have changed. */
  protected pushes = 0;
  private latest: CachedQuote | undefined = undefined;
  /** The security whose price neither clicks nor quotes may change. */
  private lockedFor = '';
  /** For which choice the price was filled in, or typed. */
  private pricedFor = '';
  /** What a quote has filled in, and of which day that was. */
  private filledIn = { price: '', day: '' };
  /** When a typed price came back to the day's limits. */
  private keptAt = Number.NEGATIVE_INFINITY;
  protected readonly owned = new DisposableStore();
  private refusal: Disposable | undefined;
  private doubts: Disposable | undefined;
  private awaiting: Disposable | undefined;

  constructor(
    readonly business: B,
    readonly host: H,
  ) {
    makeObservable<this, 'pushes' | 'latest' | 'lockedFor' | 'priceChoice'>(this, {
      ...{ latest: observableRef, quoteFault: observableRef, lockedFor: observableRef, pushes: observableRef },
      ...{ isPriceTyped: observableRef, filled: observableRef },
      ...{ security: computed, priceCage: computed, priceChoice: computed },
      ...{ takePrice: action, typePrice: action, lockPrice: action, enterPrice: action, recheck: action },
    });
    this.form = new Form<OrderValues>({
      fields: business.fields(this as unknown as AnyPricedOrder) as never,
      onSubmit: () => this.place().finally(() => this.awaiting?.dispose()),
      meant: () => this.refused,
    });
    const fill = reaction(
      () => this.priceChoice,
      () => this.fillPrice(),
    );
    this.owned.add(toDisposable(fill));
  }

  /** The form is in order: sends it. */
  protected abstract place(): Promise<void>;

  /** What the user has to know of what was sent, or nothing. */
  protected abstract faultOf(outcomes: readonly RowOutcome[]): string;

  get stock(): ChosenSecurity | undefined {
    return this.form.$('stock').value || undefined;
  }

  get side(): OrderSide {
    const { sides } = this.business;
    return sides.find(({ value }) => value === this.form.$('opType').value) ?? sides[0]!;
  }

  /** The market and code of its security, or nothing. */
  get stockKey(): string {
    return this.stock ? `${this.stock.market}:${this.stock.stkcode}` : '';
  }

  /** The latest quote of this security. */
  get quote(): CachedQuote | undefined {
    const { latest } = this;
    return latest && `${latest['market']}:${latest['stkcode']}` === this.stockKey ? latest : undefined;
  }

  get security(): Security | undefined {
    void this.pushes;
    return this.stock && this.securityOf(this.stock.market, this.stock.stkcode);
  }

  protected securityOf(market: string, stkcode: string): (Security & ChosenSecurity) | undefined {
    const { business, host } = this;
    return business.security
      ? business.security(host.cache as RulesCache, market, stkcode)
      : host.cache.stock(market, stkcode);
  }

  get decimals(): number {
    return this.security?.precision ?? 2;
  }

  /** Where the exchange takes limit orders only near the best price: how far this one may go. */
  get priceCage(): PriceCage | undefined {
    const { priceMode, price, opType } = this.form.values;
    if (priceMode === MARKET_PRICE || this.isPriceTyped || !numberOf(price)) return undefined;
    const order = {
      price: numberOf(price),
      stock: this.security,
      opType,
      quote: this.quoteFault ? undefined : this.quote,
    };
    const cage = checkPriceCage(this.host.cache, order);
    return cage?.isShow ? cage : undefined;
  }

  /** How its orders are priced. */
  get priceMode(): string {
    return this.form.values.priceMode;
  }

  /** The market makes it, so that none is asked for. */
  get isUnpriced(): boolean {
    const { priceMode } = this;
    return priceMode === ANY_PRICE || (priceMode === MARKET_PRICE && !this.keepsPrice);
  }

  /** A price from a quote, a book or a key. Its order is a limit order, unless its kind keeps such a price at the market's. */
  takePrice(price?: unknown): void {
    const { form } = this;
    if (form.$('priceMode').value !== MARKET_PRICE || !this.keepsPrice)
      form.set({ priceMode: LIMIT_PRICE, priceType: PriceType.LAST_PRICE });
    const value = numberOf(price);
    if (price !== undefined && Number.isFinite(value) && value > 0) {
      form.$('price').edit(toFixed(value, this.decimals));
      this.filled++;
    }
    this.pricedFor = this.priceChoice;
    this.filledIn = { price: '', day: '' };
    // what was typed before doesn't matter any more
    this.keptAt = Number.NEGATIVE_INFINITY;
  }

  /** What the user types is the price from the first key on, whatever was followed before. */
  typePrice(text: string): void {
    this.takePrice();
    this.form.$('price').edit(text);
  }

  /** The user is in the price box, or has left it. */
  enterPrice(isTyped: boolean): void {
    this.isPriceTyped = isTyped;
    const { quote, form, business } = this;
    const price = numberOf(form.values.price);
    // a quote that has stopped may be of another day, which had other limits
    if (isTyped || !business.keepsToLimits || !quote || this.quoteFault) return;
    if (form.values.priceMode !== LIMIT_PRICE || !(price > 0)) return;
    const kept = withinLimits(quote, price);
    if (kept === price) return;
    this.takePrice(kept);
    this.keptAt = this.host.clock.passed();
  }

  /** What was typed has just become another price: a click on the button led out of the field, and was meant for the one before. */
  protected get isPriceUnread(): boolean {
    return this.host.clock.passed() - this.keptAt < READING;
  }

  /** What an order on this side would go out at: another side may follow another price. */
  priceOn(side: OrderSide): string {
    const { form, quote, priceMode } = this;
    const { priceType, price } = form.values;
    if (this.isUnpriced) return Dict.price_mode[priceMode] ?? '';
    // what was typed or clicked follows nothing
    const isOwn = side.value === this.side.value || this.isPriceLocked || !dependsOnSide(priceType) || !quote;
    const followed = isOwn ? 0 : this.quotedPrice(quote, side);
    return followed ? toFixed(followed, this.decimals) : price;
  }

  /** Another security begins without a lock: its price is another one. */
  get isPriceLocked(): boolean {
    return this.lockedFor !== '' && this.lockedFor === this.stockKey;
  }

  lockPrice(isLocked: boolean): void {
    this.lockedFor = isLocked ? this.stockKey : '';
  }

  /** The price moves with the quotes. */
  protected get isFollowing(): boolean {
    return this.priceMode === FOLLOW_PRICE || this.isUnpriced;
  }

  private get keepsPrice(): boolean {
    const { cache } = this.host;
    const { market, stkcode } = this.stock ?? {};
    return keepsProtectionPrice({ cache, security: this.security, input: { market, stkcode } as OrderInput });
  }

  /** Another price belongs to another one of these. */
  private get priceChoice(): string {
    const { priceMode } = this;
    const { priceType, opType } = this.form.values;
    const isOfSide = dependsOnSide(priceType) || priceMode === MARKET_PRICE;
    return [this.stockKey, priceMode, priceType, isOfSide && opType].join();
  }

  /** Takes it from the quote again, whoever has set the one that is there. */
  refillPrice(): void {
    this.pricedFor = '';
    this.fillPrice();
  }

  private fillPrice(): void {
    const { form, quote, priceChoice } = this;
    const { isFollowing } = this;
    // who comes back to a security finds the price of another one there: no lock keeps that, nor one that isn't asked for
    if (this.lockedFor && (!this.isPriceLocked || this.isUnpriced)) this.lockPrice(false);
    const isFilled = this.pricedFor === priceChoice && !isFollowing && !this.isOfYesterday;
    if (this.business.isRate || this.isPriceLocked || isFilled) return;
    const own = this.business.ownPrice?.(this as unknown as AnyPricedOrder);
    if (own !== undefined) {
      return runInAction(() => {
        form.$('price').value = own;
        this.pricedFor = priceChoice;
      });
    }
    const price = this.business.priceOf?.(this as unknown as AnyPricedOrder) || (quote ? this.quotedPrice(quote) : 0);
    runInAction(() => {
      form.$('price').value = price ? toFixed(price, this.decimals) : '';
      this.pricedFor = price ? priceChoice : '';
      this.filledIn = { price: form.values.price, day: dayOf(quote) };
      if (price && !isFollowing) this.filled++;
    });
  }

  /** The price is as the form has filled it in by a quote of another day: its limits, and what was paid then, say nothing now. */
  private get isOfYesterday(): boolean {
    const { price, day } = this.filledIn;
    const today = dayOf(this.quote);
    return day !== '' && today > day && !this.isPriceTyped && this.form.values.price === price;
  }

  /** What the quote says to what was chosen; 0 for nothing. */
  protected quotedPrice(quote: CachedQuote, side = this.side): number {
    const { priceMode } = this;
    const { priceType } = this.form.values;
    const isBuy = side.theme !== 'sell';
    if (this.business.isFixedPriceMode || priceMode === ANY_PRICE) return lastPrice(quote);
    // at the market's price it is the worst one that the order takes
    const worst = isBuy ? quote.maxrisevalue : quote.maxdownvalue;
    if (priceMode === MARKET_PRICE) return (this.keepsPrice && numberOf(worst)) || lastPrice(quote);
    return followedPrice(quote, priceType, isBuy);
  }

  /** What rules say of a field is true of the whole form as it is, and of no other. */
  protected refuse(reason: string, name: string): void {
    const { form } = this;
    form.invalidate(reason, name);
    this.refusal?.dispose();
    const forget = () => {
      this.refusal?.dispose();
      if (form.has(name)) form.$(name).invalidate(undefined);
      else form.invalidate('');
    };
    this.refusal = toDisposable(reaction(() => this.refused, forget, { equals: compareShallow }));
  }

  /** What is wrong with the last order: a key that bounces mustn't hide it behind the word that it was placed. */
  protected told = '';

  /** What is unknown may become known: the message says what holds now, for as long as it stands. */
  protected tellFaults(outcomes: readonly RowOutcome[]): void {
    const { form, host } = this;
    let told = this.faultOf(outcomes);
    this.told = told;
    form.invalidate(told);
    this.doubts?.dispose();
    this.doubts = untilKnown(host.clock, outcomes, (known) => {
      const now = this.faultOf(known);
      if (form.retell(told, now)) this.told = told = now;
    });
  }

  /** It has left, and nobody but the firm knows what becomes of it: who waits long for that is told since when. */
  protected awaitAnswer(): void {
    const { form, host } = this;
    const since = formatDate('hh:mm:ss', new Date(host.clock.now()));
    this.awaiting?.dispose();
    this.awaiting = host.clock.after(LONG, () => form.report(`${since}已发出，正在等待应答，请勿重复下单`));
  }

  /** All that a refusal is said of. */
  protected get refused(): object {
    return this.chosen;
  }

  /** What the user made of the form: not the price, where that moves by itself. */
  protected get chosen(): OrderValues {
    const { values } = this.form;
    return this.isFollowing ? { ...values, price: '' } : values;
  }

  /** For as long as the form is seen. */
  watch(): Disposable {
    const { cache, clock } = this.host;
    const watching = new DisposableStore();
    const recheck = throttle(() => this.recheck(), clock, RECHECK_EVERY);
    const { StkholdChange, FundProjectCombChange, AssetChange } = storeEvent;
    for (const event of [StkholdChange, FundProjectCombChange, AssetChange, ...(this.business.events ?? [])]) {
      watching.add(cache.on(event, recheck));
    }
    if (!this.business.isRate) watching.add(this.watchQuotes());
    if (this.business.watch) watching.add(this.business.watch(this as unknown as AnyPricedOrder));
    this.recheck();
    return watching;
  }

  /** Follows the quotes of whatever security is chosen. */
  protected watchQuotes(): Disposable {
    let quotes: Disposable | undefined;
    const follow = () => {
      quotes?.dispose();
      runInAction(() => Object.assign(this, { latest: undefined, quoteFault: '' }));
      quotes = this.stock && this.host.watchQuote(this.stock, this.takeQuote, this.loseQuotes);
    };
    const stop = reaction(() => this.stockKey, follow, { fireImmediately: true });
    return toDisposable(() => {
      stop();
      quotes?.dispose();
      // nobody hears when it gets old
      runInAction(() => (this.latest = undefined));
    });
  }

  private readonly takeQuote = (quote: CachedQuote): void => {
    if (`${quote['market']}:${quote['stkcode']}` !== this.stockKey) return;
    runInAction(() => Object.assign(this, { latest: quote, quoteFault: '' }));
    this.fillPrice();
  };

  private readonly loseQuotes = (fault: string): void => {
    runInAction(() => (this.quoteFault = fault));
  };

  /** What is made of money, holdings or accounts reads it, and is made anew when they change. */
  get rechecks(): number {
    return this.pushes;
  }

  /** Money, holdings or accounts are other ones now. */
  recheck(): void {
    this.pushes++;
  }

  dispose(): void {
    this.refusal?.dispose();
    this.doubts?.dispose();
    this.awaiting?.dispose();
    this.owned.dispose();
  }
}
