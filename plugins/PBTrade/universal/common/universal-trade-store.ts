import type { CachedQuote } from '@ob/trade';
import {
  businessProps,
  type Clock,
  type DescribedField,
  type Disposable,
  DisposableStore,
  describeForm,
  Form,
  marketType,
  numberOf,
  PriceMode,
  type Security,
  shownValue,
  sleep,
  type TradeRow,
  textOf,
  toDisposable,
  toFixed,
} from '@ob/trade';
import { action, compareShallow, computed, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import type { AccountSelection, RowOutcome } from '../../order-entry/common/contracts';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import type { SelectedAccount } from '../../rules/common/order-form';
import { type Description, readDescription } from './description';
import type { UniversalConfig, UniversalConfigs } from './universal-configs';
import { untickServed } from './universal-requests';

// The form of businesses that the firm describes: a security, its market and the business are always in it, and whatever
// else the description of the chosen business asks for.

export interface Choice {
  readonly value: string;
  readonly label: string;
}

export interface UniversalHost {
  readonly clock: Clock;
  readonly configs: Pick<UniversalConfigs, 'configMap' | 'fault' | 'load'>;
  readonly accounts: Pick<AccountSelection, 'accounts' | 'untick'>;
  /** The business flags that the firm offers in this form, separated by commas. */
  offered(): string;
  readonly optionMarkets: () => readonly Choice[];
  search(text: string, markets: readonly string[]): readonly ChosenSecurity[] | Promise<readonly ChosenSecurity[]>;
  security(market: string, stkcode: string): Security | undefined;
  watchQuote(
    stock: ChosenSecurity,
    onQuote: (quote: CachedQuote) => void,
    onFault: (fault: string) => void,
  ): Disposable;
  /** Asks the user, and sends, unless `faultNow` has something against it. */
  send(order: UniversalOrder): Promise<readonly RowOutcome[]>;
}

export interface UniversalOrder {
  /** One an account, with what is sent for it in `form`. */
  readonly rows: readonly TradeRow[];
  /** The form, as its user reads it. */
  readonly told: readonly Choice[];
  /** Of its fields those that hold a figure. */
  readonly figures: readonly string[];
  readonly tips: string;
  /** Why the form isn't what the firm wants any more, or ''. */
  faultNow(): Promise<string>;
}

/** What stands in the book while no security is chosen. */
const shanghaiIndex: ChosenSecurity = { market: marketType.sh, stkcode: '000001', name: '上证指数' };
/** How often a form that is seen asks whether it is still described like that, in ms. */
const ASK_EVERY = 60_000;
/** So long the user's yes stands while the firm is asked, in ms. Later he no longer counts on it. */
const CHECK_LIMIT = 5000;
const CHANGED = '业务表单已更新，请核对后重新下单';
const UNCHECKED = '未能核对业务表单是否最新，请稍后重试';

export class UniversalTradeStore {
  readonly form: Form;
  /** The description of the chosen business. */
  config: Description | undefined = undefined;
  /** The book beside the form is shown. */
  showFlag = true;
  quoteFault = '';
  private currentStockChange: CachedQuote | undefined = undefined;
  private described: UniversalConfig | undefined;
  private priced: ChosenSecurity | undefined;

  constructor(private readonly host: UniversalHost) {
    makeObservable<this, 'currentStockChange' | 'follow'>(this, {
      ...{ config: observableRef, showFlag: observableRef, quoteFault: observableRef },
      ...{ currentStockChange: observableRef, bsflagOption: computed, optionBsflag: computed },
      ...{ toggleShow: action, follow: action },
    });
    this.form = new Form({
      fields: [
        {
          ...{ name: 'stock', label: '证券', kind: 'stock', required: '请选择证券' },
          props: { search: (text: string) => host.search(text, this.markets) },
        },
        {
          ...{ name: 'market', label: '市场', kind: 'select', required: '请选择市场' },
          props: () => ({ options: host.optionMarkets() }),
        },
        {
          ...{ name: 'bsflag', label: '业务', kind: 'select', required: '请选择业务' },
          props: () => ({ options: this.optionBsflag, empty: this.whyNone }),
        },
      ],
      observers: [
        { of: ['stock'], run: () => this.takeStock() },
        { of: ['market'], run: () => this.keepToMarket() },
      ],
      onSubmit: () => this.place(),
    });
    reaction(
      () => this.host.configs.configMap?.get(this.bsflag),
      () => this.follow(),
    );
  }

  get chosen(): ChosenSecurity | undefined {
    return (this.form.$('stock').value as ChosenSecurity | '' | undefined) || undefined;
  }

  get bsflag(): string {
    return textOf(this.form.$('bsflag').value);
  }

  private get chosenMarket(): string {
    return textOf(this.form.$('market').value);
  }

  private get markets(): readonly string[] {
    return this.host.optionMarkets().map(({ value }) => value);
  }

  get market(): string {
    return this.chosen?.market ?? '';
  }

  /** What the buttons of the form say, once it is described. */
  get buttons(): readonly string[] | undefined {
    return this.config?.buttons;
  }

  /** Why the firm's descriptions aren't there. */
  get fault(): string {
    return this.host.configs.fault;
  }

  retry(): void {
    void this.host.configs.load();
  }

  get bsflagOption(): readonly Choice[] {
    const flags = this.host.offered().split(',');
    return flags.filter(Boolean).map((value) => ({ value, label: businessProps[value]?.text ?? value }));
  }

  /** Those that the firm describes for the chosen market. */
  get optionBsflag(): readonly Choice[] {
    const { configMap } = this.host.configs;
    return this.bsflagOption.filter(({ value }) => configMap?.get(value)?.markets.includes(this.chosenMarket));
  }

  private get whyNone(): string {
    const { configMap, fault } = this.host.configs;
    if (!configMap) return fault || '业务加载中，请稍候';
    return this.chosenMarket ? '该市场没有可用的业务' : '请先选择证券或市场';
  }

  toggleShow(): void {
    this.showFlag = !this.showFlag;
  }

  /** A price is the price of one security. */
  private takeStock(): void {
    const { form, chosen, priced, config } = this;
    if (chosen) form.set({ market: chosen.market });
    if (priced && (priced.market !== chosen?.market || priced.stkcode !== chosen.stkcode)) {
      for (const { name, kind } of config?.fields ?? []) if (kind === 'price') form.$(name).reset('');
    }
    this.priced = chosen;
  }

  /** Another market has other securities, and perhaps not this business. */
  private keepToMarket(): void {
    const { form, chosenMarket } = this;
    if (this.chosen && this.chosen.market !== chosenMarket) form.set({ stock: '' });
    if (this.bsflag && !this.optionBsflag.some(({ value }) => value === this.bsflag)) form.set({ bsflag: '' });
  }

  /** The form has the fields of the business that is chosen, as they are described now. */
  private follow(): void {
    const { form, bsflag, described } = this;
    const known = this.host.configs.configMap?.get(bsflag);
    const next = known?.markets.includes(this.chosenMarket) ? known : undefined;
    const isSame = bsflag !== '' && described?.bsflag === bsflag;
    if (isSame && described.config_info === next?.config_info) return;
    const before = this.config?.fields ?? [];
    const config = next && readDescription(next.config_info);
    if (!isSame) form.remove(...before.map(({ name }) => name));
    describeForm(form, config?.fields ?? [], isSame ? before : []);
    Object.assign(this, { config, described: next });
    if (isSame && !next) form.set({ bsflag: '' });
    if (isSame) form.invalidate(next ? CHANGED : '该业务已不再提供，请重新选择');
    else if (next && !config) form.invalidate('该业务的表单描述有误，暂不能下单');
  }

  // The book beside it

  get currentStock(): ChosenSecurity {
    return this.chosen ?? shanghaiIndex;
  }

  get stock(): ChosenSecurity {
    return this.currentStock;
  }

  get quote(): CachedQuote | undefined {
    return this.currentStockChange;
  }

  get security(): Security | undefined {
    return this.host.security(this.stock.market, this.stock.stkcode);
  }

  get decimals(): number {
    return this.security?.precision ?? 2;
  }

  readonly isPriceLocked = false;

  /** A click on a price. Not every business has one to be typed. */
  takePrice(price: number): void {
    const field = this.config?.fields.find(({ kind }) => kind === 'price');
    if (field) this.form.$(field.name).edit(toFixed(price, this.decimals));
  }

  /** For as long as the form is seen. */
  watch(): Disposable {
    const watching = new DisposableStore();
    void this.host.configs.load();
    watching.add(this.host.clock.every(ASK_EVERY, () => void this.host.configs.load()));
    let quotes: Disposable | undefined;
    const stop = reaction(
      () => this.currentStock,
      (stock) => {
        quotes?.dispose();
        runInAction(() => Object.assign(this, { currentStockChange: undefined, quoteFault: '' }));
        quotes = this.host.watchQuote(stock, this.takeQuote, (quoteFault) => {
          runInAction(() => Object.assign(this, { quoteFault }));
        });
      },
      { fireImmediately: true },
    );
    watching.add(
      toDisposable(() => {
        stop();
        quotes?.dispose();
      }),
    );
    return watching;
  }

  private readonly takeQuote = (quote: CachedQuote): void => {
    const { market, stkcode } = this.currentStock;
    if (quote.market !== market || quote.stkcode !== stkcode) return;
    runInAction(() => Object.assign(this, { currentStockChange: quote, quoteFault: '' }));
  };

  /** Its form reads all that it needs by itself. */
  recheck(): void {}

  // Sending

  get funds(): readonly SelectedAccount[] {
    return this.host.accounts.accounts;
  }

  get value(): TradeRow {
    return { ...this.form.values, stkcode: this.chosen?.stkcode, funds: this.funds };
  }

  private async place(): Promise<void> {
    const { form, host, value, funds, chosen: stock, config, described } = this;
    if (!stock || !config || !described) return form.invalidate(host.configs.fault || '该业务暂不能下单');
    if (!funds.length) return form.invalidate('请勾选下单账户');
    const { market, bsflag, instrqty, price, instramt } = value;
    const rows = funds.map((fund) => ({
      ...{ projectid: fund.asset.projectid, bsflag, pricemode: PriceMode.LIMIT_PRICE, market },
      ...{ stkcode: stock.stkcode, stkName: stock.name, opType: businessProps[described.bsflag]?.opType },
      ...{ price: numberOf(price) || 0, qty: numberOf(instrqty) || 0, money: numberOf(instramt) || 0 },
      form: { ...value, funds: [fund] },
    }));
    const faultNow = () => this.faultOf(described, textOf(market));
    const fault = await faultNow();
    if (fault) return form.invalidate(fault);
    const outcomes = await host.send({
      rows,
      told: config.fields.map((field) => ({ label: field.label, value: shownValue(field, value[field.name]) })),
      figures: config.fields.flatMap(({ name, kind }) => (kind === 'select' ? [] : [name])),
      tips: this.notice,
      faultNow,
    });
    this.sent(outcomes, config.fields, value);
  }

  /** Asks the firm whether a form that was filled in by this description is still what it wants. */
  private async faultOf({ bsflag, config_info }: UniversalConfig, market: string): Promise<string> {
    const { clock, configs } = this.host;
    const configMap = await Promise.race([configs.load(), sleep(clock, CHECK_LIMIT)]);
    if (!configMap) return UNCHECKED;
    const now = configMap.get(bsflag);
    return now?.config_info === config_info && now.markets.includes(market) ? '' : CHANGED;
  }

  /** What the description asks for, and the firm won't get to see. */
  get notice(): string {
    const { lost = [] } = this.config ?? {};
    return lost.length ? `“${lost.join('”、“')}”不能随指令发送` : '';
  }

  private sent(outcomes: readonly RowOutcome[], fields: readonly DescribedField[], value: TradeRow): void {
    const { form, host } = this;
    // another order that is chosen by now is for all that are ticked
    const isSameStock = this.market === value['market'] && this.chosen?.stkcode === value['stkcode'];
    const isThere = isSameStock && this.bsflag === value['bsflag'];
    if (!untickServed(isThere ? host.accounts : { untick() {} }, outcomes)) return;
    // what was typed meanwhile is meant for the next one
    const isAsSent = compareShallow({ ...form.values }, { ...form.values, ...pick(value, fields) });
    if (isAsSent) for (const { name } of fields) if (form.has(name)) form.$(name).reset('');
    // a form of a button alone would go out again with the next press
    if (!fields.length && isThere) form.set({ stock: '' });
    form.goOn('stock');
  }
}

const pick = (value: TradeRow, fields: readonly DescribedField[]): TradeRow =>
  Object.fromEntries(fields.map(({ name }) => [name, value[name]]));
