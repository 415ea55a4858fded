/*
 * Declares the order forms for putting bonds back, converting them and withdrawing a put, and
 * tells whether a bond's period for it is open. The forms spread one common base and override what
 * differs, so a change to the base reaches all of them. Fields come from the declared order's own
 * and are relabelled here; checks, quantities and sending go to the put option rules. Putting back
 * and converting first ask the desk for the user's consent, while a withdrawal doesn't.
 */
import {
  accountBusiFlag,
  type Bond,
  bsFlagConst,
  captionText,
  isBlankValue,
  isBondStkType,
  isConvertibleBond,
  numberOf,
  opTypeConst,
  PB_MENU,
  SharesClass,
  stkType_const,
  type TradeRow,
  textOf,
  toDisposable,
  toFixed,
} from '@ob/trade';
import { reaction } from 'mobx';
import {
  type BondRules,
  type DeclaredBusiness,
  type DeclaredOrder,
  type DeclaredRules,
  declaredFields,
} from '../../order-entry/common/declared-order';
import type { OrderField } from '../../order-entry/common/order-business';

// Bonds that go back to who issued them, or become shares.

export type PutOptionKind = 'putBack' | 'convertible';

export interface PutOptionDesk {
  readonly rules: Pick<BondRules['putOption'], 'getOperationPrice' | 'getChangePrice'>;
  /** Whether the user goes on once he knows what it means. */
  notice(about: { readonly type: PutOptionKind; readonly input: TradeRow }): Promise<boolean>;
}

type Changes = Readonly<Record<string, Partial<OrderField>>>;

/**
 * Lays this form's labels and checks over the declared fields by name. An entry in changes
 * replaces the whole entry here and isn't merged with it, so whoever changes num must give its
 * validators again. Entries for names that no declared field has are without effect.
 */
const fieldsOf = (order: DeclaredOrder, what: string, changes: Changes = {}): readonly OrderField[] => {
  const quantity = `请输入${what}数量`;
  const own: Changes = {
    stock: { label: `${what}代码`, required: `请输入【${what}代码】` },
    price: { label: `${what}价格` },
    num: { label: `${what}数量`, required: quantity, validators: [(num) => !numberOf(num) && quantity] },
    projectid: { required: '请选择【产品/账户】' },
    ...changes,
  };
  return declaredFields(order).map((field): OrderField => ({ ...field, ...own[field.name] }));
};

/**
 * The withdrawal form takes these rules as well but replaces available.
 */
const rules = ({ putOption }: BondRules): DeclaredRules => ({
  validate: (input) => putOption.validate(input),
  available: (input) => putOption.getCalcInfo(input),
  send: (input) => putOption.instrOrder(input),
});

const titlesOf = (what: string) => ({ stkcode: `${what}代码`, price: `${what}价格`, num: `${what}数量` });
/**
 * Every form has a sale as its only side; what tells them apart is bsflagOf.
 */
const sideOf = (label: string) => [{ value: opTypeConst.Sale, label, theme: 'sell' }] as const;

const putOption = {
  ...{ type: 'bond_put_option', menuid: PB_MENU.BOND_PUT_OPTION, unit: '张', rules, details: [] },
  lines: ['projectid', 'stock', 'price', 'num'],
  steps: ['stock', 'num'],
  // The default for putting back and withdrawing; conversion has its own test.
  admits: ({ stktype, stkcode }) => isBondStkType(stktype, stkcode) || stktype === stkType_const.zhzq,
  serves: ({ busiflag }) => busiflag === accountBusiFlag.stock,
  // Before a stock is chosen, the type is an empty string.
  input: ({ stock }) => ({ stkType: stock?.stktype ?? '' }),
  /** Another account holds another quantity. */
  watch: ({ form }) =>
    toDisposable(
      reaction(
        () => form.$('projectid').value,
        () => form.set({ num: '' }),
      ),
    ),
} satisfies Partial<DeclaredBusiness>;

/** As issuers tell it; what stands for a price that nobody has told is a whole number. */
function priceOf(
  { stock }: Pick<DeclaredOrder, 'stock'>,
  places: number,
  read: (market: string, stkcode: string, places: number) => number,
): string {
  // Without a chosen stock there is no price to look up, and the field stays empty.
  if (!stock) return '';
  const price = read(stock.market, stock.stkcode, places);
  // Whole numbers stay as they are and others get fixed places: with three places 100.5 becomes
  // 100.500, while 100 remains 100.
  return Number.isInteger(price) ? String(price) : toFixed(price, places);
}

/**
 * An empty object lets the order go on with nothing added; undefined means that the user has
 * declined.
 */
const agreedTo = ({ notice }: PutOptionDesk, type: PutOptionKind): DeclaredBusiness['prepare'] => {
  return async (input) => ((await notice({ type, input })) ? {} : undefined);
};

export const putOptionForms = (desk: PutOptionDesk): readonly DeclaredBusiness[] => [
  {
    ...{ ...putOption, name: '债券回售', sides: sideOf('回售'), titles: titlesOf('回售') },
    fields: (order) => fieldsOf(order, '回售'),
    bsflagOf: () => bsFlagConst.ZQHS,
    // Puts are priced with three places, conversions with two.
    ownPrice: (order) => priceOf(order, 3, (...bond) => desk.rules.getOperationPrice(...bond)),
    priceTip: '回售价格仅供参考，具体以发行人回售公告为准',
    prepare: agreedTo(desk, 'putBack'),
  },
  {
    ...{ ...putOption, name: '债券转股/换股', sides: sideOf('转股'), titles: titlesOf('转股') },
    fields: (order) => [
      ...fieldsOf(order, '转股', { price: { label: '转股价格', required: '请输入转股价格' } }),
      {
        ...{ name: 'sharesClass', label: '股份类别', kind: 'select', value: '00' },
        props: { options: Object.entries(SharesClass).map(([value, label]) => ({ value, label })) },
      },
    ],
    lines: [...putOption.lines, 'sharesClass'],
    // Replaces the base's test: only convertible bonds and the type zqzg can become shares.
    admits: ({ stktype }) => isConvertibleBond(stktype) || stktype === stkType_const.zqzg,
    bsflagOf: () => bsFlagConst.ZQZG,
    ownPrice: (order) => priceOf(order, 2, (...bond) => desk.rules.getChangePrice(...bond)),
    prepare: agreedTo(desk, 'convertible'),
    details: [{ title: '股份类别', value: ({ sharesClass }) => captionText(SharesClass, textOf(sharesClass)) }],
  },
  {
    ...{ ...putOption, name: '回售撤销', sides: sideOf('撤销'), titles: { ...titlesOf('回售'), num: '撤销数量' } },
    fields: (order) =>
      fieldsOf(order, '回售', {
        num: {
          ...{ label: '撤销数量', required: '请输入撤销数量' },
          validators: [(num) => !numberOf(num) && '请输入撤销数量'],
        },
      }),
    lines: ['projectid', 'stock', 'num'],
    // the firm alone knows what has been put back and not paid for yet
    rules: (bond) => ({ ...rules(bond), available: () => ({ numAvail: 0, placeholder: '' }) }),
    bsflagOf: () => bsFlagConst.ZQHSCX,
    // A withdrawal has no price, and its lines leave the price field out too.
    ownPrice: () => '',
  },
];

/**
 * The order within each entry matters, as the fields are taken apart by position below.
 */
const periods: Readonly<Record<PutOptionKind, readonly [price: string, begin: string, end: string]>> = {
  putBack: ['operationprice', 'operbegdate', 'operenddate'],
  convertible: ['changeprice', 'changebegindate', 'changeenddate'],
};

/** Whether a bond can be put back or converted on that day (yyyyMMdd), as far as is known here. */
export function isPutOptionOpen(bond: Bond | TradeRow | undefined, type: PutOptionKind, today: string): boolean {
  // A bond that nobody knows gives three undefined values and fails at the price.
  const [price, begin, end] = periods[type].map((field) => (bond as TradeRow | undefined)?.[field]);
  // Written as a negation so that NaN, from a price that isn't a number, is refused just like 0.
  if (!(numberOf(price) > 0)) return false;
  // Blank and '0' both mean that no date was told; such a bound is then skipped instead of closing
  // the period.
  const isKnown = (date: unknown) => !isBlankValue(date) && textOf(date) !== '0';
  // Texts of the form yyyyMMdd compare in the order of their dates. With an end of 20260109 that
  // day is still open and 20260110 isn't.
  return (!isKnown(begin) || textOf(begin) <= today) && (!isKnown(end) || today <= textOf(end));
}
