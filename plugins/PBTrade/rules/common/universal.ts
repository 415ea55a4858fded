import { GSDT_DIRECTIONCTRL, instrSource, type LbmAnswer, type TradeRow } from '@ob/trade';
import { knownColumns } from './instr-requests';
import type { SelectedAccount } from './order-form';
import { OrderRulesBase } from './order-rules-base';

// Businesses whose forms the firm describes. What a form holds goes out as it is.

export interface UniversalForm extends TradeRow {
  readonly funds?: readonly SelectedAccount[];
}

export class UniversalRules extends OrderRulesBase {
  /** One instruction an account, with every plain field that instructions have. */
  override instrOrderMulti({ funds = [], ...form }: UniversalForm, investstrategy = ''): Promise<LbmAnswer[]> {
    const plain = Object.entries(form).filter(([, value]) => value !== undefined && typeof value !== 'object');
    const fields = knownColumns(Object.fromEntries(plain));
    const params = {
      ...{ bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY, instrsource: instrSource.universal },
      ...{ contractno: form['contractno'], investstrategy },
    };
    const datas = funds.map(({ asset }) => ({ ...fields, projectid: asset.projectid }));
    return super.instrOrderMulti({ datas, params });
  }
}
