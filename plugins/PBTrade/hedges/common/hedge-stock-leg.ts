import {
  add,
  bsFlagConst,
  type Clock,
  type Disposable,
  DisposableStore,
  div,
  PBDicts as F,
  isBondStkType,
  isFundStkType,
  isGpStkType,
  numberOf,
  opTypeConst,
  PriceMode,
  price_diff_type,
  right_type_val,
  type StoreEvent,
  storeEvent,
  type TradeRow,
  textOf,
  throttle,
  toDisposable,
} from '@ob/trade';
import { action, compareShallow, computed, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import { pricedRow } from '../../confirm-popups/common/price-terms';
import type { CachedQuote } from '../../data/common/cached-quote';
import type { CodeTemplate, TemplateKind } from '../../order-entry/common/code-templates';
import type { BasketRules } from '../../rules/common/minstr-rules';
import type { RulesCache } from '../../rules/common/order-form';
import { offsetPrice } from './piece-price';

// The shares of a hedge: what the chosen basket, fund or scheme consists of, at which prices, and how much of each.

export interface StockLegHost {
  readonly clock: Clock;
  readonly cache: RulesCache & { on(event: StoreEvent, listener: () => void): Disposable };
  readonly rules: Pick<BasketRules, 'calcOrderData'>;
  watchQuote(
    stock: { market: string; stkcode: string },
    onQuote: (quote: CachedQuote) => void,
    onFault: (fault: string) => void,
  ): Disposable;
  /** Brings the last prices of many securities into the cache. Others follow as they are made. */
  loadQuotes(stocks: readonly { market: string; stkcode: string }[]): Promise<unknown>;
  /** What a basket or a fund consists of. Rejects with the reason when that can't be told. */
  membersOf(kind: TemplateKind, code: CodeTemplate): Promise<readonly TradeRow[]>;
}

/** What the form says of the leg. */
export interface StockChoice {
  readonly opType: string;
  readonly templetType: TemplateKind;
  readonly code: CodeTemplate | undefined;
  readonly projectid: string;
  readonly schemeid: string;
  readonly schemename: string;
  readonly num: string;
  readonly numType: string;
  readonly priceMode: string;
  readonly priceType: string;
  readonly priceTypeSH: string;
  readonly priceTypeSZ: string;
  readonly priceTypeNT: string;
  readonly priceDiffType: string;
  readonly priceDiff: string;
  readonly mark: string;
}

/** How often moved prices and holdings are taken in, at most: a basket may have hundreds of securities. */
const RECHECK_EVERY = 1000;
/** The part of a fund that is paid in money. */
const CASH = '159900';

const isSale = ({ opType }: Pick<StockChoice, 'opType'>) => opType === opTypeConst.Sale;

export class HedgeStockLeg {
  /** Of what is chosen now. Undefined while it is not known. */
  members: readonly TradeRow[] | undefined = undefined;
  /** Why it is not known. */
  fault = '';
  /** Grows when prices or holdings have moved. */
  moved = 0;
  private asked = 0;

  /** `chosen` reads the form. */
  constructor(
    private readonly host: StockLegHost,
    private readonly chosen: () => StockChoice,
  ) {
    makeObservable<this, 'source'>(this, {
      ...{ members: observableRef, fault: observableRef, moved: observableRef, source: computed },
      ...{ rows: computed, recheck: action },
    });
  }

  /** What the members are asked for by. */
  private get source(): string {
    const { templetType, code, projectid, schemeid } = this.chosen();
    if (templetType === 'position') return projectid && `position:${projectid}:${schemeid}`;
    return code ? `${templetType}:${code.market}:${code.stkcode}` : '';
  }

  /** All of its securities, each as an order: also those of which nothing is ordered. */
  get rows(): readonly TradeRow[] {
    void this.moved;
    const { members } = this;
    const { cache, rules } = this.host;
    const choice = this.chosen();
    const asset = cache.asset(choice.projectid);
    if (!members?.length || !asset) return [];
    const datas = members.map((member) => this.rowOf(member, choice));
    const kind = choice.templetType === 'basket' ? choice.code?.data : { righttype: right_type_val.QUANTITY_MODE };
    const minstrInput = { opType: choice.opType, type: choice.numType, num: choice.num, code: { data: { ...kind } } };
    const rows = rules.calcOrderData({ key: '', vals: { minstrInput, asset }, datas }).datas;
    for (const row of rows.filter((row) => this.isStopped(row))) {
      Object.assign(row, { [F.FN_INSTRQTY]: 0, [F.FN_INSTRAMT]: 0, [F.FN_REMARK]: '停牌，不下单' });
    }
    return rows;
  }

  /** So many securities can't be traded today. The others are ordered without them. */
  get stopped(): number {
    return this.rows.filter((row) => this.isStopped(row)).length;
  }

  private isStopped(row: TradeRow): boolean {
    const stop = this.host.cache.quote(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]))?.stop;
    return Boolean(stop) && textOf(stop) !== '0';
  }

  get summary(): { readonly count: number; readonly qty: number; readonly money: number } {
    const ordered = this.rows.filter((row) => numberOf(row[F.FN_INSTRQTY]) > 0);
    const sum = (field: string) => add(0, ...ordered.map((row) => numberOf(row[field]) || 0));
    return { count: ordered.length, qty: sum(F.FN_INSTRQTY), money: sum(F.FN_INSTRAMT) };
  }

  /** Some of what is ordered has no price yet, or an old one. */
  get quoteFault(): string {
    const ordered = this.rows.filter((row) => numberOf(row[F.FN_INSTRQTY]) > 0);
    const unpriced = ordered.filter((row) => !(numberOf(row[F.FN_INSTRPRICE]) > 0));
    if (unpriced.length) return `${unpriced.length}只成分股尚无行情，请稍候`;
    const { cache } = this.host;
    const isOld = (row: TradeRow) => cache.quote(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]))?.isOld === true;
    const old = ordered.filter(isOld).length;
    return old ? `${old}只成分股行情中断，价格可能已过期` : '';
  }

  get isPriced(): boolean {
    return this.rows.every((row) => !(numberOf(row[F.FN_INSTRQTY]) > 0) || numberOf(row[F.FN_INSTRPRICE]) > 0);
  }

  private rowOf(member: TradeRow, choice: StockChoice): TradeRow {
    const { cache } = this.host;
    const [market, stkcode] = [textOf(member[F.FN_MARKET]), textOf(member[F.FN_STKCODE])];
    const isBond = isBondStkType(cache.stock(market, stkcode)?.stktype ?? '', stkcode);
    const { BONDB, BONDS, ZQMR, ZQMC } = bsFlagConst;
    const bsflag = isSale(choice) ? (isBond ? BONDS : ZQMC) : isBond ? BONDB : ZQMR;
    const { projectid, schemeid, schemename, opType } = choice;
    const row = this.priced({ projectid, market, stkcode, bsflag, opType }, choice);
    return {
      ...row,
      ...{ [F.FN_SCHEMEID]: schemeid, [F.FN_SCHEMENAME]: schemename, [F.FN_INSTRPRICE]: row['price'] },
      ...{ qty: numberOf(member['qty']) || 0, stkamt: numberOf(member['stkamt']) || 0 },
      [F.FN_RIGHT_RATE]: numberOf(member['rightrate'] ?? member[F.FN_RIGHT_RATE]) || 0,
      [F.FN_REMARK]: '',
    };
  }

  /** A limit price begins where the followed one stands; an offset moves either. */
  private priced(row: TradeRow, choice: StockChoice): TradeRow {
    const { cache } = this.host;
    const { priceMode, priceDiff, priceDiffType } = choice;
    const isMarket = priceMode === PriceMode.MARKET_PRICE;
    const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
    const quote = cache.quote(market, stkcode);
    const followed = pricedRow(cache, row, isMarket ? choice : { ...choice, priceMode: PriceMode.FOLLOW_PRICE });
    const price = numberOf(followed['price']) || numberOf(quote?.lastprice) || numberOf(quote?.closeprice) || 0;
    const isRate = priceDiffType === price_diff_type.Ratio;
    const diff = isMarket ? 0 : numberOf(priceDiff) || 0;
    const offset = { isSale: isSale(choice), isRate, offset: isRate ? div(diff, 100) : diff };
    const moved = price && offsetPrice(cache, { market, stkcode }, price, offset);
    return { ...followed, pricemode: priceMode, price: moved };
  }

  // Following what changes

  /** For as long as the form is seen. */
  watch(): Disposable {
    const { cache, clock } = this.host;
    const watching = new DisposableStore();
    const recheck = throttle(() => this.recheck(), clock, RECHECK_EVERY);
    for (const event of [storeEvent.StkholdChange, storeEvent.FundProjectCombChange]) {
      watching.add(cache.on(event, recheck));
    }
    const ends = [
      reaction(
        () => this.source,
        () => void this.load(),
        { fireImmediately: true },
      ),
      this.watchQuotes(recheck),
    ];
    for (const end of ends) watching.add(toDisposable(end));
    return watching;
  }

  private watchQuotes(recheck: () => void): () => void {
    let quotes = new DisposableStore();
    const follow = () => {
      // the next ones first: what stays is watched on
      const next = new DisposableStore();
      const stocks = (this.members ?? []).map((member) => ({
        ...{ market: textOf(member[F.FN_MARKET]), stkcode: textOf(member[F.FN_STKCODE]) },
      }));
      for (const stock of stocks) next.add(this.host.watchQuote(stock, recheck, recheck));
      // those that stay without a price say so
      const look = () => this.recheck();
      if (stocks.length) this.host.loadQuotes(stocks).then(look, look);
      quotes.dispose();
      quotes = next;
    };
    const end = reaction(() => this.members?.map((row) => `${row[F.FN_MARKET]}:${row[F.FN_STKCODE]}`) ?? [], follow, {
      fireImmediately: true,
      equals: compareShallow,
    });
    return () => {
      end();
      quotes.dispose();
    };
  }

  recheck(): void {
    this.moved++;
    const { templetType } = this.chosen();
    if (templetType === 'position' && this.source) this.members = this.holdings();
  }

  /** Asks what the choice consists of. An answer that comes after another choice is none. */
  async load(): Promise<void> {
    const question = ++this.asked;
    const { templetType, code } = this.chosen();
    const tell = (members: readonly TradeRow[] | undefined, fault = '') =>
      runInAction(() => question === this.asked && Object.assign(this, { members, fault }));
    if (!this.source) return void tell(undefined);
    if (templetType === 'position') return void tell(this.holdings());
    tell(undefined);
    try {
      const members = await this.host.membersOf(templetType, code!);
      tell(members.filter((row) => textOf(row[F.FN_STKCODE]) !== CASH));
    } catch (error) {
      tell(undefined, error instanceof Error ? error.message : String(error));
    }
  }

  /** Shares and funds that the account has, or its scheme. */
  private holdings(): TradeRow[] {
    const { cache } = this.host;
    const { projectid, schemeid } = this.chosen();
    return cache.holdingsIn(projectid).filter((row) => {
      const stktype = cache.stock(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]))?.stktype ?? '';
      const isOwn = (textOf(row[F.FN_SCHEMEID]) || '0') === (schemeid || '0');
      return isOwn && numberOf(row[F.FN_STKHOLDQTY]) > 0 && (isGpStkType(stktype) || isFundStkType(stktype));
    });
  }
}
