/*
 * Describes the form for opening or closing a hedge as lists of fields: the share leg, the futures
 * leg and the terms between them. `hedgeForm` joins the lists into one order business, and the
 * hedge order behind it holds the values and handles most changes. Whether the hedge is being
 * closed is read once, when a list is built. What depends on other values is written as a
 * function, so that it reads them anew at each call. The small helpers above the lists decide
 * which units can be chosen and what the typed number of shares means.
 */
import {
  accountBusiFlag,
  bsFlagConst,
  Dict,
  ftHedgeFlag,
  ftPriceTypeOfFollowed,
  GSDT_DIRECTIONCTRL,
  hedgeBasisSymbol,
  hedgeMode,
  hedgeRulesPriority,
  hedgeRulesStkUnit,
  marketFt,
  marketType,
  numberOf,
  numTypeConst,
  opTypeConst,
  PriceMode,
  PriceType,
  price_diff_type,
  right_type_val,
  storeEvent,
} from '@ob/trade';
import type { CodeTemplate, TemplateKind } from '../../order-entry/common/code-templates';
import {
  type OrderBusiness,
  type OrderField,
  type OrderValues,
  stockFields,
} from '../../order-entry/common/order-business';
import type { OrderModel } from '../../order-entry/common/order-model';
import { followedPrices, marketPriceTypesOf } from '../../rules/common/price-types';
import type { HedgeOrder } from './hedge-order';
import { getHedgeUnit, type HedgeTerms } from './hedge-texts';

// The form of a hedge. It is that of its futures, with the shares and the terms that tie them together beside: one form, so
// that both legs are checked, asked about and sent as one.

const { Buy, Sale } = opTypeConst;
const { LIMIT_PRICE, MARKET_PRICE, FOLLOW_PRICE } = PriceMode;
const { NUM_TYPE, MONEY_TYPE, AVL_NUM_RATIO_TYPE } = numTypeConst;
const { Stock, Futures, Meanwhile } = hedgeRulesPriority;
const { basket, rate, money } = hedgeRulesStkUnit;
const { FBG, FLS } = hedgeBasisSymbol;

/** What the form holds besides the values of the futures leg, which are called as in every order form. */
export interface HedgeValues extends OrderValues {
  /** An account, or the key of a scheme that is closed. */
  stkAccount: string;
  /**
   * The same two meanings as for the shares: an account when opening, a scheme's key when closing.
   */
  ftAccount: string;
  /** An open hedge, whose two schemes are closed together. */
  schemeid: string;
  /**
   * When set, `schemeid` picks both legs and the two account fields are locked. When not, each
   * leg's scheme is chosen by itself.
   */
  isCheckScheme: boolean;
  schemename: string;
  /**
   * Starts as 'position' when closing, where neither this field nor `code` is shown.
   */
  templetType: TemplateKind;
  code: CodeTemplate | '' | undefined;
  /**
   * Its meaning changes with `getBasketNumInput`: a count, an amount of money or a percentage.
   */
  stkNum: string;
  stkPriceMode: string;
  stkPriceType: string;
  stkPriceTypeSH: string;
  stkPriceTypeSZ: string;
  stkPriceTypeNT: string;
  /**
   * '+' shifts the price in the same direction, '-' in the opposite one.
   */
  mark: string;
  priceDiff: string;
  priceDiffType: string;
  autoAddOrder: boolean;
  hedgeflag: string;
  priority: string;
  stkUnit: string;
  /**
   * A step of the shares, counted in `stkUnit`; with parts, 25 means 25%.
   */
  stkQty: string;
  /**
   * A step of the futures, in lots.
   */
  ftQty: string;
  isBasis: boolean;
  symbol: string;
  basis: string;
}

/** Not every value of this form is a text. */
type HedgeField = Omit<OrderField, 'value'> & { readonly value?: string | boolean };

/**
 * A value that the dictionary lacks is shown as it is, so an option is never without a label.
 */
const options = (texts: object, ...values: readonly string[]) =>
  values.map((value) => ({ value, label: (texts as Readonly<Record<string, string>>)[value] ?? value }));

const hedgeFlags: Readonly<Record<string, string>> = Dict.ftHedgeFlagToCn;

const templates = [
  { value: 'basket', label: '篮子' },
  { value: 'etf', label: 'ETF' },
];
const priorities = [
  { value: Stock, label: '先现后期' },
  { value: Futures, label: '先期后现' },
  { value: Meanwhile, label: '同时期现' },
];

/** How the steps of the shares can be told: in parts always, else in what the leg that goes first is counted in. */
export function stockUnits(priority: string, mode: string, kind: unknown): readonly string[] {
  // The order matters: a click on the unit goes through this list from left to right and starts
  // again.
  if (priority === Stock) return [rate, money];
  if (priority === Meanwhile) return [];
  // Closing has no basket to count in, and with the right type for money, `getBasketNumInput` asks
  // for an amount instead of a count. Both leave parts alone.
  return mode === hedgeMode.LongShortClose || kind === right_type_val.RIGHT_MODE ? [rate] : [rate, basket];
}

/** The next one, when the user clicks on it. */
export function calcHedgeStockUnit(priority: string, unit: string, mode: string, kind?: unknown): string {
  const units = stockUnits(priority, mode, kind);
  // A unit that isn't in the list has index -1 and so moves to the first one, which helps after
  // the priority has changed: money under futures first becomes parts. With an empty list the
  // remainder is NaN, nothing is found and the unit becomes an empty text.
  return units[(units.indexOf(unit) + 1) % units.length] ?? '';
}

/** What is typed for the shares: baskets, money, or a part of what is held. */
export function getBasketNumInput(mode: string, code: Pick<CodeTemplate, 'data'> | undefined) {
  // Opening shows a percentage too, as long as no template is chosen.
  if (mode === hedgeMode.LongShortClose || !code) return { numTitle: '比例', numType: AVL_NUM_RATIO_TYPE };
  const { righttype } = code.data as { righttype?: unknown };
  return righttype === right_type_val.RIGHT_MODE
    ? { numTitle: '金额', numType: MONEY_TYPE }
    : { numTitle: '数量', numType: NUM_TYPE };
}

/**
 * Picks out the terms alone, still as they were typed: quantities and basis remain texts here.
 */
export function hedgeTermsOf(values: HedgeValues): HedgeTerms {
  const { priority, stkUnit, stkQty, ftQty, isBasis, basis, symbol } = values;
  return { priority, stkUnit, stkQty, ftQty, isBasis, basis, symbol };
}

function stockLegFields(hedge: HedgeOrder): readonly HedgeField[] {
  const { isClosing } = hedge;
  const values = () => hedge.values;
  const isMode = (...modes: string[]) => modes.includes(values().stkPriceMode);
  // Name, label, market and starting value of the two selects that take the place of the price
  // level at market price.
  const marketTypes = [
    ['stkPriceTypeSH', '沪深市价', marketType.sh, PriceType.SHF],
    ['stkPriceTypeSZ', '深市市价', marketType.sz, PriceType.SZA],
  ] as const;
  return [
    {
      ...{ name: 'stkAccount', label: isClosing ? '现货组合' : '现货账户', kind: 'select' },
      required: isClosing ? '请选择交易组合' : '请选择交易账户',
      // With a pair chosen, the share scheme follows from it; changing one leg alone would break
      // the pair.
      disabled: () => isClosing && values().isCheckScheme,
      props: () => ({ options: hedge.accountsOf(accountBusiFlag.stock), onChange: hedge.chooseStockAccount }),
    },
    {
      ...{ name: 'templetType', label: '标的', kind: 'radio', value: isClosing ? 'position' : 'basket' },
      ...{ hidden: isClosing, props: { joined: true, options: templates, onChange: hedge.chooseTemplate } },
    },
    {
      ...{ name: 'code', label: '标的代码', kind: 'template', hidden: isClosing, required: '请输入正确代码' },
      props: () => ({ template: values().templetType, onChange: hedge.chooseCode }),
    },
    {
      ...{ name: 'stkPriceMode', label: '现货价格', kind: 'select', value: LIMIT_PRICE },
      props: { options: options(Dict.price_mode, LIMIT_PRICE, FOLLOW_PRICE, MARKET_PRICE) },
    },
    {
      ...{ name: 'stkPriceType', label: '盘口', kind: 'select', value: PriceType.LAST_PRICE },
      ...{ hidden: () => isMode(MARKET_PRICE), props: { options: followedPrices } },
    },
    ...marketTypes.map(
      ([name, label, market, value]): HedgeField => ({
        ...{ name, label, kind: 'select', value, hidden: () => !isMode(MARKET_PRICE) },
        props: () => ({ options: marketPriceTypesOf(market, hedge.order.hasOwnPrices) }),
      }),
    ),
    { name: 'stkPriceTypeNT', value: PriceType.NT_P, hidden: true },
    {
      ...{ name: 'mark', label: '价格偏移', kind: 'toggle', value: '+', hidden: () => isMode(MARKET_PRICE) },
      props: () => ({
        text: values().mark === '+' ? '同向' : '反向',
        onToggle: () => hedge.order.form.set({ mark: values().mark === '+' ? '-' : '+' }),
      }),
    },
    {
      ...{ name: 'priceDiff', label: '偏移值', kind: 'number', hidden: () => isMode(MARKET_PRICE) },
      props: { decimals: 3, placeholder: '0' },
    },
    {
      ...{ name: 'priceDiffType', label: '偏移单位', kind: 'select', value: price_diff_type.Price },
      ...{ hidden: () => isMode(MARKET_PRICE), props: { options: options({ 0: '元', 1: '%' }, '0', '1') } },
    },
    {
      ...{ name: 'stkNum', kind: 'number', value: isClosing ? '100' : '' },
      // The title follows the kind of number, for example 现货金额 for money.
      label: () => `现货${hedge.stockNumber.numTitle}`,
      required: isClosing ? '请输入正确比例' : '请输入正确数量或金额',
      validators: [
        (text) => {
          // Both tests are written as a negated "greater than", so that a text which gives NaN
          // fails as well.
          const num = numberOf(text as string);
          // Closing takes a percentage of what is held: 100 passes, 0 and 100.5 don't.
          if (isClosing) return !(num > 0 && num <= 100) && '请输入正确比例';
          return !(num > 0) && '请输入正确数量或金额';
        },
      ],
      // Baskets are counted whole; money and percentages may have two decimals.
      props: () => ({
        ...{ unit: hedge.stockUnitText, decimals: hedge.stockNumber.numType === NUM_TYPE ? 0 : 2 },
        placeholder: isClosing ? '' : '请输入',
      }),
    },
    // beside the title of the leg
    { name: 'autoAddOrder', value: false, hidden: true },
  ];
}

/** The form for all orders has these fields; futures have fewer choices in them. */
function futuresLegFields(hedge: HedgeOrder, order: OrderModel): readonly HedgeField[] {
  const { isClosing } = hedge;
  // Laid over the general fields by name. The merge is shallow: `props` or `validators` given here
  // replace the general ones entirely, so they have to be complete.
  const changed: Readonly<Record<string, Partial<OrderField>>> = {
    opType: { hidden: true },
    stock: {
      ...{ label: '期货合约', required: '请输入正确合约' },
      props: () => ({
        ...{ search: hedge.searchContracts, maxLength: 12, placeholder: '代码/简称' },
        onChange: hedge.chooseContract,
      }),
    },
    priceMode: {
      ...{ label: '期货价格', value: LIMIT_PRICE },
      props: { options: options(Dict.price_mode, LIMIT_PRICE, FOLLOW_PRICE, MARKET_PRICE) },
    },
    priceType: {
      value: PriceType.LAST_PRICE,
      props: { options: options(Dict.price_type, ...Object.values(ftPriceTypeOfFollowed)) },
    },
    price: {
      label: '指令价格',
      required: '请输入正确的价格',
      validators: [(price) => !(numberOf(price as string) > 0) && '请输入正确的价格'],
    },
    num: {
      ...{ label: () => (order.form.$('numType').value === MONEY_TYPE ? '合约价值' : '期货手数') },
      required: '请输入正确数量或金额',
      validators: [(num) => !(numberOf(num as string) > 0) && '请输入正确数量或金额'],
    },
    numType: {
      props: {
        options: options({ [NUM_TYPE]: '手', [MONEY_TYPE]: '元' }, NUM_TYPE, MONEY_TYPE),
        // The number is cleared with its unit, or 5 lots would turn into 5 yuan.
        onChange: (numType: string) => order.form.set({ numType, num: '' }),
      },
    },
  };
  // Decides which general fields are taken over. Their order remains that of `stockFields`, and a
  // change above for a name not listed here has no effect. `fundMode` is taken unchanged.
  const names = ['opType', 'stock', 'priceMode', 'priceType', 'price', 'num', 'numType', 'fundMode'];
  const own = stockFields(order).filter(({ name }) => names.includes(name));
  return [
    {
      ...{ name: 'ftAccount', label: isClosing ? '期货组合' : '期货账户', kind: 'select' },
      required: isClosing ? '请选择交易组合' : '请选择交易账户',
      disabled: () => isClosing && hedge.values.isCheckScheme,
      props: () => ({ options: hedge.accountsOf(accountBusiFlag.futures), onChange: hedge.chooseFuturesAccount }),
    },
    ...own.map((field) => ({ ...field, ...changed[field.name] }) as OrderField),
    {
      ...{ name: 'hedgeflag', label: '投机套保', kind: 'toggle', value: ftHedgeFlag.spec },
      props: () => ({ text: hedgeFlags[hedge.values.hedgeflag], onToggle: hedge.changeHedgeflag }),
    },
  ];
}

/**
 * The terms that tie the legs together: who goes first and in what steps, which basis to wait for,
 * and the scheme that is closed or named.
 */
function termFields(hedge: HedgeOrder): readonly HedgeField[] {
  const { isClosing } = hedge;
  const values = () => hedge.values;
  // Locks the three step fields; `termsFault` skips them in the same case.
  const isTogether = () => values().priority === Meanwhile;
  // Threshold and comparison are shown only when the hedge waits for a basis. The threshold may be
  // negative.
  const isOnBasis = () => values().isBasis;
  return [
    {
      ...{ name: 'priority', label: '下单顺序', kind: 'radio', value: Stock },
      props: { joined: true, options: priorities, onChange: hedge.choosePriority },
    },
    {
      name: 'stkQty',
      label: '现货联动',
      kind: 'number',
      disabled: isTogether,
      props: { decimals: 2, placeholder: '现货' },
    },
    {
      ...{ name: 'stkUnit', label: '联动单位', kind: 'toggle', value: rate, disabled: isTogether },
      props: () => ({ text: getHedgeUnit(values()), onToggle: hedge.toggleUnit }),
    },
    {
      name: 'ftQty',
      label: '期货联动',
      kind: 'number',
      disabled: isTogether,
      props: { decimals: 0, unit: '手', placeholder: '期货' },
    },
    {
      ...{ name: 'isBasis', label: '期现差值', kind: 'check', value: false },
      props: () => ({ text: isOnBasis() ? '差值' : '达到期现差值才下单' }),
    },
    {
      ...{ name: 'symbol', label: '比较', kind: 'toggle', value: FBG, hidden: () => !isOnBasis() },
      props: () => ({
        text: values().symbol === FBG ? '≥' : '≤',
        // One comparison is always set, so a click just swaps them: ≥ 12.5 becomes ≤ 12.5 and the
        // threshold stays.
        onToggle: () => hedge.order.form.set({ symbol: values().symbol === FBG ? FLS : FBG }),
      }),
    },
    {
      ...{ name: 'basis', label: '触发差值', kind: 'number', hidden: () => !isOnBasis() },
      ...{ required: '请输入正确期现差值', props: { decimals: 2, minus: true } },
    },
    {
      ...{ name: 'isCheckScheme', label: '按期现组合', kind: 'check', value: isClosing, hidden: !isClosing },
      props: () => ({ text: values().isCheckScheme ? '' : '两腿分别选择组合', onChange: hedge.checkScheme }),
    },
    {
      ...{ name: 'schemeid', label: '期现组合', kind: 'select', required: '请输入正确的期现组合名称' },
      // Needed for closing by pair only. Opening asks for `schemename` instead, to name the new
      // pair.
      hidden: () => !isClosing || !values().isCheckScheme,
      props: () => ({ options: hedge.schemeOptions, onChange: hedge.chooseScheme, empty: '没有期现组合' }),
    },
    {
      ...{ name: 'schemename', label: '期现组合名称', hidden: isClosing, required: '请输入正确的期现组合名称' },
      props: { maxLength: 40 },
    },
  ];
}

export function hedgeForm(hedge: HedgeOrder): OrderBusiness {
  const { isClosing } = hedge;
  // what the firm calls the futures leg: shares that are bought are hedged with futures that are sold
  const side = isClosing ? { value: Buy, label: '买入平仓' } : { value: Sale, label: '卖出开仓' };
  // Has to agree with `side` above and with the direction control in `flags`: closing buys futures
  // back, opening sells them.
  const bsflag = isClosing ? bsFlagConst.MRPC : bsFlagConst.MCKC;
  return {
    type: 'hedge',
    sides: [{ ...side, theme: isClosing ? 'buy' : 'sell' }],
    // The order is passed on to the futures leg alone, because that one reuses the general fields.
    fields: (order) =>
      [...stockLegFields(hedge), ...futuresLegFields(hedge, order), ...termFields(hedge)] as readonly OrderField[],
    ...{ lines: [], steps: ['code', 'stkNum', 'stock', 'price', 'num', 'stkQty', 'ftQty'] },
    rules: () => hedge.rules,
    flags: () => ({ bsflag, bsflagctrl: isClosing ? GSDT_DIRECTIONCTRL.ONLYBUY : GSDT_DIRECTIONCTRL.ONLYSELL }),
    // Contracts of other markets aren't admitted to the futures leg.
    admits: ({ market }) => market === marketFt.CFFX,
    ...{ hasOneMarketOrder: true, hasNoQuickKeys: true, numTypes: [NUM_TYPE, MONEY_TYPE], unit: '手' },
    // schemes are made of holdings, seconds after these have come
    events: [storeEvent.CalcStkholdChange],
  };
}
