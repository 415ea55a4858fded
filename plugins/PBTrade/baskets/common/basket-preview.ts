import {
  type Account,
  bsFlagConst,
  businessProps,
  type Clock,
  type Disposable,
  DisposableStore,
  PBDicts as F,
  marketType,
  mul,
  numberOf,
  opTypeConst,
  PriceMode,
  round,
  type StoreEvent,
  storeEvent,
  sub,
  type TradeRow,
  textOf,
  throttle,
  toDisposable,
} from '@ob/trade';
import { action, compareShallow, makeObservable, observableRef, reaction } from 'mobx';
import type { CachedQuote } from '../../data/common/cached-quote';
import type { OrderModel } from '../../order-entry/common/order-model';
import { type MembersHost, TemplateMembers } from '../../order-entry/common/template-members';
import { templatePriced } from '../../order-entry/common/template-prices';
import { algorithmChecks, algorithmFault } from '../../rules/common/algorithm-checks';
import type { RowOutcome } from '../../rules/common/answers';
import { amountOf, flagOf as flagIn, sideOf, withFees } from '../../rules/common/basket-quantities';
import { standardBonds } from '../../rules/common/hold-data';
import type { BasketRules } from '../../rules/common/minstr-rules';
import type { AlgoSelection, OrderRow, RulesCache } from '../../rules/common/order-form';
import { type BasketValues, flagOf, priceOf, rightTypeOf } from './basket-choice';
import { exclusionOf, faultOf, isTarget, limitOf, noFilter, type PreviewFilter } from './preview-exclusions';

// What a basket comes to before it is sent: a row for each of its securities in each account, or in each scheme. What
// stands here is what goes out. A row that has gone out stays gone until the user begins anew.

export interface PreviewHost extends MembersHost {
  readonly clock: Clock;
  readonly cache: RulesCache & { on(event: StoreEvent, listener: () => void): Disposable };
  readonly rules: BasketRules;
  readonly filter: { get(): Partial<PreviewFilter>; set(filter: PreviewFilter): void };
}

/** An account, or a part of what it holds. */
export interface PreviewTab {
  readonly key: string;
  readonly asset: Account;
  readonly schemeid: string;
  readonly schemename: string;
}

/** What the user made of a row. */
interface Typed {
  readonly price?: number;
  readonly qty?: number;
  readonly isTicked?: boolean;
}

export interface AccountTotal extends ReturnType<BasketRules['calculateSummary']> {
  readonly tab: PreviewTab;
  /** More money than the account has. */
  readonly lacking: number;
}

/** How often moved prices and holdings are taken in, at most. */
const RECHECK_EVERY = 3000;
/** Of keys that follow each other only the last one is reckoned with. */
const TYPING = 60;
const NO_SCHEME = '0';
const gone = { done: '已下达', unknown: '结果未知，请核对指令' } as const;

/** Standard bonds and funds over the counter are sold nowhere. */
const isOnExchange = (row: TradeRow) =>
  row[F.FN_MARKET] !== marketType.CW && !standardBonds.has(textOf(row[F.FN_STKCODE]));

export class BasketPreview {
  rows: readonly TradeRow[] = [];
  totals: readonly AccountTotal[] = [];
  filter: PreviewFilter;
  private moved = 0;
  private readonly template: TemplateMembers;
  private readonly typed = new Map<string, Typed>();
  private readonly fates = new Map<string, RowOutcome>();
  /** Limit prices stay as they were when they were first shown. */
  private readonly kept = new Map<string, TradeRow>();
  /** A security has the same price in all accounts. */
  private readonly prices = new Map<string, TradeRow>();
  private pricedFor = '';
  private countedFor = '';
  private order: OrderModel | undefined;

  private readonly algorithms = algorithmChecks(() => this.order?.algorithm?.selectStore?.currentAlgoName ?? '');

  constructor(private readonly host: PreviewHost) {
    this.filter = { ...noFilter, ...host.filter.get() };
    this.template = new TemplateMembers(host, () => {
      const { templetType: kind, stock } = this.values;
      const of = this.tabs.map(({ key }) => key).join();
      const held = kind === 'position' ? { of: of && `position:${of}`, read: () => this.holdings() } : undefined;
      return { kind, code: stock || undefined, held };
    });
    makeObservable<this, 'moved' | 'order'>(this, {
      ...{ rows: observableRef, totals: observableRef, filter: observableRef, moved: observableRef },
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
    return this.template.fault;
  }

  get isLoading(): boolean {
    return this.template.all === undefined && !this.fault && Boolean(this.order?.stock);
  }

  /** Those that go out. */
  get chosen(): readonly TradeRow[] {
    return this.rows.filter((row) => row[F.FN_EX_INSTR_CHECKED]);
  }

  /** So many of them have gone out already. */
  get sent(): number {
    return this.rows.filter((row) => row['isSent']).length;
  }

  get tabs(): readonly PreviewTab[] {
    const funds = this.order?.funds ?? [];
    return funds.map(({ asset }) => ({ key: textOf(asset.projectid), asset, schemeid: NO_SCHEME, schemename: '' }));
  }

  // Following the form

  /** For as long as the form is seen. Who comes back finds prices as they are then. */
  watch(order: OrderModel): Disposable {
    if (this.order !== order) this.order = order;
    this.kept.clear();
    const { cache, clock } = this.host;
    const watching = new DisposableStore();
    const recheck = throttle(() => this.recheck(), clock, RECHECK_EVERY);
    for (const event of [storeEvent.StkholdChange, storeEvent.FundProjectCombChange]) {
      watching.add(cache.on(event, recheck));
    }
    watching.add(this.template.watch(recheck));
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

  /** Forgets what the user has changed, and what has gone out. */
  renew(): void {
    this.typed.clear();
    this.fates.clear();
    this.kept.clear();
    this.moved++;
  }

  setFilter(change: Partial<PreviewFilter>): void {
    this.filter = { ...this.filter, ...change };
    this.host.filter.set(this.filter);
  }

  // The rows

  /** Works out all rows anew. */
  refresh(): void {
    if (!this.order) return;
    const { values } = this;
    this.forgetTyped(values);
    this.prices.clear();
    const parts = values.stock && this.template.all?.length ? this.tabs.map((tab) => this.rowsOf(tab, values)) : [];
    this.rows = parts.flatMap(({ rows }) => rows);
    this.totals = parts.map(({ total }) => total);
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
    const datas = members.map((member) => {
      const id = `${textOf(member[F.FN_MARKET])}_${textOf(member[F.FN_STKCODE])}`;
      const times = seen.get(id) ?? 0;
      seen.set(id, times + 1);
      return this.rowOf(member, `${tab.key}_${id}${times ? `_${times}` : ''}`, tab, values);
    });
    const minstrInput = { opType, type, num, code: { data: { righttype: rightTypeOf(stock) } } };
    const algorithm = this.order!.algorithm;
    const order = {
      key: tab.key,
      vals: { minstrInput, asset: tab.asset },
      datas,
      ...(algorithm && { paramStore: algorithm }),
    };
    const { datas: worked, overflowAsset } = rules.calcOrderData(order);
    const rows = worked.filter((row) => !row[F.FN_EX_INSTRM_SDK_FILTER_FLAG]);
    for (const row of rows) this.finish(row, tab, values, algorithm);
    const ticked = rows.filter((row) => row[F.FN_EX_INSTR_CHECKED]);
    const total = rules.calculateSummary(rows, ticked);
    const [over] = overflowAsset.datas;
    const lacking = over ? Math.max(0, sub(total.buyMoney, over.buyAvlAmt)) : 0;
    if (lacking) for (const row of rows) row['lacking'] = lacking;
    return { rows, total: { ...total, tab, lacking } };
  }

  private rowOf(member: TradeRow, kid: string, tab: PreviewTab, values: BasketValues): TradeRow {
    const { cache } = this.host;
    const [market, stkcode] = [textOf(member[F.FN_MARKET]), textOf(member[F.FN_STKCODE])];
    const security = cache.stock(market, stkcode);
    const bsflag = this.flagOf(tab.asset, { market, stkcode, stktype: security?.stktype ?? '' }, values);
    const row: TradeRow = {
      kid,
      [F.FN_PROJECTID]: tab.asset.projectid,
      [F.FN_FUNDID]: tab.asset.fundid,
      [F.FN_SCHEMEID]: tab.schemeid,
      [F.FN_SCHEMENAME]: values.hasPlan && values.opType !== opTypeConst.Sale ? values.plan : tab.schemename,
      [F.FN_MARKET]: market,
      [F.FN_STKCODE]: stkcode,
      [F.FN_STKNAME]: (security as TradeRow | undefined)?.['stkname'] ?? member['stkname'] ?? '',
      [F.FN_BSFLAG]: bsflag,
      [F.FN_PRICEMODE]: '',
      [F.FN_PRICETYPE]: '',
      [F.FN_INSTRPRICE]: 0,
      [F.FN_INSTRQTY]: 0,
      [F.FN_INSTRAMT]: 0,
      [F.FN_REMARK]: '',
      [F.FN_RIGHT_RATE]: numberOf(member['rightrate']) || 0,
      qty: numberOf(member['qty']) || 0,
      stkamt: numberOf(member['stkamt']) || 0,
      replaceflag: member['replaceflag'] ?? '',
      ETFChaneltype: member['chaneltype'] ?? '',
      ETFMarket: values.templetType === 'etf' && values.stock ? values.stock.market : '',
    };
    this.price(row, values);
    return row;
  }

  /** What can't be financed is bought with the account's own money, where the user wants that. */
  private flagOf(
    asset: Account,
    { market, stkcode, stktype }: { market: string; stkcode: string; stktype: string },
    values: BasketValues,
  ): string {
    const flag = flagOf(values, stktype);
    const isOwn = flag === bsFlagConst.RZMR && this.filter.uncltrlInputCheckBox;
    const row = { [F.FN_MARKET]: market, [F.FN_STKCODE]: stkcode };
    return isOwn && !isTarget({ row, asset }, 'creditfundctrl')
      ? flagOf({ ...values, opType: opTypeConst.Buy }, stktype)
      : flag;
  }

  /** The same for a security in all accounts, unless the user has typed another one. */
  private price(row: TradeRow, values: BasketValues): void {
    const { cache } = this.host;
    const [market, stkcode, bsflag] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]), flagIn(row)];
    const key = `${market}:${stkcode}:${bsflag}`;
    const choice = priceOf(values);
    const opType = businessProps[bsflag]?.opType;
    const priced =
      this.kept.get(key) ?? this.prices.get(key) ?? templatePriced(cache, { market, stkcode, bsflag, opType }, choice);
    this.prices.set(key, priced);
    if (choice.priceMode === PriceMode.LIMIT_PRICE && Number(priced['price']) > 0) this.kept.set(key, priced);
    row[F.FN_PRICEMODE] = priced['pricemode'];
    row[F.FN_PRICETYPE] = priced['pricetype'];
    row[F.FN_INSTRPRICE] = this.typed.get(textOf(row['kid']))?.price ?? priced['price'];
  }

  /** What the rules have worked out, with what the user made of it, and whether it goes out. */
  private finish(row: TradeRow, tab: PreviewTab, values: BasketValues, algorithm: AlgoSelection | undefined): void {
    const { cache, rules } = this.host;
    if (row[F.FN_EX_TRANSFER_ADD_INSTR]) Object.assign(row, { kid: `${tab.key}_${textOf(row['kid'])}_` });
    const typed = this.typed.get(textOf(row['kid'])) ?? {};
    // a rebalancing sells what it would have bought
    const isTransfer = values.opType === opTypeConst.Transfer || values.opType === opTypeConst.MarginTransfer;
    if (isTransfer) this.price(row, values);
    if (typed.qty !== undefined) row[F.FN_INSTRQTY] = typed.qty;
    const [price, qty] = [amountOf(row, F.FN_INSTRPRICE), amountOf(row, F.FN_INSTRQTY)];
    if (isTransfer || typed.qty !== undefined) row[F.FN_INSTRAMT] = withFees(row, round(mul(price, qty), 2));
    if (flagIn(row) === bsFlagConst.RZMR) row[F.FN_PREMARGIN] = rules.calcMarginQtyModeMinstr(row, mul(price, qty));
    const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
    const quote = cache.quote(market, stkcode) as CachedQuote | undefined;
    const stktype = cache.stock(market, stkcode)?.stktype ?? '';
    const held =
      sideOf(row) === opTypeConst.Sale
        ? cache.holding(tab.asset.projectid, market, stkcode, { schemeid: tab.schemeid })
        : undefined;
    const judged = { row, stktype, asset: tab.asset, quote, available: amountOf(held ?? {}, F.FN_T0STKAVL) };
    if (tab.asset.isCreditAsset()) {
      row[F.FN_EX_CLTRL] = tab.asset.getCollateral?.(market, stkcode) !== undefined;
      row[F.FN_EX_FILTER_FINANCING] = isTarget(judged, 'creditfundctrl');
      row[F.FN_EX_FILTER_MARGIN] = isTarget(judged, 'creditstkctrl');
    }
    row[F.FN_LASTPRICE] = quote?.lastprice;
    row[F.FN_RISE] = quote?.roc;
    row[F.FN_STOP] = quote?.stop;
    row['limit'] = limitOf(quote);
    row['tab'] = tab.key;
    row[F.FN_BASKET_CALCREMARK] = row[F.FN_REMARK];
    const fate = this.fates.get(textOf(row['kid']));
    const isGone = fate?.state === 'done' || fate?.state === 'unknown';
    const barred = () =>
      algorithm ? algorithmFault(this.algorithms, { selection: algorithm, market, stktype, bsflag: flagIn(row) }) : '';
    const fault = isGone ? gone[fate.state] : faultOf(judged, typed.price !== undefined) || barred();
    const left = fault || exclusionOf(this.filter, judged);
    row['isSent'] = isGone;
    row['isHasError'] = fault !== '';
    row[F.FN_REMARK] = left || (fate?.reason && `未下达：${fate.reason}`) || row[F.FN_BASKET_CALCREMARK];
    row[F.FN_EX_INSTR_CHECKED] = !fault && (typed.isTicked ?? !left);
  }

  /** All that the accounts have, each with its tab. */
  private holdings(): TradeRow[] {
    const { cache } = this.host;
    const isHeld = (row: TradeRow) => amountOf(row, F.FN_T0STKAVL) > 0 || amountOf(row, F.FN_TARGETQTY) > 0;
    return this.tabs.flatMap(({ key, asset: { projectid }, schemeid }) => {
      // a basket names no shareholder card: its orders deal with the main one
      const isDealt = (row: TradeRow) =>
        cache.holding(projectid, textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]), { schemeid }) === row;
      const own = cache.holdingsIn(projectid).filter((row) => isHeld(row) && isOnExchange(row) && isDealt(row));
      return own.map((row) => ({ ...row, tab: key }));
    });
  }

  // What the user does with them

  change(kid: string, change: Typed): void {
    this.typed.set(kid, { ...this.typed.get(kid), ...change });
    this.refresh();
  }

  tick(kids: Iterable<string>, isTicked: (kid: string) => boolean): void {
    for (const kid of kids) this.typed.set(kid, { ...this.typed.get(kid), isTicked: isTicked(kid) });
    this.refresh();
  }

  /** What became of rows that were sent, now or later. */
  settle(outcomes: readonly RowOutcome[]): void {
    for (const outcome of outcomes) if (outcome.state !== 'kept') this.fates.set(textOf(outcome.row['kid']), outcome);
    this.refresh();
  }

  /** What the accounts of the page show: a line for each. */
  get orderRows(): OrderRow[] {
    const { opType = '' } = this.order ? this.values : {};
    const byAccount = new Map<string, OrderRow>();
    for (const { tab, totalQty, buyMoney, saleMoney, lacking } of this.totals) {
      const id = textOf(tab.asset.projectid);
      const known = byAccount.get(id);
      const money = buyMoney || saleMoney;
      byAccount.set(id, {
        ...{ projectid: tab.asset.projectid, market: '', stkcode: '', bsflag: '', opType },
        ...{ pricemode: PriceMode.LIMIT_PRICE, pricetype: '', price: 0 },
        ...{ qty: (known?.qty ?? 0) + totalQty, money: (known?.money ?? 0) + money },
        remark: lacking ? `可用资金不足，尚缺${lacking}元` : '',
      });
    }
    return [...byAccount.values()];
  }
}
