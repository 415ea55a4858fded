import { NOT_SENT, type TradeRow } from '@ob/trade';
import { Config } from '../../confirm-popups/page/config';
import { askedIn, sendOrderBy, signedForWatched } from '../../confirm-popups/page/send-order';
import type { SendOrder } from '../../order-entry/common/contracts';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import type { IntentionOrderStore } from '../common/intention-order';
import { intentionInstrOrder } from '../common/intention-request';

const entry = Config.pageConf.intentionDoOrder;

type Intention = Pick<IntentionOrderStore, 'selectSno' | 'getSDK' | 'checkState' | 'checkPrice'>;

/** Whatever becomes of the form meanwhile, the instruction names the intention that it was made for. */
export function sendIntention(store: Intention): SendOrder {
  const { selectSno } = store;
  const rules = store.getSDK()?.sdk ?? orderRulesRegistry.instr.common;
  const faultOf = ({ price }: TradeRow) => store.checkState() || store.checkPrice(price);
  return sendOrderBy({
    entry,
    isSigned: signedForWatched,
    confirm: askedIn(entry, { faultOf }),
    requestOf: (row, wishes) => intentionInstrOrder(row, wishes, selectSno),
    async send(one) {
      // its manager may have changed his mind while the user signed, and not everybody is asked after that
      const fault = (one.datas ?? []).map(faultOf).find(Boolean);
      return fault ? [{ errcode: NOT_SENT, errmsg: fault, isUnsent: true }] : rules.instrOrderMulti(one);
    },
  });
}
