import { LangUtil, processLog, systemClock } from '@ob/trade';
import { Popup } from '@ob/ui';
import { Confirmation } from '../../confirm-popups/common/confirmation';
import { Config } from '../../confirm-popups/page/config';
import { ConfirmContent } from '../../confirm-popups/page/confirm-content';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { OrderModel } from '../../order-entry/common/order-model';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { futuresRequest } from '../common/futures-orders';
import { trialRows } from '../common/futures-trial';

/** Tries what the form holds against the risk rules, and sends nothing. */
export function tryCheckRisk(order: OrderModel): void {
  processLog.info('[OPERATION]', '[DO]', '[BUTTON]', '[FutureInstr.tryCheckRisk]', '[期货指令-风控试算]');
  const { form } = order;
  const rows = trialRows(order, orderRulesRegistry).filter(({ qty }) => Number(qty) > 0);
  if (!rows.length) {
    form.invalidate(form.errorMsg || '请勾选账户，并填写合约、价格和手数');
    return;
  }
  const { futures } = orderRulesRegistry;
  const confirmation = new Confirmation(rows, {
    ...{ clock: systemClock, cache: tradeCacheStore },
    tryRow: async (row) => (await futures.instrOrderMulti(futuresRequest(row, { isTrial: true })))[0],
  });
  confirmation.startTrial();
  Popup.show({
    ...{ title: '风控试算', modal: true, className: 'confirm-popup', style: { width: 1140 } },
    ...{ buttons: [LangUtil.Lang('Save')], onBtnClick: () => true },
    content: <ConfirmContent config={Config.pageConf.FuturesDoOrder} tips="" topInfo={[]} {...{ confirmation }} />,
  });
}
