/*
 * Describes the order form of a basket to the general order model: its fields, their layout, its
 * sides and its rules. The fields build on those for a single stock, and where they depend on
 * other input they read order.form.values at the moment they are asked. Rows and checks come from
 * the BasketPreview that is passed in, which the business object also carries, so that previewOf
 * can find it again. While watch runs, two reactions correct choices that no longer fit together.
 */
import { Dict, numberOf, opTypeConst, PriceMode, PriceType, price_diff_type, toDisposable } from '@ob/trade';
import { reaction } from 'mobx';
import {
  marketFields,
  type OrderBusiness,
  type OrderField,
  stockFields,
} from '../../order-entry/common/order-business';
import type { OrderModel } from '../../order-entry/common/order-model';
import { followedPrices, marketPriceTypesOf } from '../../rules/common/price-types';
import { basketFault } from './basket-checks';
import { type BasketValues, hasSchemes, holdingTemplate, numTypesOf, templateKinds } from './basket-choice';
import { type BasketPreview, isAtAnyPrice } from './basket-preview';

// The order form of a basket. Its preview says what that comes to, and is what goes out.

const { Buy, Sale, Transfer, MarginBuy, MarginSale, MarginTransfer } = opTypeConst;

/**
 * Keyed by numType. A type that is missing here is called 数量 in labels and shows its bare value in
 * the list of types.
 */
const captions: Readonly<Record<string, string>> = {
  1: '数量',
  2: '金额',
  3: '净资产',
  4: '资金',
  5: '持仓',
  6: '目标',
};
const units: Readonly<Record<string, string>> = Dict.numTypeOptUtilMinstr;
/**
 * Limits both what can be typed as a scheme's name and what is taken over from the name of the
 * basket.
 */
const PLAN_LENGTH = 20;

/** How much of a basket was typed, in words. */
export const numberItem = ({ num, numType }: Pick<BasketValues, 'num' | 'numType'>) => ({
  label: `委托${captions[numType] ?? '数量'}`,
  value: `${num}${units[numType] ?? ''}`,
});

/**
 * The cast checks nothing: a value can be relied on only if a field of that name is declared
 * below.
 */
const valuesOf = (order: OrderModel) => order.form.values as BasketValues;

function fields(order: OrderModel): readonly OrderField[] {
  const values = () => valuesOf(order);
  const isAtMarket = () => values().priceMode === PriceMode.MARKET_PRICE;
  // there is nothing to be said of prices
  const isFree = () => isAtAnyPrice(order.algorithm);
  // An offset needs a price that it can move, so the followed price and the three offset fields
  // are hidden together, at the market's price and where the algorithm takes any.
  const isUnmoved = () => isAtMarket() || isFree();
  const unit = () => units[values().numType] ?? '';
  // The `!` behind the lookups rests on stockFields giving a field of each of these names.
  const own = new Map(stockFields(order).map((field) => [field.name, field]));
  const changed: readonly OrderField[] = [
    own.get('opType')!,
    {
      ...{ name: 'templetType', label: '标的', kind: 'radio', value: 'basket' },
      props: () => ({
        ...{ joined: true, options: templateKinds(values().opType) },
        onChange(templetType: string) {
          // The number is cleared on entering or leaving a holding: 50 would be a share of what is
          // held on one side, and a number of baskets or an amount of money on the other. Between
          // basket and ETF it stays.
          const isHolding = templetType === 'position';
          // of a holding it is a share
          const isOther = isHolding || values().templetType === 'position';
          order.form.set({ templetType, stock: isHolding ? holdingTemplate : '', ...(isOther && { num: '' }) });
        },
      }),
    },
    {
      ...{ name: 'stock', label: '标的代码', kind: 'template', required: '请选择篮子或ETF' },
      // A holding needs no code from the user: the choice of templetType has already put
      // holdingTemplate into stock, which also satisfies `required`.
      hidden: () => values().templetType === 'position',
      props: () => ({ template: values().templetType }),
    },
    {
      ...{ name: 'fundInfoSwitch', label: '范围', kind: 'radio', value: 'fund' },
      hidden: () => !hasSchemes(values().opType),
      props: {
        ...{ joined: true },
        options: [
          { value: 'fund', label: '按账户' },
          { value: 'scheme', label: '按组合' },
        ],
      },
    },
    {
      ...own.get('priceMode')!,
      hidden: isFree,
      props: () => ({
        options: order.priceModes,
        onChange(mode: string) {
          order.choose('priceMode', mode);
          // a limit price begins at the last one, whatever was followed before
          if (mode === PriceMode.LIMIT_PRICE) order.form.set({ priceType: PriceType.LAST_PRICE });
        },
      }),
    },
    { ...own.get('priceType')!, hidden: isUnmoved, props: { options: followedPrices } },
    ...marketFields.map(
      ({ name, market, otherwise }): OrderField => ({
        ...{ name, kind: 'select', value: otherwise, hidden: () => !isAtMarket() || isFree() },
        label: { priceTypeSH: '沪市市价', priceTypeSZ: '深市市价', priceTypeNT: '北交所市价' }[name]!,
        props: () => ({ options: marketPriceTypesOf(market, order.hasOwnPrices) }),
      }),
    ),
    {
      ...{ name: 'mark', label: '偏移方向', kind: 'toggle', value: '+', hidden: isUnmoved },
      props: () => ({
        text: values().mark === '+' ? '＋' : '－',
        onToggle: () => order.form.set({ mark: values().mark === '+' ? '-' : '+' }),
      }),
    },
    {
      ...{ name: 'priceDiff', label: '价格偏移', kind: 'number', hidden: isUnmoved },
      props: { decimals: 3, placeholder: '不偏移' },
    },
    {
      ...{ name: 'priceDiffType', label: '偏移单位', kind: 'toggle', value: price_diff_type.Price, hidden: isUnmoved },
      props: () => ({
        text: values().priceDiffType === price_diff_type.Price ? '元' : '%',
        onToggle: () => {
          const { Price, Ratio } = price_diff_type;
          order.form.set({ priceDiffType: values().priceDiffType === Price ? Ratio : Price });
        },
      }),
    },
    {
      ...{ name: 'num', kind: 'number', label: () => `委托${captions[values().numType] ?? '数量'}` },
      required: () => `请填写${order.form.$('num').label}`,
      validators: [
        (num) => !(numberOf(num) > 0) && `${order.form.$('num').label}须大于0`,
        (num) => unit() === '%' && numberOf(num) > 100 && '比例不能超过100%',
      ],
      // Baskets are counted whole, other units take two decimals. Both this and the limit of 100
      // above go by the text of the unit, so a change of those texts in Dict changes the checks.
      props: () => ({ unit: unit(), decimals: unit() === '篮' ? 0 : 2, maxLength: 13 }),
    },
    {
      ...own.get('numType')!,
      // With a single way of counting there is nothing to choose.
      hidden: () => order.numTypes.length < 2,
      props: () => ({
        options: order.numTypes.map(({ value }) => ({ value, label: captions[value] ?? value })),
        // The number goes with its type, or 50 typed as a percentage would become 50 of another
        // unit.
        onChange: (numType: string) => order.form.set({ numType, num: '' }),
      }),
    },
    {
      ...{ name: 'hasPlan', label: '新建组合', kind: 'check', value: false as never },
      // The field for the name asks this one whether it is hidden, so both disappear together when
      // the side is no purchase, even if the box is still ticked.
      hidden: () => values().opType !== Buy && values().opType !== MarginBuy,
      props: () => ({
        text: '新建组合',
        // Ticking proposes the name of the basket, cut to PLAN_LENGTH: of 25 characters the first
        // 20 stay. Unticking empties the name.
        onChange: (hasPlan: boolean) =>
          order.form.set({ hasPlan, plan: hasPlan ? (order.stock?.name ?? '').slice(0, PLAN_LENGTH) : '' }),
      }),
    },
    {
      ...{ name: 'plan', label: '组合名称', hidden: () => order.form.$('hasPlan').hidden || !values().hasPlan },
      required: '请填写组合名称',
      props: { maxLength: PLAN_LENGTH, placeholder: '组合名称' },
    },
    {
      name: 'isSpecial',
      label: '专项头寸',
      kind: 'check',
      value: false as never,
      hidden: () => values().opType !== MarginSale,
      props: { text: '专项头寸' },
    },
    { name: 'price', value: '', hidden: true },
    own.get('fundMode')!,
    own.get('algorithm')!,
  ];
  return changed;
}

/**
 * priceType and priceTypeSH can share a line because they are never visible together: one is
 * hidden at the market's price, the other at all other prices.
 */
const lines = [
  ['opType'],
  ['templetType'],
  ['stock'],
  ['fundInfoSwitch'],
  ['priceMode', 'priceType', 'priceTypeSH'],
  ['priceTypeSZ', 'priceTypeNT'],
  ['priceDiff', 'mark', 'priceDiffType'],
  ['num', 'numType'],
  ['hasPlan', 'plan'],
  ['isSpecial'],
];

export type OfBasket = OrderBusiness & { readonly preview: BasketPreview };
/**
 * Gives undefined without an order, and for an order whose business has no preview, so it can be
 * asked of either kind.
 */
export const previewOf = (order: OrderModel | undefined): BasketPreview | undefined =>
  (order?.business as Partial<OfBasket> | undefined)?.preview;

const ordinary = [
  { value: Buy, label: '买入', theme: 'buy' },
  { value: Sale, label: '卖出', theme: 'sell' },
  { value: Transfer, label: '调仓', theme: 'transfer' },
] as const;
const onMargin = [
  { value: MarginBuy, label: '融资', theme: 'buy' },
  { value: MarginSale, label: '融券', theme: 'sell' },
  { value: Buy, label: '买入', theme: 'buy' },
  { value: Sale, label: '卖出', theme: 'sell' },
  { value: MarginTransfer, label: '调仓', theme: 'transfer' },
] as const;

/**
 * Sides that are missing here use their label: MarginBuy gives 融资买入下单, Buy gives 买入下单.
 */
const captionsOnMargin: Readonly<Record<string, string>> = {
  ...{ [MarginBuy]: '融资买入', [MarginSale]: '融券卖出', [MarginTransfer]: '融资调仓' },
};

/**
 * Holds no state itself: what changes lives in the form of the order and in the preview, so the
 * preview passed here must be the one that the user sees.
 */
export const basketOrders = (preview: BasketPreview, isMargin = false): OfBasket => ({
  ...{ preview, fields, lines, isRate: true, marksSent: true, isForEach: true, hasNoQuickKeys: true, unit: '股' },
  type: isMargin ? 'minstr_margin' : 'minstr_trade',
  sides: isMargin ? onMargin : ordinary,
  caption: ({ side }) => `${captionsOnMargin[side.value] ?? side.label}下单`,
  steps: ['stock', 'num'],
  numTypes: (order) => numTypesOf(valuesOf(order)),
  // What would be reckoned for a single stock is answered from the preview, so what is checked and
  // what is ordered are the same rows. The available number is a fixed 0.
  rules: () => ({
    calcOrderData: () => preview.orderRows,
    calcNumMoneyAvail: () => ({ numAvail: 0, placeholder: '' }),
    validate: () => basketFault(preview),
  }),
  // each of its securities has one of its own
  flags: () => ({ bsflag: '', bsflagctrl: '' }),
  // Unknown results are part of `sent` and are taken off first: 2 sent, 1 of them unknown, reads
  // 已下达1笔，1笔结果未知. With nothing sent the hint is empty.
  hint(order) {
    const { sent, unknown } = preview;
    const done = sent - unknown;
    const told = [done && `已下达${done}笔`, unknown && `${unknown}笔结果未知`].filter(Boolean).join('，');
    return told && `${told}；再次下单请重新选择${order.stock?.name ?? '篮子'}`;
  },
  // Both reactions also fire at once, so a form that already holds an unfitting choice is
  // corrected when the watch begins.
  watch(order) {
    const watching = preview.watch(order);
    // a holding is one for sales alone
    const keep = reaction(
      () => templateKinds(valuesOf(order).opType).some(({ value }) => value === valuesOf(order).templetType),
      (isOffered) => !isOffered && order.form.set({ templetType: 'basket', stock: '', num: '' }),
      { fireImmediately: true },
    );
    // money is reckoned at the last price then
    const free = reaction(
      () => isAtAnyPrice(order.algorithm),
      (isFree) =>
        isFree && order.form.set({ priceMode: PriceMode.LIMIT_PRICE, priceType: PriceType.LAST_PRICE, priceDiff: '' }),
      { fireImmediately: true },
    );
    // The reactions end together with the preview's watch; one left behind would go on changing
    // the form.
    return toDisposable(() => {
      keep();
      free();
      watching.dispose();
    });
  },
  admits: () => false,
});
