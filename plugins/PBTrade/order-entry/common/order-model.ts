import type { BookTarget } from '@ob/trade';
import {
  add,
  Dict,
  type ExchangeRate,
  floatedPrice,
  fundMode,
  isBuyBackStkType,
  leavePress,
  namedPrice,
  numberOf,
  numTypeConst,
  opTypeConst,
  PBDicts,
  PriceMode,
  SAME_PRESS,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { action, compareShallow, computed, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import { snapshotOf } from '../../algorithms/common/algo-store';
import { accountNames } from '../../confirm-popups/common/row-values';
import { NOT_SHOWN } from '../../data/common/requests';
import type { AlgoSelection, Availability, OrderInput, OrderRow, SelectedAccount } from '../../rules/common/order-form';
import { unitOf } from '../../rules/common/order-remarks';
import { laymenIn, laymenNotice, tickKeyOf } from './account-ticks';
import type { RowOutcome } from './contracts';
import { marketFields, type OrderBusiness, type OrderValues } from './order-business';
import { type OrderHost, PricedOrder } from './order-price';

// The state behind an order form, the same for every business: what the user filled in, the quote of the security, what
// the order comes to for each ticked account, and the one way in which it is sent. What can be worked out is worked out
// when it is read.

export interface QuickOrder {
  /** Which price of the quote. */
  readonly betsValue: string;
  /** So many per cent on top of it. */
  readonly floatRateValue: number;
  readonly opType: string;
  readonly numType: string;
  readonly num: unknown;
}

const MOST_NAMES = 3;
export const SAME = '与刚下达的委托相同，重复按键未再次下单';

const { LIMIT_PRICE, MARKET_PRICE, FOLLOW_PRICE, ANY_PRICE } = PriceMode;

export class OrderModel extends PricedOrder implements BookTarget {
  funds: readonly SelectedAccount[];
  /** The algorithm that the order is left to. None trades after hours. */
  readonly algorithm: AlgoSelection | undefined;
  protected sent: { readonly values: object; readonly until: number } | undefined;
  /** Nobody knew of this one until just now. */
  private arrived: { readonly values: object; readonly press: string; readonly until: number } | undefined;
  /** Its user has said no to this one. `isThere`: the same had no answer then, and has arrived since. */
  private declined: { readonly wanted: object; isThere: boolean } | undefined;
  private quickKey: { readonly key: string; readonly until: number } | undefined;
  /** The quick key whose order is on its way, by itself and with the accounts that it is for. */
  private quickSent = { press: '', key: '' };
  /** What a quick key's order left of a quantity that accounts share, for as long as the form stands as that has left it. */
  private quickRest: { readonly key: string; readonly of: object; readonly num: string } | undefined;

  constructor(business: OrderBusiness, host: OrderHost) {
    super(business, host);
    this.funds = host.accounts.accounts;
    this.algorithm = business.isFixedPriceMode || business.isRequest || business.priceOf ? undefined : host.algorithm;
    makeObservable(this, {
      ...{ funds: observableRef, choose: action },
      ...{ value: computed, orderData: computed, preValidData: computed, priceModes: computed, useAnyPrice: computed },
    });
    const { accountField } = business;
    if (accountField === undefined) {
      this.owned.add(host.accounts.onChange(() => runInAction(() => (this.funds = host.accounts.accounts))));
    } else {
      const named = () => host.cache.asset(this.form.values[accountField]);
      const take = reaction(named, (asset) => (this.funds = asset ? [{ asset, rate: 0 }] : []), {
        fireImmediately: true,
      });
      this.owned.add(toDisposable(take));
    }
    const keep = reaction(
      () => [this.form.values.opType, this.isShared, this.priceModes, this.numTypes],
      () => this.keepToOffers(),
      { fireImmediately: true },
    );
    this.owned.add(toDisposable(keep));
    const tell = reaction(
      () => numberOf(this.form.values.num) || 0,
      (qty) => this.algorithm?.setInstrQty?.(qty),
    );
    this.owned.add(toDisposable(tell));
  }

  // What the order is

  get bsflag(): string {
    return this.business.flags(this).bsflag;
  }

  /** Separated by commas: what brings accounts to a target buys for some of them, and sells for others. */
  get flags(): string {
    const rows = this.side.theme === 'transfer' ? this.orderData : [];
    return [...new Set([this.bsflag, ...rows.map((row) => row.bsflag)])].join();
  }

  /** The order as rules read it. */
  get value(): OrderInput & { readonly [more: string]: unknown } {
    const { stock, price, ...values } = this.form.values;
    const { market = '', stkcode = '', name: stkName = '', stktype: stkType = '' } = stock || {};
    return {
      ...{ ...values, market, stkcode, stkName, stkType, price: price === '' ? '' : numberOf(price) },
      priceMode: this.priceMode,
      ...{ raiseLimitPrice: this.quote?.maxrisevalue, downLimitPrice: this.quote?.maxdownvalue },
      ...{ ...this.business.flags(this), funds: this.funds, paramStore: this.algorithm },
      isFixedPriceMode: this.business.isFixedPriceMode ?? false,
      ...this.business.input?.(this),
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
    return this.rules.calcNumMoneyAvail(this.value);
  }

  /** Yuan for a dollar of Hong Kong. */
  exchangeRates(market?: string): ExchangeRate {
    return this.host.cache.getHKExchangeRate(market);
  }

  /** What its quantities count. */
  get unit(): string {
    return this.business.unit ?? unitOf(this.stock?.stktype ?? '');
  }

  /** Bonds: their quantity may be typed as a face value, and is. */
  get hasFace(): boolean {
    return this.form.has('isRMB');
  }

  get isFace(): boolean {
    const { isRMB, numType } = this.form.values;
    return isRMB === '1' && numType === numTypeConst.NUM_TYPE;
  }

  /** Of which a part can be had by a click. Several accounts have each their own most, and a quantity is for each. */
  get divisible(): number {
    const { num, numType } = this.form.values;
    const isOpen = this.hasFace && !num && numType === numTypeConst.NUM_TYPE;
    return isOpen && this.funds.length === 1 ? this.preValidData.numAvail : 0;
  }

  /** What the typed number counts. */
  get numUnit(): string {
    const { numType } = this.form.values;
    if (numType === numTypeConst.NUM_TYPE) return this.unit;
    const { amountUnit } = this.business;
    return (numType === numTypeConst.MONEY_TYPE && amountUnit) || Dict.numTypeOptUtil[numType] || '';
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

  /** An algorithm that may pay any price leaves the form's out. */
  override get priceMode(): string {
    return this.algorithm?.selectStore?.priceMode === ANY_PRICE ? ANY_PRICE : super.priceMode;
  }

  get priceModes() {
    // an algorithm prices its orders itself, within the limit
    const others = [
      ...(this.hasMarketOrders ? [MARKET_PRICE] : []),
      FOLLOW_PRICE,
      ...(this.useAnyPrice ? [ANY_PRICE] : []),
    ];
    const modes = [LIMIT_PRICE, ...(this.algorithm?.isQXAlgo ? [] : others)];
    return modes.map((value) => ({ value, label: Dict.price_mode[value] ?? value }));
  }

  /** Repos have none, nor has an exchange whose kinds of them can't be chosen here. */
  private get hasMarketOrders(): boolean {
    if (this.business.hasOneMarketOrder) return true;
    const { market, stktype = '' } = this.stock ?? {};
    const known = marketFields.filter(({ name }) => this.form.has(name));
    return !isBuyBackStkType(stktype) && known.some((field) => !market || field.market === market);
  }

  get numTypes() {
    const { Buy, Sale } = Dict.numTypeOpt;
    const { theme } = this.side;
    const { NUM_TYPE, NETASSET_TYPE } = numTypeConst;
    const { numTypes } = this.business;
    const own = typeof numTypes === 'function' ? numTypes(this) : numTypes;
    const known: Readonly<Record<string, string>> =
      typeof numTypes === 'function'
        ? Dict.numTypeConstStr
        : theme === 'transfer'
          ? { [NUM_TYPE]: Buy[NUM_TYPE], [NETASSET_TYPE]: Buy[NETASSET_TYPE] }
          : theme === 'sell'
            ? Sale
            : Buy;
    // the accounts share shares only
    const isOffered = (value: string) => (!this.isShared || value === NUM_TYPE) && (own?.includes(value) ?? true);
    const offered = Object.entries(known).filter(([value]) => isOffered(value));
    const options = offered.map(([value, label]) => ({ value, label }));
    return own ? options.toSorted((one, other) => own.indexOf(one.value) - own.indexOf(other.value)) : options;
  }

  offersSide(opType: string): boolean {
    return !this.isShared || this.business.sides.find(({ value }) => value === opType)?.theme !== 'transfer';
  }

  /** Books and quick keys say buy and sell, whatever the business calls it. */
  private sideFor(opType: string): string {
    const { business, side: chosen } = this;
    const sides = (business.buttons?.(this)?.flat() ?? business.sides).filter(({ value }) => this.offersSide(value));
    const theme = opType === opTypeConst.Sale ? 'sell' : 'buy';
    const own = sides.find(({ value }) => value === opType);
    // who closes what he bought sells, and goes on to do so
    const same = chosen.theme === theme && sides.includes(chosen) ? chosen : undefined;
    return (own ?? same ?? sides.find((side) => side.theme === theme) ?? sides[0]!).value;
  }

  search = (text: string) => this.host.search(text, this.business);

  setting(key: string): string {
    const value = this.host.settings.get(key);
    return typeof value === 'string' ? value : '';
  }

  /** A choice that the next form begins with. */
  choose(name: string, value: string, key = name.replace('price', 'Price')): void {
    this.form.$(name).edit(value);
    this.host.settings.set(key, value, true);
  }

  /** Fills in the sale of all that can be sold of a holding. Says why not where that isn't for this form, or ''. */
  takeHolding(holding: TradeRow): string {
    const [market, stkcode] = [textOf(holding[PBDicts.FN_MARKET]), textOf(holding[PBDicts.FN_STKCODE])];
    const stock = this.securityOf(market, stkcode);
    const { admits, sides, endOf, hasCards } = this.business;
    // what is sold short, or to repay a loan, is no sale of a holding
    if (!stock || !admits(stock) || !(endOf || sides.some(({ value }) => value === opTypeConst.Sale))) {
      return '当前界面不支持此标的卖出，请切换界面';
    }
    // the form names no scheme: its order sells of the account's whole holding, and the scheme would still have its part
    if (numberOf(holding[PBDicts.FN_SCHEMEID])) {
      const name = textOf(holding[PBDicts.FN_SCHEMENAME]) || textOf(holding[PBDicts.FN_SCHEMEID]);
      return `该持仓属于组合“${name}”，此处卖出不计入该组合。请在持仓中勾选后减仓或平仓。`;
    }
    // the form names no card, so its order sells what is on the main one
    const ofOrder = this.host.cache.holding(holding[PBDicts.FN_PROJECTID], market, stkcode);
    const card = textOf(holding[PBDicts.FN_SECUID]);
    if (!hasCards && card && card !== textOf(ofOrder?.[PBDicts.FN_SECUID])) {
      return `该持仓在股东卡${card}上，此处下单只卖出主卡的持仓。请在持仓中勾选后减仓。`;
    }
    const num = textOf(holding[PBDicts.FN_T0STKAVL]);
    this.form.set({ stock, opType: opTypeConst.Sale, numType: numTypeConst.NUM_TYPE, num, ...endOf?.(holding, this) });
    return '';
  }

  // Sending

  /** Fills the form from the quote and sends it, or says why it doesn't. */
  async quickOrder(wanted: QuickOrder): Promise<boolean> {
    const { betsValue, floatRateValue, opType, numType, num } = wanted;
    const { form, quote, host } = this;
    if (this.business.isRequest || form.$('priceMode').value === ANY_PRICE) return false;
    // its price may have moved since the same key came, which is no other order
    const press = JSON.stringify([wanted, this.stockKey]);
    const key = press + this.projectids.join();
    if (form.isSubmitting) {
      if (key !== this.quickSent.key) form.miss();
      return false;
    }
    // pressed again after a refusal it means what is left, not the whole once more
    const rest = this.restOfKey?.key === press && this.restOfKey.num;
    const isSame = this.quickKey?.key === key && host.clock.passed() < this.quickKey.until;
    const price = quote && this.stock ? namedPrice(quote, betsValue) : 0;
    const refusal =
      (isSame && (this.told || SAME)) ||
      (!this.stock && '请选择证券代码') ||
      (this.quoteFault && '行情中断，快捷下单未执行') ||
      (this.isPriceLocked && '价格已锁定，快捷下单未执行') ||
      // the key names a price, and that would be left out
      (this.priceMode === ANY_PRICE && '算法按任意价执行，快捷下单未执行') ||
      (!price && '所选档位没有价格，快捷下单未执行');
    if (refusal) {
      form.invalidate(refusal);
      return false;
    }
    runInAction(() => {
      form.set({ opType: this.sideFor(opType), numType, num: rest || String(num || '') });
      this.takePrice(floatedPrice(quote!, price, floatRateValue, this.decimals));
    });
    if (form.$('numType').value !== numType) {
      form.invalidate('此处不能按快捷键所设的数量类型下单，快捷下单未执行');
      return false;
    }
    const { sent } = this;
    this.quickSent = { press, key };
    const isDone = await form.submit().finally(() => (this.quickSent = { press: '', key: '' }));
    if (this.sent !== sent) {
      // accounts that were served have lost their ticks by now
      this.quickKey = { key: press + this.projectids.join(), until: host.clock.passed() + SAME_PRESS };
    }
    return isDone;
  }

  /** One of several buttons: its side is ordered. */
  sendSide(opType: string): void {
    const { form } = this;
    if (!form.isSubmitting) form.set({ opType });
    else if (form.values.opType !== opType) return form.miss();
    void form.submit();
  }

  /** Where clicks on its book go: nowhere while the price is not the market's. */
  get clickTarget(): BookTarget | undefined {
    return this.business.isRequest || this.business.priceOf?.(this) ? undefined : this;
  }

  takeSide(opType: string): void {
    this.form.set({ opType: this.sideFor(opType) });
  }

  /** A click on a price that also sends: not on one that may be old, nor where it would be left out. */
  sendClicked(): void {
    if (this.quoteFault) this.form.invalidate('行情中断，点击价格未下单');
    else if (this.priceMode === ANY_PRICE) this.form.invalidate('算法按任意价执行，点击价格未下单');
    else void this.form.submit();
  }

  /** The form is in order: asks the rules, and hands over what it comes to. */
  protected async place(): Promise<void> {
    const { form, host, value, business, stockKey, projectids } = this;
    const market = this.stock?.market ?? '';
    if (this.isPriceUnread) return this.refuse(`价格超出涨跌停，已改为${form.values.price}，请核对后再下单`, 'price');
    let values = this.chosen;
    // who sends with Enter what a key had left goes on with that order
    const press = this.quickSent.press || (this.restOfKey?.key ?? '');
    if (this.isEcho) return form.invalidate(this.told || SAME);
    const wanted = press ? { ...this.unpriced, press } : this.refused;
    const { declined } = this;
    this.declined = undefined;
    if (declined?.isThere && compareShallow(wanted, declined.wanted)) {
      // he has what he wanted, and would be asked no more: from the next press on he means another one
      this.arrived = { values, press, until: host.clock.passed() + SAME_PRESS };
    }
    const { arrived } = this;
    const isArrived = arrived && (press ? press === arrived.press : compareShallow(values, arrived.values));
    if (isArrived && host.clock.passed() < arrived.until) {
      leavePress();
      return form.invalidate(this.told || SAME);
    }
    this.told = '';
    if (!this.funds.length) return this.refuse('请勾选下单账户', '');
    // ticked for another form of the page, or before this side was chosen
    const laymen = business.isForProfessionals?.(this) ? laymenIn(this.funds) : [];
    if (laymen.length) return this.refuse(laymenNotice(laymen, true), '');
    const { result, shouldDoOrder, errField, errMsg } = this.rules.validate(value);
    if (!result && !shouldDoOrder) {
      host.pressed?.(form.values.opType);
      return this.refuse(errMsg, fields[errField] ?? errField);
    }
    const algorithm = snapshotOf(this.algorithm);
    // what is shown may be reckoned from holdings that had only come in part
    const isToTarget = this.side.theme === 'transfer';
    if (isToTarget) this.recheck();
    const placedSince = isToTarget ? host.placedSince?.() : undefined;
    const datas = leftTo(algorithm, this.orderData);
    if (!datas.some(goesOut)) return this.refuse(datas[0]?.remark || '没有可下达的数量', 'num');
    // whoever waits may choose another side by then
    const { flags } = this;
    const barred = host.algorithmRefusal && (await host.algorithmRefusal(datas, algorithm));
    if (barred !== undefined) return barred ? this.refuse(barred, 'algorithm') : undefined;
    const ways = isToTarget ? ([datas.filter(goesOut)] as const) : ([] as const);
    if (host.vaildNextFlow && !(await host.vaildNextFlow(projectids, flags, market, ...ways))) return;
    host.pressed?.(form.values.opType);
    let isSent = true;
    try {
      const left = () => this.awaitAnswer();
      const about = { businessType: business.type, tips: errMsg, algorithm, left, placedSince };
      const outcomes = await host.send({ datas }, { ...about, reckon: (row) => this.reckoned(value, row) });
      isSent = outcomes.some(({ state }) => state !== 'kept');
      if (!isSent) this.declined = { wanted, isThere: false };
      const fault = this.faultOf(outcomes);
      const gone = outcomes.filter(({ state }) => state === 'done' || state === 'unknown');
      // what was refused once more is still left
      if (gone.length) this.quickRest = undefined;
      if (fault) {
        // whoever presses again means those that did not go out; another order is for all that are ticked
        const isThere = stockKey === this.stockKey && form.values.opType === values.opType;
        const unticks = isThere && !business.accountField && !business.marksSent;
        if (unticks) host.accounts.untick(gone.map(({ row }) => tickKeyOf(row)));
        const rest = add(0, ...outcomes.flatMap((one) => (gone.includes(one) ? [] : numberOf(one.row['qty']) || 0)));
        // the others share what is left, not the whole once more; who has typed another order by now keeps it
        if (this.isShared && gone.length && rest && compareShallow(this.chosen, values)) {
          form.set({ num: String(rest) });
          values = { ...values, num: String(rest) };
          if (press) this.quickRest = { key: press, of: this.unpriced, num: String(rest) };
        }
        this.tellFaults(outcomes);
        // who presses again right then has read that nobody knows, and would be asked no more
        const hear = ({ state, later }: RowOutcome) => {
          if (state === 'done') {
            this.arrived = { values, press, until: host.clock.passed() + SAME_PRESS };
            if (this.declined && compareShallow(wanted, this.declined.wanted)) this.declined.isThere = true;
          }
          void later?.then(hear);
        };
        for (const { later } of outcomes) void later?.then(hear);
      }
      if (!fault && isSent) this.goOn();
    } finally {
      if (isSent) this.sent = { values, until: host.clock.passed() + SAME_PRESS };
    }
  }

  /** A key that bounced, or the second half of a double click. */
  protected get isEcho(): boolean {
    const { sent } = this;
    return sent !== undefined && this.host.clock.passed() < sent.until && compareShallow(this.chosen, sent.values);
  }

  /** What it has sent was taken back: the same again repeats nothing. */
  takenBack(): void {
    this.sent = undefined;
    this.arrived = undefined;
    this.declined = undefined;
  }

  protected faultOf(outcomes: readonly RowOutcome[]): string {
    const of = (wanted: RowOutcome['state']) => outcomes.filter(({ state }) => state === wanted);
    const [refused, unknown] = [of('refused'), of('unknown')];
    const reasons = new Map<string, number>();
    for (const { reason } of refused) reasons.set(reason, (reasons.get(reason) ?? 0) + 1);
    const counted = [...reasons].map(([reason, count]) => (reasons.size > 1 ? `${reason}（${count}笔）` : reason));
    return [
      refused.length && `${refused.length}笔未下达：${counted.join('，')}`,
      unknown.length && `${unknown.length}笔结果未知${this.notShown(unknown)}，请先核对指令，不要重复下单`,
    ]
      .filter(Boolean)
      .join('；');
  }

  /** Whose orders have no record at the firm: he looks at these first. The message list has them all. */
  private notShown(unknown: readonly RowOutcome[]): string {
    const rows = unknown.filter(({ reason }) => reason === NOT_SHOWN).map(({ row }) => row);
    if (!rows.length) return '';
    const nameOf = ({ projectid }: TradeRow) => {
      const { fundname, projectname } = accountNames(this.host.cache, projectid);
      return [fundname, projectname].filter(Boolean).join('/') || projectid;
    };
    // a basket has many rows for each
    const names = [...new Set(rows.map(nameOf))];
    const others = names.length > MOST_NAMES ? `等${rows.length}笔` : '';
    return `（${names.slice(0, MOST_NAMES).join('、')}${others}后台暂无记录，但仍可能执行）`;
  }

  /** A row that was changed in the confirmation, as the form would have had it: what it comes to, and what is to be told. */
  reckoned(form: OrderInput, row: TradeRow): TradeRow {
    const { opType, bsflag, qty, price } = row;
    // at the market's price the form's own counts
    const typed = row['pricemode'] === LIMIT_PRICE ? { price: numberOf(price) } : {};
    const input = {
      ...{ ...form, ...typed, opType: textOf(opType), bsflag: textOf(bsflag), num: numberOf(qty) },
      ...{ numType: numTypeConst.NUM_TYPE, fundMode: '', funds: fundsOf(form, row) },
    };
    const [own] = this.rules.calcOrderData(input);
    return { ...row, money: own?.money, remark: own?.remark };
  }

  /** The order is out, and the hand goes on to the next one. */
  protected goOn(): void {
    this.form.goOn('stock');
  }

  protected override get refused(): object {
    return { ...this.chosen, accounts: String(this.projectids) };
  }

  private get restOfKey() {
    const { quickRest } = this;
    return quickRest && compareShallow(this.unpriced, quickRest.of) ? quickRest : undefined;
  }

  private get unpriced(): object {
    return { ...this.refused, price: '' };
  }

  protected override get chosen(): OrderValues {
    return { ...super.chosen, algorithm: JSON.stringify(snapshotOf(this.algorithm)) };
  }

  // Following what changes

  /** What was chosen before may not go with the side, the security or shared quantities. */
  private keepToOffers(): void {
    const { form } = this;
    const { opType, numType, priceMode } = form.values;
    if (!this.offersSide(opType)) form.set({ opType: this.sideFor(opTypeConst.Buy) });
    const [first] = this.numTypes;
    if (first && !this.numTypes.some(({ value }) => value === numType)) form.set({ numType: first.value, num: '' });
    if (!this.priceModes.some(({ value }) => value === priceMode)) form.set({ priceMode: LIMIT_PRICE });
  }

  /** Accounts may share a quantity. */
  get canShare(): boolean {
    const { isRequest, hasCards, isForEach, accountField } = this.business;
    return !isRequest && !hasCards && !isForEach && !accountField;
  }

  private get isShared(): boolean {
    return this.form.$('fundMode').value === fundMode.apportion;
  }

  private get rules() {
    return this.business.rules(this.host.rules, this);
  }
}

/** Whose a row is, with what his business knows of him: what he can borrow, for one. */
const fundsOf = ({ funds = [] }: OrderInput, row: TradeRow): readonly SelectedAccount[] =>
  funds.filter(({ asset, secuidInfo }) =>
    secuidInfo ? tickKeyOf(row) === tickKeyOf({ ...asset, ...secuidInfo }) : asset.projectid === row['projectid'],
  );

/** Rules name some fields as the firm does. */
const fields: Readonly<Record<string, string>> = { stkcode: 'stock', instrtype: 'algorithm', qty: 'num' };

/** An algorithm that may pay any price has no limit to keep to. */
function leftTo(algorithm: AlgoSelection | undefined, rows: readonly OrderRow[]): readonly OrderRow[] {
  if (algorithm?.selectStore?.priceMode !== ANY_PRICE) return rows;
  return rows.map((row) => ({ ...row, pricemode: ANY_PRICE, pricetype: '', price: 0 }));
}

/** Issuers are asked for an amount too. */
const goesOut = ({ qty, money, isHasError }: OrderRow) => !isHasError && (qty > 0 || money > 0);
