import { type LbmAnswer, risk_precalc, type TradeRow } from '@ob/trade';
import { OrderRulesBase } from './order-rules-base';

// Products of fund managers and banks, which are bought and given back over the counter.

const columns = [
  ...['projectid', 'instrqty', 'instramt', 'market', 'stkcode', 'bsflag', 'stktype', 'order_id', 'otherstkid'],
  ...['prodta_no', 'appoint_id', 'ori_appoint_status', 'recommender', 'ori_paramvalue'],
];

export class FundManageRules extends OrderRulesBase {
  /** `isTrial` only tries the rows against the risk rules. */
  instrOrder(rows: readonly TradeRow[], isTrial = false): Promise<LbmAnswer[]> {
    const datas = rows.map((row) => ({
      price: 0,
      combid: 0,
      ...Object.fromEntries(columns.filter((name) => row[name] !== undefined).map((name) => [name, row[name]])),
    }));
    return this.instrOrderMulti({ datas, params: isTrial ? { risk_precalc } : {} });
  }
}
