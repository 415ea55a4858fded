import {
  accountBusiFlag,
  type Disposable,
  DisposableStore,
  Emitter,
  PBDicts as F,
  ftHedgeFlag,
  ftPositionType,
  hedgeMode,
  isETFStkType,
  marketFt,
  numberOf,
  numTypeConst,
  opTypeConst,
  PriceMode,
  right_type_val,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { compareShallow, computed, makeObservable, reaction, runInAction } from 'mobx';
import type { CodeTemplate, TemplateKind } from '../../order-entry/common/code-templates';
import type { AccountSelection, SendOrder } from '../../order-entry/common/contracts';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import { OrderModel } from '../../order-entry/common/order-model';
import type { OrderHost } from '../../order-entry/common/order-price';
import type { Availability, InputResult, OrderInput, OrderRow, SelectedAccount } from '../../rules/common/order-form';
import { heldIn, type SchemeCache } from '../../rules/common/schemes';
import { hedgeFault } from './hedge-checks';
import { calcHedgeStockUnit, getBasketNumInput, type HedgeValues, hedgeForm, stockUnits } from './hedge-form';
import { futuresLegRows } from './hedge-futures-leg';
import { closableOf, getSchemeOptionData, hedgeSchemes } from './hedge-schemes';
import { HedgeStockLeg, type StockLegHost } from './hedge-stock-leg';
import { hedgeMonitorTexts } from './hedge-texts';

// One hedge while it is filled in: opening and closing have a form each, and keep what was typed.

export interface HedgeHost {
  readonly order: Omit<OrderHost, 'accounts' | 'send'>;
  readonly stocks: StockLegHost;
  readonly cache: SchemeCache;
  /** Accounts of a kind that can trade. */
  accounts(busiflag: string): readonly { readonly label: string; readonly value: string }[];
  searchContracts(text: string): readonly ChosenSecurity[];
  /** The servers that keep an account. Both legs are sent to the same ones. */
  serverGroup(projectid: unknown): unknown;
  /** Whether both instructions may go to whom they would go next. */
  vaildNextFlow(projectids: readonly string[]): Promise<boolean>;
  /** `tips`: what the user has to know, and may do all the same. */
  send(hedge: HedgeOrder, tips: string): ReturnType<SendOrder>;
  /** Shows how it would be ordered. */
  explain(hedge: HedgeOrder): void;
}

/** The account of a leg, and the scheme that it trades for. */
export interface LegAccount {
  readonly projectid: string;
  readonly schemeid: string;
  readonly schemename: string;
}

export const CHANGED = '提交期间内容已修改，请重新提交';
const nobody: LegAccount = { projectid: '', schemeid: '0', schemename: '' };

export class HedgeOrder implements Disposable {
  /** The futures leg, which has the form. */
  readonly order: OrderModel;
  readonly stocks: HedgeStockLeg;
  private funds: readonly SelectedAccount[] = [];
  private isTried = false;
  /** The contract whose lots the form has filled in. */
  private closed: ChosenSecurity | undefined;
  private readonly accountChanges = new Emitter<void>();
  private readonly owned = new DisposableStore();

  constructor(
    readonly mode: string,
    private readonly host: HedgeHost,
  ) {
    const accounts: AccountSelection = {
      ...{ onChange: this.accountChanges.event, untick: () => {} },
      get accounts() {
        return funds();
      },
    };
    const funds = () => this.funds;
    let pressed = {};
    const vaildNextFlow = async () => {
      pressed = this.filledIn;
      return this.isTried || host.vaildNextFlow([this.stockAccount.projectid, this.futuresAccount.projectid]);
    };
    const send: SendOrder = async (_rows, { tips }) => {
      // both legs are read from the form: what stands there by now may be half of the next one
      if (!compareShallow(pressed, this.filledIn)) return [{ row: {}, state: 'refused', reason: CHANGED }];
      // holdings, money and prices have moved while the user was asked who is to handle it
      const fault = hedgeFault(this, host);
      if (fault) return [{ row: {}, state: 'refused', reason: fault.text }];
      if (!this.isTried) return host.send(this, tips);
      host.explain(this);
      return [];
    };
    this.order = new OrderModel(hedgeForm(this), { ...host.order, accounts, vaildNextFlow, send });
    this.stocks = new HedgeStockLeg(host.stocks, () => this.stockChoice);
    makeObservable(this, {
      stockChoice: computed,
      futuresRows: computed,
      stockAccount: computed,
      futuresAccount: computed,
    });
    const follow = reaction(
      () => this.futuresAccount.projectid,
      (projectid) => this.takeAccount(projectid),
    );
    this.owned.add(toDisposable(follow));
  }

  get isClosing(): boolean {
    return this.mode === hedgeMode.LongShortClose;
  }

  get values(): HedgeValues {
    return this.order.form.values as HedgeValues;
  }

  /** What the user made of the form: not the price, where that moves by itself. */
  get filledIn(): object {
    const { values } = this;
    return values.priceMode === PriceMode.LIMIT_PRICE ? values : { ...values, price: '' };
  }

  /** Checks the form as if it were sent, and shows how it would be ordered. Nothing leaves. */
  async tryOut(): Promise<void> {
    if (this.order.form.isSubmitting) return;
    this.isTried = true;
    try {
      await this.order.form.submit();
    } finally {
      this.isTried = false;
    }
  }

  private set(values: Partial<HedgeValues>): void {
    runInAction(() => this.order.form.set(values));
  }

  private takeAccount(projectid: string): void {
    const asset = this.host.order.cache.asset(projectid);
    this.funds = asset ? [{ asset }] : [];
    this.accountChanges.fire();
  }

  // Accounts and schemes

  get stockAccount(): LegAccount {
    return this.accountOf(this.values.stkAccount);
  }

  get futuresAccount(): LegAccount {
    return this.accountOf(this.values.ftAccount);
  }

  private accountOf(value: string): LegAccount {
    // schemes come and go with holdings
    void this.stocks.moved;
    if (!value) return nobody;
    if (!this.isClosing) {
      const { schemename } = this.values;
      return { projectid: value, schemeid: this.knownScheme, schemename };
    }
    const scheme = this.schemeOf(value);
    if (!scheme) return nobody;
    const schemeid = textOf(scheme[F.FN_SCHEMEID]) || '0';
    return { projectid: textOf(scheme[F.FN_PROJECTID]), schemeid, schemename: textOf(scheme[F.FN_SCHEMENAME]) };
  }

  private schemeOf(key: string): TradeRow | undefined {
    return this.host.cache.getSchemeGroup().get(key);
  }

  /** An open hedge of these two accounts that is called the same: the new one adds to it. */
  get knownScheme(): string {
    const { schemename, stkAccount, ftAccount } = this.values;
    const isOf = (key: string, projectid: string) => textOf(this.schemeOf(key)?.[F.FN_PROJECTID]) === projectid;
    const known = this.schemes.find(
      ({ name, stock, futures }) => name === schemename.trim() && isOf(stock, stkAccount) && isOf(futures, ftAccount),
    );
    return known?.schemeid ?? '0';
  }

  private get schemes() {
    void this.order.rechecks;
    return hedgeSchemes(this.host.cache, accountBusiFlag);
  }

  get schemeOptions() {
    return this.schemes.map(({ schemeid, name, stock }) => {
      const product = textOf((this.host.cache.asset(this.schemeOf(stock)?.[F.FN_PROJECTID]) as TradeRow)?.['fundname']);
      return { value: schemeid, label: `${schemeid} - ${name} (${product})` };
    });
  }

  accountsOf(busiflag: string) {
    void this.order.rechecks;
    return this.isClosing ? getSchemeOptionData(this.host.cache, busiflag) : this.host.accounts(busiflag);
  }

  readonly chooseStockAccount = (stkAccount: string): void => {
    this.set({ stkAccount, ...(this.isClosing && { stkNum: '100' }) });
  };

  /** A scheme is closed with the contract that it has, and all its lots. */
  readonly chooseFuturesAccount = (ftAccount: string): void => {
    this.set({ ftAccount });
    if (this.isClosing) this.closeAllOf(this.soldContracts[0]);
  };

  /** So is another contract of the same scheme. Who comes back to the one before keeps what he has typed. */
  readonly chooseContract = (stock: ChosenSecurity | '' | undefined): void => {
    this.order.form.$('stock').edit(stock);
    const isSame = stock && this.closed?.market === stock.market && this.closed.stkcode === stock.stkcode;
    if (stock && !isSame && this.isClosing && this.values.ftAccount) this.closeAllOf(stock);
  };

  private closeAllOf(stock: ChosenSecurity | undefined): void {
    this.closed = stock;
    this.set({ stock: stock ?? '', numType: numTypeConst.NUM_TYPE, num: '' });
    const { lots, hedgeflag } = closableOf(this.schemeOf(this.values.ftAccount), stock);
    this.set({ num: lots ? String(lots) : '', hedgeflag });
  }

  readonly chooseScheme = (schemeid: string): void => {
    const scheme = this.schemes.find((one) => one.schemeid === schemeid);
    this.set({ schemeid: scheme ? schemeid : '' });
    if (!scheme) return;
    this.chooseStockAccount(scheme.stock);
    this.chooseFuturesAccount(scheme.futures);
  };

  /** While it is off each leg may have taken another scheme. */
  readonly checkScheme = (isCheckScheme: boolean): void => {
    this.set({ isCheckScheme });
    if (isCheckScheme) this.chooseScheme(this.values.schemeid);
  };

  /** A contract goes to the futures, a fund to the shares that it consists of. */
  takeSecurity(stock: ChosenSecurity): void {
    const { market, stkcode, name, stktype = '' } = stock;
    if (market === marketFt.CFFX) this.chooseContract(stock);
    if (this.isClosing || !isETFStkType(stktype)) return;
    this.chooseTemplate('etf');
    this.chooseCode({ market, stkcode, name, data: stock });
  }

  // The stock leg

  readonly chooseTemplate = (templetType: TemplateKind): void => {
    if (templetType !== this.values.templetType) this.set({ templetType, code: '', stkNum: '' });
  };

  /** What is opened is called after what is bought, until the user says otherwise. */
  readonly chooseCode = (code: CodeTemplate | '' | undefined): void => {
    this.set({ code });
    if (!code) return;
    const isWeighted = (code.data as TradeRow)['righttype'] === right_type_val.RIGHT_MODE;
    const { priority, stkUnit } = this.values;
    const units = stockUnits(priority, this.mode, this.basketKind);
    this.set({
      schemename: code.name,
      stkNum: '',
      ...(isWeighted && !units.includes(stkUnit) && { stkUnit: units[0] ?? '' }),
    });
  };

  get stockNumber() {
    return getBasketNumInput(this.mode, this.values.code || undefined);
  }

  get stockUnitText(): string {
    const { templetType, code } = this.values;
    return hedgeMonitorTexts.getStockUnit({ templetType, code: code ? { data: code.data as TradeRow } : undefined });
  }

  private get basketKind(): unknown {
    const { code } = this.values;
    return code ? (code.data as TradeRow)['righttype'] : undefined;
  }

  get stockChoice() {
    const { values } = this;
    const { stkPriceMode, stkPriceType, stkPriceTypeSH, stkPriceTypeSZ, stkPriceTypeNT, priceDiff, mark } = values;
    return {
      ...{ opType: this.isClosing ? opTypeConst.Sale : opTypeConst.Buy, templetType: values.templetType },
      ...{ code: values.code || undefined, ...this.stockAccount },
      ...{ num: values.stkNum, numType: this.stockNumber.numType },
      ...{ priceMode: stkPriceMode, priceType: stkPriceType, priceTypeSH: stkPriceTypeSH },
      ...{ priceTypeSZ: stkPriceTypeSZ, priceTypeNT: stkPriceTypeNT, priceDiffType: values.priceDiffType, mark },
      priceDiff: `${(numberOf(priceDiff) || 0) * (mark === '-' ? -1 : 1)}`,
    };
  }

  // The futures leg

  /** What can be closed is what the scheme has sold. */
  readonly searchContracts = (text: string): readonly ChosenSecurity[] => {
    if (!this.isClosing || !this.values.ftAccount) return this.host.searchContracts(text);
    const code = text.toUpperCase();
    return this.soldContracts.filter(
      ({ stkcode, name }) => stkcode.toUpperCase().includes(code) || name.includes(text),
    );
  };

  private get soldContracts(): readonly ChosenSecurity[] {
    const sold = heldIn(this.schemeOf(this.values.ftAccount)).filter(
      (row) => row[F.FN_DIRECTION] === ftPositionType.Short && numberOf(row[F.FN_T0STKAVL]) > 0,
    );
    return sold.flatMap((row) => {
      const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
      return (market === marketFt.CFFX && this.host.order.cache.stock(market, stkcode)) || [];
    });
  }

  /** Lots that can be bought back. */
  get closable(): number {
    const { ftAccount, stock, hedgeflag } = this.values;
    return closableOf(this.schemeOf(ftAccount), stock || undefined, hedgeflag).lots;
  }

  /** The next one with each click: speculation, hedging, arbitrage. */
  readonly changeHedgeflag = (): void => {
    const flags: readonly string[] = Object.values(ftHedgeFlag);
    const hedgeflag = flags[(flags.indexOf(this.values.hedgeflag) + 1) % flags.length]!;
    this.set({ hedgeflag });
    if (this.isClosing && this.values.ftAccount) this.set({ num: String(this.closable || '') });
  };

  /** The futures that are ordered: one row, or none while the form says too little. */
  get futuresRows(): readonly OrderRow[] {
    return this.order.orderData;
  }

  get futuresSummary(): { readonly name: string; readonly num: number; readonly count: number } {
    const [row] = this.futuresRows;
    return { name: textOf(this.order.stock?.name), num: row?.qty ?? 0, count: numberOf(row?.['contrVal']) || 0 };
  }

  /** A price beyond the day's limits can be sent, and is told. */
  get futuresErrorTips(): string {
    const { priceMode } = this.values;
    const price = numberOf(this.values.price) || 0;
    const { maxrisevalue = 0, maxdownvalue = 0 } = this.order.quote ?? {};
    if (priceMode === PriceMode.MARKET_PRICE || !price) return '';
    if (price < maxdownvalue) return '指令价格低于跌停价';
    return maxrisevalue && price > maxrisevalue ? '指令价格高于涨停价' : '';
  }

  /** Fewer lots than were asked for leave a part of the shares without a hedge. */
  get cappedLots(): string {
    const [row] = this.futuresRows;
    const isCapped = row && numberOf(row['calcQty']) > row.qty;
    return isCapped ? `期货手数超出可${this.isClosing ? '平' : '开'}数量，按${row.qty}手下单` : '';
  }

  get futuresAvailable(): string {
    const [row] = this.futuresRows;
    if (!row || this.values.numType !== numTypeConst.NUM_TYPE) return '';
    return `${this.isClosing ? '可平' : '可开'} ${numberOf(row['avlQty']) || 0}`;
  }

  // The terms

  readonly choosePriority = (priority: string): void => {
    const units = stockUnits(priority, this.mode, this.basketKind);
    const { stkUnit } = this.values;
    this.set({ priority, ...(units.includes(stkUnit) ? {} : { stkUnit: units[0] ?? '', stkQty: '' }) });
  };

  /** The number was meant in the old unit. */
  readonly toggleUnit = (): void => {
    const { priority, stkUnit } = this.values;
    const next = calcHedgeStockUnit(priority, stkUnit, this.mode, this.basketKind);
    if (next !== stkUnit) this.set({ stkUnit: next, stkQty: '' });
  };

  // What order forms ask of rules

  readonly rules = {
    calcOrderData: (input: OrderInput): OrderRow[] => futuresLegRows(this, this.host.order, input),
    calcNumMoneyAvail: (): Availability => ({ numAvail: -1, placeholder: '' }),
    validate: (): InputResult => {
      const fault = hedgeFault(this, this.host);
      if (fault) return { result: false, shouldDoOrder: false, errField: fault.field, errMsg: fault.text };
      const errMsg = [
        this.futuresErrorTips,
        this.cappedLots,
        this.stocks.quoteFault,
        this.stocks.stopped && `${this.stocks.stopped}只成分股停牌，不下单`,
        this.stocks.kept && `其他股东卡上的${this.stocks.kept}只持仓不随本次平仓卖出，请另行处理`,
        this.order.quoteFault && '期货行情中断，价格可能已过期',
      ]
        .filter(Boolean)
        .join('；');
      return { result: !errMsg, shouldDoOrder: Boolean(errMsg), errField: '', errMsg };
    },
  };

  /** For as long as the form is seen. */
  watch(): Disposable {
    const watching = new DisposableStore();
    watching.add(this.order.watch());
    watching.add(this.stocks.watch());
    return watching;
  }

  dispose(): void {
    this.owned.dispose();
    this.order.dispose();
  }
}
