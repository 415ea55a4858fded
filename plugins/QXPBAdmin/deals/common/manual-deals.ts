import {
  div,
  match_type_const,
  mul,
  numberOf,
  order_status_const as orderStatus,
  sub,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import { type LbminField, withStyles } from '../../forms/common/definitions';

// Orders that an administrator completes by hand: the exchange has matched them, or has given them a number, and nobody told.

/** These have no trades. */
const withoutDeals = ['0a', '0A', '0Z', '0z'];

const noLimits = {
  ...{ ordergroup: '0', begintime: '0', endtime: '0', minute: '0', beginprice: '0', endprice: '0', ordersno: '0' },
  ...{ instrsno: '', stkid: '', fundid: '', projectid: '', combid: '', market: '', seatid: '', secuid: '' },
  ...{ bsflag: '', pricetype: '', busiclass: '', stkcode: '', autotradesno: '1', issummary: '1' },
  ...{ orderstatus: '', instrstatus: '12356ab', scope: '2' },
} as const;

export interface OrderFilter {
  /** The parameter that it is asked by. */
  readonly type: string;
  readonly value: string;
}

/** "_" stands for all products. */
export const ALL_FUNDS = '_';

/** What is asked for besides wins over the filter. */
export function getTableQueryData({ type, value }: OrderFilter, extra: TradeRow = {}): TradeRow {
  const params: TradeRow = { ...noLimits, ...extra };
  if (type && !textOf(extra[type])) params[type] = value || noLimits[type as 'stkid'] || '';
  return params;
}

/** What can still be matched. */
export const openQtyOf = ({ orderqty, matchqty, cancelqty }: TradeRow): number =>
  Number(sub(numberOf(orderqty) || 0, numberOf(matchqty) || 0, numberOf(cancelqty) || 0));

export const canDeal = (order: TradeRow | undefined): boolean =>
  order !== undefined && !withoutDeals.includes(textOf(order['bsflag'])) && openQtyOf(order) !== 0;
export const canConfirm = (order: TradeRow | undefined): boolean =>
  order !== undefined && !textOf(order['orderlocalid']);

const { complete, completeRevoke, parisRevoke, partsComplete, wasteOrder, completeReported } = orderStatus;
export const hideOptions = {
  hideDealed: { label: '隐藏已成', of: [complete] as string[] },
  hideCanceled: { label: '隐藏已撤', of: [parisRevoke, completeRevoke] as string[] },
  hideAbolished: { label: '隐藏废单', of: [wasteOrder] as string[] },
} as const;
export type HideOption = keyof typeof hideOptions;

export const shownOrders = (rows: readonly TradeRow[], hidden: ReadonlySet<HideOption>): readonly TradeRow[] => {
  const codes = [...hidden].flatMap((name) => hideOptions[name].of);
  return codes.length ? rows.filter(({ orderstatus }) => !codes.includes(textOf(orderstatus))) : rows;
};

/** By the code, whatever the row's own colour is. */
export const statusColours: Readonly<Record<string, string>> = {
  ...{ [completeReported]: 'fuchsia', [partsComplete]: 'green', [complete]: 'green' },
  ...{ [completeRevoke]: 'brown', [wasteOrder]: 'yellow' },
};
export const isOver = ({ orderstatus }: TradeRow): boolean =>
  [completeRevoke, wasteOrder].some((code) => code === textOf(orderstatus));

/** How quantities of a security are counted: in units of so many. */
export interface TradeUnit {
  readonly exchunit: number;
  readonly suffix: string;
}

const shown = { allownull: '1' };
const orderFields: readonly LbminField[] = [
  { paramname: 'ordersno', caption: '委托序号' },
  { paramname: 'orderdate', caption: '委托日期' },
  { paramname: 'stkcode', caption: '证券代码' },
  { paramname: 'stkname', caption: '证券名称' },
  { paramname: 'market', caption: '交易市场', ctrltype: '4', dictitem: '4' },
  { paramname: 'bsflag', caption: '买卖方向', ctrltype: '4', dictitem: '50022' },
  { paramname: 'orderqty', caption: '委托数量', ctrltype: '2', paramtype: 'I' },
  { paramname: 'orderprice', caption: '委托价格', ctrltype: '2', paramtype: 'F', declen: 4 },
].map((field) => ({ ...field, ...shown, ctrlstyle: 'enabled=false' }));
const matched: LbminField = {
  ...{ paramname: 'matchqty', caption: '成交数量', ctrltype: '2', paramtype: 'I', ctrlstyle: 'enabled=false' },
};
const matchTypes = `${match_type_const.match}|成交;${match_type_const.checkOrderMath}|对账成交`;
const dealFields: readonly LbminField[] = [
  { paramname: 'matchqty', caption: '成交数量', ctrltype: '2', paramtype: 'I' },
  { paramname: 'matchtype', caption: '成交类型', ctrltype: '4', dictitem: matchTypes },
  { paramname: 'business_id', caption: '成交编号', datalen: 32 },
  { paramname: 'matchprice', caption: '成交价格', ctrltype: '2', paramtype: 'F', declen: 4 },
  { paramname: 'remark', caption: '备注', ctrltype: 'm', datalen: 200 },
];
const confirmFields: readonly LbminField[] = [
  { paramname: 'brokerorderseq', caption: '经纪公司报单编号', datalen: 32 },
  { paramname: 'orderlocalid', caption: '本地报单编号', datalen: 32 },
  { paramname: 'frontid', caption: '前置编号', datalen: 32 },
  { paramname: 'sessionid', caption: '会话编号', datalen: 32 },
  { paramname: 'remark', caption: '备注', ctrltype: 'm', datalen: 200 },
];

export interface HandForm {
  readonly order: readonly LbminField[];
  /** What is to be filled in. */
  readonly filled: readonly LbminField[];
  readonly initial: TradeRow;
}

/** Behind a quantity that is counted in units stands how many make one. */
const suffixOf = ({ exchunit, suffix }: TradeUnit) => (exchunit > 1 ? `x${exchunit}${suffix}` : suffix);
const inUnits = (qty: unknown, { exchunit }: TradeUnit) => (exchunit > 1 ? Number(div(textOf(qty), exchunit)) : qty);

const withUnits = (fields: readonly LbminField[], unit: TradeUnit) =>
  fields.map((field) => {
    const suffixmsg = { orderqty: unit.suffix, matchqty: suffixOf(unit) }[field.paramname];
    return suffixmsg ? withStyles(field, { suffixmsg }) : field;
  });

/** Who fills in a form takes his time: what has become of the order meanwhile, or '' when nothing has. */
export function changedSince(order: TradeRow, now: TradeRow | undefined): string {
  if (!now) return '委托已不存在，请重新查询';
  const names = { matchqty: '成交数量', cancelqty: '撤单数量', orderlocalid: '本地报单编号' };
  const changes = Object.entries(names).flatMap(([name, caption]) => {
    const [before, after] = [textOf(order[name]), textOf(now[name])];
    return before === after ? [] : [`${caption}由${before || '空'}变为${after || '空'}`];
  });
  return changes.length ? `委托在填写期间已变化：${changes.join('，')}。未提交，请重新查询后再操作` : '';
}

/** An order that isn't for whole units is counted in single ones. */
export const unitFor = (order: TradeRow, unit: TradeUnit): TradeUnit =>
  [openQtyOf(order), numberOf(order['matchqty']) || 0].some((qty) => qty % unit.exchunit)
    ? { ...unit, exchunit: 1 }
    : unit;

/** What is left open is proposed. Of an order that is all matched only the record is missing. */
export function manualDealForm(order: TradeRow, unit: TradeUnit): HandForm {
  const isMatched = textOf(order['orderstatus']) === complete;
  const price = numberOf(order['orderprice']);
  const filled = dealFields.map((field) => {
    if (field.paramname === 'remark') return field;
    const isFixed = isMatched && ['matchprice', 'matchqty'].includes(field.paramname);
    return withStyles(
      { ...field, allownull: '0', status: isFixed ? '1' : '0' },
      { nullable: false, enabled: !isFixed },
    );
  });
  return {
    ...{ order: withUnits(orderFields, unit), filled: withUnits(filled, unit) },
    initial: {
      ...{ ...order, orderprice: price, matchprice: price, matchqty: inUnits(openQtyOf(order), unit), remark: '' },
      matchtype: isMatched ? match_type_const.checkOrderMath : match_type_const.match,
      business_id: textOf(order['ordersno']),
    },
  };
}

export function manualConfirmForm(order: TradeRow, unit: TradeUnit): HandForm {
  const empty = { brokerorderseq: '', orderlocalid: '', frontid: '', sessionid: '', remark: '' };
  const orderprice = toFixed(textOf(order['orderprice']) || 0, 3);
  const matchqty = textOf(inUnits(order['matchqty'], unit));
  return {
    order: withUnits([...orderFields, matched], unit),
    filled: confirmFields,
    initial: { ...order, orderprice, matchqty, ...empty },
  };
}

/** What is filled in, with the order as the firm has it: how it was shown is for users only. */
export const confirmParams = (filled: TradeRow, { matchqty, orderprice }: TradeRow): TradeRow => ({
  ...filled,
  matchqty,
  orderprice,
});

/**
 * As the firm counts it: what was shown in units goes back in single ones. It was matched on its order's day, also where that is
 * entered past midnight.
 */
export const dealParams = (filled: TradeRow, unit: TradeUnit, { orderdate }: TradeRow, today: string): TradeRow => ({
  ...filled,
  matchqty: unit.exchunit > 1 ? Number(mul(textOf(filled['matchqty']), unit.exchunit)) : filled['matchqty'],
  matchdate: numberOf(orderdate) ? textOf(orderdate) : today,
});
