import {
  add,
  asset_path_type,
  CashType,
  calcBuyAvl,
  type Disposable,
  DisposableStore,
  isBondStkType,
  marketType,
  numberOf,
  opTypeConst,
  type Security,
  stkType_const,
  sub,
  textOf,
  toDisposable,
  toFixed,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import type { CachedQuote } from '../../data/common/cached-quote';
import { contracts } from '../../order-entry/common/contract-orders';
import { margin } from '../../order-entry/common/credit-orders';
import {
  type OrderBusiness,
  type OrderSide,
  stockFields,
  stockFlags,
  stockForm,
} from '../../order-entry/common/order-business';
import { OrderModel } from '../../order-entry/common/order-model';
import type { OrderHost } from '../../order-entry/common/order-price';
import { followedPrice, lastPrice } from '../../order-entry/common/order-quote';
import { dirtyPrice } from '../../rules/common/bond-prices';
import type { MaxOrder } from '../../rules/common/counter-queries';
import type { OrderRulesBase } from '../../rules/common/order-rules-base';
import type { FastSettings } from './fast-settings';

// One side of a fast trading screen: an order form of one account whose price and quantity fill themselves in from the
// trader's settings, so that a key and Enter are an order.

export type Side = 'Buy' | 'Sale';

export interface FastHost extends OrderHost {
  readonly fast: FastSettings;
  /** Whose rules an order follows, by its security and account. */
  rulesOf(order: OrderModel): OrderRulesBase;
  /** How much the account's counter lets it order. Nothing when a later question has overtaken this one. */
  countMost(order: MaxOrder): Promise<{ amount: number; fault: string } | undefined>;
  /** The account's money at its counter, where that is what counts. */
  counterMoney(): number | undefined;
  /** The user has changed something of the order. */
  touched(): void;
}

const { Buy, Sale, MarginBuy, MarginSale, ContractBuy, ContractSale } = opTypeConst;
const kinds: Readonly<Record<Side, readonly OrderSide[]>> = {
  Buy: [
    { value: Buy, label: '买入', theme: 'buy' },
    { value: MarginBuy, label: '融资买', theme: 'buy' },
    { value: ContractBuy, label: '买券还', theme: 'buy' },
  ],
  Sale: [
    { value: Sale, label: '卖出', theme: 'sell' },
    { value: ContractSale, label: '卖券还', theme: 'sell' },
    { value: MarginSale, label: '融券卖', theme: 'sell' },
  ],
};

/** The description of the business whose way an order of this kind goes. */
function wayOf({ form }: OrderModel): Pick<OrderBusiness, 'flags' | 'input'> {
  const { opType } = form.values;
  if (opType === MarginBuy || opType === MarginSale) return margin;
  return opType === ContractBuy || opType === ContractSale ? contracts : { flags: stockFlags };
}

function businessOf(side: Side): OrderBusiness {
  return {
    ...stockForm,
    type: 'fastTrade',
    sides: kinds[side],
    fields: (order) => [
      ...stockFields(order).filter(({ name }) => !name.startsWith('priceType') || name === 'priceType'),
      { name: 'cashType', value: CashType.NORMAL_CASH, hidden: true },
      { name: 'contractWay', value: '', hidden: true },
    ],
    rules: (_registry, order) => (order as FastOrder).rulesOfOrder,
    flags: (order) => wayOf(order).flags(order),
    input: (order) => wayOf(order).input?.(order) ?? {},
    admits: () => true,
  };
}

export class FastOrder extends OrderModel {
  /** The quantity box has the focus. */
  isNumEntered = false;
  /** What the counter of a credit account says; nothing until it has. */
  private counted: number | undefined = undefined;
  /** Why it says nothing. */
  countFault = '';
  /** The security whose price, and the one whose quantity, the user has typed. */
  private pricedBy = '';
  private numberedBy = '';
  private asked = 0;

  constructor(
    readonly at: Side,
    private readonly fastHost: FastHost,
  ) {
    super(businessOf(at), fastHost);
    makeObservable<this, 'counted' | 'numberedBy' | 'pricedBy'>(this, {
      ...{ counted: observableRef, countFault: observableRef, numberedBy: observableRef, pricedBy: observableRef },
      ...{ most: computed, typeNum: action, fillNum: action, renew: action, stepPrice: action, focusPrice: action },
    });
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

  /** What the account can do on this side. */
  get offeredSides(): readonly OrderSide[] {
    return this.business.sides.filter(({ value }) => this.offersSide(value));
  }

  override offersSide(opType: string): boolean {
    const { account } = this;
    if (opType === Buy || opType === Sale) return true;
    // this counter repays loans by itself
    return Boolean(account?.isCreditAsset()) && !(opType === ContractSale && account?.pathtype === asset_path_type.ATP);
  }

  override get decimals(): number {
    const wanted = this.fast.number('price_digits');
    return Math.min(wanted, super.decimals);
  }

  // The price

  /** The user's own price is his whatever becomes of the quotes. */
  get isPricedByUser(): boolean {
    return this.pricedBy !== '' && this.pricedBy === this.stockKey;
  }

  protected override quotedPrice(quote: CachedQuote): number {
    const isBuy = this.at === 'Buy';
    const name = `${isBuy ? 'buy' : 'sell'}_price_level`;
    const price = followedPrice(quote, this.fast.values[name] ?? '', isBuy) || lastPrice(quote);
    return price && add(price, this.fast.number(`${name}_offset`));
  }

  override typePrice(text: string): void {
    super.typePrice(text);
    this.pricedBy = this.stockKey;
    this.fastHost.touched();
  }

  /** By one of the keys for more and less. */
  stepPrice(direction: 1 | -1): void {
    const price = numberOf(this.form.values.price) || 0;
    const step = this.fast.number('price_increment');
    const next = direction > 0 ? add(price, step) : sub(price, step);
    if (next > 0) this.typePrice(toFixed(next, this.decimals));
  }

  override refillPrice(): void {
    this.pricedBy = '';
    super.refillPrice();
  }

  // The quantity

  /** As much as the account can order at this price. */
  get most(): number {
    const { account, stock, form } = this;
    const price = numberOf(form.values.price);
    if (!account || !stock || !(price > 0)) return 0;
    if (account.isCreditAsset()) return this.counted ?? 0;
    const most = Math.max(0, this.preValidData.numAvail);
    const money = this.at === 'Buy' ? this.fastHost.counterMoney() : undefined;
    return money === undefined ? most : Math.min(most, this.boughtFor(money));
  }

  /** The counter has yet to say. */
  get isCounting(): boolean {
    return Boolean(this.account?.isCreditAsset() && this.stock && this.counted === undefined);
  }

  /** What the form begins with. */
  get usual(): number {
    const { most, fast, at } = this;
    const money = at === 'Buy' ? fast.number('balance_default') : 0;
    const own = fast.number(at === 'Buy' ? 'buy_amount_default' : 'sell_amount_default');
    return Math.min(most, money ? this.boughtFor(money) : own || most);
  }

  private boughtFor(money: number): number {
    const { stock, security, form, fast } = this;
    const { market = '', stkcode = '', stktype = '' } = stock ?? {};
    const price = numberOf(form.values.price) || 0;
    const cost = isBondStkType(stktype, stkcode) ? dirtyPrice(this.host.cache, market, stkcode, price) : price;
    const { buyunit: unit, minbuyqty: minimum } = security ?? {};
    return calcBuyAvl(money, cost, { unit, minimum, fee: fast.number('deposit_rate') / 10_000 });
  }

  typeNum(text: string): void {
    this.form.$('num').edit(text);
    this.numberedBy = this.stockKey;
    this.fastHost.touched();
  }

  /** Not while the user is at it, or has said how much he wants. */
  fillNum(): void {
    const isTyped = this.numberedBy !== '' && this.numberedBy === this.stockKey;
    if (this.isNumEntered || isTyped) return;
    this.form.set({ num: this.usual > 0 ? String(this.usual) : '' });
  }

  /** Begins the next order: the price is filled in anew where the trader wants it so, and so is the quantity. */
  renew(keepsNum = false): void {
    if (!keepsNum) this.numberedBy = '';
    this.form.invalidate('');
    if (this.fast.isOn('auto_flush_price') || !numberOf(this.form.values.price)) this.refillPrice();
    this.fillNum();
  }

  // Sending

  /** A price that came from a quote is worth nothing when these have stopped. */
  protected override async place(): Promise<void> {
    const { form } = this;
    if (this.quoteFault && !this.isPricedByUser) {
      return form.invalidate('行情中断，价格可能已过时，未下单；请手动输入价格');
    }
    await super.place();
  }

  protected override goOn(): void {
    this.focusPrice();
  }

  /** With its last figures marked. */
  focusPrice(): void {
    this.form.focus('price');
    this.filled++;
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
    const fill = reaction(
      () => [this.stockKey, this.form.values.price, this.form.values.opType, this.account, this.counted],
      () => this.fillNum(),
      { equals: (one, other) => one.every((value, at) => value === other[at]) },
    );
    const ask = reaction(
      () => this.question && JSON.stringify(this.question),
      () => void this.count(),
      { fireImmediately: true },
    );
    const keep = reaction(
      () => this.offersSide(this.form.values.opType),
      (isOffered) => isOffered || this.form.set({ opType: this.business.sides[0]!.value }),
      { fireImmediately: true },
    );
    for (const stop of [fill, ask, keep]) watching.add(toDisposable(stop));
    return watching;
  }

  /** What the counter of a credit account is asked. */
  private get question(): MaxOrder | undefined {
    const { account, stock, bsflag } = this;
    const price = numberOf(this.form.values.price);
    if (!account?.isCreditAsset() || !stock || !(price > 0)) return undefined;
    const { market, stkcode } = stock;
    const cashType = textOf(this.value.cashType);
    const priced = { price, pricemode: '2', realpricetype: '9' };
    return { ...priced, projectid: account.projectid, market, stkcode, bsflag, cashType };
  }

  /** Once more: what the account owns or owes has changed. */
  async count(): Promise<void> {
    const { question } = this;
    const asked = ++this.asked;
    const tell = (counted: number | undefined, countFault = '') =>
      runInAction(() => {
        Object.assign(this, { counted, countFault });
      });
    if (!question) return tell(undefined);
    const told = await this.fastHost.countMost(question);
    if (told && asked === this.asked) tell(told.fault ? 0 : told.amount, told.fault);
  }
}

const options = new Set<string>([stkType_const.ggrgoqq, stkType_const.ggrguqq]);

/** Which securities can be traded here. */
export function admitsOf(settings: FastSettings): (security: Security & { returnflag?: unknown }) => boolean {
  const types = new Set(settings.list('tradeType'));
  const idOf = (id: string) => id.toUpperCase().replace('.', '').replace(/SH$/, 'SS');
  const barred = new Set(settings.list('stock_backlist').map(idOf));
  return ({ market, stkcode, stktype, stkid = '', returnflag }) =>
    (market === marketType.sh || market === marketType.sz) &&
    stkcode !== '000000' &&
    !options.has(stktype) &&
    (settings.isOn('gp_flag') || returnflag !== 'F') &&
    (types.size === 0 || types.has(stktype)) &&
    !barred.has(stkid);
}
