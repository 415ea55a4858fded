import {
  type Clock,
  Dict,
  type Disposable,
  DisposableStore,
  Form,
  fundMode,
  isBuyBackStkType,
  numberOf,
  numTypeConst,
  opTypeConst,
  PBDicts,
  PriceMode,
  PriceType,
  type Security,
  type StoreEvent,
  storeEvent,
  type TradeRow,
  textOf,
  throttle,
  toDisposable,
  toFixed,
} from '@ob/trade';
import { action, compareShallow, computed, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import type { CachedQuote } from '../../data/common/cached-quote';
import type {
  AlgoSelection,
  Availability,
  OrderInput,
  OrderRow,
  RulesCache,
  SelectedAccount,
} from '../../rules/common/order-form';
import { checkPriceCage, type PriceCage } from '../../rules/common/price-cage';
import type { OrderRulesRegistry } from '../../rules/common/registry';
import { keepsProtectionPrice } from '../../rules/common/stock-checks';
import type { BookTarget } from './book-clicks';
import type { AccountSelection, RowOutcome, SendOrder } from './contracts';
import type { ChosenSecurity, OrderBusiness, OrderValues } from './order-business';
import { dependsOnSide, floatedPrice, followedPrice, lastPrice, namedPrice } from './order-quote';

// The state behind an order form, the same for every business: what the user filled in, the quote of the security, what
// the order comes to for each ticked account, and the one way in which it is sent. What can be worked out is worked out
// when it is read.

export interface OrderHost {
  readonly clock: Clock;
  readonly cache: Omit<RulesCache, 'stock'> & {
    stock(market: string, stkcode: string): (Security & ChosenSecurity) | undefined;
    on(event: StoreEvent, listener: () => void): Disposable;
  };
  readonly rules: OrderRulesRegistry;
  readonly accounts: AccountSelection;
  readonly send: SendOrder;
  /** Follows a security's quote. A fault says why none comes; the next quote ends it. */
  watchQuote(
    stock: ChosenSecurity,
    onQuote: (quote: CachedQuote) => void,
    onFault: (fault: string) => void,
  ): Disposable;
  search(text: string, business: OrderBusiness): readonly ChosenSecurity[] | Promise<readonly ChosenSecurity[]>;
  /** What the user chose last in forms of this business. */
  readonly settings: { get(key: string): unknown; set(key: string, value: unknown, save: boolean): unknown };
  /** The user trades for these accounts himself, and may leave the price to the market's course. */
  /** Whether the orders may go to whom they would go next. The user has been told why not, or would rather change it. */
  vaildNextFlow?(projectids: readonly unknown[], bsflag: string, market: string): Promise<boolean>;
  mayUseAnyPrice?(projectids: readonly unknown[], bsflag: string, market: string): boolean;
}

export interface QuickOrder {
  /** Which price of the quote. */
  readonly betsValue: string;
  /** So many per cent on top of it. */
  readonly floatRateValue: number;
  readonly opType: string;
  readonly numType: string;
  readonly num: unknown;
}

/** How often pushed money and holdings are taken in, at most. */
const RECHECK_EVERY = 250;
/** So soon after an order the same one again is a key that bounced, or a hand that trembled. */
const SAME_PRESS = 600;

const { LIMIT_PRICE, MARKET_PRICE, FOLLOW_PRICE, ANY_PRICE } = PriceMode;

export class OrderModel implements Disposable, BookTarget {
  readonly form: Form<OrderValues>;
  funds: readonly SelectedAccount[];
  /** Why no quotes come. What is shown is old until this is empty. */
  quoteFault = '';
  /** The algorithm that the order is left to. */
  algorithm: AlgoSelection | undefined = undefined;
  /** The price box has the focus: what stands there may be half a number. */
  isPriceTyped = false;
  /** Grows with each price that the form filled in by itself. */
  filled = 0;
  /** Grows when money or holdings have changed. */
  private pushes = 0;
  private latest: CachedQuote | undefined = undefined;
  /** The security whose price neither clicks nor quotes may change. */
  private lockedFor = '';
  /** For which choice the price was filled in, or typed. */
  private pricedFor = '';
  private sent: { readonly values: object; readonly until: number } | undefined;
  private refusal: Disposable | undefined;
  private readonly owned = new DisposableStore();

  constructor(
    readonly business: OrderBusiness,
    private readonly host: OrderHost,
  ) {
    this.funds = host.accounts.accounts;
    makeObservable<this, 'pushes' | 'latest' | 'lockedFor' | 'priceChoice'>(this, {
      ...{ funds: observableRef, latest: observableRef, quoteFault: observableRef, algorithm: observableRef },
      ...{ lockedFor: observableRef, isPriceTyped: observableRef, filled: observableRef, pushes: observableRef },
      ...{ security: computed, value: computed, orderData: computed, preValidData: computed, priceCage: computed },
      ...{ priceChoice: computed, priceModes: computed, useAnyPrice: computed },
      ...{ takePrice: action, typePrice: action, choose: action, lockPrice: action, recheck: action },
      ...{ enterPrice: action },
    });
    this.form = new Form<OrderValues>({
      fields: business.fields(this) as never,
      observers: [{ of: ['fundMode', 'opType'], run: () => this.keepToSide() }],
      onSubmit: () => this.place(),
    });
    const isOffered = () => this.priceModes.some(({ value }) => value === this.form.values.priceMode);
    const toLimit = (isGood: boolean) => isGood || this.form.set({ priceMode: LIMIT_PRICE });
    this.owned.add(toDisposable(reaction(isOffered, toLimit, { fireImmediately: true })));
    this.owned.add(host.accounts.onChange(() => runInAction(() => (this.funds = host.accounts.accounts))));
    this.owned.add(
      toDisposable(
        reaction(
          () => this.priceChoice,
          () => this.fillPrice(),
        ),
      ),
    );
  }

  // What the order is

  get stock(): ChosenSecurity | undefined {
    return this.form.$('stock').value || undefined;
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
    return this.stock && this.host.cache.stock(this.stock.market, this.stock.stkcode);
  }

  get side() {
    const { sides } = this.business;
    return sides.find(({ value }) => value === this.form.$('opType').value) ?? sides[0]!;
  }

  get bsflag(): string {
    return this.business.flags(this).bsflag;
  }

  /** The order as rules read it. */
  get value(): OrderInput & { readonly [more: string]: unknown } {
    const { stock, price, ...values } = this.form.values;
    const { market = '', stkcode = '', name: stkName = '', stktype: stkType = '' } = stock || {};
    return {
      ...{ ...values, market, stkcode, stkName, stkType, price: price === '' ? '' : numberOf(price) },
      ...{ raiseLimitPrice: this.quote?.maxrisevalue, downLimitPrice: this.quote?.maxdownvalue },
      ...{ ...this.business.flags(this), funds: this.funds, paramStore: this.algorithm },
      isFixedPriceMode: this.business.isFixedPriceMode ?? false,
    };
  }

  /** What it comes to for each ticked account. */
  get orderData(): readonly OrderRow[] {
    void this.pushes;
    return this.stock ? this.rules.calcOrderData(this.value) : [];
  }

  /** What the ticked account can order at most. */
  get preValidData(): Availability {
    void this.pushes;
    return this.stock ? this.rules.calcNumMoneyAvail(this.value) : { placeholder: '', numAvail: -1 };
  }

  /** Where the exchange takes limit orders only near the best price: how far this one may go. */
  get priceCage(): PriceCage | undefined {
    const { priceMode, price, opType } = this.form.values;
    if (priceMode === MARKET_PRICE || this.isPriceTyped || !numberOf(price)) return undefined;
    const order = { price: numberOf(price), stock: this.security, opType, quote: this.quote };
    const cage = checkPriceCage(this.host.cache, order);
    return cage?.isShow ? cage : undefined;
  }

  get decimals(): number {
    return this.security?.precision ?? 2;
  }

  get projectids(): readonly unknown[] {
    return this.funds.map(({ asset }) => asset.projectid);
  }

  // What can be chosen

  get hasOwnPrices(): boolean {
    return this.host.cache.isRegistration() || this.business.type === 'instr_sti';
  }

  get useAnyPrice(): boolean {
    return this.host.mayUseAnyPrice?.(this.projectids, this.bsflag, this.stock?.market ?? '') ?? false;
  }

  get priceModes() {
    // repos have no market orders
    const isRepo = isBuyBackStkType(this.stock?.stktype ?? '');
    const modes = [
      LIMIT_PRICE,
      ...(isRepo ? [] : [MARKET_PRICE]),
      FOLLOW_PRICE,
      ...(this.useAnyPrice ? [ANY_PRICE] : []),
    ];
    return modes.map((value) => ({ value, label: Dict.price_mode[value] ?? value }));
  }

  get numTypes() {
    const { Buy, Sale } = Dict.numTypeOpt;
    const { opType } = this.form.values;
    const { NUM_TYPE, NETASSET_TYPE } = numTypeConst;
    const known: Readonly<Record<string, string>> =
      opType === opTypeConst.Transfer
        ? { [NUM_TYPE]: Buy[NUM_TYPE], [NETASSET_TYPE]: Buy[NETASSET_TYPE] }
        : opType === opTypeConst.Sale
          ? Sale
          : Buy;
    // the accounts share shares only
    const offered = Object.entries(known).filter(([value]) => !this.isShared || value === NUM_TYPE);
    return offered.map(([value, label]) => ({ value, label }));
  }

  offersSide(opType: string): boolean {
    return !this.isShared || opType !== opTypeConst.Transfer;
  }

  search = (text: string) => this.host.search(text, this.business);

  setting(key: string): string {
    const value = this.host.settings.get(key);
    return typeof value === 'string' ? value : '';
  }

  /** A choice that the next form begins with. */
  choose(name: string, value: string): void {
    this.form.$(name).edit(value);
    this.host.settings.set(name.replace('price', 'Price'), value, true);
  }

  /** Fills in the sale of all that can be sold of a holding. False where the security has another form. */
  takeHolding(holding: TradeRow): boolean {
    const stock = this.host.cache.stock(textOf(holding[PBDicts.FN_MARKET]), textOf(holding[PBDicts.FN_STKCODE]));
    if (!stock || !this.business.admits(stock)) return false;
    const num = textOf(holding[PBDicts.FN_T0STKAVL]);
    this.form.set({ stock, opType: opTypeConst.Sale, numType: numTypeConst.NUM_TYPE, num });
    return true;
  }

  // The price

  /** The market makes it, so that none is asked for. */
  get isUnpriced(): boolean {
    const { priceMode } = this.form.values;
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
  }

  /** What the user types is the price from the first key on, whatever was followed before. */
  typePrice(text: string): void {
    this.takePrice();
    this.form.$('price').edit(text);
  }

  /** The user is in the price box, or has left it. */
  enterPrice(isTyped: boolean): void {
    this.isPriceTyped = isTyped;
  }

  /** Another security begins without a lock: its price is another one. */
  get isPriceLocked(): boolean {
    return this.lockedFor !== '' && this.lockedFor === this.stockKey;
  }

  lockPrice(isLocked: boolean): void {
    this.lockedFor = isLocked ? this.stockKey : '';
  }

  private get keepsPrice(): boolean {
    const { cache } = this.host;
    const { market, stkcode } = this.stock ?? {};
    return keepsProtectionPrice({ cache, security: this.security, input: { market, stkcode } as OrderInput });
  }

  /** Another price belongs to another one of these. */
  private get priceChoice(): string {
    const { priceMode, priceType, opType } = this.form.values;
    const isOfSide = dependsOnSide(priceType) || priceMode === MARKET_PRICE;
    return [this.stockKey, priceMode, priceType, isOfSide && opType].join();
  }

  private fillPrice(): void {
    const { form, quote, priceChoice } = this;
    const { priceMode } = form.values;
    const isFollowing = priceMode === FOLLOW_PRICE || this.isUnpriced;
    if (this.isPriceLocked || (this.pricedFor === priceChoice && !isFollowing)) return;
    const price = quote ? this.quotedPrice(quote) : 0;
    runInAction(() => {
      form.$('price').value = price ? toFixed(price, this.decimals) : '';
      this.pricedFor = price ? priceChoice : '';
      if (price && !isFollowing) this.filled++;
    });
  }

  private quotedPrice(quote: CachedQuote): number {
    const { priceMode, priceType, opType } = this.form.values;
    const isBuy = opType !== opTypeConst.Sale;
    if (this.business.isFixedPriceMode || priceMode === ANY_PRICE) return lastPrice(quote);
    // at the market's price it is the worst one that the order takes
    const worst = isBuy ? quote.maxrisevalue : quote.maxdownvalue;
    if (priceMode === MARKET_PRICE) return (this.keepsPrice && numberOf(worst)) || lastPrice(quote);
    return followedPrice(quote, priceType, isBuy) || lastPrice(quote);
  }

  // Sending

  /** Fills the form from the quote and sends it, or says why it doesn't. */
  async quickOrder({ betsValue, floatRateValue, opType, numType, num }: QuickOrder): Promise<boolean> {
    const { form, quote } = this;
    if (form.isSubmitting || form.$('priceMode').value === ANY_PRICE) return false;
    const price = quote && this.stock ? namedPrice(quote, betsValue) : 0;
    const refusal =
      (!this.stock && '请选择证券代码') ||
      (this.quoteFault && '行情中断，快捷下单未执行') ||
      (this.isPriceLocked && '价格已锁定，快捷下单未执行') ||
      (!price && '所选档位没有价格，快捷下单未执行');
    if (refusal) {
      form.invalidate(refusal);
      return false;
    }
    runInAction(() => {
      form.set({ opType, numType, num: String(num || '') });
      this.takePrice(floatedPrice(quote!, price, floatRateValue, this.decimals));
    });
    return form.submit();
  }

  takeSide(opType: string): void {
    if (this.offersSide(opType)) this.form.set({ opType });
  }

  /** A click on a price that also sends: not on one that may be old. */
  sendClicked(): void {
    if (this.quoteFault) this.form.invalidate('行情中断，点击价格未下单');
    else void this.form.submit();
  }

  /** The form is in order: asks the rules, and hands over what it comes to. */
  private async place(): Promise<void> {
    const { form, host, value, business } = this;
    const { values } = form;
    if (this.sent && host.clock.now() < this.sent.until && compareShallow(values, this.sent.values)) {
      return form.invalidate('与刚下达的委托相同，重复按键未再次下单');
    }
    if (!this.funds.length) return form.invalidate('请勾选下单账户');
    const { result, shouldDoOrder, errField, errMsg } = this.rules.validate(value);
    if (!result && !shouldDoOrder) return this.refuse(errMsg, fields[errField] ?? errField);
    const datas = this.orderData;
    if (!datas.some(({ qty }) => qty > 0)) return this.refuse(datas[0]?.remark || '没有可下达的数量', 'num');
    const market = this.stock?.market ?? '';
    if (host.vaildNextFlow && !(await host.vaildNextFlow(this.projectids, this.bsflag, market))) return;
    let isSent = true;
    try {
      const outcomes = await host.send({ datas }, { businessType: business.type, tips: errMsg });
      isSent = outcomes.some(({ state }) => state !== 'kept');
      const fault = faultOf(outcomes);
      if (fault) form.invalidate(fault);
      else if (isSent) form.focus('stock');
    } finally {
      if (isSent) this.sent = { values, until: host.clock.now() + SAME_PRESS };
    }
  }

  /** What rules say of a field is true of the whole form as it is, and of no other. */
  private refuse(reason: string, name: string): void {
    const { form } = this;
    form.invalidate(reason, name);
    this.refusal?.dispose();
    this.refusal = toDisposable(
      reaction(
        () => form.values,
        () => {
          this.refusal?.dispose();
          if (form.has(name)) form.$(name).invalidate(undefined);
          else form.invalidate('');
        },
      ),
    );
  }

  // Following what changes

  /** For as long as the form is seen. */
  watch(): Disposable {
    const { cache, clock } = this.host;
    const watching = new DisposableStore();
    const recheck = throttle(() => this.recheck(), clock, RECHECK_EVERY);
    for (const event of [storeEvent.StkholdChange, storeEvent.FundProjectCombChange, storeEvent.AssetChange]) {
      watching.add(cache.on(event, recheck));
    }
    let quotes: Disposable | undefined;
    const follow = () => {
      quotes?.dispose();
      runInAction(() => Object.assign(this, { latest: undefined, quoteFault: '' }));
      quotes = this.stock && this.host.watchQuote(this.stock, this.takeQuote, this.loseQuotes);
    };
    const stop = reaction(() => this.stockKey, follow, { fireImmediately: true });
    watching.add(
      toDisposable(() => {
        stop();
        quotes?.dispose();
      }),
    );
    this.recheck();
    return watching;
  }

  private readonly takeQuote = (quote: CachedQuote): void => {
    if (`${quote['market']}:${quote['stkcode']}` !== this.stockKey) return;
    runInAction(() => Object.assign(this, { latest: quote, quoteFault: '' }));
    this.fillPrice();
  };

  private readonly loseQuotes = (fault: string): void => {
    runInAction(() => (this.quoteFault = fault));
  };

  /** What was chosen before may not go with the side or with shared quantities. */
  private keepToSide(): void {
    const { form } = this;
    const { opType, numType } = form.values;
    if (!this.offersSide(opType)) form.set({ opType: this.business.sides[0]!.value });
    if (!this.numTypes.some(({ value }) => value === numType)) form.set({ numType: numTypeConst.NUM_TYPE, num: '' });
  }

  private get isShared(): boolean {
    return this.form.$('fundMode').value === fundMode.apportion;
  }

  private get rules() {
    return this.business.rules(this.host.rules);
  }

  /** Money, holdings or accounts are other ones now. */
  recheck(): void {
    this.pushes++;
  }

  dispose(): void {
    this.refusal?.dispose();
    this.owned.dispose();
  }
}

/** Rules name some fields as the firm does. */
const fields: Readonly<Record<string, string>> = { stkcode: 'stock' };

function faultOf(outcomes: readonly RowOutcome[]): string {
  const of = (wanted: RowOutcome['state']) => outcomes.filter(({ state }) => state === wanted);
  const [refused, unknown] = [of('refused'), of('unknown')];
  return [
    refused.length && `${refused.length}笔未下达：${refused[0]!.reason}`,
    unknown.length && `${unknown.length}笔结果未知，请先核对指令，不要重复下单`,
  ]
    .filter(Boolean)
    .join('；');
}
