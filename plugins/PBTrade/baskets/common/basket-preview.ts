import type { CachedQuote } from '@ob/trade';
import {
  type Account,
  bsFlagConst,
  businessProps,
  type Clock,
  type Disposable,
  DisposableStore,
  PBDicts as F,
  formatDate,
  lastPrice,
  mul,
  numberOf,
  opTypeConst,
  PriceMode,
  type RowOutcome,
  round,
  type StoreEvent,
  storeEvent,
  sub,
  type TradeRow,
  textOf,
  throttle,
  toDisposable,
} from '@ob/trade';
import { action, compareShallow, computed, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import type { CodeTemplate } from '../../order-entry/common/code-templates';
import type { OrderModel } from '../../order-entry/common/order-model';
import { type MembersHost, TemplateMembers } from '../../order-entry/common/template-members';
import { templatePriced } from '../../order-entry/common/template-prices';
import { algorithmChecks, algorithmFault } from '../../rules/common/algorithm-checks';
import { basketMoney, isOnMargin } from '../../rules/common/basket-money';
import { amountOf, flagOf as flagIn, sideOf, withFees } from '../../rules/common/basket-quantities';
import type { BasketRules } from '../../rules/common/minstr-rules';
import type { AlgoSelection, OrderRow, RulesCache } from '../../rules/common/order-form';
import { isBeyondWorth } from '../../rules/common/order-quantities';
import { holdingFault, unknownHoldings } from '../../rules/common/order-rows';
import { heldIn, NO_SCHEME, type SchemeCache } from '../../rules/common/schemes';
import { isSelling } from '../../rules/common/sides';
import { accountRows, heldRows, type PreviewTab } from './account-rows';
import { type BasketValues, flagOf, hasSchemes, isByScheme, isTransfer, priceOf, rightTypeOf } from './basket-choice';
import { aimFault, exclusionOf, faultOf, isTarget, limitOf, noFilter, type PreviewFilter } from './preview-exclusions';

// What a basket comes to before it is sent: a row for each of its securities in each account, or in each scheme. What
// stands here is what goes out. A row that has gone out stays gone until the user begins anew.

export interface PreviewHost extends MembersHost {
  readonly clock: Clock;
  readonly cache: RulesCache &
    Pick<SchemeCache, 'getSchemeGroup'> & { on(event: StoreEvent, listener: () => void): Disposable };
  readonly rules: BasketRules;
  readonly filter: { get(): Partial<PreviewFilter>; set(filter: PreviewFilter): void };
}

/** What the user made of a row. */
interface Typed {
  readonly price?: number;
  readonly qty?: number;
  readonly isTicked?: boolean;
  /** On which the price and the quantity are meant: a rebalancing may come to the other one. */
  readonly side?: string;
}

export interface AccountTotal extends ReturnType<BasketRules['calculateSummary']> {
  readonly tab: PreviewTab;
  /** More money than the account has. */
  readonly lacking: number;
  /** It buys, and nobody knows yet whether the account has the money. */
  readonly isMoneyUnknown: boolean;
}

/** How often moved prices and holdings are taken in, at most. */
const RECHECK_EVERY = 3000;
/** Of keys that follow each other only the last one is reckoned with. */
const TYPING = 60;
export const SENT = '已下达';
/** What became of rows that don't go out again. */
const gone: Partial<Record<RowOutcome['state'], string>> = { done: SENT, unknown: '结果未知，请核对指令' };
/** What stays as it went out, whatever the form says since. */
const ordered = [F.FN_BSFLAG, F.FN_PRICEMODE, F.FN_PRICETYPE, F.FN_INSTRPRICE, F.FN_INSTRQTY, F.FN_INSTRAMT];

/** It may pay what it likes. */
export const isAtAnyPrice = (algorithm: AlgoSelection | undefined) =>
  algorithm?.selectStore?.priceMode === PriceMode.ANY_PRICE;

/**
 * What is to be held, or is sold for an amount, hangs on what it is worth, not on how far an order may go: by the day's lower limit
 * a tenth too much would be sold.
 */
const isCountedByWorth = (values: BasketValues) =>
  isTransfer(values) || (isSelling(values.opType) && isBeyondWorth(values));

function keepBack(row: TradeRow, reason: string): void {
  if (!row['isSent']) Object.assign(row, { isHasError: true, [F.FN_REMARK]: reason, [F.FN_EX_INSTR_CHECKED]: false });
}

/** Fields that rules add. */
const later = Object.fromEntries(
  [
    ...[F.FN_EX_INSTRM_SDK_FILTER_FLAG, F.FN_EX_CALC_INSTRAMT, F.FN_EX_CALC_DEPOSIT_INSTRAMT, F.FN_PREMARGIN],
    ...[F.FN_EX_CLTRL, F.FN_EX_FILTER_FINANCING, F.FN_EX_FILTER_MARGIN, 'lacking', 'soon'],
  ].map((field) => [field, null]),
);

/**
 * An object whose fields were set by their names one after the other is a table to the engine, and takes twenty times as
 * long to be copied as one that was read as a whole.
 */
const copyable = (row: TradeRow): TradeRow => JSON.parse(JSON.stringify(row)) as TradeRow;

export class BasketPreview {
  rows: readonly TradeRow[] = [];
  totals: readonly AccountTotal[] = [];
  filter: PreviewFilter;
  /** The schemes that are ticked, by their keys. */
  chosenSchemes: ReadonlySet<string> = new Set();
  /** `ownPrices`: so many of the chosen have a price that was typed for them alone. */
  pressed: (Pick<BasketPreview, 'values' | 'subject' | 'chosen'> & { readonly ownPrices: number }) | undefined;
  private moved = 0;
  /** What a rebalancing sells beside the basket. */
  private sold: readonly TradeRow[] = [];
  private readonly template: TemplateMembers;
  private readonly typed = new Map<string, Typed>();
  private readonly fates = new Map<string, RowOutcome>();
  /** On which day each outcome was told. */
  private readonly told = new WeakMap<RowOutcome, string>();
  /** Limit prices stay as they were when they were first shown. */
  private readonly kept = new Map<string, TradeRow>();
  private readonly shapes = new Map<TradeRow, Map<string | undefined, TradeRow>>();
  private pricedFor = '';
  private countedFor = '';
  private order: OrderModel | undefined;

  private readonly algorithms = algorithmChecks(() => this.order?.algorithm?.selectStore?.currentAlgoName ?? '');

  constructor(private readonly host: PreviewHost) {
    this.filter = { ...noFilter, ...host.filter.get() };
    this.template = new TemplateMembers(
      host,
      () => {
        const { templetType: kind, stock } = this.values;
        const of = this.tabs.map(({ key }) => key).join();
        const held =
          kind === 'position'
            ? { of: of && `position:${of}`, read: () => heldRows(this.host.cache, this.tabs) }
            : undefined;
        return { kind, code: stock || undefined, held };
      },
      () => this.sold,
    );
    makeObservable<this, 'moved' | 'order' | 'sold'>(this, {
      ...{ sold: observableRef, orderRows: computed },
      ...{ rows: observableRef, totals: observableRef, filter: observableRef, moved: observableRef },
      ...{ chosenSchemes: observableRef, chooseSchemes: action },
      ...{ order: observableRef, recheck: action, refresh: action, renew: action, setFilter: action },
    });
  }

  get values(): BasketValues {
    return this.order!.form.values as BasketValues;
  }

  get algorithm(): AlgoSelection | undefined {
    return this.order?.algorithm;
  }

  get hasOwnPrices(): boolean {
    return this.host.cache.isRegistration();
  }

  securityOf(row: TradeRow) {
    return this.host.cache.stock(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
  }

  /** Why it is not known what the basket consists of. */
  get fault(): string {
    void this.moved;
    const isHeld = this.order !== undefined && this.values.templetType === 'position';
    const accounts = isHeld ? this.tabs.map(({ asset }) => asset) : [];
    return this.template.fault || unknownHoldings(this.host.cache, accounts);
  }

  get isLoading(): boolean {
    return this.template.all === undefined && !this.fault && Boolean(this.order?.stock);
  }

  /** Those that go out. */
  get chosen(): readonly TradeRow[] {
    return this.rows.filter((row) => row[F.FN_EX_INSTR_CHECKED]);
  }

  /** So many have gone out already. Those of a rebalancing leave the preview once they are matched. */
  get sent(): number {
    return this.countFates(({ state }) => gone[state] !== undefined);
  }

  /** Of these nobody knows whether the firm has them. */
  get unknown(): number {
    return this.countFates(({ state }) => state === 'unknown');
  }

  private countFates(isMeant: (fate: RowOutcome) => boolean): number {
    void this.rows;
    return [...this.fates.values()].filter(isMeant).length;
  }

  /** There is nothing to do: each account holds what it should. */
  get isOnTarget(): boolean {
    return !this.rows.length && isTransfer(this.values) && Boolean(this.template.all?.length);
  }

  /** The parts of what the ticked accounts hold, where one of these can be meant. */
  get schemes(): readonly TradeRow[] {
    void this.moved;
    const { order } = this;
    if (!order || !isByScheme(this.values)) return [];
    const ticked = new Set(order.projectids.map(textOf));
    const isMeant = (scheme: TradeRow) =>
      ticked.has(textOf(scheme[F.FN_PROJECTID])) &&
      (textOf(scheme[F.FN_SCHEMEID]) || NO_SCHEME) !== NO_SCHEME &&
      heldIn(scheme).length > 0;
    return [...this.host.cache.getSchemeGroup().values()].filter(isMeant);
  }

  chooseSchemes(keys: Iterable<string>): void {
    this.chosenSchemes = new Set(keys);
  }

  get tabs(): readonly PreviewTab[] {
    const funds = this.order?.funds ?? [];
    if (this.order && isByScheme(this.values)) {
      const assets = new Map(funds.map(({ asset }) => [textOf(asset.projectid), asset]));
      const chosen = this.schemes.filter(({ kid }) => this.chosenSchemes.has(textOf(kid)));
      return chosen.map((scheme) => ({
        ...{ key: textOf(scheme['kid']), asset: assets.get(textOf(scheme[F.FN_PROJECTID]))! },
        ...{ schemeid: textOf(scheme[F.FN_SCHEMEID]), schemename: textOf(scheme[F.FN_SCHEMENAME]) },
      }));
    }
    return funds.map(({ asset }) => ({ key: textOf(asset.projectid), asset, schemeid: NO_SCHEME, schemename: '' }));
  }

  // Following the form

  /** For as long as the form is seen. Who comes back finds prices as they are then. */
  watch(order: OrderModel): Disposable {
    runInAction(() => (this.order = order));
    this.kept.clear();
    this.forgetGone();
    const { cache, clock } = this.host;
    const watching = new DisposableStore();
    const recheck = throttle(() => this.recheck(), clock, RECHECK_EVERY);
    // schemes are made of holdings, seconds after these have come
    for (const event of [storeEvent.StkholdChange, storeEvent.CalcStkholdChange, storeEvent.FundProjectCombChange]) {
      watching.add(cache.on(event, recheck));
    }
    // a rebalancing leaves out what is under way
    watching.add(cache.on(storeEvent.CalcInstrChange, () => isTransfer(this.values) && recheck()));
    watching.add(cache.on(storeEvent.LoadingProgress, recheck));
    watching.add(this.template.watch(recheck, () => this.recheck()));
    const day = this.host.onDay?.(() => this.beginDay());
    if (day) watching.add(day);
    const ends = [
      reaction(
        () => [this.values.stock, this.values.opType],
        () => this.renew(),
        { equals: compareShallow },
      ),
      reaction(
        () => [this.values, this.tabs, this.template.all, this.moved, this.filter, this.algorithmKey],
        () => this.refresh(),
        { equals: compareShallow, delay: TYPING, fireImmediately: true },
      ),
    ];
    for (const end of ends) watching.add(toDisposable(end));
    return watching;
  }

  private get algorithmKey(): string {
    const { selectType = '', selectStore } = this.algorithm ?? {};
    return [selectType, selectStore?.algoType, selectStore?.priceMode].join();
  }

  recheck(): void {
    this.moved++;
    this.template.reread();
  }

  /**
   * What went out the day before may go out again, and prices that were first shown then are none. The firm begins hours after
   * midnight, and what went out since then is of this day.
   */
  private beginDay(): void {
    this.forgetGone();
    this.kept.clear();
    this.recheck();
  }

  private forgetGone(): void {
    for (const [kid, fate] of this.fates) if (this.told.get(fate) !== this.today()) this.fates.delete(kid);
  }

  private today(): string {
    return formatDate('yyyyMMdd', new Date(this.host.clock.now()));
  }

  /** Forgets what the user has changed, and what has gone out. */
  renew(): void {
    this.typed.clear();
    this.fates.clear();
    this.kept.clear();
    this.moved++;
  }

  /** A template has other contents now, or is gone. */
  templateChanged(indexid: string, template: TradeRow | undefined): void {
    const { order } = this;
    const { templetType, stock } = order ? this.values : {};
    if (!order || templetType !== 'basket' || !stock || stock.stkcode !== indexid) return;
    const changed: CodeTemplate | undefined = template && {
      ...stock,
      name: textOf(template['indexname']),
      data: template,
    };
    // who draws it anew hasn't chosen it anew: what has gone out isn't sent once more. A rebalancing reckons with that by itself
    const fates = isTransfer(this.values) ? [] : [...this.fates];
    order.form.set({ stock: changed });
    if (template) for (const [kid, fate] of fates) this.fates.set(kid, fate);
  }

  setFilter(change: Partial<PreviewFilter>): void {
    const { filter } = this.host;
    this.filter = { ...this.filter, ...change };
    // the other form's preview has changed the rest of them since
    filter.set({ ...noFilter, ...filter.get(), ...change });
  }

  // The rows

  /** The button was pressed: what stands there now goes out, whatever changes until the user has answered all questions. */
  press(): void {
    this.refresh();
    const { values, subject, chosen } = this;
    const ownPrices = chosen.filter(({ kid }) => this.typed.get(textOf(kid))?.price !== undefined).length;
    this.pressed = { values, subject, chosen, ownPrices };
  }

  /** Works out all rows anew. */
  refresh(): void {
    if (!this.order) return;
    const { values } = this;
    this.forgetTyped(values);
    this.shapes.clear();
    const parts = values.stock && this.template.all?.length ? this.tabs.map((tab) => this.rowsOf(tab, values)) : [];
    this.rows = parts.flatMap(({ rows }) => rows);
    this.totals = parts.map(({ total }) => total);
    this.sold = this.rows.filter((row) => row[F.FN_EX_TRANSFER_ADD_INSTR]);
  }

  /** Prices belong to how they were chosen, and quantities to what they were worked out from. */
  private forgetTyped(values: BasketValues): void {
    const pricedFor = JSON.stringify([priceOf(values), values.opType, this.algorithmKey]);
    const countedFor = [values.num, values.numType, values.opType].join();
    const forget = (field: 'price' | 'qty') => {
      for (const [kid, { [field]: _, ...others }] of this.typed) this.typed.set(kid, others);
    };
    if (pricedFor !== this.pricedFor) {
      forget('price');
      this.kept.clear();
    }
    if (countedFor !== this.countedFor) forget('qty');
    Object.assign(this, { pricedFor, countedFor });
  }

  private rowsOf(tab: PreviewTab, values: BasketValues): { rows: TradeRow[]; total: AccountTotal } {
    const { rules } = this.host;
    const { opType, num, numType: type, templetType, stock } = values;
    const members = this.template.all!.filter(
      (member) => templetType !== 'position' || textOf(member['tab']) === tab.key,
    );
    const seen = new Map<string, number>();
    const isOwn = this.filter.uncltrlInputCheckBox;
    const [schemename, { projectid, fundid }] = [this.schemeName(tab, values), tab.asset];
    const isByWorth = isCountedByWorth(values);
    const datas = members.map((member) => {
      const shape = this.shapeOf(member, isOwn ? this.flagFor(tab.asset, member, values) : undefined, values);
      const id = textOf(shape['kid']);
      const times = seen.get(id) ?? 0;
      seen.set(id, times + 1);
      const row: TradeRow = { ...shape };
      const kid = `${tab.key}_${id}${times ? `_${times}` : ''}`;
      row['kid'] = kid;
      row['tab'] = tab.key;
      row[F.FN_PROJECTID] = projectid;
      row[F.FN_FUNDID] = fundid;
      row[F.FN_SCHEMEID] = tab.schemeid;
      row[F.FN_SCHEMENAME] = schemename;
      const typed = this.typed.get(kid)?.price;
      if (isByWorth) row[F.FN_INSTRPRICE] = this.worthOf(row, values);
      else if (typed !== undefined) row[F.FN_INSTRPRICE] = typed;
      return row;
    });
    const minstrInput = { opType, type, num, code: { data: { righttype: rightTypeOf(stock) } } };
    const algorithm = this.order!.algorithm;
    const order = {
      key: tab.key,
      vals: { minstrInput, asset: tab.asset },
      datas,
      ...(algorithm && { paramStore: algorithm }),
    };
    const { datas: worked } = rules.calcOrderData(order);
    const rows = worked.filter((row) => !row[F.FN_EX_INSTRM_SDK_FILTER_FLAG]);
    for (const row of rows) {
      const aimless = holdingFault(this.host.cache, opType, [tab.asset]) || aimFault(values, row, tab.asset.detail);
      this.finish(row, tab, values, algorithm);
      if (aimless) keepBack(row, aimless);
    }
    const ticked = rows.filter((row) => row[F.FN_EX_INSTR_CHECKED]);
    const total = rules.calculateSummary(rows, ticked);
    // of what goes out, also where it was typed; an ordinary rebalancing pays with what it sells
    const spent = isOnMargin(opType) ? total.totalPreMargin : opType === opTypeConst.Buy ? total.buyMoney : 0;
    const isMoneyUnknown = spent > 0 && this.host.cache.lacksRecords?.(projectid) === true;
    const available = isMoneyUnknown ? spent : basketMoney(opType, type, num, tab.asset.detail).amtAvl;
    const lacking = Math.max(0, sub(spent, available));
    if (lacking) for (const row of rows) row['lacking'] = lacking;
    return { rows, total: { ...total, tab, lacking, isMoneyUnknown } };
  }

  private worthOf(row: TradeRow, values: BasketValues): unknown {
    if (!isBeyondWorth(values)) return row[F.FN_INSTRPRICE];
    const quote = this.host.cache.quote(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
    return quote ? lastPrice(quote as CachedQuote) : 0;
  }

  private schemeName(tab: PreviewTab, { hasPlan, plan, opType }: BasketValues): string {
    return hasPlan && !hasSchemes(opType) ? plan : tab.schemename;
  }

  /** What the rows of a security have in common in all accounts. There are thousands of them, and each is a copy of this. */
  private shapeOf(member: TradeRow, ownFlag: string | undefined, values: BasketValues): TradeRow {
    const [market, stkcode] = [textOf(member[F.FN_MARKET]), textOf(member[F.FN_STKCODE])];
    const id = `${market}_${stkcode}`;
    const known = this.shapes.get(member)?.get(ownFlag);
    if (known) return known;
    const security = this.host.cache.stock(market, stkcode);
    const bsflag = ownFlag ?? flagOf(values, security?.stktype ?? '');
    const shape = copyable({
      ...later,
      ...{ kid: id, tab: '', [F.FN_PROJECTID]: '', [F.FN_FUNDID]: '', [F.FN_SCHEMEID]: '', [F.FN_SCHEMENAME]: '' },
      ...{ [F.FN_MARKET]: market, [F.FN_STKCODE]: stkcode, [F.FN_BSFLAG]: bsflag },
      [F.FN_STKNAME]: (security as TradeRow | undefined)?.['stkname'] ?? member['stkname'] ?? '',
      ...{ [F.FN_PRICEMODE]: '', [F.FN_PRICETYPE]: '', [F.FN_INSTRPRICE]: 0, [F.FN_INSTRQTY]: 0, [F.FN_INSTRAMT]: 0 },
      ...{ [F.FN_REMARK]: '', [F.FN_BASKET_CALCREMARK]: '', [F.FN_EX_INSTR_CHECKED]: false },
      [F.FN_RIGHT_RATE]: numberOf(member['rightrate']) || 0,
      ...{ qty: numberOf(member['qty']) || 0, stkamt: numberOf(member['stkamt']) || 0 },
      ...{ replaceflag: member['replaceflag'] ?? '', ETFChaneltype: member['chaneltype'] ?? '' },
      ETFMarket: values.templetType === 'etf' && values.stock ? values.stock.market : '',
      ...{ isSent: false, isHasError: false, ...this.quoted(market, stkcode) },
    });
    this.price(shape, values);
    const shapes = this.shapes.get(member) ?? new Map<string | undefined, TradeRow>();
    this.shapes.set(member, shapes.set(ownFlag, shape));
    return shape;
  }

  /** What the market says of a security now. */
  private quoted(market: string, stkcode: string): TradeRow {
    const quote = this.host.cache.quote(market, stkcode) as CachedQuote | undefined;
    const { lastprice, roc, stop } = quote ?? {};
    return { [F.FN_LASTPRICE]: lastprice, [F.FN_RISE]: roc, [F.FN_STOP]: stop, limit: limitOf(quote) };
  }

  /** What can't be financed is bought with the account's own money, where the user wants that. */
  private flagFor(asset: Account, member: TradeRow, values: BasketValues): string {
    const stktype = this.securityOf(member)?.stktype ?? '';
    const flag = flagOf(values, stktype);
    // before its lists are there nobody knows what can't be financed
    const isKnown = flag === bsFlagConst.RZMR && !asset.lacksCreditLists;
    const isOwn = isKnown && !isTarget({ row: member, asset }, 'creditfundctrl');
    return isOwn ? flagOf({ ...values, opType: opTypeConst.Buy }, stktype) : flag;
  }

  /** The same for a security in all accounts, unless the user has typed another one. */
  private price(row: TradeRow, values: BasketValues): void {
    const { cache } = this.host;
    const [market, stkcode, bsflag] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]), flagIn(row)];
    const key = `${market}:${stkcode}:${bsflag}`;
    const opType = businessProps[bsflag]?.opType;
    // a price from before an outage, or from when somebody last looked, is none to stay at
    const isOld = cache.quote(market, stkcode)?.isOld === true;
    if (isOld) this.kept.delete(key);
    const priced = this.kept.get(key) ?? templatePriced(cache, { market, stkcode, bsflag, opType }, priceOf(values));
    if (!isOld && values.priceMode === PriceMode.LIMIT_PRICE && Number(priced['price']) > 0) this.kept.set(key, priced);
    row[F.FN_PRICEMODE] = priced['pricemode'];
    row[F.FN_PRICETYPE] = priced['pricetype'];
    row[F.FN_INSTRPRICE] = this.typed.get(textOf(row['kid']))?.price ?? priced['price'];
  }

  /** What the rules have worked out, with what the user made of it, and whether it goes out. */
  private finish(row: TradeRow, tab: PreviewTab, values: BasketValues, algorithm: AlgoSelection | undefined): void {
    const { cache, rules } = this.host;
    if (row[F.FN_EX_TRANSFER_ADD_INSTR]) {
      const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
      Object.assign(row, {
        kid: `${tab.key}_${market}_${stkcode}_sold`,
        tab: tab.key,
        ...this.quoted(market, stkcode),
      });
    }
    const typed = this.typedFor(row);
    // a rebalancing sells what it would have bought
    const isByWorth = isCountedByWorth(values);
    if (isByWorth) this.price(row, values);
    if (typed.qty !== undefined) row[F.FN_INSTRQTY] = typed.qty;
    const [price, qty] = [amountOf(row, F.FN_INSTRPRICE), amountOf(row, F.FN_INSTRQTY)];
    if (isByWorth || typed.qty !== undefined) row[F.FN_INSTRAMT] = withFees(row, round(mul(price, qty), 2));
    if (flagIn(row) === bsFlagConst.RZMR) row[F.FN_PREMARGIN] = rules.calcMarginQtyModeMinstr(row, mul(price, qty));
    const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
    const quote = cache.quote(market, stkcode) as CachedQuote | undefined;
    const stktype = cache.stock(market, stkcode)?.stktype ?? '';
    const held =
      sideOf(row) === opTypeConst.Sale
        ? cache.holding(tab.asset.projectid, market, stkcode, { schemeid: tab.schemeid })
        : undefined;
    const isReserved =
      flagIn(row) === bsFlagConst.ZXRQMC && cache.getCreditPrivate(tab.asset.projectid, market, stkcode) !== undefined;
    const available = amountOf(held ?? {}, F.FN_T0STKAVL);
    const judged = { row, stktype, asset: tab.asset, quote, available, isReserved };
    if (tab.asset.isCreditAsset()) {
      row[F.FN_EX_CLTRL] = tab.asset.getCollateral?.(market, stkcode) !== undefined;
      row[F.FN_EX_FILTER_FINANCING] = isTarget(judged, 'creditfundctrl');
      row[F.FN_EX_FILTER_MARGIN] = isTarget(judged, 'creditstkctrl');
    }
    row[F.FN_BASKET_CALCREMARK] = row[F.FN_REMARK];
    const fate = this.fates.get(textOf(row['kid']));
    const barred = () =>
      algorithm ? algorithmFault(this.algorithms, { selection: algorithm, market, stktype, bsflag: flagIn(row) }) : '';
    const told = (fate && gone[fate.state]) ?? '';
    const fault = told || faultOf(judged, typed.price !== undefined) || barred();
    const left = fault || exclusionOf(this.filter, judged);
    row['isSent'] = told !== '';
    row['isHasError'] = fault !== '';
    row[F.FN_REMARK] = left || (fate?.reason && `未下达：${fate.reason}`) || row[F.FN_BASKET_CALCREMARK];
    row[F.FN_EX_INSTR_CHECKED] = !fault && (typed.isTicked ?? !left);
    // whom it is left to may pay what he likes: the price was good for reckoning alone
    if (isAtAnyPrice(algorithm)) Object.assign(row, { [F.FN_PRICEMODE]: PriceMode.ANY_PRICE, [F.FN_PRICETYPE]: '' });
    if (told) for (const field of ordered) row[field] = fate!.row[field];
  }

  // What the user does with them

  private typedFor(row: TradeRow): Typed {
    const kid = textOf(row['kid']);
    const typed = this.typed.get(kid) ?? {};
    if (typed.side === undefined || typed.side === sideOf(row)) return typed;
    const { price: _price, qty: _qty, side: _side, ...others } = typed;
    this.typed.set(kid, others);
    return others;
  }

  change(kid: string, change: Pick<Typed, 'price' | 'qty'>): void {
    const row = this.rows.find((one) => one['kid'] === kid);
    this.typed.set(kid, { ...this.typed.get(kid), ...change, ...(row && { side: sideOf(row) }) });
    this.refresh();
  }

  tick(kids: Iterable<string>, isTicked: (kid: string) => boolean): void {
    for (const kid of kids) this.typed.set(kid, { ...this.typed.get(kid), isTicked: isTicked(kid) });
    this.refresh();
  }

  /** What is ordered, and on which side. */
  get subject(): string {
    const { stock, templetType, opType } = this.values;
    const { market = '', stkcode = '', chaneltype = '' } = stock || {};
    return [templetType, market, stkcode, chaneltype, opType].join();
  }

  /** What became of rows that were sent, now or later: it says nothing of another basket with the same shares. */
  settle(outcomes: readonly RowOutcome[], subject = this.subject): void {
    // what was told before may be of a share that has gone out since
    const news = outcomes.filter((outcome) => !this.told.has(outcome));
    for (const outcome of news) this.told.set(outcome, this.today());
    if (subject !== this.subject) return;
    for (const outcome of news) if (outcome.state !== 'kept') this.fates.set(textOf(outcome.row['kid']), outcome);
    this.refresh();
  }

  /** What the accounts of the page show. */
  get orderRows(): OrderRow[] {
    const lacking = new Map(this.totals.map((total) => [total.tab.key, total.lacking]));
    return accountRows(this.chosen, lacking, this.order !== undefined && isTransfer(this.values));
  }
}
