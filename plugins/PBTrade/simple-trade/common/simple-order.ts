import type { BookTarget } from '@ob/trade';
import {
  avlcheckflag,
  instrSource,
  isAGpStkType,
  isBlankValue,
  marketType,
  mod,
  numberOf,
  numTypeConst,
  opTypeConst,
  PBDicts,
  PriceMode,
  PriceType,
  type Security,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { reaction } from 'mobx';
import { margin } from '../../order-entry/common/credit-orders';
import {
  type OrderBusiness,
  type OrderSide,
  type OrderValues,
  stockFields,
  stockFlags,
  stockForm,
} from '../../order-entry/common/order-business';
import { OrderModel } from '../../order-entry/common/order-model';
import type { OrderHost } from '../../order-entry/common/order-price';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import { type RequestWishes, tabRequests } from '../../rules/common/order-request';
import type { OrderRulesBase } from '../../rules/common/order-rules-base';

// Plain orders in shares, for one account.

const { Buy, Sale, MarginBuy } = opTypeConst;

const sides: readonly OrderSide[] = [
  { value: Buy, label: '买入', theme: 'buy' },
  { value: MarginBuy, label: '融资买入', theme: 'buy' },
  { value: Sale, label: '卖出', theme: 'sell' },
];

const exchanges = new Set<string>([marketType.sh, marketType.sz, marketType.NT]);
const isShare = (security: Security) =>
  exchanges.has(security.market) &&
  (isAGpStkType(security.stktype, security.market) || security.isSTI() || security.isCDR());

/** What is wrong with them is said in one order, by `refusalOf`. */
const checkedTogether = new Set(['stock', 'price', 'num']);

/** `hasSides`: the form itself says what it does; otherwise the page does. */
export const simpleTrade = (hasSides: boolean): OrderBusiness => ({
  ...stockForm,
  ...{ type: 'simple', sides, numTypes: [numTypeConst.NUM_TYPE], isForEach: true, hasNoQuickKeys: hasSides },
  lines: [
    ...(hasSides ? ['opType'] : []),
    ...['stock', ['priceMode', 'priceType', 'priceTypeSH', 'priceTypeSZ', 'priceTypeNT'], 'price', 'num'],
  ],
  fields: (order) =>
    stockFields(order).map(({ required, validators, ...field }) => {
      if (checkedTogether.has(field.name)) return field;
      return { ...field, ...(required !== undefined && { required }), ...(validators && { validators }) };
    }),
  rules: (_registry, order) => (order as SimpleOrder).rulesOfOrder,
  flags: (order) => (order.form.values.opType === MarginBuy ? margin.flags(order) : stockFlags(order)),
  input: (order) => (order.form.values.opType === MarginBuy ? margin.input!(order) : {}),
  admits: isShare,
});

export interface SimpleHost extends OrderHost {
  /** Whose rules an order follows, by its security and account. */
  rulesOf(order: OrderModel): OrderRulesBase;
  /** The account is a credit one, and buys with borrowed money. */
  isMarginBuy(): boolean;
}

export interface Refusal {
  readonly msg: string;
  /** '' where none of the fields is meant. */
  readonly field: string;
}

/** Why an order can't go out as it was filled in: the first thing that is wrong. */
export function refusalOf(
  { opType, stock, price, num }: Pick<OrderValues, 'opType' | 'stock' | 'price' | 'num'>,
  { hasAccount, isUnpriced, security }: { hasAccount: boolean; isUnpriced: boolean; security: Security | undefined },
): Refusal | undefined {
  if (!hasAccount) return { msg: '请选择交易账户', field: '' };
  if (!stock) return { msg: '请输入正确的代码', field: 'stock' };
  if (!isUnpriced && !(numberOf(price) > 0)) return { msg: '请输入正确的价格', field: 'price' };
  const qty = numberOf(num);
  if (isBlankValue(num) || !(qty > 0)) return { msg: '请输入正确的数量', field: 'num' };
  const { minbuyqty = 0, buyunit } = security ?? {};
  const isWhole = qty >= (minbuyqty || 0) && mod(qty, buyunit || 1) === 0;
  return opType === Sale || isWhole ? undefined : { msg: '交易数量非最小数量变动单位', field: 'num' };
}

export class SimpleOrder extends OrderModel {
  constructor(
    hasSides: boolean,
    private readonly simple: SimpleHost,
  ) {
    super(simpleTrade(hasSides), simple);
    // its orders may go out without a question: nobody has said how many of this one
    const leave = reaction(
      () => this.stockKey,
      () => this.form.set({ num: '' }),
    );
    this.owned.add(toDisposable(leave));
  }

  get rulesOfOrder(): OrderRulesBase {
    return this.simple.rulesOf(this);
  }

  /** There is one way to buy at a time. */
  override offersSide(opType: string): boolean {
    // asked first while the form is made
    const isMargin = this.simple?.isMarginBuy() ?? false;
    return opType === Sale || (opType === MarginBuy) === isMargin;
  }

  /** Buys, in the way that the account does. */
  takeBuying(): void {
    this.form.set({ opType: this.simple.isMarginBuy() ? MarginBuy : Buy });
  }

  /** For a book beside one of several forms: it sets the price, where the form follows none of its own. */
  readonly priceAlone: BookTarget = priceAloneOf(this);

  override takeHolding(holding: TradeRow): string {
    const { market, stkcode } = holding;
    const stock = this.securityOf(String(market), String(stkcode));
    if (!stock || !isShare(stock)) return '简易交易界面仅支持沪深北的股票交易，暂不支持此证券业务';
    const refusal = super.takeHolding(holding);
    if (refusal) return refusal;
    this.form.set({ num: textOf(holding[PBDicts.FN_T0STKAVL]) });
    // its price may be from the last time that it was sold here
    this.refillPrice();
    return '';
  }

  protected override async place(): Promise<void> {
    const { form, security, isUnpriced, funds } = this;
    const refusal = refusalOf(form.values, { hasAccount: funds.length > 0, isUnpriced, security });
    return refusal ? this.refuse(refusal.msg, refusal.field) : super.place();
  }
}

function priceAloneOf(order: SimpleOrder): BookTarget {
  return {
    get isPriceLocked() {
      return order.isPriceLocked;
    },
    takePrice(price) {
      const { priceMode, priceType } = order.form.values;
      if (priceMode === PriceMode.LIMIT_PRICE && priceType === PriceType.LAST_PRICE) order.takePrice(price);
    },
  };
}

/** An order as the firm is told of it: a direct instruction in one security. */
export function simpleRequest(row: TradeRow, wishes: RequestWishes): InstrOrderRequest {
  const [request] = tabRequests([row], { ...wishes, hasCompliance: true });
  const own = { remark: '', instrsource: instrSource.simpleOrder, avlcheckflag: avlcheckflag.noCheckAllEnable };
  return { ...request, params: { ...request!.params, ...own } };
}
