/*
 * Describes the form on which options are ordered: its fields, buttons, rules and the flags that
 * go with an order. The general stock fields are taken over and altered by name, then two check
 * boxes are added. The box for covered orders decides which buttons show and sets opType to match,
 * and the order's flag is read from opType. Contracts are turned into the securities that order
 * forms read, one object a contract, kept in a weak map that the forms share.
 */
import {
  bsFlagConst,
  businessProps,
  Dict,
  type FieldSpec,
  type Form,
  GSDT_DIRECTIONCTRL,
  isStockOptionStkType,
  marketType,
  type OptionContract,
  PriceMode,
  PriceType,
  type Security,
  type TradeRow,
  textOf,
} from '@ob/trade';
import {
  type ChosenSecurity,
  type OrderBusiness,
  type OrderField,
  type OrderSide,
  type OrderValues,
  stockFields,
} from '../../order-entry/common/order-business';
import type { OrderModel } from '../../order-entry/common/order-model';
import { endOf } from './option-positions';

// The order form for options on funds and shares. Each of its buttons orders on another side of the account: contracts
// that are bought, sold, or sold against what the client's account for shares has.

const { GGQQMK, GGQQMP, GGQQSK, GGQQSP, GGQQBK, GGQQBP } = bsFlagConst;

/**
 * The label is looked up while the module loads, so a flag without an entry in businessProps fails
 * at once.
 */
const side = (value: string, theme: 'buy' | 'sell', colour: NonNullable<OrderSide['colour']>): OrderSide => ({
  ...{ value, theme, colour },
  label: businessProps[value]!.text,
});

/**
 * The second row holds the flags by which endOf closes sold and bought contracts, so a holding
 * that is to be closed finds its button here.
 */
const normal = [
  [side(GGQQMK, 'buy', 'red'), side(GGQQSK, 'sell', 'green')],
  [side(GGQQMP, 'buy', 'blue'), side(GGQQSP, 'sell', 'blue')],
];
const covered = [[side(GGQQBK, 'sell', 'red'), side(GGQQBP, 'buy', 'green')]];

export type Contract = OptionContract & ChosenSecurity & TradeRow;
export type ContractSecurity = Security & ChosenSecurity & Pick<OptionContract, 'callorput' | 'exercisedate'>;

/** A contract as order forms read what they order: one by one, at four decimals. */
export function securityOf(contract: Contract): ContractSecurity {
  // The same contract object gives the same security object; the weak map lets an entry go along
  // with its contract.
  const known = securities.get(contract);
  if (known) return known;
  const no = () => false;
  const { market, stkcode, name, maxqty, mktpricemaxqty, callorput, exercisedate } = contract;
  const security = {
    ...{ market, stkcode, name, stktype: textOf(contract['stktype']), maxqty, mktpricemaxqty },
    ...{ callorput, exercisedate },
    ...{ buyunit: 1, saleunit: 1, minbuyqty: 1, priceunit: 0.0001, precision: 4 },
    ...{ isSTI: no, isCDR: no, isChiNext: no, isInIPOFirstFiveDay: no },
  };
  securities.set(contract, security);
  return security;
}
const securities = new WeakMap<Contract, ContractSecurity>();

/**
 * `order` sets which values are offered and in which sequence; a value without a name shows
 * itself.
 */
const choices = (names: Readonly<Record<string, string>>, order = Object.keys(names)) =>
  order.map((value) => ({ value, label: names[value] ?? value }));
/**
 * The string is spread into single letters: 13 choices from M to O, in this sequence and not the
 * dictionary's.
 */
const followed = choices(Dict.stockoption_follow_price_type, [...'MABCDEFGHIJPO']);

/** Each exchange has market orders of its own for options. */
const atMarket = [
  { name: 'priceTypeSH', market: marketType.sh, names: Dict.stockoption_price_type_sh, otherwise: PriceType.GGQQ_SHA },
  { name: 'priceTypeSZ', market: marketType.sz, names: Dict.stockoption_price_type_sz, otherwise: PriceType.SZA },
] as const;

const check = (spec: FieldSpec<boolean, Form<OrderValues>>) => spec as unknown as OrderField;

function fields(order: OrderModel): readonly OrderField[] {
  // A function, so that the mode is read when the form asks and not while the fields are built.
  const mode = () => order.form.$('priceMode').value;
  // Changes by field name. They spread the stock field first, so what isn't named here stays as it
  // was, but `props` is replaced as a whole. The fields for market orders start from the user's
  // setting, asked for as PriceTypeSH for priceTypeSH, or else from a standard type.
  const own: Readonly<Record<string, (field: OrderField) => OrderField>> = {
    stock: (field) => ({ ...field, label: '合约', required: '请输入期权合约代码' }),
    priceType: (field) => ({
      ...field,
      props: { options: followed, onChange: (value: string) => order.choose('priceType', value) },
    }),
    ...Object.fromEntries(
      atMarket.map(({ name, names, otherwise }) => [
        name,
        (field: OrderField): OrderField => ({
          ...field,
          value: order.setting(name.replace('price', 'Price')) || otherwise,
          props: { options: choices(names), onChange: (value: string) => order.choose(name, value) },
        }),
      ]),
    ),
    price: (field) => ({ ...field, label: '价格' }),
    num: (field) => ({ ...field, label: '数量' }),
    numType: (field) => ({ ...field, hidden: true }),
  };
  return [
    ...stockFields(order)
      .filter(({ name }) => name !== 'priceTypeNT')
      .map((field) => own[field.name]?.(field) ?? field),
    check({
      name: 'isCover',
      label: '',
      kind: 'check',
      value: false,
      props: {
        text: '备兑',
        // the other buttons have other sides
        onChange: (isCover: boolean) => order.form.set({ isCover, opType: isCover ? GGQQBK : GGQQMK }),
      },
    }),
    check({
      name: 'isFOK',
      label: '',
      kind: 'check',
      value: false,
      disabled: () => mode() !== PriceMode.LIMIT_PRICE,
      props: { text: 'FOK' },
    }),
  ];
}

/** What is ordered, in all forms for options. */
export const contracts = {
  unit: '张',
  ...{ hasNoQuickKeys: true, isForEach: true },
  admits: ({ stktype }) => isStockOptionStkType(stktype),
  security(cache, market, stkcode) {
    const contract = cache.getStockOption(market, stkcode);
    return contract && securityOf(contract as Contract);
  },
} satisfies Partial<OrderBusiness>;

/** What the user's settings say to an order. */
export interface OptionSettings {
  /** Orders priced like this are split. */
  isSplit(priceMode: string): boolean;
  /** What goes on in the background. */
  hint(): string;
}

export const optionTrade = ({ isSplit, hint }: OptionSettings): OrderBusiness => ({
  type: 'stockoption_trade',
  sides: [...normal, ...covered].flat(),
  fields,
  lines: ['stock', ['priceMode', 'priceType', 'priceTypeSH', 'priceTypeSZ'], 'price', 'num', ['isCover', 'isFOK']],
  steps: ['stock', 'price', 'num'],
  rules: ({ stockOption }) => stockOption.trade,
  flags: ({ form }) => ({ bsflag: form.values.opType, bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY }),
  ...contracts,
  // Has to agree with what the covered box sets: GGQQBK is the first button of `covered`, GGQQMK
  // that of `normal`. Otherwise opType would name a side that isn't shown.
  buttons: ({ form }) => (form.values['isCover'] ? covered : normal),
  endOf,
  // Worked out from the form's present price mode, so a change of mode can turn splitting on or
  // off.
  input: ({ form }) => ({ isSplit: isSplit(form.values.priceMode) }),
  hint,
});
