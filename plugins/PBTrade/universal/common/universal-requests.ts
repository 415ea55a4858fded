import { type LbmAnswer, risk_precalc, type TradeRow, textOf } from '@ob/trade';
import { keep, type SendOrderHost, sendRows } from '../../confirm-popups/common/send-order';
import type { UniversalForm, UniversalRules } from '../../rules/common/universal';

// From a described form to the firm: one instruction an account, and none by a description that isn't the firm's any more.

/** What stands in `form` is what is sent for the row's account. */
export function universalSending(
  rules: Pick<UniversalRules, 'instrOrderMulti'>,
  faultNow: () => Promise<string>,
): Required<Pick<SendOrderHost, 'requestOf' | 'send' | 'sendRows'>> {
  return {
    requestOf: (row, { remark = '', isTrial }) => ({
      datas: [row],
      params: { investstrategy: remark, risk_precalc: isTrial ? risk_precalc : '0' },
    }),
    send: ({ datas = [], params = {} }) => sendForm(rules, datas[0]!, params),
    async sendRows(host, chosen, requestOf) {
      const fault = await faultNow();
      return fault ? keep(chosen, fault) : sendRows(host, chosen, requestOf);
    },
  };
}

function sendForm(
  rules: Pick<UniversalRules, 'instrOrderMulti'>,
  { form }: TradeRow,
  params: TradeRow,
): Promise<LbmAnswer[]> {
  return rules.instrOrderMulti(form as UniversalForm, textOf(params['investstrategy']), params['risk_precalc']);
}
