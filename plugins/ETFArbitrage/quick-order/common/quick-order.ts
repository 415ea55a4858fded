import {
  type Ask,
  type BookTarget,
  type CachedQuote,
  type CounterQuestion,
  calcMinUtil,
  asset_path_type as counter,
  counterFunction,
  counterParams,
  countersMarkets,
  div,
  type EtfOrder,
  isBuyBackStkType,
  type KeptAccount,
  mul,
  numberOf,
  opTypeConst,
  PriceMode,
  PriceType,
  processLog,
  type Security,
  sub,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef, runInAction } from 'mobx';
import { flagsOf, keepsPriceAtMarket, namesPriceAtMarket, sellingFlag, takesMarketOrders } from './order-flags';

// One security for the account of the arbitrage panel in front: what can be ordered of it, and the order that the trading
// window is asked to confirm and send. What the counter says belongs to the account and the security it was asked about.

/** A security as it was chosen, with what is known of it. */
export type ChosenStock = Security & {
  readonly name: string;
  readonly chaneltype?: string;
  readonly stkblock?: unknown;
};

/** The arbitrage panel in front, as far as a quick order depends on it. */
export interface PanelInFront {
  readonly projectid: unknown;
  /** In creation units. */
  readonly count: string;
  /** The code that trades. */
  readonly etfcode: string;
  readonly market: string;
}

export interface QuickOrderHost {
  readonly ask: Ask;
  account(projectid: unknown): KeptAccount | undefined;
  /** What an account can spend at a market, where it is known. */
  money(projectid: unknown, market?: string): unknown;
  stock(market: string, stkcode: string): ChosenStock | undefined;
  /** So many of an ETF are created or redeemed at once. */
  creationUnit(market: string, stkcode: string): number;
  /** What a buyer pays for one unit of a price there: Hong Kong's are in dollars. 0 before the day's rate is there. */
  yuanFor?(market: string): number;
  /** Shanghai's main board trades as the STAR market does. */
  isRegistration(): boolean;
  /** What users don't want to be asked about any more. */
  setting(name: 'buy_bound_flag' | 'sale_bound_flag'): unknown;
  doTrade(order: EtfOrder): void;
}

export interface PriceChoice {
  readonly priceMode: string;
  readonly priceType: string;
  readonly priceTypeSH: string;
  readonly priceTypeSZ: string;
}

/** A price of the book that is to be ordered at: of this security, and at this price alone. */
export interface Clicked {
  readonly stock: ChosenStock;
  readonly price: string;
}

const AMOUNT = { ordinary: 400610, credit: 400616, others: 333000 };
const lastPrice: PriceChoice = {
  ...{ priceMode: PriceMode.LIMIT_PRICE, priceType: PriceType.LAST_PRICE },
  ...{ priceTypeSH: PriceType.SHF, priceTypeSZ: PriceType.SZA },
};
const STAR_LEAST = 200;
const empty = (text: string) => !(numberOf(text) > 0);
const keyOf = ({ market, stkcode }: { readonly market: string; readonly stkcode: string }) => `${market}:${stkcode}`;

interface Sellable {
  /** Of which account and security. */
  readonly of: string;
  readonly canSaleNum: string;
  readonly discountedHold: string;
}
const unknown: Sellable = { of: '', canSaleNum: '', discountedHold: '' };

export class QuickOrderStore {
  stock: ChosenStock | undefined = undefined;
  price = '0';
  num = '0';
  priceTypeProps = lastPrice;
  panel: PanelInFront | undefined = undefined;
  /** The side that a click on a price has chosen. */
  side: string = opTypeConst.Buy;
  /** The user is in the middle of a price: "0" may become 0.85, and an empty field another one. */
  isTyping = false;
  /** Grows when the account's money has changed, or what a Hong Kong dollar costs. */
  private pushes = 0;
  /** Why no quotes come: what is known is old. */
  quoteFault = '';
  private latest: CachedQuote | undefined = undefined;
  /** What a quote has filled in, and of which day that was. */
  private filledIn = { price: '', day: '' };
  private sellable = unknown;

  constructor(private readonly host: QuickOrderHost) {
    makeObservable<this, 'latest' | 'sellable' | 'pushes'>(this, {
      ...{ stock: observableRef, price: observableRef, num: observableRef, priceTypeProps: observableRef },
      ...{ panel: observableRef, latest: observableRef, sellable: observableRef, side: observableRef },
      ...{ pushes: observableRef, canBuyNum: computed, availableFunds: computed, onStockChange: action },
      ...{ onPriceChange: action, onPriceTypeSave: action, onNumChange: action, initData: action, resetForm: action },
      ...{ quoteFault: observableRef, onQuoteFault: action, onQuote: action, onFundsChange: action, takeSide: action },
      ...{ takePrice: action, isTyping: observableRef, typePrice: action, endTyping: action },
    });
  }

  /**
   * Another panel is in front, or it is about another account, ETF or number of baskets. Its ETF is what is ordered then, as
   * much as the baskets come to. While it says the same of these, what the user has chosen and typed is his.
   */
  initData(panel: PanelInFront): void {
    const { panel: before } = this;
    this.panel = panel;
    const { market, etfcode, count } = panel;
    if (!etfcode) return;
    const isOther = market !== before?.market || etfcode !== before.etfcode;
    if (isOther) this.onStockChange(this.host.stock(market, etfcode));
    if (this.isOfPanel && (isOther || count !== before.count))
      this.onNumChange(textOf(mul(numberOf(count) || 0, this.creationUnit)));
  }

  /** Nothing: another one is typed. What the last one cost, and how much of it was meant, says nothing of the next. */
  onStockChange(stock: ChosenStock | undefined): void {
    if (stock && this.stock && keyOf(stock) === keyOf(this.stock)) return;
    this.stock = stock;
    this.price = '0';
    this.isTyping = false;
    this.num = '0';
    this.quoteFault = '';
    if (!takesMarketOrders(stock)) this.priceTypeProps = lastPrice;
  }

  onPriceChange(text: string): void {
    const price = Number(text);
    if (!(Number.isFinite(price) && price >= 0)) return;
    this.price = text;
    this.filledIn = { price: '', day: '' };
  }

  typePrice(text: string): void {
    this.isTyping = true;
    this.onPriceChange(text);
  }

  endTyping(): void {
    this.isTyping = false;
  }

  onPriceTypeSave(props: Partial<PriceChoice>): void {
    this.priceTypeProps = { ...this.priceTypeProps, ...props };
  }

  onNumChange(text: string): void {
    this.num = text;
  }

  /** A price that was clicked is a limit. */
  takePrice(price: string): void {
    this.onPriceTypeSave({ priceMode: PriceMode.LIMIT_PRICE, priceType: PriceType.LAST_PRICE });
    this.onPriceChange(price);
  }

  /**
   * Where clicks on prices of the book go. The price is in the form at once; what is ordered by it is what was clicked, for
   * the security that stood there, whatever the form says by then. For another account it is nothing.
   */
  clickTarget(order: (opType: string, clicked: Clicked) => void): BookTarget {
    const { stock, panel } = this;
    const isThere = () => stock !== undefined && stock === this.stock && panel?.projectid === this.panel?.projectid;
    let [price, opType] = ['', ''];
    return {
      isPriceLocked: false,
      takePrice: (clicked) => {
        if (!isThere()) return;
        price = toFixed(clicked, this.decimals);
        this.takePrice(price);
      },
      takeSide: (side) => {
        opType = side;
        this.takeSide(side);
      },
      keepSide: (side) => {
        opType = side;
      },
      sendClicked: () => {
        if (stock && isThere()) order(opType, { stock, price });
      },
    };
  }

  /** What a button says can be ordered becomes the quantity. */
  onBtnChangeNum(quantity: string): void {
    if (quantity && quantity !== '-' && quantity !== '0') this.onNumChange(quantity);
  }

  onFundsChange(): void {
    this.pushes++;
  }

  takeSide(opType: string): void {
    this.side = opType;
  }

  /** Until the user has named a price, the last one is his. */
  onQuote(quote: CachedQuote): void {
    if (!this.stock || keyOf(quote) !== keyOf(this.stock)) return;
    this.latest = quote;
    this.quoteFault = '';
    const isLimit = this.priceTypeProps.priceMode === PriceMode.LIMIT_PRICE;
    const day = String(numberOf(quote.time) || '').slice(0, 8);
    const { filledIn } = this;
    // the page stays open overnight
    const isOfYesterday = filledIn.day !== '' && day > filledIn.day && this.price === filledIn.price;
    if (!isLimit || this.isTyping || !(empty(this.price) || isOfYesterday) || !quote.lastprice) return;
    this.price = toFixed(quote.lastprice, this.decimals);
    this.filledIn = { price: this.price, day };
  }

  onQuoteFault(fault: string): void {
    this.quoteFault = fault;
  }

  resetForm(): void {
    this.onStockChange(undefined);
    this.priceTypeProps = lastPrice;
  }

  // a book shows it, too
  get quote(): CachedQuote | undefined {
    return this.currentStockChange;
  }
  get security(): ChosenStock | undefined {
    return this.stock;
  }

  /** The latest quote of the security that stands there. */
  get currentStockChange(): CachedQuote | undefined {
    const { latest, stock } = this;
    return latest && stock && keyOf(latest) === keyOf(stock) ? latest : undefined;
  }

  get decimals(): number {
    return this.stock?.precision ?? 3;
  }

  get priceStep(): number {
    return this.stock?.priceunit || 0.001;
  }

  get numStep(): number {
    const { stock } = this;
    if (this.isOfPanel) return this.creationUnit || stock?.buyunit || 100;
    return stock?.isSTI() ? 1 : stock?.buyunit || 100;
  }

  /** '' while it isn't known. */
  get availableFunds(): string {
    void this.pushes;
    return textOf(this.panel && this.host.money(this.panel.projectid, this.stock?.market));
  }

  get canSaleNum(): string {
    return this.known.canSaleNum;
  }

  get discountedHold(): string {
    return this.known.discountedHold;
  }

  /** What is missing to redeem as much as the panel is about. */
  get stockGap(): string {
    const { discountedHold, creationUnit, panel } = this;
    if (!panel || !creationUnit || discountedHold === '') return '';
    return textOf(Math.max(0, sub(mul(numberOf(panel.count || '1'), creationUnit), numberOf(discountedHold))));
  }

  /** What can be borrowed against pledges isn't known here: the trading window reckons it. */
  get canBuyNum(): string {
    const { stock, availableFunds } = this;
    void this.pushes;
    if (stock && isBuyBackStkType(stock.stktype)) return '';
    const isReckonedByLimit = this.isAtMarket && !namesPriceAtMarket(stock, this.host);
    const price = (isReckonedByLimit && this.currentStockChange?.maxrisevalue) || this.price;
    const cost = stock ? mul(numberOf(price) || 0, this.host.yuanFor?.(stock.market) ?? 1) : 0;
    if (!stock || availableFunds === '' || !(cost > 0)) return '';
    const quantity = div(numberOf(availableFunds), cost);
    if (stock.isSTI()) return textOf(quantity < STAR_LEAST ? 0 : calcMinUtil(quantity, stock.buyunit || 1));
    return textOf(calcMinUtil(quantity, stock.buyunit || 100));
  }

  /** The market makes the price, and the order has none of its own. */
  get isUnpriced(): boolean {
    return this.isAtMarket && !keepsPriceAtMarket(this.stock, this.host);
  }

  private get isAtMarket(): boolean {
    return this.priceTypeProps.priceMode === PriceMode.MARKET_PRICE;
  }

  private get isOfPanel(): boolean {
    const { stock, panel } = this;
    return stock !== undefined && stock.market === panel?.market && stock.stkcode === panel.etfcode;
  }

  private get creationUnit(): number {
    const { stock } = this;
    return stock ? this.host.creationUnit(stock.market, stock.stkcode) : 0;
  }

  private get known(): Sellable {
    return this.sellable.of === this.asked ? this.sellable : unknown;
  }

  private get asked(): string {
    return this.stock && this.panel ? `${this.panel.projectid}:${keyOf(this.stock)}` : '';
  }

  /** How much can be sold, and how much redeemed. A question that fails leaves what is known of the same security. */
  async refreshData(): Promise<void> {
    const { stock, panel } = this;
    const asset = panel && this.host.account(panel.projectid);
    if (!stock || !asset) return;
    await Promise.all([this.queryEnableSale(asset, stock), this.queryEnableAmount(asset, stock)]);
  }

  queryEnableAmount(asset: KeptAccount, stock: ChosenStock): Promise<void> {
    const atp = { column: 'max_order_qty', bsflag: '02' };
    return this.query('discountedHold', asset, stock, { atp, entrust_prop: 'N' });
  }

  queryEnableSale(asset: KeptAccount, stock: ChosenStock): Promise<void> {
    const atp = { column: 'theoretical_order_qty', bsflag: sellingFlag(stock) };
    return this.query('canSaleNum', asset, stock, { atp, entrust_prop: '0' });
  }

  createATPParams(asset: KeptAccount, stock: ChosenStock, bsflag = sellingFlag(stock)): TradeRow {
    const price = (this.isUnpriced && this.currentStockChange?.maxdownvalue) || this.price || '0';
    const { market, stkcode } = stock;
    const terms = { pricemode: PriceMode.LIMIT_PRICE, realpricetype: PriceType.SUBPIRCETYPE };
    return counterParams(asset, {
      businessid: asset.isCreditAsset() ? AMOUNT.credit : AMOUNT.ordinary,
      about: { market, stkcode, price, bsflag, ...terms },
    });
  }

  private async query(
    name: 'canSaleNum' | 'discountedHold',
    asset: KeptAccount,
    stock: ChosenStock,
    { atp, entrust_prop }: { atp: { column: string; bsflag: string }; entrust_prop: string },
  ): Promise<void> {
    const funcid = counterFunction(asset);
    const of = `${asset.projectid}:${keyOf(stock)}`;
    if (!funcid) return;
    const isATP = asset.pathtype === counter.ATP;
    const question: CounterQuestion = {
      businessid: AMOUNT.others,
      counters: {
        ...{ fund_account: asset['exfundacct'], entrust_prop, stock_code: stock.stkcode },
        exchange_type: countersMarkets.get(stock.market),
      },
    };
    const params = isATP ? this.createATPParams(asset, stock, atp.bsflag) : counterParams(asset, question);
    const { errcode, errmsg, data } = await this.host.ask(funcid, params);
    if (errcode !== 0) return processLog.warn('[ETF套利][可用数量]', name, of, errmsg);
    // another one stands there by now, and its quantities may have come already
    if (of !== this.asked) return;
    const quantity = textOf(data[0]?.[isATP ? atp.column : 'enable_amount']);
    runInAction(() => {
      this.sellable = { ...this.known, of, [name]: quantity };
    });
  }

  /** Hands the order to the trading window. Answers why it can't go out as it is, or nothing. */
  buySale(projectid: unknown, opType: string, { sno = '', clicked }: { sno?: string; clicked?: Clicked } = {}): string {
    const { num, panel, currentStockChange: quote } = this;
    const stock = clicked?.stock ?? this.stock;
    const isBuy = opType === opTypeConst.Buy;
    if (textOf(projectid) === '') return '请选择交易账户';
    if (clicked && this.quoteFault) return '行情中断，点击价格未下单';
    if (!stock?.stkcode) return '请输入正确的代码';
    if (empty(num)) return '请输入正确的数量';
    const limit = isBuy ? quote?.maxrisevalue : quote?.maxdownvalue;
    const reckoned = this.isUnpriced && (limit || quote?.lastprice);
    const price = clicked?.price ?? (reckoned ? textOf(reckoned) : this.price);
    if (empty(price)) return '请输入正确的价格';
    const flags = flagsOf(stock, isBuy);
    if (!flags) return '请输入正确的代码';
    const order: EtfOrder = {
      ...{ stkcode: stock.stkcode, market: stock.market, stkname: stock.name, stkType: stock.stktype },
      ...{ stkblock: stock.stkblock, chaneltype: stock.chaneltype, bsflagctrl: null, topViewStore: false },
      ...{ projectid: projectid as string | number, num, price, ...flags },
      ...{ etfcode: panel?.etfcode ?? '', profit_sno: sno },
      noLongerRemind: this.host.setting(isBuy ? 'buy_bound_flag' : 'sale_bound_flag'),
      ...(clicked ? lastPrice : this.priceTypeProps),
      ...{ raiseLimitPrice: quote?.maxrisevalue, downLimitPrice: quote?.maxdownvalue },
    };
    this.host.doTrade(order);
    return '';
  }
}
