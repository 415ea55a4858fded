import {
  add,
  bsFlagConst,
  type Clock,
  type Disposable,
  DisposableStore,
  PBDicts as F,
  isBondStkType,
  isFundStkType,
  isGpStkType,
  isSuspended,
  numberOf,
  opTypeConst,
  right_type_val,
  type StoreEvent,
  storeEvent,
  type TradeRow,
  textOf,
  throttle,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef } from 'mobx';
import type { CodeTemplate, TemplateKind } from '../../order-entry/common/code-templates';
import { type MembersHost, TemplateMembers } from '../../order-entry/common/template-members';
import { templatePriced } from '../../order-entry/common/template-prices';
import type { BasketRules } from '../../rules/common/minstr-rules';
import type { RulesCache } from '../../rules/common/order-form';
import { unknownHoldings } from '../../rules/common/order-rows';

// The shares of a hedge: what the chosen basket, fund or scheme consists of, at which prices, and how much of each.

export interface StockLegHost extends MembersHost {
  readonly clock: Clock;
  readonly cache: RulesCache & { on(event: StoreEvent, listener: () => void): Disposable };
  readonly rules: Pick<BasketRules, 'calcOrderData'>;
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

const isSale = ({ opType }: Pick<StockChoice, 'opType'>) => opType === opTypeConst.Sale;

export class HedgeStockLeg {
  private readonly template: TemplateMembers;
  /** Grows when prices or holdings have moved. */
  moved = 0;

  /** `chosen` reads the form. */
  constructor(
    private readonly host: StockLegHost,
    private readonly chosen: () => StockChoice,
  ) {
    this.template = new TemplateMembers(host, () => {
      const { templetType: kind, code, projectid, schemeid } = chosen();
      const of = projectid && `position:${projectid}:${schemeid}`;
      return { kind, code, held: kind === 'position' ? { of, read: () => this.holdings() } : undefined };
    });
    makeObservable(this, { moved: observableRef, rows: computed, recheck: action });
  }

  /** Why it is not known what the choice consists of. */
  get fault(): string {
    void this.moved;
    const { templetType, projectid } = this.chosen();
    const isHeld = templetType === 'position' && projectid;
    return this.template.fault || (isHeld ? unknownHoldings(this.host.cache, [{ projectid }]) : '');
  }

  get isLoading(): boolean {
    return this.template.all === undefined && !this.fault && Boolean(this.chosen().code);
  }

  /** All of its securities, each as an order: also those of which nothing is ordered. */
  get rows(): readonly TradeRow[] {
    void this.moved;
    const { all: members } = this.template;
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

  /** So many holdings stay: they are on another shareholder card than the one that its orders deal with. */
  get kept(): number {
    void this.moved;
    const { templetType, projectid } = this.chosen();
    return templetType === 'position' && projectid ? this.holdings(false).length : 0;
  }

  private isStopped(row: TradeRow): boolean {
    return isSuspended(this.host.cache.quote(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])));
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
    const row = templatePriced(cache, { projectid, market, stkcode, bsflag, opType }, choice);
    return {
      ...row,
      ...{ [F.FN_SCHEMEID]: schemeid, [F.FN_SCHEMENAME]: schemename, [F.FN_INSTRPRICE]: row['price'] },
      ...{ qty: numberOf(member['qty']) || 0, stkamt: numberOf(member['stkamt']) || 0 },
      [F.FN_RIGHT_RATE]: numberOf(member['rightrate'] ?? member[F.FN_RIGHT_RATE]) || 0,
      [F.FN_REMARK]: '',
    };
  }

  // Following what changes

  /** For as long as the form is seen. */
  watch(): Disposable {
    const { cache, clock } = this.host;
    const watching = new DisposableStore();
    const recheck = throttle(() => this.recheck(), clock, RECHECK_EVERY);
    const { StkholdChange, CalcStkholdChange, FundProjectCombChange, LoadingProgress } = storeEvent;
    for (const event of [StkholdChange, CalcStkholdChange, FundProjectCombChange, LoadingProgress]) {
      watching.add(cache.on(event, recheck));
    }
    watching.add(this.template.watch(recheck, () => this.recheck()));
    return watching;
  }

  recheck(): void {
    this.moved++;
    this.template.reread();
  }

  /** Shares and funds that the account has, or its scheme, on the card that its orders deal with, or else on others. */
  private holdings(isDealt = true): TradeRow[] {
    const { cache } = this.host;
    const { projectid, schemeid } = this.chosen();
    return cache.holdingsIn(projectid).filter((row) => {
      const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
      const stktype = cache.stock(market, stkcode)?.stktype ?? '';
      // its orders name no shareholder card: they deal with the main one, whose holding mustn't be sold twice
      const isOnMain = cache.holding(projectid, market, stkcode, { schemeid }) === row;
      const isOwn = (textOf(row[F.FN_SCHEMEID]) || '0') === (schemeid || '0') && isOnMain === isDealt;
      return isOwn && numberOf(row[F.FN_STKHOLDQTY]) > 0 && (isGpStkType(stktype) || isFundStkType(stktype));
    });
  }
}
