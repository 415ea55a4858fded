import { sendChange } from '@ob/renderer';
import { askAgain, besideUntold, NOT_SENT, systemClock, TIMED_OUT, type TradeRow } from '@ob/trade';
import { confirm } from '@ob/ui';
import type { ActionAnswer } from '../forms/common/universal-query';

const MADE = '此前有一次提交已成功，本次未提交，请先核对';

/**
 * For a form that stays open until the firm has booked what it sends. What nobody has answered may be booked: who has typed another
 * amount since is asked before that is booked, too.
 */
export function bookingOf(title: string, funcid: number): (params: TradeRow) => Promise<ActionAnswer> {
  const ask = (message: string) => confirm({ title, message, confirmText: '再次提交' });
  let untold: { readonly sent: string; isMade: boolean } | undefined;
  return async (params) => {
    const sent = JSON.stringify(params);
    // who says no to the very same again is left with the try before it
    const last = untold?.sent === sent ? untold : { sent, isMade: false };
    if (untold && untold !== last) {
      const cameSince = await askAgain(besideUntold(untold), [params], ask, systemClock);
      const errmsg = cameSince ? (cameSince([params]).length ? MADE : '') : '未提交';
      if (errmsg) return { errcode: NOT_SENT, errmsg, data: [] };
    }
    const callback = ({ errcode }: { errcode: number }) => {
      last.isMade ||= !errcode;
    };
    const { errcode, errmsg } = await sendChange(funcid, params, { callback });
    if (errcode === TIMED_OUT) untold = last;
    return { errcode, errmsg, data: [] };
  };
}
