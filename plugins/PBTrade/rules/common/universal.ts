import { GSDT_DIRECTIONCTRL, instrSource, type LbmAnswer, type TradeRow } from '@ob/trade';
import { isKnownColumn, knownColumns } from './instr-requests';
import type { SelectedAccount } from './order-form';
import { OrderRulesBase } from './order-rules-base';

// Businesses whose forms the firm describes. What a form holds goes out as it is.

export interface UniversalForm extends TradeRow {
  readonly funds?: readonly SelectedAccount[];
}

/** Whether a field of such a form reaches the firm: with the security, or as a parameter of the instruction. */
export const isSentInForm = (name: string): boolean => name === CONTRACT || isKnownColumn(name);
const CONTRACT = 'contractno';

export class UniversalRules extends OrderRulesBase {
  /** One instruction an account, with every plain field that instructions have. `risk_precalc`: it is only tried. */
  override instrOrderMulti(
    { funds = [], ...form }: UniversalForm,
    investstrategy = '',
    risk_precalc: unknown = '0',
  ): Promise<LbmAnswer[]> {
    const plain = Object.entries(form).filter(([, value]) => value !== undefined && typeof value !== 'object');
    const fields = knownColumns(Object.fromEntries(plain));
    const params = {
      ...{ bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY, instrsource: instrSource.universal },
      ...{ contractno: form[CONTRACT], investstrategy, risk_precalc },
    };
    // in the first one its records say which request they come from, should no answer come
    const datas = funds.map(({ asset }) => ({ ori_paramvalue: {}, ...fields, projectid: asset.projectid }));
    // a card is sent where the form has asked for one
    return super.instrOrderMulti({ datas, params, isMultiShareholder: true });
  }
}
