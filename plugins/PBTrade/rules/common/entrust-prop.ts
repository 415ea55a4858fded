import { GSDT_DIRECTIONCTRL, type LbmAnswer, numberOf, type TradeRow } from '@ob/trade';
import { instrRowOf } from './instr-requests';
import type { OrderInput, OrderRow } from './order-form';
import { OrderRulesBase } from './order-rules-base';

// Orders that tell the exchange what they are by a property of their own.

export interface EntrustPropInput extends OrderInput {
  readonly entrust_props?: unknown;
  readonly investstrategy?: string;
}

export class EntrustPropRules extends OrderRulesBase {
  override calcOrderData(input: EntrustPropInput): OrderRow[] {
    const { funds = [], bsflag = '', stkcode = '', market = '' } = input;
    return funds.map(({ asset }) => ({
      projectid: asset.projectid,
      bsflag,
      stkcode,
      market,
      qty: numberOf(input.num) || 0,
      pricemode: input.priceMode ?? '',
      pricetype: input.priceType ?? '',
      price: numberOf(input.price) || 0,
      money: 0,
      remark: '',
    }));
  }

  calcInstrParam({ entrust_props, investstrategy }: EntrustPropInput): TradeRow {
    return { entrust_props, investstrategy };
  }

  /** The firm's message has the property under another name, and would lose it under that of the forms. */
  instrOrder(rows: readonly TradeRow[], { entrust_props, ...extra }: TradeRow = {}): Promise<LbmAnswer[]> {
    const params = { bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY, entrust_prop: entrust_props, ...extra };
    return this.instrOrderMulti({ datas: rows.map((row) => instrRowOf(row)), params });
  }
}
