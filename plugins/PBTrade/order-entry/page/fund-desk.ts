import { type BusinessType, bsFlagConst, type TradeRow } from '@ob/trade';
import { Config } from '../../confirm-popups/page/config';
import { sendOrderBy } from '../../confirm-popups/page/send-order';
import { algorithmRefusal } from '../../disclosures/page/algo-auth-check';
import { showReitsRiskTipPopup } from '../../disclosures/page/disclosures';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { fundTradeRequest } from '../common/fund-request';
import type { OrderHost } from '../common/order-price';

// What the order forms of funds stand on besides.

const { fund } = orderRulesRegistry;

/** Who buys REITs signs that he knows their risk. */
const signedFor = (businessType: BusinessType) => async (rows: readonly TradeRow[]) => {
  const stocks = rows
    .filter(({ bsflag }) => bsflag === bsFlagConst.ZQMR)
    .map(({ market, stkcode, stkName }) => ({ market, stkcode, stkname: stkName }));
  return { isCancelOrder: !(await showReitsRiskTipPopup({ stocks, businessType })), riskData: [] };
};

export function fundHost(type: BusinessType): Partial<OrderHost> {
  const send = sendOrderBy({
    entry: Config.pageConf.fundDoOrder,
    checkCompliance: signedFor(type),
    requestOf: fundTradeRequest,
    send: (request) => fund.trade.instrOrderMulti(request),
  });
  return { send, algorithmRefusal };
}
