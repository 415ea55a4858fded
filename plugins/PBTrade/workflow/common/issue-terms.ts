import type { CachedQuote } from '@ob/trade';
import {
  ISSUE_TRADETYPE,
  isHKMarket,
  numberOf,
  opTypeConst,
  PriceMode,
  type TradeCache,
  type TradeRow,
  textOf,
  toFixed,
  withinLimits,
} from '@ob/trade';
import { action, makeObservable, observableRef } from 'mobx';
import { type AlgoSelectionStore, snapshotOf } from '../../algorithms/common/algo-store';
import type { RowTerms } from '../../confirm-popups/common/confirmation';
import { type PriceTerms, pricedRow } from '../../confirm-popups/common/price-terms';
import { type algorithmChecks, algorithmFault, SelectType } from '../../rules/common/algorithm-checks';
import { closingOf, onItsSide, wholeUnits } from '../../rules/common/make-up';
import type { AlgoSelection } from '../../rules/common/order-form';
import { type MoneyCache, orderMoney } from '../../rules/common/order-money';

// How instructions are made up, and short positions closed: as ordinary orders, by an algorithm, or with an automatic
// chase.

export type IssueType = keyof typeof ISSUE_TRADETYPE;

export interface IssueHost {
  readonly quotes: Pick<TradeCache, 'quote'>;
  readonly cache: MoneyCache;
  /** Of ordinary orders. */
  readonly prices: PriceTerms;
  /** Algorithms and chases. */
  readonly selection: AlgoSelectionStore;
  readonly checks: ReturnType<typeof algorithmChecks>;
  /** Why the row's account can't use an algorithm, or "". */
  authFault(row: TradeRow, algoType: string): string;
  /** Who gets the instruction next. */
  nextProcessor(row: TradeRow): string;
  save(tradeType: IssueType): void;
}

const { common, qx, autoOrder } = ISSUE_TRADETYPE;
const names: Readonly<Record<string, string>> = { [common]: '普通指令', [qx]: 'Quorvex算法', [autoOrder]: '自动追单' };

export class IssueTerms implements RowTerms {
  tradeType: IssueType = common;
  /** Of short positions: how much of them is closed. */
  amountType = '';

  /** A stored way that the user may no longer go is none. */
  constructor(
    private readonly host: IssueHost,
    stored?: unknown,
  ) {
    makeObservable(this, { tradeType: observableRef, amountType: observableRef, choose: action, take: action });
    const { selection } = host;
    selection.setTradeSubType('instr_trade');
    this.choose(this.offered.find(({ value }) => value === stored)?.value ?? common);
  }

  get offered(): readonly { readonly value: IssueType; readonly label: string }[] {
    const { chase } = this.host.selection;
    const types = [common, ...(this.algorithms.length ? [qx] : []), ...(chase ? [autoOrder] : [])];
    return types.map((value) => ({ value, label: names[value]! }));
  }

  get typeName(): string {
    return names[this.tradeType] ?? '';
  }

  choose(tradeType: IssueType): void {
    const { selection } = this.host;
    this.tradeType = tradeType;
    const { algoType } = selection.algorithms;
    const known = this.algorithms.find(({ key }) => key === algoType) ?? this.algorithms[0];
    selection.choose(tradeType === qx ? (known?.key ?? '') : tradeType === autoOrder ? SelectType.AutoOrder : '');
  }

  take(amountType: string): void {
    this.amountType = amountType;
  }

  applied(given: TradeRow): TradeRow {
    const { quotes, prices, selection, nextProcessor } = this.host;
    const { chase, algorithms } = selection;
    const order = this.amountType ? closingOf(given, this.amountType) : onItsSide(given);
    const row = { ...order, typeName: this.typeName, nextProcessor: nextProcessor(order) };
    if (this.tradeType === common) return prices.applied(row);
    if (this.tradeType === autoOrder && chase) {
      const { priceMode, priceType, priceTypeSH, priceTypeSZ, priceTypeNT } = chase;
      return pricedRow(quotes, row, { priceMode, priceType, priceTypeSH, priceTypeSZ, priceTypeNT });
    }
    const priced = pricedRow(quotes, prices.begun(row), { priceMode: algorithms.priceMode });
    return algorithms.priceMode === PriceMode.ANY_PRICE ? { ...priced, price: 0, money: this.worthOf(row) } : priced;
  }

  /** At any price money is reckoned at the last one. */
  private worthOf(row: TradeRow): number {
    const quote = this.host.quotes.quote(textOf(row['market']), textOf(row['stkcode']));
    const price = numberOf(quote?.lastprice) || numberOf(row['price']);
    return orderMoney(this.host.cache, { ...row, price }, { isSale: row['opType'] === opTypeConst.Sale });
  }

  get refusal(): string {
    if (this.tradeType === common) return this.host.prices.refusal;
    return this.host.selection.selectStore?.error || (this.host.selection.selectStore ? '' : '没有可用的算法');
  }

  get tips(): string {
    return this.tradeType === common ? this.host.prices.tips : '';
  }

  get choice(): string {
    const { selection, prices } = this.host;
    const { selectStore } = selection;
    const chosen = this.tradeType === common ? prices.choice : [selectStore?.priceMode, selectStore?.items];
    return JSON.stringify([this.tradeType, this.amountType, chosen]);
  }

  faultOf(row: TradeRow): string {
    const underWay = numberOf(row['underWay']);
    if (!wholeUnits(row) && underWay > 0) return `已有${underWay}股正在买券还券，没有更多到期数量`;
    if (!wholeUnits(row)) return `指令下达数量低于最小交易数量${textOf(row['minbuyqty'])}，请确认核实`;
    const { selection, checks, authFault } = this.host;
    const [market, stktype, bsflag] = ['market', 'stktype', 'bsflag'].map((name) => textOf(row[name]));
    const unpriced = this.host.prices.faultOf(row);
    if (unpriced || this.tradeType === common) return unpriced;
    const fault = algorithmFault(checks, { selection, market: market!, stktype: stktype!, bsflag: bsflag! });
    return fault || (this.tradeType === qx ? authFault(row, selection.algorithms.algoType) : '');
  }

  warningOf(row: TradeRow): string {
    const side = this.amountType ? '买券还券' : '买入';
    const isWhole = wholeUnits(row) === numberOf(row['qty']);
    return isWhole
      ? this.host.prices.warningOf(row)
      : `${side}数量不符合最小交易单位, 如继续下单, 系统将按最小单位向下取整。`;
  }

  /** Who closes a short position beyond the day's limits does so at them. Hong Kong has none. */
  settledPrice({ market, stkcode, price }: TradeRow): string {
    const { quotes, cache } = this.host;
    const [place, code] = [textOf(market), textOf(stkcode)];
    const quote = quotes.quote(place, code) as CachedQuote | undefined;
    if (!this.amountType || !quote || isHKMarket(place)) return '';
    const kept = withinLimits(quote, numberOf(price));
    return kept === price ? '' : toFixed(kept, cache.stock(place, code)?.precision ?? 2);
  }

  /** What goes out with the rows, as it is now. */
  get algorithm(): AlgoSelection | undefined {
    return this.tradeType === common ? undefined : snapshotOf(this.host.selection);
  }

  agreed(): void {
    this.host.save(this.tradeType);
    if (this.tradeType === common) this.host.prices.agreed();
  }

  private get algorithms() {
    const { permissionInit, algoTypeArr } = this.host.selection.algorithms;
    return permissionInit ? algoTypeArr.filter(({ key }) => key) : [];
  }
}
