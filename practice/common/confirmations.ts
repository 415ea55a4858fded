/*
 * Turns a delivery into the order row and match row that confirm it, and finds the delivery again
 * from the path those rows carry. Both rows take their shared fields from commonFields, whose
 * file_path joins six values of the delivery. confirmationAt goes the other way: it reads account
 * and day from the path, asks the past for that day's deliveries and takes the one that yields the
 * same path, so no index of confirmations has to be kept.
 */
import { isWeekend, shiftDay } from '../../base/core/common/calendar';
import { type TradeRow, textOf } from '../../base/core/common/trade/row';
import { marketType, order_status_const } from '../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../base/core/common/vocabulary/trade-types';
import { clientOf, fundAccountOf } from './base-info/accounts';
import type { Exchange } from './exchange/exchange';
import { fundTypeOf } from './holding-reports';
import type { Past } from './past';
import { type Delivery, deliveryKinds } from './past-deliveries';
import type { Statement } from './statements';

// Confirmations of what accounts were delivered. Funds over the counter were ordered on the day before.

export const isOfFund = ({ security }: Delivery): boolean => security.market === marketType.CW;

/** By which the file service finds a confirmation. */
export const confirmationPath = ({ projectid, day, time, security, qty }: Delivery): string =>
  [projectid, day, time, security.market, security.code, qty].join('/');

/**
 * The sign of the quantity gives the side; zero would count as JJSH.
 */
const bsflagOf = ({ qty }: Delivery) => (qty > 0 ? bsFlagConst.JJSG : bsFlagConst.JJSH);

/**
 * Monday 20260105 goes back to Sunday, then past Saturday to Friday 20260102.
 */
export function orderDay({ day }: Delivery): number {
  let before = shiftDay(String(day), -1);
  while (isWeekend(before)) before = shiftDay(before, -1);
  return Number(before);
}

const commonFields = (one: Delivery): TradeRow => ({
  ...{ projectid: one.projectid, market: one.security.market, stkcode: one.security.code, stkname: one.security.name },
  ...{ bsflag: bsflagOf(one), orderdate: orderDay(one), file_path: confirmationPath(one) },
});

export const orderConfirmation = (one: Delivery, place: number): TradeRow => ({
  ...{ ...commonFields(one), ordertime: 93000, orderstatus: order_status_const.complete, position_str: String(place) },
  ...{ orderamt: one.amount, orderqty: Math.abs(one.qty), matchqty: Math.abs(one.qty), matchamt: one.amount },
  ...{ orderprice: one.price, ordersno: place, orderlocalid: `${one.day}${one.security.code}`, remark: '' },
});

/**
 * Quantities lose their sign, so bsflag tells the side. What was bought is asked for in money
 * (ask_balance), what was given back in shares (ask_share).
 */
export const matchConfirmation = (one: Delivery, place: number): TradeRow => ({
  ...{ ...commonFields(one), trddate: one.day, matchtime: one.time, position_str: String(place), fee: one.fee },
  ...{ matchprice: one.price, nav: one.price, matchqty: Math.abs(one.qty), matchamt: one.amount, matchsno: place },
  ...(one.qty > 0 ? { ask_balance: one.amount } : { ask_share: Math.abs(one.qty) }),
  ...{
    basic_share: one.left,
    internal_fundtype: fundTypeOf(one.security.code),
    remark: '',
    business_id: String(place),
  },
});

/** What a confirmation says, or nothing where there is none under the path. */
export function confirmationAt(path: unknown, past: Past, exchange: Exchange): Statement | undefined {
  // Parts that aren't numbers become NaN, which the account check is there to stop.
  const [projectid, day] = textOf(path).split('/').map(Number) as [number, number];
  if (!exchange.accounts.has(projectid)) return undefined;
  // The whole path has to agree, the sign of the quantity included. Deliveries alike in all six
  // parts share a path, and the first is taken.
  const one = past.deliveries([projectid], day, day).find((delivery) => confirmationPath(delivery) === path);
  if (!one) return undefined;
  const { project } = exchange.account(one);
  return {
    ...{ title: '确认单', customer: `${clientOf(project)} ${project.fundname}` },
    lines: [
      ['资金账户', '业务', '代码', '数量', '金额'],
      [fundAccountOf(project), deliveryKinds[one.kind].name, one.security.code, Math.abs(one.qty), one.amount],
    ],
  };
}
