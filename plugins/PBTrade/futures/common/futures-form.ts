import {
  bsFlagConst,
  Deci,
  Dict,
  PBDicts as F,
  ftBuySellFlag,
  ftDirection,
  ftHedgeFlag,
  ftPositionType,
  ftPriceTypeOfFollowed,
  futures_sub_type_val,
  GSDT_DIRECTIONCTRL,
  getBuySellAndDirection,
  getFtBuySellAndDirection,
  getPbPriceType,
  isFtMarket,
  marketFt,
  numberOf,
  numTypeConst,
  PriceMode,
  PriceType,
  storeEvent,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import {
  type OrderBusiness,
  type OrderField,
  type OrderSide,
  type OrderValues,
  stockFields,
} from '../../order-entry/common/order-business';
import type { OrderModel } from '../../order-entry/common/order-model';
import { closableOf, type FuturesOrderInput } from '../../rules/common/futures-rules';

// The order form of futures contracts. A side is what the firm calls the order: buying or selling, to open or to close. It
// has two layouts: one button for the side that was chosen before, or four buttons, one a side.

const { Standard, Fourkey, TODAY, YESTER } = futures_sub_type_val;
const { MARKET_PRICE, FOLLOW_PRICE } = PriceMode;
const { MRKC, MCKC, MRPC, MCPC } = bsFlagConst;

export const futuresSides: readonly OrderSide[] = [MRKC, MCKC, MRPC, MCPC].map((value) => {
  const { buysell, direction } = getBuySellAndDirection(value);
  const isBuy = getFtBuySellAndDirection(value).buysell === ftBuySellFlag.Buy;
  return { value, label: `${buysell}${direction}`, theme: isBuy ? 'buy' : 'sell' };
});

/** The same on buttons that send at once: those that open above those that close. */
const fourKeys = [futuresSides.slice(0, 2), futuresSides.slice(2)].map((line) =>
  line.map((side): OrderSide => ({ ...side, label: Dict.ftFourkeyShortToCn[side.value] ?? side.label })),
);

export function futuresFlagOf(buysell: string, direction: string): string {
  const isMeant = (flag: string) => {
    const meaning = getFtBuySellAndDirection(flag);
    return meaning.buysell === buysell && meaning.direction === direction;
  };
  return futuresSides.find(({ value }) => isMeant(value))?.value ?? MRKC;
}

/** The exchange's own kind of market order. Shanghai has none. */
export function marketPriceType(market: string, priceType: string): string {
  return getPbPriceType(MARKET_PRICE, priceType, market || marketFt.CFFX) || PriceType.LAST_PRICE;
}

const optionsOf = (codes: object, captions: Readonly<Record<string, string>>) =>
  Object.values(codes).map((value: string) => ({ value, label: captions[value] ?? value }));

export const isFourkey = ({ form }: OrderModel): boolean => form.values['FtPageType'] === Fourkey;

const { NUM_TYPE, MONEY_TYPE, AVL_MONEY_RATIO_TYPE, AVL_NUM_RATIO_TYPE } = numTypeConst;
const numLabels: Readonly<Record<string, string>> = {
  ...{ [NUM_TYPE]: '委托手数', [MONEY_TYPE]: '合约价值' },
  ...{ [AVL_MONEY_RATIO_TYPE]: '资金比例', [AVL_NUM_RATIO_TYPE]: '持仓比例' },
};

/** Each account opens for a part of its money, and closes a part of what it holds. Four buttons do both. */
function numTypes(order: OrderModel): readonly string[] {
  if (isFourkey(order)) return [NUM_TYPE, MONEY_TYPE];
  const { direction } = getFtBuySellAndDirection(order.form.values.opType);
  return [NUM_TYPE, MONEY_TYPE, direction === ftDirection.Open ? AVL_MONEY_RATIO_TYPE : AVL_NUM_RATIO_TYPE];
}

function priceFault({ form, security }: OrderModel, price: unknown): string {
  if (form.values.priceMode === MARKET_PRICE) return '';
  if (!(numberOf(price) > 0)) return '请输入正确买卖价格！';
  const step = security?.priceunit;
  return step && new Deci(textOf(price)).mod(step).toNumber() ? `请输入正确的价格（变动单位为${step}）` : '';
}

function quantityFault({ form, orderData, quote }: OrderModel, num: unknown): string {
  const value = numberOf(num);
  if (form.values.numType === NUM_TYPE) return value > 0 && Number.isInteger(value) ? '' : '请输入正确数量！';
  if (!(value > 0)) return `请输入正确${numLabels[form.values.numType]}！`;
  const isNone = form.values.numType === MONEY_TYPE && quote && orderData.every(({ qty }) => !(qty > 0));
  return isNone && orderData.length ? '请输入正确合约价值！' : '';
}

/** Those of the form for shares that futures have too, and their own. */
export function futuresFields(order: OrderModel): readonly OrderField[] {
  const changed: Readonly<Record<string, Partial<OrderField>>> = {
    opType: { kind: 'futuresSide', hidden: () => isFourkey(order), props: {} },
    stock: {
      ...{ label: '合约代码', required: '请选择期货合约' },
      props: () => ({ search: order.search, maxLength: 12, placeholder: '代码/简称' }),
    },
    priceMode: {},
    priceType: {
      props: {
        options: optionsOf(ftPriceTypeOfFollowed, Dict.price_type),
        onChange: (value: string) => order.choose('priceType', value),
      },
    },
    price: { validators: [(price) => priceFault(order, price)] },
    num: {
      label: () => numLabels[order.form.$('numType').value] ?? '委托手数',
      required: () => `请填写${order.form.$('num').label}`,
      validators: [(num) => quantityFault(order, num)],
    },
    numType: {},
    fundMode: {},
  };
  return [
    ...stockFields(order).flatMap((field) => {
      const change = changed[field.name];
      return change ? [{ ...field, ...change } as OrderField] : [];
    }),
    {
      ...{ name: 'hedgeflag', label: '投机套保', kind: 'radio' },
      value: order.setting('FuturesHedgeflag') || ftHedgeFlag.spec,
      props: {
        ...{ joined: true, options: optionsOf(ftHedgeFlag, Dict.ftHedgeFlagToCn) },
        onChange: (value: string) => order.choose('hedgeflag', value, 'FuturesHedgeflag'),
      },
    },
    { name: 'FtPageType', value: order.setting('FuturesPageType') || Standard, hidden: true },
    // whether Shanghai closes today's lots or the earlier ones, and which of them a holding has that is closed
    { name: 'td_close', value: order.setting('FuturesStock') || TODAY, hidden: true },
    { name: 'heldLots', value: '', hidden: true },
  ];
}

/** What one holding has says nothing of the next contract: there the user's setting counts again. */
function lotsToClose({ form, stockKey }: OrderModel): string {
  const [key, lots] = textOf(form.values['heldLots']).split(' ');
  return (key === stockKey && lots) || textOf(form.values['td_close']);
}

/** What the rules of futures read, and what is sent with the order. */
export function futuresInput(order: OrderModel): FuturesOrderInput & { readonly [more: string]: unknown } {
  const { form, stock, quote, security } = order;
  const { opType, hedgeflag, priceMode, priceType, price, num } = form.values;
  const { market = '' } = stock ?? {};
  const { buysell, direction } = getFtBuySellAndDirection(opType);
  const isOpen = direction === ftDirection.Open;
  const isMarket = priceMode === MARKET_PRICE;
  // money is reckoned with the worst price of the day
  const worst = isOpen ? quote?.maxrisevalue : quote?.maxdownvalue;
  return {
    qty: numberOf(num) || 0,
    price: isMarket ? numberOf(worst) : price === '' ? '' : numberOf(price),
    priceType: isMarket ? marketPriceType(market, priceType) : priceMode === FOLLOW_PRICE ? priceType : '',
    ...{ hedgeFlag: textOf(hedgeflag), buysell, direction, isOpen },
    positionType: (buysell === ftBuySellFlag.Buy) === isOpen ? ftPositionType.Long : ftPositionType.Short,
    convertUnit: numberOf((security as TradeRow | undefined)?.['convertunit']) || 1,
    td_close: market === marketFt.SHFE ? lotsToClose(order) : YESTER,
    ...{ newscheme: '', schemeid: 0, schemename: '' },
  };
}

export const closeFlagOf = (holding: TradeRow) => (holding[F.FN_DIRECTION] === ftPositionType.Short ? MRPC : MCPC);

/** What can be closed of a holding, one part an order. */
export function closableParts(holding: TradeRow): { td_close: string; qty: number }[] {
  const { all, earlier = all } = closableOf(holding);
  const parts = [
    { td_close: YESTER, qty: earlier },
    { td_close: TODAY, qty: sub(all, earlier) },
  ];
  return parts.filter(({ qty }) => qty > 0);
}

/** Closes all that can be closed of a holding at once: of Shanghai's lots those that the user closes, if there are any. */
function closeOf(holding: TradeRow, { form }: OrderModel): Partial<OrderValues> {
  const parts = closableParts(holding);
  const [market, stkcode] = [textOf(holding[F.FN_MARKET]), textOf(holding[F.FN_STKCODE])];
  const isShanghai = market === marketFt.SHFE;
  const part = (isShanghai && parts.find(({ td_close }) => td_close === form.values['td_close'])) || parts[0];
  return {
    ...{ opType: closeFlagOf(holding), hedgeflag: textOf(holding[F.FN_HEDGEFLAG]) || ftHedgeFlag.spec },
    ...(part && { num: String(part.qty), ...(isShanghai && { heldLots: `${market}:${stkcode} ${part.td_close}` }) }),
  };
}

export const futuresForm: OrderBusiness = {
  type: 'futures',
  sides: futuresSides,
  fields: futuresFields,
  lines: ['opType', 'stock', ['priceMode', 'priceType'], 'price', ['num', 'numType'], 'hedgeflag'],
  steps: ['stock', 'price', 'num'],
  rules: ({ futures }) => futures.form,
  flags({ form, side }) {
    const { ONLYBUY, ONLYSELL } = GSDT_DIRECTIONCTRL;
    return { bsflag: form.values.opType, bsflagctrl: side.theme === 'sell' ? ONLYSELL : ONLYBUY };
  },
  input: futuresInput,
  admits: ({ market }) => isFtMarket(market),
  endOf: closeOf,
  caption: ({ side }) => side.label,
  hint: (order) =>
    order.stock?.market === marketFt.SHFE &&
    getFtBuySellAndDirection(order.form.values.opType).direction === ftDirection.Close
      ? `上期所${lotsToClose(order) === YESTER ? '平昨仓' : '平今仓'}`
      : '',
  buttons: (order) => (isFourkey(order) ? fourKeys : undefined),
  events: [storeEvent.FtMarginChange],
  ...{ hasOneMarketOrder: true, hasNoQuickKeys: true, numTypes },
  ...{ unit: '手', amountUnit: '万元', moneyLabel: '占用保证金' },
};
