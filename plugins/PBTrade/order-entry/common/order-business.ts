import {
  type BusinessType,
  bsFlagConst,
  Dict,
  type Disposable,
  type FieldSpec,
  type Form,
  fundMode,
  GSDT_DIRECTIONCTRL,
  isAGpStkType,
  isBondStkType,
  isBuyBackStkType,
  isReitsStkType,
  marketType,
  numberOf,
  numTypeConst,
  opTypeConst,
  PriceMode,
  PriceType,
  type Security,
  type StoreEvent,
  type TradeRow,
} from '@ob/trade';
import type { OrderInput, RulesCache } from '../../rules/common/order-form';
import type { OrderRulesBase } from '../../rules/common/order-rules-base';
import { followedPrices, marketPriceTypesOf } from '../../rules/common/price-types';
import type { OrderRulesRegistry } from '../../rules/common/registry';
import type { OrderModel } from './order-model';

// What makes the order form of a business: its fields, their lines, its sides and rules. A new business is another
// description. `OrderModel` works with it, and `OrderForm` draws it.

/** A security as the code field holds it. */
export interface ChosenSecurity {
  readonly market: string;
  readonly stkcode: string;
  readonly name: string;
  readonly stktype?: string;
}

/** What the form holds. These are in every form that the model can price; a business adds its own. */
export interface OrderValues {
  /** Undefined while another one is typed. */
  stock: ChosenSecurity | '' | undefined;
  opType: string;
  priceMode: string;
  priceType: string;
  price: string;
  num: string;
  numType: string;
  fundMode: string;
  [more: string]: unknown;
}

export type OrderField = FieldSpec<string, Form<OrderValues>>;

export interface OrderSide {
  readonly value: string;
  readonly label: string;
  readonly theme: 'buy' | 'sell' | 'transfer';
  /** Of its button, where each side has one. */
  readonly colour?: 'red' | 'green' | 'blue';
}

export interface OrderBusiness {
  readonly type: BusinessType;
  /** What it is called beside other forms of its tab, and what has to be known of it. */
  readonly name?: string;
  readonly about?: string;
  readonly sides: readonly OrderSide[];
  fields(order: OrderModel): readonly OrderField[];
  /** The form's lines from top to bottom: a field, or several beside each other. */
  readonly lines: readonly (string | readonly string[])[];
  /** Where Enter goes on to. From the last of them it sends. */
  readonly steps: readonly string[];
  rules(
    registry: OrderRulesRegistry,
    order: OrderModel,
  ): Pick<OrderRulesBase, 'calcOrderData' | 'calcNumMoneyAvail' | 'validate'>;
  /** What the firm calls the order, by side and security. */
  flags(order: OrderModel): { readonly bsflag: string; readonly bsflagctrl: string };
  /** What the rules read beside the fields. */
  input?(order: OrderModel): OrderInput;
  /** Stands below the price while nothing is wrong with it, instead of the day's limits. Nothing leaves these there. */
  priceNote?(order: OrderModel): string | undefined;
  /** Stands below the button while there is nothing else to be known of the order. */
  hint?(order: OrderModel): string;
  /** What changes its amounts besides money and holdings. */
  readonly events?: readonly StoreEvent[];
  /** Runs for as long as the form is seen. */
  watch?(order: OrderModel): Disposable;
  /** Trades after hours at the closing price. */
  readonly isFixedPriceMode?: boolean;
  /** What is typed beyond the day's limits comes back to them when the user is done. */
  readonly keepsToLimits?: boolean;
  /** Its exchanges have one kind of market order each, so that there is none to choose. */
  readonly hasOneMarketOrder?: boolean;
  /** The only kinds of quantity that it has. As a function: whatever is bought or sold. */
  readonly numTypes?: readonly string[] | ((order: OrderModel) => readonly string[]);
  /** What is counted, where that isn't a matter of the security: lots. */
  readonly unit?: string;
  /** In which an amount is typed, where that isn't yuan. */
  readonly amountUnit?: string;
  /** What its amounts are, where they aren't what is paid or got. */
  readonly moneyLabel?: string;
  /** No keys that fill the form from the quote and send it. */
  readonly hasNoQuickKeys?: boolean;
  /** What these keys do is kept under this name and the user's, not with that of the other forms. */
  readonly quickKeysOf?: string;
  /** What the button says. */
  caption?(order: OrderModel): string;
  /** What ends a holding of this business, as fields of the form. */
  endOf?(holding: TradeRow, order: OrderModel): Partial<OrderValues>;
  /** Is asked of an issuer, who makes the price: accounts don't share it, and no algorithm has a hand in it. */
  readonly isRequest?: boolean;
  /** What it orders are many securities: neither a quote nor a price is the form's own. */
  readonly isRate?: boolean;
  /** It marks what has gone out, and sends nothing of that again: accounts keep their ticks. */
  readonly marksSent?: boolean;
  /** Is for the one account that this field names, whichever are ticked. */
  readonly accountField?: string;
  /** What has to be paid where the market doesn't make the price. 0: it does. */
  priceOf?(order: OrderModel): number;
  /** Goes to shareholder cards, which share nothing. */
  readonly hasCards?: boolean;
  /** Each account orders the whole quantity: none is offered to be shared. */
  readonly isForEach?: boolean;
  /** Only professional investors may order this. */
  isForProfessionals?(order: OrderModel): boolean;
  /** What can be ordered here. */
  admits(security: Security): boolean;
  /** Finds what it orders, where that isn't listed among shares. */
  security?(cache: RulesCache, market: string, stkcode: string): (Security & ChosenSecurity) | undefined;
  /** Instead of one button for the chosen side: lines of them, one a side, each with the price that it orders at. */
  buttons?(order: OrderModel): readonly (readonly OrderSide[])[] | undefined;
}

const sides: readonly OrderSide[] = [
  { value: opTypeConst.Buy, label: '买入', theme: 'buy' },
  { value: opTypeConst.Sale, label: '卖出', theme: 'sell' },
  { value: opTypeConst.Transfer, label: '调仓', theme: 'transfer' },
];

/** Each exchange has market orders of its own. */
export const marketFields = [
  { name: 'priceTypeSH', market: marketType.sh, otherwise: PriceType.SHF },
  { name: 'priceTypeSZ', market: marketType.sz, otherwise: PriceType.SZA },
  { name: 'priceTypeNT', market: marketType.NT, otherwise: PriceType.NT_P },
];

/** The fields that all forms for shares have. */
export function stockFields(order: OrderModel): readonly OrderField[] {
  const { business } = order;
  const mode = () => order.form.$('priceMode').value;
  return [
    {
      name: 'opType',
      label: '方向',
      value: business.sides[0]!.value,
      kind: 'radio',
      // the accounts share what is bought or sold, not what is to be held
      props: () => ({ joined: true, options: business.sides.filter(({ value }) => order.offersSide(value)) }),
    },
    {
      name: 'stock',
      label: '证券代码',
      kind: 'stock',
      required: '请选择证券代码',
      props: () => ({ search: order.search, maxLength: 8 }),
    },
    {
      name: 'priceMode',
      label: '价格类型',
      value: (!business.isFixedPriceMode && order.setting('PriceMode')) || PriceMode.LIMIT_PRICE,
      kind: 'select',
      hidden: business.isFixedPriceMode ?? false,
      props: () => ({ options: order.priceModes, onChange: (value: string) => order.choose('priceMode', value) }),
    },
    {
      name: 'priceType',
      label: '盘口',
      value: order.setting('PriceType') || PriceType.LAST_PRICE,
      kind: 'select',
      hidden: () => business.isFixedPriceMode || mode() === PriceMode.MARKET_PRICE || mode() === PriceMode.ANY_PRICE,
      props: { options: followedPrices, onChange: (value: string) => order.choose('priceType', value) },
    },
    ...marketFields.map(
      ({ name, market, otherwise }): OrderField => ({
        name,
        label: '市价方式',
        value: order.setting(name.replace('price', 'Price')) || otherwise,
        kind: 'select',
        hidden: () => mode() !== PriceMode.MARKET_PRICE || (order.stock?.market ?? marketType.sh) !== market,
        props: () => ({
          options: marketPriceTypesOf(market, order.hasOwnPrices),
          onChange: (value: string) => order.choose(name, value),
        }),
      }),
    ),
    {
      name: 'price',
      label: '委托价格',
      kind: 'orderPrice',
      required: '请填写价格',
      readOnly: () => order.isPriceLocked,
      disabled: () => order.isUnpriced,
      validators: [(price) => !(numberOf(price) > 0) && '价格须大于0'],
    },
    {
      name: 'num',
      label: () => (order.isFace ? '委托面额' : `委托${Dict.numTypeOptTitle[order.form.$('numType').value] ?? '数量'}`),
      kind: 'orderQuantity',
      required: () => `请填写${order.form.$('num').label}`,
      validators: [(num) => !(numberOf(num) > 0) && `${order.form.$('num').label}须大于0`],
    },
    {
      name: 'numType',
      label: '数量类型',
      value: numTypeConst.NUM_TYPE,
      kind: 'select',
      props: () => ({
        options: order.numTypes,
        // the number was meant in the old unit
        onChange: (numType: string) => order.form.set({ numType, num: '' }),
      }),
    },
    { name: 'fundMode', value: fundMode.copy, hidden: true },
    // what is wrong with the choice beside the fields is said here
    { name: 'algorithm', label: '算法' },
  ];
}

/** Shares and what trades like them. */
export function stockFlags({ form, security, stock, business }: OrderModel): { bsflag: string; bsflagctrl: string } {
  const opType = form.$('opType').value;
  const stktype = stock?.stktype ?? security?.stktype ?? '';
  const isBuyBack = isBuyBackStkType(stktype);
  const isBond = isBondStkType(stktype, stock?.stkcode);
  const { ADJUST, ONLYBUY, ONLYSELL } = GSDT_DIRECTIONCTRL;
  const { ZHG, NHG, SPGJMR, SPGJMC, BONDB, BONDS, ZQMR, ZQMC } = bsFlagConst;
  const buying = business.isFixedPriceMode ? SPGJMR : isBond ? BONDB : ZQMR;
  if (opType === opTypeConst.Buy) return { bsflag: isBuyBack ? ZHG : buying, bsflagctrl: ONLYBUY };
  if (opType === opTypeConst.Transfer) return { bsflag: buying, bsflagctrl: ADJUST };
  if (opType !== opTypeConst.Sale) return { bsflag: '', bsflagctrl: '' };
  const selling = business.isFixedPriceMode ? SPGJMC : isBond ? BONDS : ZQMC;
  return { bsflag: isBuyBack ? NHG : selling, bsflagctrl: ONLYSELL };
}

const lines = [
  'opType',
  'stock',
  ['priceMode', 'priceType', 'priceTypeSH', 'priceTypeSZ', 'priceTypeNT'],
  'price',
  ['num', 'numType'],
];
const steps = ['stock', 'price', 'num'];
/** What most forms begin with. */
export const stockForm = { sides, fields: stockFields, flags: stockFlags, lines, steps } as const;

export const aShares: OrderBusiness = {
  ...stockForm,
  type: 'instr_trade',
  rules: ({ instr }) => instr.common,
  // funds and bonds have forms of their own
  admits: (security) =>
    isAGpStkType(security.stktype, security.market) ||
    isBuyBackStkType(security.stktype) ||
    isReitsStkType(security.stktype) ||
    security.isCDR(),
};

export const starMarket: OrderBusiness = {
  ...stockForm,
  ...{ type: 'instr_sti', name: '竞价交易' },
  rules: ({ instr }) => instr.stib,
  admits: (security) => security.isSTI() || security.isCDR(),
};

/** After hours, at the closing price. */
export const starFixedPrice: OrderBusiness = {
  ...starMarket,
  ...{ isFixedPriceMode: true, name: '盘后定价' },
  about:
    '盘后定价：15:05至15:30以当日收盘价成交；买入申报价低于收盘价、卖出申报价高于收盘价的委托无效，单笔不超过100万股',
};
