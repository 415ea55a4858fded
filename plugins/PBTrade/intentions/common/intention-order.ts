import {
  BusinessType,
  bsFlagConst,
  CashType,
  ContractWay,
  type Disposable,
  DisposableStore,
  PBDicts as F,
  GSDT_DIRECTIONCTRL,
  isBondStkType,
  isHKMarket,
  numberOf,
  numTypeConst,
  opTypeConst,
  PriceMode,
  PriceType,
  processLog,
  storeEvent,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import type { AlgoSelectionStore } from '../../algorithms/common/algo-store';
import { areChosen, type CreditDesk, contractOrders, type OnContracts } from '../../order-entry/common/contract-orders';
import { exchangeRateOf } from '../../order-entry/common/hong-kong-orders';
import {
  type ChosenSecurity,
  type OrderBusiness,
  stockFields,
  stockForm,
} from '../../order-entry/common/order-business';
import { OrderModel } from '../../order-entry/common/order-model';
import type { OrderHost } from '../../order-entry/common/order-price';
import type { BondPledgeRules } from '../../rules/common/bond-pledge';
import type { BondTradeRules } from '../../rules/common/bond-trade';
import type { SelectedAccount } from '../../rules/common/order-form';
import type { getSDK } from '../../rules/common/order-sdk';
import { bsflagLabels } from './intention-labels';
import { STATUS, statusTexts } from './intention-list';
import { beyondManagers } from './managers-price';

// The form that makes an instruction of an intention. Account, security and side are the manager's; price and quantity are
// the trader's, within the price that the manager names.

const { ContractBuy, ContractSale, BondSellRepo, BondAntiRepo } = opTypeConst;
const { ZHG, NHG } = bsFlagConst;

export interface IntentionOrderHost extends OrderHost {
  readonly algorithm: AlgoSelectionStore;
  readonly credit: CreditDesk;
  readonly bonds: Pick<BondTradeRules, 'priceNote'>;
  /** What accounts have to borrow on. */
  readonly pledge: Pick<BondPledgeRules, 'load' | 'getStandardHoldInfo'>;
  /** The intention as the firm pushed it last. */
  intention(advicesno: unknown): TradeRow | undefined;
  /** A security that this window may not have come across yet. */
  loadStock(market: string, stkcode: string): Promise<ChosenSecurity | undefined>;
  rulesOf(order: {
    market: string;
    stktype: string;
    stkBlock: unknown;
    bsflag: string;
    projectid: unknown;
  }): ReturnType<typeof getSDK>;
}

const isReturn = ({ form }: OrderModel) =>
  [ContractBuy, ContractSale].includes(form.values.opType as typeof ContractBuy);
const isBond = ({ stock }: OrderModel) => isBondStkType(stock?.stktype ?? '', stock?.stkcode);

/** The manager has decided: these are kept with the form, and not asked for. */
const given = new Set(['opType', 'stock']);
const sides = [...new Map(Object.values(bsflagLabels).map((label) => [label.opType, label])).values()].map(
  ({ opType, label, theme }) => ({ value: opType, label, theme }),
);

function intentionTrade({ credit, pledge }: Pick<IntentionOrderHost, 'credit' | 'pledge'>): OnContracts {
  const returns = contractOrders(credit);
  return {
    ...returns,
    type: BusinessType.intention_trade,
    accountField: 'projectid',
    hasNoQuickKeys: true,
    keepsToLimits: true,
    sides,
    fields: (order) => [
      ...stockFields(order).map((field) => (given.has(field.name) ? { ...field, hidden: true } : field)),
      ...['projectid', 'bsflag', 'advicesno', 'adviceprice'].map((name) => ({ name, hidden: true })),
      ...returns
        .fields(order)
        .filter(({ name }) => name === 'contractWay')
        .map((field) => ({
          ...field,
          hidden: () => !isReturn(order),
        })),
      {
        name: 'cashType',
        label: '专项',
        value: CashType.NORMAL_CASH,
        kind: 'specialCash',
        hidden: () => order.form.values.opType !== ContractBuy || areChosen(order),
      },
    ],
    lines: [['contractWay', 'cashType'], ...stockForm.lines.slice(2)],
    steps: ['price', 'num'],
    rules: (registry, order) => (order as IntentionOrderStore).getSDK()?.sdk ?? registry.instr.common,
    flags(order) {
      if (isReturn(order)) return returns.flags(order);
      return { bsflag: textOf(order.form.values['bsflag']), bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY };
    },
    input(order) {
      if (isReturn(order)) return returns.input!(order);
      const bsflag = textOf(order.form.values['bsflag']);
      if (bsflag !== ZHG) return bsflag === NHG ? { opType: BondAntiRepo } : {};
      const market = order.stock?.market ?? '';
      const freeOf = ({ asset }: SelectedAccount) => pledge.getStandardHoldInfo(asset, market).availFinancing;
      const funds = order.funds.map((fund) => ({ ...fund, maxNum: Math.max(0, freeOf(fund)) }));
      return { opType: BondSellRepo, funds };
    },
    hint: (order) => (isReturn(order) ? returns.hint!(order) : ''),
    priceNote: (order) => (order as IntentionOrderStore).priceNote,
    caption: (order) => bsflagLabels[textOf(order.form.values['bsflag'])]?.label ?? order.side.label,
    watch: (order) => watchReturns(order, returns),
    // what is traded here is the manager's choice
    admits: () => false,
  };
}

/** Contracts and counters are followed while the order gives something back. */
function watchReturns(order: OrderModel, returns: OrderBusiness): Disposable {
  const watching = new DisposableStore();
  let following: Disposable | undefined;
  const follow = reaction(
    () => isReturn(order),
    (isOne) => {
      following?.dispose();
      following = isOne ? returns.watch?.(order) : undefined;
    },
    { fireImmediately: true },
  );
  for (const stop of [follow, () => following?.dispose()]) watching.add(toDisposable(stop));
  return watching;
}

const ORDERING = '正在下单，请在其完成后再选择交易意向';
const securityFields = [F.FN_MARKET, F.FN_STKCODE];
/** What a manager may change. The other fields tell how far it has come. */
const wishFields = [F.FN_PROJECTID, F.FN_BSFLAG, F.FN_ADVICEPRICE, F.FN_MODIFYTIME];
const isSame = (one: TradeRow, other: TradeRow, fields: readonly string[]) =>
  fields.every((field) => textOf(one[field]) === textOf(other[field]));

export class IntentionOrderStore extends OrderModel {
  /** The intention that the form is for, as it is now. */
  selectedInstr: TradeRow | undefined = undefined;
  private numSent: unknown = '';
  /** The book beside the form is shown. */
  showFlag = true;
  private asked = 0;

  constructor(private readonly desk: IntentionOrderHost) {
    super(intentionTrade(desk), desk);
    makeObservable(this, {
      ...{ selectedInstr: observableRef, showFlag: observableRef, toggleShow: action, selectSno: computed },
    });
  }

  /** Its number, or ''. */
  get selectSno(): string {
    return textOf(this.selectedInstr?.[F.FN_ADVICESNO]);
  }

  /** The price that the manager names; 0 for any. */
  get limitPrice(): number {
    return numberOf(this.form.values['adviceprice']) || 0;
  }

  toggleShow(): void {
    this.showFlag = !this.showFlag;
  }

  /** A click on a price takes the price: the side is the manager's. */
  override takeSide(): void {}

  /** Whose rules the order follows. */
  getSDK() {
    const { stock, security, form } = this;
    const { bsflag, projectid } = form.values;
    const { market = '', stktype = '' } = stock ?? {};
    const stkBlock = security?.['stkblock' as never];
    return this.desk.rulesOf({ market, stktype, stkBlock, bsflag: textOf(bsflag), projectid });
  }

  /** A limited price is the only way to keep to the manager's. */
  override get priceModes() {
    const modes = super.priceModes;
    return this.limitPrice ? modes.filter(({ value }) => value === PriceMode.LIMIT_PRICE) : modes;
  }

  get priceNote(): string | undefined {
    const { stock, value, desk } = this;
    if (stock && isHKMarket(stock.market)) return `港元　参考汇率 ${exchangeRateOf(this)}`;
    if (!stock || !isBond(this)) return undefined;
    return desk.bonds.priceNote(value);
  }

  /**
   * Takes an intention into the form; says why not, or ''. "fromQuote": it is there, and its record has changed. Then only
   * what the manager has changed is set anew: others trade for the same intention, and their matches change the record too.
   * What the user has chosen meanwhile, and which is still being loaded, comes all the same.
   */
  async setOrderData(advice: TradeRow, source: '' | 'fromQuote' = ''): Promise<string> {
    const isChosen = source !== 'fromQuote';
    if (isChosen && this.form.isSubmitting) return ORDERING;
    const before = this.selectedInstr;
    const isKnown = !isChosen && before !== undefined && isSame(before, advice, securityFields);
    if (isKnown && isSame(before, advice, wishFields)) {
      runInAction(() => (this.selectedInstr = { ...advice }));
      return '';
    }
    const [market, stkcode, bsflag] = [F.FN_MARKET, F.FN_STKCODE, F.FN_BSFLAG].map((field) =>
      textOf(advice[field]),
    ) as [string, string, string];
    const side = bsflagLabels[bsflag];
    if (!side) return '该交易意向的业务尚不支持在此下单';
    const asked = isChosen ? ++this.asked : this.asked;
    const { cache, loadStock } = this.desk;
    const stock = (isKnown && this.stock) || (cache.stock(market, stkcode) ?? (await loadStock(market, stkcode)));
    const isOver = asked !== this.asked || (!isChosen && this.selectSno !== textOf(advice[F.FN_ADVICESNO]));
    if (isOver) return '';
    // what has been sent meanwhile is made for the one before
    if (isChosen && this.form.isSubmitting) return ORDERING;
    if (!stock) return `没有证券${stkcode}的信息，请稍后再试`;
    runInAction(() => this.fill({ ...advice }, stock, side.opType, isKnown));
    // what was pushed while it was being loaded
    const latest = isChosen && this.desk.intention(this.selectSno);
    return latest ? this.setOrderData(latest, 'fromQuote') : '';
  }

  private fill(advice: TradeRow, stock: ChosenSecurity, opType: string, keepsTyped: boolean): void {
    const { form, algorithm } = this;
    const limit = numberOf(advice[F.FN_ADVICEPRICE]) || 0;
    this.selectedInstr = advice;
    // what became of the last order is still so; what was wrong with the price was so by another limit
    if (keepsTyped) form.$('price').invalidate(undefined);
    else form.hush();
    form.set({
      ...{ stock, opType, projectid: textOf(advice[F.FN_PROJECTID]), bsflag: textOf(advice[F.FN_BSFLAG]) },
      ...{ advicesno: textOf(advice[F.FN_ADVICESNO]), adviceprice: limit },
      ...{ priceMode: PriceMode.LIMIT_PRICE, priceType: PriceType.LAST_PRICE },
      ...{ cashType: CashType.NORMAL_CASH, contractWay: ContractWay.notSpecify },
    });
    if (limit) (algorithm as AlgoSelectionStore).setPriceMode(PriceMode.LIMIT_PRICE);
    if (keepsTyped) return this.takePrice();
    const rest = numberOf(advice[F.FN_ADVICEQTY_REST]) || 0;
    form.set({ numType: numTypeConst.NUM_TYPE, num: rest > 0 ? String(rest) : '' });
    this.lockPrice(false);
    if (limit) this.takePrice(limit);
    else this.refillPrice();
  }

  /** Says why a price doesn't keep to the manager's, wherever it is typed; or ''. */
  checkPrice(typed: unknown = this.form.values.price): string {
    return beyondManagers(this.limitPrice, numberOf(typed), this.form.values, this.decimals);
  }

  /** Says why its manager no longer wants it, or ''. */
  checkState(): string {
    const state = textOf(this.selectedInstr?.[F.FN_AGENT_STATUS]);
    return state in statusTexts && state !== STATUS.normal ? `交易意向${statusTexts[state]}，未下达指令` : '';
  }

  protected override async place(): Promise<void> {
    const { selectedInstr: advice, form } = this;
    if (!advice) return form.invalidate('请双击交易意向，再下达指令');
    const revoked = this.checkState();
    if (revoked) return form.invalidate(revoked);
    const fault = this.checkPrice();
    this.numSent = form.values.num;
    if (fault) form.invalidate(fault, 'price');
    else await super.place();
  }

  /** How much comes next is for the trader to say: the same again would be more than the manager wants. */
  protected override goOn(): void {
    // another one that was typed meanwhile is the next order's
    if (this.form.values.num === this.numSent) this.form.set({ num: '' });
    this.form.goOn('num');
  }

  override watch(): Disposable {
    const watching = new DisposableStore();
    const follow = () => {
      const advice = this.desk.intention(this.selectSno);
      if (advice) void this.setOrderData(advice, 'fromQuote');
    };
    watching.add(super.watch());
    const failed = (error: unknown) => processLog.error('[交易意向] 标准券折算率未加载', error);
    void this.desk.pledge.load().then(() => this.recheck(), failed);
    watching.add(this.desk.cache.on(storeEvent.AdviceChange, follow));
    follow();
    return watching;
  }
}
