import {
  type Ask,
  add,
  type Disposable,
  Form,
  isBlankValue,
  isCleanQuoted,
  lastPrice,
  netpriceflag,
  nextInterest,
  numberOf,
  PB_LBM,
  sub,
  type TradeCache,
  textOf,
  toDisposable,
  toFixed,
} from '@ob/trade';
import { makeObservable, observableRef, reaction, runInAction } from 'mobx';
import type { DeclaredOrder } from '../../order-entry/common/declared-order';

// What a bond costs at a yield, reckoned by the firm. It follows the bond of the form beside it, and its price goes there.

export interface CalculatorHost {
  readonly ask: Ask;
  readonly cache: Pick<TradeCache, 'bond' | 'stock'>;
  /** As yyyyMMdd. */
  today(): string;
}

interface CalculatorValues {
  settledate: string;
  /** In percent. */
  ytm: string;
  /** Which of both prices is looked at. */
  priceType: string;
}

interface Prices {
  readonly full: number;
  readonly net: number;
}

interface Reckoned extends Prices {
  /** For which bond, day and yield. */
  readonly of: string;
}

export class BondCalculator implements Disposable {
  readonly form: Form<CalculatorValues>;
  /** The last that was reckoned of this bond. */
  reckoned: Reckoned | undefined = undefined;
  private readonly follow: Disposable;
  /** The day of settlement that nobody has chosen. */
  private day = '';

  constructor(
    private readonly order: DeclaredOrder,
    private readonly host: CalculatorHost,
  ) {
    this.form = new Form<CalculatorValues>({
      fields: [
        { name: 'settledate', label: '结算日期', kind: 'date', value: host.today(), required: '请选择结算日期' },
        {
          ...{
            name: 'ytm',
            label: '收益率',
            kind: 'number',
            required: '请输入收益率',
            props: { unit: '%', decimals: 4 },
          },
          validators: [(ytm) => Number.isNaN(numberOf(ytm)) && '请输入正确的收益率'],
        },
        { name: 'priceType', value: netpriceflag.netprice, hidden: true },
      ],
      onSubmit: () => this.calculate(),
    });
    this.day = this.form.values.settledate;
    makeObservable(this, { reckoned: observableRef });
    // another bond has another price
    this.follow = toDisposable(
      reaction(
        () => order.stockKey,
        () => this.beginAnew(),
      ),
    );
  }

  private beginAnew(): void {
    runInAction(() => (this.reckoned = undefined));
    if (this.form.values.settledate < this.host.today()) this.settleToday();
  }

  /** Forms stay open overnight: yesterday settles nothing any more. */
  private settleToday(): void {
    this.day = this.host.today();
    this.form.set({ settledate: this.day });
  }

  /** Another day or yield stands there than the price was reckoned for, or another day has begun. */
  get isOld(): boolean {
    return this.reckoned !== undefined && this.reckoned.of !== this.question;
  }

  /** What was reckoned; before that, what the form's price comes to, or the market's where none stands there. */
  get prices(): Prices | undefined {
    return this.reckoned ?? this.current;
  }

  get price(): number | undefined {
    return this.form.values.priceType === netpriceflag.netprice ? this.prices?.net : this.prices?.full;
  }

  private get current(): Prices | undefined {
    const { order, host } = this;
    const { stock, quote, quoteFault, business } = order;
    if (!stock || !order.isBond) return undefined;
    const last = quote && !quoteFault ? lastPrice(quote) : 0;
    // what issuers pay, or what a share costs, is no price of the bond
    const price = (!business.ownPrice && numberOf(order.form.values.price)) || last;
    if (!(price > 0)) return undefined;
    const { market, stkcode } = stock;
    const interest = nextInterest(host.cache, market, stkcode);
    return isCleanQuoted(host.cache, market, stkcode)
      ? { net: price, full: add(price, interest) }
      : { net: sub(price, interest), full: price };
  }

  /**
   * What an issuer pays is his to say: the market's price must not stand in its place. While one is reckoned, another
   * still stands there: it isn't what was asked for, and changes below the pointer. A lock holds against all clicks.
   */
  get canTake(): boolean {
    const { order, form } = this;
    const isSettled = !form.isSubmitting && !this.isOld;
    return this.prices !== undefined && isSettled && !order.business.ownPrice && !order.isPriceLocked;
  }

  /** The form gets the price as its bond is quoted, whichever of them is looked at. */
  take(): void {
    const { order, prices, host } = this;
    if (!order.stock || !prices || !this.canTake) return;
    const { market, stkcode } = order.stock;
    order.takePrice(isCleanQuoted(host.cache, market, stkcode) ? prices.net : prices.full);
  }

  private get question(): string {
    const { settledate, ytm } = this.form.values;
    return [this.order.stockKey, settledate, ytm, this.host.today()].join();
  }

  private async calculate(): Promise<void> {
    if (this.form.values.settledate === this.day && this.day < this.host.today()) this.settleToday();
    const { order, form, host, question } = this;
    if (!order.stock) return form.invalidate('请先选择债券');
    const { market, stkcode } = order.stock;
    const { settledate, ytm } = form.values;
    const { errcode, errmsg, data } = await host.ask(PB_LBM.Calculate_The_FullPrice_Of_The_Bond, {
      stkid: host.cache.stock(market, stkcode)?.stkid,
      settledate,
      ytm: Number(toFixed(numberOf(ytm) / 100, 12)),
    });
    // meanwhile the user may have gone on to another bond
    if (order.stock?.stkcode !== stkcode || order.stock.market !== market) return;
    const [row] = data;
    if (errcode || !row || isBlankValue(row['netprice'])) {
      return form.invalidate(`未能计算：${textOf(errmsg) || '没有结果'}`);
    }
    const [full, net] = [numberOf(row['fullprice']), numberOf(row['netprice'])];
    runInAction(() => (this.reckoned = { full, net, of: question }));
  }

  dispose(): void {
    this.follow.dispose();
  }
}
