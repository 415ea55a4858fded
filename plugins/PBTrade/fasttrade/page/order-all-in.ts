/*
 * Sends an order whose quantity the firm works out, optionally naming the trader's open orders on
 * that side for cancelling first. The risk disclosure, the compliance check and the question about
 * possible repeats come in that order, and each can end the attempt before anything is sent. The
 * request then goes out, is traced, and its answer becomes a row outcome.
 */
import { User } from '@ob/renderer';
import {
  askAgain,
  businessProps,
  CashType,
  getStkid,
  type LbmAnswer,
  newMessageId,
  outcomeIn,
  PBDicts,
  PriceMode,
  type RowOutcome,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { confirm } from '@ob/ui';
import { withCompliance } from '../../confirm-popups/common/compliance';
import { cameBefore, NEXT_DAY } from '../../confirm-popups/common/send-order';
import { doubtAbout, orderHost } from '../../confirm-popups/page/send-order';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { signedForReits } from '../../disclosures/page/disclosures';
import { tabRequests } from '../../rules/common/order-request';
import { isOrderLike } from '../common/desk-orders';
import type { FastOrder } from '../common/fast-order';
import { isOpen } from './open-orders';

/** The firm finds out the quantity, after it has cancelled what the trader has open on this side. */
export async function orderAllIn(order: FastOrder, cancelsFirst: boolean, left?: () => void): Promise<RowOutcome> {
  const { account, stock, value, bsflag } = order;
  const { projectid } = account!;
  const { market, stkcode } = stock!;
  const { price } = value;
  const row = { projectid, market, stkcode, bsflag, price };
  // the form may be about something else before all is asked
  const isMeant = isOrderLike(order);
  // Read before the first await, like the day below, because the form can change while the
  // questions are open.
  const qty = order.most;
  const day = orderHost.day?.();
  if (!(await signedForReits([{ ...row, stkName: stock!.name }], 'T0')))
    return { row, state: 'kept', reason: '未签署风险揭示书' };
  const { isCancelOrder, riskData } = await orderHost.checkCompliance([{ ...row, qty }]);
  // no confirmation says that the firm may have it already
  const what = `全仓${businessProps[textOf(bsflag)]?.text ?? ''}${stock!.name} ${stkcode}，价格${price}`;
  const ask = (doubt: string) =>
    confirm({ title: '下单确认', message: `${what}。${doubt}。是否仍要下单？`, confirmText: '仍然下单' });
  const cameSince = isCancelOrder ? undefined : await askAgain(doubtAbout([row]), [row], ask, systemClock);
  // Covers both a stop by the compliance check, where nothing was asked, and a trader who
  // declined.
  if (!cameSince) return { row, state: 'kept', reason: '已取消' };
  if (cameSince([row]).length) return cameBefore(row);
  // The questions may have stayed open past the change of day; the order is then kept back.
  if (orderHost.day?.() !== day) return cameBefore(row, NEXT_DAY);
  const isResting = (one: TradeRow) => isMeant(one) && isOpen(one);
  const resting = cancelsFirst ? [...tradeCacheStore.getOrder().values()].filter(isResting) : [];
  // Several orders can belong to one instruction. The set keeps it once, so three orders from two
  // instructions give two entries to cancel. An instruction the cache lacks is skipped further
  // down.
  const instrs = new Set(resting.map((one) => tradeCacheStore.getInstr(textOf(one[PBDicts.FN_INSTRKID]))));
  const cashType = value.cashType ?? CashType.NORMAL_CASH;
  const checked = withCompliance([{ ...row, opType: value.opType, cashType }], riskData);
  // what was said of it goes with it, as with any other order
  const [told] = tabRequests(checked, { hasCompliance: true });
  const request = {
    projectid,
    t0_allin_instr: {
      ...{ ...row, userid: User.PB_USERINFO.uid, pricemode: PriceMode.LIMIT_PRICE },
      ...{ ori_paramvalue: told!.datas![0]!['ori_paramvalue'], cashgroup_prop: cashType },
      avoid_repead_str: newMessageId(),
    },
    cancel_instr_list: [...instrs].flatMap((instr) =>
      instr ? [{ instrsno: instr[PBDicts.FN_INSTRSNO], stkid: getStkid(instr) }] : [],
    ),
  };
  // A refusal is turned into an ordinary answer, so outcomeIn handles both. Awaiting comes later,
  // so that the trace and `left` don't wait for the firm.
  const answering = tradeRequestService.t0TradeAllinInstrOrder(request, qty).catch((refusal: LbmAnswer) => refusal);
  orderHost.trace(checked);
  left?.();
  const answer = await answering;
  return outcomeIn(row, answer);
}
