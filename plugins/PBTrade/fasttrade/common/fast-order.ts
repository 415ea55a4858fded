import type { CachedQuote } from '@ob/trade';
import {
  add,
  bsFlagConst,
  calcBuyAvl,
  type Disposable,
  DisposableStore,
  dirtyPrice,
  followedPrice,
  isBondStkType,
  moneyForBuying,
  numberOf,
  opTypeConst,
  READING,
  type RowOutcome,
  SAME_PRESS,
  sub,
  textOf,
  toDisposable,
  toFixed,
  withinLimits,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import type { CreditDesk } from '../../order-entry/common/contract-orders';
import type { OrderSide, OrderValues } from '../../order-entry/common/order-business';
import { OrderModel, SAME } from '../../order-entry/common/order-model';
import type { OrderHost } from '../../order-entry/common/order-price';
import type { MaxOrder } from '../../rules/common/counter-queries';
import { orderedFor } from '../../rules/common/credit-sides';
import type { OrderRow } from '../../rules/common/order-form';
import type { OrderRulesBase } from '../../rules/common/order-rules-base';
import { businessOf, FINANCED_AND_OWN, financedPart, isReturn, offersKind, type Side } from './fast-business';
import type { FastSettings } from './fast-settings';
import { SAVED } from './settings-fields';

// One side of a fast trading screen: an order form of one account whose price and quantity fill themselves in from the
// trader's settings, so that a key and Enter are an order.

export interface FastHost extends OrderHost {
  readonly fast: FastSettings;
  readonly isForDayTraders: boolean;
  readonly credit?: CreditDesk;
  /** Whose rules an order follows, by its security and account. */
  rulesOf(order: OrderModel): OrderRulesBase;
  /** How much the account's counter lets it order. Nothing when a later question has overtaken this one. */
  countMost(order: MaxOrder): Promise<{ amount: number; fault: string } | undefined>;
  /** The account's money at its counter, where that is what counts. */
  counterMoney(): number | undefined;
  /** The firm finds out how much can be ordered. What rests on this side is cancelled before, if that is wished. */
  orderAllIn(order: FastOrder, cancelsFirst: boolean, left?: () => void): Promise<RowOutcome>;
  /** The user has changed something of the order. */
  touched(): void;
}

const { MarginBuy, Buy } = opTypeConst;
const { RZMR, ZQMR, ZHG } = bsFlagConst;

/** A price from a quote is looked at again when it has stood so long. */
const OLD = 60_000;

/** What a counter says, by the kind of order. */
type Counted = Readonly<Record<string, number>>;

export class FastOrder extends OrderModel {
  /** The quantity box has the focus. */
  isNumEntered = false;
  /** What the counter of a credit account says; nothing until it has. */
  private counted: Counted | undefined = undefined;
  /** The account, security and kinds of order that this is about. */
  private countedFor = '';
  /** Why it says nothing. */
  countFault = '';
  /** The security whose price, and the one whose quantity, the user has typed. */
  private pricedBy = '';
  private numberedBy = '';
  /** An order has gone out with the quantity that was typed. */
  private isNumOrdered = false;
  /** The quantity that went out last. */
  private orderedNum = 0;
  private asked = 0;
  /** The counter has yet to answer; and something has changed since it was asked. */
  private counting = { isAsked: false, isDue: false };
  /** When the price was last filled in, or clicked: never since the quotes stopped. */
  private pricedAt = Number.NEGATIVE_INFINITY;
  /** Of the times that `filled` has grown, those in which the price stayed as it was. */
  private marked = 0;
  /** The user has made his price by steps from an older one, and wasn't asked about that yet. */
  private isOfOldPrice = false;
  /** Why an order was held back because its price was old, and when. */
  private held = { reason: '', at: Number.NEGATIVE_INFINITY };
  /** The firm is to order as much as it can, */
  private wantsAll = false;
  /** The security whose price the trader has set, while no order went out at it. */
  private repricedBy = '';
  /** and to cancel what rests on this side before. */
  cancelsFirst = false;

  constructor(
    readonly at: Side,
    private readonly fastHost: FastHost,
  ) {
    super(businessOf(at, fastHost.isForDayTraders, fastHost.fast, fastHost.credit), fastHost);
    makeObservable<this, 'counted' | 'numberedBy' | 'pricedBy' | 'wantsAll'>(this, {
      ...{ counted: observableRef, countFault: observableRef, numberedBy: observableRef, pricedBy: observableRef },
      ...{ most: computed, typeNum: action, fillNum: action, renew: action, stepPrice: action, focusPrice: action },
      ...{ takeKind: action, setAllIn: action, wantsAll: observableRef, cancelsFirst: observableRef },
    });
    this.takeKind(fastHost.fast.values[`bsflag${at}`] ?? '');
    // who comes back to a security begins anew there, whatever he typed the last time
    const leave = reaction(
      () => this.stockKey,
      action(() => {
        this.pricedBy = this.numberedBy = this.repricedBy = '';
        this.form.set({ num: '' });
        this.fillNum();
      }),
    );
    this.owned.add(toDisposable(leave));
  }

  get rulesOfOrder(): OrderRulesBase {
    return this.fastHost.rulesOf(this);
  }

  get account() {
    return this.funds[0]?.asset;
  }

  get fast(): FastSettings {
    return this.fastHost.fast;
  }

  // Which kind of order

  /** What the account can do on this side. */
  get offeredSides(): readonly OrderSide[] {
    return this.business.sides.filter(({ value }) => this.offersSide(value));
  }

  override offersSide(opType: string): boolean {
    return offersKind(opType, this.funds[0]?.asset);
  }

  takeKind(opType: string): void {
    if (this.business.sides.some(({ value }) => value === opType)) this.form.set({ opType });
  }

  get isInTwo(): boolean {
    return this.form.values.opType === FINANCED_AND_OWN;
  }

  /** A purchase that is two orders has no quantity that the firm could find out. */
  get canBeAllIn(): boolean {
    return this.fast.isOn('backstageAllInOrder') && !this.isInTwo;
  }

  get isAllIn(): boolean {
    return this.canBeAllIn && this.wantsAll;
  }

  /** Who wants his old orders cancelled first leaves the quantity to the firm. */
  setAllIn(wantsAll: boolean, cancelsFirst: boolean): void {
    this.wantsAll = wantsAll || cancelsFirst;
    this.cancelsFirst = cancelsFirst;
    this.fastHost.touched();
  }

  // The price

  override get decimals(): number {
    return Math.min(this.fast.number('price_digits'), super.decimals);
  }

  /** The user's own price is his whatever becomes of the quotes. */
  get isPricedByUser(): boolean {
    return this.pricedBy !== '' && this.pricedBy === this.stockKey;
  }

  /** By a key or a click, for an order that is still to come. */
  get isRepriced(): boolean {
    return this.repricedBy !== '' && this.repricedBy === this.stockKey;
  }

  /** It came from a quote a while ago, and the market has gone on. */
  private get isPriceOld(): boolean {
    const { quote, isPricedByUser, form, host } = this;
    if (isPricedByUser) return this.isOfOldPrice;
    if (!quote || host.clock.passed() - this.pricedAt < OLD) return false;
    return toFixed(this.quotedPrice(quote), this.decimals) !== form.values.price;
  }

  protected override quotedPrice(quote: CachedQuote): number {
    const isBuy = this.at === 'Buy';
    const name = `${isBuy ? 'buy' : 'sell'}_price_level`;
    const price = followedPrice(quote, this.fast.values[name] ?? '', isBuy);
    return price && withinLimits(quote, add(price, this.fast.number(`${name}_offset`)));
  }

  override takePrice(price?: unknown): void {
    super.takePrice(price);
    this.repricedBy = this.stockKey;
    this.held = { reason: '', at: Number.NEGATIVE_INFINITY };
    if (price === undefined) return;
    // it gets old as any other one from a quote, whatever was typed before
    this.pricedBy = '';
    // a click on another price is another order, as a typed one is
    this.fastHost.touched();
  }

  override typePrice(text: string): void {
    super.typePrice(text);
    this.pricedBy = this.stockKey;
    this.isOfOldPrice = false;
    this.fastHost.touched();
  }

  /** Day traders find the latest price in the box that they come to. */
  override enterPrice(isTyped: boolean): void {
    const isOwn = this.isPricedByUser || this.isRepriced;
    const isAnew = isTyped && !this.isPriceTyped && this.fastHost.isForDayTraders && !isOwn;
    if (isAnew && this.fast.isOn('auto_flush_price')) this.refillPrice();
    super.enterPrice(isTyped);
  }

  /** By one of the keys for more and less. */
  stepPrice(direction: 1 | -1): void {
    const price = numberOf(this.form.values.price) || 0;
    // a step away from no price is none: 0.01 would sell at whatever somebody gives
    if (!price) return;
    const step = this.fast.number('price_increment');
    const next = direction > 0 ? add(price, step) : sub(price, step);
    // a step away from an old price is as old
    const isOld = this.isPriceOld || (this.quoteFault !== '' && !this.isPricedByUser);
    if (next > 0) this.typePrice(toFixed(next, this.decimals));
    this.isOfOldPrice = isOld;
  }

  override refillPrice(): void {
    this.pricedBy = '';
    this.repricedBy = '';
    super.refillPrice();
  }

  /** With its last figures marked. */
  focusPrice(): void {
    this.form.focus('price');
    this.markPrice();
  }

  /** That makes it no newer. */
  private markPrice(): void {
    this.marked++;
    this.filled++;
  }

  // The quantity

  /** As much as the account can order at this price. */
  get most(): number {
    const { account, stock, form, counted } = this;
    const price = numberOf(form.values.price);
    if (!account || !stock || !(price > 0)) return 0;
    const { numAvail } = this.preValidData;
    if (account.isCreditAsset()) {
      const most = counted ? add(0, ...Object.values(counted)) : 0;
      // counters tell what can be paid for, not what is owed
      if (!isReturn(this) || numAvail < 0) return most;
      return Math.min(most, orderedFor(numAvail, this.security, this.at === 'Buy'));
    }
    const most = Math.max(0, numAvail);
    const money = this.at === 'Buy' ? this.fastHost.counterMoney() : undefined;
    return money === undefined ? most : Math.min(most, this.boughtFor(money));
  }

  /** The counter has yet to say. */
  get isCounting(): boolean {
    return Boolean(this.account?.isCreditAsset() && this.stock && this.counted === undefined);
  }

  /** All that the account can, for who has no other wish: but nobody orders that before he has seen the settings. */
  get isUnset(): boolean {
    return !this.fast.isOn(SAVED);
  }

  /** What the form begins with. */
  get usual(): number {
    const { most, fast, at } = this;
    // nobody means to borrow by a key for buying alone
    if (this.bsflag === ZHG) return 0;
    const money = at === 'Buy' ? fast.number('balance_default') : 0;
    const own = fast.number(at === 'Buy' ? 'buy_amount_default' : 'sell_amount_default');
    return Math.min(most, money ? this.boughtFor(money) : own || (this.isUnset ? 0 : this.affordable));
  }

  /** With what the trader keeps back for fees. Counters of credit accounts reckon with their own. */
  private get affordable(): number {
    const { account, at, most } = this;
    return at === 'Buy' && account && !account.isCreditAsset() ? this.boughtFor(moneyForBuying(account)) : most;
  }

  /** At the form's price. */
  boughtFor(money: number): number {
    const { stock, security, form, fast } = this;
    const { market = '', stkcode = '', stktype = '' } = stock ?? {};
    const price = numberOf(form.values.price) || 0;
    const cost = isBondStkType(stktype, stkcode) ? dirtyPrice(this.host.cache, market, stkcode, price) : price;
    const { buyunit: unit, minbuyqty: minimum } = security ?? {};
    return calcBuyAvl(money, cost, { unit, minimum, fee: fast.number('deposit_rate') / 10_000 });
  }

  typeNum(text: string): void {
    this.form.$('num').edit(text);
    this.isNumOrdered = false;
    this.numberedBy = this.stockKey;
    this.fastHost.touched();
  }

  private get isNumberedByUser(): boolean {
    return this.numberedBy !== '' && this.numberedBy === this.stockKey;
  }

  /** The quantity that was typed for a cancelled order stands for what that had left: the rest of it was matched. */
  takeRest(ordered: number, left: number): void {
    if (!this.isNumberedByUser || !this.isNumOrdered || numberOf(this.form.values.num) !== ordered) return;
    this.setRest(left);
  }

  /** It went out as two orders, and what was taken back may be one of them: the other one still holds. */
  takePart(ordered: number, left: number): void {
    if (ordered >= this.orderedNum) return this.takeRest(ordered, left);
    if (this.isNumberedByUser && !this.isNumOrdered) return;
    this.numberedBy = this.stockKey;
    this.setRest(left);
  }

  private setRest(left: number): void {
    const unit = this.at === 'Buy' ? this.security?.buyunit || 1 : 1;
    this.form.set({ num: String(Math.floor(left / unit) * unit || '') });
  }

  /** Not while the user is at it, or has said how much he wants. */
  fillNum(): void {
    if (this.isNumEntered || this.isNumberedByUser) return;
    this.form.set({ num: this.usual > 0 ? String(this.usual) : '' });
  }

  /** Begins the next order: the price is filled in anew where the trader wants it so, and so is the quantity. */
  renew(keepsNum = false, keepsPrice = false): void {
    if (!keepsNum) this.numberedBy = '';
    this.form.hush();
    const isAnew = this.fast.isOn('auto_flush_price') && !keepsPrice;
    if (isAnew || !numberOf(this.form.values.price)) this.refillPrice();
    this.fillNum();
  }

  /** The purchase that is financed as far as that goes is two orders. */
  override get orderData(): readonly OrderRow[] {
    if (!this.isInTwo) return super.orderData;
    const { value, counted = {}, rulesOfOrder: rules, security } = this;
    const wanted = numberOf(this.form.values.num) || 0;
    const financed = security ? financedPart(wanted, counted[RZMR] ?? 0, security) : 0;
    const part = (opType: string, bsflag: string, num: number) =>
      num > 0 ? rules.calcOrderData({ ...value, opType, bsflag, num }) : [];
    return this.stock ? [...part(MarginBuy, RZMR, financed), ...part(Buy, ZQMR, sub(wanted, financed))] : [];
  }

  override get value() {
    const value = super.value;
    return value.opType === FINANCED_AND_OWN ? { ...value, opType: MarginBuy, bsflag: RZMR } : value;
  }

  // Sending

  /** A price that came from a quote is worth nothing when these have stopped. */
  protected override async place(): Promise<void> {
    const { form, countFault } = this;
    // what nobody has told isn't nothing: all of it would be bought with the account's own money
    if (this.isInTwo && (this.isCounting || countFault)) {
      const why = countFault ? `查询失败（${countFault}）` : '查询中';
      return form.invalidate(`融资可买数量${why}，未下单，请稍后再按回车`);
    }
    if (this.quoteFault && (!this.isPricedByUser || this.isOfOldPrice)) {
      return form.invalidate('行情中断，价格可能已过时，未下单；请手动输入价格');
    }
    const at = this.host.clock.passed();
    if (this.isPriceOld) {
      // what the user has chosen stays his: he is asked once
      const isOwn = this.isRepriced;
      const reason = isOwn
        ? '价格依据先前的行情设定，请核对后再按回车下单'
        : '价格不是最新，已按最新行情更新，请再按回车下单';
      if (!isOwn) this.refillPrice();
      this.isOfOldPrice = false;
      this.pricedAt = at;
      this.held = { reason, at };
    }
    // a key that bounces comes before anybody has read that
    if (at - this.held.at < READING) return form.invalidate(this.held.reason);
    this.isNumOrdered = true;
    this.orderedNum = numberOf(form.values.num) || 0;
    if (!this.isAllIn) return super.place();
    if (this.isEcho) return form.invalidate(this.told || SAME);
    const { faultOfAll, chosen } = this;
    if (faultOfAll) return this.refuse(faultOfAll, '');
    this.told = '';
    const outcome = await this.fastHost.orderAllIn(this, this.cancelsFirst);
    if (outcome.state !== 'kept') this.sent = { values: chosen, until: this.host.clock.passed() + SAME_PRESS };
    if (outcome.state === 'done') this.goOn();
    else if (outcome.state === 'kept') form.invalidate(`未下达：${outcome.reason}`);
    else this.tellFaults([outcome]);
  }

  /** Why it can't go out, however much that is: the firm would take back what rests, and refuse the new order then. */
  private get faultOfAll(): string {
    const { rulesOfOrder: rules, security } = this;
    const least = Math.max(security?.buyunit ?? 0, security?.minbuyqty ?? 0) || 1;
    const value = { ...this.value, num: least };
    const { result, shouldDoOrder, errField, errMsg } = rules.validate(value);
    // how much it can be is for the firm to find out
    if (!result && !shouldDoOrder && errField !== 'num') return errMsg;
    return rules.calcOrderData(value).find(({ isHasError }) => isHasError)?.remark ?? '';
  }

  /** The quantity of all that there is fills itself in. */
  protected override get chosen(): OrderValues {
    return this.isAllIn ? { ...super.chosen, num: '' } : super.chosen;
  }

  protected override goOn(): void {
    // a price that is typed by now is the next one's, and its figures aren't to be written over
    if (!this.form.goOn('price')) return;
    this.repricedBy = '';
    runInAction(() => this.markPrice());
  }

  /** The same order is meant once more: no key has bounced. */
  forget(): void {
    this.sent = undefined;
  }

  override watch(): Disposable {
    const watching = new DisposableStore();
    watching.add(super.watch());
    // what stood here while nobody looked may be old
    if (!this.isPricedByUser) this.refillPrice();
    const note = reaction(
      () => `${this.filled - this.marked} ${this.form.values.price}`,
      () => {
        this.pricedAt = this.quoteFault ? Number.NEGATIVE_INFINITY : this.host.clock.passed();
      },
      { fireImmediately: true },
    );
    const lose = reaction(
      () => this.quoteFault,
      (fault) => {
        if (fault) this.pricedAt = Number.NEGATIVE_INFINITY;
      },
    );
    const fill = reaction(
      () => [this.stockKey, this.form.values.price, this.form.values.opType, this.account, this.counted],
      () => this.fillNum(),
      { equals: (one, other) => one.every((value, at) => value === other[at]) },
    );
    const ask = reaction(
      () => JSON.stringify(this.questions),
      () => void this.count(),
      { fireImmediately: true },
    );
    const keep = reaction(
      () => this.offersSide(this.form.values.opType),
      (isOffered) => isOffered || this.form.set({ opType: this.business.sides[0]!.value }),
      { fireImmediately: true },
    );
    for (const stop of [note, lose, fill, ask, keep]) watching.add(toDisposable(stop));
    return watching;
  }

  /** What the counter of a credit account is asked: once for each kind of order that this one is made of. */
  private get questions(): readonly MaxOrder[] {
    const { account, stock, bsflag } = this;
    const price = numberOf(this.form.values.price);
    if (!account?.isCreditAsset() || !stock || !(price > 0)) return [];
    const { market, stkcode } = stock;
    const { projectid } = account;
    const cashType = textOf(this.value.cashType);
    const flags = this.isInTwo ? [RZMR, ZQMR] : [bsflag];
    const priced = { price, pricemode: '2', realpricetype: '9' };
    return flags.map((flag) => ({ ...priced, projectid, market, stkcode, bsflag: flag, cashType }));
  }

  /** Once more: what the account owns or owes has changed. */
  async count(): Promise<void> {
    const { questions } = this;
    const tell = (counted: Counted | undefined, countFault = '') =>
      runInAction(() => {
        Object.assign(this, { counted, countFault });
      });
    const about = questions.flatMap(({ projectid, market, stkcode, bsflag }) => [projectid, market, stkcode, bsflag]);
    const isOther = about.join() !== this.countedFor;
    // prices that are followed move faster than some counters answer: these would never be heard
    if (!isOther && this.counting.isAsked) {
      this.counting.isDue = true;
      return;
    }
    if (isOther) tell(undefined);
    this.countedFor = about.join();
    const asked = ++this.asked;
    this.counting = { isAsked: questions.length > 0, isDue: false };
    if (!questions.length) return;
    const answers = await Promise.all(questions.map((question) => this.fastHost.countMost(question)));
    if (asked !== this.asked) return;
    const { isDue } = this.counting;
    this.counting = { isAsked: false, isDue: false };
    if (answers.every((answer) => answer !== undefined)) {
      const counted = questions.map(({ bsflag }, at) => [bsflag, answers[at]!.fault ? 0 : answers[at]!.amount]);
      tell(Object.fromEntries(counted), answers.find(({ fault }) => fault)?.fault);
    }
    // after that: it forgets what was told of another security, which may have been chosen while nobody looked
    if (isDue) void this.count();
  }
}
