import { type LbmAnswer, risk_precalc, type TradeRow, textOf } from '@ob/trade';
import type { SendOrderHost } from '../../confirm-popups/common/send-order';
import { tickKeyOf } from '../../order-entry/common/account-ticks';
import type { AccountSelection, RowOutcome } from '../../order-entry/common/contracts';
import type { UniversalForm, UniversalRules } from '../../rules/common/universal';

// From a described form to the firm: one instruction an account.

/** What stands in `form` is what is sent for the row's account. */
export function universalSending(
  rules: Pick<UniversalRules, 'instrOrderMulti'>,
): Required<Pick<SendOrderHost, 'requestOf' | 'send'>> {
  return {
    requestOf: (row, { remark = '', isTrial }) => ({
      datas: [row],
      params: { investstrategy: remark, risk_precalc: isTrial ? risk_precalc : '0' },
    }),
    send: ({ datas = [], params = {} }) => sendForm(rules, datas[0]!, params),
  };
}

function sendForm(
  rules: Pick<UniversalRules, 'instrOrderMulti'>,
  { form }: TradeRow,
  params: TradeRow,
): Promise<LbmAnswer[]> {
  return rules.instrOrderMulti(form as UniversalForm, textOf(params['investstrategy']), params['risk_precalc']);
}

/**
 * Whoever presses again means what did not go out: accounts whose instructions did, or may have, lose their ticks, unless
 * all of them went well. Answers whether they did.
 */
export function untickServed(accounts: Pick<AccountSelection, 'untick'>, outcomes: readonly RowOutcome[]): boolean {
  const gone = outcomes.filter(({ state }) => state === 'done' || state === 'unknown');
  const isAll = gone.length > 0 && outcomes.every(({ state }) => state === 'done');
  if (!isAll) accounts.untick(gone.map(({ row }) => tickKeyOf(row)));
  return isAll;
}
