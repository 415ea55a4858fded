import { GSDT_DIRECTIONCTRL, type LbmAnswer, numTypeConst, OriParamValue, type TradeRow } from '@ob/trade';
import { type InstrOrderRequest, instrRowOf } from './instr-requests';

/** Rows of bonds go out one by one, each with a direction control of its own. */
export interface BondOrders {
  rows: readonly TradeRow[];
  investstrategy?: string | undefined;
  params?: TradeRow | undefined;
  /** What of the form is stored with the instruction; nothing without it. */
  stored?: ((row: TradeRow) => TradeRow) | undefined;
}

export function bondRequests({ rows, investstrategy = '', params, stored }: BondOrders): InstrOrderRequest[] {
  return rows.map((row) => {
    const bsflagctrl = row['bsflagctrl'] || GSDT_DIRECTIONCTRL.ONLYBUY;
    const text = stored && OriParamValue.setVal('{}', OriParamValue.Module.TradePanel, stored(row));
    const { ori_paramvalue: _, ...bare } = instrRowOf(
      row['cashType'] ? { ...row, cashgroup_prop: row['cashType'] } : row,
    );
    const data = text ? { ...bare, ori_paramvalue: text } : bare;
    return { datas: [data], params: { bsflagctrl, investstrategy, ...params } };
  });
}

/** What was typed, as the next screen shows it. */
export const typedIn = ({ inputNum, numType = numTypeConst.NUM_TYPE, stkType, opType }: TradeRow): TradeRow => ({
  ...{ inputNum, numType, stkType, opType },
});

export async function sendAll(
  requests: readonly InstrOrderRequest[],
  send: (request: InstrOrderRequest) => Promise<LbmAnswer[]>,
): Promise<LbmAnswer[]> {
  return (await Promise.all(requests.map(send))).flat();
}
