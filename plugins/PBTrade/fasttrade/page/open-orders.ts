import { User } from '@ob/renderer';
import { businessProps, PBDicts as F, filterCancelData, type TradeRow, textOf } from '@ob/trade';
import { rowHost } from '../../lists/page/list-host';
import { isCancellable } from '../common/fast-lists';
import type { FastOrder } from '../common/fast-order';

export const canCancel = (instr: TradeRow) => filterCancelData(instr, User.PB_USERINFO.uid);

/** The order rests at its exchange, and the user can take it back. */
export const isOpen = isCancellable({ ...rowHost, canCancel });

/** Orders of the form's account in its security, on its side. */
export function isOrderLike({ account, stock, at }: FastOrder) {
  const [projectid, market, stkcode] = [account?.projectid, stock?.market, stock?.stkcode].map(textOf);
  return (row: TradeRow): boolean =>
    textOf(row[F.FN_PROJECTID]) === projectid &&
    textOf(row[F.FN_MARKET]) === market &&
    textOf(row[F.FN_STKCODE]) === stkcode &&
    businessProps[textOf(row[F.FN_BSFLAG])]?.opType === at;
}
